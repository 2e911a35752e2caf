/**
 * The outline of a shape: its corners, the inner edge of its stroke, rounding, and the contour at the size it is
 * shown. Pixels with y downwards; every list of corners runs clockwise on the screen.
 */

import { t } from '../../language/i18n.ts';
import type { PathPoint, ShapeRecord } from '../../records/graphics.ts';
import type { Size } from '../../records/project.ts';
import { normalizeShape, regularAspect, vertexCount } from './shapes.ts';

/** What a contour is written to. A browser's `Path2D` and its canvas contexts are such paths. */
export interface PathSink {
  moveTo(x: number, y: number): void;
  lineTo(x: number, y: number): void;
  arcTo(x1: number, y1: number, x2: number, y2: number, radius: number): void;
  ellipse(x: number, y: number, rx: number, ry: number, rotation: number, start: number, end: number): void;
  closePath(): void;
}

export interface GeometryBox extends Size {
  x: number;
  y: number;
}

/** A shape at the size it is shown. */
export interface ShapeGeometry extends Size {
  points: PathPoint[];
  ellipse: { cx: number; cy: number; rx: number; ry: number };
  strokeWidth: number;
  /** One for each corner. */
  outerRadii: number[];
  innerRadii: number[];
}

export interface RoundedCorner {
  point: PathPoint;
  /** Where the arc leaves the edge from the previous corner. */
  start: PathPoint;
  /** Where the arc meets the edge to the next corner. */
  end: PathPoint;
  radius: number;
}

const EPSILON = 1e-8;
/** Roundings that differ by fewer pixels look the same. */
const VISIBLE_ROUNDING = 0.5;

/**
 * The part of the shape's box that holds its corners. A regular shape is stored in whole pixels, which may miss
 * its proportions by a fraction; this box doesn't.
 */
export function shapeGeometryBox(
  shape: Pick<ShapeRecord, 'type' | 'regular' | 'width' | 'height'>,
): GeometryBox {
  if (!shape.regular) return { width: shape.width, height: shape.height, x: 0, y: 0 };
  const aspect = regularAspect(shape);
  const width = Math.min(shape.width, shape.height * aspect);
  const height = width / aspect;
  return { width, height, x: (shape.width - width) / 2, y: (shape.height - height) / 2 };
}

/** Points from coordinates in a row: x, y, x, y, … */
function points(...coordinates: number[]): PathPoint[] {
  return Array.from({ length: coordinates.length / 2 }, (_, index) => [
    coordinates[2 * index]!,
    coordinates[2 * index + 1]!,
  ]);
}

/** The corners inside a box of one by one; `a` is how far heads and notches reach in. */
function unitVertices(shape: ShapeRecord): PathPoint[] {
  const a = shape.adjustment;
  const b = 1 - a;
  switch (shape.type) {
    case 'ellipse':
    case 'path':
      return [];
    case 'rectangle':
      return points(0, 0, 1, 0, 1, 1, 0, 1);
    case 'triangle':
      return points(0.5, 0, 1, 1, 0, 1);
    case 'rightTriangle':
      return points(0, 0, 1, 1, 0, 1);
    case 'diamond':
      return points(0.5, 0, 1, 0.5, 0.5, 1, 0, 0.5);
    case 'trapezoid':
      return trapezoid(shape);
    case 'parallelogram': {
      const d = shape.skew;
      return d >= 0 ? points(d, 0, 1, 0, 1 - d, 1, 0, 1) : points(0, 0, 1 + d, 0, 1, 1, -d, 1);
    }
    case 'chevron':
      return points(0, 0, b, 0, 1, 0.5, b, 1, 0, 1, a, 0.5);
    case 'rightArrow':
      return rightArrow(a);
    case 'leftArrow':
      return rightArrow(a)
        .map(([x, y]): PathPoint => [1 - x, y])
        .reverse();
    case 'upArrow':
      return rightArrow(a).map(([x, y]) => [y, 1 - x]);
    case 'downArrow':
      return rightArrow(a).map(([x, y]) => [1 - y, x]);
    case 'doubleArrow':
      return points(0, 0.5, a, 0, a, a, b, a, b, 0, 1, 0.5, b, 1, b, b, a, b, a, 1);
    case 'cross':
      return points(a, 0, b, 0, b, a, 1, a, 1, b, b, b, b, 1, a, 1, a, b, 0, b, 0, a, a, a);
    case 'speechBubble':
      return points(0, 0, 1, 0, 1, b, 0.55, b, 0.25, 1, 0.3, b, 0, b);
    case 'polygon':
      return radial(shape.sides, 1);
    case 'star':
      return radial(2 * shape.sides, shape.starRatio);
  }
}

