/** Draws a text into a canvas: its background, shadows, extrusion, outlines and fill, at one pixel for one pixel. */

import { graphicGradient } from '#core/graphics/graphic-paint.ts';
import { type ShadowSpec, styleShadow, surfaceInnerShadows } from '#core/graphics/surface-style.ts';
import { drawWeight, fontCss } from '#core/graphics/text/text-fonts.ts';
import {
  largestStyle,
  layoutText as layOut,
  type MeasureText,
  type TextDrawItem,
  type TextLayout,
  textLabelIconBox,
  textRenderItems,
} from '#core/graphics/text/text-layout.ts';
import { countedText, countedWords } from '#core/graphics/text/text-reveal.ts';
import type { Gradient, RunStyle, TextRecord } from '#core/records/graphics.ts';
import type { Size } from '#core/records/project.ts';
import {
  borrowCanvas,
  contextOf,
  drawLayer,
  giveBack,
  type RasterCanvas,
  type RasterContext,
  withState,
} from './canvas.ts';
import { drawInnerShadows, drawShadows } from './canvas-appearance.ts';
import { canvasGradient } from './canvas-gradient.ts';
import { canvasImage } from './canvas-images.ts';
import { drawGraphicFills, drawGraphicTexture } from './canvas-paint.ts';
import { type CanvasText, drawCanvasTexts, measureCanvasText, type TextFace } from './canvas-text.ts';

const DEFAULT_WIDTH = 1280;

/**
 * Measuring in `measureRun` and drawing in `penOf` both take their font from here. Were the two to
 * differ, letters would no longer stand where the layout put them.
 */
export function faceOf(style: RunStyle, letterSpacing: number): TextFace {
  return {
    fontFamily: fontCss(style.fontFamily),
    fontSize: style.fontSize,
    fontWeight: Number(drawWeight(style.fontFamily, style.bold)),
    italic: style.italic,
    letterSpacing,
  };
}

export const measureRun: MeasureText = (text, style, letterSpacing) =>
  measureCanvasText({ text, ...faceOf(style, letterSpacing) });

/** Lays a text out for a canvas width, measured as the browser draws it. */
export function layoutText(value: unknown, width = DEFAULT_WIDTH, measure = measureRun): TextLayout {
  return layOut(value, width, measure);
}

/**
 * Filled in by `drawTextCanvas`. For a number that has counted on, the inner call does it, so the
 * layout of the stored text and the final scaling aren't included.
 */
export interface TextTiming {
  layoutMs?: number;
  drawMs?: number;
}

export interface DrawTextOptions {
  /** How many reveal units show; absent shows all. */
  visibleWords?: number;
  /** Where the counting number stands. */
  count?: number;
  /** Takes the milliseconds spent. */
  timing?: TextTiming | null;
}

export interface DrawnText extends Size {
  /** Only with a box: the words don't fit into it. */
  overflow?: boolean;
}

/** Draws a text, giving the canvas the size of its picture. */
export function drawTextCanvas(
  canvas: RasterCanvas,
  value: unknown,
  width = DEFAULT_WIDTH,
  { visibleWords = Number.POSITIVE_INFINITY, count, timing = null }: DrawTextOptions = {},
): DrawnText {
  const started = performance.now();
  const layout = layoutText(value, width);
  const counted = countedText(layout.text, count);
  // A count that leaves the content as stored goes the direct way, so its picture is the same as
  // without a count.
  if (counted.content !== layout.text.content) {
    // The size doesn't matter, as the inner call sets it.
    const inner = borrowCanvas(1, 1);
    // `visibleWords` counts units of the stored text and is carried over to the number now shown:
    // 2 of 2 units of "10" show all of "100000".
    const words = countedWords(layout.text, count, visibleWords);
    // Taking `count` out of the text ends the recursion: the inner call has nothing left to count
    // and draws directly.
    drawTextCanvas(inner.canvas, { ...counted, count: undefined }, width, { visibleWords: words, timing });
    drawInside(canvas, inner.canvas, layout);
    giveBack(inner);
  } else {
    const laidOut = performance.now();
    drawLayout(canvas, layout, visibleWords);
    if (timing) {
      timing.layoutMs = laidOut - started;
      timing.drawMs = performance.now() - laidOut;
    }
  }
  // The size of the stored text in both cases, so the frame doesn't change while the number
  // counts.
  return sizeOf(layout);
}

function sizeOf({ width, height, overflow }: TextLayout): DrawnText {
  // `overflow` is left out altogether when the layout doesn't tell, instead of standing there as
  // undefined.
  return { width, height, ...(overflow !== undefined && { overflow }) };
}

