/** Places and sizes, in whatever unit their owner names. */

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export const isSameSize = (a: Size, b: Size) => a.width === b.width && a.height === b.height;

export interface Rect extends Size {
  x: number;
  y: number;
}

/** The least rectangle around both. */
export function union(a: Rect, b: Rect): Rect {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return {
    x,
    y,
    width: Math.max(a.x + a.width, b.x + b.width) - x,
    height: Math.max(a.y + a.height, b.y + b.height) - y,
  };
}

/** A window of a texture in fractions of its size; it may reach past the picture. */
export type UvWindow = [u: number, v: number, width: number, height: number];

/** The same window in fractions of a part of the texture, as a cell of a sprite sheet is one. */
export function windowIn(
  [left, top, width, height]: Readonly<UvWindow>,
  [u, v, across, down]: Readonly<UvWindow>,
): UvWindow {
  return [(u - left) / width, (v - top) / height, across / width, down / height];
}

export type Loop = readonly (readonly [x: number, y: number])[];

/**
 * Cuts a closed loop, or an open line, along one side of a window after the other. What was outside runs along the window's
 * sides.
 */
export function cutToWindow(path: Loop, { x, y, width, height }: Rect, isOpen = false): Loop {
  const sides: [axis: 0 | 1, limit: number, inwards: 1 | -1][] = [
    [0, x, 1],
    [0, x + width, -1],
    [1, y, 1],
    [1, y + height, -1],
  ];
  return sides.reduce((loop, [axis, limit, inwards]) => {
    const depth = (point: Loop[number]) => (point[axis] - limit) * inwards;
    if (loop.every((point) => depth(point) >= 0)) return loop;
    return loop.flatMap((to, at) => {
      const from = isOpen && at === 0 ? to : loop.at(at - 1)!;
      const [before, now] = [depth(from), depth(to)];
      const kept = now > 0 ? [to] : [];
      if (before > 0 === now > 0) return kept;
      const share = before / (before - now);
      const crossing = [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share] as const;
      return [crossing, ...kept];
    });
  }, path);
}
