/*
 * Covers lights, ranges that move a light, and shadows. Raw settings go through the normalizers,
 * including those stored in an older form, and light ranges are then asked for their light at
 * given moments. The shadow cases also check how a shadow takes its angle from a light.
 */
import { describe, expect, test } from 'vitest';
import { ease } from '../../base/easing.ts';
import type { Effect, LightSettings } from '../../records/effects.ts';
import {
  DEFAULT_LIGHT,
  LIGHT_LOOKS,
  lightFrame,
  lightStyle,
  normalizeLight,
  normalizeLightEffect,
} from './light.ts';
import { normalizeShadow, resolveShadow, shadowStyle } from './shadow.ts';

/**
 * Starts from a record that has nothing but a preset, so what comes back beside it was added by
 * the normalizer.
 */
const settings = (value: Record<string, unknown>) =>
  normalizeLightEffect(value, { preset: 'light' } as Effect) as Partial<Effect>;

describe('a light', () => {
  test('is completed, its colour in lower case and its angle within one turn', () => {
    expect(normalizeLight({ color: '#FFAA00', angle: -90, other: 1 })).toEqual({
      ...DEFAULT_LIGHT,
      color: '#ffaa00',
      angle: 270,
    });
    expect(normalizeLight({ angle: 720 })?.angle).toBe(0);
    expect(normalizeLight(null)).toBeUndefined();
  });

  // The third case has two faults, and the message names `intensity` because it is checked before
  // `spread`.
  test.each([
    [[], '빛 설정 오류'],
    [{ color: 'red' }, '빛 색 오류'],
    [{ intensity: '1', spread: 9 }, '빛 설정 범위 오류: intensity'],
    [{ angle: Number.NaN }, '빛 설정 범위 오류: angle'],
    [{ blend: 'toString' }, '빛 설정 범위 오류: blend'],
  ])('refuses %j', (value, message) => {
    expect(() => normalizeLight(value)).toThrow(message);
  });

  test('that changes no pixel has no style', () => {
    const dark = { intensity: 0, shade: 0, rim: 0, relief: 0 };
    expect(lightStyle(dark)).toBeNull();
    // Rim light alone is enough for a style. Angle 90 points up, which is -1 with y running down,
    // and `soft` is at place 2 of the blends.
    expect(lightStyle({ ...dark, rim: 1, angle: 90, color: '#ff0000', blend: 'soft' })).toMatchObject({
      rgb: [1, 0, 0],
      dir: [expect.closeTo(0), -1],
      blend: 2,
    });
  });
});

// An end angle becomes a direction and a turn: 45 to 90 is 45 degrees anticlockwise, and from the
// default 45 to 5 is 40 clockwise. A spin has no end angle, so the last case loses it without a
// trace.
describe('older light ranges', () => {
  test.each([
    [
      { light: { angle: 45 }, lightAngleTo: 90 },
      { lightClockwise: false, lightTurn: 45 },
    ],
    [{ lightAngleTo: 5 }, { lightClockwise: true, lightTurn: 40 }],
    [
      { lightAngleMode: 'spin', lightSpin: -30 },
      { lightClockwise: true, lightSpin: 30 },
    ],
    [{ lightAngleMode: 'spin', lightAngleTo: 100 }, {}],
  ])('%j is read as %j', (value, expected) => {
    // Takes off the fields that aren't under test, leaving the direction, turn and spin.
    const { light: _, preset: __, lightAngleMode: ___, ...rest } = settings(value);
    expect(rest).toEqual(expected);
  });
});

// '-5' is a string and so isn't taken for an older signed spin. `constructor` is a name that plain
// objects inherit, not a look, and null doesn't count as a missing end angle.
test.each([
  { lightTurn: -1 },
  { lightSpin: '-5' },
  { lightLevelMode: 'spin' },
  { lightLook: 'constructor' },
  { lightSource: 'no id' },
  { lightAngleTo: null },
  { lightClockwise: 1 },
])('refuses the light settings %j', (value) => {
  expect(() => settings(value)).toThrow('빛 효과 설정 오류');
});

