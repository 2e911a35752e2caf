/** Settings that many effects share: repeats, and the ranges of blur, echo and colour settings. */
import { givenFields, isIntegerIn, isNumberIn, isRecord } from '../../base/checks.ts';
import type {
  AnimationChannel,
  BlurMode,
  Effect,
  GradientChannel,
  PresetId,
  Repeat,
} from '../../records/effects.ts';
import { KEY_COLOR, KEY_KEYS, KEY_LIMITS } from '../looks/chroma-key.ts';
import { GRADE_KEYS, GRADE_LIMITS } from '../looks/color-grade.ts';
import { LUT_ID } from '../looks/lut.ts';

export type Limits = readonly [min: number, max: number];

/** Both ends are allowed values. `trailCount` must be a whole number. */
export const VISUAL_LIMITS = {
  motionStrength: [0, 4],
  motionMax: [0, 100],
  trailCount: [1, 24],
  trailGap: [1 / 60, 1],
  trailOpacity: [0, 1],
  trailDecay: [0, 1],
  blurAngle: [-360, 360],
  focusX: [-1, 2],
  focusY: [-1, 2],
  focusRadius: [0, 2000],
  focusFeather: [0, 1000],
} satisfies Record<string, Limits>;

export const gradientChannels: readonly GradientChannel[] = [
  'gradientFromX',
  'gradientFromY',
  'gradientToX',
  'gradientToY',
];

/** The keyframe channels a preset may animate besides its main one. */
export const extraChannels: { readonly [Preset in PresetId]?: readonly AnimationChannel[] } = {
  pin: [],
  blur: ['motionStrength', 'motionMax', 'blurAngle', 'focusX', 'focusY', 'focusRadius', 'focusFeather'],
  trail: ['trailOpacity'],
  color: GRADE_KEYS,
  key: KEY_KEYS,
  shapeStyle: [
    'shapeDashOffset',
    'shapeStrokeOpacity',
    'shapeFillColor',
    'shapeStrokeColor',
    ...gradientChannels,
  ],
  textStyle: ['shapeStrokeOpacity', 'shapeFillColor', 'shapeStrokeColor', ...gradientChannels],
};

export const REPEATING: ReadonlySet<PresetId> = new Set([
  'move',
  'zoom',
  'rotate',
  'blur',
  'trail',
  'pin',
  'shapeStyle',
  'textStyle',
]);
const BLUR_MODES: readonly BlurMode[] = ['gaussian', 'directional', 'focus', 'motion'];

const givenControls = givenFields(
  Object.entries({ ...VISUAL_LIMITS, ...GRADE_LIMITS, ...KEY_LIMITS }) as [
    keyof typeof VISUAL_LIMITS | keyof typeof GRADE_LIMITS | keyof typeof KEY_LIMITS,
    Limits,
  ][],
);

/** Checks these settings on a raw effect and adds them to the record that is being built from it. */
export function normalizeExtended(value: Readonly<Record<string, unknown>>, result: Effect): void {
  const { repeat, blurMode, lut, keyColor } = value;
  if (repeat !== undefined) result.repeat = normalizeRepeat(repeat, result.preset);
  if (blurMode !== undefined) {
    const mode = BLUR_MODES.find((name) => name === blurMode);
    if (!mode) throw new Error('Invalid blur mode');
    result.blurMode = mode;
  }
  if (lut !== undefined) {
    if (result.preset !== 'color' || typeof lut !== 'string' || !LUT_ID.test(lut)) {
      throw new Error('Invalid LUT');
    }
    result.lut = lut;
  }
  if (keyColor !== undefined) {
    if (result.preset !== 'key' || typeof keyColor !== 'string' || !KEY_COLOR.test(keyColor)) {
      throw new Error('Invalid key colour');
    }
    result.keyColor = keyColor.toLowerCase();
  }
  for (const [key, [min, max]] of givenControls(value)) {
    const setting = value[key];
    if (!isNumberIn(setting, min, max) || (key === 'trailCount' && !Number.isInteger(setting))) {
      throw new Error(`Invalid visual control: ${key}`);
    }
    result[key] = setting;
  }
}

function normalizeRepeat(value: unknown, preset: PresetId): Repeat {
  if (!isRecord(value) || !REPEATING.has(preset)) throw new Error('Invalid repeat');
  const { mode, count } = value;
  if ((mode !== 'repeat' && mode !== 'pingpong') || !isIntegerIn(count, 1, 100)) {
    throw new Error('Invalid repeat');
  }
  return { mode, count };
}

/**
 * The progress, 0 to 1, of a moment inside a range whose first and last frames lie `duration` seconds apart.
 * A repeating range ends on its end state, one that goes back and forth where it started.
 */
export function phase(effect: Pick<Effect, 'repeat'>, time: number, duration: number): number {
  const progress = duration > 0 ? Math.min(1, Math.max(0, time / duration)) : 1;
  const { repeat } = effect;
  if (!repeat || (repeat.mode === 'repeat' && repeat.count <= 1)) return progress;
  const back = repeat.mode === 'pingpong';
  if (progress === 1) return back ? 0 : 1;
  const cycle = (progress * (repeat.count ?? 2)) % 1;
  if (!back) return cycle;
  return cycle < 0.5 ? 2 * cycle : 2 - 2 * cycle;
}
