/*
 * Opens a project at 24 fps, changes only its frame rate to 60, and checks that a blur as long as
 * its clip still fits.
 */
import { expect, test } from 'vitest';
import { clipEffects } from '#core/edits/effect-placement.ts';
import { session } from '../session/session.ts';
import { clip, openProject } from '../session/testing.ts';
import { updateCanvas } from './canvas-settings.ts';

test('another frame rate, at which a clip ends a little later, counts as no trim for its effects', () => {
  // 41.6 / 24 is about 1.733 s, between two frames; clip b begins at 42 / 24 = 1.75 s, where the
  // blur must end afterwards.
  const time = { start: 0, end: 41.6 / 24 };
  const effect = { preset: 'blur', strength: 1, speed: 1, fade: 0 } as const;
  const blur = { id: 'blur', clipId: 'a', ...time, enabled: true, effect };
  openProject([clip('a', 0, time.end), clip('b', 42 / 24, 4, { trackId: 'a' })], {
    fps: 24,
    tracks: [{ id: 'a', name: 'a', effectTracks: [{ id: 'lane', name: 'lane', effects: [blur] }] }],
  });
  updateCanvas(session.state.width, session.state.height, 60);
  const [{ segment }] = clipEffects(session.state, 'a') as [ReturnType<typeof clipEffects>[number]];
  expect([segment.end, segment.open, segment.motion]).toEqual([42 / 24, undefined, undefined]);
});
