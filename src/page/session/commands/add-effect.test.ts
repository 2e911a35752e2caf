/*
 * Checks which range addEffectToClip gives a new effect, from the clip, the preset and the time
 * asked for. The ranges are read back from the lanes of the tracks, where placing an effect puts
 * them.
 */
import { expect, test } from 'vitest';
import { savable, testClip, WAV } from '#core/document/testing.ts';
import { session } from '../session.ts';
import { clip, layer, openProject, track } from '../testing.ts';
import { addEffectToClip } from './add-effect.ts';

test('an effect on a sound lasts as long as the sound, a motion a moment', () => {
  const sound = testClip('music', { src: WAV, trackId: 'music', timing: { start: 2, end: 9 }, video: {} });
  openProject([clip('photo', 1, 6), { ...sound, src: WAV }]);
  addEffectToClip(layer('music'), 'duck', 7.5);
  addEffectToClip(layer('photo'), 'float', 4);
  const ranges = savable(session.state).tracks!.flatMap(({ effectTracks = [] }) =>
    effectTracks.flatMap(({ effects }) =>
      effects.map(({ effect, start, end }) => [effect.preset, start, end]),
    ),
  );
  // The sound's range is 7 s long, its whole clip, so it begins at 2 although 7.5 was asked for.
  // The motion keeps its 4 and lasts one second.
  expect(ranges).toEqual(
    expect.arrayContaining([
      ['duck', 2, 9],
      ['float', 4, 5],
    ]),
  );
});

test('in a part of a cut group an effect begins where its clip shows', () => {
  const cut = { group: true, groupTrimmed: true, groupOrigin: 0, groupSpeed: 1 } as const;
  openProject([clip('g', 2, 4, cut), clip('a', 0, 6, { groupId: 'g' })], {
    tracks: [
      { id: 'g', name: 'g' },
      { id: 'a', name: 'a', groupId: 'g', effectTracks: [] },
    ],
  });
  for (const time of [0, 5]) addEffectToClip(layer('a'), 'float', time);
  const starts = track('a').effectTracks!.flatMap(({ effects }) => effects.map(({ start }) => start));
  // The group shows its member only from 2 to 4. Time 0 moves up to 2, and time 5 back to the last
  // frame before 4.
  expect(starts).toEqual([2, expect.closeTo(4 - 1 / 30)]);
});
