import { describe, expect, test } from 'vitest';
import { normalizeProject } from '../document/project.ts';
import { testClip } from '../document/testing.ts';
import { withOpenEnds } from '../files/open-ranges.ts';
import type { StoredProject } from '../files/package.ts';
import { blankTimes } from './blank-times.ts';
import { applyPatch } from './patch.ts';
import { describeChanges } from './patch-summary.ts';
import {
  clipsOutside,
  emptiedTracks,
  frameZoomNotes,
  idleEffects,
  inactiveEffects,
  lostMembers,
  missedVoices,
  outlastedMedia,
  overlappingClips,
  partedContours,
  partedTransitions,
  regroupedClips,
  spilledScenes,
  textWarnings,
  unframedCanvas,
  unheardMixes,
} from './patch-warnings.ts';
import { unknownFields } from './unknown-fields.ts';

type Fields = Record<string, unknown>;
const document = (fields: Fields) => fields as StoredProject;
const cat = { id: 'cat-id', name: '고양이', src: 'media/cat.png', timing: { start: 0, end: 3 } };
const voice = { id: 'voice', src: 'media/film.mp4#audio' };
const lane = (fields: Fields, effects: Fields[]) => ({ id: 'fx', ...fields, effects });
const range = { id: 'r', clipId: 'cat-id', start: 0, end: 1, effect: { preset: 'zoom' } };
const own = { id: 'r', at: 0, duration: 1, effect: { preset: 'zoom' } };
const dog = { ...cat, id: 'dog-id' };
const onLane = (fields: Fields, ...effects: Fields[]) => ({
  layers: [cat],
  tracks: [{ id: 'cat-id', name: 'T', effectTracks: [lane(fields, effects)] }],
});
const onTwoLanes = (shown: Fields[], hidden: Fields[]) => ({
  layers: [cat],
  tracks: [{ id: 'cat-id', effectTracks: [lane({}, shown), lane({ id: 'off', visible: false }, hidden)] }],
});

