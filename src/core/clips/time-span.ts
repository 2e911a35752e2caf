/** The stretch of the timeline that a clip or an effect range covers, in seconds. */
import { isFiniteNumber } from '../base/checks.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import type { EffectSegment, MotionWindow, TimeRange } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { DEFAULT_CANVAS } from './canvas.ts';

export interface Span {
  start: number;
  end: number;
}

/** Times closer than this are the same. */
export const SAME_TIME = 1e-6;
/** Rounding errors of sums and differences stay below this, every frame lies above it. */
const ROUNDING = 1e-9;
/**
 * How far a time may miss a frame, in frames, and still mean it. Edits round to microseconds, which is up to 1e-4 frames;
 * what people place between two frames lies further away.
 */
export const SAME_FRAME = 1e-3;

/**
 * Clips that overlap by less, in seconds, only meet. At another frame rate their edges lie between two frames, often right in
 * the middle, and edits bring them to whole ones, each by itself.
 */
export function leastOverlap({ fps }: { fps?: number | undefined }): number {
  return 0.5 / (fps || DEFAULT_CANVAS.fps) + SAME_TIME;
}

/** Seconds in frames: a whole number wherever a frame is meant, so that rounding up or down can't lose or add one. */
export function inFrames(seconds: number, fps: number): number {
  const frames = seconds * fps;
  const whole = Math.round(frames);
  return Math.abs(frames - whole) <= SAME_FRAME ? whole : frames;
}

/**
 * The frame from which on something shows that begins at a time, and up to which something does that ends there. At another
 * frame rate clips begin and end between two frames: those that touch in time touch in frames, whichever way they were cut.
 */
export function nearestFrame(seconds: number, fps: number): number {
  // What lies in the middle goes to the later frame, also when it misses the middle by a rounding error.
  return Math.floor(inFrames(seconds, fps) + 0.5 + SAME_FRAME) + 0;
}

/** The time of the nearest frame, on which edits put what they are given a time for. */
export function frameTime(seconds: number, fps: number): number {
  return nearestFrame(seconds, fps) / fps;
}

/** How many frames after its start a clip is at a frame of the project. It may start between two frames. */
export function framesInto({ timing }: Pick<Layer, 'timing'>, frame: number, fps: number): number {
  return frame - inFrames(timing?.start ?? 0, fps);
}

/** The time at which to ask whether a range shows at a frame: it does where it covers the frame's middle. */
export function middleOfFrame(frame: number, fps: number): number {
  return (frame + 0.5 - SAME_FRAME) / fps;
}

export function projectSeconds(project: Pick<Project, 'durationInFrames' | 'fps'>): number {
  return project.durationInFrames / project.fps;
}

/** The frames of a project that an export writes: `first`, and how many. Of the shortest range it is the nearest one. */
export function exportedFrames(project: Pick<Project, 'fps' | 'durationInFrames' | 'output'>): {
  first: number;
  count: number;
} {
  const { fps, durationInFrames, output } = project;
  const first = Math.min(nearestFrame(output?.start ?? 0, fps), durationInFrames - 1);
  const end = nearestFrame(output?.end ?? durationInFrames / fps, fps);
  return { first, count: Math.max(1, end - first) };
}

/** A clip without a range lasts from 0 to the end of the project, whose length is `seconds`. */
export function clipSpan(clip: Pick<Layer, 'timing'>, seconds: number): Span {
  return { start: clip.timing?.start ?? 0, end: clip.timing?.end ?? seconds };
}

/** Whether a range lasts as long as a clip, or longer. */
export function covers({ start, end }: Partial<TimeRange>, span: Span): boolean {
  return (start ?? 0) < span.start + SAME_TIME && (end ?? 0) > span.end - SAME_TIME;
}

/** Spans that only meet don't overlap. Clips and scenes do so with less than `leastOverlap`. */
export function spansOverlap(a: Span, b: Span, least = SAME_TIME): boolean {
  return a.start < b.end - least && a.end > b.start + least;
}

