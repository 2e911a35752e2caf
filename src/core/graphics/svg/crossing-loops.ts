/** Loops that cross themselves or each other, as a star that is drawn in one go does. */
import type { PathPoint } from '../../records/graphics.ts';

export interface Box {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/** Whether `found` is true for any two boxes that touch, given by their indices, or `most` pairs don't tell. */
export function someTouch(
  boxes: readonly Box[],
  found: (one: number, other: number) => boolean,
  most = Infinity,
): boolean {
  let pairs = 0;
  const order = boxes.map((_, index) => index).sort((a, b) => boxes[a]!.left - boxes[b]!.left);
  for (const [place, one] of order.entries()) {
    const { right, top, bottom } = boxes[one]!;
    for (let next = place + 1; next < order.length; next += 1) {
      const other = order[next]!;
      const box = boxes[other]!;
      if (box.left > right) break;
      pairs += 1;
      if (pairs > most) return true;
      if (box.top <= bottom && top <= box.bottom && found(one, other)) return true;
    }
  }
  return false;
}

/** Twice the area of a loop, negative when it runs counterclockwise on the screen. */
export function doubleArea(points: readonly PathPoint[]): number {
  let area = 0;
  let [lastX, lastY] = points.at(-1)!;
  for (const [x, y] of points) {
    area += lastX * y - x * lastY;
    [lastX, lastY] = [x, y];
  }
  return area;
}

const MOST_CROSSINGS = 10_000;
/** Lines that may be held against each other. */
const MOST_PAIRS = 5e7;
/** Of the drawing's size: how far points are moved to find crossings, so that no line meets another one's end. */
const NUDGE = 1e-9;
/** Of its square: less is only left between lines that touch. */
const LEAST_AREA = 1e-8;

/**
 * The same area by the even-odd rule, as loops that only touch: where two lines cross, each goes on as the other one. Without
 * any crossing these are the loops themselves.
 */
export function uncrossed(loops: PathPoint[][]): PathPoint[][] {
  const points: PathPoint[] = [];
  const next: number[] = [];
  for (const loop of loops) {
    const first = points.length;
    // Most loops end with the point at which they begin.
    let [lastX, lastY] = loop.at(-1)!;
    for (const point of loop) {
      if (point[0] !== lastX || point[1] !== lastY) points.push(point);
      [lastX, lastY] = point;
    }
    for (let at = first; at < points.length; at++) next.push(at + 1 < points.length ? at + 1 : first);
  }
  const size = Math.max(...[0, 1].map((axis) => spread(points, axis as 0 | 1)));
  const nudged = points.map(
    ([x, y], index): PathPoint => [
      x + ((index * 0.7549) % 1) * size * NUDGE,
      y + ((index * 0.5698) % 1) * size * NUDGE,
    ],
  );
  /** For each line the new points on it, with how far along they lie. */
  const cuts = new Map<number, { along: number; point: number }[]>();
  const cut = (line: number, along: number, point: number) =>
    cuts.set(line, [...(cuts.get(line) ?? []), { along, point }]);
  const count = points.length;
  const lines = next.map((to, from) => boxAround(nudged[from]!, nudged[to]!));
  const isTangled = someTouch(
    lines,
    (one, other) => {
      if (next[one] === other || next[other] === one) return false;
      const ends = [one, next[one]!, other, next[other]!].map((at) => nudged[at]!);
      const met = meeting(ends as [PathPoint, PathPoint, PathPoint, PathPoint]);
      if (!met) return false;
      cut(one, met.along[0], points.push(met.point) - 1);
      cut(other, met.along[1], points.push(met.point) - 1);
      return points.length - count > 2 * MOST_CROSSINGS;
    },
    MOST_PAIRS,
  );
  if (isTangled || points.length === count) return loops;
  for (const [line, found] of cuts) {
    const end = next[line]!;
    let last = line;
    for (const { point } of found.sort((a, b) => a.along - b.along)) {
      next[last] = point;
      last = point;
    }
    next[last] = end;
  }
  for (let at = count; at < points.length; at += 2) {
    [next[at], next[at + 1]] = [next[at + 1]!, next[at]!];
  }
  return follow(points, next).filter((loop) => Math.abs(doubleArea(loop)) > LEAST_AREA * size ** 2);
}

function spread(points: readonly PathPoint[], axis: 0 | 1): number {
  let [least, most] = [Infinity, -Infinity];
  for (const point of points) {
    least = Math.min(least, point[axis]);
    most = Math.max(most, point[axis]);
  }
  return most - least;
}

const boxAround = ([x, y]: PathPoint, [toX, toY]: PathPoint): Box => ({
  left: Math.min(x, toX),
  right: Math.max(x, toX),
  top: Math.min(y, toY),
  bottom: Math.max(y, toY),
});

/** Where the line between two points crosses that between two others, and how far along each that is, from 0 to 1. */
function meeting([a, b, c, d]: readonly [PathPoint, PathPoint, PathPoint, PathPoint]) {
  const [ab, cd, ac] = [minus(b, a), minus(d, c), minus(c, a)];
  const turn = cross(ab, cd);
  const along = [cross(ac, cd) / turn, cross(ac, ab) / turn] as const;
  if (!along.every((part) => part > 0 && part < 1)) return null;
  const point: PathPoint = [a[0] + along[0] * ab[0], a[1] + along[0] * ab[1]];
  return { along, point };
}

const minus = (a: PathPoint, b: PathPoint): PathPoint => [a[0] - b[0], a[1] - b[1]];
const cross = (a: PathPoint, b: PathPoint) => a[0] * b[1] - a[1] * b[0];

/** The loops in which each point leads to its next one. */
function follow(points: readonly PathPoint[], next: readonly number[]): PathPoint[][] {
  const met = new Set<number>();
  return next.flatMap((_, first) => {
    const loop: PathPoint[] = [];
    for (let at = first; !met.has(at); at = next[at]!) {
      met.add(at);
      loop.push(points[at]!);
    }
    return loop.length ? [loop] : [];
  });
}
