/*
 * Tests the blend formulas on single channels, then whole premultiplied pixels, where alpha
 * decides how much of the formula shows.
 */
import { expect, test } from 'vitest';
import { BLEND_MODES, blendChannel, blendIndex, compositeBlend, normalizeBlend } from './blend-mode.ts';

test('normal blending is not stored, and names keep their case', () => {
  expect(normalizeBlend('normal')).toBeUndefined();
  expect(normalizeBlend('add')).toBe('add');
  expect(() => normalizeBlend('Multiply')).toThrow('알 수 없는 합성 방식');
  expect([blendIndex('multiply'), blendIndex('add'), blendIndex('normal')]).toEqual([1, 12, 0]);
});

// Columns are mode, backdrop, source and result. A black backdrop stays black under colorDodge
// even with a full source, and an unknown name acts as normal.
test.each([
  ['overlay', 0.25, 0.5, 0.25],
  ['colorDodge', 0, 1, 0],
  ['colorDodge', 0.5, 1, 1],
  ['colorBurn', 1, 0, 1],
  ['colorBurn', 0.5, 0.5, 0],
  ['hardLight', 0.5, 0.75, 0.75],
  ['softLight', 0.25, 1, 0.5],
  ['softLight', 0.5, 0.25, 0.375],
  ['exclusion', 0.5, 0.5, 0.5],
  ['none', 0.2, 0.7, 0.7],
])('%s of %f and %f is %f', (mode, backdrop, source, expected) => {
  expect(blendChannel(mode, backdrop, source)).toBeCloseTo(expected);
});

test('transparent pixels leave each other alone, in every mode', () => {
  const half = [0.25, 0.1, 0, 0.5] as const;
  for (const mode of [undefined, ...BLEND_MODES]) {
    expect(compositeBlend([0, 0, 0, 0], half, mode)).toEqual(half);
    expect(compositeBlend(half, [0, 0, 0, 0], mode)).toEqual(half);
  }
  // Straight red of the source is 0.25 / 0.5 = 0.5, so red is 0.5 * (0.5 * 0.5) + 0.5 * 0.5 =
  // 0.375.
  expect(compositeBlend([0.5, 0.5, 0.5, 1], half, 'multiply')).toEqual([
    expect.closeTo(0.375),
    expect.closeTo(0.3),
    0.25,
    1,
  ]);
});
