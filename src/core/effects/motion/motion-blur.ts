/** The blur that a moving clip gets from its own speed. */

import type { BlurPass, EffectSegment, Point } from '../../records/effects.ts';
import type { Project } from '../../records/project.ts';
import { BLUR_DEFAULTS } from '../looks/blur.ts';
import { phase } from './extended-motion.ts';
import { isPast, type MotionFrames, motionFrames } from './moment.ts';
import { moveStateAt } from './motion.ts';

/** At this many pixels a second a clip is blurred by 1. */
const SPEED_OF_ONE = 120;
/** How far before and after a frame its speed is measured, in frames. */
const REACH = 0.25;

/**
 * How fast a clip's moves carry it at a frame, in canvas pixels a second. Taken from the document alone, so
 * that playing, seeking and exporting agree.
 */
export function movementVelocity(
  effects: readonly EffectSegment[],
  frame: number,
  durationInFrames: number,
  fps: number,
): Point {
  for (const range of effects) {
    if (range.enabled === false || range.effect.preset !== 'move') continue;
    const frames = motionFrames(range, durationInFrames, fps);
    if (frame < frames.start || frame >= frames.end || isPast(frames)) continue;
    const moving = Math.min(frame, frames.stop - 1);
    const [from, to] = measuredWindow(range, frames, moving, fps);
    if (to <= from) break;
    const p = moveStateAt(effects, from, durationInFrames, fps);
    const q = moveStateAt(effects, to, durationInFrames, fps);
    const seconds = (to - from) / fps;
    return { x: (q.x - p.x) / seconds, y: (q.y - p.y) / seconds };
  }
  return { x: 0, y: 0 };
}

function measuredWindow(
  { effect }: EffectSegment,
  { first, length }: MotionFrames,
  frame: number,
  fps: number,
): [from: number, to: number] {
  const last = first + length - 1;
  const from = Math.max(first, frame - REACH);
  const to = Math.min(last, frame + REACH);
  if (effect.repeat?.mode !== 'repeat') return [from, to];
  const progress = (at: number) => phase(effect, (at - first) / fps, (last - first) / fps);
  if (progress(from) <= progress(to)) return [from, to];
  // The clip jumps back to the start in between, which is no movement.
  return progress(frame) < 0.5 ? [frame, to] : [from, frame];
}

/** Turns a motion blur into the directional blur of one frame; every other pass stays as it is. */
export function movementBlurPass(
  pass: BlurPass,
  effects: readonly EffectSegment[],
  frame: number,
  project: Pick<Project, 'durationInFrames' | 'fps'>,
): BlurPass {
  if (pass.mode !== 'motion') return pass;
  // Moves and blurs both lie on the stage: how the clip is turned or stretched there changes neither.
  const { x, y } = movementVelocity(effects, frame, project.durationInFrames, project.fps);
  const { strength = BLUR_DEFAULTS.motionStrength, maximum = BLUR_DEFAULTS.motionMax } = pass;
  return {
    ...pass,
    mode: 'directional',
    angle: (Math.atan2(0 - y, x) * 180) / Math.PI,
    amount: Math.min(maximum, (Math.hypot(x, y) * strength) / SPEED_OF_ONE),
  };
}