function rightArrow(a: number): PathPoint[] {
  return points(0, a, 1 - a, a, 1 - a, 0, 1, 0.5, 1 - a, 1, 1 - a, 1 - a, 0, 1 - a);
}

function trapezoid({ topWidth, bottomWidth, topOffset, bottomOffset }: ShapeRecord): PathPoint[] {
  const top = 0.5 + (topOffset * (1 - topWidth)) / 2;
  const bottom = 0.5 + (bottomOffset * (1 - bottomWidth)) / 2;
  return [
    [top - topWidth / 2, 0],
    [top + topWidth / 2, 0],
    [bottom + bottomWidth / 2, 1],
    [bottom - bottomWidth / 2, 1],
  ];
}

/** Corners around the centre, the first on top; every second one at a fraction of the radius. */
function radial(count: number, ratio: number): PathPoint[] {
  return Array.from({ length: count }, (_, index) => {
    const angle = -Math.PI / 2 + (index * 2 * Math.PI) / count;
    const radius = (index % 2 ? ratio : 1) / 2;
    return [0.5 + radius * Math.cos(angle), 0.5 + radius * Math.sin(angle)];
  });
}

/** The corners in the shape's own pixels. */
export function shapeVertices(shape: ShapeRecord): PathPoint[] {
  const box = shapeGeometryBox(shape);
  return unitVertices(shape).map(([u, v]) => [box.x + u * box.width, box.y + v * box.height]);
}

/** The rounding of every corner, of the outer contour or of the stroke's inner edge. */
export function shapeRadii(shape: ShapeRecord, inner = false): number[] {
  const key = inner ? 'innerRadius' : 'outerRadius';
  return Array.from({ length: vertexCount(shape) }, (_, index) => {
    const corner = shape.corners?.[index];
    if (corner?.enabled === false) return 0;
    return corner?.[key] ?? shape[key];
  });
}

/** A shape laid out at a size: strokes and roundings are pixels of that size and never stretched. */
export function shapeRenderGeometry(value: ShapeRecord, width?: number, height?: number): ShapeGeometry {
  const shape = normalizeShape(value);
  const size = { width: width ?? shape.width, height: height ?? shape.height };
  if (!(isSize(size.width) && isSize(size.height))) throw new Error(t('도형 설정 오류'));
  const scaleX = size.width / shape.width;
  const scaleY = size.height / shape.height;
  const scale = strokeScale(shape, size);
  const box = shapeGeometryBox(shape);
  return {
    ...size,
    points: shapeVertices(shape).map(([x, y]) => [x * scaleX, y * scaleY]),
    ellipse: {
      cx: size.width / 2,
      cy: size.height / 2,
      rx: (box.width * scaleX) / 2,
      ry: (box.height * scaleY) / 2,
    },
    strokeWidth: shape.strokeWidth * scale,
    outerRadii: shapeRadii(shape).map((radius) => radius * scale),
    innerRadii: shapeRadii(shape, true).map((radius) => radius * scale),
  };
}

function isSize(value: number): boolean {
  return Number.isFinite(value) && value > 0;
}

/** How much strokes, radii, dashes and outlines grow at a layout size. */
export function strokeScale(
  shape: Pick<ShapeRecord, 'width' | 'height' | 'scaleStroke'>,
  layout: Size,
): number {
  return shape.scaleStroke ? Math.min(layout.width / shape.width, layout.height / shape.height) : 1;
}

function signedArea(polygon: readonly PathPoint[]): number {
  let area = 0;
  for (const [index, [x, y]] of polygon.entries()) {
    const [nextX, nextY] = polygon[(index + 1) % polygon.length]!;
    area += x * nextY - nextX * y;
  }
  return area / 2;
}

function isInside([x, y]: PathPoint, polygon: readonly PathPoint[]): boolean {
  let inside = false;
  for (const [index, [x1, y1]] of polygon.entries()) {
    const [x2, y2] = polygon[(index + 1) % polygon.length]!;
    if (y1 > y !== y2 > y && x < x1 + ((y - y1) / (y2 - y1)) * (x2 - x1)) inside = !inside;
  }
  return inside;
}

/** Twice the area of a triangle; its sign tells on which side of the line from a to b the point c lies. */
function side([ax, ay]: PathPoint, [bx, by]: PathPoint, [cx, cy]: PathPoint): number {
  return (bx - ax) * (cy - ay) - (by - ay) * (cx - ax);
}

