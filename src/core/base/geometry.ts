/** Places and sizes, in whatever unit their owner names. */

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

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
