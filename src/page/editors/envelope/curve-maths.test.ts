/*
 * Pins the arithmetic behind the curve editor: heights to values and back, adding and moving
 * points, and bending segments. The edits return new arrays, so the tests can share one `curve`.
 */
import { expect, test } from 'vitest';
import type { VolumeKey } from '#core/records/project.ts';
import { freeTime } from '../../inspector/video/sound-curves.ts';
import {
  bendSegment,
  curveValueAt,
  heightOf,
  insertPoint,
  movePoint,
  straighten,
  valueAtHeight,
} from './curve-maths.ts';

const curve: VolumeKey[] = [
  { time: 1, volume: 1, bend: 0.4 },
  { time: 3, volume: 0.1 },
  { time: 3.02, volume: 0.5, curve: 'smooth' },
  { time: 5, volume: 1 },
];

// A pitch height of 0.5 - 3.4 / 24 stands for 3.4 semitones, which snap to 3. The volume height
// 0.985 is past the limit of silence, so it gives 0.
test.each([
  ['volume', 0, true, 2],
  ['volume', 0.13, true, 1],
  ['volume', 0.13, false, expect.closeTo(1.004, 3)],
  ['volume', 0.985, true, 0],
  ['pitch', 0.5 - 3.4 / 24, true, 3],
  ['pitch', 0.5 - 3.4 / 24, false, 3.4],
  ['pitch', 1, true, -12],
] as const)('%s at the height %d, snapping %s, is %s', (kind, height, snaps, value) => {
  expect(valueAtHeight(kind, height, snaps)).toEqual(value);
});

test('a value stands at its height', () => {
  expect([heightOf('volume', 2), heightOf('volume', 0), heightOf('pitch', -12)]).toEqual([0, 1, 1]);
  expect(heightOf('volume', 1)).toBeCloseTo(0.131, 3);
});

test('a new point changes nothing that is heard, and a full curve takes none', () => {
  const added = insertPoint('volume', curve, 2)!;
  // Second 2 lies between the points at 1 and 3. The new point takes over the bend of the one
  // before it, so both halves stay bowed.
  expect(added.index).toBe(1);
  expect(added.points[1]).toMatchObject({ bend: 0.4 });
  expect(curveValueAt('volume', added.points, 2)).toBeCloseTo(curveValueAt('volume', curve, 2), 4);
  // An empty curve has no point to take a shape from, and its flat volume is 1.
  expect(insertPoint('volume', [], 2)).toEqual({ points: [{ time: 2, volume: 1 }], index: 0 });
  const full = Array.from({ length: 64 }, (_, time) => ({ time, volume: 1 }));
  expect(insertPoint('volume', full, 2)).toBeNull();
});

test('points stay apart, the outer ones reach the clip’s ends', () => {
  const free = (index: number, time: number) => freeTime(curve, index, time, 8);
  // Between neighbours at 1 and 3.02 a gap of 0.01 is kept on each side.
  expect([free(0, -1), free(3, 99), free(1, 99), free(1, 0)]).toEqual([0, 8, 3.01, 1.01]);
  // There is less room than two gaps need.
  const close = curve.toSpliced(1, 0, { time: 3, volume: 1 });
  expect(freeTime(close, 2, 99, 8)).toBe(3.015);
  // The clip was shortened to two seconds.
  expect(freeTime(curve, 3, 2, 2)).toBe(3.02);
  // Only time and volume are replaced; the bend stays with its point.
  expect(movePoint('volume', curve, 0, { time: 0, value: 2 })[0]).toEqual({ time: 0, volume: 2, bend: 0.4 });
});

test('a pull of a third of the height bends a segment all the way', () => {
  // A smooth segment counts as bend 0, and the pull replaces `curve` with `bend`.
  expect(bendSegment(curve, 2, 1 / 3)[2]).toEqual({ time: 3.02, volume: 0.5, bend: 1 });
  // 0.4 less 0.4 is 0, which is stored as no bend at all.
  expect(bendSegment(curve, 0, -0.4 / 3)[0]).not.toHaveProperty('bend');
  expect(straighten(curve, 2)[2]).toEqual({ time: 3.02, volume: 0.5 });
});
