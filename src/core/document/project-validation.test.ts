/*
 * Pins the exact output of the structural check: which problems it finds, in which order, how each
 * one is located and what is counted. Small builders supply the ordinary fields, so that a table
 * row spells out little more than what is wrong. The remaining tests cover the conversion of `at`
 * and `duration` into timeline seconds, and the sounds and files that are counted before they
 * exist.
 */
import { describe, expect, it } from 'vitest';
import { absoluteEffectRanges, validateProjectStructure } from './project-validation.ts';

/**
 * Errors become strings in the order they were reported, so swapping two checks in the validator
 * breaks the tables even when it finds the same problems.
 */
const problems = (document: object, media = {}) =>
  validateProjectStructure(document, { media: new Map(Object.entries(media)) }).errors.map(
    ({ path, message }) => `${path}: ${message}`,
  );
const clip = (fields: object) => ({ id: 'a', src: 'a.png', ...fields });
const lane = (...effects: object[]) => [{ id: 't', effectTracks: [{ id: 'fx', effects }] }];

// `null` is read as an empty document, so it fails for its missing layers. In the last row `luts`
// is wrong too, but `fonts` is looked at first and ends the check.
it.each([
  [null, 'layers must be an array'],
  [{ layers: [], tracks: {} }, 'tracks must be an array'],
  [{ layers: [], luts: 1, fonts: 1 }, 'fonts must be an array'],
])('stops at once for %j', (spec, message) => {
  const { ok, errors, counts } = validateProjectStructure(spec);
  expect([ok, errors.map((error) => error.message), counts]).toEqual([
    false,
    [message],
    { clips: 0, tracks: 0, assets: 0 },
  ]);
});

// In the id case the fifth clip has no id and is given `layer-5`, so the sixth, which writes that
// id itself, is the duplicate. The second clip has no track, falls back on its own id `a b`, and
// is reported for both.
it.each<[name: string, document: object, problems: string[]]>([
  [
    'the document',
    {
      layers: [],
      width: 63,
      fps: 0,
      scenes: [{}],
      assetFolders: ['', 'a'],
      assets: [{ id: 'x', folder: '../a' }],
    },
    [
      'assetFolders.0: Invalid asset folder',
      'assets.0.folder: Invalid asset folder',
      'width: Canvas size must be an integer from 64 to 4096',
      'fps: Frame rate must be a positive integer',
      'scenes: Invalid scene',
    ],
  ],
  [
    'a length, which scenes are not to blame for',
    { layers: [], duration: -1, durationInFrames: 'x', scenes: [{ id: 's', name: 'S', start: 0, end: 3 }] },
    [
      'duration: The length of the project is a number of seconds',
      'durationInFrames: The length of the project is a whole number of frames',
    ],
  ],
  [
    'nested scenes',
    {
      layers: [],
      assets: [
        { id: 'x', scene: { layers: [null] } },
        { id: 'y', scene: { layers: [], assets: [{ scene: {} }] } },
      ],
    },
    ['assets.0.scene: Expected an object', 'assets.1.scene: Nested scene assets are not supported'],
  ],
  [
    'ids',
    {
      layers: [1, clip({ id: 'a b' }), clip({}), clip({}), { src: 'x' }, clip({ id: 'layer-5' })],
      tracks: [{}],
      fonts: [{}],
    },
    [
      'layers.0: Expected an object',
      'layers.1: Invalid id',
      'layers.3: Duplicate id: a',
      'tracks.0: Missing id',
      'fonts.0: Missing id',
      'layers.1.id: Invalid id',
      'layers.1.trackId: Invalid trackId',
      'layers.3.id: Duplicate generated id: a',
      'layers.5.id: Duplicate generated id: layer-5',
    ],
  ],
  [
    'clips',
    {
      layers: [
        { id: 'empty' },
        { id: 'text', text: { fontFamily: 'userfont-1', runs: [{ fontFamily: 'userfont-2' }] } },
        clip({ effects: {} }),
        clip({ id: 'b', timing: { start: 3, end: 2 } }),
        { id: 'g', group: 1 },
      ],
    },
    [
      'groups: Invalid group flag: g',
      'layers.0.src: Missing media source',
      'layers.1.text.fontFamily: Missing project font',
      'layers.1.text.runs.0.fontFamily: Missing project font',
      'layers.2.effects: effects must be an array',
      'layers.3.timing: Invalid time range',
    ],
  ],
  [
    'lanes',
    {
      layers: [clip({ trackId: 't', timing: { start: 1, end: 2 } }), clip({ id: 'b' })],
      tracks: lane(
        { id: 'r', clipId: 'a', start: 0.99, end: 2 },
        { id: 's', clipId: 'a', start: 0.98, end: 2 },
        { id: 't', clipId: 'b' },
        { id: 'u', clipId: 'none' },
        { id: 'v', at: 1, duration: 0 },
        { id: 'w', clipId: 'a', start: -1, preRoll: true },
        { id: 'x', start: { toString: 1, valueOf: 1 }, duration: 1 },
      ),
    },
    [
      'effects.s: Effect lies outside its clip',
      'effects.t: Clip belongs to another track',
      'effects.u: Unknown clipId',
      'effects.v: at must be a number of seconds and duration a positive number',
      'effects.w: Invalid time range',
      'effects.x: Invalid time range',
    ],
  ],
])('reports every problem of %s', (_, document, expected) => {
  // At the default 30 frames a second, clip `a` of the lane case starts on frame 30. An effect at
  // 0.99 lies at 29.7 and rounds to 30, so it passes; 0.98 gives 29.4, rounds to 29 and is
  // outside.
  expect(problems(document)).toEqual(expected);
});

