/*
 * Splits a 10 s clip at each frame inside it and expects the parts to play the same pictures and
 * sound as the whole, at several speeds and backwards. A second test places an effect on clips of
 * a single frame.
 */
import { expect, test } from 'vitest';
import { moveVideoClip } from '../clips/clips.ts';
import { testClip, testProject } from '../document/testing.ts';
import { constrainEffectRange } from '../effects/time-range.ts';
import type { VideoSettings } from '../records/project.ts';
import { splitVideoClip } from './clip-cuts.ts';
import { expectSamePlayback, playback } from './testing-playback.ts';

test.each<[string, Partial<VideoSettings>]>([
  ['at its own speed', { speed: 1 }],
  ['slowed', { speed: 0.5 }],
  ['faster', { speed: 1.5 }],
  ['backwards', { reverse: true }],
  ['to the end of a file that ends between two frames', { speed: 1, duration: 20.02, end: 20.02 }],
  ['backwards from such an end', { reverse: true, duration: 20.02, end: 20.02 }],
])('a clip that plays %s shows and sounds the same wherever it is split', (_, fields) => {
  const video = { loop: false, muted: false, start: 0, end: 20, ...fields };
  const clip = testClip('a', { trackId: 'a', timing: { start: 0, end: 10 }, video });
  const whole = testProject([clip]);
  for (let frame = 1; frame < 300; frame++) {
    const parts = splitVideoClip(whole.layers[0]!, frame / 30, 30, 'b');
    expectSamePlayback('splitClip', whole, testProject(parts));
    // Edits of the whole timeline round its times to microseconds.
    const rounded = moveVideoClip(parts[0], Math.round(1e6 / 3) / 1e6);
    const { pictures, sound } = playback(testProject([rounded]), rounded) ?? {};
    expect(pictures?.length ?? frame).toBe(frame);
    if (sound) expect(sound.samples).toBe(frame * 1600);
  }
});

test('a clip of one frame keeps its effects wherever it lies', () => {
  for (let frame = 0; frame < 299; frame++) {
    // Rounding makes some of these clips a little shorter than a frame: frame 2 lasts from
    // 0.066667 to 0.1 s. The effect must still fill it exactly.
    const start = Math.round((frame / 30) * 1e6) / 1e6;
    const timing = { start, end: Math.round(((frame + 1) / 30) * 1e6) / 1e6 };
    expect(constrainEffectRange({ start: 0, end: 1 }, { timing }, 10, 30, 'move')).toEqual(timing);
  }
});
