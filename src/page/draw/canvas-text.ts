/** Runs of text on a canvas: measuring them and drawing them turned, scaled and slanted around their anchor. */

import { t } from '#core/language/i18n.ts';
import type { Gradient } from '#core/records/graphics.ts';
import { blankCanvas, contextOf, type RasterContext, withState } from './canvas.ts';
import { canvasGradient } from './canvas-gradient.ts';

export interface TextFace {
  /** A CSS list of families. */
  fontFamily: string;
  fontSize: number;
  fontWeight: number;
  italic: boolean;
  /** Pixels. */
  letterSpacing: number;
}

/** One run of one line. Its anchor is its start on the middle line of its glyphs. */
export interface CanvasText extends TextFace {
  text: string;
  x: number;
  y: number;
  /** Moves the run along and across itself, before it is slanted, turned and scaled. */
  left?: number;
  top?: number;
  /** Radians, clockwise. */
  rotation?: number;
  scale?: number;
  skew?: number;
  /** Absent leaves the inside open. */
  fill?: string;
  /** Fills in place of `fill`; in pixels of the canvas. */
  gradient?: Gradient;
  stroke?: string;
  strokeWidth?: number;
}

let measuring: RasterContext | undefined;

function setFace(context: RasterContext, face: TextFace): void {
  context.font = `${face.italic ? 'italic ' : ''}${face.fontWeight} ${face.fontSize}px ${face.fontFamily}`;
  context.letterSpacing = `${face.letterSpacing}px`;
  context.textBaseline = 'middle';
  context.textAlign = 'left';
}

function checkLine(text: string): void {
  if (/[\r\n]/.test(text)) throw new Error(t('텍스트 설정 오류'));
}

/** The advance width of a run, with its letter spacing. */
export function measureCanvasText({ text, ...face }: TextFace & { text: string }): number {
  checkLine(text);
  measuring ??= contextOf(blankCanvas());
  setFace(measuring, face);
  return measuring.measureText(text).width;
}

export function drawCanvasTexts(context: RasterContext, texts: readonly CanvasText[]): void {
  for (const { text } of texts) checkLine(text);
  withState(context, () => {
    const base = context.getTransform();
    context.lineJoin = 'round';
    for (const run of texts) {
      const { x, y, left = 0, top = 0, rotation = 0, scale = 1, skew = 0 } = run;
      const cos = Math.cos(rotation) * scale;
      const sin = Math.sin(rotation) * scale;
      context.setTransform(base);
      context.transform(cos, sin, cos * skew - sin, sin * skew + cos, x, y);
      setFace(context, run);
      const fill = run.gradient ? canvasGradient(context, run.gradient, x, y) : run.fill;
      if (fill !== undefined) {
        context.fillStyle = fill;
        context.fillText(run.text, left, top);
      }
      if (run.stroke !== undefined && run.strokeWidth) {
        context.strokeStyle = run.stroke;
        context.lineWidth = run.strokeWidth;
        context.strokeText(run.text, left, top);
      }
    }
  });
}

/**
 * How far below the place in a line of a page, in parts of the font's size, a canvas draws the same letters: it centres
 * them by the font's em square, a page by its ascent and descent.
 */
export function canvasLineShift(face: TextFace): number {
  measuring ??= contextOf(blankCanvas());
  setFace(measuring, { ...face, fontSize: 100 });
  const middle = measuring.measureText('x').fontBoundingBoxAscent;
  measuring.textBaseline = 'alphabetic';
  const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = measuring.measureText('x');
  return (ascent - middle - (ascent - descent) / 2) / 100;
}
