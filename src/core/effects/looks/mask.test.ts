/*
 * Checks that masks are stored in their shortest form, that malformed ones are refused, and that
 * visibility and fitting give numbers worked out by hand. Raw objects go through `normalizeMask`
 * before `maskAlpha` or `fitMask` sees them, as those take a finished mask. Much of the geometry
 * uses a box over the middle half of the picture, with edges at 0.25 and 0.75.
 */
import { describe, expect, test } from 'vitest';
import { fitMask, maskAlpha, normalizeBrushMask, normalizeMask, regularMask } from './mask.ts';

const box = { shape: 'rectangle', x: 0.25, y: 0.25, width: 0.5, height: 0.5 } as const;
const corners = (count: number) => Array.from({ length: count }, (_, index) => [index / count, 0]);

test('a mask is stored without what is at rest', () => {
  expect(normalizeMask({ ...box, feather: null, expand: 0, invert: false, points: [], other: 1 })).toEqual(
    box,
  );
  expect(normalizeMask({ ...box, feather: 0.1, invert: true })).toEqual({
    ...box,
    feather: 0.1,
    invert: true,
  });
  expect(normalizeMask(null)).toBeUndefined();
});

test.each([
  [[]],
  [{ ...box, shape: 'star' }],
  [{ ...box, width: 0 }],
  [{ ...box, x: '0' }],
  [{ ...box, invert: null }],
  [{ ...box, feather: 0.6 }],
  [{ shape: 'polygon', points: corners(2) }],
  [{ shape: 'polygon', points: corners(33) }],
  [{ shape: 'polygon', points: [...corners(2), [0, 0, 0]] }],
])('refuses %j as a mask', (value) => {
  // A null `invert` is refused although a null `feather` passes: sizes fall back to 0 on null,
  // while the flag may be left out but not null.
  expect(() => normalizeMask(value)).toThrow('마스크 설정 오류');
});

test('a brush mask holds at most 8192 points in all', () => {
  const stroke = (points: number) => ({
    mode: 'paint',
    size: 0.1,
    opacity: 1,
    points: Array.from({ length: points }, () => [0.5, 0.5]),
  });
  const full = { base: 'empty', strokes: Array.from({ length: 4 }, () => stroke(2048)) };
  expect(normalizeBrushMask(full)?.strokes[0]).not.toHaveProperty('opacity');
  // Four strokes of 2048 points use up all 8192, so a fifth with a single point is too much.
  expect(() => normalizeBrushMask({ ...full, strokes: [...full.strokes, stroke(1)] })).toThrow();
  expect(() => normalizeBrushMask({ base: 'full', strokes: [stroke(0)] })).toThrow();
});

describe('visibility', () => {
  const triangle = {
    shape: 'polygon',
    points: [
      [0, 0],
      [1, 0],
      [0, 1],
    ],
  } as const;
  test.each([
    [box, 0.5, 0.5, 1],
    [box, 0, 0, 0],
    [box, 0.25, 0.5, 0.5],
    [{ ...box, invert: true }, 0.5, 0.5, 0],
    [{ ...box, expand: 0.1 }, 0.2, 0.5, 1],
    [{ ...box, shape: 'ellipse' }, 0.3, 0.3, 0],
    [triangle, 0.2, 0.2, 1],
    [triangle, 0.6, 0.6, 0],
    [triangle, 0.5, 0.5, 0.5],
  ])('%j leaves (%f, %f) at %f', (mask, u, v, expected) => {
    // Without feather the edge is almost a step, and a point exactly on the outline gives 0.5. The
    // ellipse leaves out (0.3, 0.3), where hypot(0.8, 0.8) is about 1.13.
    expect(maskAlpha(normalizeMask(mask)!, u, v, 1)).toBeCloseTo(expected);
  });

  test('a soft edge is as wide in a wide picture as in a tall one', () => {
    // Distances count in picture heights, so at aspect 2 a horizontal one is halved to become a
    // fraction of the width.
    const soft = normalizeMask({ ...box, feather: 0.2 })!;
    // A tenth of the shorter side outside the outline the edge ends.
    expect(maskAlpha(soft, 0.25 - 0.099 / 2, 0.5, 2)).toBeGreaterThan(0);
    expect(maskAlpha(soft, 0.25 - 0.101 / 2, 0.5, 2)).toBe(0);
  });
});

test('a regular mask stands on its box, its first corner at the top', () => {
  // Sine and cosine leave tiny remainders, so the values are rounded before the exact comparison.
  const rounded = regularMask(4).points.map((point) => point.map((value) => Math.round(value * 1e9) / 1e9));
  expect(rounded).toEqual([
    [0.5, 0.25],
    [0.75, 0.5],
    [0.5, 0.75],
    [0.25, 0.5],
  ]);
});

test('a polygon without width goes to the middle of its new box', () => {
  const line = normalizeMask({
    shape: 'polygon',
    points: [
      [0.5, 0],
      [0.5, 1],
      [0.5, 0.5],
    ],
  })!;
  expect(fitMask(line, { x: 0, y: 0, width: 1, height: 0.5 })).toMatchObject({
    points: [
      [0.5, 0],
      [0.5, 0.5],
      [0.5, 0.25],
    ],
  });
});
