/** What motions that have ended still do to a clip, for a part of it that begins later. */
import { SAME_TIME } from '../../document/time-span.ts';
import { normalizeEffect } from '../effects.ts';
import { wholeTurn } from '../looks/light.ts';
import { rangeFrames } from '../time-range.ts';
import type { Effect, EffectSegment, PresetId } from '../types.ts';
import { pinsHold } from '../warp/pin-deform.ts';
import { momentOf, moveStateAt } from './motion.ts';
import { keyedPart } from './motion-part.ts';

/** The motions that go on after their range, and whether one does. */
const HOLDS: { readonly [Preset in PresetId]?: (e: Effect) => boolean } = {
  zoom: (e) => e.zoomTo !== undefined && e.zoomHold !== false,
  rotate: (e) => e.rotateHold !== false,
  move: (e) => e.moveHold !== false,
  frameZoom: (e) => e.viewHold === true,
  shapeStyle: (e) => e.shapeHold !== false,
  textStyle: (e) => e.shapeHold !== false,
  pin: pinsHold,
};

const MAX_DISTANCE = 10000;

/**
 * Of a clip's ranges those that have ended by a time and that a part of the clip from there on still needs. With each comes
 * the effect that leaves the clip as it is though it lasts only one frame.
 */
export function heldMotions(
  ranges: readonly EffectSegment[],
  time: number,
  fps: number,
): Map<EffectSegment, Effect> {
  const held = new Map<EffectSegment, Effect>();
  const begun = ranges
    .filter(({ enabled, start }) => enabled !== false && start < time - SAME_TIME)
    .map((range) => ({ range, ...range, effect: normalizeEffect(range.effect) }))
    .sort((a, b) => a.start - b.start);
  const hasEnded = ({ end }: EffectSegment) => end !== null && end <= time + SAME_TIME;
  for (const [preset, holds] of Object.entries(HOLDS)) {
    const chain = begun.filter(({ effect }) => effect.preset === preset);
    const ended = chain.filter((range) => hasEnded(range) && holds(range.effect));
    const last = ended.at(-1);
    // Moves add up; of the others the latest one says how the clip looks.
    if (!last || (preset !== 'move' && !chain.every(hasEnded))) continue;
    const isSum = preset === 'move' && ended.length > 1;
    held.set(last.range, isSum ? straightMove(ended, time, fps) : atItsEnd(last, fps));
  }
  return held;
}

/** A range of one frame shows the end of its motion, but the first of its keys. */
function atItsEnd(range: EffectSegment, fps: number): Effect {
  const frames = rangeFrames(range, Number.POSITIVE_INFINITY, fps);
  const end = momentOf(range.effect, frames, frames.end, fps);
  const effect = keyedPart(range.effect, end, end);
  const { viewKeys, pins } = effect;
  const lastPose = <Pose extends { t: number }>(poses: readonly Pose[]) =>
    poses.slice(-1).map((pose) => ({ ...pose, t: 0 }));
  return {
    ...effect,
    ...(viewKeys && { viewKeys: lastPose(viewKeys) }),
    ...(pins && { pins: pins.map((pin) => (pin.keys ? { ...pin, keys: lastPose(pin.keys) } : pin)) }),
  };
}

/** One move to where several have led. */
function straightMove(moves: readonly EffectSegment[], time: number, fps: number): Effect {
  const { x, y } = moveStateAt(moves, Math.round(time * fps), Number.POSITIVE_INFINITY, fps);
  return {
    ...normalizeEffect('move'),
    moveAngle: wholeTurn((Math.atan2(-y, x) * 180) / Math.PI),
    moveDistance: Math.min(MAX_DISTANCE, Math.hypot(x, y)),
  };
}
