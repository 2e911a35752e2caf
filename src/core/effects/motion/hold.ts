/** Which effects go on after their range: what they have made of the clip stays. */

import type { Effect, PresetId } from '../../records/effects.ts';
import { normalizeEffect } from '../effects.ts';
import { pinsHold } from '../warp/pin-deform.ts';

const HOLDS: { readonly [Preset in PresetId]?: (e: Effect) => boolean } = {
  zoom: (e) => e.zoomTo !== undefined && e.zoomHold !== false,
  rotate: (e) => e.rotateHold !== false,
  move: (e) => e.moveHold !== false,
  frameZoom: (e) => e.viewHold === true,
  shapeStyle: (e) => e.shapeHold !== false,
  textStyle: (e) => e.shapeHold !== false,
  pin: pinsHold,
  sprite: () => true,
};

/** The effect may be one that an agent wrote. */
export function holds(effect: Effect): boolean {
  const e = normalizeEffect(effect);
  return HOLDS[e.preset]?.(e) ?? false;
}
