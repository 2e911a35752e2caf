/** The frame of a shape that follows a clip's outline: its size, and a box that stands in for the outline itself. */

import type { ShapeRecord } from '../records/graphics.ts';
import type { Size } from '../records/project.ts';

/** The longest side that a contour shape may have. */
export const MAX_CONTOUR_SIDE = 4096;

export function contourSize({ width, height }: Size): Size {
  const scale = Math.min(1, MAX_CONTOUR_SIDE / width, MAX_CONTOUR_SIDE / height);
  const side = (length: number) => Math.max(1, Math.round(length * scale));
  return { width: side(width), height: side(height) };
}

export function contourBox({ width, height }: Size): Size & Pick<ShapeRecord, 'type' | 'paths'> {
  return {
    type: 'path',
    width,
    height,
    paths: [
      [
        [0, 0],
        [width, 0],
        [width, height],
        [0, height],
      ],
    ],
  };
}
