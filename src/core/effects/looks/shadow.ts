/** The drop shadow of a clip. */
import { isFiniteNumber, isNumberIn, isRecord } from '../../base/checks.ts';
import { isColor } from '../../graphics/value-forms.ts';
import { t } from '../../language/i18n.ts';
import type { ClipLight, Point, Shadow, ShadowStyle } from '../../records/effects.ts';
import { hexToRgb } from './color-grade.ts';
import { normalizeLight, wholeTurn } from './light.ts';

/** By default the shadow falls to the right and down. */
export const DEFAULT_SHADOW: Readonly<Shadow> = Object.freeze({
  color: '#000000',
  opacity: 0.5,
  blur: 12,
  distance: 10,
  angle: 315,
  size: 1,
});

/**
 * None of these holds a colour, so a preset passed alone to `normalizeShadow` comes out in the
 * default black. In `glow` the distance of 0 makes the angle irrelevant.
 */
export const SHADOW_PRESETS = {
  soft: { opacity: 0.45, blur: 18, distance: 12, angle: 315, size: 1 },
  hard: { opacity: 0.6, blur: 2, distance: 8, angle: 315, size: 1 },
  glow: { opacity: 0.6, blur: 24, distance: 0, angle: 315, size: 1.04 },
} as const satisfies Record<string, Partial<Shadow>>;

/**
 * `angle` has no range here: any finite angle is accepted and goes through `wholeTurn`.
 */
export const SHADOW_RANGES = {
  opacity: [0, 1],
  blur: [0, 200],
  distance: [0, 1000],
  size: [0.2, 3],
} as const satisfies Partial<Record<keyof Shadow, readonly [min: number, max: number]>>;
const RANGED = Object.entries(SHADOW_RANGES) as [keyof typeof SHADOW_RANGES, readonly [number, number]][];

export function normalizeShadow(value: unknown): Shadow | undefined {
  if (value === undefined || value === null) return undefined;
  if (!isRecord(value)) throw new Error(t('그림자 설정 오류'));
  // A field left out takes its default, but one present as undefined overwrites it, and a ranged
  // field then fails its check.
  const given: Record<string, unknown> = { ...DEFAULT_SHADOW, ...value };
  const { color, angle, followLight } = given;
  if (!isColor(color)) throw new Error(t('그림자 색 오류'));
  // Starting from the defaults and not from the input drops any field that a shadow doesn't know.
  const shadow: Shadow = { ...DEFAULT_SHADOW, color: color.toLowerCase() };
  for (const [key, [min, max]] of RANGED) {
    const setting = given[key];
    if (!isNumberIn(setting, min, max)) throw rangeFault(key);
    shadow[key] = setting;
  }
  if (!isFiniteNumber(angle)) throw rangeFault('angle');
  shadow.angle = wholeTurn(angle);
  if (followLight !== undefined && typeof followLight !== 'boolean') throw new Error(t('그림자 설정 오류'));
  // Only true is stored, so false and a missing flag give the same record.
  if (followLight) shadow.followLight = true;
  return shadow;
}

function rangeFault(field: string): Error {
  return new Error(t('그림자 설정 범위 오류: ') + field);
}

/** The shadow as it is drawn: one that follows the light falls away from it. */
export function resolveShadow(value: unknown, light?: Pick<ClipLight, 'angle'> | null): Shadow | undefined {
  const shadow = normalizeShadow(value);
  if (!shadow?.followLight || !light) return shadow;
  // A light at 270 gives 450 % 360 = 90.
  return { ...shadow, angle: (normalizeLight(light)!.angle + 180) % 360 };
}

/** The shadow's offset in canvas pixels, y down. */
export function shadowOffset({ angle, distance }: Pick<Shadow, 'angle' | 'distance'>): Point {
  const radians = (angle * Math.PI) / 180;
  // Angles run counterclockwise from the right, hence the minus for y. The default angle of 315
  // and distance of 10 give about x 7.07, y 7.07: right and down.
  return { x: Math.cos(radians) * distance, y: -Math.sin(radians) * distance };
}

/** A shadow as the compositor takes it, or null when there is nothing to see. */
export function shadowStyle(value: unknown, light?: ClipLight | null): ShadowStyle | null {
  const shadow = resolveShadow(value, light);
  // Only opacity decides this. A distance of 0 still draws, as `glow` needs; faulty settings throw
  // instead of giving null.
  if (!shadow || shadow.opacity <= 0) return null;
  const { color, opacity, blur, size } = shadow;
  return { rgb: hexToRgb(color), opacity, blur, ...shadowOffset(shadow), size };
}
