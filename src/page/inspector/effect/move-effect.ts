/** The direction and the distance of a move range: what its panel shows, and how they are edited. */
import { roundTo } from '#core/base/checks.ts';
import { MOVE_DEFAULTS } from '#core/effects/motion/move-path.ts';
import { movementSummary } from '#core/language/editor-copy.ts';
import { localized, t } from '#core/language/i18n.ts';
import type { Effect, EffectSegment } from '#core/records/effects.ts';
import type { ControlStates } from '../../kit/control-states.ts';
import { editingEffect } from '../../session/live-clips.ts';
import { patchEffect, type Side } from '../timing/range-motion.ts';

export type MovePatch = Partial<Pick<Effect, 'moveAngle' | 'moveDistance' | 'moveHold'>>;

export const MAX_DISTANCE = 10_000;

/** For each eighth of a turn, against the clock from the right. */
const directions: readonly string[] = localized(() => [
  t('오른쪽'),
  t('오른쪽 위'),
  t('위'),
  t('왼쪽 위'),
  t('왼쪽'),
  t('왼쪽 아래'),
  t('아래'),
  t('오른쪽 아래'),
]);

/** An angle in degrees from 0 to below 360. */
export function wholeAngle(angle: number): number {
  return ((angle % 360) + 360) % 360;
}

export function directionName(angle: number): string {
  return directions[Math.round(wholeAngle(angle) / 45) % 8]!;
}

export function moveStates({ effect }: EffectSegment, span: number, side: Side): ControlStates {
  const { moveAngle: angle = MOVE_DEFAULTS.moveAngle, moveDistance = MOVE_DEFAULTS.moveDistance } = effect;
  const distance = Math.round(moveDistance);
  const shownAngle = roundTo(angle, 10);
  const holds = effect.moveHold !== false;
  return {
    previewMoveFrom: { pressed: side === 'from' },
    previewMoveTo: { pressed: side === 'to' },
    moveDirections: { choice: String(shownAngle) },
    moveAngle: { value: shownAngle },
    moveDistance: { value: distance },
    moveQuick: { choice: String(distance) },
    moveHold: { checked: holds },
    moveHint: {
      text: movementSummary({
        direction: directionName(angle),
        angle: Math.round(angle),
        distance,
        duration: span.toFixed(2),
        hold: holds,
      }),
    },
  };
}

/** Changes a move, by default the edited one. Tells whether it is one. */
export function setMove(patch: MovePatch, effect = editingEffect()): boolean {
  if (effect?.preset !== 'move') return false;
  patchEffect(effect, patch);
  return true;
}
