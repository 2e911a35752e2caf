/** Gives the loops of elements directions with which those that lie over each other add up and cut no holes. */
import type { PathPoint } from '../types.ts';

interface Loop {
  readonly points: PathPoint[];
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
  /** Twice its area, negative when it runs counterclockwise on the screen. */
  readonly area: number;
}

function measure(points: PathPoint[]): Loop {
  let [left, right, top, bottom, area] = [Infinity, -Infinity, Infinity, -Infinity, 0];
  let [lastX, lastY] = points.at(-1)!;
  for (const [x, y] of points) {
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
    area += lastX * y - x * lastY;
    [lastX, lastY] = [x, y];
  }
  return { points, left, right, top, bottom, area };
}

function touch(a: Loop, b: Loop): boolean {
  return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

/** Turns loops in place. An area and its holes turn together: they are told by boxes that touch. */
export function turnClockwise(loops: readonly PathPoint[][]): void {
  let rest = loops.map(measure);
  while (rest.length) {
    const group = [rest.pop()!];
    for (const loop of group) {
      const apart: Loop[] = [];
      for (const other of rest) (touch(loop, other) ? group : apart).push(other);
      rest = apart;
    }
    const area = group.reduce((sum, loop) => sum + loop.area, 0);
    if (area < 0) for (const { points } of group) points.reverse();
  }
}

/** Steps of work that telling loops inside others may take. */
const MOST_WORK = 2e8;

/**
 * Areas that were filled by the even-odd rule: where some lie over each other, their loops are turned for the other rule, by
 * which they add up. Tells whether they were.
 */
export function addUp(areas: readonly (readonly PathPoint[][])[]): boolean {
  const measured = areas.map((loops) => loops.map(measure));
  const boxes = measured.map((loops) => loops.reduce(surround));
  const lieOver = boxes.some((box, index) => boxes.some((other, at) => at > index && touch(box, other)));
  const work = measured.reduce((sum, loops, index) => sum + loops.length * areas[index]!.flat().length, 0);
  if (!lieOver || work > MOST_WORK) return false;
  for (const loops of measured) {
    const insides = loops.map(({ points }) => pointInside(points));
    for (const [index, { points, area }] of loops.entries()) {
      const around = loops.filter((other) => Math.abs(other.area) > Math.abs(area));
      const depth = around.filter((other) => isInside(insides[index]!, other)).length;
      if (area > 0 !== (depth % 2 === 0)) points.reverse();
    }
  }
  return true;
}

function surround(a: Loop, b: Loop): Loop {
  return {
    ...a,
    left: Math.min(a.left, b.left),
    right: Math.max(a.right, b.right),
    top: Math.min(a.top, b.top),
    bottom: Math.max(a.bottom, b.bottom),
  };
}

/** Where a horizontal line crosses a loop, from the left to the right. */
function crossings(points: readonly PathPoint[], y: number): number[] {
  const found: number[] = [];
  let [lastX, lastY] = points.at(-1)!;
  for (const [x, nextY] of points) {
    if (lastY > y !== nextY > y) found.push(lastX + ((y - lastY) / (nextY - lastY)) * (x - lastX));
    [lastX, lastY] = [x, nextY];
  }
  return found.sort((a, b) => a - b);
}

/** A point that lies in a loop and not on its border, where others may touch it. */
function pointInside(points: readonly PathPoint[]): PathPoint {
  const heights = [...new Set(points.map(([, y]) => y))].sort((a, b) => a - b);
  const middle = heights.length >> 1;
  const y = (heights[Math.max(0, middle - 1)]! + heights[middle]!) / 2;
  const [left = points[0]![0], right = left] = crossings(points, y);
  return [(left + right) / 2, y];
}

function isInside([x, y]: PathPoint, { points, left, right, top, bottom }: Loop): boolean {
  if (x < left || x > right || y < top || y > bottom) return false;
  return crossings(points, y).filter((crossing) => crossing < x).length % 2 === 1;
}
