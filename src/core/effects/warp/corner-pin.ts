/** Corner pinning: a picture drawn onto any quadrilateral, and the projective maps that do it. */
import { isNumberIn, isRecord } from '../../base/checks.ts';
import { t } from '../../language/i18n.ts';
import type { CornerKey, Corners, Homography, Matrix3 } from '../../records/effects.ts';
import type { Rect } from '../../records/project.ts';

/** Around the quadrilateral, from the top left clockwise. */
export const CORNER_KEYS: readonly CornerKey[] = ['tl', 'tr', 'br', 'bl'];
/** How far a corner may lie from its place, in fractions of the content's width and height. */
export const MAX_CORNER = 1.5;

type Pair = [x: number, y: number];
export type Quad = [Pair, Pair, Pair, Pair];

const PLACES: Readonly<Record<CornerKey, Readonly<Pair>>> = {
  tl: [0, 0],
  tr: [1, 0],
  br: [1, 1],
  bl: [0, 1],
};

function isOffset(value: unknown): value is Pair {
  return (
    Array.isArray(value) &&
    value.length === 2 &&
    isNumberIn(value[0], -MAX_CORNER, MAX_CORNER) &&
    isNumberIn(value[1], -MAX_CORNER, MAX_CORNER)
  );
}

/** A clean record, or nothing when no corner is moved. */
export function normalizeCorners(value: unknown): Corners | undefined {
  if (value == null) return undefined;
  if (!isRecord(value)) throw new Error(t('변형 설정 오류'));
  const corner = (key: CornerKey): Pair => {
    const { [key]: offset = [0, 0] } = value;
    if (!isOffset(offset)) throw new Error(t('변형 설정 오류'));
    return [offset[0], offset[1]];
  };
  const corners: Corners = { tl: corner('tl'), tr: corner('tr'), br: corner('br'), bl: corner('bl') };
  return isNoCorners(corners) ? undefined : corners;
}

export function isNoCorners(corners: Corners | null | undefined): boolean {
  return !corners || CORNER_KEYS.every((key) => corners[key][0] === 0 && corners[key][1] === 0);
}

/** The corners of a picture's rectangle where a record puts them, in the order of `CORNER_KEYS`. */
export function cornerPoints(content: Rect, corners?: Partial<Corners> | null): Quad {
  return CORNER_KEYS.map((key): Pair => {
    const [u, v] = PLACES[key];
    const [dx, dy] = corners?.[key] ?? [0, 0];
    return [content.x + (u + dx) * content.width, content.y + (v + dy) * content.height];
  }) as Quad;
}

/** Whether the four points go around a convex quadrilateral without lying on one another or on one line. */
export function isValidQuad(points: readonly (readonly number[])[]): boolean {
  const xs = points.map((point) => point[0]!);
  const ys = points.map((point) => point[1]!);
  const size = Math.max(Math.max(...xs) - Math.min(...xs), Math.max(...ys) - Math.min(...ys));
  const turns = points.map((_, i) => {
    const [a, b, c] = [i, (i + 1) % 4, (i + 2) % 4] as const;
    return (xs[b]! - xs[a]!) * (ys[c]! - ys[b]!) - (ys[b]! - ys[a]!) * (xs[c]! - xs[b]!);
  });
  const least = 1e-6 * size * size;
  return turns.every((turn) => turn > least) || turns.every((turn) => turn < -least);
}

/** A record with one corner moved by pixels of the content's rectangle, or nothing when that can't be drawn. */
export function moveCorner(
  corners: Corners | null | undefined,
  content: Rect,
  key: CornerKey,
  dx: number,
  dy: number,
): Corners | undefined {
  const at = (name: CornerKey): Pair => {
    const [x, y] = corners?.[name] ?? [0, 0];
    return name === key ? [x + dx / content.width, y + dy / content.height] : [x, y];
  };
  const moved: Corners = { tl: at('tl'), tr: at('tr'), br: at('br'), bl: at('bl') };
  return isOffset(moved[key]) && isValidQuad(cornerPoints(content, moved)) ? moved : undefined;
}

