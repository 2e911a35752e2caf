/** The outline of a shape as SVG path data. */

import type { PathPoint, ShapeRecord } from '../../records/graphics.ts';
import { decimals } from '../svg/svg-markup.ts';
import {
  innerEdgeRadii,
  insetPolygon,
  isStrokeEdge,
  roundedCorners,
  type ShapeGeometry,
} from './shape-geometry.ts';
import { isOpenPath } from './shape-stroke.ts';

const EPSILON = 1e-8;

export function outlineD(shape: ShapeRecord, { ellipse, points, outerRadii }: ShapeGeometry): string {
  if (shape.type === 'path') {
    const end = isOpenPath(shape) ? '' : ' Z';
    return (shape.paths ?? []).map((loop) => polylineD(loop) + end).join(' ');
  }
  if (shape.type === 'ellipse') {
    const { cx, cy, rx, ry } = ellipse;
    const [left, right] = [decimals(cx - rx, cy), decimals(cx + rx, cy)];
    const half = `A ${decimals(rx, ry)} 0 1 0`;
    return `M ${left} ${half} ${right} ${half} ${left} Z`;
  }
  const isSharp = outerRadii.every((radius) => radius <= EPSILON);
  return isSharp ? `${polylineD(points)} Z` : contourD(points, outerRadii);
}

/**
 * The inner edge of a border, the other way round than the outline: together they are the border's area. Nothing where a stroke
 * has the same edge.
 */
export function innerEdgeD({ type }: ShapeRecord, geometry: ShapeGeometry): string | undefined {
  const { points, strokeWidth } = geometry;
  if (type === 'path' || type === 'ellipse' || isStrokeEdge(geometry)) return undefined;
  const radii = innerEdgeRadii(geometry, strokeWidth);
  return contourD(insetPolygon(points, strokeWidth).toReversed(), radii.toReversed());
}

function polylineD(points: readonly PathPoint[]): string {
  return points.map((point, index) => `${index ? 'L' : 'M'} ${decimals(...point)}`).join(' ');
}

/** A polygon with rounded corners. */
export function contourD(points: readonly PathPoint[], radii: number | readonly number[]): string {
  const corners = roundedCorners(points, radii).map(({ point, start, end, radius }, index) => {
    const edge = `${index ? 'L' : 'M'} ${decimals(...start)}`;
    if (radius <= EPSILON) return `${edge} L ${decimals(...point)}`;
    const sweep = isClockwise(point, start, end, radius) ? 1 : 0;
    return `${edge} A ${decimals(radius, radius)} 0 0 ${sweep} ${decimals(...end)}`;
  });
  return `${corners.join(' ')} Z`;
}

/** Whether the arc that rounds a corner runs clockwise on the screen, as it does unless the corner points inwards. */
function isClockwise([x, y]: PathPoint, start: PathPoint, end: PathPoint, radius: number): boolean {
  const [ux, uy] = [start[0] - x, start[1] - y];
  const [vx, vy] = [end[0] - x, end[1] - y];
  const cosine = (ux * vx + uy * vy) / (Math.hypot(ux, uy) * Math.hypot(vx, vy));
  const half = Math.acos(Math.min(1, Math.max(-1, cosine))) / 2;
  const reach = radius / Math.tan(half) / Math.cos(half) / Math.hypot(ux + vx, uy + vy);
  const [centerX, centerY] = [(ux + vx) * reach, (uy + vy) * reach];
  return (ux - centerX) * (vy - centerY) - (uy - centerY) * (vx - centerX) > 0;
}
