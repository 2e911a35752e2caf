/**
 * Arrowheads: the outline of each style at the end of a line, the line cut back to meet it, and both as path data.
 * A head is stroked like its line, so its outline runs half a stroke inside what one sees.
 */

import { t } from '../../language/i18n.ts';
import type { Arrow, ArrowStyle, PathPoint, StrokeCap, StrokeJoin } from '../../records/graphics.ts';
import type { Rect, Size } from '../../records/project.ts';
import { ARROW_STYLES } from './arrow-styles.ts';

/** Open lines and how they are stroked, in pixels. */
export interface OpenLines {
  paths: readonly (readonly PathPoint[])[];
  strokeWidth: number;
  strokeCap?: StrokeCap;
  strokeJoin?: StrokeJoin;
  miterLimit?: number;
  startArrow?: Arrow;
  endArrow?: Arrow;
}

interface Figure {
  /** In widths of the stroke: the line ends at the origin and comes from the left. */
  outline: { points: readonly PathPoint[]; closed: boolean } | { radius: number };
  /** Painted inside as well. */
  fill: boolean;
}

const figure = (fill: boolean, closed: boolean, ...points: PathPoint[]): Figure => ({
  outline: { points, closed },
  fill,
});
const triangle: readonly PathPoint[] = [
  [0, 0],
  [-4.5, 2.6],
  [-4.5, -2.6],
];
const square: readonly PathPoint[] = [
  [1.8, -1.8],
  [1.8, 1.8],
  [-1.8, 1.8],
  [-1.8, -1.8],
];
const diamond: readonly PathPoint[] = [
  [2.5, 0],
  [0, 2.5],
  [-2.5, 0],
  [0, -2.5],
];

const FIGURES: Readonly<Record<Exclude<ArrowStyle, 'none'>, Figure>> = {
  angle: figure(false, false, [-3.5, -3], [0, 0], [-3.5, 3]),
  'angle-side': figure(false, false, [-3.5, -3], [0, 0]),
  arrow: figure(true, true, [0, 0], [-5, 2.8], [-3.8, 0], [-5, -2.8]),
  triangle: figure(true, true, ...triangle),
  'triangle-flip': figure(true, true, ...triangle.map(([x, y]): PathPoint => [-4.5 - x, y])),
  circle: { outline: { radius: 2 }, fill: true },
  'circle-line': { outline: { radius: 2 }, fill: false },
  square: figure(true, true, ...square),
  'square-line': figure(false, true, ...square),
  diamond: figure(true, true, ...diamond),
  'diamond-line': figure(false, true, ...diamond),
  mark: figure(false, false, [0, -2.5], [0, 2.5]),
};

/** One head in pixels: a run of points, or a circle. */
type PlacedHead = { points: PathPoint[]; closed: boolean } | { center: PathPoint; radius: number };

interface Head {
  figure: Figure;
  scale: number;
  /** Degrees. */
  rotation: number;
}

function headOf(arrow: Arrow = 'none'): Head | null {
  const { type, scale = 1, rotation = 0 } = typeof arrow === 'string' ? { type: arrow } : arrow;
  if (!ARROW_STYLES.includes(type) || !(Number.isFinite(scale) && scale > 0)) {
    throw new Error(t('도형 설정 오류'));
  }
  return type === 'none' ? null : { figure: FIGURES[type], scale, rotation };
}

function turn([x, y]: PathPoint, degrees: number): PathPoint {
  const angle = (degrees * Math.PI) / 180;
  return [x * Math.cos(angle) - y * Math.sin(angle), x * Math.sin(angle) + y * Math.cos(angle)];
}

/** How far back from the line's end the head reaches along the line, in stroke widths. */
function backReach({ figure: { outline }, scale, rotation }: Head): number {
  if ('radius' in outline) return outline.radius * scale;
  if (!outline.closed) return 0;
  const corners = outline.points.map((point) => turn(point, rotation));
  let reach = 0;
  for (const [index, [x1, y1]] of corners.entries()) {
    const [x2, y2] = corners[(index + 1) % corners.length]!;
    if (y1 > 0 === y2 > 0) continue;
    reach = Math.max(reach, -(x1 + (-y1 / (y2 - y1)) * (x2 - x1)));
  }
  return reach * scale;
}

/** Where the line has to stop so that its own end stays hidden in the head. */
function trimLength(head: Head, cap: StrokeCap): number {
  const reach = backReach(head);
  // The line's cap reaches half a width further; a solid head covers some more of the line.
  if (reach > 0) return head.figure.fill ? Math.max(0, reach - 0.5) : reach;
  return cap === 'square' ? 0.5 : 0;
}

/** The line from its end back to where it first is `distance` away from that end. */
function cutEnd(line: readonly PathPoint[], distance: number): PathPoint[] {
  if (distance === 0) return [...line];
  const [endX, endY] = line.at(-1)!;
  for (let index = line.length - 2; index >= 0; index -= 1) {
    const [x, y] = line[index]!;
    if (Math.hypot(x - endX, y - endY) < distance) continue;
    const [nearX, nearY] = line[index + 1]!;
    // The point of this piece that lies exactly `distance` from the end.
    const [dx, dy] = [nearX - x, nearY - y];
    const [fromX, fromY] = [x - endX, y - endY];
    const a = dx * dx + dy * dy;
    const b = fromX * dx + fromY * dy;
    const c = fromX * fromX + fromY * fromY - distance * distance;
    const share = a > 0 ? (-b - Math.sqrt(Math.max(0, b * b - a * c))) / a : 0;
    const cut: PathPoint = [x + dx * share, y + dy * share];
    return [...line.slice(0, index + 1), cut];
  }
  return [];
}

