/*
 * Checks that cropping leaves a clip where it was seen, by comparing the placement and masks from
 * `keptInPlace` with those of the whole picture. The kept values must also pass through the
 * normalizers unchanged, so that a document can hold them. The last test turns to `draggedRegion`,
 * which supplies such regions and has to keep them inside the picture.
 */
import { expect, test } from 'vitest';
import { normalizePlacement } from '#core/clips/placement.ts';
import { maskAlpha, normalizeBrushMask, normalizeMask } from '#core/effects/looks/mask.ts';
import type { Mask } from '#core/records/effects.ts';
import type { Placement } from '#core/records/project.ts';
import { keptInPlace } from './keep-in-place.ts';
import { draggedRegion, type RegionHandle } from './region.ts';

const canvas = { width: 1280, height: 720 };
const picture = { width: 1000, height: 500 };
const half = (x: number) => ({ x, y: 0, width: 500, height: 500 });

// The picture is seen at 1.024 canvas pixels for one of its own. The centre of the left half lies
// 250 pixels left of the picture's, so the clip moves by -256, which a quarter turn makes vertical
// and a mirror turns round.
test.each<[string, Partial<Placement>, number, [x: number, y: number]]>([
  ['the left half', {}, 0, [-256, 0]],
  ['turned by a quarter', { rotation: 90 }, 0, [0, -256]],
  ['of a mirrored clip', { flipX: true }, 0, [256, 0]],
  ['far outside of the canvas', { x: 600 }, 500, [856, 0]],
])('%s stays in place', (_name, more, from, [x, y]) => {
  const placement = { x: 0, y: 0, scale: 1, ...more };
  const kept = keptInPlace({ placement }, picture, half(from), canvas).placement;
  // The half alone would be fitted at 1.152, so the scale falls to about 0.889 to keep the pixels
  // as large as before.
  expect([kept.x, kept.y, kept.scale]).toEqual([x, y, 1.024 / 1.152].map((value) => expect.closeTo(value)));
});

test('whatever small part is kept, a document can hold the clip', () => {
  const clip = {
    placement: { x: 0, y: 0, scale: 0.05, scaleX: 0.06 },
    mask: { shape: 'ellipse', x: 0.1, y: 0.1, width: 0.8, height: 0.8, feather: 0.4 } as const,
    brushMask: {
      base: 'full',
      strokes: [
        {
          mode: 'erase',
          size: 0.5,
          points: [
            [0, 0],
            [1, 1],
          ],
        },
      ],
    } as never,
  };
  // Eight pixels of 500 make brushes and feathers 62.5 times as large, and the ellipse reaches 50
  // widths out, so limits are met on many sides at once.
  const kept = keptInPlace(clip, picture, { x: 500, y: 250, width: 8, height: 8 }, canvas);
  expect(normalizePlacement(kept.placement, canvas)).toEqual(kept.placement);
  expect(normalizeMask(kept.mask)).toEqual(kept.mask);
  expect(normalizeBrushMask(kept.brushMask)).toEqual(kept.brushMask);
});

test.each<[string, Mask]>([
  ['ellipse', { shape: 'ellipse', x: 0.1, y: 0.1, width: 0.8, height: 0.8, invert: true }],
  [
    'polygon',
    {
      shape: 'polygon',
      points: [
        [0.1, 0.1],
        [0.9, 0.3],
        [0.4, 0.9],
      ],
    },
  ],
])('the %s of a mask runs through a small part as it did, far as it reaches', (_name, mask) => {
  const placement = { x: 0, y: 0, scale: 1 };
  // Each of the 25 tiles is a fifth of the picture each way. The ellipse is four tiles wide, more
  // than the three a mask may span, so it becomes a polygon in each of them.
  for (const [column, row] of [0, 1, 2, 3, 4].flatMap((x) => [0, 1, 2, 3, 4].map((y) => [x, y] as const))) {
    const region = { x: column * 200, y: row * 100, width: 200, height: 100 };
    const kept = keptInPlace({ placement, mask }, picture, region, canvas).mask!;
    expect(normalizeMask(kept)).toEqual(kept);
    let other = 0;
    for (let u = 0.025; u < 1; u += 0.05) {
      for (let v = 0.025; v < 1; v += 0.05) {
        const before = maskAlpha(mask, (column + u) / 5, (row + v) / 5, 2);
        if (Math.abs(maskAlpha(kept, u, v, 2) - before) > 0.5) other++;
      }
    }
    // A few of about 400 samples may differ, as a polygon only comes near the curve.
    expect(other, `${column} ${row}`).toBeLessThan(5);
  }
});

test.each<[RegionHandle, [x: number, y: number], [x: number, y: number, width: number, height: number]]>([
  ['se', [-900, -900], [0, 0, 8, 8]],
  ['nw', [900, 900], [92, 72, 8, 8]],
  ['e', [900, 0], [0, 0, 100, 80]],
])('dragging %s never empties the selection nor leaves the picture', (handle, [x, y], wanted) => {
  const region = draggedRegion(
    { x: 0, y: 0, width: 100, height: 80 },
    handle,
    { x, y },
    { width: 100, height: 80 },
  );
  expect([region.x, region.y, region.width, region.height]).toEqual(wanted);
  // Here the picture itself is narrower than the smallest selection of 8, so its full width of 5
  // has to stay selected.
  const narrow = { x: 0, y: 0, width: 5, height: 80 };
  expect(draggedRegion(narrow, handle, { x, y }, narrow)).toMatchObject({ x: 0, width: 5 });
});
