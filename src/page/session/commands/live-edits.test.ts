/*
 * Runs editing helpers against the shared `session`, which each test loads through `openProject`.
 * The helpers change it in place, and the tests read history, fonts or the current frame back from
 * it. Seeking is checked by frame numbers, so the expected values depend on the project's frame
 * rate.
 */
import { expect, test, vi } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { commitLater, stepHistory } from '../history/history.ts';
import { session } from '../session.ts';
import { clip, layer, openProject } from '../testing.ts';
import { addFont, removeFont, seekSide, seekToClip } from './live-edits.ts';

test('what is typed in one go is one step, and undo takes back all of it', async () => {
  vi.useFakeTimers();
  openProject([clip('t', 0, 2, { text: normalizeText({ content: 'a' }) })]);
  for (const content of ['ab', 'abc', 'abcd']) {
    layer('t').text = normalizeText({ content });
    commitLater();
    vi.advanceTimersByTime(400);
  }
  // The pauses of 400 ms are too short to end the step, so history still holds just the opening
  // state.
  expect(session.history).toHaveLength(1);
  stepHistory(-1);
  await vi.runAllTimersAsync();
  // Undo first stores the pending text as a second entry, then steps back to 'a'. The entry stays
  // for redo, and the timers run above add no third.
  expect([layer('t').text!.content, session.history.length]).toEqual(['a', 2]);
  vi.useRealTimers();
});

test('a font that the document refuses changes nothing', () => {
  openProject([clip('a', 0, 2)]);
  const font = { id: 'userfont-1', name: 'Mine', src: 'data:font/ttf;base64,AAAA' };
  addFont(font);
  // The list with the repeated id is checked before it is assigned, so the throw leaves the first
  // font alone in place.
  expect(() => addFont(font)).toThrow();
  expect(session.state.fonts).toEqual([font]);
  removeFont(font.id);
  expect(session.state).not.toHaveProperty('fonts');
});

// At 24 frames a second these began on frames 49, 193 and 195.
test.each([
  [49 / 24, 123],
  [193 / 24, 483],
  [195 / 24, 488],
])('the playhead shows a clip that begins in the middle of a frame, at %f s', (start, frame) => {
  // At 60 frames a second the starts fall on 122.5, 482.5 and 487.5. Rounding down would show a
  // frame from before the clip begins.
  openProject([clip('a', start, 20)], { fps: 60 });
  seekToClip(layer('a'));
  expect(session.frame).toBe(frame);
});

test('of a clip in a group that was cut, the playhead goes to what shows', () => {
  const cut = { group: true, groupTrimmed: true, groupOrigin: 0, groupSpeed: 1 } as const;
  openProject([clip('g', 2, 4, cut), clip('a', 0, 6, { groupId: 'g' })], {
    tracks: [
      { id: 'g', name: 'g' },
      { id: 'a', name: 'a', groupId: 'g' },
    ],
  });
  seekToClip(layer('a'));
  expect(session.frame).toBe(60);
  const frames = [0, 3, 5].map((start) => {
    const range = { id: 'e', clipId: 'a', start, end: 6, enabled: true, effect: presetEffect('zoom') };
    return (['from', 'to'] as const).map((side) => {
      seekSide(range, side);
      return session.frame;
    });
  });
  // At 30 frames a second the group shows seconds 2 to 4, frames 60 to 119. A range from 0 to 6 is
  // narrowed to that, and one from 3 begins at 90. The range from 5 to 6 misses the shown part
  // entirely, so it keeps its own frames, 150 to 179. The end is exclusive, hence the last frame
  // is one less.
  expect(frames).toEqual([
    [60, 119],
    [90, 119],
    [150, 179],
  ]);
});
