/** The crop of a group's stage: which part of it the group's rectangle shows. */
import { clamp, isFiniteNumber, isRecord } from '../base/checks.ts';
import { PLACEMENT_REACH } from '../base/limits.ts';
import type { Layer, Placement, Rect, Size } from '../records/project.ts';

/** The smallest width and height of a frame in stage pixels. */
export const MIN_FRAME = 16;

const TOLERANCE = 1e-6;

/** A texture window: left, top, width and height as fractions of the stage. */
export type Window = [u: number, v: number, width: number, height: number];

export interface FramedPlacement {
  placement: Placement;
  /** Null shows the whole stage. */
  frame: Rect | null;
}

export function fullFrame(stage: Size): Rect {
  return { x: 0, y: 0, width: stage.width, height: stage.height };
}

function clampFrame(frame: Rect | null | undefined, stage: Size): Rect {
  if (!frame) return fullFrame(stage);
  const width = Math.max(MIN_FRAME, Math.min(stage.width, frame.width));
  const height = Math.max(MIN_FRAME, Math.min(stage.height, frame.height));
  return {
    x: Math.max(0, Math.min(stage.width - width, frame.x)),
    y: Math.max(0, Math.min(stage.height - height, frame.y)),
    width,
    height,
  };
}

export function groupFrame(layer: Pick<Layer, 'frame'>, stage: Size): Rect {
  return clampFrame(layer.frame, stage);
}

export function isFullFrame(frame: Rect | null | undefined, stage: Size): boolean {
  return (
    !frame ||
    (frame.x <= TOLERANCE &&
      frame.y <= TOLERANCE &&
      frame.width >= stage.width - TOLERANCE &&
      frame.height >= stage.height - TOLERANCE)
  );
}

/** A clean frame made of any value, or null when it is no frame of the stage. */
export function validFrame(value: unknown, stage: Size): Rect | null {
  if (!isRecord(value)) return null;
  const { x, y, width, height } = value;
  if (!isFiniteNumber(x) || !isFiniteNumber(y) || !isFiniteNumber(width) || !isFiniteNumber(height)) {
    return null;
  }
  const inside =
    width >= MIN_FRAME &&
    height >= MIN_FRAME &&
    x >= 0 &&
    y >= 0 &&
    x + width <= stage.width + TOLERANCE &&
    y + height <= stage.height + TOLERANCE;
  return inside ? { x, y, width, height } : null;
}

/** The window of the stage's picture that a frame shows; `inner` is a further window inside the frame. */
export function frameWindow(frame: Rect, stage: Size, inner: Readonly<Window> = [0, 0, 1, 1]): Window {
  const width = frame.width / stage.width;
  const height = frame.height / stage.height;
  return [
    frame.x / stage.width + inner[0] * width,
    frame.y / stage.height + inner[1] * height,
    inner[2] * width,
    inner[3] * height,
  ];
}

/** How a placement turns and scales its stage, mirrors included. */
function axes(placement: Placement) {
  const radians = ((placement.rotation ?? 0) * Math.PI) / 180;
  const scale = placement.scale ?? 1;
  return {
    cos: Math.cos(radians),
    sin: Math.sin(radians),
    kx: scale * (placement.scaleX ?? 1) * (placement.flipX ? -1 : 1),
    ky: scale * (placement.scaleY ?? 1) * (placement.flipY ? -1 : 1),
  };
}

/** The placement under which the members stay still on the canvas while the frame changes, within reach. */
function keepMembersStill(placement: Placement, from: Rect, to: Rect, stage: Size): Placement {
  const { cos, sin, kx, ky } = axes(placement);
  const mx = (to.x + to.width / 2 - from.x - from.width / 2) * kx;
  const my = (to.y + to.height / 2 - from.y - from.height / 2) * ky;
  const within = (value: number, length: number) => {
    const limit = (length * PLACEMENT_REACH) / 2;
    return clamp(value, -limit, limit);
  };
  return {
    ...placement,
    x: within((placement.x ?? 0) + cos * mx - sin * my, stage.width),
    y: within((placement.y ?? 0) + sin * mx + cos * my, stage.height),
  };
}

function reframed(start: FramedPlacement, from: Rect, to: Rect, stage: Size): FramedPlacement {
  return {
    placement: keepMembersStill(start.placement, from, to, stage),
    frame: isFullFrame(to, stage) ? null : to,
  };
}

/** Drags one edge of the group's rectangle by canvas pixels; the opposite edge stays where it is. */
export function resizeGroupFrame(
  start: FramedPlacement,
  edge: 'n' | 's' | 'e' | 'w',
  dx: number,
  dy: number,
  stage: Size,
): FramedPlacement {
  const from = clampFrame(start.frame, stage);
  const { cos, sin, kx, ky } = axes(start.placement);
  const lx = (cos * dx + sin * dy) / kx;
  const ly = (-sin * dx + cos * dy) / ky;
  const to = { ...from };
  if (edge === 'e') to.width = Math.max(MIN_FRAME, Math.min(stage.width - from.x, from.width + lx));
  if (edge === 's') to.height = Math.max(MIN_FRAME, Math.min(stage.height - from.y, from.height + ly));
  if (edge === 'w') {
    const right = from.x + from.width;
    to.x = Math.max(0, Math.min(right - MIN_FRAME, from.x + lx));
    to.width = right - to.x;
  }
  if (edge === 'n') {
    const bottom = from.y + from.height;
    to.y = Math.max(0, Math.min(bottom - MIN_FRAME, from.y + ly));
    to.height = bottom - to.y;
  }
  for (const key of ['x', 'y', 'width', 'height'] as const) to[key] = Math.round(to[key] * 100) / 100;
  // Both ends of an axis may have been rounded up, past the stage.
  to.width = Math.min(to.width, stage.width - to.x);
  to.height = Math.min(to.height, stage.height - to.y);
  return reframed(start, from, to, stage);
}

/** Gives the frame a new size about its centre, as far as the stage allows. */
export function sizeGroupFrame(
  start: FramedPlacement,
  width: number,
  height: number,
  stage: Size,
): FramedPlacement {
  const from = clampFrame(start.frame, stage);
  const w = Math.max(MIN_FRAME, Math.min(stage.width, width));
  const h = Math.max(MIN_FRAME, Math.min(stage.height, height));
  const to = {
    x: Math.max(0, Math.min(stage.width - w, from.x + (from.width - w) / 2)),
    y: Math.max(0, Math.min(stage.height - h, from.y + (from.height - h) / 2)),
    width: w,
    height: h,
  };
  return reframed(start, from, to, stage);
}

export function restoreGroupFrame(start: FramedPlacement, stage: Size): FramedPlacement {
  return reframed(start, clampFrame(start.frame, stage), fullFrame(stage), stage);
}
