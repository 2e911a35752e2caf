/** Pictures as the search looks at them. */

import { isVideoSource } from '#core/clips/playback.ts';
import { sourceBlob } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { EMBED_SIDE } from '#core/search/embedding-model.ts';
import { fitSize } from '#core/search/stills.ts';
import { videoStills } from '../agent/video-stills.ts';
import { loadedImage } from '../kit/loaded-image.ts';
import { mediaUrl } from '../media/media-url.ts';
import type { EmbeddingPicture } from '../models/protocol.ts';

/** A picture fitted into a square, on white where it is transparent. A bitmap is given free. */
export function searchPicture(
  image: ImageBitmap | HTMLCanvasElement | OffscreenCanvas,
  side = EMBED_SIDE,
): EmbeddingPicture {
  const { width, height } = fitSize(image.width, image.height, side);
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  if ('close' in image) image.close();
  return {
    data: context.getImageData(0, 0, width, height).data as Uint8ClampedArray<ArrayBuffer>,
    width,
    height,
  };
}

/** One bitmap for each time of a film, or the one of a picture; null where it can't be decoded. */
export async function stillsOf({ src }: Pick<Layer, 'src'>, times: readonly (number | null)[]) {
  if (isVideoSource(src))
    return videoStills(
      src,
      times.map((time) => time ?? 0),
    );
  const bitmap = await createImageBitmap(await sourceBlob(src)).catch(() => drawing(src));
  return [bitmap];
}

/** Drawings (SVG) have the size that their element has. */
async function drawing(src: string): Promise<ImageBitmap> {
  const image = await loadedImage(mediaUrl(src));
  const { naturalWidth: resizeWidth, naturalHeight: resizeHeight } = image;
  return createImageBitmap(image, { resizeWidth, resizeHeight });
}
