/*
 * Draws small frames on the GPU and compares them with `compositeBlend`, pixel by pixel, for each
 * blend mode. The two pictures vary along different axes, so a single 9 by 9 frame pairs every
 * backdrop level with every source level in the red channel. A last test checks that blending
 * inside a group stays there.
 */
import { describe, expect, test } from 'vitest';
import { BLEND_MODES, compositeBlend } from '#core/graphics/blend-mode.ts';
import { type Color, clip, frameTester, picture, solid } from './test-frames.ts';

const SIZE = { width: 9, height: 9 };
/** Multiples of five stay whole when they are multiplied by an alpha of 0.6 or 0.8. */
const LEVELS = [0, 50, 65, 100, 130, 155, 190, 230, 255].map((level) => level / 255);
const tester = frameTester(SIZE, { antialias: false });

describe('blend modes on the GPU match those on the processor', () => {
  // Backdrop levels run down, source levels across; the channels differ so that none can stand for another.
  const backdrop = (alpha: number, y: number): Color => [LEVELS[y]!, LEVELS[8 - y]!, LEVELS[4]!, alpha];
  const source = (alpha: number, x: number): Color => [LEVELS[x]!, LEVELS[3]!, LEVELS[8 - x]!, alpha];
  // `compositeBlend` is given colours already multiplied by their coverage, and the clip's opacity
  // counts towards that. Alpha 0.8 at opacity 0.5 covers 0.4, so a full channel becomes 0.4.
  const premultiplied = ([r, g, b, a]: Color, opacity = 1): Color => {
    const covered = a * opacity;
    return [r * covered, g * covered, b * covered, covered];
  };

  test.each([...BLEND_MODES])('%s', (blend) => {
    // The first row is fully opaque; the second makes backdrop, source and clip all translucent,
    // so that errors in weighting by alpha show.
    for (const [below, above, opacity] of [
      [1, 1, 1],
      [0.6, 0.8, 0.5],
    ] as const) {
      const frame = tester.draw([clip('below', SIZE), clip('above', SIZE, { blend, opacity })], {
        below: picture(SIZE, (_x, y) => backdrop(below, y)),
        above: picture(SIZE, (x) => source(above, x)),
      });
      for (const [y] of LEVELS.entries()) {
        for (const [x] of LEVELS.entries()) {
          const expected = compositeBlend(
            premultiplied(backdrop(below, y)),
            premultiplied(source(above, x), opacity),
            blend,
          );
          // The frame holds levels up to 255, the expected colour fractions of one. Two levels are
          // allowed for rounding.
          for (const [channel, value] of frame.at(x, y).entries()) {
            expect(Math.abs(value - expected[channel]! * 255), `${x}, ${y}`).toBeLessThanOrEqual(2);
          }
        }
      }
    }
  });

  test('a clip inside a group blends with the group alone', () => {
    const inner = [clip('red', SIZE), clip('green', SIZE, { blend: 'multiply' })];
    const group = clip('group', SIZE, { children: { ...SIZE, layers: inner } });
    const frame = tester.draw([clip('white', SIZE), group], {
      white: solid(SIZE, [1, 1, 1, 1]),
      red: solid(SIZE, [1, 0, 0, 1]),
      green: solid(SIZE, [0, 1, 0, 0.5]),
    });
    // Green multiplied onto red is black, and at half coverage it leaves half of the red: 127. The
    // white below adds nothing, because the group's result is opaque.
    expect(frame.at(4, 4)).toEqual([127, 0, 0, 255]);
  });
});
