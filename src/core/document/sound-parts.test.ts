/*
 * Runs the two halving searches on 3000 items, with checks that count their own calls. The first
 * doubts entries competing for shared room, the second a single wrong value deep in a record. Both
 * assert what is kept and that the count stays far below one check per item.
 */
import { expect, test } from 'vitest';
import { soundEntry, soundTogether } from './sound-parts.ts';

const ROOM = 256;

test('finds in few checks which clips of a full track keep their effects', () => {
  const clips = Array.from({ length: 3000 }, (_, index) => ({
    id: `caption-${index}`,
    // Every second clip lies on a track with room.
    trackId: index % 2 ? 'captions' : 'pictures',
    ...(index % 20 && { effects: index % 2 ? ['enter', 'exit'] : [] }),
  }));
  // The 1500 caption clips bring 3000 effects, so room for 256 is used up by 128 of them.
  const effectsOf = (list: unknown[]) =>
    (list as typeof clips).flatMap((clip) => (clip.trackId === 'captions' && clip.effects) || []).length;
  let checks = 0;
  const kept = soundTogether(
    clips.toSorted((a, b) => a.trackId.localeCompare(b.trackId)),
    (list) => {
      checks++;
      return effectsOf(list) <= ROOM;
    },
  );
  expect(kept).toHaveLength(clips.length);
  expect(effectsOf(kept)).toBe(ROOM);
  expect(checks).toBeLessThan(150);
});

test('finds in few checks the wrong one of thousands of fields', () => {
  const effect = Object.fromEntries(Array.from({ length: 3000 }, (_, index) => [`field${index}`, index]));
  let checks = 0;
  // Halving 3000 fields takes about 12 steps of at most two checks each.
  const sound = soundEntry({ id: 'clip', effect }, (entry) => {
    checks++;
    return !JSON.stringify(entry).includes(':2000');
  });
  const { field2000: _, ...others } = effect;
  expect(sound).toEqual({ id: 'clip', effect: others });
  expect(checks).toBeLessThan(40);
});
