/**
 * What a photo of 12 megapixels costs. Each photo of a project is imported as that opens, and goes to the graphics card while the
 * film plays towards it.
 */
import { releaseMedia } from '#core/media/media-store.ts';
import { createCompositor } from '#page/gpu/compositor.ts';
import { loadedImage } from '#page/kit/loaded-image.ts';
import { nextTask } from '#page/kit/next-frame.ts';
import { importMedia } from '#page/media/import-media.ts';
import { measureByTurns, printMedian, ratio } from './measure.ts';

const canvas = new OffscreenCanvas(4000, 3000);
const context = canvas.getContext('2d')!;
const pixels = context.createImageData(canvas.width, canvas.height);
for (let at = 0; at < pixels.data.length; at += 65_536) {
  crypto.getRandomValues(pixels.data.subarray(at, at + 65_536));
}
context.putImageData(pixels, 0, 0);
const photo = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.6 });

const taken = await measureByTurns(
  {
    'importing a photo': async () => {
      releaseMedia((await importMedia(new File([photo], 'photo.jpg', { type: photo.type }))).src);
    },
    'loading it as an element': async () => {
      const address = URL.createObjectURL(photo);
      await loadedImage(address);
      URL.revokeObjectURL(address);
    },
  },
  20,
);
ratio('importing beside loading', taken['importing a photo'], taken['loading it as an element']);

const image = await loadedImage(URL.createObjectURL(photo));
const bitmap = await createImageBitmap(photo, { premultiplyAlpha: 'premultiply' });
const compositor = createCompositor(document.createElement('canvas'));
const { gl } = compositor;

/** The longest time for which the page can't answer while the work goes on. */
async function standstill(work: () => Promise<unknown>): Promise<number> {
  // Waits until the card has all that it was given.
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
  let [longest, last, isDone] = [0, performance.now(), false];
  void work().then(() => {
    isDone = true;
  });
  while (!isDone) {
    await nextTask();
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}

const [ahead, atOnce]: [number[], number[]] = [[], []];
for (let round = 0; round < 20; round++) {
  ahead.push(await standstill(() => compositor.preload('photo', image, bitmap)));
  compositor.forget(new Set());
  const texture = gl.createTexture();
  gl.bindTexture(gl.TEXTURE_2D, texture);
  atOnce.push(
    await standstill(async () =>
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, bitmap),
    ),
  );
  gl.deleteTexture(texture);
}
ratio(
  'a standstill beside that for all of it at once',
  printMedian('the page stands still for a photo ahead', ahead),
  printMedian('for all of it at once', atOnce),
);