describe('a change and whether it can be seen', () => {
  const picture = `data:image/png;base64,${'A'.repeat(90)}`;
  test.each<[name: string, before: Fields, after: Fields, lines: string[], visual: boolean]>([
    [
      'a moved clip',
      { layers: [cat] },
      { layers: [{ ...cat, timing: { start: 2, end: 5 } }] },
      ['clip cat-id ("고양이"): timing.start 0 → 2', 'clip cat-id ("고양이"): timing.end 3 → 5'],
      true,
    ],
    [
      'an effect that lies on its clip',
      { layers: [{ ...cat, effects: [{ id: 'e', at: 0, effect: { preset: 'zoom', zoomTo: 1.2 } }] }] },
      {
        layers: [
          {
            ...cat,
            effects: [
              { id: 'e', at: 0, effect: { preset: 'zoom', zoomTo: 1.5 } },
              { id: 'f', at: 1, duration: 1, effect: { preset: 'exit' } },
            ],
          },
        ],
      },
      ['effect e (zoom) on cat-id: effect.zoomTo 1.2 → 1.5', '+ effect f (exit) on cat-id 2–3s'],
      true,
    ],
    [
      'names and levels',
      { layers: [{ ...cat, video: { volume: 1, pan: 0, duck: { amount: -3 } } }], master: { gain: 1 } },
      {
        layers: [{ ...cat, name: 'Cat', video: { volume: 2, pan: 1, duck: { amount: -6 } } }],
        master: { gain: 2 },
      },
      [
        'clip cat-id ("Cat"): name "고양이" → "Cat"',
        'clip cat-id ("Cat"): video.volume 1 → 2',
        'clip cat-id ("Cat"): video.pan 0 → 1',
        'clip cat-id ("Cat"): video.duck.amount -3 → -6',
        'project: master.gain 1 → 2',
      ],
      false,
    ],
    [
      'new and removed clips',
      { layers: [{ id: 'text', text: {} }] },
      { layers: [{ ...cat, timing: { start: 1.5, end: null } }] },
      ['+ clip cat-id ("고양이"), image 1.5–ends', '- clip text, text', '+ track cat-id', '- track text'],
      true,
    ],
    [
      'a film that nobody has measured yet',
      { layers: [] },
      { layers: [{ id: 'film', src: 'media/film.MOV' }] },
      ['+ clip film, video', '+ track film'],
      true,
    ],
    ['a new sound', { layers: [] }, { layers: [voice] }, ['+ clip voice, audio', '+ track voice'], false],
    [
      'long values and inline pictures',
      { layers: [{ ...cat, src: picture, notes: 'a'.repeat(60) }] },
      { layers: [{ ...cat, notes: 'b'.repeat(61) }] },
      [
        'clip cat-id ("고양이"): src <data image/png> → "media/cat.png"',
        `clip cat-id ("고양이"): notes "${'a'.repeat(60)}" → "${'b'.repeat(57)}…"`,
      ],
      true,
    ],
    [
      'effects and their lanes',
      onLane({}, range),
      onLane(
        { visible: false },
        { ...range, end: null },
        { ...range, id: 'new', effect: { preset: 'exit' } },
      ),
      [
        'effect r (zoom) on cat-id: end 1 → 3',
        '+ effect new (exit) on cat-id 0–1s',
        'track cat-id ("T"): lanes.fx.visible true → false',
      ],
      true,
    ],
    [
      'one of two effects with the same id',
      { layers: [cat, dog].map((clip) => ({ ...clip, effects: [own] })) },
      {
        layers: [
          { ...cat, effects: [{ ...own, duration: 2 }] },
          { ...dog, effects: [own] },
        ],
      },
      ['effect r (zoom) on cat-id: end 1 → 2'],
      true,
    ],
    [
      'effects that change places on their lanes',
      onTwoLanes([range, { ...range, id: 's' }], [{ ...range, id: 'h' }]),
      onTwoLanes([{ ...range, id: 's' }, range, { ...range, id: 'h' }], []),
      ['effect h (zoom) on cat-id: lane "off" → "fx"', 'effects of clip cat-id ("고양이") reordered'],
      true,
    ],
    [
      'tracks only written out',
      { layers: [cat, voice] },
      { layers: [cat, voice], tracks: [{ id: 'cat-id' }] },
      [],
      false,
    ],
    [
      'a track that goes into a group with its clips',
      { layers: [cat] },
      { layers: [cat], tracks: [{ id: 'cat-id', groupId: 'g' }] },
      ['track cat-id: groupId (none) → "g"'],
      true,
    ],
    [
      'tracks in another order',
      { layers: [], tracks: [{ id: 'a' }, { id: 'b' }] },
      { layers: [], tracks: [{ id: 'b' }, { id: 'a' }] },
      ['tracks reordered (changes what is drawn on top)'],
      true,
    ],
  ])('%s', (_, before, after, lines, visual) => {
    expect(describeChanges(document(before), document(after))).toEqual({ lines, visual, truncated: 0 });
  });

  test('what no longer fits is counted, and still tells whether it can be seen', () => {
    const scenes = Object.fromEntries(Array.from({ length: 39 }, (_, index) => [`scene${index}`, 1]));
    const summary = describeChanges(
      document({ assetFolders: [] }),
      document({ assetFolders: ['a'], ...scenes, width: 9 }),
    );
    expect(summary).toMatchObject({ visual: true, truncated: 11 });
    expect(summary.lines).toHaveLength(30);
  });
});

test('fields that nobody reads are named, unless a clip has them already', () => {
  const clip = { zIndex: 2, sprite: {}, placement: { x: 1, zIndex: 3 } };
  const operations = [
    { op: 'set', clip: 'cat-id', value: clip },
    { op: 'remove', clip: 'x' },
  ];
  const placement =
    'op 0: placement.zIndex is not a placement field (x, y, scale, scaleX, scaleY, rotation, flipX, flipY, keepAspect); drawing order comes from the track order';
  expect(unknownFields(document({ layers: [cat] }), operations)).toEqual([
    'op 0: clip field "zIndex" is not used by the editor and will have no effect',
    placement,
  ]);
  expect(unknownFields(document({ layers: [{ ...cat, zIndex: 1 }] }), operations)).toEqual([placement]);
});

