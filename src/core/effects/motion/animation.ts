/** Keyframes: which values of an effect they drive, how they are read at a moment, and how editors set them. */

import { isNumberIn, isRecord } from '../../base/checks.ts';
import { CURVE_NAMES, ease } from '../../base/easing.ts';
import { isColor, isOneOf } from '../../graphics/value-forms.ts';
import type {
  Animation,
  AnimationChannel,
  ColorChannel,
  Effect,
  Keyframe,
  NumberChannel,
  PresetId,
} from '../../records/effects.ts';
import { KEY_LIMITS } from '../looks/chroma-key.ts';
import { GRADE_LIMITS } from '../looks/color-grade.ts';
import { extraChannels, type Limits, phase, VISUAL_LIMITS } from './extended-motion.ts';

export const MAX_KEYS = 256;
/** The views through which a camera may go. */
export const MAX_VIEW_KEYS = 64;
/** Key times and their reference length end here, in seconds. */
export const MAX_KEY_TIME = 86400;

/** What each channel's keys may hold. The keys of a colour channel hold colours; its limits are nominal. */
export const animationChannels: Readonly<Record<AnimationChannel, Limits>> = {
  deformation: [-2, 2],
  blur: [0, 100],
  shapeFillOpacity: [0, 1],
  shapeStrokeOpacity: [0, 1],
  shapeDashOffset: [-200, 200],
  shapeFillColor: [0, 1],
  shapeStrokeColor: [0, 1],
  gradientFromX: [-2, 3],
  gradientFromY: [-2, 3],
  gradientToX: [-2, 3],
  gradientToY: [-2, 3],
  progress: [0, 1],
  zoom: [0.1, 10],
  rotation: [-10000, 10000],
  motionStrength: VISUAL_LIMITS.motionStrength,
  motionMax: VISUAL_LIMITS.motionMax,
  trailOpacity: VISUAL_LIMITS.trailOpacity,
  blurAngle: VISUAL_LIMITS.blurAngle,
  focusX: VISUAL_LIMITS.focusX,
  focusY: VISUAL_LIMITS.focusY,
  focusRadius: VISUAL_LIMITS.focusRadius,
  focusFeather: VISUAL_LIMITS.focusFeather,
  ...GRADE_LIMITS,
  ...KEY_LIMITS,
};

/** The channel that drives a preset's main value. */
export const channelForPreset: { readonly [Preset in PresetId]?: NumberChannel } = {
  pin: 'deformation',
  blur: 'blur',
  shapeStyle: 'shapeFillOpacity',
  textStyle: 'shapeFillOpacity',
  move: 'progress',
  zoom: 'zoom',
  rotate: 'rotation',
  trail: 'trailOpacity',
};

/** The effect's fields for the start and the end of a channel. */
export const endFields = {
  blur: ['blurFrom', 'blurTo'],
  zoom: ['zoomFrom', 'zoomTo'],
  rotation: ['rotateFrom', 'rotateTo'],
  shapeFillOpacity: ['shapeFillOpacityFrom', 'shapeFillOpacityTo'],
  shapeStrokeOpacity: ['shapeStrokeOpacityFrom', 'shapeStrokeOpacityTo'],
  shapeDashOffset: ['shapeDashOffsetFrom', 'shapeDashOffsetTo'],
  shapeFillColor: ['shapeFillFrom', 'shapeFillTo'],
  shapeStrokeColor: ['shapeStrokeFrom', 'shapeStrokeTo'],
} as const satisfies { [Channel in AnimationChannel]?: readonly [keyof Effect, keyof Effect] };

export const colorChannels: readonly ColorChannel[] = ['shapeFillColor', 'shapeStrokeColor'];

/** Blends two "#rrggbb" colours, each channel by itself. */
export function mixHex(a: string, b: string, t: number): string {
  const k = Math.min(1, Math.max(0, t));
  const from = Number.parseInt(a.slice(1), 16);
  const to = Number.parseInt(b.slice(1), 16);
  let mixed = 0;
  for (const shift of [16, 8, 0]) {
    const x = (from >> shift) & 255;
    const y = (to >> shift) & 255;
    mixed |= Math.round(x + (y - x) * k) << shift;
  }
  return `#${mixed.toString(16).padStart(6, '0')}`;
}

/** All that keyframes can drive of a preset. */
export function channelsOf(preset: PresetId): readonly AnimationChannel[] {
  const main = channelForPreset[preset];
  return [...(main ? [main] : []), ...(extraChannels[preset] ?? [])];
}

