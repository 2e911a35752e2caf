/** Where a clip's drop shadow lies on the canvas, and which settings bring it to another place. */
import { roundTo } from '#core/base/checks.ts';
import { applyMatrix, inverseAffine, type Matrix } from '#core/base/matrix.ts';
import { resolveShadow, SHADOW_RANGES, shadowOffset } from '#core/effects/looks/shadow.ts';
import type { Point, Shadow } from '#core/records/effects.ts';
import { cornersOnCanvas, type ShownClip } from '../transform/shown-clip.ts';

export interface ShadowGeometry {
  /** As it is drawn. */
  readonly shadow: Shadow;
  readonly clipCorners: readonly Point[];
  readonly clipCentre: Point;
  /** From the clip's centre to that of its shadow, in canvas pixels. */
  readonly offset: Point;
  readonly centre: Point;
  readonly corners: readonly Point[];
}

/** A shadow as it is drawn: one that follows the light falls away from it. */
export function drawnShadow(shadow: Shadow | undefined, lightAngle: number | undefined): Shadow | undefined {
  return resolveShadow(shadow, lightAngle === undefined ? null : { angle: lightAngle });
}

export function shadowGeometry(shown: ShownClip): ShadowGeometry | null {
  const shadow = drawnShadow(shown.clip.shadow, shown.lightAngle);
  if (!shadow) return null;
  const clipCorners = cornersOnCanvas(shown);
  const clipCentre = {
    x: clipCorners.reduce((sum, { x }) => sum + x, 0) / clipCorners.length,
    y: clipCorners.reduce((sum, { y }) => sum + y, 0) / clipCorners.length,
  };
  const { x, y } = shadowOffset(shadow);
  const offset = applyMatrix(withoutOrigin(shown.parentMatrix), x, y);
  const centre = { x: clipCentre.x + offset.x, y: clipCentre.y + offset.y };
  const corners = clipCorners.map((corner) => ({
    x: centre.x + (corner.x - clipCentre.x) * shadow.size,
    y: centre.y + (corner.y - clipCentre.y) * shadow.size,
  }));
  return { shadow, clipCorners, clipCentre, offset, centre, corners };
}

/** The settings that put a shadow so far from its clip. Right below the clip it keeps its angle. */
export function shadowAt(
  { x, y }: Point,
  parentMatrix: Matrix,
  angle: number,
): Pick<Shadow, 'distance' | 'angle'> {
  const back = inverseAffine(withoutOrigin(parentMatrix));
  const offset = back ? applyMatrix(back, x, y) : { x, y };
  const distance = Math.min(SHADOW_RANGES.distance[1], roundTo(Math.hypot(offset.x, offset.y), 10));
  if (distance === 0) return { distance, angle };
  const degrees = (Math.atan2(-offset.y, offset.x) * 180) / Math.PI;
  return { distance, angle: roundTo((degrees + 360) % 360, 10) };
}

/** Shadows are moved in the pixels of the stage that the clip stands on, which a group may have scaled and turned. */
function withoutOrigin([a, b, c, d]: Matrix): Matrix {
  return [a, b, c, d, 0, 0];
}