test.each<[operation: Fields, unknown: string[]]>([
  [
    { op: 'set', clip: 'cat-id', value: { text: { content: 'A', colour: 1, font: 'x', bold: true } } },
    ['colour', 'font'],
  ],
  [{ op: 'add', clip: { shape: { type: 'star', fillColor: '#ffffff', fill: '#ffffff' } } }, ['fillColor']],
  [{ op: 'add', to: 'a', effect: { effect: { preset: 'move', toX: 1, moveAngle: 0 } } }, ['toX']],
  [
    { op: 'effects', clip: 'a', effects: [{ effect: { preset: 'gate', gateThreshold: -40, level: 1 } }] },
    ['level'],
  ],
  [{ op: 'set', effect: 'r', value: { at: 1, effect: { zoomTo: 2, to: 2 } } }, ['to']],
  [{ op: 'add', clip: { video: { start: 1, trim: 2 }, timing: { from: 1 } } }, ['from', 'trim']],
  [{ op: 'add', clip: { lamp: { type: 'rays', rays: 8 }, shadow: { x: 4, blur: 3 } } }, ['type', 'x']],
  [{ op: 'add', clip: { rect: { x: 0, y: 0, width: 9, height: 9, color: '#ff0000' } } }, ['color']],
  [{ op: 'set', track: 't', value: { gain: -3, volume: 0.5 } }, ['volume']],
  [{ op: 'add', to: 'a', effect: { at: 0, preset: 'enter' } }, ['preset']],
  [
    { op: 'set', project: true, value: { background: '#ffffff', output: { start: 0, end: 1 } } },
    ['background'],
  ],
  [{ op: 'add', clip: { text: 'Hi' }, at: 3, track: 'main', after: 'main' }, ['at', 'track']],
  [{ op: 'add', track: { name: 'T' }, to: 'a' }, ['to']],
  [{ op: 'move', clip: 'a', by: 1, track: 'main', ripple: true }, ['ripple']],
  [{ op: 'transition', from: 'a', to: 'b', kind: 'push-left' }, ['kind']],
])('a guessed field is named: %j', (operation, unknown) => {
  const warnings = unknownFields(document({}), operation);
  expect(warnings.map((warning) => /field "(\w+)"/.exec(warning)?.[1])).toEqual(unknown);
});

test.each([
  ['end', '"timing":{'],
  ['duration', '"timing":{"start":0,"end":2}'],
  ['x', '"placement":{"x"'],
  ['volume', '"video":{"volume"'],
  ['fontSize', '"text":{"content"'],
  ['opacity', 'an effect {"preset":"shapeStyle"'],
])('who writes "%s" beside the record that has it is told where it stands', (field, place) => {
  const [warning] = unknownFields(document({}), { op: 'set', clip: 'a', value: { [field]: 1 } });
  expect(warning).toContain(`: write ${place}`);
});

test('who gives the canvas a colour is told of a rectangle that lies behind everything', () => {
  const tracks = [{ id: 'sky' }, { id: 'cat-id' }];
  const film = document({ width: 640, height: 360, layers: [cat, { ...cat, id: 'sky' }], tracks });
  const value = { backgroundColor: '#112233' };
  const [warning] = unknownFields(film, { op: 'set', project: true, value });
  const { project } = applyPatch(film, JSON.parse(/\((.*)\)/.exec(warning!)![1]!));
  expect(project.tracks!.map(({ id }) => id)).toEqual(['backdrop', 'sky', 'cat-id']);
});

