/** Circles on the stage that a clip stands on; a turned or squeezed group makes ellipses of them. */
import type { Point } from '#core/records/effects.ts';
import type { OverlayLine } from '../../stage/canvas-overlay.ts';
import type { Space } from '../../stage/clip-space.ts';
import { curveThrough } from '../guides/guide-marks.ts';
import type { Circle } from './focus-area.ts';

/** Enough for an outline that is true to a thousandth of a pixel. */
const ARCS = 8;
const ANGLE = (2 * Math.PI) / ARCS;
/** How far the controls of an arc lie from its ends, in radii. */
const REACH = (4 / 3) * Math.tan(ANGLE / 4);

export function drawCircle(line: OverlayLine, circle: Circle, stage: Space): void {
  const points = [pointOn(circle, 0)];
  for (let arc = 0; arc < ARCS; arc++) {
    const [from, to] = [arc * ANGLE, (arc + 1) * ANGLE];
    points.push(pointOn(circle, from, REACH), pointOn(circle, to, -REACH), pointOn(circle, to));
  }
  line.drawPath(`${curveThrough(points.map(stage.toCanvas))}Z`);
}

/** A point of the outline, or one so many radii ahead of it on its tangent. */
function pointOn({ x, y, radius }: Circle, angle: number, ahead = 0): Point {
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
  return { x: x + radius * (cos - ahead * sin), y: y + radius * (sin + ahead * cos) };
}