/**
 * The share of the free width that goes to the left of the number: of 60 free pixels, 30 when
 * centred.
 */
const ALIGN_SHARE = { left: 0, center: 0.5, right: 1 };

/** A counting number keeps the frame of the stored text: it shrinks when it grows too long, and never grows. */
function drawInside(canvas: RasterCanvas, inner: RasterCanvas, { width, height, text }: TextLayout): void {
  // A number of 250 by 80 in a frame of 100 by 80 gets a scale of 0.4 and is drawn at 100 by 40 -
  // 8 = 32, with 24 pixels free above and below. The 1 keeps shorter numbers from growing.
  const scale = Math.min(1, width / inner.width, height / inner.height);
  const [drawnWidth, drawnHeight] = [inner.width * scale, inner.height * scale];
  // Setting the size empties the canvas and resets its context, so the smoothing can be chosen
  // only after it.
  canvas.width = width;
  canvas.height = height;
  const context = contextOf(canvas);
  context.imageSmoothingQuality = 'high';
  const left = (width - drawnWidth) * ALIGN_SHARE[text.align];
  context.drawImage(inner, left, (height - drawnHeight) / 2, drawnWidth, drawnHeight);
}

/**
 * Paints from back to front, each pass over the one before: background, icon, shadows, depth,
 * further outlines, outer outline, outline and fill. The order matters because outlines are
 * strokes centred on the contour, whose inner half the fill is meant to cover.
 */
function drawLayout(canvas: RasterCanvas, layout: TextLayout, visibleWords?: number): void {
  const { text, width, height } = layout;
  // Even the same size again empties the canvas, so nothing of an earlier drawing remains.
  canvas.width = width;
  canvas.height = height;
  const main = contextOf(canvas);
  drawBackground(main, text);
  drawIcon(main, layout);
  // The layout is that of the whole text and `visibleWords` comes in only here, so a partial
  // reveal leaves the size of the picture alone.
  const pens = textRenderItems(layout, visibleWords).map((item) => penOf(item, text.letterSpacing));
  drawDropShadows(main, pens, text);
  if (text.extrudeDepth) drawExtrusion(main, pens, text);
  if (text.outlines.length) drawOutlineStack(main, pens, text);
  // The wider one goes first and the narrower covers its inner part. With widths of 5 and 3,
  // strokes of 16 and 6 reach 8 and 3 pixels outwards, which leaves 5 pixels of the outer one in
  // sight.
  for (const band of [outerOutline, outline]) {
    drawTogether(
      main,
      pens.flatMap((pen) => band(pen, text)),
      text.outlineOpacity,
    );
  }
  const gradient = text.colorTo === null ? null : graphicGradient(text, text.color, width, height);
  const warped = gradient !== null && text.warp !== 'none';
  // A plain fill needs no canvas in between and goes straight onto the picture.
  if (!warped && !hasSurface(text)) {
    drawTogether(
      main,
      pens.map((pen) => filled(pen, gradient)),
      text.fillOpacity,
    );
    return;
  }
  // Here the fill is put together apart from the picture, so that fills, texture and inner shadows
  // meet the letters alone and not the outlines and background already drawn.
  const surface = borrowCanvas(width, height);
  if (warped) drawWarpedGradient(surface, pens, text, gradient);
  else
    drawTogether(
      surface,
      pens.map((pen) => filled(pen, gradient)),
      text.fillOpacity,
    );
  drawGraphicFills(surface, text);
  drawGraphicTexture(surface, text, { unit: text.fontSize, opacity: text.fillOpacity });
  drawInnerShadows(surface, surfaceInnerShadows(text), text.fillOpacity);
  drawLayer(main, surface);
  giveBack(surface);
}

/** Draws letters that are translucent as a whole: where two overlap, one would shine through the other. */
function drawTogether(context: RasterContext, letters: readonly CanvasText[], opacity: number): void {
  if (opacity === 1) {
    drawCanvasTexts(context, letters);
    return;
  }
  if (!letters.length || !opacity) return;
  // The letters are drawn at full strength and faded once as a layer. At an opacity of 0.5, two
  // overlapping letters stay at 0.5, where fading each would give 0.75.
  const layer = borrowCanvas(context.canvas.width, context.canvas.height);
  drawCanvasTexts(layer, letters);
  withState(context, () => {
    context.globalAlpha = opacity;
    drawLayer(context, layer);
  });
  giveBack(layer);
}

/** Whether the fill has more to it than its colour or gradient. */
function hasSurface(text: TextRecord): boolean {
  // A new kind of paint for the surface has to be listed here as well, or `drawLayout` takes the
  // direct way and leaves it out.
  return text.fills.length > 0 || text.texture !== 'none' || text.bevelSize > 0 || text.innerShadow !== null;
}

