/*
 * These tests drive the moments of a range as the editor does: a small project is opened around
 * one effect range, its moments are read, then dragged, removed or added, and the effect is
 * checked. The edits write into the range's own effect, so a test can read `range.effect` again
 * without looking the range up. A `Moments` object is a snapshot whose `times` don't follow an
 * edit, which is why `momentsOf` is mostly called afresh before the next step.
 */
import { expect, test } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import type { Effect, EffectSegment, Keyframe, PinPose, PresetId } from '#core/records/effects.ts';
import { findSegment } from '../../session/selection-sets.ts';
import { clip, openProject } from '../../session/testing.ts';
import {
  addPoses,
  frameOf,
  type Moments,
  momentsOf,
  moveMoment,
  needsPoses,
  removeMoment,
  shiftedTime,
} from './moments.ts';

const dimensions = { width: 100, height: 100 };

/** An effect of 41 frames, at 10 a second, from the tenth on. */
function edit(preset: PresetId, fields: Partial<Effect>, end: number | null = 5.1): EffectSegment {
  const effect = { ...presetEffect(preset), ...fields };
  const range = { id: 'range', clipId: 'a', start: 1, end, enabled: true, effect };
  const shape = normalizeShape({ type: 'rectangle', ...dimensions });
  openProject([clip('a', 0, 8, { shape, dimensions })], {
    fps: 10,
    durationInFrames: 80,
    tracks: [{ id: 'a', name: 'a', effectTracks: [{ id: 'lane', name: 'lane', effects: [range] }] }],
  });
  return findSegment('range')!.seg;
}

const keys = (...times: number[]) =>
  times.map((time): Keyframe<number> => ({ time, value: 1, curve: 'linear' }));
const poses = (...times: number[]) => times.map((t): PinPose => ({ t, dx: t, dy: 0 }));
const pin = (id: string, ...times: number[]) => ({
  ...{ id, u: 0.5, v: 0.5, dx: 0, dy: 0, locked: false },
  ...(times.length && { keys: poses(...times) }),
});

/**
 * Drags as a single move, so the place the key came from and the place it is at now are the same.
 */
function drag(moments: Moments, from: number, seconds: number): number {
  const to = shiftedTime(moments, from, from, seconds);
  moveMoment(moments, from, to);
  return to;
}

test('a key goes to the frame it is dragged to, and stops beside its neighbours', () => {
  const range = edit('zoom', { animation: { zoom: keys(0, 4, 8) }, animationDuration: 8 });
  // The range was twice as long when it got its keys.
  const moments = momentsOf(range)!;
  // The motion spans 4 s while the keys are saved on a scale of 8. Time 4 is thus 2 s into a range
  // that starts at 1 s, which is frame 30 at 10 a second.
  expect([moments.times, frameOf(moments, 4)]).toEqual([[0, 4, 8], 30]);
  // 0.52 s are 1.04 on the saved scale. 5.04 lies at step 25.2 of 40 and is rounded to step 25,
  // which is 5.
  expect(drag(moments, 4, 0.52)).toBe(5);
  // One frame is 8 / 40 = 0.2 on the saved scale, so the key stops at 8 - 0.2.
  expect(drag(momentsOf(range)!, 5, 9)).toBeCloseTo(7.8);
  expect(drag(momentsOf(range)!, 0, -9)).toBe(0);
  expect(drag(momentsOf(range)!, 8, 9)).toBe(8);

  // Of a part of the motion it stays on the bar.
  const part = { ...range, start: 1.5, end: 4.1, motion: { before: 0.5, after: 1 } };
  // The bar shows seconds 0.5 to 3 of the 4 s of motion. On the saved scale of 8 these are the
  // limits 1 and 6.
  Object.assign(range.effect, { animation: { zoom: keys(4) } });
  expect([-9, 9].map((seconds) => drag(momentsOf(part)!, 4, seconds))).toEqual([1, 6]);
});

