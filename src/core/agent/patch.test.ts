/*
 * Runs applyPatch from outside: one operation or a list goes in with a project, and the tests look
 * at the project that comes out, the lines in `changed`, or the error with its details. The first
 * helpers build a small project and check that a patch leaves its input alone and gives a result
 * that can be saved. Many tests write their documents by hand in the short stored form, without
 * tracks, ends or sizes, because the operations must cope with what is left out. Some take the
 * result on through expandAgentProject and normalizeProject, to see it as the editor opens it.
 * partedSounds and describeChanges are given the documents before and after a patch.
 */
import { describe, expect, test } from 'vitest';
import { normalizeProject } from '../document/project.ts';
import { absoluteEffectRanges } from '../document/project-validation.ts';
import { PNG, savable, testClip, testProject } from '../document/testing.ts';
import { createGroup, splitGroup } from '../edits/groups/group-edit.ts';
import { setSceneMembership } from '../edits/scenes/scene-edit.ts';
import { zoomScaleAt } from '../effects/motion/motion.ts';
import { normalizeShape } from '../graphics/shape/shapes.ts';
import { normalizeText } from '../graphics/text/text.ts';
import type { Layer, Project } from '../records/project.ts';
import { expandAgentProject } from './agent-project.ts';
import { playingFile } from './clip-media.ts';
import { applyPatch } from './patch.ts';
import { withEffectIds } from './patch-records.ts';
import { partedSounds } from './patch-sounds.ts';
import { describeChanges } from './patch-summary.ts';

/**
 * Yields a timing in seconds of the film, to be spread into a clip or used as the value of a set.
 * The `at` of an operation is something else: a single time.
 */
const at = (start: number, end: number | null) => ({ timing: { start, end } });
/**
 * Ranges made here count in seconds of the film, not of the clip: fb from 3 to 4 covers the first
 * second of clip b, which starts at 3.
 */
const range = (id: string, clipId: string, start: number, end: number) => ({
  id,
  clipId,
  start,
  end,
  effect: { preset: 'fade' },
  enabled: true,
});

/** Two clips on one track with an effect each, a third behind it, and a group of one. */
const project = () =>
  testProject(
    [
      testClip('back', at(0, 10)),
      testClip('a', { ...at(0, 2), trackId: 't' }),
      testClip('b', { ...at(3, 5), trackId: 't' }),
      testClip('g', { ...at(0, 10), group: true }),
      testClip('member', { ...at(1, 2), groupId: 'g', trackId: 'inner' }),
    ],
    {
      tracks: [
        { id: 'back', name: 'Back' },
        {
          id: 't',
          name: 'T',
          effectTracks: [
            { id: 'fx', name: 'FX', effects: [range('fa', 'a', 0, 1), range('fb', 'b', 3, 4)] },
            { id: 'off', name: 'Off', visible: false, effects: [range('fh', 'a', 0, 1)] },
          ],
        },
        { id: 'g', name: 'G' },
        { id: 'inner', name: 'Inner', groupId: 'g' },
      ] as Project['tracks'],
    },
  );

/**
 * The exclamation mark is for the types alone. An id that is missing still gives undefined, and a
 * test then fails where it reads a property.
 */
const clip = (document: Project, id: string) => document.layers.find((layer) => layer.id === id)!;
const trackIds = (document: Project) => document.tracks!.map((track) => track.id);

/** Applies operations; what comes out must be a document that opens, and what went in must stay. */
function patched(operations: unknown, document = project()) {
  // The input is kept as text before the patch and compared afterwards, so that an edit which
  // reaches into an object shared with the input is noticed.
  const before = JSON.stringify(document);
  const result = applyPatch(document, operations);
  expect(JSON.stringify(document)).toBe(before);
  // Called for the errors that it may throw. What the helper returns is the plain result of the
  // patch, not this converted form.
  savable(absoluteEffectRanges(result.project));
  return result;
}

test('a clip that shows the beginning of a long film shows the same backwards, and stays with its sound', () => {
  const timing = { start: 1, end: 5 };
  const film = { id: 'film', src: 'a.mp4', timing, video: { duration: 60, start: 0, end: 60, loop: false } };
  const document = {
    layers: [film, { ...film, id: 'film-audio', src: 'a.mp4#audio' }],
  } as unknown as Project;
  // Changes the film and leaves its sound to the patch. After a bare reverse partedSounds must
  // find nothing; where a speed or a range is written as well, it must report one sound.
  const turned = (more = {}) => {
    const operation = { op: 'set', clip: 'film', value: { video: { reverse: true, ...more } } };
    const { project: after } = applyPatch(document, operation);
    expect(partedSounds(document, after)).toHaveLength(Object.keys(more).length ? 1 : 0);
    return clip(after, 'film').video;
  };
  // The clip shows 4s of a film of 60s. Reversing the whole range would begin with the film's last
  // pictures, so the range must shrink to 0–4. At speed 2 the same 4s use 8s of the file. A range
  // that the patch writes itself stays as written.
  expect(turned()).toMatchObject({ start: 0, end: 4, reverse: true });
  expect(turned({ speed: 2 })).toMatchObject({ start: 0, end: 8 });
  expect(turned({ start: 10, end: 14 })).toMatchObject({ start: 10, end: 14 });
});

// The film starts at its second 5, so the zoom at 2–3 lies on the seconds 7 to 8 of the file. When
// the film starts at 6, these are shown at 1–2 and the effect goes there. When it starts at 30,
// they are no longer shown, and the effect keeps its time.
test.each([
  ['a little later', { start: 6, end: 9 }, [1, 2]],
  ['with another part of its file', { start: 30, end: 33 }, [2, 3]],
])('an effect stays with its pictures where a film begins %s', (_, video, [start, end]) => {
  const film = { duration: 60, fps: 30, start: 5, end: 9, speed: 1, loop: false };
  const effects = [{ id: 'zoom', start: 2, end: 3, effect: { preset: 'zoom' } }];
  const clip = { id: 'film', src: 'a.mp4', timing: { start: 0, end: 4 }, video: film, effects };
  const change = { op: 'set', clip: 'film', value: { timing: { end: 3 }, video } };
  const { layers } = applyPatch({ layers: [clip] } as never, change).project;
  expect(layers[0]!.effects).toMatchObject([{ start, end }]);
});

// In a loop a time of the clip does not stand for one picture of the file: 5 to 6s lies in the
// third pass of a film of 2s. There is nothing to follow when the start or the speed changes, so
// the whole clip is compared and only the written field may differ.
test.each([{ start: 1 }, { speed: 2 }])('effects and curves of a film that repeats stay: %j', (video) => {
  const volumeKeys = [5, 6].map((time) => ({ time, value: time - 5 }));
  const film = { duration: 60, fps: 30, start: 0, end: 2, speed: 1, loop: true, volumeKeys };
  const effects = [{ id: 'zoom', start: 5, end: 6, effect: { preset: 'zoom' } }];
  const clip = { id: 'film', src: 'a.mp4', timing: { start: 0, end: 8 }, video: film, effects };
  const change = { op: 'set', clip: 'film', value: { video } };
  const { layers } = applyPatch({ layers: [clip] } as never, change).project;
  expect(layers[0]).toEqual({ ...clip, video: { ...film, ...video } });
});

describe('each operation says what it changed', () => {
  // Each case runs alone on a fresh project, and the whole list of lines is compared, so that an
  // additional line fails, too. Some cases hide an edge: 0.1 + 0.2 must read as 0.3s; the gap at
  // 2.5 lies between a, which ends at 2, and b, which starts at 3; and the shift names clip a both
  // by itself and through track t, yet counts back, a and b once each.
  test.each<[operation: object, line: string]>([
    [{ op: 'set', project: true, value: { width: 1920 } }, 'project'],
    [{ op: 'set', clip: 'a', value: { placement: { x: 10 } } }, 'clip a'],
    [{ op: 'set', track: 't', value: { visible: false } }, 'track t'],
    [{ op: 'set', effect: 'fa', value: { enabled: false } }, 'effect fa'],
    [
      { op: 'effects', clip: 'a', effects: [{ at: 0, effect: { preset: 'shake' } }] },
      'effects of clip a (1)',
    ],
    [{ op: 'add', track: { name: 'New' }, before: 't' }, 'added track New'],
    [
      { op: 'add', effect: { at: 1, duration: 0.5, effect: { preset: 'zoom' } }, to: 'b' },
      'added effect b-fx to clip b',
    ],
    [{ op: 'remove', effect: 'fa' }, 'removed effect fa'],
    [{ op: 'remove', clip: 'g', cascade: true }, 'removed clip g and 1 members'],
    [{ op: 'remove', track: 't', cascade: true }, 'removed track t and 2 clips'],
    [{ op: 'remove', track: 'g', cascade: true }, 'removed track g and 1 clips'],
    [{ op: 'move', clip: 'a', to: 0 }, 'moved clip a'],
    [{ op: 'move', clip: 'b', by: 0.1 + 0.2, track: 'back' }, 'moved clip b by 0.3s to track back'],
    [{ op: 'close-gap', track: 't', at: 2.5 }, 'closed gap on track t (1 clips moved by -1s)'],
    [{ op: 'shift', tracks: ['t'], clips: ['back', 'a'], y: -3 }, 'shifted 3 clips by 0, -3 px'],
    [{ op: 'add', marker: { time: 2 } }, 'added marker m1'],
    [{ op: 'add', scene: { id: 's', name: 'S', start: 1, end: 2 } }, 'add scene s'],
  ])('%j', (operation, line) => {
    expect(patched(operation).changed).toEqual([line]);
  });

  test('a reframe with its notes and its cover', () => {
    const { project: portrait, changed } = patched({
      op: 'reframe',
      width: 720,
      height: 1280,
      cover: { before: 't' },
    });
    // The old width of 1280 has to fit into 720, which gives 720 / 1280 = 0.5625 and a height of
    // 720 × 0.5625 = 405. Centred, the area begins at (1280 − 405) / 2 = 437.5, and the half pixel
    // is kept.
    expect(changed).toEqual([
      'reframed the canvas to 720×1280: old area {"x":0,"y":0,"width":1280,"height":720} shown at {"x":0,"y":437.5,"width":720,"height":405} (×0.5625)',
      'added track reframe-cover with 2 cover rectangles',
    ]);
    // Tracks are listed from back to front, so "before" t means right behind it. The cover lasts
    // from 0 to 10s, as long as the longest clips of the project.
    expect(trackIds(portrait)).toEqual(['back', 'reframe-cover', 't', 'g', 'inner']);
    expect(clip(portrait, 'reframe-cover-0').timing).toEqual({ start: 0, end: 10 });
  });
});

