/** A picture as one layer of a paint: fitted into the painted box, or repeated over it. */

import type { ImageFill } from '#core/records/graphics.ts';
import type { Size } from '#core/records/project.ts';
import { blankCanvas, contextOf, type RasterContext } from './canvas.ts';
import { canvasImage } from './canvas-images.ts';

/** Where a picture stands in the room that its size leaves, as a share from left or top. */
const PLACE: Readonly<Record<ImageFill['align'], readonly [x: number, y: number]>> = {
  topLeft: [0, 0],
  top: [0.5, 0],
  topRight: [1, 0],
  left: [0, 0.5],
  center: [0.5, 0.5],
  right: [1, 0.5],
  bottomLeft: [0, 1],
  bottom: [0.5, 1],
  bottomRight: [1, 1],
};

interface Scale {
  scaleX: number;
  scaleY: number;
}

/** Draws the picture over the box; a picture that isn't loaded is left out. */
export function drawImageFill(context: RasterContext, fill: ImageFill, box: Size, owner: Scale): void {
  const image = canvasImage(fill.src);
  if (!image) return;
  const ratio = fittedRatio(fill, image, box, owner);
  const width = image.naturalWidth * ratio.scaleX * fill.scaleX;
  const height = image.naturalHeight * ratio.scaleY * fill.scaleY;
  const offsetX = fill.offsetX * owner.scaleX;
  const offsetY = fill.offsetY * owner.scaleY;
  context.imageSmoothingQuality = 'high';
  if (fill.mode === 'repeat') {
    // The grid turns around the middle of the box, where one looks.
    rotateAround(context, box.width / 2, box.height / 2, fill.angle);
    const gap = { width: fill.gapX * owner.scaleX, height: fill.gapY * owner.scaleY };
    context.fillStyle = tiles(context, image, fill, { width, height }, gap, offsetX, offsetY);
    const reach = Math.hypot(box.width, box.height);
    context.fillRect(box.width / 2 - reach, box.height / 2 - reach, 2 * reach, 2 * reach);
    return;
  }
  const [shareX, shareY] = fill.mode === 'clip' ? PLACE.topLeft : PLACE[fill.align];
  const x = (box.width - width) * shareX + offsetX;
  const y = (box.height - height) * shareY + offsetY;
  rotateAround(context, x + width / 2, y + height / 2, fill.angle);
  context.drawImage(image, x, y, width, height);
}

function fittedRatio(fill: ImageFill, image: HTMLImageElement, box: Size, owner: Scale): Scale {
  const x = box.width / image.naturalWidth;
  const y = box.height / image.naturalHeight;
  switch (fill.mode) {
    case 'cover':
      return { scaleX: Math.max(x, y), scaleY: Math.max(x, y) };
    case 'fit':
      return { scaleX: Math.min(x, y), scaleY: Math.min(x, y) };
    case 'stretch':
      return { scaleX: x, scaleY: y };
    default:
      return owner;
  }
}

function rotateAround(context: RasterContext, x: number, y: number, degrees: number): void {
  if (!degrees) return;
  context.translate(x, y);
  context.rotate((degrees * Math.PI) / 180);
  context.translate(-x, -y);
}

const MOST_PIXELS = 16 * 1024 * 1024;

/** The picture repeated from a corner on, with gaps, and with every second row or column moved along. */
function tiles(
  context: RasterContext,
  image: HTMLImageElement,
  { interlace, interlaceAxis }: ImageFill,
  tile: Size,
  gap: Size,
  x: number,
  y: number,
): CanvasPattern {
  const byRow = interlaceAxis === 'x';
  const cell = { width: tile.width + gap.width, height: tile.height + gap.height };
  const isPlain = !gap.width && !gap.height && !interlace;
  // Two rows or columns hold a stagger; the pattern closes what it opens at the ends.
  const block = {
    width: cell.width * (interlace && !byRow ? 2 : 1),
    height: cell.height * (interlace && byRow ? 2 : 1),
  };
  let source: CanvasImageSource & Size = image;
  if (!isPlain) {
    const detail = Math.min(1, Math.sqrt(MOST_PIXELS / (block.width * block.height)));
    // Even sizes put the border between both rows on whole pixels, where no seam shows.
    const even = (size: number) => 2 * Math.max(1, Math.round((size * detail) / 2));
    const canvas = blankCanvas(even(block.width), even(block.height));
    const drawing = contextOf(canvas);
    drawing.imageSmoothingQuality = 'high';
    drawing.scale(canvas.width / block.width, canvas.height / block.height);
    drawing.drawImage(image, 0, 0, tile.width, tile.height);
    for (const step of interlace ? [interlace - 1, interlace] : []) {
      const [left, top] = byRow ? [step * cell.width, cell.height] : [cell.width, step * cell.height];
      drawing.drawImage(image, left, top, tile.width, tile.height);
    }
    source = canvas;
  }
  const size = source === image ? { width: image.naturalWidth, height: image.naturalHeight } : source;
  const pattern = context.createPattern(source, 'repeat')!;
  pattern.setTransform(
    new DOMMatrix().translate(x, y).scale(block.width / size.width, block.height / size.height),
  );
  return pattern;
}
