/**
 * Curves as points: each function gives those after the start, the end included. `resolution` is how many pixels
 * a unit becomes; pieces are about 8 pixels long.
 */

import type { PathPoint } from '../../records/graphics.ts';
import { demandSvg } from './svg-values.ts';

const PIECE = 8;
/**
 * Pieces of 8 pixels reach 2048 pixels with this count; a longer curve keeps 256 pieces, and each
 * of them grows longer.
 */
const MOST_PIECES = 256;

/** How many pieces a length in pixels is cut into. */
export function pieceCount(length: number, least: number, most = MOST_PIECES): number {
  // NaN would pass through `Math.min` and `Math.max`, and `Array.from` would take it as a length
  // of 0, so a broken curve would vanish without an error. Infinity is let through and ends at
  // `most`.
  demandSvg(!Number.isNaN(length));
  // `least` is applied last and wins over `most`. 100 pixels give ceil(12.5) = 13 pieces.
  return Math.max(least, Math.min(most, Math.ceil(length / PIECE)));
}

function distance([x1, y1]: PathPoint, [x2, y2]: PathPoint): number {
  return Math.hypot(x2 - x1, y2 - y1);
}

export function cubic(
  p0: PathPoint,
  p1: PathPoint,
  p2: PathPoint,
  p3: PathPoint,
  resolution: number,
): PathPoint[] {
  // The way along the control points is never shorter than the curve, so pieces come out at most
  // as long as planned, until the cap is reached.
  const length = distance(p0, p1) + distance(p1, p2) + distance(p2, p3);
  const count = pieceCount(length * resolution, 3);
  return Array.from({ length: count }, (_, index) => {
    // Starts one step in, as the caller already has `p0`. At the last index `to` is 1 and the
    // weights are 0, 0, 0, 1, which gives `p3` itself.
    const to = (index + 1) / count;
    const from = 1 - to;
    const weights = [from ** 3, 3 * from ** 2 * to, 3 * from * to ** 2, to ** 3] as const;
    const along = (axis: 0 | 1) =>
      weights[0] * p0[axis] + weights[1] * p1[axis] + weights[2] * p2[axis] + weights[3] * p3[axis];
    return [along(0), along(1)];
  });
}

export function quadratic(p0: PathPoint, p1: PathPoint, p2: PathPoint, resolution: number): PathPoint[] {
  // A quadratic curve equals the cubic one whose control points lie two thirds of the way from
  // each end to `p1`.
  const towards = ([x, y]: PathPoint): PathPoint => [x + (2 / 3) * (p1[0] - x), y + (2 / 3) * (p1[1] - y)];
  return cubic(p0, towards(p0), towards(p2), p2, resolution);
}

export interface Arc {
  radii: PathPoint;
  /** Degrees by which the ellipse is turned. */
  turned: number;
  large: boolean;
  /** Runs clockwise on the screen. */
  sweep: boolean;
}

/** The elliptical arc between two points. */
export function arc(from: PathPoint, to: PathPoint, shape: Arc, resolution: number): PathPoint[] {
  if (from[0] === to[0] && from[1] === to[1]) return [];
  let [rx, ry] = [Math.abs(shape.radii[0]), Math.abs(shape.radii[1])];
  // An ellipse without a radius is a straight line to the end, and the divisions below need both
  // radii above 0.
  if (rx === 0 || ry === 0) return [to];
  const angle = (shape.turned * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // Half the chord in the ellipse's own axes.
  const [halfX, halfY] = [(from[0] - to[0]) / 2, (from[1] - to[1]) / 2];
  const x = cos * halfX + sin * halfY;
  const y = cos * halfY - sin * halfX;
  // Above 1 the ellipse can't span both points, so both radii grow by the root until it just does:
  // radii of 1 for points 4 apart give (2 / 1) ** 2 = 4 and become 2.
  const tooSmall = (x / rx) ** 2 + (y / ry) ** 2;
  if (tooSmall > 1) {
    rx *= Math.sqrt(tooSmall);
    ry *= Math.sqrt(tooSmall);
  }
  const off = (rx * y) ** 2 + (ry * x) ** 2;
  // Two ellipses of this size pass through both points, and the flags choose the sign that picks a
  // centre. After radii have grown, rounding can leave the difference just below 0, where the root
  // would be NaN.
  const reach =
    Math.sqrt(Math.max(0, (rx * ry) ** 2 - off) / Math.max(1e-12, off)) *
    (shape.large === shape.sweep ? -1 : 1);
  const centerX = (reach * rx * y) / ry;
  const centerY = (-reach * ry * x) / rx;
  const middleX = cos * centerX - sin * centerY + (from[0] + to[0]) / 2;
  const middleY = sin * centerX + cos * centerY + (from[1] + to[1]) / 2;

  const outwards: PathPoint = [(x - centerX) / rx, (y - centerY) / ry];
  const start = angleBetween([1, 0], outwards);
  // The angle comes back between minus and plus half a turn, so it may run the wrong way round; a
  // full turn is then added or taken off to follow `sweep`.
  let span = angleBetween(outwards, [(-x - centerX) / rx, (-y - centerY) / ry]);
  if (!shape.sweep && span > 0) span -= 2 * Math.PI;
  if (shape.sweep && span < 0) span += 2 * Math.PI;
  // Half a circle of radius 100 at resolution 1 is 314.2 pixels long and gets 40 pieces.
  const count = pieceCount(Math.abs(span) * Math.max(rx, ry) * resolution, 4);
  return Array.from({ length: count }, (_, index) => {
    const at = start + (span * (index + 1)) / count;
    const [alongX, alongY] = [rx * Math.cos(at), ry * Math.sin(at)];
    return [middleX + cos * alongX - sin * alongY, middleY + sin * alongX + cos * alongY];
  });
}

/**
 * Signed, and positive when the second direction lies clockwise of the first on the screen. The
 * cosine is clamped because rounding may push it past 1, where `acos` gives NaN.
 */
function angleBetween([ux, uy]: PathPoint, [vx, vy]: PathPoint): number {
  const lengths = Math.max(1e-12, Math.hypot(ux, uy) * Math.hypot(vx, vy));
  const angle = Math.acos(Math.min(1, Math.max(-1, (ux * vx + uy * vy) / lengths)));
  return ux * vy - uy * vx < 0 ? -angle : angle;
}
