/*
 * Checks that mask shapes can be swapped, recognised and outlined without losing their place. The
 * shapes are compared by their bounds and by the choice that is read back from them, since a
 * ready-made polygon is stored as mere corner points.
 */
import { expect, test } from 'vitest';
import { fitMask, maskBounds, normalizeMask } from '#core/effects/looks/mask.ts';
import type { Mask } from '#core/records/effects.ts';
import { type MaskChoice, maskChoice, maskOutline, reshapedMask } from './mask-shapes.ts';

/**
 * 'none' and 'polygon' are left out because neither makes a new shape.
 */
const choices: MaskChoice[] = ['rectangle', 'ellipse', 'triangle', 'diamond', 'hexagon'];
const ellipse: Mask = {
  shape: 'ellipse',
  x: 0.1,
  y: 0.2,
  width: 0.6,
  height: 0.3,
  feather: 0.2,
  invert: true,
};

test('each shape takes the place and the edge of the one before, and is known again', () => {
  for (const choice of choices) {
    const fresh = reshapedMask(undefined, choice)!;
    const changed = normalizeMask(reshapedMask(ellipse, choice))!;
    expect([maskChoice(fresh), maskChoice(changed)]).toEqual([choice, choice]);
    expect(maskBounds(fresh)).toEqual({ x: 0.25, y: 0.25, width: 0.5, height: 0.5 });
    const { x, y, width, height } = maskBounds(changed);
    for (const [side, wanted] of [
      [x, 0.1],
      [y, 0.2],
      [width, 0.6],
      [height, 0.3],
    ] as const) {
      // A polygon's bounds are worked out from its corners, so they may differ by a rounding
      // error.
      expect(side).toBeCloseTo(wanted, 9);
    }
    expect(changed).toMatchObject({ feather: 0.2, invert: true });
    // Even stretched far out of proportion a shape is known, as it is compared with a regular one
    // in the same bounds.
    expect(maskChoice(fitMask(changed, { x: 0, y: 0, width: 2, height: 0.1 }))).toBe(choice);
  }
  expect(reshapedMask(ellipse, 'none')).toBeUndefined();
});

test('a polygon of its own is neither mistaken for a ready-made one nor changed', () => {
  // Nearly a diamond, but its lowest corner is at 0.6 instead of the middle, 0.5.
  const own: Mask = {
    shape: 'polygon',
    points: [
      [0.5, 0],
      [1, 0.5],
      [0.6, 1],
      [0, 0.5],
    ],
  };
  expect(maskChoice(own)).toBe('polygon');
  expect(reshapedMask(own, 'polygon')).toBe(own);
});

test('the line around an ellipse touches all sides of its box', () => {
  const points = maskOutline(ellipse);
  expect(maskBounds({ shape: 'polygon', points })).toEqual({
    x: expect.closeTo(0.1),
    y: expect.closeTo(0.2),
    width: expect.closeTo(0.6),
    height: expect.closeTo(0.3),
  });
});
