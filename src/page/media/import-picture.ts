/** Imports a picture that the browser can show. */

import { packedMediaExtension } from '#core/files/package.ts';
import { fileExtension } from '#core/formats/medium-extension.ts';
import { endsEarly, JPEG_END } from '#core/formats/picture-end.ts';
import { t } from '#core/language/i18n.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import { registerMedia, releaseMedia } from '#core/media/media-store.ts';
import { dataUrl } from '../kit/data-url.ts';
import { loadedImage } from '../kit/loaded-image.ts';
import { decode } from './decode.ts';
import { isDrawing } from './drawing-links.ts';
import { DRAWING_SIDE, drawingAddress, sizedDrawing } from './sized-drawing.ts';

/** Kept byte for byte; everything else is drawn anew. */
const KEPT_TYPES = new Set(['image/png', 'image/jpeg', 'image/webp']);
const UNKNOWN_SIDE = 1024;
const LONGEST_DATA_URL = 28 * 1024 * 1024;

export async function importPicture(file: File): Promise<ImportedFile> {
  // Browsers show what there is of such a file. The graphics card takes nothing of it.
  const isCutOff = await endsEarly(file);
  if (isCutOff && (await fileExtension(file, '')) === 'jpg') return closedJpeg(file);
  if (!isCutOff && (await staysAsItIs(file))) {
    const src = registerMedia(file);
    try {
      const { width, height } = await readable(file, decode(src));
      return { src, dimensions: { width, height } };
    } catch (error) {
      releaseMedia(src);
      throw error;
    }
  }
  const address = isDrawing(file)
    ? await readable(file, sizedDrawing(file).then(drawingAddress))
    : URL.createObjectURL(file);
  try {
    const image = await readable(file, loadedImage(address));
    const canvas = drawWhole(image, isDrawing(file));
    const src = canvas.toDataURL('image/png');
    // A canvas beyond what the browser can hold gives a picture of nothing.
    if (!src.startsWith('data:image/png')) throw tooLarge();
    return { src: fitting(src), dimensions: { width: canvas.width, height: canvas.height } };
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** With its end marker a JPEG counts as whole, however much of the picture is missing. */
async function closedJpeg(file: File): Promise<ImportedFile> {
  const src = fitting(await dataUrl(new Blob([file, JPEG_END], { type: 'image/jpeg' })));
  const { width, height } = await readable(file, decode(src));
  return { src, dimensions: { width, height } };
}

const tooLarge = () => new Error(t('이미지가 너무 큽니다. 해상도를 줄여 주세요.'));

function fitting(src: string): string {
  if (src.length > LONGEST_DATA_URL) throw tooLarge();
  return src;
}

/** Browsers show a picture whatever it is called. Other programs may not. */
async function staysAsItIs(file: File): Promise<boolean> {
  const { type } = file;
  return KEPT_TYPES.has(type) && (await fileExtension(file, packedMediaExtension(type)!)) !== null;
}

async function readable<T>({ name }: File, reading: Promise<T>): Promise<T> {
  try {
    return await reading;
  } catch {
    throw new Error(t`${name}: 이 브라우저에서 읽을 수 없는 이미지입니다.`);
  }
}

function drawWhole(image: HTMLImageElement, isDrawn: boolean): HTMLCanvasElement {
  const width = image.naturalWidth || UNKNOWN_SIDE;
  const height = image.naturalHeight || UNKNOWN_SIDE;
  const scale = isDrawn ? Math.max(1, DRAWING_SIDE / Math.max(width, height)) : 1;
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(width * scale);
  canvas.height = Math.round(height * scale);
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas;
}
