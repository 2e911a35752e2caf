/** Clicking the edges and middles of a growing box onto lines. */
import { type Axis, nearestLine } from '#core/clips/placement.ts';
import type { Point } from '#core/records/effects.ts';
import type { SnapHit } from '../../stage/gestures/snap-lines.ts';

type Lines = Readonly<Record<Axis, readonly number[]>>;

/** Less, in canvas pixels, is no distance. */
const NOTHING = 1e-6;

/** The edges and middles of a box, its corners given clockwise from the top left. A turned box has none. */
export function boxLines(corners: readonly Point[]): Lines | null {
  const [a, b, c, d] = corners as readonly [Point, Point, Point, Point];
  const isUpright = Math.abs(a.y - b.y) < NOTHING && Math.abs(a.x - d.x) < NOTHING;
  return isUpright ? { x: [a.x, (a.x + c.x) / 2, c.x], y: [b.y, (b.y + c.y) / 2, c.y] } : null;
}

export interface GrowingBox {
  scale: number;
  /** The point that stays in place as the scale changes. */
  fixed: Point;
  /** At that scale. */
  lines: Lines;
}

/** The scale near the wanted one that brings a line of the box onto the nearest target within reach. */
export function snapScale(
  wanted: number,
  { scale, fixed, lines }: GrowingBox,
  targets: Lines,
  reach: number,
): { scale: number; axis: Axis; hit: SnapHit } | null {
  let best: { scale: number; axis: Axis; hit: SnapHit } | null = null;
  for (const axis of ['x', 'y'] as const) {
    for (const line of lines[axis]) {
      const arm = line - fixed[axis];
      if (Math.abs(arm) < NOTHING) continue;
      const hit = nearestLine([fixed[axis] + (arm * wanted) / scale], targets[axis], reach);
      if (!hit || (best && Math.abs(hit.delta) >= Math.abs(best.hit.d))) continue;
      const snapped = (scale * (hit.line - fixed[axis])) / arm;
      if (snapped > 0) best = { scale: snapped, axis, hit: { d: hit.delta, at: hit.line } };
    }
  }
  return best;
}
