/** Draws shapes into canvases: their fill, border, outlines and relief, and open lines with arrowheads. */

import { canvasArrowVector, type OpenLines } from '#core/graphics/shape/arrows.ts';
import {
  innerEdgeRadii,
  type ShapeGeometry,
  shapeRenderGeometry,
  strokeScale,
  traceShape,
} from '#core/graphics/shape/shape-geometry.ts';
import {
  dashPattern,
  hasArrow,
  hasVisibleStroke,
  isOpenPath,
  openLineBounds,
  openLines,
} from '#core/graphics/shape/shape-stroke.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { surfaceInnerShadows } from '#core/graphics/surface-style.ts';
import { t } from '#core/language/i18n.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import type { Rect, Size } from '#core/records/project.ts';
import {
  blankCanvas,
  borrowCanvas,
  contextOf,
  drawLayer,
  giveBack,
  type RasterCanvas,
  type RasterContext,
  withState,
} from './canvas.ts';
import { drawInnerShadows } from './canvas-appearance.ts';
import { graphicFill } from './canvas-gradient.ts';
import { drawGraphicFills, drawGraphicTexture } from './canvas-paint.ts';
import { type Dashes, strokeDashed } from './dashed-line.ts';

const MOST_PIXELS = 4 * 1024 * 1024;
/** Of any picture of a shape, in pixels. */
const LARGEST_SIDE = 8192;
const MOST_ARROW_PIXELS = 16 * 1024 * 1024;
/** Leaves room for sides that are rounded up. */
const MOST_LINE_PIXELS = 15 * 1024 * 1024;

/**
 * The pixels for a shape shown at a size: two for each pixel on the screen, in steps that small changes of zoom
 * don't leave.
 */
export function shapeRasterSize(
  width: number,
  height: number,
  maxSize = LARGEST_SIDE,
  maxPixels = MOST_PIXELS,
): Size {
  const doubled = (length: number) => Math.max(1, Math.ceil((2 * length) / 64) * 64);
  const size = { width: doubled(width), height: doubled(height) };
  const shrink = Math.min(
    1,
    maxSize / size.width,
    maxSize / size.height,
    Math.sqrt(maxPixels / (size.width * size.height)),
  );
  return {
    width: Math.max(1, Math.floor(size.width * shrink)),
    height: Math.max(1, Math.floor(size.height * shrink)),
  };
}

/**
 * The same for a closed shape that is laid out at a size, with as many pixels down as across for each of its own. On others,
 * pictures and patterns in it would be drawn out of shape, and otherwise at each zoom.
 */
export function evenRasterSize(layout: Size, shown: Size, maxSize = LARGEST_SIDE): Size {
  const scale = Math.max(shown.width / layout.width, shown.height / layout.height);
  const steps = shapeRasterSize(layout.width * scale, layout.height * scale, maxSize);
  const density = Math.min(steps.width / layout.width, steps.height / layout.height);
  const pixels = (length: number) => Math.max(1, Math.round(length * density));
  return { width: pixels(layout.width), height: pixels(layout.height) };
}

/** A shape on its way onto a canvas, whose context is scaled to the shape's layout pixels. */
interface Sheet {
  shape: ShapeRecord;
  geometry: ShapeGeometry;
  /** Pixels of the canvas for each layout pixel. */
  scaleX: number;
  scaleY: number;
  /** The layout width of the border; 0 when there is none. */
  border: number;
  rule: CanvasFillRule;
  outer: Path2D;
  /** Where the border ends inside; null when it leaves nothing free. */
  inner: Path2D | null;
  /** The border is drawn as a stroke of the contour rather than as the ring between both contours. */
  stroked: boolean;
  /** The fill covers everything below the border. */
  opaque: boolean;
}

function contour(shape: ShapeRecord, geometry: ShapeGeometry, inset = 0, radii?: number[]): Path2D | null {
  const path = new Path2D();
  return traceShape(path, shape, geometry, inset, radii) ? path : null;
}

