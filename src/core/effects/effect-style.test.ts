/*
 * Checks the look of an effect at single frames by reading the numbers back out of the CSS
 * transform. A table covers the presets and the older fades at 30 frames per second; separate
 * tests cover start and end animations that compete for room, and the wobble with its noise. The
 * effects are partial, so the expected values also rest on the defaults that `normalizeEffect`
 * fills in.
 */
import { expect, it } from 'vitest';
import type { Effect } from '../records/effects.ts';
import { effectStyle, motionNoise } from './effect-style.ts';

/** The opacity and the numbers of the transform: x, y, rotation, scale x, scale y. */
function look(frame: number, duration: number, effect: Partial<Effect>): number[] {
  const { opacity, transform } = effectStyle(frame, duration, 30, effect);
  // The exponent is part of the pattern because JavaScript writes very small numbers as 1e-7,
  // which would otherwise be read as two numbers.
  const numbers = transform.match(/-?[\d.]+(e-?\d+)?/g)!.map(Number);
  return [opacity, ...numbers].map((value) => Math.round(value * 1000) / 1000);
}

// Float after 15 of 30 frames has t = 0.5, so y is -14 and the rotation 1.5 * sin(0.35π) = 1.337.
// The strong pop would pull by 1.05 but is held at 0.95, which leaves a scale of 0.05. Halfway
// through the corner entry, 27.5 px of the 55 remain, 19.445 along either axis.
it.each<[string, number, number, Partial<Effect>, number[]]>([
  ['float half a second in', 15, 90, { preset: 'float', fadeMode: 'none' }, [1, 0, -14, 1.337, 1, 1]],
  ['shake at its start', 0, 90, { preset: 'shake', fadeMode: 'none' }, [1, 0, 0, 0, 1, 1]],
  ['an older pop', 0, 90, { preset: 'pop', fadeMode: 'none' }, [1, 0, 0, 0, 0.65, 0.65]],
  ['a strong older pop', 0, 90, { preset: 'pop', fadeMode: 'none', strength: 3 }, [1, 0, 0, 0, 0.05, 0.05]],
  ['an older slide that has arrived', 20, 90, { preset: 'slide', fadeMode: 'none' }, [1, 0, 0, 0, 1, 1]],
  ['an older fade', 5, 30, { preset: 'fade' }, [0.476, 0, 0, 0, 1, 1]],
  ['an older fade at its end', 29, 30, { preset: 'fade' }, [0, 0, 0, 0, 1, 1]],
  ['no effect', 0, 30, { fade: 1 }, [1, 0, 0, 0, 1, 1]],
  ['no effect that fades', 0, 30, { fade: 1, fadeMode: 'both' }, [0, 0, 0, 0, 1, 1]],
  ['an entry of one frame', 0, 1, { preset: 'enter' }, [1, 0, 0, 0, 1, 1]],
  ['an exit at its end', 9, 10, { preset: 'exit' }, [0, 0, 0, 0, 1, 1]],
  [
    'an exit to the left that stays opaque',
    9,
    10,
    { preset: 'exit', transitionMotion: 'slide-left', transitionFade: false },
    [1, -55, 0, 0, 1, 1],
  ],
  [
    'the middle of an entry from a corner',
    5,
    11,
    { preset: 'enter', transitionMotion: 'slide-top-right' },
    [0.5, 19.445, -19.445, 0, 1, 1],
  ],
])('%s', (_, frame, duration, effect, expected) => {
  expect(look(frame, duration, effect)).toEqual(expected);
});

it('shortens a start and an end that don’t fit together', () => {
  const sides = { startAnimation: 'fade', endAnimation: 'slide', startDuration: 1, endDuration: 1 } as const;
  // Both sides want 30 frames, but only 30 are there in total, so each gets 15. Frame 3 is 3/15 =
  // 0.2 into the start, and frame 27 is as far from the end.
  expect([0, 3, 15, 27].map((frame) => look(frame, 31, sides)[0])).toEqual([0, 0.2, 1, 0.2]);
  expect(look(30, 31, sides)[2]).toBe(55);
});

it('wobbles along one axis, and randomly but always alike', () => {
  const wobble = { preset: 'wobble', fadeMode: 'none', direction: 'vertical' } as const;
  const [, , , , sx, sy] = look(10, 90, wobble);
  expect(sx).toBe(1);
  expect(sy).not.toBe(1);
  expect(look(10, 90, { ...wobble, random: true })).not.toEqual(look(10, 90, wobble));
  expect(look(10, 90, { ...wobble, random: true })).toEqual(look(10, 90, { ...wobble, random: true }));
  for (let t = 0; t < 20; t += 0.37) expect(Math.abs(motionNoise(t))).toBeLessThanOrEqual(1);
  // Just below a whole number the blend has nearly reached the next noise value, so the curve
  // doesn't jump there.
  expect(motionNoise(2.999999)).toBeCloseTo(motionNoise(3), 4);
});
