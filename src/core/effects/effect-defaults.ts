/** What a new effect starts with, and how the older forms of a stored effect are read. */
import { clone } from '../base/clone.ts';
import type { CurveName } from '../base/easing.ts';
import type { Effect, EntryAnimation, EntryMotion, LightLook, PresetId } from '../records/effects.ts';
import { FX_DEFAULTS } from '../sound/audio-fx.ts';
import { isPreset, normalizeEffect, presets } from './effects.ts';
import { KEY_DEFAULTS } from './looks/chroma-key.ts';
import { GRADE_DEFAULTS } from './looks/color-grade.ts';
import { LIGHT_LOOKS } from './looks/light.ts';
import { MOVE_DEFAULTS } from './motion/move-path.ts';

/** A preset, or `light:` and the key of a ready-made light look. Only editors know the second form. */
export type EffectId = PresetId | `light:${string}`;

export function defaultEffect(): Effect {
  return {
    preset: 'none',
    strength: 1,
    speed: 1,
    fade: 0.35,
    direction: 'both',
    fadeMode: 'none',
    startAnimation: 'none',
    endAnimation: 'none',
    startDuration: 0.35,
    endDuration: 0.35,
    surfaceMode: 'wave',
    random: false,
  };
}

const START_VALUES: { readonly [Preset in PresetId]?: Readonly<Partial<Effect>> } = {
  duck: { duckAmount: -12, duckAttack: 0.3, duckRelease: 0.6, fadeMode: 'none' },
  gate: { ...FX_DEFAULTS.gate, fadeMode: 'none' },
  eq: { ...FX_DEFAULTS.eq, fadeMode: 'none' },
  compressor: { ...FX_DEFAULTS.compressor, fadeMode: 'none' },
  reverb: { ...FX_DEFAULTS.reverb, fadeMode: 'none' },
  pin: {
    pins: [],
    pinDensity: 24,
    pinMode: 'elastic',
    pinShape: 'smooth',
    pinReach: 0.5,
    pinRelease: 0.4,
    pinFrequency: 3,
    pinDamping: 5,
    pinHold: true,
  },
  trail: { trailCount: 8, trailGap: 0.08, trailOpacity: 0.5, trailDecay: 0.75 },
  blur: { blurFrom: 10, blurTo: 10 },
  color: GRADE_DEFAULTS,
  key: KEY_DEFAULTS,
  textStyle: { shapeFillOpacityFrom: 1, shapeFillOpacityTo: 1 },
  shapeStyle: { shapeFillOpacityFrom: 1, shapeFillOpacityTo: 0.3 },
  zoom: { zoomTo: 1.2 },
  rotate: { rotateTo: 360 },
  move: MOVE_DEFAULTS,
  frameZoom: { viewInstant: true, viewToZoom: 1.5, viewToX: 0.5, viewToY: 0.5 },
};

/** Smaller loops and soft starts, for effects that a person or an agent picks by name. */
const RESTRAINED: { readonly [Preset in PresetId]?: Readonly<Partial<Effect>> } = {
  float: { strength: 0.6, speed: 0.8 },
  shake: { strength: 0.5 },
  wobble: { strength: 0.6 },
  'wobble-v2': { strength: 0.6 },
  move: { curve: 'smooth' },
  zoom: { curve: 'smooth' },
  rotate: { curve: 'smooth' },
};

function lookOf(id: string): LightLook | undefined {
  const look = id.slice('light:'.length);
  return Object.hasOwn(LIGHT_LOOKS, look) ? (look as LightLook) : undefined;
}

export function basePreset(id: PresetId | `light:${string}`): PresetId;
export function basePreset(id: string): string;
export function basePreset(id: string): string {
  return id.startsWith('light:') ? 'light' : id;
}

export function effectLabel(id: string): string | undefined {
  const look = id.startsWith('light:') ? lookOf(id) : undefined;
  if (look) return LIGHT_LOOKS[look].label;
  const preset = basePreset(id);
  return isPreset(preset) ? presets[preset] : undefined;
}

/** The start values of an effect. */
export function basePresetEffect(id: EffectId): Effect {
  const preset = basePreset(id);
  const effect: Effect = { ...defaultEffect(), preset };
  if (preset !== 'light') return Object.assign(effect, clone(START_VALUES[preset]));
  const lightLook = lookOf(id) ?? 'sun';
  return Object.assign(effect, clone(LIGHT_LOOKS[lightLook].effect), { lightLook });
}

export function presetEffect(id: EffectId): Effect {
  return Object.assign(basePresetEffect(id), RESTRAINED[basePreset(id)]);
}

/** An older single effect of a clip as the independent start and end settings that editors show. */
export function editableEffect(value?: unknown): Effect {
  const e = normalizeEffect(value);
  const current = e.startAnimation !== undefined || e.endAnimation !== undefined;
  const fadeMode = e.fadeMode ?? (e.preset === 'none' ? 'none' : 'both');
  const entrance = e.preset === 'pop' || e.preset === 'slide' ? e.preset : undefined;
  const fades = (side: 'in' | 'out'): EntryAnimation =>
    fadeMode === 'both' || fadeMode === side ? 'fade' : 'none';
  return {
    ...e,
    preset: entrance || e.preset === 'fade' ? 'none' : e.preset,
    fadeMode: 'none',
    startAnimation: current ? (e.startAnimation ?? 'none') : (entrance ?? fades('in')),
    endAnimation: current ? (e.endAnimation ?? 'none') : fades('out'),
    startDuration: e.startDuration ?? (entrance ? Math.max(0.35, e.fade) : e.fade),
    endDuration: e.endDuration ?? e.fade,
    surfaceMode: e.surfaceMode ?? 'wave',
    random: e.random ?? false,
  };
}

export interface EntrySide {
  motion: EntryMotion;
  fade: boolean;
  active: boolean;
  /** Seconds. */
  duration: number;
  curve: CurveName | undefined;
}

/** One side of an effect's entry and exit settings. */
export function entrySide(e: Readonly<Partial<Effect>>, side: 'start' | 'end'): EntrySide {
  const start = side === 'start';
  const kind = (start ? e.startAnimation : e.endAnimation) ?? 'none';
  const motion = kind === 'fade' ? 'none' : kind;
  // Older records had no switch and faded every start and end animation.
  const fade = (start ? e.startFade : e.endFade) ?? kind !== 'none';
  return {
    motion,
    fade,
    active: motion !== 'none' || fade,
    duration: (start ? e.startDuration : e.endDuration) ?? 0.35,
    curve: start ? e.startCurve : e.endCurve,
  };
}

/** The start and end sizes of a zoom, also of the older form that knew only a strength and a direction. */
export function zoomRange(e: Readonly<Partial<Effect>>): { from: number; to: number } {
  if (e.zoomTo !== undefined) return { from: e.zoomFrom ?? 1, to: e.zoomTo };
  const peak = 1 + 0.12 * (e.strength ?? 1);
  return e.zoomDirection === 'out' ? { from: peak, to: 1 } : { from: 1, to: peak };
}
