/** The sound of clips in numbers and heights, as agents read it: when it begins and ends, and how loud it is. */
import { clamp, isFiniteNumber } from '#core/base/checks.ts';
import type { Peaks } from '#core/mix/ducking.ts';
import type { Output, VideoSettings } from '#core/records/project.ts';

/** Softer than this nothing counts as sound. */
export const SILENCE = 0.01;
/** What the height of a waveform spans. */
const RANGE_DB = 48;
const SAME_TIME = 1e-9;

export const hundredths = (value: number) => Math.round(value * 100) / 100;

/** Decibels in one decimal. */
export function dB(amplitude: number): number {
  return amplitude > 0 ? Math.round(20 * Math.log10(amplitude) * 10) / 10 : Number.NEGATIVE_INFINITY;
}

/** From 0 at −48 dB to 1 at full scale. */
export function waveHeight(amplitude: number): number {
  return amplitude > 0 ? Math.max(0, 1 + (20 * Math.log10(amplitude)) / RANGE_DB) : 0;
}

export interface SoundStats {
  /** Seconds of the source. */
  firstSound: number;
  lastSound: number;
  loudestAt: number;
  peakDb: number;
}

export function soundStats(peaks: Peaks): SoundStats | { silent: true } {
  const values = Array.from(peaks.values);
  const step = peaks.duration / values.length;
  const first = values.findIndex((value) => value > SILENCE);
  if (first < 0) return { silent: true };
  const last = values.findLastIndex((value) => value > SILENCE);
  let loudest = first;
  for (let at = first; at <= last; at++) if (values[at]! > values[loudest]!) loudest = at;
  return {
    firstSound: hundredths(first * step),
    lastSound: hundredths((last + 1) * step),
    loudestAt: hundredths(loudest * step),
    peakDb: dB(values[loudest]!),
  };
}

export interface WaveformLayout {
  pad: number;
  labelW: number;
  plotW: number;
  width: number;
  rowH: number;
  header: number;
  axisH: number;
  /** Seconds between two marks of the axis. */
  step: number;
}

export function waveformLayout(span: number): WaveformLayout {
  if (!(span > 0) || !Number.isFinite(span)) throw new Error('The audio range is empty');
  const plotW = clamp(Math.ceil(span * 80), 240, 1356);
  const raw = span / Math.max(1, Math.floor(plotW / 70));
  const unit = 10 ** Math.floor(Math.log10(raw));
  const step = [1, 2, 5, 10].map((times) => times * unit).find((size) => size >= raw)!;
  const [pad, labelW] = [12, 220];
  return { pad, labelW, plotW, width: labelW + 2 * pad + plotW, rowH: 96, header: 80, axisH: 26, step };
}

export interface AudioSheetRange extends WaveformLayout {
  /** Times count from each clip's start, or on the timeline. */
  axis: 'relative' | 'timeline';
  from: number;
  to: number;
}

export function audioSheetRange(
  clips: readonly { start: number; end: number }[],
  args: Partial<Record<'axis' | 'from' | 'to', unknown>>,
  { output, sceneEnd }: { output: Output; sceneEnd: number },
): AudioSheetRange {
  const isPart = args.from !== undefined || args.to !== undefined;
  const axis = args.axis ?? (isPart ? 'timeline' : 'relative');
  if (axis !== 'relative' && axis !== 'timeline') throw new Error('--axis must be relative or timeline');
  if (axis === 'relative' && isPart) {
    throw new Error('--axis relative cannot be combined with --from/--to');
  }
  let [from, to] = [0, Math.max(...clips.map(({ start, end }) => end - start))];
  if (axis === 'timeline') {
    from = Math.min(...clips.map(({ start }) => start));
    to = Math.max(...clips.map(({ end }) => end));
    if (isPart) [from, to] = [timeOr(args.from, output.start), timeOr(args.to, output.end)];
    [from, to] = [Math.max(0, from), Math.min(sceneEnd, to)];
  }
  if (!isFiniteNumber(from) || !isFiniteNumber(to) || to <= from) throw new Error('The audio range is empty');
  return { axis, from, to, ...waveformLayout(to - from) };
}

const timeOr = (value: unknown, usual: number) => (value === undefined ? usual : Number(value));

type Trim = Pick<VideoSettings, 'start' | 'end' | 'speed' | 'loop'>;

/** The greatest peak that a clip plays from `local` seconds after its start on, for so many seconds. */
export function waveformPeak(peaks: Peaks | null, trim: Trim, local: number, seconds: number): number {
  const { start, end, speed, loop } = trim;
  const length = end - start;
  if (!peaks || local < 0 || !(seconds > 0) || !(length > 0)) return 0;
  const { values, duration } = peaks;
  let position = local * speed;
  let rest = seconds * speed;
  if (loop) {
    position %= length;
    // More than the whole of it is the whole of it.
    if (rest >= length) [position, rest] = [0, length];
  } else if (position >= length) return 0;

  let peak = 0;
  while (rest > SAME_TIME) {
    const taken = Math.min(rest, length - position);
    const bucket = (time: number) => Math.floor(((start + time) / duration) * values.length);
    const last = Math.min(values.length - 1, bucket(position + taken - SAME_TIME));
    for (let at = Math.max(0, bucket(position)); at <= last; at++) peak = Math.max(peak, values[at]!);
    rest -= taken;
    if (!loop || taken <= 0) break;
    position = 0;
  }
  return peak;
}