// The angle cases start at the default 45: a clockwise ramp of 120 gives -75, stored as 285, and
// the other way gives 165. Intensity 1.5 at level 2 would be 3 but stops at 2. The rainbow starts
// at red and runs half a round per second, so 2/3 of a second turns it by 120 degrees to green.
describe('a light range at a moment', () => {
  test.each<[LightSettings, number, number, object]>([
    [{ lightAngleMode: 'ramp' }, 1, 2, { angle: 285 }],
    [{ lightAngleMode: 'ramp', lightClockwise: false }, 1, 2, { angle: 165 }],
    [{ lightAngleMode: 'spin', lightSpin: 90 }, 0.5, 1, { angle: 315 }],
    [
      { lightLevelMode: 'ramp', lightLevelTo: 2, light: { ...DEFAULT_LIGHT, intensity: 1.5 } },
      1,
      1,
      { intensity: 2 },
    ],
    [{ lightLevelMode: 'pulse', lightRate: 1 }, 0, 0, { intensity: 0.5 }],
    [{ lightLevelMode: 'pulse', lightRate: 1, lightAmount: 1 }, 0, 0.5, { intensity: 0 }],
    [
      { lightColorMode: 'alternate', lightColorTo: '#0000ff', lightColorRate: 1 },
      0,
      1.5,
      { color: '#0000ff' },
    ],
    [{ lightColorMode: 'ramp', light: { ...DEFAULT_LIGHT, color: '#000000' } }, 0.5, 1, { color: '#808080' }],
    [LIGHT_LOOKS.rainbow.effect, 0, 0, { color: '#ff0000' }],
    [LIGHT_LOOKS.rainbow.effect, 0, 2 / 3, { color: '#00ff00' }],
  ])('%j at %f of the way is %j', (effect, progress, time, expected) => {
    expect(lightFrame(effect, progress, time, 1, ease)).toMatchObject(expected);
  });

  test('eases each part by its own curve, else by the range’s', () => {
    const effect = { lightAngleMode: 'ramp', lightTurn: 80, curve: 'easeIn' } as const;
    // `easeIn` has come 0.125 of the way at half time, so the light turns by 10 of its 80 degrees,
    // from 45 to 35. The linear curve turns it by 40, to 5.
    expect(lightFrame(effect, 0.5, 0, 1, ease).angle).toBe(35);
    expect(lightFrame({ ...effect, lightAngleCurve: 'linear' }, 0.5, 0, 1, ease).angle).toBe(5);
  });

  test('flickers alike whenever it is asked, and stays a valid light', () => {
    const flicker = LIGHT_LOOKS.flicker.effect;
    const levels = Array.from({ length: 50 }, (_, index) => lightFrame(flicker, 0, index / 30));
    // Many different levels show that the light really varies from frame to frame and isn't merely
    // constant.
    expect(new Set(levels.map(({ rim }) => rim)).size).toBeGreaterThan(20);
    expect(lightFrame(flicker, 0, 7 / 30)).toEqual(levels[7]);
    // Normalizing changes nothing, so the levels stay within the ranges of a stored light.
    for (const level of levels) expect(normalizeLight(level)).toEqual(level);
    expect(lightFrame(flicker, 0, 0, 0)).toMatchObject({ intensity: 0, shade: 0, rim: 0, relief: 0 });
  });
});

describe('a shadow', () => {
  test('falls to the right and down', () => {
    // Equal positive offsets mean right and down, as y runs down the screen.
    const { x, y } = shadowStyle({})!;
    expect([x, y]).toEqual([expect.closeTo(7.071, 3), expect.closeTo(7.071, 3)]);
    expect(shadowStyle({ opacity: 0 })).toBeNull();
  });

  test('falls away from the light only when it follows one', () => {
    const light = { ...DEFAULT_LIGHT, angle: 45 };
    // The shadow lies opposite the light: 45 + 180 = 225. Without a light to follow it keeps its
    // own angle, 315, which is the same direction as the -45 below.
    expect(resolveShadow({ followLight: true }, light)?.angle).toBe(225);
    expect(resolveShadow({ followLight: true })?.angle).toBe(315);
    expect(resolveShadow({ followLight: false }, light)).toEqual(normalizeShadow({ angle: -45 }));
  });

  test.each([
    [[], '그림자 설정 오류'],
    [{ color: '#fff' }, '그림자 색 오류'],
    [{ size: 0.19 }, '그림자 설정 범위 오류: size'],
    [{ followLight: 1 }, '그림자 설정 오류'],
  ])('refuses %j', (value, message) => {
    expect(() => normalizeShadow(value)).toThrow(message);
  });
});
