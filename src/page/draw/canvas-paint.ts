/** The layers of a paint above its base colour: colours, gradients, pictures, and a texture over all. */

import { gradientReach } from '#core/graphics/graphic-paint.ts';
import { canvasBlend } from '#core/graphics/surface-style.ts';
import type { Fill, Gradient, GradientType, Paint, Point } from '#core/records/graphics.ts';
import {
  borrowCanvas,
  borrowCopy,
  drawLayer,
  giveBack,
  type RasterCanvas,
  type RasterContext,
  withState,
} from './canvas.ts';
import { canvasGradient } from './canvas-gradient.ts';
import { drawImageFill } from './image-fill.ts';
import { textureTile } from './texture-tile.ts';

export interface FillOptions {
  /** Pixels of the raster for each pixel of the text or shape that is painted. */
  scaleX?: number;
  scaleY?: number;
  /** Where the canvas stays as it is: the border of a shape. */
  spared?: RasterCanvas | null;
}

/** Paints the visible layers over what is on the canvas. Where it is transparent it stays so. */
export function drawGraphicFills(
  context: RasterContext,
  paint: Pick<Paint, 'fills'>,
  { scaleX = 1, scaleY = 1, spared }: FillOptions = {},
): void {
  const fills = paint.fills.filter((fill) => fill.visible && fill.opacity > 0);
  if (!fills.length) return;
  const layers = borrowCopy(context.canvas);
  const { width, height } = context.canvas;
  for (const fill of fills) {
    withState(layers, () => {
      layers.globalAlpha = fill.opacity;
      layers.globalCompositeOperation = canvasComposite(fill);
      if (fill.type === 'image') {
        drawImageFill(layers, fill, { width, height }, { scaleX, scaleY });
      } else {
        const { type } = fill;
        layers.fillStyle =
          type === 'solid' ? fill.color : canvasGradient(layers, fillGradient(fill, type, width, height));
        layers.fillRect(0, 0, width, height);
      }
    });
  }
  drawOnto(context, layers, spared);
}

function canvasComposite({ blendMode }: Fill): GlobalCompositeOperation {
  return blendMode === 'normal' ? 'source-over' : (canvasBlend(blendMode) as GlobalCompositeOperation);
}

/** Lays a borrowed picture over what is painted already, and gives it back. */
function drawOnto(
  context: RasterContext,
  picture: RasterContext,
  spared: RasterCanvas | null = null,
  opacity = 1,
): void {
  if (spared) {
    picture.globalCompositeOperation = 'destination-out';
    picture.drawImage(spared, 0, 0);
  }
  withState(context, () => {
    context.setTransform(1, 0, 0, 1, 0, 0);
    context.globalCompositeOperation = 'source-atop';
    context.globalAlpha = opacity;
    drawLayer(context, picture);
  });
  giveBack(picture);
}

function fillGradient(fill: Fill, type: GradientType, width: number, height: number): Gradient {
  const angle = (fill.angle * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const reach = type === 'linear' ? gradientReach(cos, sin, width, height) : Math.hypot(width, height) / 2;
  const back = type === 'linear' ? reach : 0;
  const along = (distance: number): Point => ({
    x: width / 2 + cos * distance,
    y: height / 2 + sin * distance,
  });
  const pixels = (point: Point): Point => ({ x: point.x * width, y: point.y * height });
  return {
    type,
    from: fill.from ? pixels(fill.from) : along(-back),
    to: fill.to ? pixels(fill.to) : along(reach),
    stops: [{ offset: 0, color: fill.color }, ...(fill.stops ?? []), { offset: 1, color: fill.colorTo }],
  };
}

export interface TextureOptions {
  /** One pixel of a tile covers `unit` / 96 pixels of the raster. */
  unit?: number;
  /** The opacity of the fill below; at 0 there is no texture either. */
  opacity?: number;
  /** Where the canvas stays as it is. */
  spared?: RasterCanvas | null;
}

/** Paints the texture over what is on the canvas. */
export function drawGraphicTexture(
  context: RasterContext,
  paint: Paint | undefined,
  { unit = 48, opacity = 1, spared }: TextureOptions = {},
): void {
  if (!paint || paint.texture === 'none' || !paint.textureOpacity || !opacity) return;
  const { width, height } = context.canvas;
  const layer = borrowCanvas(width, height);
  layer.fillStyle =
    paint.texture === 'gloss' || paint.texture === 'chrome'
      ? sheen(layer, paint.texture, paint.textureAngle)
      : tiles(layer, paint, (unit / 96) * paint.textureScale);
  layer.fillRect(0, 0, width, height);
  drawOnto(context, layer, spared, paint.textureOpacity);
}

const SHEEN: Readonly<Record<'gloss' | 'chrome', readonly (readonly [offset: number, color: string])[]>> = {
  gloss: [
    [0, '#ffffff'],
    [0.5, '#ffffff00'],
    [1, '#ffffff00'],
  ],
  chrome: [
    [0, '#ffffff'],
    [0.3, '#ffffff00'],
    [0.49, '#000000'],
    [0.5, '#ffffff'],
    [0.75, '#ffffff00'],
    [1, '#000000'],
  ],
};

function sheen(context: RasterContext, texture: keyof typeof SHEEN, degrees: number): CanvasGradient {
  const { width, height } = context.canvas;
  const angle = (degrees * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const reach = gradientReach(cos, sin, width, height);
  const [x, y] = [width / 2, height / 2];
  const from = { x: x - cos * reach, y: y - sin * reach };
  const to = { x: x + cos * reach, y: y + sin * reach };
  const stops = SHEEN[texture].map(([offset, color]) => ({ offset, color }));
  return canvasGradient(context, { type: 'linear', from, to, stops });
}

function tiles(context: RasterContext, paint: Paint, scale: number): CanvasPattern {
  const pattern = context.createPattern(textureTile(paint.texture, paint.textureColor), 'repeat')!;
  const { width, height } = context.canvas;
  pattern.setTransform(
    new DOMMatrix()
      .translate(width / 2, height / 2)
      .rotate(paint.textureAngle)
      .scale(scale),
  );
  return pattern;
}
