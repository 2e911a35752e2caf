/*
 * Checks how effects that name places in a picture are carried over to the part that a crop keeps.
 * Cameras, zooms and pins go through `keptEffect` by way of one helper, mostly with the left half
 * of the picture, where horizontal fractions double and vertical ones stay.
 */
import { expect, test } from 'vitest';
import { testClip } from '#core/document/testing.ts';
import { normalizeEffect } from '#core/effects/effects.ts';
import type { Effect } from '#core/records/effects.ts';
import { keptEffect } from './kept-effects.ts';

const picture = { width: 1000, height: 500 };
const clip = testClip('a', { dimensions: picture });
const left = { x: 0, y: 0, width: 500, height: 500 };
const near = (...values: number[]) => values.map((value) => expect.closeTo(value));

/**
 * Normalizes the effect first, as a document would hold it, and demands that the result needs no
 * further normalizing.
 */
function kept(effect: object, region = left): Effect {
  const result = keptEffect(normalizeEffect(effect), clip, picture, region);
  expect(normalizeEffect(result)).toEqual(result);
  return result;
}

test('a camera shows in what is left of the frame what it showed there', () => {
  const { viewToZoom, viewToX, viewToY, viewFromX } = kept({
    ...{ preset: 'frameZoom', viewToZoom: 2, viewToX: 0.4, viewToY: 0.5 },
  });
  // Of the columns from 150 to 650 the left half of the frame had those up to 400.
  expect([viewToZoom, viewToX! - 0.25, viewToX! + 0.25]).toEqual(near(2, 0.3, 0.8));
  expect([viewToY, viewFromX]).toEqual([0.5, undefined]);
});

test('a camera on what is cut off looks at the nearest that is left, and keys move too', () => {
  const keys = [
    { t: 0, zoom: 1, x: 0.5, y: 0.5 },
    { t: 1, zoom: 4, x: 0.75, y: 0.5 },
  ];
  const { viewKeys } = kept({ preset: 'frameZoom', viewControl: 'keys', viewKeys: keys });
  // Column 750 is cut off. At zoom 4 the view is a quarter wide, so its centre can go no further
  // right than 1 - 0.125 = 0.875.
  expect(viewKeys).toEqual([keys[0], { t: 1, zoom: 4, x: 0.875, y: 0.5 }]);
});

// Without an anchor the zoom goes to the middle, column 500, which is the right edge of the left
// half. In the last case it stays near the middle, so no anchor is needed.
test.each([
  [{}, left, 'right'],
  [{ zoomAnchor: 'top-right' }, left, 'top-right'],
  [{ zoomAnchor: 'top-left' }, { x: 500, y: 250, width: 500, height: 250 }, 'top-left'],
  [{ zoomAnchor: 'right' }, { x: 600, y: 240, width: 400, height: 260 }, 'top-right'],
  [{}, { x: 20, y: 0, width: 900, height: 500 }, undefined],
])('a zoom of %o goes on to the place nearest to where it went', (anchor, region, nearest) => {
  expect(kept({ preset: 'zoom', zoomTo: 2, ...anchor }, region).zoomAnchor).toBe(nearest);
});

test('pins stay on their places, and those outside go', () => {
  const pins = [
    { id: 'a', u: 0.25, v: 0.5, dx: 0.1, dy: 0.2, keys: [{ t: 0, dx: 0.1, dy: 0 }] },
    { id: 'b', u: 0.75, v: 0.5 },
  ];
  const effect = kept({ preset: 'pin', pins });
  expect(effect.pins).toEqual([
    { id: 'a', u: 0.5, v: 0.5, dx: 0.2, dy: 0.2, locked: false, keys: [{ t: 0, dx: 0.2, dy: 0 }] },
  ]);
  // The longer side is halved, so the reach doubles, but it ends at 1.
  expect(effect.pinReach).toBe(1);
});