function crossesItself(polygon: readonly PathPoint[]): boolean {
  const edge = (index: number) => [polygon[index]!, polygon[(index + 1) % polygon.length]!] as const;
  for (let i = 0; i < polygon.length; i += 1) {
    const [a, b] = edge(i);
    for (let j = i + 2; j < polygon.length; j += 1) {
      if (i === 0 && j === polygon.length - 1) continue;
      const [c, d] = edge(j);
      if (side(a, b, c) * side(a, b, d) < -EPSILON && side(c, d, a) * side(c, d, b) < -EPSILON) return true;
    }
  }
  return false;
}

/**
 * The polygon with every edge moved inwards: the inner edge of a stroke. Empty when the amount is too wide for
 * any one part, so that a thick outline turns solid rather than inside out.
 */
export function insetPolygon(polygon: readonly PathPoint[], amount: number): PathPoint[] {
  if (amount === 0) return polygon.map(([x, y]) => [x, y]);
  const lines = polygon.map(([x, y], index) => {
    const [nextX, nextY] = polygon[(index + 1) % polygon.length]!;
    const length = Math.hypot(nextX - x, nextY - y);
    const nx = (y - nextY) / length;
    const ny = (nextX - x) / length;
    return { nx, ny, distance: nx * x + ny * y + amount };
  });
  const inset = lines.map((line, index): PathPoint => {
    const before = lines.at(index - 1)!;
    const determinant = before.nx * line.ny - before.ny * line.nx;
    return [
      (before.distance * line.ny - before.ny * line.distance) / determinant,
      (before.nx * line.distance - before.distance * line.nx) / determinant,
    ];
  });
  const sound =
    inset.every(([x, y]) => Number.isFinite(x) && Number.isFinite(y)) &&
    signedArea(inset) > EPSILON &&
    inset.every((point) => isInside(point, polygon)) &&
    inset.every((_, index) => keepsDirection(polygon, inset, index)) &&
    !crossesItself(inset);
  return sound ? inset : [];
}

function keepsDirection(polygon: readonly PathPoint[], inset: readonly PathPoint[], index: number): boolean {
  const next = (index + 1) % polygon.length;
  const [x, y] = polygon[index]!;
  const [nextX, nextY] = polygon[next]!;
  const [insetX, insetY] = inset[index]!;
  const [insetNextX, insetNextY] = inset[next]!;
  return (nextX - x) * (insetNextX - insetX) + (nextY - y) * (insetNextY - insetY) > EPSILON;
}

function unitVector([fromX, fromY]: PathPoint, [toX, toY]: PathPoint): PathPoint {
  const length = Math.hypot(toX - fromX, toY - fromY);
  return [(toX - fromX) / length, (toY - fromY) / length];
}

/** Rounds corners. Where an edge is too short for its two arcs, all radii shrink by one factor. */
export function roundedCorners(
  polygon: readonly PathPoint[],
  radius: number | readonly number[],
): RoundedCorner[] {
  const corners = polygon.map((point, index) => {
    const back = unitVector(point, polygon.at(index - 1)!);
    const forward = unitVector(point, polygon[(index + 1) % polygon.length]!);
    const cosine = back[0] * forward[0] + back[1] * forward[1];
    const tangent = Math.tan(Math.acos(Math.min(1, Math.max(-1, cosine))) / 2);
    const wanted = typeof radius === 'number' ? radius : (radius[index] ?? 0);
    return { point, back, forward, tangent, reach: wanted / tangent };
  });
  let factor = 1;
  for (const [index, corner] of corners.entries()) {
    const next = corners[(index + 1) % corners.length]!;
    const needed = corner.reach + next.reach;
    if (needed === 0) continue;
    const length = Math.hypot(next.point[0] - corner.point[0], next.point[1] - corner.point[1]);
    factor = Math.min(factor, length / needed);
  }
  return corners.map(({ point, back, forward, tangent, reach }) => {
    // A spike without any width would need an endless edge: nothing is rounded beside it.
    const distance = factor === 0 ? 0 : reach * factor;
    return {
      point,
      start: [point[0] + back[0] * distance, point[1] + back[1] * distance],
      end: [point[0] + forward[0] * distance, point[1] + forward[1] * distance],
      radius: distance * tangent,
    };
  });
}

/**
 * The rounding of a border's inner edge. Its sharper corners would cut through a thin border around rounded ones: where less
 * than half of the border's width would be left at any, all that are rounded alike keep the whole width.
 */
