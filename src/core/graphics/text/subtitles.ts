/** Subtitles: reading and writing SRT files, lanes for cues that overlap, and retiming by speed and offset. */

import { MAX_SECONDS } from '../../base/limits.ts';
import {
  clipSpan,
  frameTime,
  inFrames,
  leastOverlap,
  projectSeconds,
  type Span,
  setSpan,
} from '../../clips/time-span.ts';
import { t } from '../../language/i18n.ts';
import type { EffectSegment } from '../../records/effects.ts';
import type { Layer, Project } from '../../records/project.ts';
import { normalizeText } from './text.ts';

export interface Cue extends Span {
  /** Line feeds part its lines. */
  content: string;
}

const STAMP = String.raw`(\d{2,}):([0-5]\d):([0-5]\d)[,.](\d{3})`;
const TIMING_LINE = new RegExp(String.raw`^${STAMP}\s+-->\s+${STAMP}(?:\s[^]*)?$`);

/** The cues of an SRT text in order of time. Throws at the first block that is wrong, with its timing line as the cause. */
export function parseSrt(source: unknown): Cue[] {
  if (typeof source !== 'string') throw new Error(t('SRT 파일 내용 오류'));
  const text = lineFeeds(source.replace(/^\uFEFF/, '')).trim();
  return text
    .split(/\n(?:[ \t]*\n)+/)
    .map(parseBlock)
    .sort((a, b) => a.start - b.start || a.end - b.end);
}

function lineFeeds(text: string): string {
  return text.replace(/\r\n?/g, '\n');
}

function parseBlock(block: string): Cue {
  const lines = block.split('\n');
  if (/^\d+$/.test(lines[0]!.trim())) lines.shift();
  const head = lines.shift()?.trim() ?? '';
  const timing = TIMING_LINE.exec(head);
  if (!timing) throw new Error(t('SRT 시간 형식을 확인하세요.'), { cause: head });
  const numbers = timing.slice(1).map(Number);
  const start = seconds(numbers.slice(0, 4));
  const end = seconds(numbers.slice(4));
  const content = plainText(lines.join('\n'));
  if (!(Number.isFinite(start) && end > start && end <= MAX_SECONDS && content.trim())) {
    throw new Error(t('SRT 구간·문구를 확인하세요.'), { cause: head });
  }
  normalizeText({ content });
  return { start, end, content };
}

function seconds([hours = 0, minutes = 0, whole = 0, milliseconds = 0]: readonly number[]): number {
  return hours * 3600 + minutes * 60 + whole + milliseconds / 1000;
}

function plainText(markup: string): string {
  return (
    markup
      // Places and looks in another format's signs, which converters leave there: "{\an8}".
      .replace(/\{\\[^{}]*\}/g, '')
      .replace(/<br\s*(?:\/\s*)?>/gi, '\n')
      .replace(/<\/?(?:b|i|u|font)(?:\s[^<>]*)?>/gi, '')
      .replaceAll('&lt;', '<')
      .replaceAll('&gt;', '>')
      .replaceAll('&amp;', '&')
  );
}

export interface SrtOptions {
  /** False writes every text, as for clips that a person chose. */
  subtitlesOnly?: boolean;
  /** The timeline's length, where clips without an end stop. */
  seconds?: number;
}

export function exportSrt(
  layers: readonly Pick<Layer, 'text' | 'timing'>[],
  { subtitlesOnly = true, seconds: length = MAX_SECONDS }: SrtOptions = {},
): string {
  return layers
    .flatMap((layer) => {
      if (!layer.text || (subtitlesOnly && layer.text.role !== 'subtitle')) return [];
      return [{ ...clipSpan(layer, length), content: layer.text.content }];
    })
    .sort((a, b) => a.start - b.start || a.end - b.end)
    .map(
      (cue, index) =>
        `${index + 1}\n${timeStamp(cue.start)} --> ${timeStamp(cue.end)}\n${cueText(cue.content)}\n`,
    )
    .join('\n');
}

/** An empty line would end the cue for every reader, so none is written inside one. */
function cueText(content: string): string {
  return lineFeeds(content)
    .split('\n')
    .filter((line) => line.trim())
    .join('\n')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');
}

function timeStamp(time: number): string {
  const milliseconds = Math.round(time * 1000);
  const part = (value: number, digits: number) => String(Math.floor(value)).padStart(digits, '0');
  const [hours, minutes] = [milliseconds / 3600000, (milliseconds / 60000) % 60];
  return `${part(hours, 2)}:${part(minutes, 2)}:${part((milliseconds / 1000) % 60, 2)},${part(milliseconds % 1000, 3)}`;
}

