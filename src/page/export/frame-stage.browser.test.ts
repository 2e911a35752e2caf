import { afterEach, expect, test, vi } from 'vitest';
import { pngOf } from './frame-stage.ts';

afterEach(() => void vi.restoreAllMocks());

async function pixelsOf(picture: Blob): Promise<number[]> {
  const bitmap = await createImageBitmap(picture);
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
  context.drawImage(bitmap, 0, 0);
  return Array.from(context.getImageData(0, 0, bitmap.width, bitmap.height).data);
}

test('a page that nobody sees makes the same picture, without the encoder that waits there', async () => {
  const canvas = new OffscreenCanvas(2, 1);
  const gl = canvas.getContext('webgl2', { preserveDrawingBuffer: true })!;
  gl.clearColor(0.4, 0.2, 0, 0.5);
  gl.clear(gl.COLOR_BUFFER_BIT);
  const seen = await pixelsOf(await pngOf(canvas));
  expect(seen[3]).toBe(128);
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  vi.spyOn(OffscreenCanvas.prototype, 'convertToBlob').mockReturnValue(new Promise(() => {}));
  expect(await pixelsOf(await pngOf(canvas))).toEqual(seen);
});
