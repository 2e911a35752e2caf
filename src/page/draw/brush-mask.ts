/** A painted mask: strokes that reveal or erase, as alpha in white. */

import type { BrushMask } from '#core/records/effects.ts';
import { contextOf, type RasterCanvas, type RasterContext } from './canvas.ts';

type BrushStroke = BrushMask['strokes'][number];

/** Replaces the content of a canvas by the mask, at the canvas's size. */
export function drawCanvasBrushMask<C extends RasterCanvas>(canvas: C, mask: BrushMask): C {
  const { width, height } = canvas;
  const target = contextOf(canvas);
  target.save();
  target.setTransform(1, 0, 0, 1, 0, 0);
  target.clearRect(0, 0, width, height);
  if (mask.base === 'full') {
    target.fillStyle = '#ffffff';
    target.fillRect(0, 0, width, height);
  }
  target.restore();
  addBrushStrokes(target, mask.strokes);
  return canvas;
}

/** Draws further strokes onto a mask that is drawn already. */
export function addBrushStrokes(target: RasterContext, strokes: readonly BrushStroke[]): void {
  for (const stroke of strokes) {
    target.save();
    target.globalAlpha = stroke.opacity ?? 1;
    target.globalCompositeOperation = stroke.mode === 'erase' ? 'destination-out' : 'source-over';
    // One path has one opacity throughout, also where it crosses itself.
    drawStroke(target, stroke);
    target.restore();
  }
}

function drawStroke(context: RasterContext, { size, points }: BrushStroke): void {
  const { width, height } = context.canvas;
  const diameter = size * Math.min(width, height);
  const [first, ...rest] = points;
  if (!first) return;
  context.beginPath();
  if (!rest.length) {
    context.fillStyle = '#ffffff';
    context.arc(first[0] * width, first[1] * height, diameter / 2, 0, 2 * Math.PI);
    context.fill();
    return;
  }
  context.strokeStyle = '#ffffff';
  context.lineWidth = diameter;
  context.lineCap = 'round';
  context.lineJoin = 'round';
  context.moveTo(first[0] * width, first[1] * height);
  for (const [u, v] of rest) context.lineTo(u * width, v * height);
  context.stroke();
}
