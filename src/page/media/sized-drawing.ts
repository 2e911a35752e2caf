/** How large drawings are, also those that don't tell. */
import { decodeAnyText } from '#core/language/decode-text.ts';
import type { Rect } from '#core/records/project.ts';
import { dataUrl } from '../kit/data-url.ts';
import { loadedImage } from '../kit/loaded-image.ts';
import { linkedParts } from './drawing-links.ts';

/** How far such a drawing is looked for from its origin, in its own units. */
const FARTHEST = 4096;
const LOOKED_AT = 1024;
const LENGTH = /^\s*\+?[\d.]+(e\d+)?\s*(px|pt|pc|mm|cm|in|em|ex|q|rem)?\s*$/i;

/** Drawings have no pixels of their own: they get at least so many along their longer side. */
export const DRAWING_SIDE = 2048;
/** What browsers show of a drawing that tells nothing. */
const UNKNOWN = { width: 300, height: 150 };

/** A drawing in its own proportions, with at least that many pixels. */
export function largeDrawing(text: string): string {
  const page = new DOMParser().parseFromString(text, 'image/svg+xml');
  const root = page.documentElement;
  if (root.localName !== 'svg') return text;
  const [width, height] = (['width', 'height'] as const).map((side) => {
    const length = root.getAttribute(side) ?? '';
    return LENGTH.test(length) ? Number.parseFloat(length) : 0;
  }) as [number, number];
  const [, , shownWidth = 0, shownHeight = 0] = (root.getAttribute('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  const size =
    [
      { width, height },
      { width: shownWidth, height: shownHeight },
    ].find((known) => known.width > 0 && known.height > 0) ?? UNKNOWN;
  if (!root.hasAttribute('viewBox')) root.setAttribute('viewBox', `0 0 ${size.width} ${size.height}`);
  const scale = Math.max(1, DRAWING_SIDE / Math.max(size.width, size.height));
  root.setAttribute('width', String(size.width * scale));
  root.setAttribute('height', String(size.height * scale));
  return new XMLSerializer().serializeToString(page);
}

/**
 * A drawing with neither a `viewBox` nor a size of its own ends with what it draws. Browsers would show it as a small part of
 * a large empty surface. Others stay as they are, but for what lies in other files. All are UTF-8 afterwards, which browsers take
 * every drawing for.
 */
export async function sizedDrawing(file: Blob): Promise<Blob> {
  const text = decodeAnyText(new Uint8Array(await file.arrayBuffer()));
  const page = new DOMParser().parseFromString(text, 'image/svg+xml');
  const root = page.documentElement;
  const blobOf = (drawing: string) => new Blob([drawing], { type: 'image/svg+xml' });
  const written = () => blobOf(new XMLSerializer().serializeToString(page));
  const linked = linkedParts(page);
  for (const part of linked) part.remove();
  const isSized = ['width', 'height'].every((side) => LENGTH.test(root.getAttribute(side) ?? ''));
  if (root.localName !== 'svg' || root.hasAttribute('viewBox') || isSized) {
    return linked.length ? written() : blobOf(text);
  }
  const framed = ({ x, y, width, height }: Rect) => {
    for (const [name, value] of Object.entries({ width, height, viewBox: `${x} ${y} ${width} ${height}` })) {
      root.setAttribute(name, String(value));
    }
    return written();
  };
  let area: Rect = { x: 0, y: 0, width: FARTHEST, height: FARTHEST };
  // The second look is closer, and so tells the edges more exactly.
  for (let looks = 0; looks < 2; looks++) {
    const drawn = await drawnArea(framed(area), area);
    if (!drawn) return blobOf(text);
    area = drawn;
  }
  return framed(area);
}

/**
 * Diagrams have their texts as HTML. Browsers let the pixels of such a drawing be read only where its address holds all of it.
 */
export const drawingAddress = (drawing: Blob): Promise<string> => dataUrl(drawing);

/** The part of an area in which a drawing leaves anything, or null. */
async function drawnArea(drawing: Blob, { x, y, width, height }: Rect): Promise<Rect | null> {
  const image = await loadedImage(await drawingAddress(drawing));
  const unit = Math.max(width, height) / LOOKED_AT;
  const [columns, rows] = [Math.ceil(width / unit), Math.ceil(height / unit)];
  const context = new OffscreenCanvas(columns, rows).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(image, 0, 0, width / unit, height / unit);
  const { data } = context.getImageData(0, 0, columns, rows);
  let [left, top, right, bottom] = [columns, rows, 0, 0];
  for (let pixel = 0; pixel < columns * rows; pixel++) {
    if (!data[pixel * 4 + 3]) continue;
    const [column, row] = [pixel % columns, Math.floor(pixel / columns)];
    [left, right] = [Math.min(left, column), Math.max(right, column + 1)];
    [top, bottom] = [Math.min(top, row), Math.max(bottom, row + 1)];
  }
  if (right <= left) return null;
  return {
    x: x + left * unit,
    y: y + top * unit,
    width: (right - left) * unit,
    height: (bottom - top) * unit,
  };
}
