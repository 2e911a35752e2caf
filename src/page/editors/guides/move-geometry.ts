/** Where a move range carries its clip: on the stage that the clip stands on, which drags measure in too. */
import { clamp, roundTo } from '#core/base/checks.ts';
import { moveControls, moveEnd } from '#core/effects/motion/move-path.ts';
import type { Effect, Point } from '#core/records/effects.ts';
import { MAX_DISTANCE, type MovePatch, wholeAngle } from '../../inspector/effect/move-effect.ts';
import { session } from '../../session/session.ts';
import { type GuidedRange, guidedRange } from './guided-range.ts';
import { centreOf, drawnBox, outlineOf } from './lone-clip.ts';
import { heldAt } from './silhouettes.ts';

export interface MoveGeometry extends GuidedRange {
  /** The clip's corners in the range's first frame, before it moves, and in the last one, when it has arrived. */
  from: readonly Point[];
  to: readonly Point[];
  /** The path: its start, then the stored points of a curve, then its end. */
  points: readonly Point[];
}

export function moveGeometry(): MoveGeometry | null {
  const guided = guidedRange('move');
  if (!guided) return null;
  const { clip, range, first, last } = guided;
  const { state } = session;
  const still = { ...range, enabled: true };
  const start = drawnBox(state, clip, first, heldAt(still, 0));
  const end = drawnBox(state, clip, last, heldAt(still, 1));
  if (!start || !end) return null;
  const from = outlineOf(state, clip, start);
  const to = outlineOf(state, clip, end);
  return { ...guided, from, to, points: pathPoints(range.effect, centreOf(from), centreOf(to)) };
}

/** Other motions carry the clip too: each point takes its share of their way. */
export function pathPoints(effect: Effect, start: Point, end: Point): Point[] {
  const delta = moveEnd(effect);
  const drift = { x: end.x - start.x - delta.x, y: end.y - start.y - delta.y };
  const controls = effect.movePath ? moveControls(effect) : [];
  const inner = controls.map(({ x, y }, index) => {
    const share = (index + 1) / (controls.length + 1);
    return { x: start.x + x + drift.x * share, y: start.y + y + drift.y * share };
  });
  return [start, ...inner, end];
}

/** A way in canvas pixels as a move stores it: the angle in degrees against the clock, from the right. */
export function moveAlong({ x, y }: Point): Required<Pick<MovePatch, 'moveAngle' | 'moveDistance'>> {
  return {
    moveAngle: wholeAngle((Math.atan2(-y, x) * 180) / Math.PI) + 0,
    moveDistance: Math.min(MAX_DISTANCE, Math.hypot(x, y)),
  };
}

/** The same in whole pixels and tenths of a degree; with Shift in steps of 15 degrees. */
export function steppedMove(delta: Point, { shiftKey }: { shiftKey: boolean }): ReturnType<typeof moveAlong> {
  const { moveAngle, moveDistance } = moveAlong(delta);
  const stepped = shiftKey ? Math.round(moveAngle / 15) * 15 : roundTo(moveAngle, 10);
  // 359.96 rounds up to a whole turn.
  return { moveAngle: stepped % 360, moveDistance: Math.round(moveDistance) };
}

/** How far from the start a point of a curve may lie. */
const FARTHEST = 20_000;

/** Puts one of the points that bend a move's way at a place, measured from the way's start. */
export function bendMove(effect: Effect, index: number, { x, y }: Point): void {
  const controls = effect.movePath?.controls;
  if (!controls?.[index]) return;
  const point = { x: clamp(x, -FARTHEST, FARTHEST), y: clamp(y, -FARTHEST, FARTHEST) };
  effect.movePath = { type: 'bezier', controls: controls.with(index, point) };
}
