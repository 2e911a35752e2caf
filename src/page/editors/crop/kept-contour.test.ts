/*
 * Checks that the outline following a clip is cut and moved along with the clip's crop. The shape
 * has half the picture's resolution, so regions are halved before they meet its paths.
 */
import { expect, test } from 'vitest';
import { testClip } from '#core/document/testing.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { keptContour } from './kept-contour.ts';

const picture = { width: 8000, height: 4000 };
const follower = (paths: [number, number][][]) =>
  testClip('a', {
    mask: { shape: 'rectangle', x: 0.5, y: 0, width: 0.25, height: 0.5 },
    shape: normalizeShape({ type: 'path', width: 4000, height: 2000, strokeWidth: 9, paths }),
  });

test('the outline of a part has its pixels as large as before, its lines as thick, and its mask in place', () => {
  const square: [number, number][] = [
    [1000, 0],
    [3000, 0],
    [3000, 1000],
    [1000, 1000],
  ];
  // The right half becomes a window from 2000 to 4000 in the shape, so the square's columns from
  // 2000 to 3000 end up at 0 to 1000.
  const region = { x: 4000, y: 0, width: 4000, height: 4000 };
  const { shape, dimensions, mask } = keptContour(follower([square]), picture, region);
  expect(dimensions).toEqual({ width: 2000, height: 2000 });
  expect(mask).toEqual({ shape: 'rectangle', x: 0, y: 0, width: 0.5, height: 0.5 });
  expect(shape).toMatchObject({ width: 2000, height: 2000, strokeWidth: 9 });
  const [xs, ys] = [0, 1].map((axis) => shape!.paths![0]!.map((point) => point[axis]!));
  expect([Math.min(...xs!), Math.max(...xs!), Math.min(...ys!), Math.max(...ys!)]).toEqual([
    0, 1000, 0, 1000,
  ]);

  // This window starts at 3500, past the square. With no loop left, the shape keeps its old paths.
  const outside = keptContour(follower([square]), picture, { ...region, x: 7000, width: 1000 });
  expect(outside.shape!.paths).toHaveLength(1);
});
