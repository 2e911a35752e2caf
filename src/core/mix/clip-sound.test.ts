/*
 * Builds small projects and checks what the mix makes of them: which clips are heard, where they
 * lie in samples, and which effect bars shape them. Helpers fill in the usual settings, so that a
 * test names just what it is about.
 */
import { expect, test } from 'vitest';
import { testClip, testProject, WAV } from '../document/testing.ts';
import type { Layer, Project, VideoSettings } from '../records/project.ts';
import { audibleClips, clipFxBars, clipPlacement, trackAudible } from './clip-sound.ts';

/**
 * The track takes the clip's id, so a test can hide or solo one sound by listing a track with that
 * id.
 */
const sound = (id: string, video: Partial<VideoSettings> = {}, more: Partial<Layer> = {}): Layer =>
  testClip(id, { src: WAV, trackId: id, video: { muted: false, ...video }, ...more } as never);

const audible = (project: Project) => audibleClips(project).map((clip) => clip.id);

test('a clip is heard when nothing about it is silent', () => {
  // `freeze: 0` counts as held, since the check is against undefined and not for a falsy value.
  // `quiet` fails only at the last check, `volume > 0`.
  const project = testProject([
    sound('plain'),
    sound('muted', { muted: true }),
    testClip('reversed', { video: { muted: false, reverse: true } }),
    testClip('held', { video: { muted: false, freeze: 0 } }),
    sound('quiet', { volume: 0 }),
    sound('hidden', {}, { visible: false }),
    testClip('film', { video: { muted: false } }),
    testClip('silent-film', { video: { muted: false, hasAudio: false } }),
    testClip('picture'),
  ]);
  expect(audible(project)).toEqual(['plain', 'film']);
});

test('switched-off tracks and groups are silent, and a solo silences all others', () => {
  const group = testClip('group', { group: true });
  const layers = [sound('a'), sound('b'), sound('c', {}, { groupId: 'group' }), group];
  // The slice leaves out the plain group, so that its changed copy doesn't stand beside it under
  // the same id.
  const heard = (tracks: object[], change: Partial<Layer> = {}) =>
    audible(testProject([...layers.slice(0, 3), { ...group, ...change }], { tracks } as Partial<Project>));
  expect(heard([])).toEqual(['a', 'b', 'c']);
  expect(heard([{ id: 'a', visible: false }])).toEqual(['b', 'c']);
  expect(heard([], { audioMuted: true })).toEqual(['a', 'b']);
  expect(heard([{ id: 'b', solo: true }])).toEqual(['b']);
  // A solo counts even on a track without clips, so here nothing is left to hear.
  expect(heard([{ id: 'empty', kind: 'audio', solo: true }])).toEqual([]);
  const project = testProject(layers, { tracks: [{ id: 'a', name: 'a', visible: false }] });
  expect(trackAudible(project, { trackId: 'a' })).toBe(false);
});

test('a clip is placed in whole samples', () => {
  const timing = { start: 1, end: 8 };
  // At a rate of 1000, a sample is a millisecond. `once` plays 2 s of its source at double speed
  // and ends at 2000, although its timing runs to 8 s. `looping` repeats 1.5 s up to 8000.
  const project = testProject([
    sound('once', { duration: 3, start: 1, loop: false, oneShot: true, speed: 2 }, { timing }),
    sound('looping', { duration: 3, start: 1, end: 2.5, loop: true }, { timing }),
    sound('open', { duration: 3 }, { timing: { start: 2, end: null } }),
  ]);
  const placed = project.layers.map((clip) => clipPlacement(clip, project, 1000));
  expect(placed).toMatchObject([
    { start: 1000, end: 2000, period: 1000, source: { start: 1, length: 2 }, speed: 2 },
    { start: 1000, end: 8000, period: 1500, loop: true, source: { start: 1, length: 1.5 } },
    { start: 2000, end: 10_000 },
  ]);
});

test('effects are timed from the clip’s start, whichever lane they lie on', () => {
  const range = (id: string, start: number, end: number | null, effect: object, more: object = {}) => ({
    ...{ id, clipId: 'a', start, end, effect, enabled: true },
    ...more,
  });
  const lane = (id: string, effects: object[], visible = true) => ({ id, name: id, visible, effects });
  // The disabled range, the ducking bar and the range on the hidden lane drop out. `open` lies on
  // the track of `b` but is bound to `a`, which decides.
  const tracks = [
    {
      id: 'a',
      effectTracks: [
        lane('one', [
          range('eq', 3, 4, { preset: 'eq', eqLow: 6 }),
          range('off', 4, 5, { preset: 'gate' }, { enabled: false }),
          range('duck', 5, 6, { preset: 'duck' }),
        ]),
        lane('hidden', [range('unseen', 3, 4, { preset: 'gate' })], false),
      ],
    },
    { id: 'b', effectTracks: [lane('two', [range('open', 3, null, { preset: 'reverb' })])] },
  ];
  const project = { ...testProject([sound('a', {}, { timing: { start: 2, end: 9 } }), sound('b')]), tracks };
  // The clip starts at 2 s, so 3 to 4 becomes 1 to 2. The open range ends with the clip, at 9 - 2
  // = 7. Settings that a range leaves out come from the defaults.
  expect(clipFxBars(project as unknown as Project, project.layers[0]!)).toEqual([
    { type: 'eq', start: 1, end: 2, eqLowCut: 0, eqLow: 6, eqMid: 0, eqHigh: 0 },
    { type: 'reverb', start: 1, end: 7, reverbMix: 0.25, reverbSize: 0.6, reverbDamp: 0.4 },
  ]);
});
