/** What the drawing tools need: a freehand stroke as a shape, and the box of a shape drawn by dragging. */

import { isNumberIn } from '../../base/checks.ts';
import { t } from '../../language/i18n.ts';
import type { PathPoint, Point, ShapeRecord } from '../../records/graphics.ts';
import type { Size } from '../../records/project.ts';
import { normalizeShape } from './shapes.ts';

const MOST_SAMPLES = 8192;
const LARGEST_CANVAS = 4096;

/**
 * A freehand stroke in canvas pixels as a path, with the centre of its box, or nothing for a stroke without
 * extent: a dot, or a closed stroke that is only a line.
 */
export function freehandShape(
  points: readonly PathPoint[],
  { closed = true } = {},
): { shape: ShapeRecord; center: Point } | null {
  const valid =
    Array.isArray(points) &&
    points.length <= MOST_SAMPLES &&
    points.every(([x, y]) => isNumberIn(x, 0, LARGEST_CANVAS) && isNumberIn(y, 0, LARGEST_CANVAS));
  if (!valid) throw new Error(t('도형 설정 오류'));
  if (points.length < (closed ? 3 : 2)) return null;
  const xs = points.map(([x]) => x);
  const ys = points.map(([, y]) => y);
  const [left, top, right, bottom] = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  const width = Math.max(1, Math.ceil(right - left));
  const height = Math.max(1, Math.ceil(bottom - top));
  const [ax, ay] = points[0]!;
  const far = points.find(([x, y]) => Math.hypot(x - ax, y - ay) > 1);
  if (!far) return null;
  if (closed) {
    const [dx, dy] = [far[0] - ax, far[1] - ay];
    const isLine = points.every(([x, y]) => Math.abs(dx * (y - ay) - dy * (x - ax)) <= 1);
    if (width < 4 || height < 4 || isLine) return null;
  }
  const shape = normalizeShape({
    type: 'path',
    width,
    height,
    fill: '#ffffff',
    strokeEnabled: false,
    paths: [points.map(([x, y]) => [x - left, y - top])],
    ...(!closed && { closed: false }),
  });
  return { shape, center: { x: (left + right) / 2, y: (top + bottom) / 2 } };
}

/** The closed polygon through points as SVG path data. */
export function canvasPenPath(points: readonly PathPoint[]): string {
  return `${points.map(([x, y], index) => `${index ? 'L' : 'M'}${x} ${y}`).join('')}Z`;
}

export interface DragBoxOptions {
  /** Keep the proportions given by `aspect`. */
  square?: boolean;
  /** Grow around the start instead of away from it. */
  center?: boolean;
  /** Width for each unit of height. */
  aspect?: number;
}

/** The box of a shape dragged from one point to another, kept inside the canvas. */
export function shapeDragBox(
  start: Point,
  end: Point,
  canvas: Size,
  { square = false, center = false, aspect = 1 }: DragBoxOptions = {},
): Point & Size {
  const from = {
    x: Math.min(canvas.width, Math.max(0, start.x)),
    y: Math.min(canvas.height, Math.max(0, start.y)),
  };
  const room = (place: number, size: number, backwards: boolean) => {
    if (center) return Math.min(place, size - place);
    return backwards ? place : size - place;
  };
  const [left, up] = [end.x < from.x, end.y < from.y];
  const roomX = room(from.x, canvas.width, left);
  const roomY = room(from.y, canvas.height, up);
  let width = Math.min(Math.abs(end.x - from.x), roomX);
  let height = Math.min(Math.abs(end.y - from.y), roomY);
  if (square) {
    width = Math.min(Math.max(width, height * aspect), roomX, roomY * aspect);
    height = width / aspect;
  }
  return {
    x: Math.round(center || left ? from.x - width : from.x),
    y: Math.round(center || up ? from.y - height : from.y),
    width: Math.round(center ? 2 * width : width),
    height: Math.round(center ? 2 * height : height),
  };
}
