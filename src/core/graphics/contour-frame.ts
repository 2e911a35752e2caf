/** A shape that follows a clip's outline: its size, a box that stands in for the outline, and the outline itself. */

import { atSize, cachedContour } from '../clips/alpha-geometry.ts';
import type { ShapeRecord } from '../records/graphics.ts';
import type { FollowContour, Layer, Size } from '../records/project.ts';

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

/** The outline of a followed picture, or of a whole sprite sheet, in a shape's box. Nothing until the picture has been read. */
export function followedPaths(
  { width, height }: Size,
  followed: Layer,
  { threshold, tolerance }: FollowContour,
): ShapeRecord['paths'] | undefined {
  const contour = cachedContour(followed.src, threshold, tolerance);
  return contour && atSize(contour, { width, height }).paths;
}

/**
 * What is seen of a shape that follows a clip, as a shape of its own: agents leave a box there, and the clip may have got another
 * picture. Nothing where that can't be told.
 */
export function seenOutline({ shape, followContour }: Layer, followed: Layer): Pick<Layer, 'shape'> | null {
  // The outline of a sprite sheet is that of all its cells.
  if (!shape || !followContour || followed.sprite) return null;
  const paths = followedPaths(shape, followed, followContour);
  return paths?.length ? { shape: { ...shape, paths } } : null;
}