/** Gives each cue the first lane that is free, so that none has to be cut. Cues come sorted by start. */
export function subtitleLanes<C extends Span>(cues: readonly C[]): (C & { lane: number })[] {
  const ends: number[] = [];
  return cues.map((cue) => {
    const free = ends.findIndex((end) => end <= cue.start);
    const lane = free < 0 ? ends.length : free;
    ends[lane] = cue.end;
    return { ...cue, lane };
  });
}

export interface RetimeOptions {
  speed?: number;
  /** Seconds. */
  offset?: number;
  /** Null takes the subtitles of all tracks. */
  trackId?: string | null;
}

/** Differences below this are rounding errors. */
const EPSILON = 1e-8;

/** Retimes the subtitles and the effect ranges bound to them; the project given stays as it is. */
export function retimeSubtitles(
  project: Project,
  { speed = 1, offset = 0, trackId = null }: RetimeOptions = {},
): Project {
  if (!(speed >= 0.25 && speed <= 8) || !Number.isFinite(offset)) {
    throw new Error(t('자막 배속·이동 시간을 확인하세요.'));
  }
  const { fps } = project;
  const length = projectSeconds(project);
  const retime = (time: number) => frameTime(time / speed + offset, fps);
  const spans = new Map<string, Span>();
  for (const layer of project.layers) {
    if (layer.text?.role !== 'subtitle' || (trackId !== null && layer.trackId !== trackId)) continue;
    const old = clipSpan(layer, length);
    const span = { start: retime(old.start), end: retime(old.end) };
    if (span.start < 0 || span.end - span.start < 1 / fps - EPSILON || span.end > MAX_SECONDS) {
      throw new Error(t('조절 후 자막 구간이 0초 이상이며 최소 한 프레임이어야 합니다.'));
    }
    spans.set(layer.id, span);
  }
  if (!spans.size) throw new Error(t('시간을 조절할 자막이 없습니다.'));
  refuseOverlaps(project, spans);
  const retimeRange = (range: EffectSegment): EffectSegment => {
    const clip = range.clipId === undefined ? undefined : spans.get(range.clipId);
    if (!clip) return range;
    const start = Math.max(clip.start, retime(range.start));
    const end = range.end === null ? null : Math.min(clip.end, Math.max(start + 1 / fps, retime(range.end)));
    if (end !== null && end <= start) throw new Error(t('조절 후 효과 구간을 확인하세요.'));
    const moved = { ...range };
    setSpan(moved, start, end);
    return moved;
  };
  const last = Math.max(...Array.from(spans.values(), (span) => span.end));
  return {
    ...project,
    layers: project.layers.map((layer) => {
      const span = spans.get(layer.id);
      return span ? { ...layer, timing: span } : layer;
    }),
    tracks: (project.tracks ?? []).map((track) => ({
      ...track,
      effectTracks: (track.effectTracks ?? []).map((lane) => ({
        ...lane,
        effects: lane.effects.map(retimeRange),
      })),
    })),
    durationInFrames: Math.max(project.durationInFrames, Math.ceil(inFrames(last, fps))),
  };
}

function refuseOverlaps(project: Project, spans: ReadonlyMap<string, Span>): void {
  const least = leastOverlap(project);
  const placed = project.layers
    .map((layer) => ({
      // A clip without a track is alone on one that bears its own id.
      track: layer.trackId ?? layer.id,
      moved: spans.has(layer.id),
      ...(spans.get(layer.id) ?? clipSpan(layer, projectSeconds(project))),
    }))
    .sort((a, b) => a.start - b.start);
  const ends = new Map<string, { all: number; moved: number }>();
  for (const clip of placed) {
    const end = ends.get(clip.track) ?? { all: Number.NEGATIVE_INFINITY, moved: Number.NEGATIVE_INFINITY };
    if (clip.start < (clip.moved ? end.all : end.moved) - least) {
      throw new Error(t('클립이 겹칩니다. 빈 구간에 놓으세요.'));
    }
    end.all = Math.max(end.all, clip.end);
    if (clip.moved) end.moved = Math.max(end.moved, clip.end);
    ends.set(clip.track, end);
  }
}

export function isSrtFile({ name, type }: { name: string; type: string }): boolean {
  return /\.srt$/i.test(name) || type === 'application/x-subrip';
}