it('says where a problem lies and what would be allowed', () => {
  // The effect begins at 0 while its clip begins at 1 and has no end, hence the allowed range with
  // `end` null. The font problem comes first because the lists are checked for ids before the
  // clips are.
  const { errors } = validateProjectStructure({
    layers: [clip({ trackId: 'a b', timing: { start: 1 }, effects: [{ id: 'r', start: 0, end: 1 }] })],
    fonts: [{ id: 'f' }, { id: 'f' }],
  });
  expect(errors.map((error) => JSON.stringify(error))).toEqual([
    '{"code":"VALIDATION_ERROR","path":"fonts.1","field":"fonts.1","value":{"id":"f"},"allowed":"Duplicate id: f","layerId":"f","message":"Duplicate id: f"}',
    '{"code":"VALIDATION_ERROR","path":"layers.0.trackId","field":"trackId","value":"a b","allowed":"Invalid trackId","layerId":"a","message":"Invalid trackId"}',
    '{"code":"VALIDATION_ERROR","path":"layers.0.effects.0","field":"timing","value":{"start":0,"end":1},"allowed":{"start":1,"end":null},"layerId":"a","effectId":"r","message":"Effect lies outside its clip"}',
  ]);
});

describe('the short form of effect ranges', () => {
  it('counts from the start of the clip', () => {
    // The first clip starts at 2, so `at` 1 becomes 3; the second starts at 3.5 and gets 4.5 to
    // 6.5. The lane finds the first clip under its generated id `layer-1`, and an unknown clip
    // counts from 0.
    const document = {
      layers: [
        { timing: { start: 2 }, effects: [{ at: 1, effect: 1 }] },
        { timing: { start: 3.5 }, effects: [{ at: 1, duration: 2 }, { duration: 'x' }] },
      ],
      tracks: lane({ clipId: 'layer-1', duration: 1 }, { clipId: 'none', at: 1 }),
    };
    const { layers, tracks } = absoluteEffectRanges<{ layers: unknown[]; tracks: unknown }>(document);
    expect(layers).toEqual([
      { timing: { start: 2 }, effects: [{ effect: 1, start: 3 }] },
      { timing: { start: 3.5 }, effects: [{ start: 4.5, end: 6.5 }, { duration: 'x' }] },
    ]);
    expect(tracks).toEqual(lane({ clipId: 'layer-1', start: 2, end: 3 }, { clipId: 'none', start: 1 }));
  });

  it('leaves other documents as they are', () => {
    const document = { layers: [{ effects: [{ start: 1 }] }] };
    expect(absoluteEffectRanges(document)).toBe(document);
  });
});

it('counts the sounds and files that the editor will add', () => {
  const media = new Map([['v.mp4', { video: true, audio: true }]]);
  const count = (...layers: object[]) => validateProjectStructure({ layers }, { media }).counts;
  const video = { id: 'v', src: 'v.mp4' };
  // The film and its split-off sound make two clips on the tracks `v` and `v-audio`, and the
  // library gets both the file and its sound.
  expect(count(video)).toEqual({ clips: 2, automaticAudioClips: 1, tracks: 2, assets: 2 });
  // Muting keeps the sound from becoming a clip, but the library still counts it. The text adds a
  // track and no clip.
  expect(count({ ...video, video: { muted: true } }, { id: 't', text: {} })).toEqual({
    clips: 1,
    automaticAudioClips: 0,
    tracks: 2,
    assets: 2,
  });
  const saved = { ...video, dimensions: { width: 4, height: 2 }, video: { duration: 4 } };
  expect(count(saved)).toMatchObject({ clips: 1, automaticAudioClips: 0 });
  // The clip `v-audio` already holds the sound. Both sources lead to the file `v.mp4`, which is
  // counted once together with its sound.
  expect(count(video, { id: 'v-audio', src: 'v.mp4#audio' })).toMatchObject({
    clips: 2,
    automaticAudioClips: 0,
    assets: 2,
  });
});
