import { expect, test } from 'vitest';
import { savable, testClip, WAV } from '#core/document/testing.ts';
import type { EffectId } from '#core/effects/effect-defaults.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { selectTogether } from '../selection.ts';
import { effectSelection } from '../selection-sets.ts';
import { session } from '../session.ts';
import { clip, layer, openProject } from '../testing.ts';
import { addEffectToClip, addEffectToPicked } from './add-effect.ts';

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

test('an effect goes on every picked clip that it suits, where each one needs it, as one step', () => {
  const addTo = (ids: string[], preset: EffectId, seconds = 0) => {
    const title = clip('title', 0, 4, { text: normalizeText({ content: 'A' }) });
    openProject([clip('a', 0, 2), clip('b', 2, 5), title]);
    session.frame = seconds * session.state.fps;
    selectTogether(ids.map(layer));
    addEffectToPicked(preset);
    expect(session.historyIndex).toBe(1);
    return session.state.tracks!.flatMap(({ effectTracks = [] }) =>
      effectTracks.flatMap(({ effects }) => effects.map(({ clipId, start, end }) => [clipId, start, end])),
    );
  };
  const entrances = addTo(['b', 'title', 'a'], 'enter');
  expect(entrances.sort()).toEqual([
    ['a', 0, 0.5],
    ['b', 2, 2.5],
    ['title', 0, 0.5],
  ]);
  // The new ranges are picked together.
  expect([effectSelection().length, session.selectedId]).toEqual([3, 'a']);
  const floats = addTo(['a', 'b'], 'float', 3);
  expect(floats).toEqual([
    ['a', 0, 1],
    ['b', 3, 4],
  ]);
  const styled = addTo(['title', 'a'], 'textStyle');
  expect(styled.map(([id]) => id)).toEqual(['title']);
});