test('who only gives the canvas another size is told what takes the clips along', () => {
  const film = document({
    width: 640,
    height: 360,
    layers: [{ ...cat, dimensions: { width: 9, height: 9 } }],
  });
  const set = { op: 'set', project: true, value: { width: 360, height: 640 } };
  const reframe = { op: 'reframe', width: 360, height: 640 };
  const told = (operations: object) => unframedCanvas(film, applyPatch(film, operations).project, operations);
  const [steps] = /\[.*\]/.exec(told(set)[0]!)!;
  const { project } = applyPatch(applyPatch(film, set).project, JSON.parse(steps));
  expect(project.layers).toEqual(applyPatch(film, reframe).project.layers);
  expect([told(JSON.parse(steps)), told({ ...set, value: { width: 640, fps: 25 } })]).toEqual([[], []]);
  const empty = document({ width: 640, height: 360 });
  expect(unframedCanvas(empty, applyPatch(empty, set).project, set)).toEqual([]);
});

test('clips that last longer than what they play are named with the moment at which that ends', () => {
  const film = (end: number, video: Fields, src = 'a.mp4') =>
    document({ fps: 30, layers: [{ id: 'a', src, timing: { start: 2, end }, video: { end: 8, ...video } }] });
  const told = (end: number, video: Fields, src?: string) =>
    outlastedMedia(film(10, {}), film(end, video, src));
  expect(told(12, {})).toEqual([expect.stringMatching(/last frame stands still\. End it at 10s/)]);
  expect(told(10, { speed: 2 }, 'a.mp3')).toEqual([expect.stringMatching(/silent\. End it at 6s/)]);
  for (const video of [{ loop: true }, { freeze: 1 }]) expect(told(12, video)).toEqual([]);
  expect([told(10.02, {}), outlastedMedia(film(12, {}), film(12, {}))]).toEqual([[], []]);
});

test('a project with a length in frames has none in seconds', () => {
  const set = { op: 'set', project: true, value: { duration: 20 } };
  expect(unknownFields(document({ durationInFrames: 300 }), set)).toEqual([
    expect.stringContaining('"durationInFrames"'),
  ]);
  expect(unknownFields(document({}), set)).toEqual([]);
});

test('who changes the volume of a silent video is told where its sound is', () => {
  const played = { timing: { start: 0, end: 2 }, video: { start: 0, end: 2, speed: 1 } };
  const placed = [
    { id: 'seen', src: 'media/a.mp4', groupId: 'placed', ...played },
    { id: 'heard', src: 'media/a.mp4#audio', groupId: 'placed', ...played },
  ];
  const layers = [{ id: 'film' }, { id: 'film-audio' }, ...placed];
  const set = (clip: string) => ({ op: 'set', clip, value: { video: { volume: 0.5 } } });
  const operations = ['film', 'film-audio', 'seen', 'heard'].map(set);
  expect(unknownFields(document({ layers }), operations)).toEqual([
    'op 0: clip film has no sound of its own: set video.volume on clip film-audio',
    'op 2: clip seen has no sound of its own: set video.volume on clip heard',
  ]);
});

test('new effects that will not render are named once', () => {
  const off = { ...range, id: 'off', enabled: false };
  const after = document(onLane({ visible: false }, range, off));
  const hidden =
    'which is hidden: it will not render. Show the lane ({"op":"set","track":"cat-id","value":…}) or move the range to a visible lane.';
  expect(inactiveEffects(document(onLane({}, range, off)), after)).toEqual([
    `effect r (zoom) on clip cat-id is on lane fx of track cat-id, ${hidden}`,
    `effect off (zoom) on clip cat-id is on lane fx of track cat-id, ${hidden}`,
  ]);
  expect(inactiveEffects(after, after)).toEqual([]);
  expect(inactiveEffects(document({}), document(onLane({}, off)))).toEqual([
    'effect off (zoom) on clip cat-id is disabled (enabled:false): it will not render.',
  ]);
});

test('effects that do nothing where they lie say what they lack', () => {
  const effects = (preset: string) => [{ id: 'r', effect: { preset } }];
  const music = { id: 'music', src: 'a.mp3', effects: effects('duck') };
  const film = { id: 'film', src: 'a.mp4', effects: effects('eq') };
  const sound = { id: 'film-audio', src: 'a.mp4#audio' };
  const warnings = (...layers: object[]) => idleEffects(document({}), document({ layers }));
  expect(warnings(film, sound)).toEqual([
    'effect r (eq) on clip film is not heard: sound effects work on sound clips. Put it on clip film-audio.',
  ]);
  expect(warnings(music)).toEqual([expect.stringContaining('no track has the role "voice"')]);
  expect(warnings({ ...film, effects: effects('fade') })).toEqual([expect.stringContaining('"enter"')]);
  expect(warnings({ ...music, effects: effects('exit') })).toEqual([expect.stringContaining('"fadeOut"')]);
  const spoken = document({ layers: [music], tracks: [{ id: 'film-audio', role: 'voice' }] });
  expect(idleEffects(document({}), spoken)).toEqual([]);
});

