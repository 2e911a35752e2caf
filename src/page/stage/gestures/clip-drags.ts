/**
 * What a drag on the stage makes of a clip or of the canvas: the state at the press and the pointer's way since then
 * give the new record. Drags are canvas pixels.
 */
import { roundTo } from '#core/base/checks.ts';
import { type FramedPlacement, resizeGroupFrame } from '#core/clips/group-frame.ts';
import {
  type Axis,
  type Box,
  type DragEdge,
  type ResizeHandle,
  resizePlacement,
  snapDragEdge,
  withinReach,
} from '#core/clips/placement.ts';
import { resizeTextBox } from '#core/graphics/text/text-placement.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer, Placement, Size } from '#core/records/project.ts';
import type { SnapHit } from './snap-lines.ts';

/** A clip at the press: as it is stored, and where its zooms and moves show it. */
export interface GrabbedClip {
  clip: Layer;
  seen: Placement;
}

export interface Modifiers {
  shiftKey: boolean;
  altKey: boolean;
}

/** The axis that a move with Shift leaves alone: the one that the pointer went less far along. */
export function lockedAxis({ x, y }: Point, { shiftKey }: Pick<Modifiers, 'shiftKey'>): Axis | undefined {
  if (!shiftKey) return undefined;
  return Math.abs(x) >= Math.abs(y) ? 'y' : 'x';
}

export function movedPlacement(start: Placement, { x, y }: Point, canvas: Size): Placement {
  return { ...start, ...withinReach({ x: start.x + x, y: start.y + y }, canvas) };
}

/**
 * Resizes the clip as stored although the pointer drags it as seen: where a zoom shows it twice as large, it grows by
 * half the way. The stored scale meets its limits, never the seen one. The result is placed as seen.
 */
function throughZoom<Result extends { placement: Placement }>(
  { clip, seen }: GrabbedClip,
  { x, y }: Point,
  resize: (clip: Layer, dx: number, dy: number) => Result,
): Result {
  const zoom = seen.scale / clip.placement.scale;
  const stored = { ...clip, placement: { ...seen, x: 0, y: 0, scale: clip.placement.scale } };
  const resized = resize(stored, x / zoom, y / zoom);
  const { placement } = resized;
  return {
    ...resized,
    placement: {
      ...placement,
      x: seen.x + placement.x * zoom,
      y: seen.y + placement.y * zoom,
      scale: placement.scale * zoom,
    },
  };
}

/** With Shift a corner keeps the clip's present ratio, with Alt the clip's centre stays where it is. */
export function resizedPlacement(
  grabbed: GrabbedClip,
  handle: ResizeHandle,
  drag: Point,
  { shiftKey, altKey }: Modifiers,
  canvas: Size,
): Placement {
  const options = { preserveAspect: shiftKey && handle.length === 2, fromCenter: altKey };
  return throughZoom(grabbed, drag, (clip, dx, dy) => ({
    placement: resizePlacement(clip, clip.placement, handle, dx, dy, canvas, options),
  })).placement;
}

/** The text flows anew in its resized box, and its letters keep their size. With Alt its centre stays where it is. */
export function resizedTextBox(
  grabbed: GrabbedClip,
  handle: ResizeHandle,
  drag: Point,
  { altKey }: Pick<Modifiers, 'altKey'>,
  canvas: Size,
): Pick<Layer, 'placement' | 'text' | 'dimensions'> {
  return throughZoom(grabbed, drag, (clip, dx, dy) => {
    if (!altKey) return resizeTextBox(clip, handle, dx, dy, canvas);
    const resized = resizeTextBox(clip, handle, 2 * dx, 2 * dy, canvas);
    const { x, y } = clip.placement;
    return { ...resized, placement: { ...resized.placement, x, y } };
  });
}

/** Drags one edge of a group's visible area. Its members stay where they are seen. */
export function resizedFrame(
  grabbed: GrabbedClip,
  edge: 'n' | 's' | 'e' | 'w',
  drag: Point,
  canvas: Size,
): FramedPlacement {
  return throughZoom(grabbed, drag, ({ placement, frame = null }, dx, dy) =>
    resizeGroupFrame({ placement, frame }, edge, dx, dy, canvas),
  );
}

const EDGES = { x: ['left', 'right'], y: ['top', 'bottom'] } as const;

/**
 * Lengthens a resize along one axis so that the nearest moving edge lands on a line. `boundsAt` gives the clip's box
 * after a drag.
 */
export function snapResize(
  drag: Point,
  boundsAt: (drag: Point) => Box,
  lines: Record<Axis, readonly number[]>,
  reach: number,
): { drag: Point; axis: Axis; hit: SnapHit } | null {
  const longer = (axis: Axis, by: number) => ({ ...drag, [axis]: drag[axis] + by });
  const here = boundsAt(drag);
  const moving: DragEdge[] = [];
  for (const axis of ['x', 'y'] as const) {
    const there = boundsAt(longer(axis, 1));
    for (const key of EDGES[axis]) if (Math.abs(there[key] - here[key]) > 1e-6) moving.push({ axis, key });
  }
  const snap = snapDragEdge(moving, lines, reach, (axis, key, by) =>
    by ? boundsAt(longer(axis, by))[key] : here[key],
  );
  return (
    snap && {
      drag: longer(snap.axis, snap.delta),
      axis: snap.axis,
      hit: { d: snap.delta, at: snap.target },
    }
  );
}

/** Degrees from one angle to another, the short way round. */
function angleBetween(from: number, to: number): number {
  return ((((to - from + 180) % 360) + 360) % 360) - 180;
}

/**
 * Follows a pointer round a centre, also several times. Angles are degrees, clockwise on the screen. What has been turned
 * before counts as half a circle at most, so that there is always a whole one to go.
 */
export function createTurn(start: number, rotation = 0): (angle: number) => number {
  let previous = start;
  let total = angleBetween(0, rotation);
  return (angle) => {
    total += angleBetween(previous, angle);
    previous = angle;
    return total;
  };
}

/** Whole degrees; steps of 15 with Shift, of a tenth with Alt. */
export function turnedRotation(rotation: number, { shiftKey, altKey }: Modifiers): number {
  const rounded = shiftKey ? Math.round(rotation / 15) * 15 : roundTo(rotation, altKey ? 10 : 1);
  return Math.max(-360, Math.min(360, rounded + 0));
}

/** Whole hundredths, exact with Alt. */
export function scaleFactor(distance: number, start: number, { altKey }: Pick<Modifiers, 'altKey'>): number {
  const factor = distance / start;
  return altKey ? factor : roundTo(factor, 100);
}

export type CanvasEdge = 'e' | 's' | 'se';

const MIN_SIDE = 64;
const MAX_SIDE = 4096;

export function resizedCanvas(start: Size, edge: CanvasEdge, drag: Point, keepRatio: boolean): Size {
  const width = edge.includes('e') ? start.width + drag.x : start.width;
  const height = edge.includes('s') ? start.height + drag.y : start.height;
  if (!keepRatio) return { width: wholeSide(width), height: wholeSide(height) };
  const wanted = edge === 's' ? height / start.height : width / start.width;
  const smallest = MIN_SIDE / Math.min(start.width, start.height);
  const largest = MAX_SIDE / Math.max(start.width, start.height);
  const factor = Math.max(smallest, Math.min(largest, wanted));
  return { width: wholeSide(start.width * factor), height: wholeSide(start.height * factor) };
}

function wholeSide(length: number): number {
  return Math.max(MIN_SIDE, Math.min(MAX_SIDE, Math.round(length)));
}
