/*
 * Pins the colour arithmetic to numbers for single colours. Corrections are first merged into one,
 * then applied to a colour, alone or with a small colour table. The chroma key cases share one key
 * made from empty settings and look at the alpha and the remaining colour that it gives a pixel.
 */
import { describe, expect, test } from 'vitest';
import type { Rgb } from '../../records/effects.ts';
import { keyFromValues, keyPixel } from './chroma-key.ts';
import { GRADE_DEFAULTS, gradeColor, mergeGrade } from './color-grade.ts';

function expectColor(rgb: Rgb, expected: Rgb): void {
  for (const [index, channel] of rgb.entries()) expect(channel).toBeCloseTo(expected[index]!, 3);
}

describe('several corrections on one clip', () => {
  test.each([
    [[], null],
    [[{}, { lutMix: 0.3 }], null],
    [[{ brightness: 0.6 }, { brightness: 0.6 }], { brightness: 1 }],
    [[{ saturation: 2 }, { saturation: 2 }], { saturation: 2 }],
    [[{ lut: 'lut-a', lutMix: 0.5 }, { lut: 'lut-b', lutMix: 0.5 }, {}], { lut: 'lut-b', lutMix: 0.25 }],
  ])('%j become %j', (list, expected) => {
    // A null expectation passes through `&&` as null, while an object is completed with the
    // defaults. Brightness adds up and is cut, 0.6 + 0.6 to 1, whereas `lutMix` multiplies, 0.5 *
    // 0.5 * 1 to 0.25.
    expect(mergeGrade(list)).toEqual(expected && { ...GRADE_DEFAULTS, ...expected });
  });
});

// Contrast 1 doubles the distance from 0.5, so 0.25 falls to 0. Hue 60 drives the blue of pure red
// below 0, where the final cut leaves 0.
test.each<[Rgb, object, Rgb]>([
  [[0.5, 0.5, 0.5], { brightness: 0.2 }, [0.7, 0.7, 0.7]],
  [[0.25, 0.5, 0.75], { contrast: 1 }, [0, 0.5, 1]],
  [[1, 0, 0], { saturation: 0 }, [0.2126, 0.2126, 0.2126]],
  [[0.5, 0.5, 0.5], { temperature: 1 }, [0.6, 0.5, 0.4]],
  [[0.5, 0.5, 0.5], { tint: 1 }, [0.5, 0.4, 0.5]],
  [[1, 0, 0], { hue: 60 }, [0.504, 0.4339, 0]],
])('%j with %j becomes %j', (rgb, grade, expected) => {
  expectColor(gradeColor(rgb, grade), expected);
});

test('a colour table is mixed in after the other corrections were cut to the range', () => {
  // A table that turns every colour into its negative.
  const data = new Uint8Array(24);
  for (let point = 0; point < 8; point += 1) {
    // Bit `axis` of `point` tells whether the grid point lies at 1 on that axis, with red running
    // fastest.
    for (let axis = 0; axis < 3; axis += 1) data[point * 3 + axis] = (point >> axis) & 1 ? 0 : 255;
  }
  // Brightness lifts the colour to [1.5, 1, 0.5], the cut makes it [1, 1, 0.5], its negative is
  // [0, 0, 0.5], and half of each gives grey. Without the cut, red would not land on 0.5.
  const graded = gradeColor([1, 0.5, 0], { brightness: 0.5, lutMix: 0.5 }, { size: 2, data });
  expectColor(graded, [0.5, 0.5, 0.5]);
});

describe('the default chroma key', () => {
  const key = keyFromValues({});

  test.each<[Rgb, number]>([
    [[0, 1, 0], 0],
    [[0, 0.2, 0], 0],
    [[0, 0.1, 0], 1],
    [[1, 1, 1], 1],
    [[0.4, 0.6, 0.4], 1],
  ])('leaves %j an alpha of %f', (rgb, alpha) => {
    expect(keyPixel(rgb, 1, key).alpha).toBeCloseTo(alpha, 2);
  });

  test.each<[Rgb, Rgb]>([
    [
      [0, 1, 0],
      [0.358, 0.858, 0.358],
    ],
    [
      [0.5, 0.5, 0.5],
      [0.5, 0.5, 0.5],
    ],
    [
      [0.4, 0.6, 0.4],
      [0.452, 0.579, 0.452],
    ],
  ])('takes the green cast of %j away', (rgb, expected) => {
    expectColor(keyPixel(rgb, 1, key).rgb, expected);
  });

  test('takes its own colour away even without similarity and smoothness', () => {
    expect(keyPixel([0, 1, 0], 1, keyFromValues({ keySimilarity: 0, keySmoothness: 0 })).alpha).toBe(0);
  });
});
