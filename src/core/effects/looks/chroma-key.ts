/** Chroma key: its settings and its arithmetic for one pixel. */

import type { ChromaKey, ChromaKeySettings, Rgb } from '../../records/looks.ts';
import { hexToRgb, luma } from './color-grade.ts';

export const KEY_LIMITS = {
  keySimilarity: [0, 1],
  keySmoothness: [0, 1],
  keySpill: [0, 1],
} as const;

/** The settings that keyframes can drive. */
export const KEY_KEYS = Object.keys(KEY_LIMITS) as (keyof typeof KEY_LIMITS)[];

export const KEY_DEFAULTS: Readonly<Required<ChromaKeySettings>> = {
  keyColor: '#00ff00',
  keySimilarity: 0.3,
  keySmoothness: 0.1,
  keySpill: 0.5,
};

export const KEY_COLOR = /^#[0-9a-fA-F]{6}$/;

/** How far past the key's inner edge, in chroma, the cast of the key colour is still taken away. */
const SPILL_REACH = 0.6;
/** Colours darker than this keep little chroma instead of being scaled up. */
const BRIGHTNESS_FLOOR = 0.25;

export function keyFromValues(values: ChromaKeySettings): ChromaKey {
  return {
    color: hexToRgb(values.keyColor ?? KEY_DEFAULTS.keyColor),
    similarity: values.keySimilarity ?? KEY_DEFAULTS.keySimilarity,
    smoothness: values.keySmoothness ?? KEY_DEFAULTS.keySmoothness,
    spill: values.keySpill ?? KEY_DEFAULTS.keySpill,
  };
}

/** A colour's tint, whatever its brightness. */
function chroma([red, green, blue]: Readonly<Rgb>): [cb: number, cr: number] {
  const scale = 1 / Math.max(red, green, blue, BRIGHTNESS_FLOOR);
  return [
    (-0.168736 * red - 0.331264 * green + 0.5 * blue) * scale,
    (0.5 * red - 0.418688 * green - 0.081312 * blue) * scale,
  ];
}

function smoothstep(low: number, high: number, value: number): number {
  const step = Math.max(0, Math.min(1, (value - low) / (high - low)));
  return step * step * (3 - 2 * step);
}

/** What the compositor's colour stage does to one straight colour and its alpha. */
export function keyPixel(rgb: Readonly<Rgb>, alpha: number, key: ChromaKey): { rgb: Rgb; alpha: number } {
  const [cb, cr] = chroma(rgb);
  const [keyCb, keyCr] = chroma(key.color);
  const distance = Math.hypot(cb - keyCb, cr - keyCr);
  const low = 0.5 * key.similarity;
  const mask = smoothstep(low, low + 0.5 * key.smoothness + 1e-5, distance);
  return {
    rgb: withoutSpill(rgb, key, 1 - smoothstep(low, low + SPILL_REACH, distance)),
    alpha: alpha * mask,
  };
}

function withoutSpill(rgb: Readonly<Rgb>, key: ChromaKey, weight: number): Rgb {
  const keyLuma = luma(key.color);
  const cast = key.color.map((channel) => channel - keyLuma);
  const length = Math.hypot(...cast);
  const [red, green, blue] = rgb;
  if (!(length > 1e-4 && key.spill > 0)) return [red, green, blue];
  const own = luma(rgb);
  const along = rgb.reduce((sum, channel, index) => sum + ((channel - own) * cast[index]!) / length, 0);
  const taken = (key.spill * weight * Math.max(0, along)) / length;
  return [red - taken * cast[0]!, green - taken * cast[1]!, blue - taken * cast[2]!];
}
