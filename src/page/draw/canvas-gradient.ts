/** The browser's own gradient for a gradient of a paint. */

import { graphicGradient } from '#core/graphics/graphic-paint.ts';
import type { Gradient, Paint } from '#core/records/graphics.ts';
import type { RasterContext } from './canvas.ts';

/** `originX` and `originY` are where the coordinates of the drawing begin, in those of the gradient. */
export function canvasGradient(
  context: RasterContext,
  { type, from, to, stops }: Gradient,
  originX = 0,
  originY = 0,
): CanvasGradient {
  const [x1, y1, x2, y2] = [from.x - originX, from.y - originY, to.x - originX, to.y - originY];
  let gradient: CanvasGradient;
  if (type === 'linear') gradient = context.createLinearGradient(x1, y1, x2, y2);
  else if (type === 'radial') {
    gradient = context.createRadialGradient(x1, y1, 0, x1, y1, Math.hypot(x2 - x1, y2 - y1));
  } else gradient = context.createConicGradient(Math.atan2(y2 - y1, x2 - x1), x1, y1);
  for (const { offset, color } of stops) gradient.addColorStop(offset, color);
  return gradient;
}

/** What fills a box: its colour, or the paint's gradient from that colour. */
export function graphicFill(
  context: RasterContext,
  paint: Paint | undefined,
  color: string,
  width: number,
  height: number,
): string | CanvasGradient {
  if (!paint?.colorTo) return color;
  return canvasGradient(context, graphicGradient(paint, color, width, height));
}
