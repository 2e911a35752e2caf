/*
 * Patches one small document in several ways and checks at which times the differences between the
 * old and the new version are seen. Each row runs its operations through applyPatch and hands both
 * versions to changedTimes. A second test feeds made-up times to betterTimes, without any patch.
 */
import { expect, test } from 'vitest';
import type { StoredProject } from '../files/package.ts';
import { betterTimes, changedTimes } from './changed-times.ts';
import { applyPatch } from './patch.ts';

const clip = (id: string, start: number, end: number, src = 'a.png') => ({ id, src, timing: { start, end } });
const effects = [{ id: 'fx', at: 2, duration: 1, effect: { preset: 'blur' } }];
/**
 * The effect's `at` counts from its clip's start, so with clip b at 40 it acts from 42 to 43. The
 * voice lies under everything but is only heard, so removing it gives no time.
 */
const document = {
  layers: [clip('a', 0, 10), { ...clip('b', 40, 50), effects }, clip('voice', 0, 60, 'a.mp3')],
} as StoredProject;

// An empty list stands for two results: nothing visible changed, or, as with the hidden track,
// everything may have.
test.each<[object[], number[][]]>([
  [[{ op: 'set', clip: 'b', value: { placement: { x: 5 } } }], [[40, 50]]],
  [[{ op: 'set', clip: 'a', value: { timing: { end: 12 } } }], [[10, 12]]],
  [[{ op: 'set', effect: 'fx', value: { effect: { blurTo: 20 } } }], [[42, 43]]],
  [
    [
      { op: 'set', clip: 'a', value: { placement: { x: 5 } } },
      { op: 'set', track: 'b', value: { visible: false } },
    ],
    [],
  ],
  // An exit ends with its clip, and what was zoomed stays so.
  [[{ op: 'add', to: 'b', effect: { at: 0, duration: 1, effect: { preset: 'exit' } } }], [[49, 50]]],
  [
    [{ op: 'add', to: 'b', effect: { at: 1, duration: 1, effect: { preset: 'zoom', zoomTo: 2 } } }],
    [[41, 50]],
  ],
  [
    [
      { op: 'remove', clip: 'a' },
      { op: 'add', clip: clip('c', 20, 21) },
    ],
    [
      [0, 10],
      [20, 21],
    ],
  ],
  [
    [
      { op: 'set', clip: 'a', value: { name: 'Other' } },
      { op: 'remove', clip: 'voice' },
    ],
    [],
  ],
])('%j is seen at %j', (operations, times) => {
  const changed = changedTimes(document, applyPatch(document, operations).project);
  expect(changed.map(({ start, end }) => [start, end])).toEqual(times);
});

test('an agent hears of better times only where its frames show nothing of the change', () => {
  const changed = [{ start: 41.234, end: 43.5 }];
  // The frame at 42 lies within 41.234 to 43.5, so no advice is given. In the next case 40 and 60
  // both miss it.
  expect(betterTimes(changed, [0, 20, 42, 60])).toBeUndefined();
  expect(betterTimes(changed, [0, 20, 40, 60])).toContain('--from 41.23 --to 43.5');
});