test('a text that says nothing of its place is as large as before where an agent shifts it', () => {
  const line = { id: 'line', text: { content: 'Line', role: 'subtitle' }, timing: { start: 0, end: 2 } };
  const drawn = { src: PNG, dimensions: { width: 100, height: 50 } };
  const placeIn = (document: Project) =>
    expandAgentProject(document, { texts: new Map([['line', drawn]]) }).layers[0];
  const placement = { x: 20, y: 299, scale: 100 / 1024 };
  // Gives no y, so the vertical place that the text has by default must stay. The other shift
  // gives y -9 and must come to 299 − 9 = 290. In both, the default scale has to survive, although
  // the stored clip had no placement at all.
  const aside = { op: 'shift', clips: ['line'], x: 20 };
  const up = { op: 'shift', clips: ['line'], x: 20, y: -9 };
  expect(placeIn(applyPatch({ layers: [line] } as never, aside).project)).toMatchObject({ placement });
  // Here the drawn picture is already stored with the clip, while above it is handed over only
  // when the document is expanded. The size must come out the same both ways.
  const { project: raised } = applyPatch({ layers: [{ ...line, ...drawn }] } as never, up);
  expect(placeIn(raised)).toMatchObject({ placement: { ...placement, y: 290 } });
});

describe('a patch fails as a whole and names the operation', () => {
  const nothing = { reason: 'NOT_FOUND' };
  // The third value is merged into the expected details, so a case without one demands details
  // that hold nothing but the index. Two cases guard lookups: an `op` whose toString is no
  // function would throw a TypeError if it were put into a message unchecked, and "constructor" is
  // a name that plain objects inherit, so it must not pass for the id of a clip.
  test.each<[operation: unknown, reason: string, details?: object]>([
    [null, 'each operation is an object with "op"'],
    [{ op: { toString: 1 } }, 'each operation is an object with "op"'],
    [{ op: 'move' }, 'this operation needs "clip": the id of a clip'],
    [
      { op: 'move', track: 't' },
      'this operation needs "clip": the id of a clip',
      { next: expect.stringContaining('{"op":"add","track"') },
    ],
    [
      { op: 'set', project: true, value: { markers: {} } },
      'markers: expected an array',
      { path: 'markers', allowed: 'an array' },
    ],
    [
      { op: 'sing' },
      'unknown op "sing" (set, effects, add, remove, move, transition, freeze, close-gap, contour, reframe, shift)',
    ],
    [{ op: 'set', clip: 'x', value: {} }, 'no clip "x"', nothing],
    [{ op: 'set', clip: 'x', value: { id: 'y' } }, 'ids do not change'],
    [{ op: 'set', clip: 'constructor', value: {} }, 'no clip "constructor"', nothing],
    [{ op: 'set', project: true, value: { name: '', tracks: [] } }, 'edit tracks with add/remove/set by id'],
    [
      { op: 'add', track: {}, after: 'x' },
      'no track "x"; tracks (back to front): back, t, g, inner',
      { ...nothing, tracks: ['back', 't', 'g', 'inner'] },
    ],
    [{ op: 'add', clip: 'a', effect: {} }, 'add of an effect needs "to": the id of its clip'],
    [{ op: 'add', clip: { id: 'a', src: 'x.png' } }, 'id already used: a'],
    [{ op: 'add', clip: { id: 'a/b', src: 'x.png' } }, 'invalid clip id'],
    [{ op: 'remove', clip: 'g' }, 'group g has 1 member clips; pass "cascade": true to remove them too'],
    [{ op: 'remove', clip: 'member', ripple: true }, 'Clips inside a group cannot be ripple-deleted: member'],
    [{ op: 'move', clip: 'a', toMarker: 'm' }, 'no marker "m"', nothing],
    [{ op: 'move', clip: 'a', by: '1' }, 'by/to are seconds'],
    [{ op: 'transition', from: 'back', to: 'a' }, 'no clip "back"', nothing],
    [
      { op: 'contour', clip: 'g' },
      'contour needs a PNG or video clip (not text, shape, group, lamp, focus or another contour)',
      { reason: 'INVALID_SOURCE' },
    ],
    [{ op: 'store', scene: 'x' }, 'Unknown scene'],
    [
      { op: 'add', scene: { name: 'Intro', start: 0, end: 2 } },
      'Invalid scene',
      { next: expect.stringContaining('"id":"intro"') },
    ],
    [
      { op: 'place-scene', asset: 'Intro' },
      'Not a scene asset',
      { next: expect.stringContaining('vimbrel assets list') },
    ],
  ])('%j', (operation, reason, details) => {
    // An operation that works comes first. It shows that the index counts from 0, as the second
    // one fails as op 1, and it takes away clip back, which the transition case needs to be
    // missing. The track back stays, as the list of tracks in one message shows.
    const operations = [{ op: 'remove', clip: 'back' }, operation];
    expect(() => applyPatch(project(), operations)).toThrow(
      expect.objectContaining({
        message: `op 1: ${reason}`,
        code: 'PATCH_INVALID',
        details: { op: 1, ...details },
      }),
    );
  });
});

test('an effect whose id another clip has, too, is neither changed nor removed by that', () => {
  // Clip a already has an effect fa on its lane. Giving b another one under that id is allowed as
  // op 0, and only the edit that then names fa without its clip is ambiguous.
  const namesake = { op: 'effects', clip: 'b', effects: [{ id: 'fa', effect: { preset: 'shake' } }] };
  for (const edit of [{ op: 'set', value: { at: 1 } }, { op: 'remove' }]) {
    const operations = [namesake, { ...edit, effect: 'fa' }];
    expect(() => applyPatch(project(), operations)).toThrow('op 1: 2 effects have the id "fa"');
  }
});

// The proposed length uses the field that the document uses, and is rounded up to whole frames. At
// 50 fps, 16.01s are 800.5 frames, so 801 frames or 16.02s are needed. In the last case 420 frames
// are 14s at 30 fps, and 16.01s take 480.3 frames, hence 481.
test.each([
  [{ duration: 14 }, 16, { duration: 16 }],
  // A film lasts whole frames.
  [{ duration: 14, fps: 50 }, 16.01, { duration: 16.02 }],
  [{ duration: 14, durationInFrames: 420 }, 16.01, { durationInFrames: 481 }],
])('who adds a scene behind the end of a film with %j hears how that gets longer', (length, end, value) => {
  const document = { layers: [], ...length } as never;
  const scene = { op: 'add', scene: { id: 's', name: 'S', start: 13, end } };
  const longer = { op: 'set', project: true, value };
  const next = `the film ends at 14s. Make it longer first: ${JSON.stringify(longer)}`;
  const refusal = expect.objectContaining({ details: { op: 0, next } });
  expect(() => applyPatch(document, scene)).toThrow(refusal);
  // The proposal is applied just as the error words it, ahead of the same scene, which shows that
  // following the advice works.
  expect(applyPatch(document, [longer, scene]).changed).toHaveLength(2);
});

test('who moves a clip out of its scene hears how it may lie there', () => {
  // Clip a fills its scene from 0 to 2s exactly, so a move by 1s takes it past the end. The
  // expected message has no "op" in front and the details no index, unlike the errors of a single
  // operation.
  const operations = [
    { op: 'add', scene: { id: 's', name: 'S', start: 0, end: 2 } },
    { op: 'set', clip: 'a', value: { sceneId: 's' } },
    { op: 'move', clip: 'a', by: 1 },
  ];
  expect(() => applyPatch(project(), operations)).toThrow(
    expect.objectContaining({
      message: 'Clip lies outside its scene: a',
      details: { next: expect.stringContaining('{"op":"set","clip":"a","value":{"sceneOverflow":true}}') },
    }),
  );
});

test('who closes a gap before a scene learns to move the scene', () => {
  // Clip b begins exactly where its scene does. Removing a pulls b forward, out of the scene, and
  // the scene itself does not follow. The error belongs to the third operation, so its index is 2.
  const operations = [
    { op: 'add', scene: { id: 's', name: 'S', start: 3, end: 6 } },
    { op: 'set', clip: 'b', value: { sceneId: 's' } },
    { op: 'remove', clip: 'a', ripple: true },
  ];
  const document = {
    layers: [
      { id: 'a', trackId: 't', src: 'a.png', ...at(0, 3) },
      { id: 'b', trackId: 't', src: 'a.png', ...at(3, 6) },
    ],
  } as unknown as Project;
  const next = expect.stringContaining('{"op":"move","scene":"s","by":-1}');
  expect(() => applyPatch(document, operations)).toThrow(
    expect.objectContaining({ details: expect.objectContaining({ op: 2, next }) }),
  );
});

// The film ends with its only clip at 6s and has no range yet. What is not written comes from the
// whole film: an end of 9 gets the start 0, and a start of 2 gets the end 6.
test.each([
  [{ end: 9 }, { start: 0, end: 9 }],
  [{ start: 2 }, { start: 2, end: 6 }],
])('an output range of which only %j is written has the rest of the film', (output, whole) => {
  const document = {
    layers: [{ id: 'a', src: 'a.png', timing: { start: 0, end: 6 } }],
  } as unknown as Project;
  const { project: result } = applyPatch(document, { op: 'set', project: true, value: { output } });
  expect(result.output).toEqual(whole);
});

