/*
 * Draws small scenes and reads single pixels back to check where a picture lands. Sources are
 * filled point by point with colours from 0 to 1, a layer finds its source by its id, and the
 * drawn frame gives bytes. The tests share one tester, except for the panorama, which makes its
 * own and disposes of it.
 */
import { describe, expect, test } from 'vitest';
import { multiply, parseTransform, translate } from '#core/base/matrix.ts';
import { cornerHomography, project } from '#core/effects/warp/corner-pin.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import { type Color, clip, frameTester, picture, solid } from './test-frames.ts';

const SIZE = { width: 32, height: 32 };
const tester = frameTester(SIZE, { antialias: false });
const RED: Color = [1, 0, 0, 1];
const BLUE: Color = [0, 0, 1, 1];
/** Red on top of blue, so that up and down can't be mistaken. */
const flag = picture(SIZE, (_x, y) => (y < 16 ? RED : BLUE));

const red = [255, 0, 0, 255];
const blue = [0, 0, 255, 255];
const nothing = [0, 0, 0, 0];

test('a picture stands upright on the canvas, also by way of a group', () => {
  for (const layer of [
    clip('flag', SIZE),
    clip('group', SIZE, { children: { ...SIZE, layers: [clip('flag', SIZE)] } }),
  ]) {
    const frame = tester.draw([layer], { flag });
    expect([frame.at(3, 2), frame.at(3, 29)]).toEqual([red, blue]);
  }
});

test('a group that turns is as sharp at each angle: an error of the arithmetic gives it no more pixels', () => {
  // Half a pixel down, the border between the colours falls inside a row, so a change in the
  // group's pixel count would show as another mixture.
  const children = { ...SIZE, layers: [clip('flag', SIZE, { matrix: translate(0, 0.5) })] };
  const group = (a: number) =>
    tester.draw([clip('group', SIZE, { matrix: [a, 0, 0, 1, 0, 0], children })], { flag });
  // The factor is the next number above 1. A width of 32 times that would round up to 33 pixels,
  // had `wholePixels` not taken a thousandth off first.
  expect(group(1 + 2 ** -52).difference(group(1))).toBe(0);
});

test('the matrix and the view place the box', () => {
  // The turn maps a point to (16 - y / 2, x / 2): the centre of pixel 14 shows row 3, which is
  // red, that of pixel 2 row 27, which is blue, and 18 lies outside.
  const matrix = multiply(translate(16, 0), parseTransform('rotate(90deg) scale(0.5)', 32, 32));
  const turned = tester.draw([clip('flag', SIZE, { matrix })], { flag });
  // The top of the picture now lies to the right.
  expect([turned.at(14, 8), turned.at(2, 8), turned.at(18, 8)]).toEqual([red, blue, nothing]);
  const shifted = tester.draw([clip('flag', SIZE, { matrix })], { flag }, { view: { scale: 2, x: 4, y: 0 } });
  expect([shifted.at(30, 8), shifted.at(8, 8), shifted.at(2, 8)]).toEqual([red, blue, nothing]);
});

test('a window beyond the picture shows transparency, not stretched edges', () => {
  // The window runs from -0.5 to 1.5, so the picture fills only pixels 8 to 24 each way.
  const frame = tester.draw([clip('flag', SIZE, { uv: [-0.5, -0.5, 2, 2] })], { flag });
  expect([frame.at(4, 16), frame.at(16, 12), frame.at(16, 20)]).toEqual([nothing, red, blue]);
});

test('the cells of a sprite sheet keep their neighbours out, enlarged and made smaller', () => {
  const cell = [0, 0, 0.5, 1] as const;
  // Of the last one's pixels, one lies in both cells.
  for (const width of [8, 640, 9]) {
    const size = { width, height: width };
    // At 9 pixels the cell ends at 4.5. Column 4 is blue here, and `wholeSpan` keeps just columns
    // 0 to 3.
    const sheet = picture(size, (x) => (x < Math.floor(width / 2) ? RED : BLUE));
    const frame = tester.draw([clip('sheet', SIZE, { uv: [...cell], cell: [...cell] })], { sheet });
    expect([frame.at(0, 16), frame.at(31, 16)], `${width} pixels`).toEqual([red, red]);
  }
});

describe('corner pins', () => {
  const content = { x: 0, y: 0, ...SIZE };
  const homography = cornerHomography(content, { tl: [0.3, 0.1], tr: [-0.2, 0], br: [0, -0.1], bl: [0, 0] });
  /** A ramp whose value tells the place in the picture. */
  const ramp = picture(SIZE, (x, y) => [x / 31, y / 31, 0, 1]);

  test('each pixel shows its exact place in the picture', () => {
    const frame = tester.draw([clip('ramp', SIZE, { homography })], { ramp });
    for (const [u, v] of [
      [8, 8],
      [16, 20],
      [24, 10],
      [12, 28],
    ] as const) {
      const [x, y] = project(homography.h, u, v).map(Math.floor) as [number, number];
      // The pixel's centre goes back through the inverse, as rounding down moved it away from the
      // projected point.
      const [back, down] = project(homography.inv, x + 0.5, y + 0.5);
      // Pixel n of the ramp holds n / 31 at its centre, n + 0.5, hence the half taken off. A step
      // is about 8 bytes, so a tolerance of 2 is a quarter of a pixel.
      const [r, g] = frame.at(x, y);
      expect(Math.abs(r! - ((back - 0.5) / 31) * 255)).toBeLessThanOrEqual(2);
      expect(Math.abs(g! - ((down - 0.5) / 31) * 255)).toBeLessThanOrEqual(2);
    }
    expect(frame.at(1, 8)).toEqual(nothing);
  });

  test('blurs, warps and shadows keep the pin', () => {
    const looks: Partial<SceneLayer>[] = [
      { blurs: [{ amount: 0.5 }] },
      { warps: [{ scale: 0, field: { kind: 'symmetric', time: 0, direction: 'both', random: false } }] },
      { shadow: { rgb: [0, 0, 0], opacity: 1, blur: 0, x: 0, y: 0, size: 1 } },
    ];
    // None of these looks changes the white middle. A shadow that missed the pin would blacken the
    // pixel at (2, 8).
    for (const look of looks) {
      const frame = tester.draw([clip('white', SIZE, { homography, ...look })], {
        white: solid(SIZE, [1, 1, 1, 1]),
      });
      expect(frame.at(16, 16)).toEqual([255, 255, 255, 255]);
      expect(frame.at(2, 8)).toEqual(nothing);
    }
  });
});

test('a panorama that is longer than any texture is drawn all the same', () => {
  const size = { width: 40, height: 10 };
  const { draw, compositor } = frameTester(size);
  const { gl } = compositor;
  // WebGL refuses a texture wider than this limit, so the element can't be uploaded in one piece
  // as it is.
  const panorama = new OffscreenCanvas(gl.getParameter(gl.MAX_TEXTURE_SIZE) + 100, 4);
  const context = panorama.getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = 'red';
  context.fillRect(0, 0, panorama.width / 2, 4);
  const drawn = draw([clip('a', size)], { a: { element: panorama } });
  expect([drawn.at(10, 5), drawn.at(30, 5)]).toEqual([
    [255, 0, 0, 255],
    [0, 0, 0, 0],
  ]);
  compositor.dispose();
});
