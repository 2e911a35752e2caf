/** Shapes that follow the outline of a cropped clip: their lines stay as thick as they were, and masked where they were. */

import { cutToWindow } from '#core/base/geometry.ts';
import { contourBox } from '#core/graphics/contour-frame.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import type { Layer, Rect, Size } from '#core/records/project.ts';
import { drawLater } from '../../session/undrawn-pictures.ts';
import { keptMasks } from './kept-masks.ts';

/** The follower of a clip whose `picture` becomes a `region` of it. */
export function keptContour(follower: Layer, picture: Size, region: Rect): Layer {
  const { shape } = follower;
  if (!shape) return follower;
  const [x, y] = [shape.width / picture.width, shape.height / picture.height];
  const window = {
    ...{ x: region.x * x, y: region.y * y },
    ...{ width: Math.max(1, region.width * x), height: Math.max(1, region.height * y) },
  };
  const paths = (shape.paths ?? [])
    .map((loop) => cutToWindow(loop, window))
    .filter((loop) => loop.length > 2)
    .map((loop) => loop.map(([px, py]): [number, number] => [px - window.x, py - window.y]));
  const dimensions = { width: Math.round(window.width), height: Math.round(window.height) };
  const kept = {
    ...follower,
    ...keptMasks(follower, picture, region),
    dimensions,
    shape: normalizeShape({ ...shape, ...contourBox(dimensions), ...(paths.length && { paths }) }),
  };
  drawLater(kept);
  return kept;
}