// 601 frames at 60 fps are 240.4 frames at 24 fps. Rounding down would leave the scene longer than
// the film, so 241 is expected. At 120 fps the length comes out even, at 1202. A length that the
// patch writes itself is taken as it is.
test.each([
  // Its scene ends between two frames then.
  [{ fps: 24 }, 241],
  [{ fps: 120 }, 1202],
  [{ fps: 30, durationInFrames: 900 }, 900],
])('a film keeps its length at another frame rate: %j', (value, frames) => {
  const scenes = [{ id: 'all', name: 'All', start: 0, end: 601 / 60 }];
  const document = { fps: 60, durationInFrames: 601, layers: [], scenes } as unknown as Project;
  const { project: result } = applyPatch(document, { op: 'set', project: true, value });
  expect(result.durationInFrames).toBe(frames);
});

test('at another frame rate a clip that now ends with the next one keeps its effect up to there', () => {
  // At 60 fps this end falls at frame 141.2, while b begins at frame 142. The blur lasted as long
  // as its clip, so it must reach 71/30s as well, or the clip's last frame would be seen without
  // it.
  const time = { start: 0, end: 70.6 / 30 };
  const blur = { id: 'blur', clipId: 'a', ...time, effect: { preset: 'blur' } };
  const document = {
    layers: [
      { id: 'a', trackId: 't', timing: time },
      { id: 'b', trackId: 't', ...at(71 / 30, 6) },
    ],
    tracks: [{ id: 't', effectTracks: [{ id: 'lane', effects: [blur] }] }],
  } as unknown as Project;
  const { project } = applyPatch(document, { op: 'set', project: true, value: { fps: 60 } });
  expect(project.tracks![0]!.effectTracks![0]!.effects).toMatchObject([{ start: 0, end: 71 / 30 }]);
});

// Clip a lasts from 0 to 6s and b from 6 to 9s. Without b the range ends at 6; without a, and with
// the gap closed, b ends at 3. A move of b to 10 makes the film longer, so the 9 stays. With both
// gone the range ends at 5 and not at 0.
test.each([
  [{ op: 'remove', clip: 'b' }, 6],
  [{ op: 'remove', clip: 'a', ripple: true }, 3],
  [{ op: 'move', clip: 'b', to: 10 }, 9],
  [
    [
      { op: 'remove', clip: 'a' },
      { op: 'remove', clip: 'b' },
    ],
    5,
  ],
])('%j leaves an output range that the film can have', (operations, end) => {
  const texts = new Map(['a', 'b'].map((id) => [id, { src: PNG, dimensions: { width: 9, height: 9 } }]));
  const text = { content: 'Words' };
  const document = {
    layers: [
      { id: 'a', trackId: 't', text, ...at(0, 6) },
      { id: 'b', trackId: 't', text, ...at(6, 9) },
    ],
    output: { start: 0, end: 9 },
  } as unknown as Project;
  const { project: result } = applyPatch(document, operations);
  expect(normalizeProject(expandAgentProject(result, { texts })).output).toEqual({ start: 0, end });
});

// The dissolve of 1s moves b from 4–8s to 3–7s, and its sound goes there after it. Measured before
// the sound had followed, the film would last 8s, or 240 frames. The expected 210 frames are 7s at
// 30 fps, and go beyond the stated 4s, which the clips exceed from the start.
test('a film into which the next one dissolves ends with that, though its sound follows only then', () => {
  const video = { duration: 4, start: 0, end: 4, speed: 1 };
  const film = (id: string, start: number, more: object) =>
    [
      { id, src: 'a.mp4', video, timing: { start, end: start + 4 }, ...more },
      { id: `${id}-audio`, src: 'a.mp4#audio', video, timing: { start, end: start + 4 }, ...more },
    ].map((one, index) => ({ ...one, trackId: `${id}-${index}` }));
  const document = { duration: 4, layers: [...film('a', 0, {}), ...film('b', 4, {})] } as unknown as Project;
  const { project: result } = applyPatch(document, { op: 'transition', from: 'a', to: 'b', duration: 1 });
  expect(clip(result, 'b-audio').timing!.end).toBe(7);
  expect(result.durationInFrames).toBe(210);
});

test('clips without an end stay in their scene when the film gets longer', () => {
  const layers = [
    { id: 'back', sceneId: 's', src: 'media/a.png' },
    { id: 'free', src: 'media/a.png' },
  ];
  const document = { layers, scenes: [{ id: 's', name: 'S', start: 0, end: 5 }] } as unknown as Project;
  const ending = { op: 'add', clip: { id: 'end', src: 'media/a.png', timing: { start: 5, end: 9 } } };
  // The film grows from 5 to 9s. The clip in the scene gets the end 5 written down, since an open
  // end would now reach past its scene. The free clip has no such bound and stays open.
  const { project: result } = applyPatch(document, ending);
  expect(result.layers.map(({ timing }) => timing?.end)).toEqual([5, undefined, 9]);
  // An edit that leaves the length alone must not write the implied end into the document.
  const renamed = applyPatch(document, { op: 'set', clip: 'back', value: { name: 'Back' } }).project;
  expect(clip(renamed, 'back').timing).toBeUndefined();
});

test('setting merges objects, replaces lists and removes what is null', () => {
  const document = project();
  document.layers[0]!.placement.rotation = 5;
  // JSON.parse makes "__proto__" an ordinary key of the object, which a literal in the code would
  // not do. A merge that copies it without care would change a prototype.
  const value = JSON.parse('{"placement":{"x":7,"rotation":null},"__proto__":{"polluted":1}}');
  const { project: result } = applyPatch(document, { op: 'set', clip: 'back', value });
  // toEqual treats a key that is undefined like one that is absent, so this says that the rotation
  // is gone while the other values of the placement stay.
  expect(clip(result, 'back').placement).toEqual({
    ...document.layers[0]!.placement,
    x: 7,
    rotation: undefined,
  });
  // A new object would show a change to the prototype that all objects share, and the clip below
  // one to its own.
  expect(Reflect.get({}, 'polluted')).toBeUndefined();
  expect(Reflect.get(clip(result, 'back'), 'polluted')).toBeUndefined();
});

// No list of tracks is written; clips only name theirs. When the inner group goes with its track,
// its member passes to the outer group, and the member's track has to name that group as well.
// Once the outer one goes too, no trace of a group may be left, neither on the clip nor on the
// track.
test('what a group held moves up when its track goes, in documents that leave out all they can', () => {
  const layers = [
    { id: 'outer', group: true, trackId: 'o' },
    { id: 'inner', group: true, trackId: 'i', groupId: 'outer' },
    { id: 'member', src: 'a.png', trackId: 'm', groupId: 'inner' },
  ];
  const remove = (track: string) => ({ op: 'remove', track, cascade: true });
  const document = { layers } as unknown as Project;
  const { project: once } = applyPatch(document, remove('i'));
  expect([clip(once, 'member').groupId, once.tracks!.at(-1)!.groupId]).toEqual(['outer', 'outer']);
  const { project: twice } = applyPatch(once, remove('o'));
  expect(twice).toEqual({ layers: [{ id: 'member', src: 'a.png', trackId: 'm' }], tracks: [{ id: 'm' }] });
});

test('a cut film whose track goes leaves each of its parts once, in its scene', () => {
  const scene = { id: 's', name: 's', start: 0, end: 10 };
  const film = testClip('film', {
    trackId: 'film',
    timing: { start: 0, end: 10 },
    video: { end: 10, loop: false },
  });
  const project = testProject([film, testClip('title', { trackId: 'title', timing: { start: 7, end: 9 } })], {
    scenes: [scene],
    tracks: [{ id: 'film' }, { id: 'title' }] as never,
  });
  // The scene is given before the group is made and split, so that the parts get it from their
  // clips. The cut at 4s divides the film, while the title from 7 to 9s lies wholly in the later
  // half.
  setSceneMembership(project, ['film', 'title'], 's', true);
  createGroup(project, ['film', 'title'], { id: 'g' });
  splitGroup(project, 'g', 4);
  const saved = savable(applyPatch(savable(project), { op: 'remove', track: 'g', cascade: true }).project);
  const parts = saved.layers.map(({ timing, video, sceneId }) => [
    timing!.start,
    timing!.end,
    video?.start,
    sceneId,
  ]);
  // A row holds the start, the end, the start within the file, and the scene. The second part of
  // the film begins at second 4 of its file, so together the two show the film once without a
  // jump.
  expect(parts).toEqual([
    [0, 4, 0, 's'],
    [4, 10, 4, 's'],
    [7, 9, undefined, 's'],
  ]);
});

test('new words keep the styles of the letters that stay, and an alignment holds for every line', () => {
  // The run covers the letters 6 to 9, which is the word "big". In "A big" the word stands at 2 to
  // 5, and the run must go there with its colour.
  const red = { start: 6, end: 9, color: '#ff0000' };
  const text = { content: 'Hello big\nworld', runs: [red], paragraphAligns: ['left', 'right'] };
  const document = testProject([testClip('title', { text } as object)]);
  const written = (value: object) =>
    clip(
      savable(applyPatch(savable(document), { op: 'set', clip: 'title', value: { text: value } }).project),
      'title',
    ).text!;
  expect(written({ content: 'A big\nworld' })).toMatchObject({
    runs: [{ ...red, start: 2, end: 5 }],
    paragraphAligns: ['left', 'right'],
  });
  // "Hi" keeps none of the red letters and has a single line, so the run goes and one alignment is
  // left. An alignment written for the text replaces those of its lines, and a run that the patch
  // writes itself is not thrown away with the old ones.
  expect(written({ content: 'Hi' })).toMatchObject({ runs: [], paragraphAligns: ['left'] });
  expect(written({ align: 'right' }).paragraphAligns).toEqual(['right', 'right']);
  expect(written({ content: 'Hi', runs: [{ start: 0, end: 1, bold: false }] }).runs).toHaveLength(1);
});

