/** The 2D canvases that texts, shapes and masks are drawn on, and how they are encoded. */

import { decodeBase64 } from '#core/formats/base64.ts';

export type RasterCanvas = HTMLCanvasElement | OffscreenCanvas;
export type RasterContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/**
 * The 2D context of a canvas that is drawn once and read once. Kept in the processor's memory: reading a canvas
 * of the graphics card waits for the card, tens of milliseconds for each picture.
 */
export function contextOf(canvas: RasterCanvas): RasterContext {
  const context = canvas.getContext('2d', { willReadFrequently: true }) as RasterContext | null;
  if (!context) throw new Error('2D canvas is not available');
  return context;
}

export function blankCanvas(width = 1, height = 1): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  contextOf(canvas);
  return canvas;
}

export function copyCanvas(canvas: RasterCanvas): HTMLCanvasElement {
  const copy = blankCanvas(canvas.width, canvas.height);
  contextOf(copy).drawImage(canvas, 0, 0);
  return copy;
}

/** Runs a drawing step and gives the context its state back, also when the step fails. */
export function withState<T>(context: RasterContext, draw: () => T): T {
  context.save();
  try {
    return draw();
  } finally {
    context.restore();
  }
}

/**
 * The encoded picture, or null when the canvas can't be encoded. Data URLs are encoded at once, while the
 * browser's other encoders wait for an idle moment that a busy or hidden window may not have for a second.
 */
export async function canvasBlob(
  canvas: HTMLCanvasElement,
  type = 'image/png',
  quality?: number,
): Promise<Blob | null> {
  const url = canvas.toDataURL(type, quality);
  const comma = url.indexOf(',');
  const header = /^data:(image\/[^;,]+)(?:;[^,]*)?;base64$/.exec(url.slice(0, comma));
  if (!header) return null;
  return new Blob([decodeBase64(url.slice(comma + 1))], { type: header[1]! });
}
