/** Colour correction: its settings, how several corrections add up, and its arithmetic for one colour. */
import type { Grade, GradeValues, LutTable, Rgb } from '../../records/looks.ts';
import { sampleLut } from './lut.ts';

export const GRADE_LIMITS = {
  brightness: [-1, 1],
  contrast: [-1, 1],
  saturation: [0, 2],
  hue: [-180, 180],
  temperature: [-1, 1],
  tint: [-1, 1],
  lutMix: [0, 1],
} as const satisfies Record<keyof GradeValues, readonly [min: number, max: number]>;

export const GRADE_KEYS = Object.keys(GRADE_LIMITS) as (keyof GradeValues)[];

/** The neutral values, which are also those of a new correction. */
export const GRADE_DEFAULTS: Readonly<GradeValues> = {
  brightness: 0,
  contrast: 0,
  saturation: 1,
  hue: 0,
  temperature: 0,
  tint: 0,
  lutMix: 1,
};

/** Whether a correction changes no colour. */
export function gradeIsIdentity(grade: Partial<Grade> | null | undefined): boolean {
  if (!grade) return true;
  if (grade.lut) return false;
  return GRADE_KEYS.every(
    (key) => key === 'lutMix' || Math.abs((grade[key] ?? GRADE_DEFAULTS[key]) - GRADE_DEFAULTS[key]) <= 1e-6,
  );
}

/** One correction in place of several; null when it changes nothing. The last colour table wins. */
export function mergeGrade(list: readonly Partial<Grade>[]): Grade | null {
  const merged: Grade = { ...GRADE_DEFAULTS };
  let lut: string | undefined;
  for (const grade of list) {
    for (const key of GRADE_KEYS) {
      const value = grade[key] ?? GRADE_DEFAULTS[key];
      if (key === 'saturation' || key === 'lutMix') merged[key] *= value;
      else merged[key] += value;
    }
    lut = grade.lut || lut;
  }
  for (const key of GRADE_KEYS) {
    const [min, max] = GRADE_LIMITS[key];
    merged[key] = Math.max(min, Math.min(max, merged[key]));
  }
  if (lut) merged.lut = lut;
  return gradeIsIdentity(merged) ? null : merged;
}

/** Brightness as the eye weighs the channels. */
export function luma([red, green, blue]: Readonly<Rgb>): number {
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** The three channels of "#rrggbb", each 0 to 1. */
export function hexToRgb(hex: string): Rgb {
  const value = Number.parseInt(hex.slice(1), 16);
  return [(value >> 16) / 255, ((value >> 8) & 255) / 255, (value & 255) / 255];
}

/** What the compositor's colour stage does to one straight colour. */
export function gradeColor(
  rgb: Readonly<Rgb>,
  grade: Partial<GradeValues>,
  lut: LutTable | null = null,
): Rgb {
  const { brightness, contrast, saturation, hue, temperature, tint, lutMix } = {
    ...GRADE_DEFAULTS,
    ...grade,
  };
  const warmed: Rgb = [rgb[0] + 0.1 * temperature, rgb[1] - 0.1 * tint, rgb[2] - 0.1 * temperature];
  const toned = each(warmed, (channel) => (channel + brightness - 0.5) * (1 + contrast) + 0.5);
  const grey = luma(toned);
  const saturated = each(toned, (channel) => grey + (channel - grey) * saturation);
  // Turning by 0 would not give the colour back exactly.
  const turned = hue === 0 ? saturated : turnHue(saturated, (hue * Math.PI) / 180);
  const graded = each(turned, (channel) => Math.max(0, Math.min(1, channel)));
  if (!lut || !(lutMix > 0)) return graded;
  const mapped = sampleLut(lut.data, lut.size, graded);
  return each(graded, (channel, index) => channel + (mapped[index]! - channel) * lutMix);
}

function each([red, green, blue]: Rgb, change: (channel: number, index: number) => number): Rgb {
  return [change(red, 0), change(green, 1), change(blue, 2)];
}

/** Turns a colour in the plane of hues, its brightness kept. */
function turnHue([red, green, blue]: Rgb, angle: number): Rgb {
  const y = 0.299 * red + 0.587 * green + 0.114 * blue;
  const i = 0.596 * red - 0.274 * green - 0.322 * blue;
  const q = 0.211 * red - 0.523 * green + 0.312 * blue;
  const turnedI = i * Math.cos(angle) + q * Math.sin(angle);
  const turnedQ = q * Math.cos(angle) - i * Math.sin(angle);
  return [
    y + 0.956 * turnedI + 0.621 * turnedQ,
    y - 0.272 * turnedI - 0.647 * turnedQ,
    y - 1.106 * turnedI + 1.703 * turnedQ,
  ];
}
