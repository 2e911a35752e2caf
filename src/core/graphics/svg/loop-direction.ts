/** Gives the loops of elements directions with which those that lie over each other add up and cut no holes. */
import type { PathPoint } from '../../records/graphics.ts';
import { type Box, doubleArea, someTouch, uncrossed } from './crossing-loops.ts';

interface Loop extends Box {
  readonly points: PathPoint[];
  /** Twice its area, negative when it runs counterclockwise on the screen. */
  readonly area: number;
}

function measure(points: PathPoint[]): Loop {
  let [left, right, top, bottom] = [Infinity, -Infinity, Infinity, -Infinity];
  for (const [x, y] of points) {
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  return { points, left, right, top, bottom, area: doubleArea(points) };
}

/** Turns loops in place. An area and its holes turn together: they are told by boxes that touch. */
export function turnClockwise(loops: readonly PathPoint[][]): void {
  const measured = loops.map(measure);
  /** Leads from each loop, by way of others, to the one that stands for its group. */
  const leaders = loops.map((_, index) => index);
  const leaderOf = (index: number): number => {
    let leader = index;
    while (leaders[leader] !== leader) leader = leaders[leader] = leaders[leaders[leader]!]!;
    return leader;
  };
  someTouch(measured, (one, other) => {
    leaders[leaderOf(other)] = leaderOf(one);
    return false;
  });
  const areas = new Map<number, number>();
  for (const [index, { area }] of measured.entries()) {
    const leader = leaderOf(index);
    areas.set(leader, (areas.get(leader) ?? 0) + area);
  }
  for (const [index, points] of loops.entries()) if (areas.get(leaderOf(index))! < 0) points.reverse();
}

/** Points that may be looked at to tell which loops lie inside others. */
const MOST_WORK = 1e8;

/**
 * Areas that were filled by the even-odd rule: where some lie over each other, gives loops for the other rule, by which they add
 * up. Null where none do.
 */
export function addedUp(areas: readonly PathPoint[][][]): PathPoint[][] | null {
  const boxes = areas.map((loops) => loops.map(measure).reduce(surround));
  if (!someTouch(boxes, () => true)) return null;
  const measured = areas.map((loops) => uncrossed(loops).map(measure));
  let work = 0;
  const depths = measured.map((loops) => {
    const insides = loops.map(({ points }) => pointInside(points));
    /** How many loops there are around each. */
    const around = loops.map(() => 0);
    someTouch(loops, (one, other) => {
      const isWithin = Math.abs(loops[one]!.area) < Math.abs(loops[other]!.area);
      const [inner, outer] = isWithin ? [one, other] : [other, one];
      work += loops[outer]!.points.length;
      if (isInside(insides[inner]!, loops[outer]!)) around[inner]! += 1;
      return work > MOST_WORK;
    });
    return around;
  });
  if (work > MOST_WORK) return null;
  return measured.flatMap((loops, index) =>
    loops.map(({ points, area }, at) =>
      area > 0 === (depths[index]![at]! % 2 === 0) ? points : points.toReversed(),
    ),
  );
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
