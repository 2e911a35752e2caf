/*
 * Exercises the path from an unchecked effect value to a completed copy, and the helpers that
 * build new effects or read older ones. Tables of inputs pin what normalizeEffect accepts and
 * which message a refusal carries; single tests pin key order, copying, labels and defaults.
 * Expected messages are in Korean, and the locale is shared state, so the test that switches to
 * English also switches back.
 */
import { expect, it } from 'vitest';
import { setLocale, t } from '../language/i18n.ts';
import type { Effect } from '../records/effects.ts';
import {
  basePresetEffect,
  editableEffect,
  effectLabel,
  entrySide,
  presetEffect,
  zoomRange,
} from './effect-defaults.ts';
import { AUDIO_PRESETS, normalizeEffect, presets } from './effects.ts';

/**
 * What normalizeEffect fills in for an absent field. The accepted cases spread this first, so each
 * case shows just what its input changes.
 */
const DEFAULTS = { preset: 'none', strength: 1, speed: 1, fade: 0.35 };

// A null strength counts as absent and becomes 1. Move angles are wrapped into one turn, so -90 is
// stored as 270 and 720 as 0, and a strength of exactly 10 still passes.
it.each([
  [undefined, DEFAULTS],
  ['shake', { ...DEFAULTS, preset: 'shake' }],
  [
    { preset: 'move', strength: null, moveAngle: -90 },
    { ...DEFAULTS, preset: 'move', moveAngle: 270 },
  ],
  [
    { moveAngle: 720, note: 'dropped' },
    { ...DEFAULTS, moveAngle: 0 },
  ],
  [
    { preset: 'float', duckAmount: -12, strength: 10 },
    { ...DEFAULTS, preset: 'float', strength: 10, duckAmount: -12 },
  ],
  [{ shapeFillFrom: '#ABCDEF' }, { ...DEFAULTS, shapeFillFrom: '#abcdef' }],
  [
    { preset: 'key', keyColor: '#00FF00' },
    { ...DEFAULTS, preset: 'key', keyColor: '#00ff00' },
  ],
  [
    { preset: 'sprite', spriteFps: 24 },
    { ...DEFAULTS, preset: 'sprite', spriteFps: 24 },
  ],
])('reads %j', (value, effect) => {
  expect(normalizeEffect(value)).toEqual(effect);
});

/**
 * Builds a path that can only fail by its number of controls. A count must leave 2 when divided by
 * 3 and be at most 95: 3 breaks the first condition, 98 only the second.
 */
const path = (length: number) => ({
  movePath: { type: 'bezier', controls: Array.from({ length }, () => ({ x: 1, y: 2 })) },
});
/**
 * Zoom and place are valid in each key, so a refusal can only come from the times or from how many
 * there are.
 */
const views = (...times: number[]) => ({ viewKeys: times.map((time) => ({ t: time, zoom: 1, x: 0, y: 0 })) });

// Names such as toString and constructor exist on any plain object by inheritance, so they check
// that ids are looked up among own keys only. The 65 camera times rise strictly and stay below 1,
// which leaves their number as the one reason to refuse them.
it.each<[unknown, string]>([
  [null, '알 수 없는 이미지 효과'],
  [{ preset: 'toString' }, '알 수 없는 이미지 효과'],
  [{ preset: 'light:sun' }, '알 수 없는 이미지 효과'],
  [{ startAnimation: null }, '시작·끝 애니메이션 오류'],
  [{ curve: 'constructor' }, '곡선 설정 오류'],
  [{ shapeFillFrom: '#fff' }, 'Invalid shape colour'],
  [{ preset: 'float', spriteFps: 24 }, 'Invalid sprite rate'],
  [{ preset: 'sprite', spriteFps: 0 }, 'Invalid sprite rate'],
  [{ preset: 'textStyle', shapeDashOffsetTo: 1 }, 'Invalid dash offset'],
  [{ gateThreshold: -91 }, '소리 효과 설정 오류'],
  [path(3), 'Invalid motion path'],
  [path(98), 'Invalid motion path'],
  [views(0, 0.5, 0.5), 'Invalid camera keyframe'],
  [views(...Array.from({ length: 65 }, (_, i) => i / 65)), 'Invalid camera keyframes'],
  [{ preset: 'float', repeat: { mode: 'repeat', count: 2 } }, 'Invalid repeat'],
  [{ preset: 'move', repeat: { mode: 'repeat', count: 2.5 } }, 'Invalid repeat'],
  [{ trailCount: 2.5 }, 'Invalid visual control: trailCount'],
  [{ preset: 'blur', lut: 'lut-a' }, 'Invalid LUT'],
  [{ animationDuration: 0 }, 'Invalid animation duration'],
  [{ speed: 0 }, '이미지 효과 범위 오류: speed'],
  [{ strength: Number.NaN }, '이미지 효과 범위 오류: strength'],
  // A fault of any other field comes before one of these three.
  [{ strength: 11, blurTo: 101 }, 'Invalid blur'],
])('refuses %j', (value, message) => {
  expect(() => normalizeEffect(value)).toThrow(message);
});