function drawBackground(context: RasterContext, { background, backgroundOpacity, label }: TextRecord): void {
  if (background === null) return;
  withState(context, () => {
    context.globalAlpha = backgroundOpacity;
    context.fillStyle = background;
    context.beginPath();
    // The ground fills the whole canvas, padding included, with square corners unless a label
    // rounds them.
    context.roundRect(0, 0, context.canvas.width, context.canvas.height, label?.radius ?? 0);
    context.fill();
  });
}

function drawIcon(context: RasterContext, { text, width, height, padding }: TextLayout): void {
  const box = textLabelIconBox(text, width, height, padding);
  const image = text.label?.icon ? canvasImage(text.label.icon) : null;
  // A picture that isn't at hand is left out without an error, so it has to be loaded before the
  // text is drawn.
  if (!box || !image) return;
  // The picture fits into the box whole and keeps its proportions: 20 by 10 in a box of 40 by 40
  // doubles to 40 by 20, with 10 pixels free above and below.
  const scale = Math.min(box.width / image.naturalWidth, box.height / image.naturalHeight);
  const drawnWidth = image.naturalWidth * scale;
  const drawnHeight = image.naturalHeight * scale;
  const left = box.x + (box.width - drawnWidth) / 2;
  const top = box.y + (box.height - drawnHeight) / 2;
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, left, top, drawnWidth, drawnHeight);
}

/** A piece of the text with its style and its place; each pass adds what it paints. */
interface Pen {
  style: TextRecord;
  /**
   * Carries no paint yet. The passes spread it into new objects, so one pass can't change what the
   * next one draws.
   */
  run: CanvasText;
}

function penOf({ style, text, x, cy, left = 0, rot, scale, skew }: TextDrawItem, letterSpacing: number): Pen {
  return {
    style,
    run: { text, ...faceOf(style, letterSpacing), x, y: cy, left, rotation: rot, scale, skew },
  };
}

/** The glyphs grown by a distance, in one colour. */
function grown({ run }: Pen, distance: number, color: string): CanvasText {
  // Half of a stroke lies inside the contour, so reaching a distance outwards takes twice that
  // width. Callers pass 0 for the bare glyphs.
  return { ...run, fill: color, stroke: color, strokeWidth: 2 * distance };
}

/** The copies that give the glyphs depth, the farthest first. They turn with a warped glyph. */
function extrusion({ run, style }: Pen, text: TextRecord): CanvasText[] {
  const { extrudeDepth: depth, extrudeColor: color } = text;
  const angle = (text.extrudeAngle * Math.PI) / 180;
  // As wide as both outlines together, so the depth begins at the outlined edge and not hidden
  // behind it.
  const strokeWidth = 2 * (style.outlineWidth + text.outerOutlineWidth);
  return Array.from({ length: Math.ceil(depth) }, (_, index) => {
    // The last copy lies at most one pixel away: a depth of 2.5 makes three copies, at 2.5, 1.5
    // and 0.5.
    const distance = depth - index;
    // Angle 0 leads to the right and 90 upwards; the sine is negated because y grows downwards on
    // a canvas.
    return {
      ...run,
      left: (run.left ?? 0) + Math.cos(angle) * distance,
      top: -Math.sin(angle) * distance,
      fill: color,
      stroke: color,
      strokeWidth,
    };
  });
}

function drawExtrusion(main: RasterContext, pens: readonly Pen[], text: TextRecord): void {
  const { width, height } = main.canvas;
  // The recolouring below affects everything on its canvas, so the copies need one that holds
  // nothing else.
  const side = borrowCanvas(width, height);
  drawCanvasTexts(
    side,
    pens.flatMap((pen) => extrusion(pen, text)),
  );
  // Emoji have drawn theirs in colours of their own.
  side.globalCompositeOperation = 'source-in';
  side.fillStyle = text.extrudeColor;
  side.fillRect(0, 0, width, height);
  drawLayer(main, side);
  giveBack(side);
}

function outerOutline({ run, style }: Pen, text: TextRecord): CanvasText[] {
  if (!text.outerOutlineWidth) return [];
  return [
    {
      ...run,
      stroke: text.outerOutlineColor,
      strokeWidth: 2 * (style.outlineWidth + text.outerOutlineWidth),
    },
  ];
}

function outline({ run, style }: Pen): CanvasText[] {
  if (!style.outlineWidth) return [];
  return [{ ...run, stroke: style.outlineColor, strokeWidth: 2 * style.outlineWidth }];
}

