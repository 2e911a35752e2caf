/** Makes the loops of one element run clockwise, so that elements which lie over each other add up and cut no holes. */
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
