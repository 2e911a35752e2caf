/** How guides write and draw on the stage. */
import type { Point } from '#core/effects/types.ts';
import { type CanvasOverlay, type OverlayLine, placeOnCanvas } from '../../stage/canvas-overlay.ts';

/** A line of two colours: it shows over any picture. */
export function twoToned(overlay: CanvasOverlay, name: string): OverlayLine {
  const below = overlay.line(`${name} below`);
  const above = overlay.line(name);
  return {
    element: above.element,
    draw(points, closed) {
      below.draw(points, closed);
      above.draw(points, closed);
    },
    drawPath(data) {
      below.drawPath(data);
      above.drawPath(data);
    },
  };
}

/** Only what changed is written: this runs in every drawn frame. */
export function showLabel(label: HTMLElement, place: Point, text: string): void {
  placeOnCanvas(label, place);
  if (label.textContent !== text) label.textContent = text;
}