test('new words have the colour that all letters had, as of a text into which somebody types', () => {
  // The run covers all five letters, so its colour is in effect that of the text. New words get it
  // as the text's own colour, and no run remains.
  const text = { content: 'Hello', runs: [{ start: 0, end: 5, color: '#ff0000' }] };
  const document = savable(testProject([testClip('title', { text } as object)]));
  const { project } = applyPatch(document, {
    op: 'set',
    clip: 'title',
    value: { text: { content: 'Ahoy' } },
  });
  expect(clip(savable(project), 'title').text).toMatchObject({ content: 'Ahoy', color: '#ff0000', runs: [] });
});

test('words that are written anew in half a text all appear there; corrected ones go on, and so does a transition', () => {
  const motion = { before: 0, after: 2 };
  // The text appears word by word unless told otherwise, and its clip already has a `motion`, as
  // one half of a cut text has. The third argument adds fields to the same write as the new words.
  const motionAfter = (content: string, reveal = 'words', written = {}) => {
    const text = { content: 'Helo my dear friends', reveal };
    const document = savable(testProject([testClip('title', { text, motion } as object)]));
    const value = { text: { content, ...written } };
    const { project } = applyPatch(document, { op: 'set', clip: 'title', value });
    return clip(savable(project), 'title').motion;
  };
  // A corrected word leaves the text recognizable, so the motion goes on. Shortened or new words
  // have nothing to continue, and dropping the motion lets them all appear. With the reveal "all"
  // it stays even for new words, unless the same write turns the reveal into "words".
  expect(motionAfter('Hello my dear friends')).toEqual(motion);
  expect(motionAfter('Hello my')).toBeUndefined();
  expect(motionAfter('Come to our show')).toBeUndefined();
  expect(motionAfter('Come to our show', 'all')).toEqual(motion);
  expect(motionAfter('Come to our show', 'all', { reveal: 'words' })).toBeUndefined();
});

test('a counter goes on to the number in new words, unless it is written too', () => {
  const text = { content: '100 songs', count: { to: 100 } };
  const document = savable(testProject([testClip('title', { text } as object)]));
  const countAfter = (value: object) =>
    clip(savable(applyPatch(document, { op: 'set', clip: 'title', value: { text: value } }).project), 'title')
      .text!.count!.to;
  // The comma groups thousands and must not end the number at 2. A count written beside the words
  // goes before the one read from them, and a write without new words leaves the old count alone.
  expect(countAfter({ content: '2,500 songs' })).toBe(2500);
  expect(countAfter({ content: '2,500 songs', count: { to: 30 } })).toBe(30);
  expect(countAfter({ color: '#ff0000' })).toBe(100);
});

test('a shape that gets another form takes its corners, its points and its clip along', () => {
  const star = { type: 'star', width: 300, height: 300, regular: true, corners: Array(10).fill(null) };
  const corner = [
    [0, 0],
    [100, 0],
    [100, 50],
  ];
  const path = { type: 'path', width: 100, height: 50, paths: [corner] };
  const reshape = (shape: object, value: object) => {
    // The clip's dimensions come from the normalized shape, so that the two agree before the patch
    // and a difference afterwards is its doing.
    const whole = normalizeShape(shape);
    const { width, height } = whole;
    const document = savable(testProject([testClip('s', { shape: whole, dimensions: { width, height } })]));
    return clip(
      savable(applyPatch(document, { op: 'set', clip: 's', value: { shape: value } }).project),
      's',
    );
  };
  // A regular star stays square: a width of 500 sets the height to 500, too, and of 200 and 900
  // the smaller counts for both. As a trapezoid the shape can no longer be regular, and the flag
  // must go off without being written.
  expect(reshape(star, { width: 500 }).dimensions).toEqual({ width: 500, height: 500 });
  expect(reshape(star, { width: 200, height: 900 }).dimensions).toEqual({ width: 200, height: 200 });
  expect(reshape(star, { sides: 6 }).shape).toMatchObject({ sides: 6, regular: true });
  expect(reshape(star, { type: 'trapezoid', fill: '#ff0000' }).shape).toMatchObject({
    regular: false,
    fill: '#ff0000',
  });
  // The path doubles its width from 100 to 200, so the second point moves from x 100 to x 200.
  // Without this the clip would grow around an outline of the old size.
  expect(reshape(path, { width: 200 }).shape!.paths![0]![1]).toEqual([200, 0]);
});

test('a clip shows one cell of the sheet that its picture becomes', () => {
  const document = savable(testProject([testClip('s', { dimensions: { width: 400, height: 100 } })]));
  const set = (from: Project, sprite: object | null) =>
    savable(applyPatch(from, { op: 'set', clip: 's', value: { sprite } }).project);
  // Four columns cut the sheet of 400×100 into cells of 100×100, and the clip takes the size of
  // one cell.
  const strip = set(document, { columns: 4, rows: 1 });
  expect(clip(strip, 's').dimensions).toEqual({ width: 100, height: 100 });
  // The new cell must be worked out from the whole sheet and not from the present cell: 400 / 2
  // gives 200, whereas 100 / 2 would give 50. The count follows to 2, as two cells are left, and
  // null brings back the full 400.
  const halves = set(strip, { columns: 2 });
  expect(clip(halves, 's')).toMatchObject({ dimensions: { width: 200, height: 100 }, sprite: { count: 2 } });
  expect(clip(set(halves, null), 's').dimensions).toEqual({ width: 400, height: 100 });
  const run = { id: 'run', name: 'Run', from: 0, to: 1 };
  const acting = set(halves, { count: 1, actions: [{ ...run, to: 0 }] });
  // Removing a field of a sprite brings back its default and touches nothing beside it. Without a
  // count the sheet's two cells count again and the action stays; without actions the list is
  // empty and the count of 1 stays.
  expect(clip(set(acting, { count: null }), 's').sprite).toMatchObject({ count: 2, actions: [{ to: 0 }] });
  expect(clip(set(acting, { actions: null }), 's').sprite).toMatchObject({ count: 1, actions: [] });
  // The action would run to cell 5 of a sheet that has two, so the patch has to be refused.
  expect(() => set(acting, { actions: [{ ...run, to: 5 }] })).toThrow('스프라이트 동작');
});

test('a text may be written as a string', () => {
  const text = { content: 'Old', bold: true };
  const document = { layers: [{ id: 'title', text }] } as unknown as Project;
  // A string stands for the content alone. On a clip that is there it merges, which is why the
  // bold type stays; on a new clip it makes a text with nothing but its content. A new text
  // without id or name is called "text".
  const { project: result } = applyPatch(document, [
    { op: 'set', clip: 'title', value: { text: 'New' } },
    { op: 'add', clip: { text: 'More' } },
  ]);
  expect(result.layers.map((layer) => layer.text)).toEqual([
    { content: 'New', bold: true },
    { content: 'More' },
  ]);
  expect(result.layers[1]!.id).toBe('text');
});

// A name that still equals the words is taken to come from them and follows, with the line break
// as a space. It stays where it was marked as custom, or where it differs from the words.
test.each<[named: Partial<Layer>, name: string]>([
  [{ name: 'To the sea' }, 'By the sea'],
  [{ name: 'To', nameCustom: true }, 'To'],
  [{ name: 'Caption' }, 'Caption'],
])('a text that is %j is called %s when its words change', (named, name) => {
  const text = normalizeText({ content: 'To the sea' });
  const document = testProject([testClip('caption', { ...at(0, 2), text, ...named })]);
  const { project: result } = patched(
    { op: 'set', clip: 'caption', value: { text: 'By\nthe sea' } },
    document,
  );
  expect(clip(result, 'caption').name).toBe(name);
});

describe('a new clip', () => {
  const asset = { id: 'cat', name: 'Cat', src: 'media/cat.png', dimensions: { width: 30, height: 20 } };

  test('goes in front of everything, also of tracks that so far only clips name', () => {
    // Track c is not in the list, but clip c implies it in front of b. It must be written down
    // before the new track can be placed in front of it.
    const document = { layers: [{ id: 'a' }, { id: 'c' }], tracks: [{ id: 'a' }, { id: 'b' }] };
    const { project: result } = applyPatch(document as unknown as Project, [
      { op: 'add', clip: { name: '고양이', src: 'x.png' } },
      { op: 'add', clip: { name: '고양이', src: 'x.png' }, before: 'b' },
    ]);
    // The Korean name has no letter that an id takes, so each of its three characters becomes a
    // dash. The second clip finds that id in use and gets "-2" added. It lies behind b, as its
    // operation asks.
    expect(trackIds(result)).toEqual(['a', '----2', 'b', 'c', '---']);
  });

  test('takes over what the library knows of its file, unless it says otherwise', () => {
    const document = { ...project(), assets: [asset] } as unknown as Project;
    const added = { op: 'add', clip: { src: asset.src, name: 'Mine' } };
    // The id comes from the name that the patch gives, and that name goes before the library's
    // "Cat". The size, which the patch leaves out, is the library's.
    expect(clip(applyPatch(document, added).project, 'Mine')).toMatchObject({
      name: 'Mine',
      dimensions: asset.dimensions,
    });
  });

  test('can be a rectangle of the canvas', () => {
    // A rect counts from the canvas's upper left corner, a placement from its centre. The middle
    // of this one lies at 320, 360, the canvas's at 640, 360, so the placement is -320, 0.
    const rect = { x: 0, y: 0, width: 640, height: 720, fill: '#ff0000' };
    const { project: result } = patched({ op: 'add', clip: { rect } });
    expect(clip(result, 'Rectangle')).toMatchObject({
      dimensions: { width: 640, height: 720 },
      shape: { type: 'rectangle', fill: '#ff0000' },
      placement: { x: -320, y: 0 },
    });
  });

  test('a rectangle is drawn anew where it is set, and keeps its colour; nothing else becomes one', () => {
    const rect = { x: 0, y: 0, width: 640, height: 720, fill: '#ff0000' };
    const set = (id: string) => ({
      op: 'set',
      clip: id,
      value: { rect: { x: 640, y: 0, width: 320, height: 80 } },
    });
    const { project: result } = patched([{ op: 'add', clip: { id: 'bar', rect } }, set('bar')]);
    // The middle now lies at 640 + 160 = 800 and 0 + 40 = 40, which from the centre at 640, 360
    // gives 160 and -320. The red was not written again and has to come from the old shape.
    expect(clip(result, 'bar')).toMatchObject({
      dimensions: { width: 320, height: 80 },
      shape: { type: 'rectangle', width: 320, height: 80, fill: '#ff0000' },
      placement: { x: 160, y: -320 },
    });
    expect(() => patched(set('a'))).toThrow('clip a is none: set its "placement"');
  });
});