function layOut(shape: ShapeRecord, layout: Size, canvas: Size): Sheet {
  const geometry = shapeRenderGeometry(shape, layout.width, layout.height);
  const border = shape.strokeEnabled ? geometry.strokeWidth : 0;
  const outer = contour(shape, geometry) ?? new Path2D();
  const isPath = shape.type === 'path';
  const isDashed = border > 0 && shape.strokeStyle !== undefined && shape.strokeStyle !== 'solid';
  const hasRing = border > 0 && !isPath;
  return {
    shape,
    geometry,
    scaleX: canvas.width / geometry.width,
    scaleY: canvas.height / geometry.height,
    border,
    rule: isPath ? (shape.fillRule ?? 'evenodd') : 'evenodd',
    outer,
    inner: hasRing ? contour(shape, geometry, border, innerEdgeRadii(geometry, border)) : outer,
    stroked: isPath || isDashed,
    opaque: shape.fillEnabled && shape.fillOpacity === 1,
  };
}

export interface DrawShapeOptions {
  /** The size the shape is laid out at; its own when absent. */
  width?: number;
  height?: number;
  pixelWidth?: number;
  pixelHeight?: number;
}

/** Draws a shape so that it fills the canvas, which takes the pixel size. Returns the shape's own size. */
export function drawShapeCanvas(canvas: RasterCanvas, value: unknown, options: DrawShapeOptions = {}): Size {
  const shape = normalizeShape(value);
  if (hasArrow(shape)) throw new Error(t('선 끝 장식은 아직 편집기에서 표시할 수 없습니다.'));
  const { width = shape.width, height = shape.height } = options;
  const { pixelWidth = Math.ceil(width), pixelHeight = Math.ceil(height) } = options;
  const sheet = layOut(shape, { width, height }, { width: pixelWidth, height: pixelHeight });
  canvas.width = pixelWidth;
  canvas.height = pixelHeight;
  const context = contextOf(canvas);
  if (isOpenPath(shape)) {
    onSheet(context, sheet, () => drawLines(context, sheet));
  } else {
    onSheet(context, sheet, () => drawBase(context, sheet));
    if (sheet.inner || sheet.stroked) drawPaint(context, sheet);
    if (shape.strokeEnabled && shape.outlines?.length) drawOutlines(context, sheet);
  }
  drawRelief(context, shape, sheet.scaleX, sheet.scaleY);
  return { width: shape.width, height: shape.height };
}

/** Draws in layout pixels. */
function onSheet(context: RasterContext, { scaleX, scaleY }: Sheet, draw: () => void): void {
  withState(context, () => {
    context.setTransform(scaleX, 0, 0, scaleY, 0, 0);
    draw();
  });
}

/** The dashes of a border or a line of this width. `density` is the canvas pixels for a layout pixel. */
function dashesOf(shape: ShapeRecord, layout: Size, strokeWidth: number, density: number): Dashes {
  return { lengths: dashPattern(shape, layout, strokeWidth), offset: shape.strokeDashOffset, density };
}

function strokeOutline(context: RasterContext, sheet: Sheet): void {
  const { shape, geometry, border, outer, scaleX, scaleY } = sheet;
  strokeDashed(context, outer, dashesOf(shape, geometry, border, Math.max(scaleX, scaleY)));
}

function drawLines(context: RasterContext, sheet: Sheet): void {
  const { shape, border } = sheet;
  if (!border) return;
  context.globalAlpha = shape.strokeOpacity;
  context.strokeStyle = shape.stroke;
  context.lineWidth = border;
  context.lineCap = shape.strokeCap ?? 'round';
  context.lineJoin = shape.strokeJoin ?? 'round';
  context.miterLimit = shape.strokeMiterLimit ?? 4;
  strokeOutline(context, sheet);
}

/** Strokes the outer contour twice as wide as the border, of which the clip leaves the inner half. */
function strokeInside(context: RasterContext, sheet: Sheet, color: string): void {
  context.clip(sheet.outer, sheet.rule);
  context.strokeStyle = color;
  context.lineWidth = 2 * sheet.border;
  context.lineJoin = 'round';
  context.lineCap = sheet.shape.strokeStyle === 'dot' ? 'round' : 'butt';
  strokeOutline(context, sheet);
}