function direction([fromX, fromY]: PathPoint, [toX, toY]: PathPoint): number {
  return (Math.atan2(toY - fromY, toX - fromX) * 180) / Math.PI;
}

/** The head at the end of a line, and the line cut back for it. */
function placeHead(
  line: readonly PathPoint[],
  head: Head,
  { strokeWidth, strokeCap = 'round' }: OpenLines,
): { line: PathPoint[]; head: PlacedHead } {
  const end = line.at(-1)!;
  const cut = cutEnd(line, trimLength(head, strokeCap) * strokeWidth);
  // A head follows the stretch of line that it covers, not the last of many short pieces.
  const reach = Math.max(backReach(head), 2) * strokeWidth;
  const back = cutEnd(line, reach).at(-1) ?? line.find(([x, y]) => x !== end[0] || y !== end[1]) ?? end;
  const angle = direction(back, end) + head.rotation;
  const size = head.scale * strokeWidth;
  const { outline } = head.figure;
  if ('radius' in outline) return { line: cut, head: { center: end, radius: outline.radius * size } };
  const points = outline.points.map(([x, y]): PathPoint => {
    const [turnedX, turnedY] = turn([x * size, y * size], angle);
    return [end[0] + turnedX, end[1] + turnedY];
  });
  return { line: cut, head: { points, closed: outline.closed } };
}

interface ArrowParts {
  lines: (readonly PathPoint[])[];
  start: PlacedHead[];
  end: PlacedHead[];
}

function arrowParts(options: OpenLines): ArrowParts {
  const startHead = headOf(options.startArrow);
  const endHead = headOf(options.endArrow);
  const parts: ArrowParts = { lines: [], start: [], end: [] };
  for (const path of options.paths) {
    let line = path;
    if (endHead) {
      const placed = placeHead(path, endHead, options);
      line = placed.line;
      parts.end.push(placed.head);
    }
    if (startHead) {
      parts.start.push(placeHead(path.toReversed(), startHead, options).head);
      if (line.length > 1) line = placeHead(line.toReversed(), startHead, options).line.reverse();
    }
    if (line.length > 1) parts.lines.push(line);
  }
  return parts;
}

/** At most six decimals, and never "-0". */
function written(value: number): string {
  return String(Math.round(value * 1e6) / 1e6 + 0);
}

function writtenPoint([x, y]: PathPoint): string {
  return `${written(x)} ${written(y)}`;
}

function polylinePath(points: readonly PathPoint[]): string {
  return points.map((point, index) => (index ? 'L' : 'M') + writtenPoint(point)).join(' ');
}

function headPath(head: PlacedHead): string {
  if ('radius' in head) {
    const [x, y] = head.center;
    const radius = written(head.radius);
    const [left, right] = [writtenPoint([x - head.radius, y]), writtenPoint([x + head.radius, y])];
    return `M${left} A${radius} ${radius} 0 0 1 ${right} A${radius} ${radius} 0 0 1 ${left}`;
  }
  if (!head.closed) return polylinePath(head.points);
  // Beginning in the middle of an edge leaves every corner a proper join.
  const [first, second] = [head.points[0]!, head.points[1]!];
  const middle: PathPoint = [(first[0] + second[0]) / 2, (first[1] + second[1]) / 2];
  return polylinePath([middle, ...head.points.slice(1), first, middle]);
}

export interface ArrowHeadVector {
  path: string;
  /** The outline is painted inside too, not only stroked. */
  fill: boolean;
}

export interface ArrowVector {
  /** SVG path data of the stroked lines, made of move, line and arc commands, as the heads are. */
  path: string;
  start: ArrowHeadVector | null;
  end: ArrowHeadVector | null;
}

export function canvasArrowVector(options: OpenLines): ArrowVector {
  const parts = arrowParts(options);
  const vector = (heads: readonly PlacedHead[], arrow?: Arrow): ArrowHeadVector | null =>
    heads.length ? { path: heads.map(headPath).join(' '), fill: headOf(arrow)!.figure.fill } : null;
  return {
    path: parts.lines.map(polylinePath).join(' '),
    start: vector(parts.start, options.startArrow),
    end: vector(parts.end, options.endArrow),
  };
}

/** Whole pixels that hold the box from 0 to the size given, the stroke and both heads. */
export function canvasArrowBounds({ width, height, ...options }: OpenLines & Size): Rect {
  const { lines, start, end } = arrowParts(options);
  const { strokeWidth, strokeJoin = 'round', miterLimit = 4 } = options;
  const reach = strokeJoin === 'miter' ? Math.max(1, miterLimit) / 2 : 1;
  const pad = strokeWidth * reach + 2;
  let [left, top, right, bottom] = [0, 0, width, height];
  const include = ([x, y]: PathPoint, grow: number) => {
    left = Math.min(left, x - grow);
    top = Math.min(top, y - grow);
    right = Math.max(right, x + grow);
    bottom = Math.max(bottom, y + grow);
  };
  for (const line of lines) for (const point of line) include(point, pad);
  for (const head of [...start, ...end]) {
    if ('radius' in head) include(head.center, head.radius + pad);
    else for (const point of head.points) include(point, pad);
  }
  const [x, y] = [Math.floor(left), Math.floor(top)];
  return { x, y, width: Math.ceil(right) - x, height: Math.ceil(bottom) - y };
}
