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

const idle: RasterContext[] = [];
const MOST_IDLE = 6;
const IDLE_TIME = 2000;
let forgetIdle: ReturnType<typeof setTimeout> | undefined;

/**
 * An empty canvas for a step on the way to a picture, to be handed back with `giveBack`. Getting the memory of a
 * large canvas takes longer than drawing on it, so these go round for a while.
 */
export function borrowCanvas(width: number, height: number): RasterContext {
  const same = idle.findIndex(({ canvas }) => canvas.width === width && canvas.height === height);
  // Without one of the same size (-1), the last one.
  const context = idle.splice(same, 1)[0] ?? contextOf(blankCanvas());
  // Also clears it and resets its state.
  context.canvas.width = width;
  context.canvas.height = height;
  return context;
}

/** Takes back what `borrowCanvas` gave; one that a failed step keeps is simply collected. */
export function giveBack(context: RasterContext): void {
  if (idle.length < MOST_IDLE) idle.push(context);
  clearTimeout(forgetIdle);
  forgetIdle = setTimeout(() => idle.splice(0), IDLE_TIME);
}

/**
 * Draws a borrowed layer that changes soon after. A context only records what it draws; a canvas that changes before
 * that is carried out is first copied whole. Reading a pixel carries it out.
 */
export function drawLayer(context: RasterContext, layer: RasterContext): void {
  context.drawImage(layer.canvas, 0, 0);
  context.getImageData(0, 0, 1, 1);
}

/** A borrowed copy of a canvas. */
export function borrowCopy(canvas: RasterCanvas): RasterContext {
  const copy = borrowCanvas(canvas.width, canvas.height);
  copy.drawImage(canvas, 0, 0);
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
export function canvasBlob(canvas: HTMLCanvasElement, type = 'image/png', quality?: number): Blob | null {
  const encoded = encodeCanvas(canvas, type, quality);
  return encoded && new Blob([encoded.bytes], { type: encoded.type });
}

/** The same, for who needs its bytes: to read them from the blob is a round trip through the browser. */
export function encodeCanvas(
  canvas: HTMLCanvasElement,
  wanted = 'image/png',
  quality?: number,
): { bytes: Uint8Array<ArrayBuffer>; type: string } | null {
  const url = canvas.toDataURL(wanted, quality);
  const comma = url.indexOf(',');
  const header = /^data:(image\/[^;,]+)(?:;[^,]*)?;base64$/.exec(url.slice(0, comma));
  return header && { bytes: decodeBase64(url.slice(comma + 1)), type: header[1]! };
}