function drawBase(context: RasterContext, sheet: Sheet): void {
  const { shape, geometry, border, rule, outer, inner, stroked, opaque } = sheet;
  const fillStyle = graphicFill(context, shape.paint, shape.fill, geometry.width, geometry.height);
  const paint = (path: Path2D, style: string | CanvasGradient, opacity: number) => {
    context.fillStyle = style;
    context.globalAlpha = opacity;
    context.fill(path, rule);
  };
  if (stroked) {
    if (shape.fillEnabled) paint(outer, fillStyle, shape.fillOpacity);
    if (!border) return;
    context.globalAlpha = shape.strokeOpacity;
    // Over an opaque fill the border must not thicken the soft edge.
    if (opaque) context.globalCompositeOperation = 'source-atop';
    strokeInside(context, sheet, shape.stroke);
  } else if (!border) {
    if (shape.fillEnabled) paint(outer, fillStyle, shape.fillOpacity);
  } else if (!inner) {
    paint(outer, shape.stroke, shape.strokeOpacity);
  } else if (opaque && shape.strokeOpacity === 1) {
    paint(outer, shape.stroke, 1);
    context.clip(outer, rule);
    paint(inner, fillStyle, 1);
  } else {
    const ring = new Path2D(outer);
    ring.addPath(inner);
    context.clip(outer, rule);
    paint(ring, shape.stroke, shape.strokeOpacity);
    // Ring and fill share the soft edge between them: their parts of it add up.
    context.globalCompositeOperation = 'lighter';
    if (shape.fillEnabled) paint(inner, fillStyle, shape.fillOpacity);
  }
}

/** The layers and the texture of the paint, over the filled area without the border. */
function drawPaint(context: RasterContext, sheet: Sheet): void {
  const { shape, scaleX, scaleY } = sheet;
  const { paint } = shape;
  if (!paint || !shape.fillEnabled || !shape.fillOpacity) return;
  if (!paint.fills.length && (paint.texture === 'none' || !paint.textureOpacity)) return;
  const { width, height } = context.canvas;
  const border = sheet.border ? borrowBorder(sheet, width, height) : null;
  const spared = border?.canvas;
  drawGraphicFills(context, paint, {
    scaleX: width / shape.width,
    scaleY: height / shape.height,
    spared,
  });
  drawGraphicTexture(context, paint, {
    // The longer side tells the scale best: its pixels are rounded least.
    unit: 96 * (width > height ? scaleX : scaleY),
    opacity: shape.fillOpacity,
    spared,
  });
  if (border) giveBack(border);
}

/** Everything that the border covers, as a mask. */
function borrowBorder(sheet: Sheet, width: number, height: number): RasterContext {
  const mask = borrowCanvas(width, height);
  onSheet(mask, sheet, () => {
    if (sheet.stroked) {
      strokeInside(mask, sheet, '#ffffff');
      return;
    }
    mask.fillStyle = '#ffffff';
    mask.fill(sheet.outer, sheet.rule);
    mask.globalCompositeOperation = 'destination-out';
    if (sheet.inner) mask.fill(sheet.inner, sheet.rule);
  });
  return mask;
}

/** Bands inside the shape, stacked inwards from the border. */
function drawOutlines(context: RasterContext, sheet: Sheet): void {
  const { shape, geometry, border, rule, outer, opaque } = sheet;
  const scale = strokeScale(shape, geometry);
  const band = borrowCanvas(context.canvas.width, context.canvas.height);
  let depth = border;
  for (const outline of shape.outlines ?? []) {
    const near = depth + outline.gap * scale;
    const far = near + outline.width * scale;
    depth = far;
    band.clearRect(0, 0, band.canvas.width, band.canvas.height);
    onSheet(band, sheet, () => {
      band.clip(outer, rule);
      band.lineJoin = 'round';
      band.strokeStyle = outline.color;
      band.lineWidth = 2 * far;
      band.stroke(outer);
      if (!near) return;
      band.globalCompositeOperation = 'destination-out';
      band.lineWidth = 2 * near;
      band.stroke(outer);
    });
    withState(context, () => {
      context.globalAlpha = outline.opacity * shape.strokeOpacity;
      if (opaque) context.globalCompositeOperation = 'source-atop';
      drawLayer(context, band);
    });
  }
  giveBack(band);
}

function drawRelief(context: RasterContext, shape: ShapeRecord, scaleX: number, scaleY: number): void {
  if (!shape.surface) return;
  const opacity = Math.max(
    shape.fillEnabled && !isOpenPath(shape) ? shape.fillOpacity : 0,
    hasVisibleStroke(shape) ? shape.strokeOpacity : 0,
  );
  drawInnerShadows(context, surfaceInnerShadows(shape.surface, scaleX, scaleY), opacity);
}

