/** The sizes, the fixed point and the hold of a zoom range: what its panel shows, and how they are edited. */
import { zoomRange } from '#core/effects/effect-defaults.ts';
import { setAnimationEndpoint } from '#core/effects/motion/animation.ts';
import { localized, t } from '#core/language/i18n.ts';
import type { Effect, EffectSegment, ZoomAnchor } from '#core/records/effects.ts';
import type { ControlStates } from '../../kit/control-states.ts';
import { editingEffect, motionSegment } from '../../session/live-clips.ts';
import { panels } from '../../session/panels.ts';
import { playheadTime } from '../../session/session.ts';
import { holdsPlayhead, keyFramesOf, patchEffect, type Side } from '../timing/range-motion.ts';

export type ZoomPatch = Partial<Pick<Effect, 'zoomFrom' | 'zoomTo' | 'zoomAnchor' | 'zoomHold'>>;

export const anchorNames: Readonly<Record<ZoomAnchor, string>> = localized(() => ({
  'top-left': t('왼쪽 위'),
  top: t('위'),
  'top-right': t('오른쪽 위'),
  left: t('왼쪽'),
  center: t('가운데'),
  right: t('오른쪽'),
  'bottom-left': t('왼쪽 아래'),
  bottom: t('아래'),
  'bottom-right': t('오른쪽 아래'),
}));

/** The sizes at which the range starts and ends. `held` is the size that the ranges before it leave the clip with. */
export function zoomSizes(effect: Effect, held: number): Record<Side, number> {
  const keys = effect.animation?.zoom;
  return {
    from: keys?.[0]?.value ?? effect.zoomFrom ?? held,
    to: keys?.at(-1)?.value ?? zoomRange(effect).to,
  };
}

export function zoomStates({ effect }: EffectSegment, held: number, side: Side): ControlStates {
  const { from, to } = zoomSizes(effect, held);
  const percent = { from: Math.round(100 * from), to: Math.round(100 * to) };
  const anchor = effect.zoomAnchor ?? 'center';
  const holds = effect.zoomTo !== undefined && effect.zoomHold !== false;
  return {
    zoomFrom: { value: percent.from },
    zoomTo: { value: percent.to },
    previewZoomFrom: { pressed: side === 'from' },
    previewZoomTo: { pressed: side === 'to' },
    zoomQuick: { choice: String(percent.to / 100) },
    zoomAnchor: { choice: anchor },
    zoomAnchorText: {
      text:
        anchor === 'center'
          ? t('가운데를 기준으로 사방으로 커지거나 작아집니다.')
          : t('기준점: {0} — 이 지점은 그대로 두고 반대 방향으로 커지거나 작아집니다.', anchorNames[anchor]),
    },
    zoomHold: { checked: holds },
    zoomHint: {
      text: effect.animation?.zoom?.length
        ? t(
            '키프레임 모드: 재생 위치를 옮긴 뒤 화면의 상자를 끌면 그 시점의 크기가 저장됩니다. 점선 상자는 이전 키프레임의 크기입니다.',
          )
        : t('시작 크기 {0}%에서 {1}%로 바뀝니다. ', percent.from, percent.to) +
          (holds
            ? t('끝난 뒤에도 크기와 위치가 유지돼, 뒤의 효과와 퇴장이 그 상태에서 이어집니다.')
            : t('구간이 끝나면 직전 상태로 돌아갑니다.')),
    },
  };
}

/**
 * Changes a zoom, by default the edited one; where that has keys it gets one at the playhead. The keys of another one end with its new
 * size. Tells whether it was changed. The caller commits, refreshes and draws.
 */
export function setZoomSize(patch: ZoomPatch, effect = editingEffect()): boolean {
  const range = motionSegment();
  if (!effect || !range) return false;
  const keyed = keyFramesOf(range, 'zoom');
  if (keyed) {
    const size = patch.zoomTo ?? patch.zoomFrom;
    if (size === undefined || !holdsPlayhead(range) || !panels.motionEditor) return false;
    panels.motionEditor.addKeyAt(range, playheadTime() - range.start, size, true);
    return true;
  }
  if (effect.zoomTo === undefined) {
    // An older zoom, which knew only a strength, becomes one between two sizes.
    patchEffect(effect, { zoomTo: zoomRange(effect).to, zoomDirection: undefined });
  }
  patchEffect(effect, patch);
  if (patch.zoomTo !== undefined) setAnimationEndpoint(effect, 'zoom', 'to', patch.zoomTo);
  return true;
}
