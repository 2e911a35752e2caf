/**
 * Pictures as elements. Unlike bitmaps they also show drawings (SVG), and canvases that they are drawn onto stay readable.
 *
 * Their events tell all that `decode()` does, which waits until somebody sees the page.
 */
import type { Size } from '#core/records/project.ts';

/** Fails as `decode()` does. Who takes the picture's address away waits forever. */
export function imageLoaded(image: HTMLImageElement): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new DOMException('The picture cannot be decoded.', 'EncodingError'));
    if (image.complete) {
      if (image.naturalWidth) resolve();
      else fail();
      return;
    }
    image.addEventListener('load', () => resolve(), { once: true });
    image.addEventListener('error', fail, { once: true });
  });
}

export async function loadedImage(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = 'anonymous';
  image.src = address;
  await imageLoaded(image);
  return image;
}

/** The first bytes of most pictures tell their size. An element works through all that it is given, which is long for a photo. */
const HEAD = 2 ** 16;

/** The size at which a picture is shown. Fails as `loadedImage` does, but may pass one whose end can't be read. */
export async function pictureSize(file: Blob): Promise<Size> {
  const head = file.size > HEAD ? await sizeOf(file.slice(0, HEAD, file.type)).catch(() => null) : null;
  return head ?? sizeOf(file);
}

async function sizeOf(file: Blob): Promise<Size> {
  const address = URL.createObjectURL(file);
  try {
    const { naturalWidth: width, naturalHeight: height } = await loadedImage(address);
    return { width, height };
  } finally {
    URL.revokeObjectURL(address);
  }
}
