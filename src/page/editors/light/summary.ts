/** What a light range does, in one line. */
import { LIGHT_MOTION } from '#core/effects/looks/light.ts';
import { t } from '#core/language/i18n.ts';
import type { Effect } from '#core/records/effects.ts';
import { directionOf, turnOf, turnsClockwise } from './direction.ts';
import { followedLamp } from './edited-light.ts';

/**
 * The order is fixed: direction, level, colour, fade. A helper with nothing to tell returns an
 * empty list, which leaves no stray separator, and since the direction always gives one part the
 * line is never empty.
 */
export function lightSummary(effect: Effect): string {
  return [...directionParts(effect), ...levelParts(effect), ...colorParts(effect), ...fadeParts(effect)].join(
    ' · ',
  );
}

function directionParts(effect: Effect): string[] {
  const { lightSource, lightAngleMode: mode, lightSpin = LIGHT_MOTION.lightSpin } = effect;
  // A followed lamp takes the place of the angle and of its turning. When the lamp can't be found,
  // the text for a vanished light stands in for its name.
  if (lightSource !== undefined) {
    return [t('광원 따라가기: {0}', followedLamp(effect)?.name ?? t('없어진 광원'))];
  }
  const direction = t('빛 방향 {0}°', Math.round(directionOf(effect, 'from')));
  const isClockwise = turnsClockwise(effect);
  if (mode === 'ramp') {
    const turn = Math.round(turnOf(effect));
    return [direction, isClockwise ? t('시계 방향 {0}°', turn) : t('반시계 방향 {0}°', turn)];
  }
  if (mode === 'spin') {
    const spin = Math.round(lightSpin);
    return [direction, isClockwise ? t('시계 방향 1초에 {0}°', spin) : t('반시계 방향 1초에 {0}°', spin)];
  }
  return [direction];
}

function levelParts({ lightLevelMode, lightLevelTo = LIGHT_MOTION.lightLevelTo }: Effect): string[] {
  // The level is stored as a fraction of full brightness, so 0.35 is told as 35%.
  if (lightLevelMode === 'ramp') return [t('밝기 100% → {0}%', Math.round(lightLevelTo * 100))];
  if (lightLevelMode === 'flicker') return [t('깜빡임')];
  return lightLevelMode === 'pulse' ? [t('맥박')] : [];
}

function colorParts({ lightColorMode }: Effect): string[] {
  if (lightColorMode === 'ramp') return [t('색이 바뀜')];
  if (lightColorMode === 'rainbow') return [t('레인보우')];
  return lightColorMode === 'alternate' ? [t('두 색 번갈아')] : [];
}

function fadeParts({ lightFade = 0 }: Effect): string[] {
  // Only the lack of a fade is worth telling, and a missing value counts as 0.
  return lightFade > 0 ? [] : [t('페이드 없음')];
}
