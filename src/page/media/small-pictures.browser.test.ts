/*
 * Makes small copies with the real worker and compares them with what `smallPicture` gives before
 * and after. The module keeps its worker and its copies between tests, so each photo is registered
 * anew, and the case of the missing worker has to come first.
 */
import { expect, test } from 'vitest';
import { registerMedia } from '#core/media/media-store.ts';
import { loadedImage } from '../kit/loaded-image.ts';
import { makeSmallPicture, smallPicture } from './small-pictures.ts';

/** Half of it is red, the other half transparent. */
async function photo(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'red';
  context.fillRect(0, 0, width / 2, height);
  return { src: registerMedia(await canvas.convertToBlob()), dimensions: { width, height } };
}

test('large pictures are shown as they are while their worker does not load, as without a network', async () => {
  const { Worker } = window;
  // The worker is created at the first copy and then reused, so this replacement works only while
  // none is running.
  window.Worker = class extends Worker {
    constructor() {
      super('/gone.js');
    }
  };
  const photos = await Promise.all([2000, 2100].map((width) => photo(width, 1000)));
  // The real class returns only after both have failed, as the queue starts the second copy, with
  // another new worker, after the first.
  const copies = await Promise.all(photos.map(makeSmallPicture)).finally(() =>
    Object.assign(window, { Worker }),
  );
  expect(copies).toEqual(photos.map(({ src }) => src));
  expect(await makeSmallPicture(await photo(2200, 1000))).toMatch(/^data:/);
});

test('a large picture is shown by a small copy, once that is made', async () => {
  const large = await photo(3000, 1500);
  // 4.5 million pixels are above the limit of 2 ** 20, and no copy exists yet.
  expect(smallPicture(large)).toBeUndefined();
  const copy = await makeSmallPicture(large);
  expect(smallPicture(large)).toBe(copy);
  const image = await loadedImage(copy);
  expect([image.naturalWidth, image.naturalHeight]).toEqual([320, 160]);
  const context = new OffscreenCanvas(320, 160).getContext('2d')!;
  context.drawImage(image, 0, 0);
  // Column 80 lies in the red half and 240 in the empty one, so the copy must have kept
  // transparency.
  const alphaAt = (x: number) => context.getImageData(x, 80, 1, 1).data[3];
  expect([alphaAt(80), alphaAt(240)]).toEqual([255, 0]);
});

test('a small picture is shown as it is, and so is one that cannot be copied', async () => {
  const small = await photo(300, 150);
  expect(smallPicture(small)).toBe(small.src);
  // The claimed dimensions make it count as large, though its bytes are no picture.
  const broken = { src: registerMedia(new Blob(['?'])), dimensions: { width: 6000, height: 4000 } };
  expect(await makeSmallPicture(broken)).toBe(broken.src);
  expect(smallPicture(broken)).toBe(broken.src);
});