test('who changes the volume of a film’s track is told on which one it is heard', () => {
  const layers = [
    { id: 'film', src: 'a.mp4', trackId: 'take', video: { muted: true } },
    { id: 'film-audio', src: 'a.mp4#audio', trackId: 'heard' },
  ];
  const film = (take: Fields, heard: Fields = {}) =>
    document({
      layers,
      tracks: [
        { id: 'take', ...take },
        { id: 'heard', ...heard },
      ],
    });
  const quiet = { gain: -12 };
  const mend = '{"op":"set","track":"heard","value":{"gain":-12}}';
  expect(unheardMixes(film({}), film(quiet))).toEqual([expect.stringContaining(mend)]);
  expect(unheardMixes(film(quiet), film(quiet))).toEqual([]);
  expect(unheardMixes(film({}), film(quiet, quiet))).toEqual([]);
  expect(unheardMixes(film({}), film({}, quiet))).toEqual([]);
});

test('a part of a recording for which the music does not go down is named once', () => {
  const music = { id: 'music', src: 'a.mp3', effects: [{ id: 'r', effect: { preset: 'duck' } }] };
  const talk = (...ids: string[]) =>
    document({
      layers: [music, ...ids.map((id) => ({ id, src: 'film.mp4#audio' }))],
      tracks: [{ id: 'a', role: 'voice' }, { id: 'b' }],
    });
  const mended = '{"op":"set","track":"b","value":{"role":"voice"}}';
  expect(missedVoices(talk('a'), talk('a', 'b'))).toEqual([expect.stringContaining(mended)]);
  expect(missedVoices(talk('a', 'b'), talk('a', 'b'))).toEqual([]);
  expect(missedVoices(document({}), talk('b'))).toEqual([]);
});

test('clips that come to lie over others of their track are named, those that did before are not', () => {
  const on = (id: string, start: number, end: number) => ({ id, trackId: 't', timing: { start, end } });
  const placed = (...layers: object[]) => document({ fps: 30, layers });
  const before = placed(on('a', 0, 2), on('b', 2, 4), on('old', 3, 5));
  expect(overlappingClips(before, placed(on('a', 0, 2.01), on('b', 2, 4), on('old', 3, 5)))).toEqual([]);
  expect(overlappingClips(before, placed(on('a', 1, 3), on('b', 2, 4), on('old', 3, 5)))).toEqual([
    'clip a overlaps clip b on track t: give it another time, or a track of its own',
  ]);
  const reframed = applyPatch(placed(), { op: 'reframe', width: 640, height: 1280, cover: true }).project;
  expect(reframed.layers).toHaveLength(2);
  expect(overlappingClips(placed(), reframed)).toEqual([]);
});

test('a clip that leaves the one from which it took over is named with what brings it back', () => {
  const slides = (start: number) => {
    const [a, b] = [0, start].map((time) => ({ timing: { start: time, end: time + 3 } }));
    const transitionIn = { from: 'a', type: 'push-left' };
    return document({
      fps: 30,
      layers: [
        { id: 'a', ...a },
        { id: 'b', ...b, transitionIn },
      ],
    });
  };
  const again = '{"op":"transition","from":"a","to":"b","type":"push-left","duration":0.6}';
  expect(partedTransitions(slides(2.4), slides(3))).toEqual([expect.stringContaining(again)]);
  expect([slides(2), slides(3)].flatMap((film) => partedTransitions(film, film))).toEqual([]);
});