/** Whether what lasts so long shows at a frame. */
export function coversFrame({ start, end }: Span, frame: number, fps: number): boolean {
  return nearestFrame(start, fps) <= frame && frame < nearestFrame(end, fps);
}

/** Whether a cut at this time leaves something on both sides. */
export function isCutBy(time: number, { start, end }: Span): boolean {
  return time > start + SAME_TIME && time < end - SAME_TIME;
}

/** Whether a cut at this time leaves a frame on both sides: at another frame rate something may be left that never shows. */
export function leavesFrames(time: number, { start, end }: Span, fps: number): boolean {
  const [first, cut, last] = [start, time, end].map((edge) => nearestFrame(edge, fps)) as [
    number,
    number,
    number,
  ];
  return first < cut && cut < last;
}

/** The time from 0 on that a span has up to its neighbours. One that overlaps it already is no obstacle. */
export function roomBetween({ start, end }: Span, others: readonly Span[], least: number): Span {
  const room: Span = { start: Math.min(0, start), end: MAX_SECONDS };
  for (const other of others) {
    if (other.end < start + least) room.start = Math.max(room.start, other.end);
    else if (other.start > end - least) room.end = Math.min(room.end, other.start);
  }
  return room;
}

/** At another frame rate spans begin and end between two frames: one that lies beside others on the nearest meets them. */
export function besideOthers(span: Span, others: readonly Span[], slack: number): Span {
  const nearest = (edge: keyof Span, theirs: keyof Span) => {
    let found = span[edge];
    let least = slack;
    for (const other of others) {
      const distance = Math.abs(other[theirs] - span[edge]);
      if (distance < least) [found, least] = [other[theirs], distance];
    }
    return found;
  };
  return { start: nearest('start', 'end'), end: nearest('end', 'start') };
}

/**
 * Writes a new time into a range. Only a range that starts before the timeline carries the flag that allows
 * it, and a start that misses 0 by a rounding error is 0. An effect shows the same part of its motion, faster or slower.
 */
export function setSpan(
  range: TimeRange & Pick<EffectSegment, 'motion'>,
  start: number,
  end: number | null,
): void {
  const { motion } = range;
  if (motion && motion.until === undefined && range.end !== null && end !== null) {
    const [length, old] = [end - start, range.end - range.start];
    // Both ends may have been rounded to microseconds: that makes it no longer or shorter.
    if (Math.abs(length - old) > 2 * SAME_TIME) {
      range.motion = stretchedMotion(motion, length / old);
    }
  }
  range.start = Math.abs(start) < ROUNDING ? 0 : start;
  range.end = end;
  if (range.start < 0) range.preRoll = true;
  else delete range.preRoll;
}

/** The motion of an effect that lasts some times as long. The moment that a still shows of it stays that long. */
export function stretchedMotion({ before, after, until }: MotionWindow, factor: number): MotionWindow {
  return {
    before: before * factor,
    after: after * factor,
    ...(until !== undefined && { until: until > 0 ? until : until * factor }),
  };
}

/** Moves a range by some seconds. An end that is open, or follows from the source, goes on doing so. */
export function shiftSpan(range: TimeRange, delta: number, round = (time: number) => time): void {
  const { start, end } = range;
  setSpan(range, round(start + delta), isFiniteNumber(end) ? round(end + delta) : end);
}

export function timeRange(start: number, end: number | null): TimeRange {
  const range: TimeRange = { start, end };
  setSpan(range, start, end);
  return range;
}

/** The least that a timeline reaches past its content, in seconds and as a share of the content. */
const ROOM = { seconds: 5, share: 0.25 };

/** How long a timeline is whose content ends at `end` seconds: the next clips need a place. */
export const timelineSeconds = (end: number) =>
  Math.min(MAX_SECONDS, end + Math.max(ROOM.seconds, end * ROOM.share));

/** Makes a project long enough for what ends at `end` seconds; a rounding error adds no frame. */
export function growProject(project: Pick<Project, 'durationInFrames' | 'fps'>, end: number): void {
  project.durationInFrames = Math.max(project.durationInFrames, Math.ceil(inFrames(end, project.fps)));
}
