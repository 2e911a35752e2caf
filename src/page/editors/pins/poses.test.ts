/*
 * Checks momentBefore on 20 steps: 0.5 lies only 0.2 steps past the pose at 0.49, so 0 is the
 * answer; from 0.55, 1.2 steps on, it is 0.49.
 */
import { expect, test } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { momentBefore } from './poses.ts';

test('the pose before is an earlier one, not the playhead’s own, which may lie between two frames', () => {
  const keys = [0, 0.49].map((t) => ({ t, dx: t, dy: 0 }));
  const pins = [{ id: 'pin', u: 0.5, v: 0.5, dx: 0, dy: 0, locked: false, keys }];
  const before = (moment: number) =>
    momentBefore({ ...presetEffect('pin'), pins }, { moment, start: 0, end: 21 });
  expect([0, 0.5, 0.55].map(before)).toEqual([null, 0, 0.49]);
});