test('an agent hears that its intro has moved the end of the film out of what is exported', () => {
  const film = (end: number, output?: object) =>
    document({ layers: [{ id: 'a', timing: { start: 0, end } }], ...(output && { output }) });
  const output = { start: 0, end: 8 };
  const told = clipsOutside(film(8, output), film(11, output));
  expect(told).toEqual([expect.stringContaining('"value":{"output":{"start":0,"end":11}}')]);
  const shortened = clipsOutside(film(8, output), film(6, output));
  expect(shortened).toEqual([expect.stringContaining('"value":{"output":{"start":0,"end":6}}')]);
  // Who cuts the film there does so on purpose.
  expect(clipsOutside(film(9, output), film(11, output))).toEqual([]);
  expect(clipsOutside(film(8, output), film(11, { start: 0, end: 9 }))).toEqual([]);
  expect(clipsOutside(film(8), film(11))).toEqual([]);
  const lasting = (end: number) => document({ ...film(end), duration: 8 });
  expect(clipsOutside(lasting(8), lasting(11))).toEqual(told);
  expect(clipsOutside(film(8, output), document({ layers: [], output }))).toEqual([]);
});

test('an agent hears of the tracks that its transitions have emptied', () => {
  const photo = (id: string, start: number) => ({ id, src: 'a.png', timing: { start, end: start + 3 } });
  const film = document({ layers: [photo('b', 3), photo('a', 0)], tracks: [{ id: 'b' }, { id: 'a' }] });
  const { project } = applyPatch(film, { op: 'transition', from: 'a', to: 'b', duration: 1 });
  const [told] = emptiedTracks(film, project);
  const tidied = applyPatch(project, JSON.parse(told!.slice(told!.indexOf('[')))).project;
  expect(tidied.tracks!.map(({ id }) => id)).toEqual(['a', 'b-front']);
  const without = applyPatch(film, { op: 'remove', clip: 'b' }).project;
  expect([emptiedTracks(film, without), emptiedTracks(project, project)]).toEqual([[], []]);
});

test('an outline that stayed when its clip moved can follow', () => {
  const film = (start: number, outlined = 0) => {
    const followContour = { sourceId: 'logo', threshold: 8, tolerance: 1 };
    const [logo, outline] = [start, outlined].map((time) => ({ timing: { start: time, end: time + 2 } }));
    return document({
      layers: [
        { id: 'logo', ...logo },
        { id: 'line', followContour, ...outline },
      ],
    });
  };
  const again = '{"op":"set","clip":"line","value":{"timing":{"start":3,"end":5}}}';
  expect(partedContours(film(0), film(3))).toEqual([expect.stringContaining(again)]);
  expect([film(0), film(3, 3), film(0, 1)].flatMap((after) => partedContours(film(0), after))).toEqual([]);
  expect(partedContours(film(0, 1), film(3, 1))).toEqual([]);
});

test('an agent hears of a blank that it leaves in the film', () => {
  const film = (...times: [start: number, end: number, more?: Fields][]) =>
    document({
      layers: times.map(([start, end, more], index) => ({ id: `${index}`, timing: { start, end }, ...more })),
    });
  const whole = film([0, 3], [3, 6], [6, 9]);
  const told = [expect.stringMatching(/from 5 to 6s .* by -1s/)];
  expect(blankTimes(whole, film([0, 3], [2, 5], [6, 9]))).toEqual(told);
  expect(
    blankTimes(whole, film([0, 3], [2, 5], [6, 9], [0, 9, { src: 'a.mp3' }], [0, 9, { lamp: {} }])),
  ).toEqual(told);
  expect(blankTimes(whole, film([0, 3], [2, 5], [5.01, 9]))).toEqual([]);
  expect(blankTimes(whole, film([0, 3], [2, 5], [6, 9], [0, 9]))).toEqual([]);
  const caption = { text: {} };
  expect(blankTimes(whole, film([0, 3], [2, 5], [6, 9], [0, 9, caption]))).toEqual(told);
  const card = [3, 6, caption] as const;
  expect(blankTimes(film([0, 3], [...card], [6, 9]), film([0, 3], [2, 5, caption], [6, 9]))).toEqual(told);
  // A new card takes the place of a picture.
  const ending = { output: { start: 0, end: 9 } };
  const credits = { ...film([0, 3], [3, 6], [6, 7], [7, 9, caption]), ...ending };
  expect(blankTimes({ ...whole, ...ending }, credits)).toEqual([]);
  // A transition has moved the last picture, and the words go on without it.
  const last = (end: number) => ({ ...film([0, end], [5, 9, caption]), output: { start: 0, end: 9 } });
  expect(blankTimes(last(9), last(8))).toEqual([expect.stringMatching(/from 8 to 9s .* end all at 8s/)]);
  expect(blankTimes(last(8), last(8))).toEqual([]);
  // It was there before, and has moved.
  expect(blankTimes(film([0, 3], [4, 9]), film([0, 5], [6, 9]))).toEqual([]);
  // Who begins with the titles isn't done yet.
  expect(blankTimes(film([0, 3]), film([0, 3], [4, 9]))).toEqual([]);
});

