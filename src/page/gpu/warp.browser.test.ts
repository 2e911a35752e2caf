/*
 * Draws a picture whose colours encode position, bends it, and works out from the colours which
 * picture point landed on each pixel. Red holds the column and green the row, both divided by 63.
 * Waves are compared with the field that drives them, waves under a corner pin with the same pin
 * alone, and a pin mesh with the shift its pin asks for. Tolerances are needed because colours
 * come back as 8-bit levels, about a quarter of a pixel each.
 */
import { expect, test } from 'vitest';
import { rememberContour } from '#core/clips/alpha-geometry.ts';
import { cornerHomography } from '#core/effects/warp/corner-pin.ts';
import { pinMeshAt } from '#core/effects/warp/pin-deform.ts';
import { surfaceBounds, warpFieldPixels } from '#core/effects/warp/surface-warp.ts';
import type { EffectSegment, WarpField } from '#core/records/effects.ts';
import { clip, frameTester, picture } from './test-frames.ts';

const SIZE = { width: 64, height: 64 };
const tester = frameTester(SIZE, { antialias: false });
/** A ramp whose colours tell the place in the picture. */
const ramp = picture(SIZE, (x, y) => [x / 63, y / 63, 0, 1]);
const content = { x: 0, y: 0, ...SIZE };

test('waves show each point of the picture from where their field says', () => {
  const field: WarpField = { kind: 'symmetric', time: 0.3, direction: 'both', random: false };
  // A field value of 0.5 means no shift, so a scale of 12 moves the lookup by at most 6 pixels
  // either way. The sampled points, 12 to 47, therefore never look outside the picture.
  const scale = 12;
  const region = surfaceBounds(scale, 64, 64);
  const frame = tester.draw([clip('ramp', SIZE, { warps: [{ scale, field }], region })], { ramp });
  const { width, height, data } = warpFieldPixels(field);
  // Takes the nearest field pixel for the centre of an output pixel. The field spans the whole
  // region, not just the picture, hence the subtraction of the region's origin.
  const fieldAt = (x: number, y: number) => {
    const column = Math.floor(((x + 0.5 - region.x) / region.width) * width);
    const row = Math.floor(((y + 0.5 - region.y) / region.height) * height);
    return [data[(row * width + column) * 4]! / 255, data[(row * width + column) * 4 + 1]! / 255] as const;
  };
  for (let y = 12; y < 52; y += 5) {
    for (let x = 12; x < 52; x += 5) {
      const [across, down] = fieldAt(x, y);
      // Red and green turn back into a place: a red level of 102 is 102 / 255 × 63 = 25.2 columns.
      const [r, g] = frame.at(x, y);
      // The field is read between its pixels here and at them there: within half a pixel of the picture.
      expect(Math.abs((r! / 255) * 63 - (x + scale * (across - 0.5))), `${x}, ${y}`).toBeLessThan(0.6);
      expect(Math.abs((g! / 255) * 63 - (y + scale * (down - 0.5))), `${x}, ${y}`).toBeLessThan(0.6);
    }
  }
});

test('waves keep a picture that a corner pin brings close to its horizon', () => {
  const field: WarpField = { kind: 'symmetric', time: 0.3, direction: 'both', random: false };
  // The top corners move towards each other by 0.42 of the width each, leaving a top edge 0.16 as
  // wide as the bottom one. That strong perspective brings the horizon near the picture.
  const homography = cornerHomography(content, { tl: [0.42, 0], tr: [-0.42, 0], br: [0, 0], bl: [0, 0] });
  const looks = { homography, warps: [{ scale: 2, field }], region: surfaceBounds(2, 64, 64) };
  const frame = tester.draw([clip('ramp', SIZE, looks)], { ramp });
  const plain = tester.draw([clip('ramp', SIZE, { homography })], { ramp });
  // One row near the narrowed top, one in the middle and one near the bottom. Full alpha shows
  // that the picture is still drawn there; 16 green levels allow a difference of about 4 picture
  // rows.
  for (const y of [4, 30, 60]) {
    expect(frame.at(32, y)[3], `${y}`).toBe(255);
    expect(Math.abs(frame.at(32, y)[1]! - plain.at(32, y)[1]!), `${y}`).toBeLessThan(16);
  }
});

test('pins pull the picture along, and what is far away stays', () => {
  const src = 'data:image/png;base64,AAAC';
  const corners: [number, number][] = [
    [0, 0],
    [64, 0],
    [64, 64],
    [0, 64],
  ];
  rememberContour(src, 8, 0, { bounds: content, paths: [corners], ...SIZE });
  // The pin sits in the middle and pulls by a quarter of the width: 16 of 64 pixels, from column
  // 32 to column 48.
  const pin = { id: 'pin', u: 0.5, v: 0.5, dx: 0.25, dy: 0, locked: false };
  const effect = { preset: 'pin', pins: [pin], pinMode: 'hold', pinDensity: 16, pinReach: 0.4 };
  const range = { id: 'range', start: 0, end: 1, enabled: true, effect } as EffectSegment;
  const mesh = pinMeshAt({ src }, [range], 29, 30, 30, { content })!;
  const frame = tester.draw([clip('ramp', SIZE, { mesh })], { ramp });
  // The middle of the picture now lies a quarter of its width to the right.
  expect(frame.at(48, 32)[0]! / 255).toBeCloseTo(0.5, 1);
  // Near the corner nothing has moved: column 4 is stored as level 16, and 16 / 255 × 63 rounds
  // back to 4.
  expect(
    frame
      .at(4, 4)
      .slice(0, 2)
      .map((level) => Math.round((level / 255) * 63)),
  ).toEqual([4, 4]);
});