function filled({ run, style }: Pen, gradient: Gradient | null): CanvasText {
  // A run without a `colorTo` keeps its plain colour even when the text around it has a gradient.
  return { ...run, fill: style.color, ...(style.colorTo !== null && gradient && { gradient }) };
}

/** Further bands around the outer outline, each the difference of the glyphs grown by two distances. */
function drawOutlineStack(main: RasterContext, pens: readonly Pen[], text: TextRecord): void {
  const { width, height } = main.canvas;
  const ring = borrowCanvas(width, height);
  const inside = borrowCanvas(width, height);
  // Starts from the widest outline of any run, so the first band doesn't cut into it. Runs with a
  // thinner outline get a wider gap instead.
  let distance = largestStyle(text, 'outlineWidth') + text.outerOutlineWidth;
  for (const band of text.outlines) {
    // After an outline of 3 and an outer one of 5, a band with a gap of 2 and a width of 6 runs
    // from 10 to 16, and the next gap begins at 16.
    const inner = distance + band.gap;
    distance = inner + band.width;
    inside.clearRect(0, 0, width, height);
    drawCanvasTexts(
      inside,
      pens.map((pen) => grown(pen, inner, '#ffffff')),
    );
    // The band before has left `destination-out` set, with which the letters would erase instead
    // of paint.
    ring.globalCompositeOperation = 'source-over';
    ring.clearRect(0, 0, width, height);
    drawCanvasTexts(
      ring,
      pens.map((pen) => grown(pen, distance, band.color)),
    );
    // Cuts the smaller shape out of the larger. Only its alpha counts here, so its white leaves no
    // trace.
    ring.globalCompositeOperation = 'destination-out';
    ring.drawImage(inside.canvas, 0, 0);
    withState(main, () => {
      main.globalAlpha = band.opacity * text.outlineOpacity;
      drawLayer(main, ring);
    });
  }
  giveBack(ring);
  giveBack(inside);
}

/** What fonts draw in colours of their own. */
const EMOJI = /\p{Emoji_Presentation}|\ufe0f/u;

/** Warped glyphs share one gradient over the whole picture instead of beginning it anew each. */
function drawWarpedGradient(
  context: RasterContext,
  pens: readonly Pen[],
  text: TextRecord,
  gradient: Gradient,
): void {
  // Emoji count as solid because the gradient would replace their colours, and so do runs with a
  // plain colour.
  const isSolid = ({ style, run }: Pen) => style.colorTo === null || EMOJI.test(run.text);
  drawCanvasTexts(
    context,
    pens.filter((pen) => !isSolid(pen)).map((pen) => grown(pen, 0, '#ffffff')),
  );
  // With `source-in` the gradient stays only where the white letters are and takes on their soft
  // edges. It replaces whatever the canvas holds, so the solid letters may come only afterwards,
  // and the canvas has to be empty at the start.
  withState(context, () => {
    context.globalCompositeOperation = 'source-in';
    context.globalAlpha = text.fillOpacity;
    context.fillStyle = canvasGradient(context, gradient);
    context.fillRect(0, 0, context.canvas.width, context.canvas.height);
  });
  drawTogether(
    context,
    pens.filter(isSolid).map((pen) => filled(pen, null)),
    text.fillOpacity,
  );
}

/** The shadows and the glow of the glyphs, whatever their fill. */
function drawDropShadows(main: RasterContext, pens: readonly Pen[], text: TextRecord): void {
  const shadows = dropShadows(text);
  if (!shadows.length) return;
  // The mask holds the glyphs at full strength and without outlines, so neither the opacity of the
  // fill nor the width of an outline changes the shadow.
  const mask = borrowCanvas(main.canvas.width, main.canvas.height);
  drawCanvasTexts(
    mask,
    pens.map((pen) => grown(pen, 0, '#ffffff')),
  );
  drawShadows(main, mask.canvas, shadows);
  giveBack(mask);
}

function dropShadows(text: TextRecord): ShadowSpec[] {
  const shadows = text.shadows.map(styleShadow);
  if (text.shadowColor !== null) {
    shadows.push({
      x: text.shadowOffsetX,
      y: text.shadowOffsetY,
      blur: text.shadowBlur,
      color: text.shadowColor,
    });
  }
  const { glowColor, glowRadius } = text;
  // A radius of 0 gives no glow, even with a colour set.
  if (glowColor !== null && glowRadius) {
    // Three layers make the light strongest at the glyphs.
    for (const share of [1, 0.5, 0.25]) {
      // A radius of 20 gives blurs of 20, 10 and 5, all without an offset.
      shadows.push({ x: 0, y: 0, blur: glowRadius * share, color: glowColor });
    }
  }
  return shadows;
}