test('who names a group that is not there is told which there are', () => {
  const film = (groupId?: string) =>
    document({
      layers: [
        { id: 'box', group: true },
        { id: 'a', groupId },
      ],
    });
  expect(lostMembers(film(), film('bx'))).toEqual([expect.stringContaining('Groups: box')]);
  expect([lostMembers(film(), film('box')), lostMembers(film('bx'), film('bx'))]).toEqual([[], []]);
});

test('an agent hears which parts of a placed scene cover what lies around it', () => {
  const clip = (id: string, start: number, end: number, sceneId?: string) => ({
    ...{ id, name: id, timing: { start, end } },
    ...(sceneId && { sceneId }),
  });
  const film = document({ layers: [clip('talk', 0, 6)] });
  const withScene = (at: number) =>
    document({
      layers: [...film.layers!, clip('back', at - 2, at + 4, 's'), clip('title', at, at + 3, 's')],
      scenes: [{ id: 's', name: 'S', start: at, end: at + 3, assetId: 'stored' }],
    });
  const mend = '{"op":"set","clip":"back","value":{"timing":{"start":7,"end":10}}}';
  expect(spilledScenes(film, withScene(7))).toEqual([expect.stringContaining(mend)]);
  expect(spilledScenes(film, withScene(8))).toEqual([]);
  expect(spilledScenes(withScene(7), withScene(7))).toEqual([]);
});

test('texts that do not fit are told to whoever wrote or placed them', () => {
  const titled = (content: string, y = 0) =>
    document({ width: 640, layers: [{ id: 't', text: { content }, placement: { y } }] });
  const notes = [{ id: 't', broken: ['Hel/lo'], wide: true as const, cut: 12, aside: -9 }];
  const moving = (by: string) => `{"op":"shift","clips":["t"],${by}}`;
  const told = ['breaks words: Hel/lo', 'wider than the canvas', moving('"y":-12'), moving('"x":9')];
  const containing = (texts: string[]) => texts.map((text) => expect.stringContaining(text));
  expect(textWarnings(titled('Hi'), titled('Hello'), notes)).toEqual(containing(told));
  expect(textWarnings(titled('Hello'), titled('Hello', 9), notes)).toEqual(containing(told.slice(1)));
  expect(textWarnings(titled('Hello'), titled('Hello'), notes)).toEqual([]);
});

test('clips that move with their group are named when they leave it, with what keeps them where they were', () => {
  const film = (rotation: number, groupId?: string) =>
    document({
      layers: [
        { id: 'box', group: true, placement: { x: rotation && 100, y: 0, scale: 1, rotation } },
        { id: 'a', groupId, placement: { x: 50, y: -100, scale: 0.5, flipX: true } },
      ],
    });
  const [told, ...others] = regroupedClips(film(90, 'box'), film(90));
  expect(others).toEqual([]);
  expect(told).toContain('from the centre of the canvas');
  const { value } = JSON.parse(told!.slice(told!.indexOf('{')));
  const placement = {
    x: 200,
    y: 50,
    scale: 0.5,
    scaleX: 1,
    scaleY: 1,
    rotation: -90,
    flipX: null,
    flipY: true,
  };
  expect(value).toEqual({ placement });
  expect(regroupedClips(film(90), film(90, 'box'))).toHaveLength(1);
  expect(regroupedClips(film(0, 'box'), film(0))).toEqual([]);
});

