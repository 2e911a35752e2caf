/*
 * Draws small pictures through the compositor and compares the result, pixel by pixel, with what
 * the processor's functions give for the same looks. One tester serves the colour tests and a
 * wider one the masks. Colours go through expectColors, which allows 2 of 255 levels for rounding,
 * while the mask tests draw plain white and compare alpha by itself.
 */
import { describe, expect, test } from 'vitest';
import { keyPixel } from '#core/effects/looks/chroma-key.ts';
import { gradeColor } from '#core/effects/looks/color-grade.ts';
import type { SceneLut } from '#core/effects/looks/lut.ts';
import { maskAlpha } from '#core/effects/looks/mask.ts';
import type { SceneGrade } from '#core/frame/types.ts';
import type { Mask, Rgb } from '#core/records/effects.ts';
import { type Color, clip, frameTester, picture, solid } from './test-frames.ts';

const SIZE = { width: 16, height: 16 };
const tester = frameTester(SIZE, { antialias: false });

/** Colours from all over the cube. */
const colorAt = (x: number, y: number): Color => [x / 15, y / 15, ((x * 7 + y * 3) % 16) / 15, 1];
/**
 * expectColors calls colorAt again, so the picture and the expectations can't drift apart. Pixel
 * (3, 2) has a blue of ((21 + 6) % 16) / 15 = 11/15.
 */
const colors = picture(SIZE, colorAt);

function expectColors(frame: { at(x: number, y: number): number[] }, expected: (rgb: Rgb) => Rgb): void {
  for (let y = 0; y < SIZE.height; y++) {
    for (let x = 0; x < SIZE.width; x++) {
      const [r, g, b] = colorAt(x, y);
      const wanted = expected([r, g, b]);
      for (const [channel, value] of wanted.entries()) {
        expect(Math.abs(frame.at(x, y)[channel]! - value * 255), `${x}, ${y}`).toBeLessThanOrEqual(2);
      }
    }
  }
}

const table: SceneLut = {
  id: 'lut-test',
  size: 3,
  data: Uint8Array.from({ length: 81 }, (_, index) => (index * 89) % 256),
};

// The last two cases share the id of their table but not its bytes. A texture kept by id alone
// would pass the first and fail the second, so their order matters.
describe('colour correction on the GPU matches that on the processor', () => {
  test.each<[string, SceneGrade]>([
    ['brightness and contrast', { brightness: 0.1, contrast: 0.4 }],
    ['saturation and hue', { saturation: 1.6, hue: 75 }],
    ['temperature and tint', { temperature: 0.8, tint: -0.6, hue: -120 }],
    ['a colour table', { lut: table, lutMix: 0.7 }],
    ['another table of the same id', { lut: { ...table, data: table.data.toReversed() }, lutMix: 0.7 }],
  ])('%s', (_name, grade) => {
    const frame = tester.draw([clip('colors', SIZE, { grade })], { colors });
    expectColors(frame, (rgb) => gradeColor(rgb, grade, grade.lut));
  });
});

test('the chroma key on the GPU matches that on the processor', () => {
  const key = { color: [0, 1, 0] as Rgb, similarity: 0.3, smoothness: 0.4, spill: 0.8 };
  const frame = tester.draw([clip('colors', SIZE, { key })], { colors });
  // The frame holds colours multiplied by alpha, so the processor's are clamped to 0..1 and then
  // multiplied as well.
  expectColors(frame, (rgb) => {
    const keyed = keyPixel(rgb, 1, key);
    return keyed.rgb.map((channel) => Math.min(1, Math.max(0, channel)) * keyed.alpha) as Rgb;
  });
  // Shows that this key does remove something: the comparison above would also hold if neither
  // side keyed at all.
  expect(keyPixel([0.1, 0.9, 0.1], 1, key).alpha).toBe(0);
});

describe('masks on the GPU match those on the processor', () => {
  const wide = { width: 48, height: 24 };
  const wideTester = frameTester(wide, { antialias: false });
  test.each<[string, Mask]>([
    ['rectangle', { shape: 'rectangle', x: 0.2, y: 0.25, width: 0.5, height: 0.5, feather: 0.2 }],
    ['ellipse', { shape: 'ellipse', x: 0.1, y: 0.1, width: 0.6, height: 0.8, expand: 0.1, invert: true }],
    [
      'polygon',
      {
        shape: 'polygon',
        points: [
          [0.1, 0.1],
          [0.9, 0.2],
          [0.5, 0.5],
          [0.8, 0.9],
          [0.2, 0.8],
        ],
        feather: 0.1,
      },
    ],
  ])('%s', (_name, mask) => {
    const frame = wideTester.draw([clip('white', wide, { mask })], { white: solid(wide, [1, 1, 1, 1]) });
    for (let y = 0; y < wide.height; y++) {
      for (let x = 0; x < wide.width; x++) {
        // Masks are measured at pixel centres: x = 0 stands for 0.5 / 48. The 2 is the aspect 48 /
        // 24, and the last argument is the height of one pixel.
        const alpha = maskAlpha(mask, (x + 0.5) / wide.width, (y + 0.5) / wide.height, 2, 1 / wide.height);
        expect(Math.abs(frame.at(x, y)[3]! - alpha * 255), `${x}, ${y}`).toBeLessThanOrEqual(2);
      }
    }
  });
});
