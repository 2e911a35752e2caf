/** What the effect tab offers for each preset, and the line that describes the preset. */

import { localized, t } from '#core/language/i18n.ts';
import type { PresetId } from '#core/records/effects.ts';

/** A group of settings in the effect tab. */
export type EffectOption =
  | 'pin'
  | 'transition'
  | 'direction'
  | 'random'
  | 'surface'
  | 'trail'
  | 'blur'
  | 'color'
  | 'key'
  | 'shapeStyle'
  | 'zoom'
  | 'rotate'
  | 'move'
  | 'frameZoom'
  | 'sprite'
  | 'light'
  | 'duck'
  | 'sound';

/**
 * Drives what the effect tab shows for a preset: options select the panels and shared rows, while
 * strength and speed serve both as the label of their row and as the sign that it is shown at all.
 */
export interface EffectDetail {
  options?: readonly EffectOption[];
  /** What the preset calls its strength and its speed. Without a name it has none. */
  strength?: string;
  speed?: string;
}

/**
 * A preset without an entry gets the message that it has no options. An entry without options,
 * such as float, avoids that message, but still gets the hint about what happens outside the
 * range, because no panel of its own tells that.
 */
export const effectDetails: { readonly [Preset in PresetId]?: EffectDetail } = localized(() => {
  // Both wobbles share these names; only the second adds the surface choice.
  const squash = { strength: t('출렁임 크기'), speed: t('빠르기') };
  // The const assertion keeps the literal type of the option; a plain string array would not fit
  // EffectOption.
  const sound = { options: ['sound'] } as const;
  const style = { options: ['shapeStyle'] } as const;
  return {
    pin: { options: ['pin'] },
    enter: { options: ['transition'], strength: t('변화 강도') },
    exit: { options: ['transition'], strength: t('변화 강도') },
    wobble: { ...squash, options: ['direction', 'random'] },
    'wobble-v2': { ...squash, options: ['direction', 'random', 'surface'] },
    float: { strength: t('떠오르는 높이'), speed: t('빠르기') },
    shake: { strength: t('흔들림 폭'), speed: t('빠르기') },
    trail: { options: ['trail'] },
    blur: { options: ['blur'] },
    color: { options: ['color'] },
    key: { options: ['key'] },
    shapeStyle: style,
    textStyle: style,
    zoom: { options: ['zoom'] },
    rotate: { options: ['rotate'] },
    move: { options: ['move'] },
    frameZoom: { options: ['frameZoom'] },
    sprite: { options: ['sprite'] },
    light: { options: ['light'] },
    duck: { options: ['duck'] },
    gate: sound,
    eq: sound,
    compressor: sound,
    reverb: sound,
  };
});

/**
 * These lines become the small text on the preset buttons, where a preset without a note gets an
 * empty one. The buttons of light looks take their notes from LIGHT_LOOKS instead.
 */
export const presetNotes: { readonly [Preset in PresetId]?: string } = localized(() => ({
  pin: t('그림을 고정하고 당긴 뒤 탄성 있게 복원'),
  trail: t('지난 모습이 시간차로 남음'),
  blur: t('가우시안·방향·초점·모션 블러'),
  color: t('밝기·대비·채도·색조·색온도'),
  key: t('지정한 색을 투명하게 (그린 스크린)'),
  shapeStyle: t('투명도가 바뀌고, 도형은 색도 바뀜'),
  textStyle: t('글자·테두리의 색과 투명도를 키프레임으로 조절'),
  enter: t('효과 구간 동안 나타나기'),
  exit: t('효과 구간 동안 사라지기'),
  wobble: t('전체가 눌렸다 늘어나는 탄성 변형'),
  'wobble-v2': t('표면이 물결치듯 왜곡'),
  float: t('위아래로 천천히 부유'),
  shake: t('빠른 진동으로 흔들림'),
  zoom: t('시간에 따라 크기 변화'),
  rotate: t('지정한 각도만큼 회전'),
  move: t('직선 또는 곡선 경로로 이동'),
  frameZoom: t('틀은 그대로, 안쪽 화면만 확대·이동'),
  sprite: t('스프라이트 시트의 동작 재생'),
  light: t('한쪽에서 비추는 빛'),
  none: t('효과 없음'),
}));
