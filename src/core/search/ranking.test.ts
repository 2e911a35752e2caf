/*
 * Checks which moments of a film are sampled as stills, and how entries are ranked by their best
 * vector.
 */
import { expect, test } from 'vitest';
import { normalize, rankEntries } from './ranking.ts';
import { videoStillTimes } from './stills.ts';

test.each([
  [[2], [0.25, 0.75, 1.25, 1.75]],
  [
    [1, { fps: 2 }],
    [0.25, 0.75],
  ],
  [[0], [0]],
] as [Parameters<typeof videoStillTimes>, number[]][])('stills of %o', (args, times) => {
  expect(videoStillTimes(...args)).toEqual(times);
});

test('long films have fewer stills', () => {
  const [short, longer] = [videoStillTimes(32), videoStillTimes(32.5)];
  // At 32.5 s the 16 stills lie 2.03125 s apart, the first at half of that, rounded to
  // milliseconds.
  expect([short.length, longer.length, longer[0]]).toEqual([32, 16, 1.016]);
});

test('a film ranks as its best still, and equals by their id', () => {
  // The zeros make sure that `normalize` finds all 256 components it reads.
  const towards = (...parts: number[]) => normalize([...parts, ...new Array(300).fill(0)]);
  const still = (time: number | null, ...parts: number[]) => ({ time, vector: towards(...parts) });
  const entries = [
    { id: 'b', vectors: [still(null, 1, 1)] },
    { id: 'a', vectors: [still(null, 1, 1)] },
    { id: 'film', vectors: [still(1, 0, 1), still(2, 1), still(3, 1)] },
    { id: 'unseen', vectors: [] },
  ];
  const ranked = rankEntries(towards(1), entries);
  // Stills 2 and 3 both score 1, and the earlier stays because only a higher score replaces it.
  expect(ranked.map(({ id, best }) => [id, best.time])).toEqual([
    ['film', 2],
    ['a', null],
    ['b', null],
  ]);
  expect(rankEntries(towards(1), entries, { limit: 1 })).toHaveLength(1);
  // A zero vector is returned undivided, since dividing by its length would give NaN.
  expect(normalize(new Float32Array(256)).every((part) => part === 0)).toBe(true);
});
