/** Masks, drop shadows and inner shadows of pictures on canvases. */

import type { ShadowSpec } from '#core/graphics/surface-style.ts';
import {
  borrowCanvas,
  borrowCopy,
  drawLayer,
  giveBack,
  type RasterCanvas,
  type RasterContext,
  withState,
} from './canvas.ts';
import { spreadShape } from './spread-shape.ts';

/** Draws a surface through the alpha of a mask of its size, or with that alpha taken away. */
export function drawCanvasMask(
  context: RasterContext,
  surface: RasterCanvas,
  mask: RasterCanvas,
  { erase = false } = {},
): void {
  const masked = borrowCopy(surface);
  masked.globalCompositeOperation = erase ? 'destination-out' : 'destination-in';
  masked.drawImage(mask, 0, 0);
  drawLayer(context, masked);
  giveBack(masked);
}

/** Draws the shadows that a picture casts, without the picture, one over the other. */
export function drawShadows(
  context: RasterContext,
  picture: RasterCanvas,
  shadows: readonly ShadowSpec[],
): void {
  for (const { x, y, blur, color } of shadows) {
    withState(context, () => {
      // The picture itself lands outside the canvas; a shadow's offset ignores every transform.
      const away = 2 * Math.max(picture.width, context.canvas.width);
      context.setTransform(1, 0, 0, 1, 0, 0);
      context.shadowColor = color;
      context.shadowBlur = blur;
      context.shadowOffsetX = x + away;
      context.shadowOffsetY = y;
      context.drawImage(picture, -away, 0);
    });
  }
}

/**
 * Shades what is on a canvas by inner shadows: those that the plane around it would cast onto it. Its alpha stays
 * as it is; `opacity` is that of its strongest parts, since a translucent fill has edges as hard as any.
 */
export function drawInnerShadows(context: RasterContext, shadows: readonly ShadowSpec[], opacity = 1): void {
  if (!shadows.length || !opacity) return;
  const { width, height } = context.canvas;
  const solid = opacity < 1 ? borrowSolid(context.canvas, opacity) : null;
  const shape = solid?.canvas ?? context.canvas;
  const colors = borrowCopy(shape);
  const layer = borrowCanvas(width, height);
  for (const shadow of shadows) {
    layer.globalCompositeOperation = 'source-over';
    layer.clearRect(0, 0, width, height);
    layer.fillStyle = shadow.color;
    layer.fillRect(0, 0, width, height);
    // The shadow of everything outside a shape is all that the shape's own shadow leaves free.
    layer.globalCompositeOperation = 'destination-out';
    eraseShadow(layer, shape, shadow);
    colors.globalCompositeOperation = (shadow.blendMode ?? 'source-atop') as GlobalCompositeOperation;
    drawLayer(colors, layer);
  }
  withState(context, () => {
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.globalCompositeOperation = 'source-atop';
    drawLayer(context, colors);
  });
  for (const borrowed of [colors, layer, ...(solid ? [solid] : [])]) giveBack(borrowed);
}

/** A copy in which parts of the given opacity are opaque. */
function borrowSolid(canvas: RasterCanvas, opacity: number): RasterContext {
  const solid = borrowCanvas(canvas.width, canvas.height);
  solid.globalCompositeOperation = 'lighter';
  for (let missing = 1 / Math.max(opacity, 1 / 32); missing > 0; missing -= 1) {
    solid.globalAlpha = Math.min(1, missing);
    solid.drawImage(canvas, 0, 0);
  }
  return solid;
}

function eraseShadow(layer: RasterContext, shape: RasterCanvas, { x, y, blur, spread }: ShadowSpec): void {
  const { canvas, margin } = spread ? spreadShape(shape, -spread) : { canvas: shape, margin: 0 };
  const [left, top] = [x - margin, y - margin];
  // Without a blur the shape itself does, at a fraction of the time; bevels consist of nothing else.
  if (blur) drawShadows(layer, canvas, [{ x: left, y: top, blur, color: '#000000' }]);
  else layer.drawImage(canvas, left, top);
}
