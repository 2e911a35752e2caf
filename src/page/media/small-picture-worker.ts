/** Draws small copies of pictures. Who asks waits for each answer before the next request. */
import type { Size } from '#core/records/project.ts';

export interface CopyRequest {
  address: string;
  size: Size;
}
export type CopyAnswer = { copy: Blob } | { error: string };

self.onmessage = async ({ data }: MessageEvent<CopyRequest>) => {
  let answer: CopyAnswer;
  try {
    answer = { copy: await smallCopy(data) };
  } catch (error) {
    answer = { error: error instanceof Error ? error.message : String(error) };
  }
  self.postMessage(answer);
};

async function smallCopy({ address, size }: CopyRequest): Promise<Blob> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(response.statusText);
  const picture = await decoded(await response.blob(), size);
  const canvas = new OffscreenCanvas(size.width, size.height);
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, size.width, size.height);
  picture.close();
  // It keeps transparency, and is smaller than a PNG.
  return canvas.convertToBlob({ type: 'image/webp', quality: 0.8 });
}

/** A photo decodes twice as fast, and into a fraction of the memory, where the browser may leave out what isn't shown. */
async function decoded(file: Blob, { width, height }: Size): Promise<VideoFrame | ImageBitmap> {
  if (typeof ImageDecoder !== 'function' || !('rotation' in VideoFrame.prototype))
    return createImageBitmap(file);
  const decoder = new ImageDecoder({
    ...{ data: file.stream(), type: file.type },
    // Smaller ones come out finer when they are drawn at half their size.
    ...{ desiredWidth: 2 * width, desiredHeight: 2 * height },
  });
  try {
    return (await decoder.decode()).image;
  } finally {
    decoder.close();
  }
}
