/** Photos are decoded beside the page's other work: the frame that shows them first would stand still for them. */
import type { SceneLayer } from '#core/frame/types.ts';
import type { Compositor } from './compositor.ts';
import { type FrameSource, isImage, isLoaded } from './frame-source.ts';

/** Pixels of a picture that a frame can decode and upload itself without a pause. */
const QUICK = 2 ** 20;

/** The addresses of pictures that can't be uploaded ahead. The compositor takes them from their elements. */
const refused = new WeakMap<HTMLImageElement, string>();

async function decodePicture(address: string): Promise<ImageBitmap> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(response.statusText);
  return createImageBitmap(await response.blob(), { premultiplyAlpha: 'premultiply' });
}

/** The picture of a clip's source, where that is to be uploaded before a frame shows it. */
export function duePicture(
  compositor: Compositor,
  { id, sourceId = id, text, shape }: SceneLayer,
  source: FrameSource | undefined,
): HTMLImageElement | null {
  // These are drawn from their records, whatever picture is saved with them.
  if (text || shape) return null;
  if (!source || source.video || compositor.preloaded(sourceId)) return null;
  const { element } = source;
  if (!isImage(element) || !isLoaded(element) || refused.get(element) === element.src) return null;
  return element.naturalWidth * element.naturalHeight > QUICK ? element : null;
}

/** Never rejects. */
export async function uploadPicture(
  compositor: Compositor,
  id: string,
  image: HTMLImageElement,
): Promise<void> {
  const { src } = image;
  try {
    const bitmap = await decodePicture(src);
    if (image.src === src && !(await compositor.preload(id, image, bitmap))) refused.set(image, src);
    bitmap.close();
  } catch {
    refused.set(image, src);
  }
}