describe('camera moves', () => {
  const zoom = (id: string, at: number, effect: Fields) => ({
    id,
    at,
    duration: 1,
    effect: { preset: 'frameZoom', ...effect },
  });
  const notes = (before: Fields[], after: Fields[]) =>
    frameZoomNotes(
      document({ layers: [{ ...cat, effects: before }] }),
      document({ layers: [{ ...cat, effects: after }] }),
    );
  const first = zoom('one', 0, { viewToZoom: 2 });

  test('that stand still', () => {
    const back = zoom('two', 1, { viewToZoom: 1 });
    expect(notes([first], [first, back])).toEqual([
      'effect two (frameZoom) on clip cat-id does not move: it starts from the view the previous frameZoom range left (zoom 1 at 0.5,0.5; a range leaves its end view only with viewHold:true, otherwise the view snaps back to zoom 1 when it ends) and goes to the same view. Set viewFromZoom/viewFromX/viewFromY, or viewHold:true on the previous range.',
    ]);
    expect(notes([], [zoom('one', 0, { viewToZoom: 2, viewHold: true }), back])).toEqual([]);
    expect(notes([first, back], [first, back])).toEqual([]);
  });

  test('that look past the picture', () => {
    const name = 'effect one (frameZoom) on clip cat-id';
    expect(notes([], [zoom('one', 0, { viewFromZoom: 0.8, viewToZoom: 2, viewToX: 0.2 })])).toEqual([
      `${name}: the from view (zoom 0.8 at 0.5,0.5) shows the picture's transparent edges (zoom below 1).`,
      `${name}: the to view (zoom 2 at 0.2,0.5) shows the picture's transparent edges; at zoom 2 keep x and y within 0.25–0.75.`,
    ]);
  });
});

test.each(['r', 'other'])('an effect that is written again as it was is no change (id %s)', (id) => {
  const effect = { preset: 'duck', duckAmount: -14 };
  const { layers, tracks } = normalizeProject({
    ...{ layers: [testClip('music')], durationInFrames: 150 },
    tracks: [
      {
        id: 'music',
        name: 'Music',
        effectTracks: [
          { id: 'fx', name: 'FX', effects: [{ id: 'r', clipId: 'music', start: 0, end: null, effect }] },
        ],
      },
    ],
  });
  const before = withOpenEnds({ layers, tracks: tracks! });
  const rewritten = (amount: number) =>
    applyPatch(before, {
      ...{ op: 'effects', clip: 'music' },
      effects: [{ id, effect: { preset: 'duck', duckAmount: amount } }],
    }).project;
  expect(describeChanges(before, rewritten(-14)).lines).toEqual([]);
  expect(describeChanges(before, rewritten(-20)).lines).toHaveLength(id === 'r' ? 1 : 2);
});

test('what an edit writes out of an effect or a shape is no change of that', () => {
  const effects = [{ id: 'r', effect: { preset: 'zoom', zoomTo: 1.5 } }];
  const before = document({ layers: [{ id: 'a', src: 'a.png', timing: { start: 0, end: 3 }, effects }] });
  const longer = applyPatch(before, { op: 'set', clip: 'a', value: { timing: { end: 5 } } }).project;
  expect(describeChanges(before, longer).lines).toEqual(['clip a: timing.end 3 → 5']);
  const size = { width: 200, height: 50 };
  const button = {
    id: 'b',
    shape: { type: 'rectangle', ...size },
    dimensions: size,
    placement: { scale: 1 },
  };
  const drawn = document({ layers: [button] });
  const wider = applyPatch(drawn, { op: 'set', clip: 'b', value: { shape: { width: 300 } } }).project;
  const { lines } = describeChanges(drawn, wider);
  expect(lines.filter((line) => line.includes(' shape.'))).toEqual(['clip b: shape.width 200 → 300']);
});