describe('effect ranges', () => {
  // The range fb lies from 3 to 4s. The first operation shortens it to 3.5, and the move of its
  // clip by 1s takes it to 4–4.5. The easing is merged into the effect, so the preset must still
  // be there.
  test('are changed in seconds from their clip’s start', () => {
    const { project: result } = patched([
      { op: 'set', effect: 'fb', value: { duration: 0.5, effect: { easing: 'linear' } } },
      { op: 'move', clip: 'b', by: 1 },
    ]);
    const lane = absoluteEffectRanges(result).tracks!.find((track) => track.id === 't')!.effectTracks![0]!;
    expect(lane.effects.find(({ id }) => id === 'fb')).toMatchObject({
      start: 4,
      end: 4.5,
      effect: { preset: 'fade' },
    });
  });

  // A change of track can be written as a move or as a new trackId, and both must treat effects
  // alike. The ranges of a leave their lanes and become the clip's own. The one from the hidden
  // lane is disabled, or it would suddenly be seen. The range of b stays on its lane.
  test.each([
    { op: 'move', clip: 'a', track: 'back' },
    { op: 'set', clip: 'a', value: { trackId: 'back' } },
  ])('follow a clip to another track; hidden ones stay without effect', (operation) => {
    const { project: result } = patched(operation);
    expect(clip(result, 'a').effects).toMatchObject([
      { id: 'fa', enabled: true },
      { id: 'fh', enabled: false },
    ]);
    expect(result.tracks![1]!.effectTracks!.map((lane) => lane.effects.length)).toEqual([1, 0]);
  });

  // Clip a lasts from 0 to 2s, with a float at 1–1.5 and an exit at 1.5–2. Moved by 5s, both go
  // along. When the clip gets longer as well, the float keeps its distance from the start and the
  // exit its distance from the end, so it lies at 8.5–9. When the clip is cut to 1.5s, the float
  // stays and the exit moves up to the new end.
  test.each([
    ['follow a clip that is given another time', at(5, 7), [6, 6.5], [6.5, 7]],
    ['follow a clip whose new time is longer', at(5, 9), [6, 6.5], [8.5, 9]],
    ['stay where a clip is cut', at(0, 1.5), [1, 1.5], [1, 1.5]],
  ])('%s', (_, value, middle, exit) => {
    const document = project();
    document.tracks![1]!.effectTracks = [range('m', 'a', 1, 1.5), range('x', 'a', 1.5, 2)].map((own) => ({
      ...{ id: own.id, name: own.id },
      effects: [{ ...own, effect: { preset: own.id === 'x' ? 'exit' : 'float' } }],
    })) as never;
    const { project: result } = applyPatch(document, { op: 'set', clip: 'a', value });
    const spans = result.tracks![1]!.effectTracks!.map(({ effects: [own] }) => [own!.start, own!.end]);
    expect(spans).toEqual([middle, exit]);
  });

  // The effect covers 1 to 3s of the film. With the clip starting at 2s, one second of it is left,
  // from 2 to 3. The other is noted as `before`, so that the motion goes on from its middle and
  // does not begin anew.
  test('that count from their clip stay where its start is cut off', () => {
    const effects = [{ id: 'e', at: 1, duration: 2, effect: { preset: 'float' } }];
    const document = { layers: [{ id: 'a', src: 'a.png', ...at(0, 4), effects }] } as unknown as Project;
    const { project: result } = applyPatch(document, { op: 'set', clip: 'a', value: at(2, 4) });
    expect(clip(result, 'a').effects).toMatchObject([{ start: 2, end: 3, motion: { before: 1, after: 0 } }]);
  });

  // The zoom ran from 0 to 1s and was over before the new start at 2s. Its result must still be
  // seen, so the effect stays at the new start, and `until` says that its motion ended 1s before
  // that.
  test('that last are still seen in a film of which an agent cuts off the beginning with them', () => {
    const effects = [{ id: 'e', at: 0, duration: 1, effect: { preset: 'zoom' } }];
    const film = { id: 'a', src: 'a.mp4', video: { duration: 9, start: 0, end: 4 }, ...at(0, 4), effects };
    const value = { ...at(2, 4), video: { start: 2 } };
    const { project: result } = applyPatch({ layers: [film] } as never, { op: 'set', clip: 'a', value });
    expect(clip(result, 'a').effects).toMatchObject([{ id: 'e', start: 2, motion: { until: -1 } }]);
  });

  // Cut to 2s, the clip is covered in full by either effect, so that state alone could not tell
  // them apart. After growing to 6s, the effect that once covered the whole clip must have an open
  // end, and the one that was written for 2s must still end at 2.
  test.each([
    ['a whole clip end with it', 4, null],
    ['its first seconds end there', 2, 2],
  ])('that lie over %s once that is longer again', (_, duration, end) => {
    const effects = [{ id: 'e', at: 0, duration, effect: { preset: 'zoom' } }];
    const document = { layers: [{ id: 'a', src: 'a.png', ...at(0, 4), effects }] } as unknown as Project;
    const trim = (before: Project, until: number) =>
      applyPatch(before, { op: 'set', clip: 'a', value: at(0, until) }).project as Project;
    const result = trim(trim(document, 2), 6);
    expect(clip(result, 'a').effects).toMatchObject([{ start: 0, end }]);
  });

  // The ids count by place in the list, so the third effect would be a-fx-3. That id is taken by
  // its neighbour, and another prefix makes it free. A clip without an id is called after its
  // place among the clips, from 1.
  test('get the ids that the editor gives them', () => {
    const effect = { preset: 'fade' };
    const document = {
      layers: [
        { id: 'a', effects: [{ effect }, { id: 'a-fx-3', effect }, { effect }] },
        { effects: [{ effect }] },
      ],
    };
    const ids = withEffectIds(document as unknown as Project).layers.map((layer) =>
      layer.effects!.map(({ id }) => id),
    );
    expect(ids).toEqual([['a-fx-1', 'a-fx-3', 'a-a-fx-3'], ['layer-2-fx-1']]);
  });

  test('that are set with their clip take the place of its old ones, and are known by id at once', () => {
    const effects = [{ at: 0, duration: 1, effect: { preset: 'zoom' } }];
    const before = project();
    // Writing a clip's effects replaces those on its lanes as well, the hidden one included. The
    // third operation names new-fx-1, an id that nobody wrote, so it must exist as soon as the
    // clip was added and not only at the end of the patch.
    const { project: after } = patched(
      [
        { op: 'set', clip: 'a', value: { effects } },
        { op: 'add', clip: { ...testClip('new', at(0, 2)), effects } },
        { op: 'set', effect: 'new-fx-1', value: { duration: 0.5 } },
      ],
      before,
    );
    const { lines, visual } = describeChanges(before, after);
    expect([lines.filter((line) => /^[+-] effect/.test(line)), visual]).toEqual([
      ['+ effect a-fx (zoom) on a 0–1s', '- effect fa (fade) on a', '- effect fh (fade) on a'],
      true,
    ]);
  });
});

describe('removing', () => {
  // Clip b moves up by the 2s that a lasted, from 3 to 1s. The second of space that lay between
  // the two stays in front of it. The range on the lane counts in film time and has to move by the
  // same 2s.
  test('a clip can close its gap', () => {
    const { project: result } = patched({ op: 'remove', clip: 'a', ripple: true });
    expect(clip(result, 'b').timing).toEqual({ start: 1, end: 3 });
    expect(result.tracks![1]!.effectTracks![0]!.effects).toMatchObject([{ id: 'fb', start: 1, end: 2 }]);
  });

  test('a group leaves the track that others stand on', () => {
    const document = project();
    // The group is put on the track of a and b, behind them in time, and its own track is taken
    // away. Removing the group with all it holds must then spare t with its two effect ranges,
    // while the member's track inner goes.
    clip(document, 'g').trackId = 't';
    clip(document, 'g').timing = { start: 6, end: 8 };
    document.tracks = document.tracks!.filter((track) => track.id !== 'g');
    const { project: result } = applyPatch(document, { op: 'remove', clip: 'g', cascade: true });
    expect(trackIds(result)).toEqual(['back', 't']);
    expect(result.tracks![1]!.effectTracks![0]!.effects).toHaveLength(2);
  });
});

// The width of 8000 is brought down to 4096, and the height must shrink by the same factor, from
// 2000 to 1024. The new track lies between that of the source and the next one, so nothing else
// comes to lie between a clip and its outline.
test('a contour lies right in front of its source, at most as large as shapes may be', () => {
  const document = project();
  clip(document, 'a').dimensions = { width: 8000, height: 2000 };
  const { project: result } = patched(
    { op: 'contour', clip: 'a', id: 'line', style: 'outline', stroke: '#00ff00' },
    document,
  );
  expect(trackIds(result)).toEqual(['back', 't', 'line-track', 'g', 'inner']);
  expect(clip(result, 'line')).toMatchObject({
    dimensions: { width: 4096, height: 1024 },
    timing: { start: 0, end: 2 },
    shape: { fillEnabled: false, strokeEnabled: true, stroke: '#00ff00', strokeWidth: 2 },
    followContour: { sourceId: 'a', threshold: 8, tolerance: 1 },
  });
});

test('a contour moves with the scene that its source is in', () => {
  const document = project();
  document.scenes = [{ id: 's', name: 'S', start: 0, end: 2 }];
  clip(document, 'a').sceneId = 's';
  // The contour is made first and the scene moved afterwards. It gets there only if it took over
  // the scene of its source, since the move names the scene and not the clip.
  const operations = [
    { op: 'contour', clip: 'a', id: 'line' },
    { op: 'move', scene: 's', by: 6 },
  ];
  const { project: result } = patched(operations, document);
  expect(clip(result, 'line').timing).toEqual({ start: 6, end: 8 });
});

