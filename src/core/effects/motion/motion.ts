/**
 * Zooms, rotations and moves that follow one another: each range starts from the state that the earlier ones
 * of its preset left behind.
 */

import { axisScales, turn } from '../../clips/placement.ts';
import type {
  Effect,
  EffectSegment,
  MoveState,
  Pivot,
  Point,
  PresetId,
  RotationState,
  ZoomAnchor,
  ZoomState,
} from '../../records/effects.ts';
import type { Placement, Size } from '../../records/project.ts';
import { zoomRange } from '../effect-defaults.ts';
import { animatedValue } from './animation.ts';
import { hasBegun, type MotionFrames, momentOf, motionFrames } from './moment.ts';

import { moveHeading, movePoint } from './move-path.ts';

export { moveEnd as moveVector } from './move-path.ts';

/** The point that stays in place while the picture grows, in box widths and heights from the centre. */
export const zoomAnchors: Readonly<Record<ZoomAnchor, Readonly<Point>>> = {
  'top-left': { x: -0.5, y: -0.5 },
  top: { x: 0, y: -0.5 },
  'top-right': { x: 0.5, y: -0.5 },
  left: { x: -0.5, y: 0 },
  center: { x: 0, y: 0 },
  right: { x: 0.5, y: 0 },
  'bottom-left': { x: -0.5, y: 0.5 },
  bottom: { x: 0, y: 0.5 },
  'bottom-right': { x: 0.5, y: 0.5 },
};

type Effects = readonly EffectSegment[];

interface Link {
  range: EffectSegment;
  frames: MotionFrames;
}

/** The enabled ranges of a preset that have begun by a frame, the motion that began first before the others. */
export function chainAt(
  effects: Effects,
  preset: PresetId,
  frame: number,
  durationInFrames: number,
  fps: number,
): Link[] {
  const links: Link[] = [];
  for (const range of effects) {
    if (range.enabled === false || range.effect.preset !== preset) continue;
    const frames = motionFrames(range, durationInFrames, fps);
    if (hasBegun(frames, frame)) links.push({ range, frames });
  }
  return links.sort((a, b) => a.frames.first - b.frames.first);
}

function scaledAbout(state: ZoomState, scale: number, anchor: Readonly<Point>): ZoomState {
  const grown = state.scale - scale;
  return { scale, x: state.x + grown * anchor.x, y: state.y + grown * anchor.y };
}

/** The zoom at a frame; with `until`, as that range finds it. */
export function zoomStateAt(
  effects: Effects,
  frame: number,
  durationInFrames: number,
  fps: number,
  { until }: { until?: EffectSegment } = {},
): ZoomState {
  let state: ZoomState = { scale: 1, x: 0, y: 0 };
  for (const { range, frames } of chainAt(effects, 'zoom', frame, durationInFrames, fps)) {
    if (range === until) break;
    const e = range.effect;
    const older = e.zoomTo === undefined;
    const { from, to } = zoomRange(e);
    const anchor = zoomAnchors[e.zoomAnchor ?? 'center'] ?? zoomAnchors.center;
    const start = older || e.zoomFrom !== undefined ? scaledAbout(state, from, anchor) : state;
    const { running, time, span, progress } = momentOf(e, frames, frame, fps);
    const eased = start.scale + (to - start.scale) * progress;
    const now = scaledAbout(start, animatedValue(e, 'zoom', time, eased, span), anchor);
    if (running) return now;
    if (!older && e.zoomHold !== false) state = now;
  }
  return state;
}

export function zoomScaleAt(...args: Parameters<typeof zoomStateAt>): number {
  return zoomStateAt(...args).scale;
}

export function zoomTransform({ scale, x, y }: ZoomState): string {
  if (scale === 1 && x === 0 && y === 0) return '';
  return ` translate(${x * 100}%, ${y * 100}%) scale(${scale})`;
}

export function rotationPivot(e: Effect): Pivot {
  if (e.rotatePivotX !== undefined || e.rotatePivotY !== undefined) {
    return { image: [e.rotatePivotX ?? 0, e.rotatePivotY ?? 0] };
  }
  return { square: [e.rotateOriginX ?? 0, e.rotateOriginY ?? 0] };
}

export function rotationStateAt(
  effects: Effects,
  frame: number,
  durationInFrames: number,
  fps: number,
): RotationState {
  let angle = 0;
  const turns: RotationState['turns'] = [];
  for (const { range, frames } of chainAt(effects, 'rotate', frame, durationInFrames, fps)) {
    const e = range.effect;
    const { running, time, span, progress } = momentOf(e, frames, frame, fps);
    if (!running && e.rotateHold === false) continue;
    const from = e.rotateFrom ?? angle;
    const to = e.rotateTo ?? from + 360;
    const now = animatedValue(e, 'rotation', time, from + (to - from) * progress, span);
    turns.push({ pivot: rotationPivot(e), angle: now - angle });
    angle = now;
    if (running) break;
  }
  return { angle, turns };
}

const UNIT: Size = { width: 1, height: 1 };

function inImage(pivot: Pivot, { width, height }: Size): [x: number, y: number] {
  if ('image' in pivot) return pivot.image;
  const long = Math.max(width, height);
  return [(pivot.square[0] * long) / width, (pivot.square[1] * long) / height];
}

/** An effect's pivot in picture fractions from the centre, whichever way it is stored. */
export function pivotInImage(e: Effect, picture: Size = UNIT): [x: number, y: number] {
  return inImage(rotationPivot(e), picture);
}

/** A fraction as percent with four decimals. */
function percent(fraction: number): number {
  return Math.round(fraction * 1e6) / 1e4;
}

/** Earlier turns stand first, so that each later pivot stays attached to the picture as already turned. */
export function rotationTransform({ turns }: RotationState, picture: Size = UNIT): string {
  let text = '';
  for (const { pivot, angle } of turns) {
    if (angle === 0) continue;
    const [x, y] = inImage(pivot, picture).map(percent) as [number, number];
    text +=
      x || y
        ? ` translate(${x}%, ${y}%) rotate(${angle}deg) translate(${-x}%, ${-y}%)`
        : ` rotate(${angle}deg)`;
  }
  return text;
}

export function moveStateAt(
  effects: Effects,
  frame: number,
  durationInFrames: number,
  fps: number,
): MoveState {
  let state: MoveState = { x: 0, y: 0 };
  for (const { range, frames } of chainAt(effects, 'move', frame, durationInFrames, fps)) {
    const e = range.effect;
    const { running, time, span, progress } = momentOf(e, frames, frame, fps);
    if (!running && e.moveHold === false) continue;
    const travelled = animatedValue(e, 'progress', time, progress, span);
    const { x, y } = movePoint(e, travelled);
    state = { x: state.x + x, y: state.y + y };
    if (e.moveOrient) state.angle = moveHeading(e, travelled);
    if (running) break;
  }
  return state;
}

function thousandths(value: number): number {
  return Math.round(value * 1000) / 1000;
}

/** The move in the clip's own frame, since the text acts inside the placement's rotation and stretching. */
export function moveTransform({ x, y }: MoveState, placement: Placement): string {
  if (x === 0 && y === 0) return '';
  const { cos, sin } = turn(placement);
  const [sx, sy] = axisScales(placement);
  return `translate(${thousandths((cos * x + sin * y) / sx)}px, ${thousandths((cos * y - sin * x) / sy)}px) `;
}

export function orientTransform({ angle }: MoveState, placement: Placement): string {
  if (!angle) return '';
  const [sx, sy] = axisScales(placement);
  return ` rotate(${thousandths(sx * sy < 0 ? -angle : angle)}deg)`;
}
