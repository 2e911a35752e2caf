/*
 * Checks the layout arithmetic of bar pictures with plain numbers, without a page. Tile widths
 * come first, then the strips made of them and the frame each tile shows, and at last the columns
 * and the drawn part of waveforms. Where only a part is drawn, `covers` confirms that it contains
 * the view.
 */
import { expect, test } from 'vitest';
import {
  covers,
  filmStrip,
  groupTileWidth,
  tileFrame,
  tileWidth,
  waveColumns,
  wavePart,
} from './bar-pictures.ts';

// Widths are 68 times the shape: 68 × 16 / 9 gives 121. Shapes are held between 0.4 and 3, hence
// 27 and 204, and a missing size counts as 16:9.
test.each([
  [{ width: 1920, height: 1080 }, 121],
  [{ width: 1080, height: 1920 }, 38],
  [{ width: 100, height: 1000 }, 27],
  [{ width: 5000, height: 1000 }, 204],
  [undefined, 121],
])('a tile has the shape of its film: %o', (size, width) => {
  expect(tileWidth(size)).toBe(width);
});

test("a group's tile has the shape of the canvas, within limits", () => {
  // Unlimited, these would be 91, 17 and 272.
  const widths = [4 / 3, 1 / 4, 4].map((shape) => groupTileWidth({ width: 720 * shape, height: 720 }));
  expect(widths).toEqual([91, 32, 216]);
});

test('tiles cover the bar; of a very long one those around the view', () => {
  const seen = { from: 0, to: 1000 };
  // 968 is exactly 8 tiles of 121, and one pixel more needs a ninth. An empty bar still gets one.
  expect([968, 969, 0].map((width) => filmStrip(width, 121, seen).count)).toEqual([8, 9, 1]);
  // The view's middle, 60,500, is 500 tiles in. Half of the 120 tiles go before it, so the first
  // is 440.
  const far = filmStrip(121_000, 121, { from: 60_000, to: 61_000 });
  expect(far).toEqual({ tile: 121, first: 440, count: 120, total: 1000 });
  const drawn = { from: far.first * 121, to: (far.first + far.count) * 121 };
  expect(covers(drawn, { from: 60_000, to: 61_000 }, 121_000)).toBe(true);
  expect(covers(drawn, { from: 70_000, to: 71_000 }, 121_000)).toBe(false);
  expect(filmStrip(121_000, 121, { from: -500, to: 500 }).first).toBe(0);
});

test('a tile shows the frame at its middle', () => {
  const strip = filmStrip(400, 100, { from: 0, to: 400 });
  expect([0, 1, 2, 3].map((index) => tileFrame(index, strip, 4, 30))).toEqual([15, 45, 75, 105]);
  // Without any length the last frame is 0, not -1.
  expect(tileFrame(0, strip, 0, 30)).toBe(0);
});

test('a waveform repeats with its sound, or ends with it', () => {
  // Ten peaks over ten seconds, of which the clip plays the second to the sixth at double speed.
  const peaks = { values: Float32Array.from({ length: 10 }, (_, second) => second / 10), duration: 10 };
  // Four seconds of source at double speed last two. Each of the 8 columns is half a second, one
  // peak further, so the sound is over after four.
  const played = { start: 2, end: 6, speed: 2, loop: true };
  const columns = (loop: boolean) =>
    waveColumns(peaks, { ...played, loop }, { from: 0, to: 4 }, 8).map((peak) => Math.round(peak * 10));
  expect(columns(true)).toEqual([2, 3, 4, 5, 2, 3, 4, 5]);
  expect(columns(false)).toEqual([2, 3, 4, 5]);
});

test('a column that stands for several peaks shows the greatest', () => {
  const peaks = { values: [0, 0.9, 0, 0, 0.2, 0, 0, 0], duration: 8 };
  const whole = { start: 0, end: 8, speed: 1, loop: false };
  // The first column spans peaks 0 to 3 and shows 0.9, though it begins on a 0.
  expect(waveColumns(peaks, whole, { from: 0, to: 8 }, 2)).toEqual([0.9, 0.2]);
});

test('a waveform wider than a canvas can be is drawn around the view', () => {
  expect(wavePart(900, { from: 100, to: 500 })).toEqual({ from: 0, to: 900 });
  // The 3,096 pixels to spare are split evenly around the view: 48,452 to 52,548.
  const part = wavePart(200_000, { from: 50_000, to: 51_000 });
  expect(part.to - part.from).toBe(4096);
  expect(covers(part, { from: 50_000, to: 51_000 }, 200_000)).toBe(true);
});