export function normalizeAnimation(value: unknown, preset: PresetId): Animation | undefined {
  if (value === undefined) return undefined;
  if (!isRecord(value)) throw new Error('Invalid animation');
  const allowed = channelsOf(preset);
  const result: Partial<Record<AnimationChannel, Keyframe[]>> = {};
  for (const [channel, keys] of Object.entries(value)) {
    if (!isOneOf(allowed, channel) || !Array.isArray(keys) || keys.length > MAX_KEYS) {
      throw new Error('Invalid animation channel');
    }
    let last = -1;
    result[channel] = Array.from(keys, (key: unknown) => {
      const clean = normalizeKey(key, channel, last);
      last = clean.time;
      return clean;
    });
  }
  return result as Animation;
}

function normalizeKey(key: unknown, channel: AnimationChannel, after: number): Keyframe {
  if (!isRecord(key)) throw new Error('Invalid keyframe');
  const { time, value, curve = 'linear' } = key;
  if (isNumberIn(time, 0, MAX_KEY_TIME) && time > after && isOneOf(CURVE_NAMES, curve)) {
    if (isOneOf(colorChannels, channel)) {
      if (isColor(value)) return { time, value: value.toLowerCase(), curve };
    } else {
      const [min, max] = animationChannels[channel];
      if (isNumberIn(value, min, max)) return { time, value, curve };
    }
  }
  throw new Error('Invalid keyframe');
}

type Keyed = Pick<Effect, 'animation' | 'animationDuration' | 'repeat'>;

/**
 * A channel's value `time` seconds into a range whose first and last frames lie `duration` seconds apart,
 * or `fallback` when the channel has no keys.
 */
export function animatedValue(
  effect: Keyed,
  channel: NumberChannel,
  time: number,
  fallback: number,
  duration: number,
): number {
  const keys = effect.animation?.[channel];
  if (!keys?.length) return fallback;
  return valueAt(keys, referenceTime(effect, time, duration), (a, b, k) => a + (b - a) * k);
}

/** The same for a channel of colours. */
export function animatedColor(
  effect: Keyed,
  channel: ColorChannel,
  time: number,
  fallback: string,
  duration: number,
): string {
  const keys = effect.animation?.[channel];
  if (!keys?.length) return fallback;
  return valueAt(keys, referenceTime(effect, time, duration), mixHex);
}

/** The moment on the keys' own scale, after repeats and the resizing of the range. */
function referenceTime(effect: Keyed, time: number, duration: number): number {
  const played = effect.repeat ? phase(effect, time, duration) * duration : Math.max(0, time);
  const reference = effect.animationDuration ?? 0;
  return duration > 0 && reference > 0 ? (played * reference) / duration : played;
}

function valueAt<Value>(
  keys: readonly Keyframe<Value>[],
  time: number,
  mix: (a: Value, b: Value, k: number) => Value,
): Value {
  const next = keys.findIndex((key) => key.time >= time);
  if (next < 0) return keys.at(-1)!.value;
  const b = keys[next]!;
  const a = keys[next - 1];
  return a ? mix(a.value, b.value, ease((time - a.time) / (b.time - a.time), a.curve)) : b.value;
}

/** The time at which an editor places a key for a moment of the range: on a frame, on the keys' own scale. */
export function keyframeTime(effect: Keyed, time: number, duration: number, fps: number): number {
  const reference = effect.animationDuration ?? duration;
  const scale = duration ? reference / duration : 0;
  return Math.min(reference, Math.max(0, (Math.round(time * fps) / fps) * scale));
}

/** Half a frame, and what calculating may add to that. */
export const HALF_FRAME = 0.5 + 1e-6;

/**
 * Which key belongs to a frame, -1 without one. `placeOf` tells its place in frames: since a range was resized, or as programs
 * write keys, that may lie between two.
 */
export function keyOnFrame<Key>(keys: readonly Key[], frame: number, placeOf: (key: Key) => number): number {
  const distance = (key: Key) => Math.abs(placeOf(key) - frame);
  return keys.reduce((found, key, index) => {
    const isNearer = found < 0 ? distance(key) <= HALF_FRAME : distance(key) < distance(keys[found]!);
    return isNearer ? index : found;
  }, -1);
}

/** Keeps the first or last key of an animated channel in step with a simple start or end setting. */
export function setAnimationEndpoint(
  effect: Effect,
  channel: AnimationChannel,
  side: 'from' | 'to',
  value: Keyframe['value'],
): void {
  const keys: Keyframe[] | undefined = effect.animation?.[channel];
  if (!keys?.length || (typeof value === 'number' && !Number.isFinite(value))) return;
  const time = side === 'from' ? 0 : (effect.animationDuration ?? keys.at(-1)!.time);
  const key = keys.find((other) => Math.abs(other.time - time) <= 1e-8);
  if (key) {
    key.value = value;
  } else if (keys.length < MAX_KEYS) {
    keys.push({ time, value, curve: effect.curve ?? 'linear' });
    keys.sort((a, b) => a.time - b.time);
  }
}