describe('documents in the short form in which they are stored', () => {
  // The clip has a start and no end: how long it lasts follows from the 10s of its file.
  const film = {
    id: 'film',
    src: 'media/film.mp4',
    video: { duration: 10, loop: false },
    timing: { start: 1 },
  };
  const short = (layers: object[], more = {}) => ({ layers, ...more }) as unknown as Project;

  test('a moved clip still lasts as long as its source', () => {
    const { project: result } = applyPatch(short([film]), { op: 'move', clip: 'film', by: 1 });
    // The end must stay unwritten. Written down as a number, it would no longer follow the file.
    expect(clip(result, 'film').timing).toEqual({ start: 2 });
  });

  // A length in frames is written only when the stated one is too short. Without a stated length
  // the film follows its clips, and 8s are enough. With 3s the title, which ends at 4s, does not
  // fit, and 4s at 30 fps give 120 frames.
  test('an edit keeps their length', () => {
    const layers = [
      { id: 'a', src: 'a.png', timing: { start: 0, end: 2 } },
      { id: 'title', text: { content: 'Hi' }, timing: { start: 1, end: 4 } },
    ];
    const edit = { op: 'transition', from: 'a', to: 'title', type: 'push-left' };
    const { project: open } = applyPatch(short(layers), edit);
    expect(clip(open, 'title').transitionIn).toEqual({ from: 'a', type: 'push-left' });
    expect(open).not.toHaveProperty('durationInFrames');
    expect(applyPatch(short(layers, { duration: 8 }), edit).project).not.toHaveProperty('durationInFrames');
    const grown = applyPatch(short(layers, { duration: 3 }), edit).project;
    expect(grown.durationInFrames).toBe(120);
  });

  test('a transition leaves it to the editor to name tracks after the texts on them', () => {
    const text = (content: string, start: number) => ({
      text: { content },
      trackId: 'texts',
      ...at(start, start + 2),
    });
    const layers = [
      { id: 'a', ...text('Hello', 0) },
      { id: 'b', ...text('World', 2) },
    ];
    const edit = { op: 'transition', from: 'a', to: 'b', duration: 1 };
    // The exact comparison matters: a name written here would stay on the track and keep the
    // editor from choosing one.
    expect(applyPatch(short(layers), edit).project.tracks).toEqual([{ id: 'texts' }, { id: 'b-front' }]);
  });

  // There is no list of tracks, so the order follows from that of the clips. The patch has to
  // write down the tracks of all three to be able to put the new one between logo and title.
  test('a contour lies in front of its source, behind what lies in front of that', () => {
    const layers = ['back', 'logo', 'title'].map((id) => ({ id, src: 'a.png' }));
    const { project: result } = applyPatch(short(layers), { op: 'contour', clip: 'logo', id: 'line' });
    expect(trackIds(result)).toEqual(['back', 'logo', 'line-track', 'title']);
  });

  test('a sound has no outline', () => {
    const document = { layers: [{ id: 'heard', src: 'media/film.mp4#audio' }] } as unknown as Project;
    expect(() => applyPatch(document, { op: 'contour', clip: 'heard' })).toThrow('needs a PNG or video clip');
  });

  test('a sound is known by its file', () => {
    // The clip carries the same `video` facts as a film. Only the ending of its file tells that it
    // has no picture to hold.
    const layers = [{ ...film, id: 'voice', src: 'media/voice.mp3', timing: { start: 0, end: 9 } }];
    expect(() => applyPatch(short(layers), { op: 'freeze', clip: 'voice', at: 1, duration: 1 })).toThrow(
      'op 0: A frame hold needs a plain video clip',
    );
  });

  // Both parts come from one film: the first plays until 3s, the other from there to 8s. A hold at
  // 5s names the first by its old id, so the error tells when that plays and which clip has the
  // time that was meant.
  test('a film that the person has cut is not held in the part that plays at another time', () => {
    const rest = { ...film, id: 'rest', partOf: { clip: 'film', from: 3 }, timing: { start: 3, end: 8 } };
    const cut = short([{ ...film, id: 'film', timing: { start: 0, end: 3 } }, rest]);
    expect(() => applyPatch(cut, { op: 'freeze', clip: 'film', at: 5, duration: 1 })).toThrow(
      'op 0: clip film plays from 0s to 3s; clip rest, which was cut off it, plays at 5s',
    );
  });

  // The effect ends at 2s, and the clip now starts at 4s, so the effect's time is cut away. It has
  // set colours that last, and the clip has none of its own to show instead. It must therefore
  // stay at the new start.
  test.each([
    ['textStyle', { text: { content: 'Hi' } }],
    ['shapeStyle', { shape: { type: 'rectangle' } }],
  ])('a clip without colours of its own keeps those that a %s has led to', (preset, drawn) => {
    const effect = { preset, shapeFillTo: '#ff0000', shapeFillOpacityTo: 0.5 };
    const effects = [{ id: 'own', start: 1, end: 2, effect }];
    const document = short([{ id: 'title', ...drawn, timing: { start: 0, end: 9 }, effects }]);
    const { project: result } = applyPatch(document, {
      op: 'set',
      clip: 'title',
      value: { timing: { start: 4 } },
    });
    expect(clip(result, 'title').effects).toMatchObject([{ start: 4, effect }]);
  });

  // The clip starts at 0, so its own effect lies at 2–4s and the one on the lane at 1–5s. A hold
  // of 1s at 3s cuts both into three: a part up to 3, one over the hold until 4, and the remainder
  // moved by 1s. The parts on the lane end at 6 and those of the clip at 5.
  test('a hold keeps effect ranges that count from their clip’s start', () => {
    const effect = { preset: 'fade' };
    const effects = [{ id: 'own', at: 2, duration: 2, effect }];
    const layers = [{ ...film, trackId: 't', timing: { start: 0, end: 6 }, effects }];
    const lane = { id: 'fx', effects: [{ id: 'r', clipId: 'film', at: 1, duration: 4, effect }] };
    const { project: result, changed } = applyPatch(
      short(layers, { tracks: [{ id: 't', effectTracks: [lane] }] }),
      { op: 'freeze', clip: 'film', at: 3, duration: 1 },
    );
    expect(changed).toEqual(['froze clip film at 3s for 1s: hold film-hold, rest film-after']);
    expect(result.tracks![0]!.effectTracks![0]!.effects).toMatchObject([
      { id: 'r', clipId: 'film', start: 1, end: 3 },
      { clipId: 'film-hold', start: 3, end: 4 },
      { clipId: 'film-after', start: 4, end: 6 },
    ]);
    expect(result.layers.map((layer) => layer.effects!.map(({ start, end }) => [start, end]))).toEqual([
      [[2, 3]],
      [[3, 4]],
      [[4, 5]],
    ]);
  });

  test('a clip stays as large as a zoom has made it also behind a hold', () => {
    // The zoom ends at 2s, before the hold at 3s. It lies on the first part alone in time, yet its
    // result lasts, so the hold and the rest must both start at 1.2. Without that the picture
    // would jump back to its first size at the cut.
    const effects = [{ id: 'closer', at: 1, duration: 1, effect: { preset: 'zoom' } }];
    const layers = [{ ...film, timing: { start: 0, end: 6 }, effects }];
    const { project } = applyPatch(short(layers), { op: 'freeze', clip: 'film', at: 3, duration: 1 });
    const sizes = project.layers.map((clip) => zoomScaleAt(clip.effects!, 30 * clip.timing!.start, 300, 30));
    expect(sizes).toEqual([1, 1.2, 1.2]);
  });

  test('a scene of the library can be placed beside texts, which are stored without a picture', () => {
    const layers = [
      { id: 'title', text: { content: 'Hi' }, timing: { start: 0, end: 4 } },
      { ...film, timing: { start: 1, end: 3 } },
    ];
    const scenes = [{ id: 's', name: 'S', start: 1, end: 3 }];
    // The scene is registered and then stored, and the asset found that way is placed by a second
    // patch. At 5s its 2s give 5–7. The title and the film are copied, so four clips lie in the
    // project.
    const { project: result } = applyPatch(short(layers, { duration: 10, scenes }), [
      { op: 'register', scene: 's' },
      { op: 'store', scene: 's' },
    ]);
    const asset = result.assets!.find(({ kind }) => kind === 'scene')!;
    const placed = applyPatch(result, { op: 'place-scene', asset: asset.id, at: 5 }).project;
    expect(placed.scenes).toMatchObject([{ id: 's' }, { name: 'S', start: 5, end: 7, assetId: asset.id }]);
    expect(placed.layers).toHaveLength(4);
  });
});

