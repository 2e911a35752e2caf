/**
 * Where a clip's box shows a point of its picture once waves have run over the surface and the corners have been moved, and
 * which point a place in the box shows.
 */
import { clamp } from '../base/checks.ts';
import { project } from '../effects/warp/corner-pin.ts';
import type { DisplacementPixels } from '../effects/warp/displacement-map.ts';
import { warpFieldPixels } from '../effects/warp/surface-warp.ts';
import type { Point, WarpField } from '../records/effects.ts';
import type { Rect } from '../records/project.ts';
import type { SceneLayer } from './types.ts';

export type BentBox = Pick<SceneLayer, 'warps' | 'region' | 'fieldRegion' | 'homography'>;

/** A warp says what each place shows, so where a point is shown has to be approached step by step. */
const STEPS = 12;

export function bendPoint({ warps, region, fieldRegion = region, homography }: BentBox, point: Point): Point {
  let shown = point;
  for (const { scale, field } of warps) {
    const from = shown;
    for (let step = 0; step < STEPS; step++) {
      const push = pushAt(field, fieldRegion, shown);
      shown = { x: from.x - scale * push.x, y: from.y - scale * push.y };
    }
  }
  return homography ? projected(homography.h, shown) : shown;
}

export function unbendPoint(
  { warps, region, fieldRegion = region, homography }: BentBox,
  shown: Point,
): Point {
  let point = homography ? projected(homography.inv, shown) : shown;
  for (const { scale, field } of warps.toReversed()) {
    const push = pushAt(field, fieldRegion, point);
    point = { x: point.x + scale * push.x, y: point.y + scale * push.y };
  }
  return point;
}

function projected(matrix: Parameters<typeof project>[0], { x, y }: Point): Point {
  const [px, py] = project(matrix, x, y);
  return { x: px, y: py };
}

const pixelsOf = new WeakMap<WarpField, DisplacementPixels>();

/** How far a field pushes at a place, as a share of its warp's scale. */
function pushAt(field: WarpField, region: Rect, { x, y }: Point): Point {
  let pixels = pixelsOf.get(field);
  if (!pixels) {
    pixels = warpFieldPixels(field);
    pixelsOf.set(field, pixels);
  }
  const { width, height, data } = pixels;
  const column = clamp(Math.round(((x - region.x) / region.width) * width - 0.5), 0, width - 1);
  const row = clamp(Math.round(((y - region.y) / region.height) * height - 0.5), 0, height - 1);
  const at = (row * width + column) * 4;
  return { x: data[at]! / 255 - 0.5, y: data[at + 1]! / 255 - 0.5 };
}
