/** Room on an effect lane: where a new, dropped or dragged range may lie. Places are compared in whole frames. */
import { clipSpan, leastOverlap, nearestFrame, type Span, spansOverlap } from '../clips/time-span.ts';
import type { EffectTrack, PresetId, TimeRange } from '../records/effects.ts';
import type { Layer } from '../records/project.ts';
import { type ClosedRange, closedRange, type DragEdge } from './time-range.ts';

type Lane = Pick<EffectTrack, 'effects'>;
type Clip = Pick<Layer, 'timing'>;
/** What of a range decides where it may lie. */
export interface PlacedRange extends TimeRange {
  id: string;
  effect: { preset: PresetId };
}

/** The first frame of a clip and the one after its last, inside a time space of `seconds`. */
function clipFrames(clip: Clip, seconds: number, fps: number): Span {
  const { start, end } = clipSpan(clip, seconds);
  return { start: nearestFrame(start, fps), end: nearestFrame(Math.min(seconds, end), fps) };
}

function frames(range: TimeRange, seconds: number, fps: number): Span {
  return { start: nearestFrame(range.start, fps), end: nearestFrame(range.end ?? seconds, fps) };
}

function inSeconds({ start, end }: Span, fps: number): ClosedRange {
  return closedRange(start / fps, end / fps);
}

/** Frames of a clip in seconds. What reaches an edge of the clip ends just with it: at another frame rate that lies between two. */
function onClip({ start, end }: Span, clip: Clip, seconds: number, fps: number): ClosedRange {
  const [room, span] = [clipFrames(clip, seconds, fps), clipSpan(clip, seconds)];
  return closedRange(
    start === room.start ? span.start : start / fps,
    end === room.end ? Math.min(seconds, span.end) : end / fps,
  );
}

/** The frames that a lane's ranges of all clips take, in order; `except` names one to leave out. */
function occupied(lane: Lane, seconds: number, fps: number, except?: string): Span[] {
  return lane.effects
    .filter((range) => range.id !== except)
    .map((range) => frames(range, seconds, fps))
    .sort((a, b) => a.start - b.start);
}

/** Ranges that only meet don't overlap. An open end is `seconds`. */
export function overlaps(a: TimeRange, b: TimeRange, seconds: number, fps: number): boolean {
  const [one, other] = [a, b].map((timing) => clipSpan({ timing }, seconds)) as [Span, Span];
  return spansOverlap(one, other, leastOverlap({ fps }));
}

export function isTransition(preset: PresetId): boolean {
  return preset === 'enter' || preset === 'exit';
}

/**
 * Ties an entry range to its clip's start and an exit range to its end. Other ranges stay as they are. Null
 * when the clip has no frame.
 */
export function anchorTransitionRange<Range extends TimeRange>(
  range: Range,
  clip: Clip,
  seconds: number,
  fps: number,
  preset: PresetId,
): Range | ClosedRange | null {
  if (!isTransition(preset)) return range;
  const { start, end } = clipFrames(clip, seconds, fps);
  const wanted = Math.round(((range.end ?? seconds) - range.start) * fps);
  const span = Math.min(end - start, Math.max(1, wanted));
  if (span < 1) return null;
  return inSeconds(preset === 'enter' ? { start, end: start + span } : { start: end - span, end }, fps);
}

/**
 * The first free place on a lane for a range of `span` seconds, from a preferred time on or else from the
 * clip's start. It may be shorter than wanted. Null when the clip has no free frame.
 */
export function nextLaneRange(
  lane: Lane,
  clip: Clip,
  seconds: number,
  fps: number,
  span = 1,
  preferred: number = clip.timing?.start ?? 0,
): ClosedRange | null {
  const room = clipFrames(clip, seconds, fps);
  const length = Math.max(1, Math.round(span * fps));
  const taken = occupied(lane, seconds, fps);
  for (const time of [preferred, clip.timing?.start ?? 0]) {
    const slot = firstSlot(taken, room, length, Math.max(room.start, nearestFrame(time, fps)));
    if (slot.start < room.end && slot.end > slot.start) return onClip(slot, clip, seconds, fps);
  }
  return null;
}

