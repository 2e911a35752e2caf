/** The blur that a focus clip lays over everything below it at one frame. */

import type { FocusPass, MoveState, ZoomState } from '../../records/effects.ts';
import type { Layer, Project } from '../../records/project.ts';
import { animatedValue } from '../motion/animation.ts';
import { momentOf, motionFrames } from '../motion/moment.ts';
import { moveStateAt, zoomStateAt } from '../motion/motion.ts';
import { effectsForLayer } from '../time-range.ts';
import { BLUR_DEFAULTS } from './blur.ts';
import { focusSegment } from './focus-clip.ts';

type Stage = Pick<Project, 'width' | 'height' | 'fps' | 'durationInFrames' | 'tracks'>;

/** The pass as the clip's settings give it, before the clip's own moves and zooms. */
export function focusBasePass(clip: Layer, frame: number, project: Stage): FocusPass {
  const { fps, durationInFrames, width, height } = project;
  const range = focusSegment(clip, durationInFrames / fps)!;
  const { effect } = range;
  const frames = motionFrames(range, durationInFrames, fps);
  const { time, span, progress } = momentOf(effect, frames, frame, fps);
  const from = effect.blurFrom ?? BLUR_DEFAULTS.blurFrom;
  const to = effect.blurTo ?? from;
  const value = (key: 'focusX' | 'focusY' | 'focusRadius' | 'focusFeather') =>
    animatedValue(effect, key, time, effect[key] ?? BLUR_DEFAULTS[key], span);
  return {
    mode: 'focus',
    amount: animatedValue(effect, 'blur', time, from + (to - from) * progress, span),
    x: value('focusX') * width,
    y: value('focusY') * height,
    radius: value('focusRadius'),
    feather: value('focusFeather'),
  };
}

export interface FocusMotionOptions {
  /** The id of an effect range to leave out. */
  omit?: string;
}

/** How far the clip's own ranges have moved and zoomed it at a frame. */
export function focusMotion(
  clip: Layer,
  frame: number,
  project: Stage,
  { omit }: FocusMotionOptions = {},
): { move: MoveState; zoom: ZoomState } {
  const effects = (effectsForLayer(clip, project.tracks) ?? []).filter(({ id }) => id !== omit);
  const { durationInFrames, fps } = project;
  return {
    move: moveStateAt(effects, frame, durationInFrames, fps),
    zoom: zoomStateAt(effects, frame, durationInFrames, fps),
  };
}

export function focusPass(
  clip: Layer,
  frame: number,
  project: Stage,
  options?: FocusMotionOptions,
): FocusPass {
  const base = focusBasePass(clip, frame, project);
  const { move, zoom } = focusMotion(clip, frame, project, options);
  // A zoom shifts its box by fractions of the box, which here is as wide as the circle.
  return {
    ...base,
    x: base.x + move.x + 2 * base.radius * zoom.x,
    y: base.y + move.y + 2 * base.radius * zoom.y,
    radius: base.radius * zoom.scale,
    feather: base.feather * zoom.scale,
  };
}