test('an open range ends with the project, wherever its bar does', () => {
  const moments = momentsOf(
    edit('zoom', { animation: { zoom: keys(0, 6.9) }, animationDuration: 6.9 }, null),
  )!;
  // From frame 10 to the project's last frame, 79, the span is 6.9 s, though the clip itself would
  // reach 8 s.
  expect(frameOf(moments, 6.9)).toBe(79);
});

test('the keys of a look are one moment on all its channels', () => {
  const animation = {
    shapeFillOpacity: keys(0, 2),
    shapeStrokeOpacity: keys(0, 2),
    shapeDashOffset: keys(2),
  };
  const range = edit('shapeStyle', { animation, animationDuration: 4 });
  const moments = momentsOf(range)!;
  expect(moments.times).toEqual([0, 2]);
  drag(moments, 2, 1);
  // The channel that had a single key is moved along with the two that have more.
  expect(Object.values(range.effect.animation!).map((list) => list.at(-1)!.time)).toEqual([3, 3, 3]);
  removeMoment(momentsOf(range)!, 3);
  // A channel goes with its last key, and the whole `animation` goes with its last channel.
  expect(Object.keys(range.effect.animation!)).toEqual(['shapeFillOpacity', 'shapeStrokeOpacity']);
  removeMoment(momentsOf(range)!, 0);
  expect(range.effect).not.toHaveProperty('animation');
});

test('poses of one moment move, go and come together, and stay as they are', () => {
  const pins = [pin('a', 0, 0.5, 1), pin('b', 0.5004, 1), { ...pin('c'), locked: true }];
  const range = edit('pin', { pins, pinControl: 'keys' });
  // 0.5 and 0.5004 are less than 0.001 apart, so they count as one moment, named by the earlier.
  expect(momentsOf(range)!.times).toEqual([0, 0.5, 1]);
  // Poses are saved as shares of the span: 1 s of 4 s adds 0.25.
  expect(drag(momentsOf(range)!, 0.5, 1)).toBe(0.75);
  removeMoment(momentsOf(range)!, 1);
  expect(range.effect.pins!.map((each) => each.keys?.map(({ t }) => t))).toEqual([
    [0, 0.75],
    [0.75],
    undefined,
  ]);
  // Each pin's own offset now equals that of its last remaining pose. The pin without poses keeps
  // 0.
  expect(range.effect.pins!.map(({ dx }) => dx)).toEqual([0.5, 0.5004, 0]);
  expect(addPoses(momentsOf(range)!, 1.5)).toBe(true);
  const [first, second] = range.effect.pins!.map((each) => each.keys);
  // 1.5 s of 4 s is 0.375, halfway between the poses at 0 and 0.75, hence half of 0.5.
  expect(first![1]).toEqual({ t: 0.375, dx: 0.25, dy: 0 });
  // Before a pin's first pose that pose already holds, so its offset is taken over unchanged.
  expect(second![0]).toEqual({ t: 0.375, dx: 0.5004, dy: 0 });
});

test('a pin whose last pose is deleted is at rest', () => {
  const range = edit('pin', { pins: [{ ...pin('a', 0.5), dx: 0.5 }], pinControl: 'keys' });
  removeMoment(momentsOf(range)!, 0.5);
  expect(range.effect.pins).toEqual([pin('a')]);
});

test('neighbouring poses of a long range stay apart', () => {
  const step = 1 / 2000;
  const viewKeys = [0, step, 2 * step].map((t) => ({ t, zoom: 1, x: 0.5, y: 0.5 }));
  const range = edit('frameZoom', { viewKeys });
  // With 2000 steps the tolerance is 0.5 / 2000 = 0.00025, half a step. At 0.001 all three keys
  // would match and be removed together.
  const moments = { ...momentsOf(range)!, steps: 2000 };
  removeMoment(moments, step);
  expect(range.effect.viewKeys).toHaveLength(2);
});

test('simple settings have no poses to show', () => {
  const range = edit('pin', { pins: [pin('a', 0, 1)], pinControl: 'style' });
  // The pin does have poses, but they don't count while the simple settings drive it.
  expect([momentsOf(range)!.times, needsPoses(range)]).toEqual([[], true]);
  expect(momentsOf(edit('zoom', {}, 1.1))).toBe(null);
});