function firstSlot(taken: readonly Span[], room: Span, length: number, from: number): Span {
  let start = from;
  for (const other of taken) {
    if (other.end <= start) continue;
    if (other.start > start) return { start, end: Math.min(room.end, other.start, start + length) };
    start = other.end;
  }
  return { start, end: Math.min(room.end, start + length) };
}

/** Where a dropped range lands: in the gap nearest to its own time that holds it whole. Null without one. */
export function laneDropRange(
  lane: Lane,
  clip: Clip,
  range: PlacedRange,
  seconds: number,
  fps: number,
): ClosedRange | null {
  const { preset } = range.effect;
  if (isTransition(preset)) {
    const place = anchorTransitionRange(range, clip, seconds, fps, preset);
    const anchored = place && onClip(frames(place, seconds, fps), clip, seconds, fps);
    const others = lane.effects.filter((other) => other.id !== range.id);
    return anchored && others.some((other) => overlaps(anchored, other, seconds, fps)) ? null : anchored;
  }
  const room = clipFrames(clip, seconds, fps);
  const span = Math.max(1, Math.round(((range.end ?? seconds) - range.start) * fps));
  const wanted = nearestFrame(range.start, fps);
  const starts = gaps(occupied(lane, seconds, fps, range.id), room)
    .filter((gap) => gap.end - gap.start >= span)
    .map((gap) => Math.max(gap.start, Math.min(gap.end - span, wanted)));
  if (!starts.length) return null;
  const start = starts.reduce((best, at) => (Math.abs(at - wanted) < Math.abs(best - wanted) ? at : best));
  return onClip({ start, end: start + span }, clip, seconds, fps);
}

function gaps(taken: readonly Span[], room: Span): Span[] {
  const free: Span[] = [];
  let { start } = room;
  for (const other of taken) {
    if (other.end <= room.start || other.start >= room.end) continue;
    free.push({ start, end: other.start });
    start = Math.max(start, other.end);
  }
  free.push({ start, end: room.end });
  return free;
}

/** The place of a new effect on a lane. */
export function createLaneRange(
  lane: Lane,
  clip: Clip,
  seconds: number,
  fps: number,
  preset: PresetId,
  span = 1,
  preferred: number = clip.timing?.start ?? 0,
): ClosedRange | null {
  if (!isTransition(preset)) return nextLaneRange(lane, clip, seconds, fps, span, preferred);
  const range = { id: 'new-effect', start: preferred, end: preferred + span, effect: { preset } };
  return laneDropRange(lane, clip, range, seconds, fps);
}

/**
 * Limits a dragged range to its clip and to the room between its neighbours on the lane, which it can't jump
 * over. `was` is the range before the drag.
 */
export function constrainLaneRange(
  wanted: TimeRange,
  clip: Clip,
  lane: Lane,
  was: PlacedRange,
  seconds: number,
  fps: number,
  edge: DragEdge = 'move',
): ClosedRange | null {
  const room = clipFrames(clip, seconds, fps);
  const placed = (start: number, end: number) => onClip({ start, end }, clip, seconds, fps);
  const old = frames(was, seconds, fps);
  const next = frames(wanted, seconds, fps);
  let { start: lower, end: upper } = room;
  for (const other of occupied(lane, seconds, fps, was.id)) {
    if (other.end <= old.start) lower = Math.max(lower, other.end);
    if (other.start >= old.end) upper = Math.min(upper, other.start);
  }
  if (upper - lower < 1) return null;
  const { preset } = was.effect;
  if (preset === 'enter') {
    const end = edge === 'end' ? next.end : old.end;
    return placed(room.start, Math.min(upper, Math.max(room.start + 1, end)));
  }
  if (preset === 'exit') {
    const start = edge === 'start' ? next.start : old.start;
    return placed(Math.max(lower, Math.min(room.end - 1, start)), room.end);
  }
  if (edge === 'start') return placed(Math.max(lower, Math.min(old.end - 1, next.start)), old.end);
  if (edge === 'end') return placed(old.start, Math.min(upper, Math.max(old.start + 1, next.end)));
  const span = Math.min(upper - lower, old.end - old.start);
  const start = Math.min(upper - span, Math.max(lower, next.start));
  return placed(start, start + span);
}
