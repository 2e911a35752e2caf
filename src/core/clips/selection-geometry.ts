/**
 * Several selected clips moved, scaled, turned and mirrored as one piece. The operations take the placements
 * as they were when the gesture began and return new ones.
 */
import { clamp, roundTo } from '../base/checks.ts';
import { MAX_SCALE, MIN_SCALE } from '../base/limits.ts';
import type { Layer, Placement, Size } from '../records/project.ts';
import { type Box, normalizePlacement, type PlacedLayer, placementReach, visualBounds } from './placement.ts';

export type Placements = ReadonlyMap<string, Placement>;

/** Canvas pixels from the canvas's top left corner. */
interface CanvasPoint {
  x: number;
  y: number;
}

export function groupMembers(clips: readonly Layer[], groupId: string | null | undefined): Layer[] {
  return groupId ? clips.filter((clip) => clip.groupId === groupId) : [];
}

/** The box around at least one clip. */
export function groupBounds(clips: readonly PlacedLayer[], canvas: Size): Box {
  const boxes = clips.map((clip) => visualBounds(clip, clip.placement, canvas));
  const left = Math.min(...boxes.map((box) => box.left));
  const top = Math.min(...boxes.map((box) => box.top));
  const right = Math.max(...boxes.map((box) => box.right));
  const bottom = Math.max(...boxes.map((box) => box.bottom));
  return {
    left,
    top,
    right,
    bottom,
    width: right - left,
    height: bottom - top,
    cx: (left + right) / 2,
    cy: (top + bottom) / 2,
  };
}

function change(
  placements: Placements,
  canvas: Size,
  next: (placement: Placement) => Placement,
): Map<string, Placement> {
  const reach = placementReach() / 2;
  const within = (value: number, length: number) => clamp(value, -length * reach, length * reach) + 0;
  return new Map(
    Array.from(placements, ([id, placement]) => {
      const changed = next(placement);
      const x = within(changed.x, canvas.width);
      const y = within(changed.y, canvas.height);
      return [id, normalizePlacement({ ...changed, x, y }, canvas)];
    }),
  );
}

export function moveGroup(
  placements: Placements,
  dx: number,
  dy: number,
  canvas: Size,
): Map<string, Placement> {
  return change(placements, canvas, (placement) => ({
    ...placement,
    x: placement.x + dx,
    y: placement.y + dy,
  }));
}

/** Scales all clips about a point, as far as each of them may go. */
export function scaleGroup(
  placements: Placements,
  factor: number,
  anchor: CanvasPoint,
  canvas: Size,
): Map<string, Placement> {
  const scales = Array.from(placements.values(), ({ scale }) => scale);
  const smallest = Math.max(...scales.map((scale) => MIN_SCALE / scale));
  const largest = Math.min(...scales.map((scale) => MAX_SCALE / scale));
  const fitting = Math.max(smallest, Math.min(largest, factor));
  const [ax, ay] = fromCenter(anchor, canvas);
  return change(placements, canvas, (placement) => ({
    ...placement,
    // A limit that is met exactly must not be missed by a rounding error.
    scale: Math.max(MIN_SCALE, Math.min(MAX_SCALE, placement.scale * fitting)),
    x: ax + (placement.x - ax) * fitting,
    y: ay + (placement.y - ay) * fitting,
  }));
}

function fromCenter(point: CanvasPoint, canvas: Size): [x: number, y: number] {
  return [point.x - canvas.width / 2, point.y - canvas.height / 2];
}

/** Turns all clips about a point by degrees, clockwise on the screen. */
export function rotateGroup(
  placements: Placements,
  angle: number,
  center: CanvasPoint,
  canvas: Size,
): Map<string, Placement> {
  const [cx, cy] = fromCenter(center, canvas);
  const radians = (angle * Math.PI) / 180;
  const [cos, sin] = [Math.cos(radians), Math.sin(radians)];
  return change(placements, canvas, (placement) => {
    const x = placement.x - cx;
    const y = placement.y - cy;
    return {
      ...placement,
      x: cx + cos * x - sin * y,
      y: cy + sin * x + cos * y,
      rotation: wrapAngle((placement.rotation ?? 0) + angle),
    };
  });
}

/** An angle from above -180 up to 180 degrees. */
function wrapAngle(angle: number): number {
  const wrapped = ((((angle + 180) % 360) + 360) % 360) - 180;
  return roundTo(wrapped === -180 ? 180 : wrapped, 1e6);
}

/** Mirrors all clips across a point, to the other side for "x" or from top to bottom. */
export function flipGroup(
  placements: Placements,
  axis: 'x' | 'y',
  center: CanvasPoint,
  canvas: Size,
): Map<string, Placement> {
  const [cx, cy] = fromCenter(center, canvas);
  return change(placements, canvas, ({ flipX = false, flipY = false, rotation = 0, ...placement }) => {
    const turned = wrapAngle(-rotation);
    const mirroredX = axis === 'x' ? !flipX : flipX;
    const mirroredY = axis === 'x' ? flipY : !flipY;
    return {
      ...placement,
      ...(axis === 'x' ? { x: 2 * cx - placement.x } : { y: 2 * cy - placement.y }),
      ...(turned && { rotation: turned }),
      ...(mirroredX && { flipX: true }),
      ...(mirroredY && { flipY: true }),
    };
  });
}
