/** Gives the loops of elements directions with which those that lie over each other add up and cut no holes. */
import type { PathPoint } from '../../records/graphics.ts';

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

/** Whether `found` is true for any two boxes that touch, given by their indices. */
function someTouch(boxes: readonly Loop[], found: (one: number, other: number) => boolean): boolean {
  const order = boxes.map((_, index) => index).sort((a, b) => boxes[a]!.left - boxes[b]!.left);
  for (const [place, one] of order.entries()) {
    const { right, top, bottom } = boxes[one]!;
    for (let next = place + 1; next < order.length; next += 1) {
      const other = order[next]!;
      const box = boxes[other]!;
      if (box.left > right) break;
      if (box.top <= bottom && top <= box.bottom && found(one, other)) return true;
    }
  }
  return false;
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
 * Areas that were filled by the even-odd rule: where some lie over each other, their loops are turned for the other rule, by
 * which they add up. Tells whether they were.
 */
export function addUp(areas: readonly (readonly PathPoint[][])[]): boolean {
  const measured = areas.map((loops) => loops.map(measure));
  const boxes = measured.map((loops) => loops.reduce(surround));
  if (!someTouch(boxes, () => true)) return false;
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
  if (work > MOST_WORK) return false;
  for (const [index, loops] of measured.entries()) {
    for (const [at, { points, area }] of loops.entries()) {
      if (area > 0 !== (depths[index]![at]! % 2 === 0)) points.reverse();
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