// The input lists its fields in nearly the reverse of the stored order, so a copy that followed
// the input would fail.
it('keeps every field in one order and doesn’t share lists with its input', () => {
  const value = {
    lightFade: 1,
    repeat: { count: 2, mode: 'pingpong' },
    animation: { progress: [{ time: 0, value: 0 }] },
    ...path(5),
    ...views(0, 1),
    moveHold: false,
    compRatio: 2,
    duckAmount: -1,
    curve: 'smooth',
    preset: 'move',
  };
  const effect = normalizeEffect(value);
  expect(Object.keys(effect)).toEqual([
    ...['preset', 'strength', 'speed', 'fade', 'curve', 'duckAmount', 'compRatio', 'moveHold', 'viewKeys'],
    ...['movePath', 'animation', 'repeat', 'lightFade'],
  ]);
  // Comparing JSON text also compares key order, which toEqual ignores: a second pass must change
  // nothing at all.
  expect(JSON.stringify(normalizeEffect(effect))).toBe(JSON.stringify(effect));
  // Writing into the copy's nested lists shows whether the input still holds its old values.
  effect.movePath!.controls[0]!.x = 9;
  effect.animation!.progress![0]!.value = 1;
  expect(value.movePath.controls[0]).toEqual({ x: 1, y: 2 });
  expect(value.animation.progress[0]).toEqual({ time: 0, value: 0 });
});

it('names presets in the language of the moment', () => {
  expect(AUDIO_PRESETS).toEqual(['duck', 'gate', 'eq', 'compressor', 'reverb']);
  // Read before the switch, to compare with the label after Korean is set again.
  const label = presets.float;
  setLocale('en');
  expect([presets.float, t('이미지 효과 범위 오류: ')]).toEqual([
    'Float',
    'Image effect value out of range: ',
  ]);
  setLocale('ko');
  expect(presets.float).toBe(label);
});

it('starts new effects with restrained values that pass their own check', () => {
  expect(presetEffect('float')).toMatchObject({ strength: 0.6, speed: 0.8 });
  expect(basePresetEffect('float')).toMatchObject({ strength: 1, speed: 1 });
  // An unknown light look falls back to the sun look.
  expect(presetEffect('light:none-such')).toEqual(presetEffect('light:sun'));
  expect(presetEffect('light')).toMatchObject({ preset: 'light', lightLook: 'sun' });
  expect(effectLabel('light:none-such')).toBe(presets.light);
  expect(effectLabel('constructor')).toBeUndefined();
  // Defaults must already be complete and in stored form, since checking them may not alter a
  // value.
  for (const id of Object.keys(presets) as (keyof typeof presets)[]) {
    expect(normalizeEffect(presetEffect(id))).toEqual(presetEffect(id));
  }
});

// An older record named its entrance by preset and its length by fade. Editing moves these into
// start and end fields: slide with fade 1 gives both sides a duration of 1.
it.each<[Partial<Effect>, Partial<Effect>]>([
  [{ preset: 'pop' }, { preset: 'none', startAnimation: 'pop', endAnimation: 'fade', startDuration: 0.35 }],
  [
    { preset: 'slide', fade: 1 },
    { startAnimation: 'slide', startDuration: 1, endDuration: 1 },
  ],
  [
    { preset: 'fade', fadeMode: 'in' },
    { preset: 'none', startAnimation: 'fade', endAnimation: 'none' },
  ],
  [{ preset: 'float' }, { preset: 'float', startAnimation: 'fade', endAnimation: 'fade' }],
  [{ preset: 'none' }, { startAnimation: 'none', endAnimation: 'none' }],
  [
    { startAnimation: 'slide', fadeMode: 'both' },
    { startAnimation: 'slide', endAnimation: 'none' },
  ],
])('shows the older effect %j as separate start and end settings', (value, edited) => {
  expect(editableEffect(value)).toMatchObject({ ...edited, fadeMode: 'none' });
});

it('reads older entry and zoom settings', () => {
  expect(entrySide({ startAnimation: 'fade' }, 'start')).toEqual({
    motion: 'none',
    fade: true,
    active: true,
    duration: 0.35,
  });
  // Without motion, the fade is all that this start does; switching it off leaves the side
  // inactive.
  expect(entrySide({ startAnimation: 'fade', startFade: false }, 'start').active).toBe(false);
  // Strength 2 gives a zoom from 1 to 1.24, and the direction 'out' swaps the two ends. A given
  // zoomTo is taken as the end itself.
  expect(zoomRange({ strength: 2 })).toEqual({ from: 1, to: 1.24 });
  expect(zoomRange({ strength: 2, zoomDirection: 'out' })).toEqual({ from: 1.24, to: 1 });
  expect(zoomRange({ zoomTo: 2 })).toEqual({ from: 1, to: 2 });
});
