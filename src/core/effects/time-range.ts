/** Stretches of time on the main timeline, the effect ranges that lie in them, and how a drag changes them. */
import { isFiniteNumber } from '../base/checks.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { clipTrackId } from '../clips/clips.ts';
import { indexed, trackById } from '../clips/project-index.ts';
import { clipSpan, inFrames, nearestFrame, timeRange } from '../clips/time-span.ts';
import { t } from '../language/i18n.ts';
import type { EffectSegment, FrameRange, TimeRange } from '../records/effects.ts';
import type { Layer, Track } from '../records/project.ts';

/** How many effect ranges a clip's own list or a lane may hold. */
export const MAX_SEGMENTS = 16;

export function normalizeTimeRange(value: unknown = {}): TimeRange {
  checkTimeRange(value);
  const { start = 0, end = null, preRoll } = value;
  return preRoll === true ? { start, end, preRoll } : { start, end };
}

function checkTimeRange(value: unknown): asserts value is Partial<TimeRange> {
  if (typeof value !== 'object' || value === null) throw new Error(t('적용 구간 형식 오류'));
  const { start = 0, end = null, preRoll } = value as Record<string, unknown>;
  if (
    !isFiniteNumber(start) ||
    start < (preRoll === true ? -MAX_SECONDS : 0) ||
    start >= MAX_SECONDS ||
    (end !== null && (!isFiniteNumber(end) || end <= start || end > MAX_SECONDS))
  ) {
    throw new Error(t('적용 구간은 0초 이상이며 종료가 시작보다 뒤여야 합니다'));
  }
}

/** A range in frames of a project that is `durationInFrames` long. */
export function rangeFrames(range: unknown = {}, durationInFrames: number, fps: number): FrameRange {
  checkTimeRange(range);
  const { start: from = 0, end: to = null } = range;
  const start = nearestFrame(from, fps);
  const end = to === null ? durationInFrames : Math.min(durationInFrames, nearestFrame(to, fps));
  return { start, end, duration: Math.max(0, end - start) };
}

export type RangedClip = Pick<Layer, 'id' | 'trackId' | 'effects'>;

const NO_TRACKS: readonly Track[] = [];

/**
 * The effect ranges of a clip in the order in which samplers meet them, or nothing when it has no list of its
 * own and its track has no lanes. An empty list still switches off the clip's older single effect. The list
 * is shared inside an indexing pass: never change it.
 */
export function effectsForLayer(
  clip: RangedClip,
  tracks: readonly Track[] = NO_TRACKS,
): readonly EffectSegment[] | undefined {
  const known = indexed(
    tracks,
    'effectsForLayer',
    () => new Map<RangedClip, readonly EffectSegment[] | undefined>(),
  );
  if (known?.has(clip)) return known.get(clip);
  const list = gatherEffects(clip, tracks);
  known?.set(clip, list);
  return list;
}

function gatherEffects(clip: RangedClip, tracks: readonly Track[]): readonly EffectSegment[] | undefined {
  const lanes = trackById(tracks, clipTrackId(clip))?.effectTracks;
  if (!lanes?.length) return clip.effects;
  const list = [...(clip.effects ?? [])];
  for (const lane of lanes) {
    if (lane.visible === false) continue;
    for (const range of lane.effects) {
      if (!range.clipId || range.clipId === clip.id) list.push(range);
    }
  }
  return list;
}

/** A clip's ranges, of which one counts although it, or its lane, may be switched off. */
export function withRange(ranges: readonly EffectSegment[], range: EffectSegment): EffectSegment[] {
  const counting = { ...range, enabled: true };
  const place = ranges.findIndex(({ id }) => id === range.id);
  return place < 0 ? [...ranges, counting] : ranges.with(place, counting);
}

export type DragEdge = 'start' | 'end' | 'move';

/** A range that ends before the project does. */
export interface ClosedRange extends TimeRange {
  end: number;
}

/** Allows the start before zero that the ranges of a group's early members need. */
export function closedRange(start: number, end: number): ClosedRange {
  return timeRange(start, end) as ClosedRange;
}

/**
 * Confines an effect range to its clip, at least one frame long. A moved range keeps its length, a resized
 * one its start. Null when the clip is shorter than a frame.
 */
export function constrainEffectRange(
  range: Readonly<TimeRange>,
  clip: Pick<Layer, 'timing'>,
  seconds: number,
  fps: number,
  edge: DragEdge | 'resize' = 'resize',
): ClosedRange | null {
  const room = clipSpan(clip, seconds);
  const last = Math.min(seconds, room.end);
  if (inFrames(last - room.start, fps) < 1) return null;
  const frame = Math.min(1 / fps, last - room.start);
  const wantedEnd = range.end ?? last;
  const length = Math.min(last - room.start, Math.max(frame, wantedEnd - range.start));
  const wanted = edge === 'move' ? Math.min(range.start, last - length) : range.start;
  const start = Math.max(room.start, Math.min(last - frame, wanted));
  const end = edge === 'move' ? start + length : Math.max(start + frame, Math.min(last, wantedEnd));
  return closedRange(start, end);
}

/**
 * Drags a range, or one edge of it, onto the nearest frame inside a time space of `seconds`. Only one that starts before 0
 * already may stay there. With `inFrames` for `toFrames` it lies between two frames where its way ends there.
 */
export function dragTimeRange(
  range: unknown,
  edge: DragEdge,
  delta: number,
  seconds: number,
  fps: number,
  toFrames = nearestFrame,
): TimeRange {
  const { start, end } = normalizeTimeRange(range);
  const length = Math.max(1, nearestFrame(seconds, fps));
  const s = Math.min(length - 1, nearestFrame(start, fps));
  const e = Math.max(s + 1, Math.min(length, nearestFrame(end ?? seconds, fps)));
  const to = toFrames((edge === 'end' ? (end ?? seconds) : start) + delta, fps);
  const first = Math.min(0, s);
  if (edge === 'start') return timeRange(Math.max(first, Math.min(e - 1, to)) / fps, end);
  if (edge === 'end') return timeRange(start, Math.max(s + 1, Math.min(length, to)) / fps);
  const from = Math.max(first, Math.min(length - (e - s), to));
  // At another frame rate its length is no whole number of frames.
  return timeRange(from / fps, from / fps + ((end ?? seconds) - start));
}

/** Lengthens or shortens a drag so that the nearest moving edge lands on a target within the threshold. */
export function snapTimeDelta(
  range: Readonly<TimeRange>,
  edge: DragEdge,
  delta: number,
  targets: readonly number[],
  threshold: number,
  seconds: number,
): { delta: number; target: number | null } {
  const end = range.end ?? seconds;
  const edges = edge === 'start' ? [range.start] : edge === 'end' ? [end] : [range.start, end];
  let best: { offset: number; target: number } | null = null;
  for (const moving of edges) {
    for (const target of targets) {
      const offset = target - (moving + delta);
      if (Math.abs(offset) > threshold) continue;
      if (!best || Math.abs(offset) < Math.abs(best.offset)) best = { offset, target };
    }
  }
  return best ? { delta: delta + best.offset, target: best.target } : { delta, target: null };
}

/** The drag that puts the range's end, or its start for any other edge, on a grid. */
export function gridDelta(
  range: Readonly<TimeRange>,
  edge: DragEdge,
  delta: number,
  step: number,
  seconds: number,
): number {
  if (!(step > 0)) return delta;
  const base = edge === 'end' ? (range.end ?? seconds) : range.start;
  return snapToGrid(base + delta, step) - base;
}

export function snapToGrid(time: number, step: number): number {
  return step > 0 ? Math.round(time / step) * step : time;
}
