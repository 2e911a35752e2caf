/** Masks, drop shadows and inner shadows of pictures on canvases. */

import type { ShadowSpec } from '#core/graphics/surface-style.ts';
import {
  blankCanvas,
  contextOf,
  copyCanvas,
  type RasterCanvas,
  type RasterContext,
  withState,
} from './canvas.ts';
import { solidCoverage, spreadCoverage } from './coverage.ts';

/** Draws a surface through the alpha of a mask of its size, or with that alpha taken away. */
export function drawCanvasMask(
  context: RasterContext,
  surface: RasterCanvas,
  mask: RasterCanvas,
  { erase = false } = {},
): void {
  const masked = contextOf(copyCanvas(surface));
  masked.globalCompositeOperation = erase ? 'destination-out' : 'destination-in';
  masked.drawImage(mask, 0, 0);
  context.drawImage(masked.canvas, 0, 0);
}

export interface AppearanceOptions {
  shadow?: readonly ShadowSpec[];
  innerShadow?: readonly ShadowSpec[];
  /** Leaves the surface out: it only gives the shadows their shape. */
  shadowOnly?: boolean;
}

/** Draws a surface with its shadows behind it and its inner shadows inside; its own alpha stays as it is. */
export function drawCanvasAppearance(
  context: RasterContext,
  surface: RasterCanvas,
  { shadow = [], innerShadow = [], shadowOnly = false }: AppearanceOptions = {},
): void {
  for (const spec of shadow) drawShadow(context, surface, spec);
  if (shadowOnly) return;
  context.drawImage(innerShadow.length ? shaded(surface, innerShadow) : surface, 0, 0);
}

/** Draws the shadow that a picture casts, without the picture. */
function drawShadow(context: RasterContext, picture: RasterCanvas, { x, y, blur, color }: ShadowSpec): void {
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

/** The surface with its inner shadows: those that the plane around it would cast onto it. */
function shaded(surface: RasterCanvas, shadows: readonly ShadowSpec[]): RasterCanvas {
  const { width, height } = surface;
  // Shading works on opaque colours; the surface's own alpha comes back at the end.
  const solid = solidCoverage(surface);
  const colors = contextOf(copyCanvas(solid));
  const layer = contextOf(blankCanvas(width, height));
  for (const { spread = 0, blendMode, ...spec } of shadows) {
    layer.globalCompositeOperation = 'copy';
    layer.fillStyle = spec.color;
    layer.fillRect(0, 0, width, height);
    // The shadow of everything outside a shape is all that the shape's own shadow leaves free.
    layer.globalCompositeOperation = 'destination-out';
    const caster = spread ? spreadCoverage(solid, -spread) : { canvas: solid, margin: 0 };
    const [x, y] = [spec.x - caster.margin, spec.y - caster.margin];
    drawShadow(layer, caster.canvas, { ...spec, x, y, color: '#000000' });
    colors.globalCompositeOperation = (blendMode ?? 'source-atop') as GlobalCompositeOperation;
    colors.drawImage(layer.canvas, 0, 0);
  }
  const result = contextOf(copyCanvas(surface));
  result.globalCompositeOperation = 'source-atop';
  result.drawImage(colors.canvas, 0, 0);
  return result.canvas;
}