/** A shape as far as it lies in its box, which arrowheads may leave. `density` is the canvas pixels for a layout pixel. */
export function shapeInBox(value: unknown, density = 1): HTMLCanvasElement {
  const shape = normalizeShape(value);
  const pixels = (length: number) => Math.max(1, Math.ceil(length * density));
  const canvas = blankCanvas(pixels(shape.width), pixels(shape.height));
  if (hasArrow(shape)) {
    const pixelRatio = linePixelRatio(shape, shape, density);
    const { canvas: line, bounds } = rasterArrowShape(shape, { pixelRatio });
    const context = contextOf(canvas);
    context.scale(density / pixelRatio, density / pixelRatio);
    context.drawImage(line, bounds.x * pixelRatio, bounds.y * pixelRatio);
  } else {
    drawShapeCanvas(canvas, shape, { pixelWidth: canvas.width, pixelHeight: canvas.height });
  }
  return canvas;
}

/** A shape as a clip stores it: its record, its size, and a PNG picture of that size. */
export function rasterShape(value: unknown): { shape: ShapeRecord; dimensions: Size; src: string } {
  const shape = normalizeShape(value);
  const dimensions = { width: shape.width, height: shape.height };
  return { shape, dimensions, src: shapeInBox(shape).toDataURL('image/png') };
}

export interface ArrowRaster {
  shape: ShapeRecord;
  canvas: HTMLCanvasElement;
  /** What the canvas covers, in layout pixels from the shape's corner; heads may reach out of its box. */
  bounds: Rect;
}

/** The pixels for each layout pixel of an open line, up to those wanted. A wide one covers much more than its box. */
export function linePixelRatio(shape: ShapeRecord, layout: Size, wanted: number): number {
  const { width, height } = openLineBounds(shape, layout);
  return Math.min(
    4,
    wanted,
    (LARGEST_SIDE - 1) / Math.max(width, height),
    Math.sqrt(MOST_LINE_PIXELS / (width * height)),
  );
}

/** An open line with its arrowheads. Throws where it can't be drawn with so many pixels. */
export function rasterArrowShape(
  value: unknown,
  options: { width?: number; height?: number; pixelRatio?: number } = {},
): ArrowRaster {
  const shape = normalizeShape(value);
  const { width = shape.width, height = shape.height, pixelRatio = 1 } = options;
  if (!isOpenPath(shape) || !(pixelRatio > 0 && pixelRatio <= 4)) throw new Error(t('도형 설정 오류'));
  const lines = openLines(shape, { width, height });
  const isVisible = hasVisibleStroke(shape);
  const bounds = openLineBounds(shape, { width, height });
  const pixelWidth = Math.ceil(bounds.width * pixelRatio);
  const pixelHeight = Math.ceil(bounds.height * pixelRatio);
  if (
    pixelWidth > LARGEST_SIDE ||
    pixelHeight > LARGEST_SIDE ||
    pixelWidth * pixelHeight > MOST_ARROW_PIXELS
  ) {
    throw new Error(t('도형 설정 오류'));
  }
  const canvas = blankCanvas(pixelWidth, pixelHeight);
  if (isVisible) {
    const drawn = shape.strokeOpacity < 1 ? blankCanvas(pixelWidth, pixelHeight) : canvas;
    const context = contextOf(drawn);
    withState(context, () => {
      context.scale(pixelRatio, pixelRatio);
      context.translate(-bounds.x, -bounds.y);
      const dashes = dashesOf(shape, { width, height }, lines.strokeWidth, pixelRatio);
      drawArrowLines(context, lines, shape.stroke, dashes);
    });
    if (drawn !== canvas) {
      // Line and heads overlap, so they are made translucent as a whole.
      const target = contextOf(canvas);
      withState(target, () => {
        target.globalAlpha = shape.strokeOpacity;
        target.drawImage(drawn, 0, 0);
      });
    }
  }
  drawRelief(contextOf(canvas), shape, pixelRatio, pixelRatio);
  return { shape, canvas, bounds };
}

function drawArrowLines(context: RasterContext, lines: OpenLines, color: string, dashes: Dashes): void {
  const { path, start, end } = canvasArrowVector(lines);
  context.strokeStyle = color;
  context.fillStyle = color;
  context.lineWidth = lines.strokeWidth;
  context.lineCap = lines.strokeCap ?? 'round';
  context.lineJoin = lines.strokeJoin ?? 'round';
  context.miterLimit = lines.miterLimit ?? 4;
  strokeDashed(context, new Path2D(path), dashes);
  for (const head of [start, end]) {
    if (!head) continue;
    const outline = new Path2D(head.path);
    if (head.fill) context.fill(outline);
    context.stroke(outline);
  }
}
