/*
 * Records the keys that a fake client is asked for, to show that a text picture's key depends on
 * how the system draws its letters.
 */
import { expect, test, vi } from 'vitest';
import { blankCanvas, canvasBlob } from '../draw/canvas.ts';
import { diskCachedText } from './text-rasters.ts';

test('a kept caption is drawn anew once the system draws its letters with another font', async () => {
  const keys: string[] = [];
  const kept = { blob: canvasBlob(blankCanvas())!, dimensions: { width: 1, height: 1 } };
  const client = {
    textRaster: async (key: string) => {
      keys.push(key);
      return kept;
    },
    saveTextRaster: async () => {},
  };
  const open = () => diskCachedText(client as never, '', { text: { content: 'Sea' } as never }, 1280, String);
  await open();
  await open();
  // Taken before the spy replaces it, or the mock would call itself without end.
  const { fillText } = CanvasRenderingContext2D.prototype;
  const draw = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText');
  draw.mockImplementation(function (this: CanvasRenderingContext2D, text, x, y) {
    // Letters are drawn one by one for the key, so "S" arrives here alone; text and width stay the
    // same.
    fillText.call(this, text === 'S' ? '?' : text, x, y);
  });
  await open();
  expect(keys[1]).toBe(keys[0]);
  expect(keys[2]).not.toBe(keys[0]);
});
