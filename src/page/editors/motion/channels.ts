/** Which values of an effect its keys can drive, and how people read them. */

import { BLUR_DEFAULTS } from '#core/effects/looks/blur.ts';
import { KEY_DEFAULTS, KEY_KEYS } from '#core/effects/looks/chroma-key.ts';
import { GRADE_DEFAULTS, GRADE_KEYS } from '#core/effects/looks/color-grade.ts';
import { animationChannels, channelForPreset, colorChannels } from '#core/effects/motion/animation.ts';
import { gradientChannels, type Limits } from '#core/effects/motion/extended-motion.ts';
import { localized, t } from '#core/language/i18n.ts';
import type {
  AnimationChannel,
  BlurMode,
  ColorChannel,
  Effect,
  NumberChannel,
} from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';

const BLUR_CHANNELS: Readonly<Record<BlurMode, readonly AnimationChannel[]>> = {
  gaussian: ['blur'],
  directional: ['blur', 'blurAngle'],
  focus: ['blur', 'focusX', 'focusY', 'focusRadius', 'focusFeather'],
  motion: ['motionStrength', 'motionMax'],
};

export function isColorChannel(channel: AnimationChannel): channel is ColorChannel {
  return colorChannels.some((other) => other === channel);
}

/** Whether the effect changes the look of a shape or a text. All channels of a look share the moments of their keys. */
export function isLook({ preset }: Pick<Effect, 'preset'>): boolean {
  return preset === 'shapeStyle' || preset === 'textStyle';
}

/** Whether the clip has colours that such an effect can change; it fades every other clip. */
export function hasColors({ preset }: Pick<Effect, 'preset'>, clip: Layer | undefined): boolean {
  return Boolean(clip?.shape || (preset === 'textStyle' && clip?.text));
}

/** What the effect's keys can drive. The preset's main value comes first. */
export function channelsOf(effect: Effect, clip: Layer | undefined): readonly AnimationChannel[] {
  const { preset, blurMode = 'gaussian' } = effect;
  if (preset === 'blur') return BLUR_CHANNELS[blurMode];
  if (preset === 'color') return GRADE_KEYS;
  if (preset === 'key') return KEY_KEYS;
  if (isLook(effect) && hasColors(effect, clip)) return lookChannels(effect, clip);
  const main = channelForPreset[preset];
  return main ? [main] : [];
}

function lookChannels(effect: Effect, clip: Layer | undefined): AnimationChannel[] {
  const { animation = {}, shapeDashOffsetFrom, shapeDashOffsetTo } = effect;
  const { strokeStyle = 'solid' } = clip?.shape ?? {};
  const hasDashes =
    strokeStyle !== 'solid' ||
    shapeDashOffsetFrom !== undefined ||
    shapeDashOffsetTo !== undefined ||
    Boolean(animation.shapeDashOffset?.length);
  return [
    ...(['shapeFillOpacity', 'shapeStrokeOpacity', 'shapeFillColor', 'shapeStrokeColor'] as const),
    ...(effect.preset === 'shapeStyle' && hasDashes ? (['shapeDashOffset'] as const) : []),
    ...(hasGradientKeys(effect) ? gradientChannels : []),
  ];
}

export function hasGradientKeys({ animation }: Effect): boolean {
  return gradientChannels.some((channel) => animation?.[channel]?.length);
}

const labels: Readonly<Record<AnimationChannel, string>> = localized(() => ({
  deformation: t('변형'),
  blur: t('블러 강도(px)'),
  blurAngle: t('블러 방향(°)'),
  focusX: t('초점 가로(비율)'),
  focusY: t('초점 세로(비율)'),
  focusRadius: t('초점 반경(px)'),
  focusFeather: t('초점 경계(px)'),
  motionStrength: t('이동 연동 세기'),
  motionMax: t('최대 이동 블러(px)'),
  zoom: t('확대 배율'),
  rotation: t('회전 각도(°)'),
  progress: t('경로 진행률'),
  trailOpacity: t('잔상 불투명도'),
  brightness: t('밝기'),
  contrast: t('대비'),
  saturation: t('채도'),
  hue: t('색조(°)'),
  temperature: t('색온도'),
  tint: t('틴트'),
  lutMix: t('LUT 강도'),
  keySimilarity: t('투명하게 할 범위'),
  keySmoothness: t('가장자리 부드럽게'),
  keySpill: t('색 번짐 제거'),
  shapeFillOpacity: t('채우기 투명도(%)'),
  shapeStrokeOpacity: t('선 투명도(%)'),
  shapeDashOffset: t('선 무늬 위치(px)'),
  shapeFillColor: t('채우기 색'),
  shapeStrokeColor: t('선 색'),
  gradientFromX: t('시작 X(%)'),
  gradientFromY: t('시작 Y(%)'),
  gradientToX: t('끝 X(%)'),
  gradientToY: t('끝 Y(%)'),
}));

export function channelLabel(channel: AnimationChannel, effect: Effect, clip: Layer | undefined): string {
  // A picture has no fill: the whole of it fades.
  return channel === 'shapeFillOpacity' && !hasColors(effect, clip) ? t('투명도(%)') : labels[channel];
}

/** What a slider offers, where keys may have far larger values. */
const SLIDERS: { readonly [Channel in NumberChannel]?: Limits } = {
  focusRadius: [0, 1000],
  focusFeather: [0, 500],
  zoom: [0.1, 5],
  rotation: [-360, 360],
};

export function sliderLimits(channel: NumberChannel): Limits {
  return SLIDERS[channel] ?? animationChannels[channel];
}

/** What an effect has that doesn't name the value. */
export const initialValues: { readonly [Channel in NumberChannel]?: number } = {
  ...GRADE_DEFAULTS,
  ...BLUR_DEFAULTS,
  keySimilarity: KEY_DEFAULTS.keySimilarity,
  keySmoothness: KEY_DEFAULTS.keySmoothness,
  keySpill: KEY_DEFAULTS.keySpill,
  trailOpacity: 0.5,
};
