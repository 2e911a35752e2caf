/** Where a light range shines from at its start and its end. Angles count from the right, against the clock. */
import { DEFAULT_LIGHT, LIGHT_MOTION, wholeTurn } from '#core/effects/looks/light.ts';
import type { ClipLight, Effect, Point } from '#core/records/effects.ts';

export type LightSide = 'from' | 'to';

const MAX_TURN = 36_000;

export function lightOf(effect: Effect): ClipLight {
  return { ...DEFAULT_LIGHT, ...effect.light };
}

export function turnOf({ lightTurn = LIGHT_MOTION.lightTurn }: Effect): number {
  return lightTurn;
}

export function turnsClockwise({ lightClockwise }: Effect): boolean {
  return lightClockwise !== false;
}

export function directionOf(effect: Effect, side: LightSide): number {
  const { angle } = lightOf(effect);
  if (side === 'from') return wholeTurn(angle);
  return wholeTurn(turnsClockwise(effect) ? angle - turnOf(effect) : angle + turnOf(effect));
}

/** Whole degrees, or steps of 15. */
export function snapAngle(angle: number, isCoarse: boolean): number {
  const whole = wholeTurn(angle);
  return isCoarse ? (Math.round(whole / 15) * 15) % 360 : Math.round(whole);
}

/** The end is set by the turn, which keeps its whole rounds. */
export function setDirection(effect: Effect, side: LightSide, angle: number): void {
  if (side === 'from') {
    effect.light = { ...lightOf(effect), angle: wholeTurn(angle) };
    return;
  }
  const start = lightOf(effect).angle;
  const rest = wholeTurn(turnsClockwise(effect) ? start - angle : angle - start);
  effect.lightTurn = Math.min(MAX_TURN, 360 * Math.floor(turnOf(effect) / 360) + rest);
}

/** The degrees of a way, y down. */
export function angleOf({ x, y }: Point): number {
  return (Math.atan2(-y, x) * 180) / Math.PI;
}
