/** Effects that name places of a clip's picture, as they are for the part of it that a crop keeps. */
import { clamp } from '#core/base/checks.ts';
import { croppedMotion } from '#core/effects/motion/cropped-motion.ts';
import type { Effect, Pin } from '#core/records/effects.ts';
import type { Layer, Rect, Size } from '#core/records/project.ts';
import { type Pull, USUAL, withinReach } from '../pins/poses.ts';

/** A `region` of the whole `picture`, both in its pixels, becomes the picture of `clip`, which still has the whole one. */
export function keptEffect(effect: Effect, clip: Layer, picture: Size, region: Rect): Effect {
  const { pins } = effect;
  return pins ? keptPins(effect, pins, picture, region) : croppedMotion(effect, clip, picture, region);
}

/** Pins in what is cut off go with it. */
function keptPins(effect: Effect, pins: readonly Pin[], picture: Size, region: Rect): Effect {
  const [growthX, growthY] = [picture.width / region.width, picture.height / region.height];
  const pulled = <V extends Pull>(pull: V): V => ({
    ...pull,
    ...withinReach({ dx: pull.dx * growthX, dy: pull.dy * growthY }),
  });
  const growth = Math.max(picture.width, picture.height) / Math.max(region.width, region.height);
  return {
    ...effect,
    pinReach: clamp((effect.pinReach ?? USUAL.pinReach) * growth, 0.1, 1),
    pins: pins
      .map(({ keys, ...pin }) => ({
        ...pulled(pin),
        u: (pin.u * picture.width - region.x) / region.width,
        v: (pin.v * picture.height - region.y) / region.height,
        ...(keys && { keys: keys.map(pulled) }),
      }))
      .filter(({ u, v }) => u >= 0 && u <= 1 && v >= 0 && v <= 1),
  };
}
