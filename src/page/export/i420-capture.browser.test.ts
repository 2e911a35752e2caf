/*
 * Draws a known gradient, captures it as I420, paints the resulting video frame onto a 2D canvas
 * and compares the colours with the source. A second, white picture is captured before the first
 * is fetched, which shows that overlapping captures keep their own pixels.
 */
import { expect, test } from 'vitest';
import { createCompositor } from '../gpu/compositor.ts';
import { clip, picture } from '../gpu/test-frames.ts';
import { createI420Capture } from './i420-capture.ts';

test.each([
  [64, 36],
  [71, 45],
])('a %i × %i canvas becomes a video frame of the same colours, the right way up', async (width, height) => {
  const compositor = createCompositor(new OffscreenCanvas(width, height));
  const source = picture({ width, height }, (x, y) => [x / width, y / height, x > 30 && y > 20 ? 1 : 0.2, 1]);
  const scene = { width, height, layers: [clip('a', { width, height })] };
  const sources = new Map([['a', { element: source }]]);
  // 71 × 45 becomes 70 × 44. A row of 70 then takes 18 texels, or 72 bytes, so this case also
  // covers padded strides.
  const even = { width: width & ~1, height: height & ~1 };
  const capture = createI420Capture(compositor.gl, even.width, even.height);
  compositor.render(scene, sources, { background: [0, 0, 0, 1] });
  const first = capture.capture();
  // The next frame is drawn before the first one is read.
  compositor.render({ ...scene, layers: [] }, sources, { background: [1, 1, 1, 1] });
  // The first capture still holds its pixel buffer, so this one gets another.
  const second = capture.capture();

  const shown = new OffscreenCanvas(even.width, even.height);
  const context = shown.getContext('2d')!;
  const pixelsOf = (taken: typeof first) => {
    const frame = taken.frame({ timestamp: 0, duration: 1 })!;
    context.drawImage(frame, 0, 0);
    frame.close();
    return context.getImageData(0, 0, even.width, even.height).data;
  };
  const pixels = pixelsOf(first);
  let off = 0;
  // Colour is halved in size. So the same four pixels are compared, away from edges, where it blurs.
  const mean = (data: ArrayLike<number>, rowLength: number, x: number, y: number, channel: number) => {
    const valueAt = (column: number, row: number) => data[(row * rowLength + column) * 4 + channel]!;
    return (valueAt(x, y) + valueAt(x + 1, y) + valueAt(x, y + 1) + valueAt(x + 1, y + 1)) / 4;
  };
  for (let y = 2; y < even.height - 2; y += 2) {
    for (let x = 2; x < even.width - 2; x += 2) {
      // Blue jumps between 30 and 31, so the blocks at columns 28, 30 and 32 are left out, as are
      // rows 18, 20 and 22.
      if (Math.abs(x - 30) < 4 || Math.abs(y - 20) < 4) continue;
      for (const channel of [0, 1, 2]) {
        // The source keeps its full row length, 71 in the odd case.
        const wanted = mean(source.data, width, x, y, channel);
        off = Math.max(off, Math.abs(wanted - mean(pixels, even.width, x, y, channel)));
      }
    }
  }
  // Where no GPU draws, the browser itself shows blue up to 8 steps off.
  expect(off).toBeLessThan(10);
  expect(Math.min(...pixelsOf(second))).toBeGreaterThan(252);
  capture.dispose();
  compositor.dispose();
});
