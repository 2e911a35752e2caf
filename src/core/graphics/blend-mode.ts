/** How a clip's pixels combine with those beneath it. */

import { t } from '../language/i18n.ts';
import type { BlendMode } from '../records/graphics.ts';

/** A mode's place in this list plus 1 is its number for the compositor; 0 is normal. */
export const BLEND_MODES: readonly BlendMode[] = [
  'multiply',
  'screen',
  'overlay',
  'darken',
  'lighten',
  'colorDodge',
  'colorBurn',
  'hardLight',
  'softLight',
  'difference',
  'exclusion',
  'add',
];

export function blendIndex(mode: string | undefined): number {
  return (BLEND_MODES as readonly (string | undefined)[]).indexOf(mode) + 1;
}

export function blendLabels(): Record<BlendMode, string> {
  return {
    multiply: t('곱하기'),
    screen: t('스크린'),
    overlay: t('오버레이'),
    darken: t('어둡게'),
    lighten: t('밝게'),
    colorDodge: t('색상 닷지'),
    colorBurn: t('색상 번'),
    hardLight: t('하드 라이트'),
    softLight: t('소프트 라이트'),
    difference: t('차이'),
    exclusion: t('제외'),
    add: t('더하기'),
  };
}

/** Nothing for normal blending, which is not stored. */
export function normalizeBlend(value: unknown): BlendMode | undefined {
  if (value === undefined || value === null || value === 'normal') return undefined;
  const mode = BLEND_MODES.find((name) => name === value);
  if (!mode) throw new Error(t('알 수 없는 합성 방식'));
  return mode;
}

/** One channel of a source `s` over a backdrop `b`, both straight and 0 to 1. */
export function blendChannel(mode: string | undefined, b: number, s: number): number {
  switch (mode) {
    case 'multiply':
      return b * s;
    case 'screen':
      return b + s - b * s;
    case 'overlay':
      return hardLight(s, b);
    case 'darken':
      return Math.min(b, s);
    case 'lighten':
      return Math.max(b, s);
    case 'colorDodge':
      if (b === 0) return 0;
      return s >= 1 ? 1 : Math.min(1, b / (1 - s));
    case 'colorBurn':
      if (b >= 1) return 1;
      return s <= 0 ? 0 : 1 - Math.min(1, (1 - b) / s);
    case 'hardLight':
      return hardLight(b, s);
    case 'softLight':
      return softLight(b, s);
    case 'difference':
      return Math.abs(b - s);
    case 'exclusion':
      return b + s - 2 * b * s;
    case 'add':
      return Math.min(1, b + s);
    default:
      return s;
  }
}

function hardLight(b: number, s: number): number {
  return s <= 0.5 ? 2 * b * s : 1 - 2 * (1 - b) * (1 - s);
}

function softLight(b: number, s: number): number {
  if (s <= 0.5) return b - (1 - 2 * s) * b * (1 - b);
  const bright = b <= 0.25 ? ((16 * b - 12) * b + 4) * b : Math.sqrt(b);
  return b + (2 * s - 1) * (bright - b);
}

/** Red, green, blue and alpha, the colour multiplied by the alpha, each 0 to 1. */
export type Premultiplied = [red: number, green: number, blue: number, alpha: number];

/** What the compositor leaves of one pixel after it has drawn `source` over `backdrop`. */
export function compositeBlend(
  backdrop: Readonly<Premultiplied>,
  source: Readonly<Premultiplied>,
  mode: string | undefined,
): Premultiplied {
  const [, , , under] = backdrop;
  const [, , , over] = source;
  const channel = (index: 0 | 1 | 2) => {
    const b = under > 0 ? backdrop[index] / under : 0;
    const s = over > 0 ? source[index] / over : 0;
    return over * (1 - under) * s + over * under * blendChannel(mode, b, s) + (1 - over) * under * b;
  };
  return [channel(0), channel(1), channel(2), over + under * (1 - over)];
}
