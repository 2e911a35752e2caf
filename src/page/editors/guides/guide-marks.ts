/** How guides write and draw on the stage. */
import { clamp } from '#core/base/checks.ts';
import { t } from '#core/language/i18n.ts';
import type { Point } from '#core/records/effects.ts';
import { type CanvasOverlay, type OverlayLine, placeOnCanvas } from '../../stage/canvas-overlay.ts';
import { canvasOrigin, stageBox } from '../../stage/geometry.ts';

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

/** The room of a label, in screen pixels. */
const LABEL = { width: 170, height: 28 };

/** Keeps the label above a box's corner in sight where the box reaches beyond the stage. */
export function inSight({ x, y }: Point): Point {
  const { s, x: left, y: top } = canvasOrigin();
  const { width, height } = stageBox();
  return {
    x: (clamp(x * s + left, 0, Math.max(0, width - LABEL.width)) - left) / s,
    y: (clamp(y * s + top, LABEL.height, Math.max(LABEL.height, height)) - top) / s,
  };
}

/** Puts a label above another one that it would cover, or below it where the stage ends. */
export function clearOf(point: Point, other: Point): Point {
  const { s, y: top } = canvasOrigin();
  const room = LABEL.height / s;
  const isApart = Math.abs(point.x - other.x) * s > LABEL.width || Math.abs(point.y - other.y) > room;
  if (isApart) return point;
  const hasRoom = (other.y - room) * s + top >= LABEL.height;
  return { x: point.x, y: hasRoom ? other.y - room : other.y + room };
}

/** The distance of a handle to the stage's edge, in screen pixels. */
const EDGE = 12;

export const between = (from: Point, to: Point, share: number): Point => ({
  x: from.x + (to.x - from.x) * share,
  y: from.y + (to.y - from.y) * share,
});

/**
 * What lies beyond the stage has its handle on the way there from a fixed point. Tells the share of the way that can be
 * seen.
 */
export function shareInSight(fixed: Point, point: Point): number {
  const { s, x, y } = canvasOrigin();
  const { width, height } = stageBox();
  const leaving = (from: number, to: number, length: number) => {
    const edge = to > from ? length - EDGE : EDGE;
    return to === from ? 1 : (edge - from) / (to - from);
  };
  const share = Math.min(
    leaving(fixed.x * s + x, point.x * s + x, width),
    leaving(fixed.y * s + y, point.y * s + y, height),
  );
  // From a fixed point out there it says nothing.
  return share > 0 ? Math.min(1, share) : 1;
}

const at = ({ x, y }: Point) => `${x} ${y}`;

/** A line, or a curve whose points come as start, two controls, anchor, two controls, and so on. */
export function curveThrough([start, ...rest]: readonly Point[]): string {
  if (rest.length === 1) return `M${at(start!)}L${at(rest[0]!)}`;
  return `M${at(start!)}C${rest.map(at).join(' ')}`;
}

/** From each anchor to the controls beside it. */
export function tangentsOf(points: readonly Point[]): string {
  const pieces: string[] = [];
  for (let index = 0; index + 3 < points.length; index += 3) {
    const [a, b, c, d] = points.slice(index, index + 4) as [Point, Point, Point, Point];
    pieces.push(`M${at(a)}L${at(b)}M${at(d)}L${at(c)}`);
  }
  return pieces.join('');
}

/**
 * The handles of a curve's points between its start and its end, made as curves need them. The returned function puts them
 * at their places, in canvas pixels, and hides the others.
 */
export function curveHandles(
  make: (index: number, kind: 'anchor' | 'control', title: string) => HTMLElement,
): (points: readonly Point[]) => void {
  const handles: HTMLElement[] = [];
  return (points) => {
    for (let index = handles.length; index < points.length; index++) {
      const isAnchor = index % 3 === 2;
      handles.push(make(index, isAnchor ? 'anchor' : 'control', isAnchor ? t('경로 점') : t('제어점')));
    }
    for (const [index, handle] of handles.entries()) {
      const point = points[index];
      handle.hidden = !point;
      if (point) placeOnCanvas(handle, point);
    }
  };
}