describe('a film that is added', () => {
  // What the library says of the file includes loop and muted. These must not simply pass to a new
  // clip: it is expected to play once, with its sound on a clip of its own.
  const facts = { duration: 8, fps: 30, start: 0, end: 8, speed: 1, loop: true, muted: true, volume: 1 };
  const film = { id: 'film', name: 'Film', src: 'media/film.mp4', dimensions: { width: 640, height: 360 } };
  const add = (video: object, clip: object, operations: object[] = []) => {
    const assets = [{ ...film, video: { ...facts, ...video } }] as Project['assets'];
    const added = { op: 'add', clip: { id: 'new', src: film.src, ...clip } };
    return applyPatch({ ...project(), assets }, [added, ...operations]);
  };

  // The library marks the sound in two ways: as an asset of its own, with hasAudio false, or as
  // part of the film. Either has to lead to the same pair of clips.
  test.each([
    ['a person imported, its sound apart', { hasAudio: false, audioAssetId: 'sound' }],
    ['a program imported', { hasAudio: true }],
  ])(
    'as %s, plays once and sounds',
    (_, { audioAssetId, ...video }: { audioAssetId?: string; hasAudio: boolean }) => {
      const assets = [{ ...film, audioAssetId, video: { ...facts, ...video } }] as Project['assets'];
      const clip = {
        id: 'new',
        src: film.src,
        video: { start: 1, speed: 2, volume: 0.5 },
        timing: { start: 3 },
      };
      const { project: after, changed } = applyPatch({ ...project(), assets }, { op: 'add', clip });
      expect(changed).toEqual(['added clip new', 'added clip new-audio']);
      // From second 1 to 8 at speed 2 the film plays for 3.5s, so from 3s it ends at 6.5. The
      // written volume goes to the sound, and the picture is muted, or the film would be heard
      // twice. The sound lies behind the picture in the list.
      expect(after.layers.slice(-2)).toMatchObject([
        {
          id: 'new-audio',
          src: 'media/film.mp4#audio',
          timing: { start: 3, end: 6.5 },
          video: { volume: 0.5, muted: false },
        },
        { id: 'new', timing: { start: 3, end: 6.5 }, video: { start: 1, end: 8, loop: false, muted: true } },
      ]);
    },
  );

  test('can be cut by the next operation, and stays whole when it is muted', () => {
    const freeze = { op: 'freeze', clip: 'new', at: 2, duration: 1 };
    const { project: cut } = add({ hasAudio: true }, {}, [freeze]);
    // The film lasts 8s. Held at 2s for 1s, its remaining 6s lie from 3 to 9. This needs the
    // length taken from the library to be there before the second operation runs.
    expect(clip(cut, 'new-after').timing).toEqual({ start: 3, end: 9 });
    // A film added as muted gets no separate sound clip, which would be heard in spite of that.
    expect(add({ hasAudio: true }, { video: { muted: true } }).changed).toEqual(['added clip new']);
  });
});

// The track was marked for sounds. A film must take that mark away, or it would lie among the
// sounds though it has a picture. Another sound leaves the mark as it is.
test('a film in the place of a sound lies among the pictures', () => {
  const music = { id: 'a', src: 'media/a.mp3', trackId: 'music', timing: { start: 0, end: 4 } };
  const document = { layers: [music], tracks: [{ id: 'music', kind: 'audio' }] } as unknown as Project;
  const kindWith = (src: string) =>
    applyPatch(document, { op: 'set', clip: 'a', value: { src } }).project.tracks![0]!.kind;
  expect([kindWith('media/b.mp4'), kindWith('media/b.mp3')]).toEqual([undefined, 'audio']);
});

describe('the sound of a video', () => {
  const video = { duration: 8, start: 0, end: 4, loop: false };
  // Makes a picture and its sound with the same file and times, the sounds of several films on one
  // track and the pictures on another. The sound comes first in the list.
  const film = (id: string, start: number) => {
    const src = 'media/film.mp4';
    const timing = { start, end: start + 4 };
    return [
      { id: `${id}-audio`, src: `${src}#audio`, trackId: 'sounds', video, timing },
      { id, src, trackId: 'films', video: { ...video, muted: true, hasAudio: false }, timing },
    ];
  };
  const edited = (...operations: object[]) => {
    const tracks = [{ id: 'films' }, { id: 'sounds', gain: -3 }];
    const document = { fps: 30, layers: [...film('a', 0), ...film('b', 4)], tracks } as unknown as Project;
    const { project: after, changed } = applyPatch(document, operations);
    const times = after.layers.map(({ id, timing }) => [id, [timing!.start, timing!.end]]);
    return { after, changed, times: Object.fromEntries(times) };
  };

  // A sound that the patch moves by its own operation is not moved a second time: b and b-audio by
  // 1s each give 5–9, not 6–10. Even a move by 0 counts as placing it, so it then stays at 4–8.
  // The order of the two operations must not matter.
  test('moves with it, unless the patch places the sound itself', () => {
    const move = { op: 'move', clip: 'b', by: 1 };
    const { times, changed } = edited(move);
    expect([times.b, times['b-audio'], times['a-audio']]).toEqual([
      [5, 9],
      [5, 9],
      [0, 4],
    ]);
    expect(changed).toEqual(['moved clip b by 1s', 'moved clip b-audio by 1s with its video']);
    expect(edited(move, { op: 'move', clip: 'b-audio', by: 1 }).times['b-audio']).toEqual([5, 9]);
    expect(edited({ op: 'move', clip: 'b-audio', by: 0 }, move).times['b-audio']).toEqual([4, 8]);
    // Once apart, they stay apart.
    expect(edited({ op: 'set', clip: 'b', value: { video: { start: 1 } } }, move).times['b-audio']).toEqual([
      4, 8,
    ]);
  });

  test('moves with its own video, not with the same one on another track', () => {
    // Both pairs play the same file at the same time, so file and timing cannot tell which sound
    // belongs to which picture. The sound of a must stay at 0 while that of the copy moves.
    const [sound, picture] = film('copy', 0).map((clip) => ({ ...clip, trackId: clip.id }));
    const document = { fps: 30, layers: [...film('a', 0), sound, picture] } as unknown as Project;
    const { project } = applyPatch(document, { op: 'move', clip: 'copy', by: 2 });
    expect(project.layers.map(({ id, timing }) => [id, timing!.start])).toEqual([
      ['a-audio', 0],
      ['a', 0],
      ['copy-audio', 2],
      ['copy', 2],
    ]);
  });

  // For a moment the moved sound of a, at 2–6, lies over that of b, which is still at 4–8. Room
  // may be looked for only when both have moved; otherwise a-audio would get another track
  // although the two fit one behind the other.
  test('stays on its track when the patch moves the next video, too', () => {
    const { after, times } = edited(...['a', 'b'].map((id) => ({ op: 'move', clip: id, by: 2 })));
    expect([times['a-audio'], times['b-audio']]).toEqual([
      [2, 6],
      [6, 10],
    ]);
    expect(trackIds(after)).toEqual(['films', 'sounds']);
  });

  // The sound of b now begins at 3s, while that of a lasts until 4, so they cannot share a track.
  // The new track must have the gain of the old one, or the film would change its loudness in the
  // middle.
  test('overlaps the earlier one in a transition, on a track of its own', () => {
    const { after, times } = edited({ op: 'transition', from: 'a', to: 'b', duration: 1 });
    expect([times.b, times['b-audio']]).toEqual([
      [3, 7],
      [3, 7],
    ]);
    const { trackId } = clip(after, 'b-audio');
    expect(trackId).not.toBe('sounds');
    expect(after.tracks!.find((track) => track.id === trackId)).toMatchObject({ gain: -3 });
  });

  test('stays when only the picture is removed, which a warning tells', () => {
    const document = { layers: film('a', 0) } as unknown as Project;
    const left = (...ids: string[]) => {
      const operations = ids.map((id) => ({ op: 'remove', clip: id }));
      return partedSounds(document, applyPatch(document, operations).project);
    };
    // Removing the sound alone, or both together, is no reason to warn. Only a sound that stays
    // behind without its picture is reported.
    expect(left('a')).toEqual([expect.stringContaining('clip a-audio is the sound of clip a')]);
    expect([left('a-audio'), left('a', 'a-audio')]).toEqual([[], []]);
  });

  test('is missed when only the picture is trimmed', () => {
    const document = { layers: film('a', 0) } as unknown as Project;
    const trim = (id: string) => ({
      op: 'set',
      clip: id,
      value: { video: { start: 1 }, timing: { end: 3 } },
    });
    const warnings = (...ids: string[]) =>
      partedSounds(document, applyPatch(document, ids.map(trim)).project);
    // The picture is trimmed without its sound, so the two no longer play in step. The same trim
    // written for both gives no warning.
    expect(warnings('a')).toEqual([
      expect.stringContaining('clip a-audio no longer plays in step with clip a'),
    ]);
    expect(warnings('a', 'a-audio')).toEqual([]);
    const replaced = { op: 'set', clip: 'a', value: { src: 'media/song.mp3' } };
    expect(partedSounds(document, applyPatch(document, replaced).project)).toEqual([
      expect.stringContaining('clip a is only heard now'),
    ]);
    // Also when the patch itself has added both.
    const added = (...clips: Layer[]) => partedSounds({}, { layers: clips });
    const [sound, picture] = film('a', 0) as unknown as [Layer, Layer];
    expect(added(sound, picture)).toEqual([]);
    expect(added(sound, { ...picture, video: { ...picture.video!, speed: 2 } })).toHaveLength(1);
  });

  test('pauses while the picture is held', () => {
    const { after, times, changed } = edited({ op: 'freeze', clip: 'a', at: 1, duration: 2 });
    // The hold from 1 to 3s has no sound. The sound is cut at the same place and goes on at 3s,
    // from second 1 of its file. What follows on both tracks moves by 2s, so b and its sound stay
    // together.
    expect(times).toEqual({
      a: [0, 1],
      'a-audio': [0, 1],
      'a-hold': [1, 3],
      'a-after': [3, 6],
      'a-after-audio': [3, 6],
      b: [6, 10],
      'b-audio': [6, 10],
    });
    expect(clip(after, 'a-after-audio').video).toMatchObject({ start: 1, end: 4 });
    expect(changed[1]).toBe('paused clip a-audio with its video: rest a-after-audio');
  });
});

