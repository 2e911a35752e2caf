import { expect, test } from 'vitest';
import { savable, testClip, WAV } from '#core/document/testing.ts';
import { session } from '../session.ts';
import { clip, layer, openProject } from '../testing.ts';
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
  expect(ranges).toEqual(
    expect.arrayContaining([
      ['duck', 2, 9],
      ['float', 4, 5],
    ]),
  );
});
