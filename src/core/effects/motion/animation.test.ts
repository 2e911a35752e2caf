/*
 * Pins down how keyframes are checked, read and edited, down to exact numbers. Reading goes from a
 * moment in a range through `phase` and the stretch to the keys' own scale, then eases between two
 * neighbouring keys. Refusals are tested through `normalizeEffect`, which effects pass on their
 * way in, while the reading tests use bare objects that no check has seen.
 */
import { expect, it } from 'vitest';
import { ease } from '../../base/easing.ts';
import type { Effect, Keyframe, Repeat } from '../../records/effects.ts';
import { normalizeEffect } from '../effects.ts';
import {
  animatedColor,
  animatedValue,
  keyframeTime,
  mixHex,
  normalizeAnimation,
  setAnimationEndpoint,
} from './animation.ts';
import { phase } from './extended-motion.ts';

const key = (time: number, value: number): Keyframe<number> => ({ time, value, curve: 'linear' });

it('eases by name and clamps its progress', () => {
  expect([0.25, 0.5, 0.75].map((t) => ease(t, 'smooth'))).toEqual([0.0625, 0.5, 0.9375]);
  expect([ease(0.5, 'easeIn'), ease(0.5, 'easeOut'), ease(0.5), ease(-1), ease(2, 'smooth')]).toEqual([
    0.125, 0.875, 0.5, 0, 1,
  ]);
});

// Each row pairs a repeat setting with moments and the progress expected there. For two round
// trips, 0.5 s is 0.125 of the range, times 2 is a quarter of a cycle, so progress 0.5 on the way
// out. At 4 s `repeat` gives 1, not the 0 that wrapping would give.
it.each<[Repeat | undefined, [time: number, progress: number][]]>([
  [
    undefined,
    [
      [-1, 0],
      [1, 0.25],
      [4, 1],
    ],
  ],
  [
    { mode: 'repeat', count: 1 },
    [
      [1, 0.25],
      [4, 1],
    ],
  ],
  [
    { mode: 'repeat', count: 2 },
    [
      [1, 0.5],
      [2, 0],
      [4, 1],
    ],
  ],
  [
    { mode: 'pingpong', count: 1 },
    [
      [1, 0.5],
      [2, 1],
      [3, 0.5],
      [4, 0],
    ],
  ],
  [
    { mode: 'pingpong', count: 2 },
    [
      [0.5, 0.5],
      [1, 1],
      [2, 0],
      [4, 0],
    ],
  ],
])('plays a range of 4 s with %j', (repeat, moments) => {
  const effect = { ...(repeat && { repeat }) };
  expect(moments.map(([time]) => [time, phase(effect, time, 4)])).toEqual(moments);
  // A range without length counts as finished, so it shows its end state, which for pingpong is
  // the start.
  expect(phase(effect, 0, 0)).toBe(repeat?.mode === 'pingpong' ? 0 : 1);
});

it('reads keys between, before and after one another', () => {
  const animation = { zoom: [key(0, 0), key(2, 10)] };
  // The fallback of -1 lies outside the keys' values, so it shows up wherever keys are ignored.
  const read = (effect: Partial<Effect>, times: number[], span: number) =>
    times.map((time) => animatedValue(effect, 'zoom', time, -1, span));
  expect(read({ animation }, [-1, 1, 3], 4)).toEqual([0, 5, 10]);
  // The keys stretch with a range that was 2 s long when they were set.
  expect(read({ animation, animationDuration: 2 }, [2, 4], 4)).toEqual([5, 10]);
  // 1.5 s of 2 s is 0.75, times 2 repeats leaves half a cycle, which is 1 s on the keys and so 5.
  expect(read({ animation, repeat: { mode: 'repeat', count: 2 } }, [1.5, 2], 2)).toEqual([5, 10]);
  expect(read({ animation: { zoom: [] } }, [1], 2)).toEqual([-1]);

  const colors: Keyframe<string>[] = [
    { time: 0, value: '#000000', curve: 'linear' },
    { time: 1, value: '#ffffff', curve: 'linear' },
  ];
  const effect = { animation: { shapeFillColor: colors } };
  // Halfway is 127.5 per channel, which rounds to 128, or 80 in hex.
  expect(animatedColor(effect, 'shapeFillColor', 0.5, '#123456', 1)).toBe('#808080');
  expect([mixHex('#ff0000', '#0000ff', 0.5), mixHex('#000000', '#0a0b0c', 2)]).toEqual([
    '#800080',
    '#0a0b0c',
  ]);
});

// `float` has no channels at all. `JSON.parse` makes `__proto__` an own key, which a literal would
// not. The 257 keys are one above `MAX_KEYS`, and two keys may not share a time.
it.each<[string, unknown, string]>([
  ['move', [], 'Invalid animation'],
  ['move', { zoom: [] }, 'Invalid animation channel'],
  ['float', { progress: [] }, 'Invalid animation channel'],
  ['move', JSON.parse('{"__proto__": []}'), 'Invalid animation channel'],
  ['move', { progress: Array.from({ length: 257 }, (_, i) => key(i, 0)) }, 'Invalid animation channel'],
  ['move', { progress: [key(1, 0), key(1, 1)] }, 'Invalid keyframe'],
  ['move', { progress: [key(0, 1.1)] }, 'Invalid keyframe'],
  ['textStyle', { shapeFillColor: [key(0, 1)] }, 'Invalid keyframe'],
  ['move', { progress: [{ ...key(0, 0), curve: 'wild' }] }, 'Invalid keyframe'],
])('refuses keys of %s: %j', (preset, animation, message) => {
  // An Error compares the whole message; a plain string would let 'Invalid animation' match the
  // longer 'Invalid animation channel'.
  expect(() => normalizeEffect({ preset, animation })).toThrow(new Error(message));
});

it('completes keys', () => {
  expect(
    normalizeAnimation(
      { shapeFillColor: [{ time: 86400, value: '#ABCDEF', note: 1 }], shapeFillOpacity: [] },
      'shapeStyle',
    ),
  ).toEqual({ shapeFillColor: [{ time: 86400, value: '#abcdef', curve: 'linear' }], shapeFillOpacity: [] });
});

it('places keys on frames and keeps the end keys in step with simple settings', () => {
  // 1.01 s at 10 fps snaps to 1 s, then halves because 4 s of range stand for 2 s of keys.
  expect(keyframeTime({ animationDuration: 2 }, 1.01, 4, 10)).toBe(0.5);
  expect(keyframeTime({}, 9, 4, 10)).toBe(4);

  const effect = normalizeEffect({
    preset: 'zoom',
    curve: 'smooth',
    animation: { zoom: [key(0, 1), key(1.5, 2)] },
    animationDuration: 2,
  });
  setAnimationEndpoint(effect, 'zoom', 'from', 3);
  setAnimationEndpoint(effect, 'zoom', 'to', 4);
  setAnimationEndpoint(effect, 'zoom', 'to', Number.NaN);
  // The start key exists and only changes its value. No key lies at 2 s, so one is added with the
  // effect's own curve, and NaN leaves it at 4.
  expect(effect.animation!.zoom).toEqual([key(0, 3), key(1.5, 2), { time: 2, value: 4, curve: 'smooth' }]);
});
