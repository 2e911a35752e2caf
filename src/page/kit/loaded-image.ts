/**
 * Pictures as elements. Unlike bitmaps they also show drawings (SVG), and canvases that they are drawn onto stay readable.
 *
 * Their events tell all that `decode()` does, which waits until somebody sees the page.
 */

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
