/*
 * Checks frames drawn off the screen by their pixels and by what the browser was asked to do.
 * Finished pictures are decoded again and compared, while spies on browser prototypes tell which
 * path was taken or hold a step up. A spy has to be in place before the work it watches begins.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { isElement } from '../kit/elements.ts';
import { renderFrames } from './frame-renderer.ts';
import { openFrameStage, pngOf } from './frame-stage.ts';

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
  // Alpha 0.5 * 255 rounds to 128. WebGL takes the colour as premultiplied by default, so red 0.4
  // stands for 0.8, and a copy that mixed the two up would differ.
  gl.clearColor(0.4, 0.2, 0, 0.5);
  gl.clear(gl.COLOR_BUFFER_BIT);
  const seen = await pixelsOf(await pngOf(canvas));
  expect(seen[3]).toBe(128);
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  // This encoder would hang, so the second picture has to come from the path that `pngOf` takes on
  // a hidden page.
  vi.spyOn(OffscreenCanvas.prototype, 'convertToBlob').mockReturnValue(new Promise(() => {}));
  expect(await pixelsOf(await pngOf(canvas))).toEqual(seen);
});

test('photos are decoded beside the page, which goes on being edited, and look the same', async () => {
  // An opaque stripe covers 50 to 75 % of the height on a half-transparent ground. Sizes are
  // relative, so both photos look alike once scaled.
  const photo = (width: number, height: number) => {
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
    context.fillStyle = 'rgb(200 100 50 / 50%)';
    context.fillRect(0, 0, width, height);
    context.fillStyle = 'rgb(20 60 220)';
    context.fillRect(0, height / 2, width, height / 4);
    return { src: context.canvas.toDataURL(), dimensions: { width, height } };
  };
  const uploaded = vi.spyOn(WebGL2RenderingContext.prototype, 'texImage2D');
  const columns = [];
  for (const picture of [photo(32, 16), photo(3200, 1600)]) {
    uploaded.mockClear();
    const [frame] = await renderFrames(
      testProject([testClip('a', picture)], { width: 128, height: 72 }),
      [0],
    );
    const asElement = uploaded.mock.calls.some((values) => isElement(values.at(-1)));
    const pixels = await pixelsOf(frame!);
    // Four pixels at x = 64. Row 42 of 72 is about 58 % down, inside the stripe; 16 and 28 lie
    // above it, 56 below.
    const column = [16, 28, 42, 56].map((row) => pixels.slice((row * 128 + 64) * 4).slice(0, 4));
    columns.push({ column, asElement });
  }
  const [small, large] = columns;
  expect([small!.asElement, large!.asElement]).toEqual([true, false]);
  expect(large!.column).toEqual(small!.column);
  expect(large!.column[2]).toEqual([20, 60, 220, 255]);
});

test('a caption is drawn once it shows, however many there are', async () => {
  const drawn = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText');
  const captions = ['first', 'second', 'third'].map((content, at) =>
    testClip(content, {
      text: normalizeText({ content, fontFamily: 'sans-serif' }),
      timing: { start: at, end: at + 1 },
    }),
  );
  const stage = await openFrameStage(testProject(captions), {});
  // Frame 45 falls into the second caption. The spy was set before the stage opened, so text drawn
  // while loading would be listed too.
  await stage.draw(await stage.prepare(45), {}, () => {});
  expect([...new Set(drawn.mock.calls.map(([text]) => text))]).toEqual(['second']);
  await stage.dispose();
});

test('a cancel does not wait for a picture that never comes', async () => {
  // Swallows the listeners, so an image's load or error is not heard.
  const asked = vi.spyOn(HTMLImageElement.prototype, 'addEventListener').mockReturnValue(undefined);
  const controller = new AbortController();
  const opening = openFrameStage(testProject([testClip('a')]), { signal: controller.signal });
  // Keeps the rejection from counting as unhandled before the expectation below takes it up.
  opening.catch(() => {});
  await expect.poll(() => asked.mock.calls.length).toBeGreaterThan(0);
  controller.abort();
  await expect(opening).rejects.toMatchObject({ name: 'AbortError' });
});
