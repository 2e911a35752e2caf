/** Where a frame lies in the motion of an effect range. Whatever moves, colours or lights a clip over time asks here. */

import { ease } from '../../base/easing.ts';
import { nearestFrame, timeRange } from '../../clips/time-span.ts';
import type { Effect, FrameRange, MotionWindow, TimeRange } from '../../records/effects.ts';
import type { Layer } from '../../records/project.ts';
import { rangeFrames } from '../time-range.ts';
import { phase } from './extended-motion.ts';

/** A range and its motion in frames of the project. */
export interface MotionFrames extends FrameRange {
  /** The motion's first frame. It may lie before the range, or before the project. */
  first: number;
  /** How many frames the whole motion lasts. */
  length: number;
  /** From this frame on the motion stands still. */
  stop: number;
}

type MovingRange = TimeRange & { motion?: MotionWindow };

export function motionFrames(range: MovingRange, durationInFrames: number, fps: number): MotionFrames {
  const frames = rangeFrames(range, durationInFrames, fps);
  const { start, end, motion } = range;
  const stop = Math.max(frames.start + 1, frames.end);
  if (!motion) return { ...frames, first: frames.start, length: frames.duration, stop };
  const { before, after, until } = motion;
  const first = nearestFrame(start - before, fps);
  const seconds = until === undefined ? (end ?? durationInFrames / fps) : start + until;
  const length = Math.max(1, nearestFrame(seconds + after, fps) - first);
  return { ...frames, first, length, stop: until === undefined ? stop : nearestFrame(seconds, fps) };
}

/** The way of a clip that looks otherwise the longer it is shown. */
export function clipMotionFrames(
  { timing, motion }: Pick<Layer, 'timing' | 'motion'>,
  durationInFrames: number,
  fps: number,
): MotionFrames {
  const range = { start: 0, end: null, ...timing, ...(motion && { motion }) };
  return motionFrames(range, durationInFrames, fps);
}

/** The range as it would be if it showed its whole motion. */
export function wholeRange<Range extends MovingRange>(range: Range): Range {
  const { motion, ...whole } = range;
  // A still shows one moment, however long it lasts.
  if (!motion || (motion.until ?? 0) > 0) return range;
  const { before, after, until } = motion;
  const end = until === undefined ? range.end : range.start + until;
  return { ...whole, ...timeRange(range.start - before, end === null ? null : end + after) } as Range;
}

/** How many frames of the motion have passed at a frame of the project. */
export function motionFrame({ first, stop }: MotionFrames, frame: number): number {
  return (frame < stop ? frame : stop - 1) - first;
}

/** Whether the motion stopped before the range: then the range only keeps what it has made of the clip. */
export function isPast({ start, stop }: MotionFrames): boolean {
  return stop <= start;
}

/** What is past counts for the whole clip. A moment between two frames belongs to the nearest one. */
export function hasBegun(frames: MotionFrames, frame: number): boolean {
  return frames.start <= Math.round(frame) || isPast(frames);
}

export interface Moment {
  running: boolean;
  /** Frames from the motion's first one. */
  frame: number;
  /** The same in seconds. */
  time: number;
  /** Seconds from the motion's first frame to its last. */
  span: number;
  /** The eased progress, after repeats. */
  progress: number;
}

/** The moment of a range that has begun. Behind it, its motion stays as the range's last frame shows it. */
export function momentOf(e: Effect, frames: MotionFrames, frame: number, fps: number): Moment {
  const passed = motionFrame(frames, frame);
  const time = passed / fps;
  const span = Math.max(0, (frames.length - 1) / fps);
  return {
    running: frame < frames.end && !isPast(frames),
    frame: passed,
    time,
    span,
    progress: ease(phase(e, time, span), e.curve),
  };
}

/**
 * The effect of a range, or the settings of a focus area, about to play faster or slower. Its keys may stand at plain seconds, as
 * programs write them: they get a scale, and stay with the moments of the motion.
 */
export function scaledKeys<Keyed extends Effect>(
  { effect, ...range }: MovingRange & { effect: Keyed },
  fps: number,
): Keyed {
  const { animation, animationDuration } = effect;
  if (!animation || animationDuration !== undefined) return effect;
  const span = (motionFrames(range, Number.POSITIVE_INFINITY, fps).length - 1) / fps;
  return span > 0 && Number.isFinite(span) ? { ...effect, animationDuration: span } : effect;
}