export function innerEdgeRadii(
  { points, outerRadii, innerRadii }: Pick<ShapeGeometry, 'points' | 'outerRadii' | 'innerRadii'>,
  border: number,
): number[] {
  const corners = roundedCorners(points, outerRadii);
  const roundingOf = (index: number) => `${outerRadii[index]} ${innerRadii[index]}`;
  const isOutwards = ({ point, start, end }: RoundedCorner) => side(point, start, end) < 0;
  const thin = new Set(
    corners.flatMap((corner, index) => {
      const { point, start, radius } = corner;
      const sine = radius / Math.hypot(radius, start[0] - point[0], start[1] - point[1]);
      const isThin = border * (1 - sine / 2) < (radius - innerRadii[index]!) * (1 - sine);
      return isThin && isOutwards(corner) ? roundingOf(index) : [];
    }),
  );
  return corners.map((corner, index) => {
    if (!thin.has(roundingOf(index))) return innerRadii[index]!;
    return Math.max(0, corner.radius + (isOutwards(corner) ? -border : border));
  });
}

/** Whether a border that is equally wide all around has its inner edge where the shape wants it. */
export function isStrokeEdge(geometry: ShapeGeometry): boolean {
  const { points, outerRadii, strokeWidth } = geometry;
  const radii = innerEdgeRadii(geometry, strokeWidth);
  return roundedCorners(points, outerRadii).every(({ point, radius }, index) => {
    const isInwards = side(points.at(index - 1)!, point, points[(index + 1) % points.length]!) < 0;
    const rounding = isInwards ? radius + strokeWidth : Math.max(0, radius - strokeWidth);
    // A sharp corner that points inwards looks nearly the same with the round join of a stroke.
    return (isInwards && radius === 0) || Math.abs(radii[index]! - rounding) < VISIBLE_ROUNDING;
  });
}

/** Whether an inset leaves anything of a shape. A border that is too wide for a part of it covers the whole. */
export function leavesInside({ type }: ShapeRecord, geometry: ShapeGeometry, inset: number): boolean {
  if (type === 'path') return true;
  const { ellipse, points } = geometry;
  if (type === 'ellipse') return Math.min(ellipse.rx, ellipse.ry) > inset;
  return insetPolygon(points, inset).length > 0;
}

/**
 * Draws the contour of a laid-out shape into a path, moved inwards by `inset`. Returns false, with nothing drawn,
 * where the inset leaves nothing.
 */
export function traceShape(
  path: PathSink,
  shape: ShapeRecord,
  geometry: ShapeGeometry,
  inset = 0,
  radii: readonly number[] = geometry.outerRadii,
): boolean {
  if (shape.type === 'path') {
    tracePaths(path, shape, geometry);
    return true;
  }
  if (shape.type === 'ellipse') {
    const { cx, cy, rx, ry } = geometry.ellipse;
    if (!leavesInside(shape, geometry, inset)) return false;
    path.moveTo(cx + rx - inset, cy);
    path.ellipse(cx, cy, rx - inset, ry - inset, 0, 0, 2 * Math.PI);
    path.closePath();
    return true;
  }
  const corners = roundedCorners(insetPolygon(geometry.points, inset), radii);
  if (!corners.length) return false;
  // No point comes twice: browsers begin a stroke's dashes anew behind a line of no length.
  path.moveTo(...corners[0]!.start);
  for (const [index, { point, start, end, radius }] of corners.entries()) {
    if (index) path.lineTo(...start);
    if (radius > EPSILON) path.arcTo(...point, ...end, radius);
  }
  path.closePath();
  return true;
}

function tracePaths(path: PathSink, shape: ShapeRecord, layout: Size): void {
  for (const loop of scaledPaths(shape, layout)) {
    for (const [index, [x, y]] of loop.entries()) {
      if (index) path.lineTo(x, y);
      else path.moveTo(x, y);
    }
    if (shape.closed !== false) path.closePath();
  }
}

/** The loops of a path at a layout size. */
export function scaledPaths(shape: ShapeRecord, layout: Size): PathPoint[][] {
  const scaleX = layout.width / shape.width;
  const scaleY = layout.height / shape.height;
  return (shape.paths ?? []).map((loop) => loop.map(([x, y]) => [x * scaleX, y * scaleY]));
}

/** The lean of a parallelogram's sides from the vertical, in degrees. */
export function parallelogramAngle(shape: Pick<ShapeRecord, 'skew' | 'width' | 'height'>): number {
  return (Math.atan((shape.skew * shape.width) / shape.height) * 180) / Math.PI;
}

export function skewForAngle(shape: Pick<ShapeRecord, 'width' | 'height'>, degrees: number): number {
  const skew = (Math.tan((degrees * Math.PI) / 180) * shape.height) / shape.width;
  if (!(Math.abs(degrees) < 90 && Math.abs(skew) <= 0.9 + 1e-9)) {
    throw new Error(t('기울기를 줄이거나 도형의 너비를 늘려 주세요.'));
  }
  return Math.min(0.9, Math.max(-0.9, skew));
}