describe('a clip that gets another file', () => {
  const facts = { fps: 30, start: 0, speed: 1, loop: false, muted: true, volume: 1 };
  const asset = (name: string, width: number, video?: object) => {
    const dimensions = { width, height: 360 };
    return {
      id: name,
      name,
      src: `media/${name}`,
      dimensions,
      ...(video && { video: { ...facts, ...video } }),
    };
  };
  const assets = [
    asset('long.mp4', 640, { duration: 8, end: 8, hasAudio: true }),
    asset('short.mp4', 480, { duration: 3, end: 3, hasAudio: true }),
    asset('silent.mp4', 480, { duration: 3, end: 3, hasAudio: false }),
    asset('photo.png', 200),
  ];
  // Adds 5s of a long film, from second 2 to 7, and then writes another file into the clip.
  // `before` already holds the sound that the add has made, so the warnings show what the exchange
  // did to the pair.
  const exchanged = (src: string, value: object = {}) => {
    const add = {
      op: 'add',
      clip: { id: 'a', src: 'media/long.mp4', video: { start: 2, end: 7, volume: 0.5 } },
    };
    const before = applyPatch({ layers: [], assets } as unknown as Project, add).project;
    const { project: after } = applyPatch(before, { op: 'set', clip: 'a', value: { src, ...value } });
    return {
      picture: clip(after, 'a'),
      sound: clip(after, 'a-audio'),
      warnings: partedSounds(before, after),
    };
  };

  test("a film's sound alone is called after the film, which packages name by its content", () => {
    const music = { op: 'add', clip: { id: 'music', src: 'media/long.mp4#audio' } };
    const { project } = applyPatch({ layers: [], assets } as unknown as Project, music);
    // The name comes from the library's entry for the film. Its file name would not help in a
    // package, where files are named by their content.
    expect(clip(project, 'music').name).toBe('long.mp4 · 음성');
  });

  test('takes its name, size and length, and so does its sound', () => {
    const { picture, sound, warnings } = exchanged('media/short.mp4');
    // The old range from 2 to 7 does not fit a file of 3s, so the whole new file is used. The clip
    // keeps its 5s on the timeline. The sound changes its file too but keeps the volume of 0.5,
    // which was set for the clip and not for the file.
    expect(picture).toMatchObject({
      name: 'short.mp4',
      dimensions: { width: 480 },
      timing: { start: 0, end: 5 },
    });
    expect(picture.video).toMatchObject({ duration: 3, start: 0, end: 3, muted: true });
    expect(sound).toMatchObject({ src: 'media/short.mp4#audio', name: 'short.mp4 · 음성' });
    expect(sound.video).toMatchObject({ duration: 3, start: 0, end: 3, volume: 0.5, muted: false });
    expect(warnings).toEqual([]);
  });

  // The clip's name is that of its old file, and the library knows neither file. The name has to
  // go, since it would otherwise tell of a picture that is no longer there.
  test('is no longer called after a file that the library has never had', () => {
    const layers = [{ id: 'a', name: 'first.png', src: 'media/first.png', timing: { start: 0, end: 1 } }];
    const set = { op: 'set', clip: 'a', value: { src: 'media/second.png' } };
    expect(clip(applyPatch({ layers } as unknown as Project, set).project, 'a')).not.toHaveProperty('name');
  });

  test('keeps what the patch says, and loses what only videos have', () => {
    expect(exchanged('media/short.mp4', { video: { start: 1 } }).picture.video).toMatchObject({
      start: 1,
      end: 3,
    });
    const { picture, sound, warnings } = exchanged('media/photo.png');
    // A photo has no use for a range or a speed, so `video` goes as a whole. The sound of the old
    // film stays as it was and is reported; with a film that has no sound the same happens.
    expect(picture).not.toHaveProperty('video');
    expect([picture.dimensions!.width, sound.src]).toEqual([200, 'media/long.mp4#audio']);
    expect([warnings.length, exchanged('media/silent.mp4').warnings.length]).toEqual([1, 1]);
  });
});

// A scene in the library may be placed later without this document, so what is implied here must
// be written into it. The star gets its default size, the title a name from its words. The file is
// described from 0 to 9s, although the clip shows only the second from 2 to 3.
test('a stored scene is whole, though its shapes, texts and files were written without their size, name and length', () => {
  const inScene = { sceneId: 's', timing: { start: 0, end: 1 } };
  const src = 'media/film.mp4';
  const layers = [
    { id: 'star', shape: { type: 'star' }, ...inScene },
    { id: 'title', text: { content: 'My Kitchen' }, ...inScene },
    { id: 'film', src, video: { duration: 9, fps: 25, start: 2, end: 3 }, ...inScene },
  ];
  const scenes = [{ id: 's', name: 'S', start: 0, end: 1 }];
  const document = { layers, scenes, assets: [{ id: 'file', name: 'Film', src }] } as unknown as Project;
  const [, scene] = applyPatch(document, { op: 'store', scene: 's' }).project.assets!;
  const size = { width: 200, height: 200 };
  expect(scene!.scene!.layers).toMatchObject([{ dimensions: size, shape: size }, { name: 'My Kitchen' }, {}]);
  expect(scene!.scene!.assets).toMatchObject([{ src, video: { duration: 9, fps: 25, start: 0, end: 9 } }]);
});

// In the second case the film is stated as 1s long, and the clip begins at 8s. Nothing that is
// added may be cut to that old end: the effect, 1s after its clip's start, must come out at 9–11s,
// and the scene up to 13s must still be there.
test.each([{}, { durationInFrames: 30, output: { start: 0, end: 1 } }])(
  'what is added behind the present end stays, in %j',
  (length) => {
    const timing = { start: 8, end: 12 };
    const shake = { id: 'fx', at: 1, duration: 2, effect: { preset: 'shake' } };
    const { project: document } = applyPatch({ layers: [], ...length } as unknown as Project, [
      { op: 'add', clip: { id: 'a', src: PNG, timing, effects: [shake] } },
      { op: 'add', scene: { id: 's', name: 'S', start: 7, end: 13 } },
    ]);
    const media = new Map([[PNG, { src: PNG }]]);
    const { tracks, scenes } = savable(normalizeProject(expandAgentProject(document, { media })));
    expect(tracks![0]!.effectTracks![0]!.effects).toMatchObject([{ clipId: 'a', start: 9, end: 11 }]);
    expect(scenes).toHaveLength(1);
  },
);

// The range is written before the clip that makes the film long enough, so it must not be measured
// against the length of that moment. With the text up to 12s a range to 12 is right. One to 1200
// lies far past every clip and has to fail when the project is opened.
test.each([{ duration: 5 }, { durationInFrames: 150 }])(
  'the first clips of a new project (%j) can be exported to their end',
  (length) => {
    const output = (end: number) => ({ op: 'set', project: true, value: { output: { start: 0, end } } });
    const document = { width: 1280, height: 720, ...length, layers: [] } as never;
    const words = { op: 'add', clip: { id: 'words', text: 'Hello', ...at(0, 12) } };
    const texts = new Map([['words', { src: PNG, dimensions: { width: 100, height: 50 } }]]);
    const opened = (end: number) =>
      normalizeProject(expandAgentProject(applyPatch(document, [output(end), words]).project, { texts }));
    expect(opened(12).output).toEqual({ start: 0, end: 12 });
    // That is no film any more, but a slip.
    expect(() => opened(1200)).toThrow();
  },
);

// The parameter decides which of the two operations carries the wrong duration of 5; both run in
// either case. The facts about the file are handed in as the third argument and go before what is
// written, so the clip has 8s of film to play.
test.each(['add', 'set'])('how long a file is, the file says, not who writes it (%s)', (op) => {
  const src = 'media/film.mp4';
  const media = new Map([[src, playingFile(src, { duration: 8, fps: 30, hasAudio: false })]]);
  const video = { duration: 5, end: 8 };
  const operations = [
    { op: 'add', clip: { id: 'film', src, ...(op === 'add' && { video }) } },
    { op: 'set', clip: 'film', value: op === 'set' ? { video } : {} },
  ];
  const { layers } = applyPatch({ layers: [] }, operations, media).project;
  expect(layers).toMatchObject([
    { id: 'film', video: { duration: 8, end: 8 }, timing: { start: 0, end: 8 } },
  ]);
});

test('a volume curve stays with the sounds for which it was made when an agent trims their beginning', () => {
  const volumeKeys = [
    { time: 0, volume: 0.2 },
    { time: 3, volume: 0.2 },
    { time: 4, volume: 1 },
  ];
  const music = {
    id: 'music',
    src: 'a.wav',
    timing: { start: 0, end: 8 },
    video: { start: 0, end: 8, volumeKeys },
  };
  const trimmed = { timing: { start: 2 }, video: { start: 2 } };
  const curveAfter = (value: object) =>
    applyPatch({ layers: [music] } as never, { op: 'set', clip: 'music', value }).project.layers[0]!.video!
      .volumeKeys;
  // The beginning is cut by 2s, so the keys at 0, 3 and 4 fall at -2, 1 and 2. A curve starts at
  // 0, where it has the volume 0.2 at that point, and the key that was cut off is kept under
  // `earlier`. A curve that the patch writes itself is taken without a shift.
  expect(curveAfter(trimmed)).toEqual([
    { time: 0, volume: 0.2, earlier: [{ time: -2, volume: 0.2 }] },
    { time: 1, volume: 0.2 },
    { time: 2, volume: 1 },
  ]);
  const own = [{ time: 1, volume: 0.5 }];
  expect(curveAfter({ ...trimmed, video: { start: 2, volumeKeys: own } })).toEqual(own);
});

test('effects that an agent trims off a clip are there again when it draws that out, also once it was opened', () => {
  const shape = { type: 'ellipse', width: 100, height: 100 };
  // Two ways of writing an effect are mixed on purpose: a bare preset name in seconds of the film,
  // and an object that counts from its clip. Both must survive being trimmed away.
  const effects = [
    { effect: 'blur', start: 7, end: 8 },
    { effect: { preset: 'shake' }, at: 8, duration: 1 },
  ];
  const document = { layers: [{ id: 'a', shape, ...at(0, 10), effects }] } as unknown as Project;
  const trimmed = (end: number, from: Project) =>
    applyPatch(from, { op: 'set', clip: 'a', value: { timing: { end } } }).project;
  const cut = trimmed(5, document);
  expect(clip(cut, 'a').effects).toEqual([]);
  // Drawn out to 9s, the clip covers both effects again, at 7–8 and 8–9. They can come back only
  // because the first patch kept them aside in the document.
  expect(clip(trimmed(9, cut), 'a').effects).toMatchObject([effects[0], { start: 8, end: 9 }]);
  const opened = savable(expandAgentProject(structuredClone(cut) as never) as never);
  // Opening the trimmed document has to bring the effects that were set aside into the editor's
  // form, too, so that the bare name "blur" reads as a preset like the other.
  const [blur, shake] = clip(opened, 'a').trimmedEffects!;
  expect([blur!.effect.preset, shake!.effect.preset]).toEqual(['blur', 'shake']);
});
