/*
 * Checks that rounding a dragged corner keeps the opposite sides on the picture's edge.
 */
import { expect, test } from 'vitest';
import { draggedRegion, roundedRegion, wholePicture } from './region.ts';

const picture = { width: 200, height: 100 };

test('a region that is dragged by half a pixel ends with the picture', () => {
  // In the first case 10.5 and 189.5 round up to 11 and 190, so x is capped at 10.
  for (const by of [
    { x: 10.5, y: 20.5 },
    { x: 10.4, y: 20.6 },
  ]) {
    const region = roundedRegion(draggedRegion(wholePicture(picture), 'nw', by, picture), picture);
    expect([region.x + region.width, region.y + region.height]).toEqual([200, 100]);
  }
});
