/** The settings of colour corrections, chroma keys and sound effects, each of which has a slider. */
import { KEY_DEFAULTS, KEY_LIMITS } from '#core/effects/looks/chroma-key.ts';
import { GRADE_DEFAULTS, GRADE_LIMITS } from '#core/effects/looks/color-grade.ts';
import { t } from '#core/language/i18n.ts';
import type { Effect } from '#core/records/effects.ts';
import { FX_DEFAULTS, FX_LIMITS, type FxType } from '#core/sound/audio-fx.ts';

/**
 * The unit also tells how a value is stored: 'signed' and '%' are fractions shown times 100, the
 * others are shown as they are.
 */
type Unit = 'signed' | '%' | '°' | ':1' | 'dB' | 'Hz';

/** A number of an effect. */
export interface AdjustmentField {
  /**
   * Serves both as the property that is read and written on the effect and as part of the ids of
   * the slider and its text.
   */
  key: keyof Effect & string;
  label: string;
  limits: readonly [min: number, max: number];
  step: number;
  /** What an effect without the field has. */
  value: number;
  unit: Unit;
}

/** Labels follow the language, so the tables are made when they are asked for. */
export function colorFields(): AdjustmentField[] {
  // The default step of 0.01 moves the shown number by 1, since fractions are shown times 100. Hue
  // is kept in degrees and so passes its own step.
  const field = (
    key: keyof typeof GRADE_LIMITS,
    label: string,
    unit: Unit = 'signed',
    step = 0.01,
  ): AdjustmentField => ({ key, label, limits: GRADE_LIMITS[key], step, value: GRADE_DEFAULTS[key], unit });
  return [
    field('brightness', t('밝기')),
    field('contrast', t('대비')),
    field('saturation', t('채도'), '%'),
    field('hue', t('색조'), '°', 1),
    field('temperature', t('색온도 (따뜻하게 +)')),
    field('tint', t('틴트 (자홍 +)')),
    field('lutMix', t('LUT 강도'), '%'),
  ];
}

/**
 * All three values are fractions, so one unit and one step serve them all.
 */
export function keyFields(): AdjustmentField[] {
  const field = (key: keyof typeof KEY_LIMITS, label: string): AdjustmentField => ({
    key,
    label,
    limits: KEY_LIMITS[key],
    step: 0.01,
    value: KEY_DEFAULTS[key],
    unit: '%',
  });
  return [
    field('keySimilarity', t('투명하게 할 범위')),
    field('keySmoothness', t('가장자리 부드럽게')),
    field('keySpill', t('색 번짐 제거')),
  ];
}

export interface SoundEffect {
  note: string;
  fields: AdjustmentField[];
}

/**
 * Gives the hint and the sliders of one kind of sound effect. Limits come from one table shared by
 * all kinds, starting values from the table of the given kind.
 */
export function soundEffect(type: FxType): SoundEffect {
  // Widened to plain string keys so that the helper can look up any field. The lookup asserts a
  // result, so a case must list only fields that its own kind has defaults for.
  const defaults: Readonly<Record<string, number>> = FX_DEFAULTS[type];
  const field = (key: keyof typeof FX_LIMITS, label: string, step: number, unit: Unit): AdjustmentField => ({
    key,
    label,
    limits: FX_LIMITS[key],
    step,
    value: defaults[key]!,
    unit,
  });
  // There is no default case: the cases cover every kind, and a new kind without one fails the
  // type check because the function would end without a result.
  switch (type) {
    case 'gate':
      return {
        note: t('이 막대 동안 기준보다 작은 소리(숨소리·잡음)를 줄입니다.'),
        fields: [
          field('gateThreshold', t('이보다 작으면 잡음으로 봄'), 1, 'dB'),
          field('gateRange', t('잡음 줄이는 양'), 1, 'dB'),
        ],
      };
    case 'eq':
      return {
        note: t('이 막대 동안 저음·중음·고음 크기를 바꿉니다. 웅웅거리면 저음 자르기를 올리세요.'),
        fields: [
          field('eqLowCut', t('저음 자르기 (0 = 끔)'), 5, 'Hz'),
          field('eqLow', t('저음 (120 Hz)'), 0.5, 'dB'),
          field('eqMid', t('중음 (1 kHz)'), 0.5, 'dB'),
          field('eqHigh', t('고음 (6 kHz)'), 0.5, 'dB'),
        ],
      };
    case 'compressor':
      return {
        note: t('이 막대 동안 큰 소리는 누르고 전체를 키워 크기를 고르게 맞춥니다.'),
        fields: [
          field('compThreshold', t('기준 크기 (이보다 크면 누름)'), 1, 'dB'),
          field('compRatio', t('누르는 정도'), 0.5, ':1'),
          field('compMakeup', t('전체 키우기'), 0.5, 'dB'),
        ],
      };
    case 'reverb':
      return {
        note: t(
          '이 막대 동안 방이나 홀에서 울리는 느낌을 더합니다. 막대가 끝나도 울림은 자연스럽게 사라집니다.',
        ),
        fields: [
          field('reverbMix', t('울림 양'), 0.01, '%'),
          field('reverbSize', t('공간 크기'), 0.01, '%'),
          field('reverbDamp', t('먹먹함'), 0.01, '%'),
        ],
      };
  }
}

/** "+25", "100%", "+12°", "4:1", "-50 dB" */
export function adjustmentText(value: number, unit: Unit): string {
  // Only units that count from a neutral zero get a plus. Zero has no sign, and negative numbers
  // bring their own minus.
  const plus = value > 0 && (unit === 'signed' || unit === '°' || unit === 'dB') ? '+' : '';
  switch (unit) {
    case 'signed':
      // 0.25 becomes "+25" and -0.25 becomes "-25".
      return `${plus}${Math.round(value * 100)}`;
    case '%':
      return `${Math.round(value * 100)}%`;
    case '°':
    case ':1':
      // Degrees and ratios stand directly against the number, as in "+12°" or "4:1"; the ratio
      // never gets a plus.
      return `${plus}${value}${unit}`;
    default:
      // Decibels and hertz have a space before the unit: "+3 dB", "80 Hz".
      return `${plus}${value} ${unit}`;
  }
}