/** The map from the content's rectangle onto its moved corners, and back. */
export function cornerHomography(content: Rect, corners?: Partial<Corners> | null): Homography {
  const h = toQuad(content, cornerPoints(content, corners));
  return { h, inv: inverse(h) ?? nowhere(content) };
}

/** Maps the rectangle onto the quadrilateral; the divisor is 1 at the rectangle's top left corner. */
function toQuad({ x, y, width, height }: Rect, [p0, p1, p2, p3]: Quad): Matrix3 {
  const [x1, y1] = [p1[0] - p2[0], p1[1] - p2[1]];
  const [x2, y2] = [p3[0] - p2[0], p3[1] - p2[1]];
  const [x3, y3] = [p0[0] - p1[0] + p2[0] - p3[0], p0[1] - p1[1] + p2[1] - p3[1]];
  const area = x1 * y2 - x2 * y1;
  const g = area ? (x3 * y2 - x2 * y3) / area : 0;
  const k = area ? (x1 * y3 - x3 * y1) / area : 0;
  // Each row goes by fractions of the rectangle; the last step turns them into its pixels.
  const row = (alongX: number, alongY: number, start: number): [number, number, number] => {
    const a = alongX / width;
    const b = alongY / height;
    return [a, b, start - a * x - b * y];
  };
  return [
    ...row(p1[0] - p0[0] + g * p1[0], p3[0] - p0[0] + k * p3[0], p0[0]),
    ...row(p1[1] - p0[1] + g * p1[1], p3[1] - p0[1] + k * p3[1], p0[1]),
    ...row(g, k, 1),
  ];
}

function inverse([a, b, c, d, e, f, g, h, i]: Matrix3): Matrix3 | null {
  const det = a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g);
  if (!det || !Number.isFinite(det)) return null;
  return [
    (e * i - f * h) / det,
    (c * h - b * i) / det,
    (b * f - c * e) / det,
    (f * g - d * i) / det,
    (a * i - c * g) / det,
    (c * d - a * f) / det,
    (d * h - e * g) / det,
    (b * g - a * h) / det,
    (a * e - b * d) / det,
  ];
}

/** The way back from a picture that is folded to a line: every pixel lies outside of it. */
function nowhere({ x, y }: Rect): Matrix3 {
  return [0, 0, x - 1, 0, 0, y - 1, 0, 0, 1];
}

/** A point through one of a homography's maps. */
export function project(m: Readonly<Matrix3>, x: number, y: number): [x: number, y: number] {
  const w = m[6] * x + m[7] * y + m[8];
  return [(m[0] * x + m[1] * y + m[2]) / w, (m[3] * x + m[4] * y + m[5]) / w];
}

/** What a projection divides by at each corner of a rectangle: 0 at its horizon, the line that goes to infinity. */
function depths(m: Readonly<Matrix3>, area: Rect): number[] {
  return cornerPoints(area).map(([x, y]) => m[6] * x + m[7] * y + m[8]);
}

/** How near a rectangle comes to a projection's horizon; negative when it reaches over that. */
export function leastDepth(m: Readonly<Matrix3>, area: Rect): number {
  return Math.min(...depths(m, area));
}

/**
 * Whether a projection leaves the whole rectangle on one side of its horizon, and at least `least` away from it.
 */
export function isBeforeHorizon(m: Readonly<Matrix3>, area: Rect, least: number): boolean {
  const found = depths(m, area);
  return (
    found.every((depth) => Number.isFinite(depth) && Math.abs(depth) >= least) &&
    found.every((depth) => depth > 0 === found[0]! > 0)
  );
}

/** The matrix in column order, as a GPU takes it. */
export function toGl(m: Readonly<Matrix3>): Matrix3 {
  return [m[0], m[3], m[6], m[1], m[4], m[7], m[2], m[5], m[8]];
}
