/** What an imported photo of 12 megapixels costs, beside an element that loads it. Each photo of a project is imported as that opens. */
import { releaseMedia } from '#core/media/media-store.ts';
import { loadedImage } from '#page/kit/loaded-image.ts';
import { importMedia } from '#page/media/import-media.ts';
import { measureByTurns, ratio } from './measure.ts';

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
