/** Where a move effect travels: its end, its optional Bézier path, and the direction it is heading in. */
import type { Effect, Point } from '../../records/effects.ts';

type Move = Pick<Effect, 'moveAngle' | 'moveDistance' | 'movePath'>;

/** Where a move goes that doesn't say it: to the right, in degrees and canvas pixels. */
export const MOVE_DEFAULTS = { moveAngle: 0, moveDistance: 200 } as const;

const MAX_PIECES = 32;
const LENGTH_STEPS = 2048;
const MAX_TABLES = 64;

/** The end of the travel from the clip's place, in canvas pixels. */
export function moveEnd(e: Move): Point {
  const { moveAngle = MOVE_DEFAULTS.moveAngle, moveDistance: distance = MOVE_DEFAULTS.moveDistance } = e;
  const angle = (moveAngle * Math.PI) / 180;
  // Subtracting keeps a level move from ending at negative zero.
  return { x: Math.cos(angle) * distance, y: 0 - Math.sin(angle) * distance };
}

/** The control points of the path or, for a straight move, those of the arc that editing starts from. */
export function moveControls(e: Move): Point[] {
  if (e.movePath) return e.movePath.controls;
  const end = moveEnd(e);
  const side = { x: -end.y / 3, y: end.x / 3 };
  return [
    { x: end.x / 3 + side.x, y: end.y / 3 + side.y },
    { x: (2 * end.x) / 3 + side.x, y: (2 * end.y) / 3 + side.y },
  ];
}

function pieceCount(controls: readonly Point[]): number {
  return (controls.length + 1) / 3;
}

function piecePoints(controls: readonly Point[], end: Point, piece: number): [Point, Point, Point, Point] {
  const first = piece * 3;
  return [
    piece ? controls[first - 1]! : { x: 0, y: 0 },
    controls[first]!,
    controls[first + 1]!,
    controls[first + 2] ?? end,
  ];
}

/** The point at parameter `t`, of which every piece of the path takes an equal share whatever its length. */
export function bezierPoint(e: Move, t: number): Point {
  const end = moveEnd(e);
  if (!e.movePath) return { x: end.x * t, y: end.y * t };
  return pathPoint(e.movePath.controls, end, t);
}

function pathPoint(controls: readonly Point[], end: Point, t: number): Point {
  const count = pieceCount(controls);
  const piece = Math.min(count - 1, Math.floor(Math.max(0, t) * count));
  const [p0, a, b, p3] = piecePoints(controls, end, piece);
  const s = t * count - piece;
  const u = 1 - s;
  const [k0, ka, kb, k3] = [u ** 3, 3 * u * u * s, 3 * u * s * s, s ** 3];
  return { x: k0 * p0.x + ka * a.x + kb * b.x + k3 * p3.x, y: k0 * p0.y + ka * a.y + kb * b.y + k3 * p3.y };
}

/** Lengths of paths from their start to each of `LENGTH_STEPS` equal steps of the parameter. */
const lengthTables = new Map<string, Float64Array>();

function pathLengths(e: Move): Float64Array {
  const key = JSON.stringify([e.moveAngle, e.moveDistance, e.movePath]);
  const known = lengthTables.get(key);
  if (known) return known;
  const lengths = new Float64Array(LENGTH_STEPS + 1);
  let last = bezierPoint(e, 0);
  for (let step = 1; step <= LENGTH_STEPS; step++) {
    const point = bezierPoint(e, step / LENGTH_STEPS);
    lengths[step] = lengths[step - 1]! + Math.hypot(point.x - last.x, point.y - last.y);
    last = point;
  }
  if (lengthTables.size >= MAX_TABLES) lengthTables.delete(lengthTables.keys().next().value!);
  lengthTables.set(key, lengths);
  return lengths;
}

/** The point at a fraction of the distance travelled, so that steady progress is steady speed. */
export function movePoint(e: Move, progress: number): Point {
  const p = Math.min(1, Math.max(0, progress));
  if (!e.movePath) return bezierPoint(e, p);
  const lengths = pathLengths(e);
  const wanted = p * lengths[LENGTH_STEPS]!;
  if (wanted === 0) return bezierPoint(e, 0);
  let low = 1;
  let high = LENGTH_STEPS;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (lengths[middle]! >= wanted) high = middle;
    else low = middle + 1;
  }
  const before = lengths[low - 1]!;
  const part = (wanted - before) / Math.max(1e-12, lengths[low]! - before);
  return bezierPoint(e, (low - 1 + part) / LENGTH_STEPS);
}

/** The direction of travel in degrees: 0 to the right, growing clockwise on the screen. */
export function moveHeading(e: Move, progress: number): number {
  const p = Math.min(1, Math.max(0, progress));
  const d = 0.001;
  const a = movePoint(e, Math.max(0, Math.min(p - d, 1 - 2 * d)));
  const b = movePoint(e, Math.min(1, Math.max(p + d, 2 * d)));
  if (Math.hypot(b.x - a.x, b.y - a.y) < 1e-9) return 0;
  return (Math.atan2(b.y - a.y, b.x - a.x) * 180) / Math.PI;
}

function midpoint(a: Point, b: Point): Point {
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
}

/** Splits the longest piece of the path in its middle without changing the curve; false when it is full. */
export function addMoveAnchor(e: Effect): boolean {
  const controls = moveControls(e).map(({ x, y }) => ({ x, y }));
  const end = moveEnd(e);
  const count = pieceCount(controls);
  if (count >= MAX_PIECES) return false;
  const piece = longestPiece(controls, end, count);
  const [p0, a, b, p3] = piecePoints(controls, end, piece);
  const l1 = midpoint(p0, a);
  const ab = midpoint(a, b);
  const r2 = midpoint(b, p3);
  const l2 = midpoint(l1, ab);
  const r1 = midpoint(ab, r2);
  controls.splice(piece * 3, 2, l1, l2, midpoint(l2, r1), r1, r2);
  e.movePath = { type: 'bezier', controls };
  return true;
}

function longestPiece(controls: readonly Point[], end: Point, count: number): number {
  let longest = 0;
  let most = -1;
  for (let piece = 0; piece < count; piece++) {
    let length = 0;
    let last = pathPoint(controls, end, piece / count);
    for (let step = 1; step <= 16; step++) {
      const point = pathPoint(controls, end, (piece + step / 16) / count);
      length += Math.hypot(point.x - last.x, point.y - last.y);
      last = point;
    }
    if (length > most) {
      longest = piece;
      most = length;
    }
  }
  return longest;
}

/** Removes the last anchor with the control points on both its sides; false when the path has none. */
export function removeMoveAnchor(e: Effect): boolean {
  const controls = e.movePath?.controls;
  if (!controls || controls.length < 5) return false;
  controls.splice(controls.length - 4, 3);
  return true;
}
