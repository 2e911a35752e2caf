import { expect, test } from 'vitest';
import { groupProblems } from '../document/group-model.ts';
import { savable, testClip, testProject } from '../document/testing.ts';
import { planAssetPlacement } from '../edits/asset-placement.ts';
import { registerRemote } from '../media/media-store.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Asset, Project } from '../records/project.ts';
import { cutOffSettings } from './cut-off-warnings.ts';
import type { AgentFailure } from './failure.ts';
import { applyPatch } from './patch.ts';

/** A film of 8 s with its sound, as a person places it at 2 s: a group of both. */
function placedFilm(): Project {
  registerRemote('media/film.mp4', { type: 'video/mp4', size: 1 });
  registerRemote('media/film.mp4#audio', { type: 'audio/mp4', size: 1 });
  const video = { duration: 8, fps: 30, start: 0, end: 8, speed: 1, loop: false, volume: 1 };
  const dimensions = { width: 64, height: 64 };
  const film = { id: 'film', name: 'Film', src: 'media/film.mp4', dimensions, audioAssetId: 'sound' };
  const assets = [
    { ...film, video: { ...video, muted: true, hasAudio: false } },
    {
      ...film,
      id: 'sound',
      src: 'media/film.mp4#audio',
      audioAssetId: undefined,
      video: { ...video, muted: false, hasAudio: true },
    },
  ] as Asset[];
  const project = testProject([], { assets, tracks: [], durationInFrames: 900 });
  const names: Record<string, number> = {};
  const uid = (kind: string) => {
    names[kind] = (names[kind] ?? 0) + 1;
    return kind + names[kind];
  };
  const { layers, tracks } = planAssetPlacement(project, assets[0]!, 2, null, { uid });
  return JSON.parse(JSON.stringify({ ...project, layers, tracks }));
}

const times = ({ layers }: Project) =>
  Object.fromEntries(layers.map(({ id, timing }) => [id, [timing!.start, timing!.end]]));
const [picture, sound, group] = ['layer1', 'layer2', 'group1'];
const title = { id: 'title', src: 'media/title.png', dimensions: { width: 64, height: 64 } };
const trim = { timing: { start: 2, end: 5 }, video: { end: 3 } };

test.each<[string, object[], Record<string, [number, number]>]>([
  [
    'moves',
    [{ clip: group, value: { timing: { start: 10, end: 18 } } }],
    { [group]: [10, 18], [picture]: [10, 18], [sound]: [10, 18] },
  ],
  [
    'moves and is cut at its end',
    [{ clip: group, value: { timing: { start: 10, end: 14 } } }],
    { [group]: [10, 14], [picture]: [10, 18], [sound]: [10, 18] },
  ],
  [
    'moves by the times that agents read, and stays whole',
    [
      { op: 'move', clip: group, to: 10 / 3 },
      { clip: group, value: { timing: { start: 8.333, end: 16.334 } } },
    ],
    { [group]: [8.333, 16.333], [picture]: [8.333, 16.333], [sound]: [8.333, 16.333] },
  ],
  [
    'moves without an end of its own',
    [{ clip: group, value: { timing: { start: 4, end: null } } }],
    { [group]: [4, 12], [picture]: [4, 12], [sound]: [4, 12] },
  ],
  [
    'is trimmed at its start',
    [{ clip: group, value: { timing: { start: 4 } } }],
    { [group]: [4, 10], [picture]: [2, 10], [sound]: [2, 10] },
  ],
  [
    'plays twice as fast',
    [{ clip: group, value: { groupSpeed: 2 } }],
    { [group]: [2, 6], [picture]: [2, 6], [sound]: [2, 6] },
  ],
  [
    'ends with what it holds',
    [
      { clip: picture, value: trim },
      { clip: sound, value: trim },
    ],
    { [group]: [2, 5], [picture]: [2, 5], [sound]: [2, 5] },
  ],
  [
    'follows its film to another time',
    [{ op: 'move', clip: picture, by: 6 }],
    { [group]: [8, 16], [picture]: [8, 16], [sound]: [8, 16] },
  ],
  [
    'may begin before the timeline inside of its group, and after it again',
    [
      { clip: picture, value: { timing: { start: -1, end: 7 } } },
      { clip: picture, value: { timing: { start: 0, end: 8 } } },
      { clip: picture, value: { groupId: null } },
    ],
    { [group]: [0, 10], [picture]: [0, 8], [sound]: [2, 10] },
  ],
  [
    'that was cut shows a title that comes in behind the cut, and no more of itself',
    [
      { clip: group, value: { timing: { end: 5 } } },
      { op: 'add', clip: { ...title, groupId: group, timing: { start: 4, end: 5 } } },
      { op: 'move', clip: title.id, to: 7 },
    ],
    { [group]: [2, 8], [picture]: [2, 5], [sound]: [2, 5], [title.id]: [7, 8] },
  ],
  [
    'that was cut shows no more of itself when it leaves its group',
    [
      { clip: group, value: { timing: { start: 5, end: 8 } } },
      { clip: picture, value: { groupId: null } },
    ],
    { [group]: [5, 8], [picture]: [5, 8], [sound]: [2, 10] },
  ],
])('a placed film %s', (_, operations, expected) => {
  const before = placedFilm();
  const { project } = applyPatch(
    before,
    operations.map((operation) => ({ op: 'set', ...operation })),
  );
  expect(times(savable(project))).toEqual(expected);
});

test.each<[string, object[], [number, number]]>([
  ['go along with its film', [{ op: 'move', clip: picture, by: 6 }], [9, 11]],
  [
    'stay with what is left of its film',
    [picture, sound].map((clip) => ({ op: 'set', clip, value: trim })),
    [3, 5],
  ],
])('the effects of a group %s', (_, operations, expected) => {
  const effect = { at: 1, duration: 2, effect: { preset: 'float' } };
  const { project } = applyPatch(placedFilm(), [{ op: 'add', to: group, effect }, ...operations]);
  const [{ start, end }] = savable(project).layers.find(({ id }) => id === group)!.effects as [EffectSegment];
  expect([start, end]).toEqual(expected);
});

test('an effect over a whole group does so again once its film is longer', () => {
  const effects = [{ id: 'e', start: 0, end: 4, effect: { preset: 'zoom' } }];
  const timing = { start: 0, end: 4 };
  const layers = [
    { id: 'box', group: true, timing, effects },
    { id: 'photo', groupId: 'box', src: 'media/photo.png', timing },
  ];
  const longer = { op: 'set', clip: 'photo', value: { timing: { end: 6 } } };
  const { project } = applyPatch({ fps: 30, layers } as never, longer);
  expect(project.layers.find(({ id }) => id === 'box')).toMatchObject({
    timing: { end: 6 },
    effects: [{ start: 0, end: null }],
  });
});

test('a look without an end of its own goes on ending with its clip when an agent makes the group faster', () => {
  const film = placedFilm();
  const { id: track, effectTracks = [] } = film.tracks!.find(({ groupId }) => groupId === group)!;
  const look = { id: 'look', clipId: picture, start: 2, end: null, effect: { preset: 'color' } };
  const lane = { id: 'looks', name: 'Looks', effects: [look] };
  const tracks = film.tracks!.map((one) =>
    one.id === track ? { ...one, effectTracks: [...effectTracks, lane] } : one,
  );
  const faster = { op: 'set', clip: group, value: { groupSpeed: 2 } };
  const { project } = applyPatch({ ...film, tracks } as never, faster);
  expect(project.tracks!.flatMap(({ effectTracks = [] }) => effectTracks)).toMatchObject([
    { effects: [{ start: 2, end: null }] },
  ]);
});

test('an effect that ends where the timeline begins goes along with its clip in a group', () => {
  const effect = { at: 1, duration: 2, effect: { preset: 'float' } };
  const moves = [-3, 2].map((start) => ({
    op: 'set',
    clip: picture,
    value: { timing: { start, end: start + 8 } },
  }));
  const { project } = applyPatch(placedFilm(), [{ op: 'add', to: picture, effect }, ...moves]);
  expect(savable(project).layers.find(({ id }) => id === picture)!.effects).toMatchObject([
    { start: 3, end: 5 },
  ]);
});

test('a group whose film an agent ends earlier stays on its track, also behind a faster one that ends between two frames', () => {
  const timing = { start: 1, end: 3 };
  const group = { group: true, groupSpeed: 1, trackId: 'row' } as const;
  const film = testProject([
    testClip('fast', { ...group, timing: { start: 0, end: 1.01 } }),
    testClip('next', { ...group, timing }),
    testClip('film', { groupId: 'next', timing }),
  ]);
  const { project } = applyPatch(film, { op: 'set', clip: 'film', value: { timing: { end: 2 } } });
  const next = project.layers.find(({ id }) => id === 'next');
  expect(next).toMatchObject({ trackId: 'row', timing: { start: 1, end: 2 } });
});

test('the answer says where a group is drawn out past its film', () => {
  const { changed } = applyPatch(placedFilm(), { op: 'set', clip: group, value: { timing: { end: 15 } } });
  expect(changed).toContain(`group ${group} is empty outside 2s to 10s, where what it holds lies`);
});

test('what plays is set on the clips that play', () => {
  const volume = { op: 'set', clip: group, value: { video: { volume: 0.5 } } };
  expect(() => applyPatch(placedFilm(), volume)).toThrow('set "video" on layer1 (video) or layer2 (sound)');
});

/** The operation that an answer names in place of one that it refuses. */
function namedInstead(operations: object[]): object {
  try {
    applyPatch(placedFilm(), operations);
  } catch (error) {
    const next = String((error as AgentFailure).details.next);
    return JSON.parse(next.slice(next.indexOf('{')));
  }
  throw new Error('Nothing was refused');
}

test('a placed film comes in by an effect, which the refused transition names', () => {
  const image = { op: 'add', clip: { ...title, timing: { start: 9, end: 12 } } };
  const { project } = applyPatch(
    placedFilm(),
    namedInstead([image, { op: 'transition', from: title.id, to: group }]),
  );
  const preset = savable(project).layers.find(({ id }) => id === group)!.effects?.[0]?.effect.preset;
  expect(preset).toBe('enter');
});

test.each([group, picture])(
  'a picture of %s is held by a clip of its own, which the refused hold names',
  (clip) => {
    const { project } = applyPatch(placedFilm(), namedInstead([{ op: 'freeze', clip, at: 5, duration: 1 }]));
    expect(savable(project).layers.at(-1)).toMatchObject({
      ...{ src: 'media/film.mp4', timing: { start: 5, end: 6 } },
      video: { freeze: 3 },
    });
  },
);

test('a group grows over a film that comes into it, also where the document leaves out when that ends', () => {
  const layers = [
    { id: 'film', src: 'media/film.mp4', video: { start: 1, end: 9 } },
    { id: 'box', group: true, timing: { start: 1, end: 4 } },
  ];
  const join = { op: 'set', clip: 'film', value: { groupId: 'box' } };
  const { project } = applyPatch({ layers } as never, join);
  const [film, box] = project.layers;
  expect(film!.timing).toBeUndefined();
  expect(box!.timing).toMatchObject({ start: 0, end: 8 });
});

test('a line around a film brings back nothing that its group has cut off', () => {
  const cut = applyPatch(placedFilm(), { op: 'set', clip: group, value: { timing: { start: 3, end: 5 } } });
  const { project, changed } = applyPatch(cut.project, { op: 'contour', clip: picture, id: 'line' });
  expect(times(project)).toMatchObject({ [group!]: [3, 5], [picture!]: [2, 10], line: [2, 10] });
  expect(changed).toHaveLength(1);
});

test('a new group lasts as long as the patch says, whether what it holds comes before it or after', () => {
  const film = {
    id: 'film',
    groupId: 'box',
    src: 'media/film.mp4',
    timing: { start: -2, end: 20, preRoll: true },
  };
  const box = { id: 'box', group: true, timing: { start: 1, end: 4 } };
  const timesAfter = (...clips: object[]) => {
    const { project } = applyPatch(
      { layers: [] } as never,
      clips.map((clip) => ({ op: 'add', clip })),
    );
    return project.layers.map(({ id, timing }) => [id, timing]).sort();
  };
  expect(timesAfter(box, film)).toEqual(timesAfter(film, box));
});

test('clips that leave their group take their track along, or leave it to those who stay, and remain in their scene', () => {
  const member = (id: string, trackId: string, start: number) => ({
    ...{ id, trackId, groupId: 'box', src: 'media/title.png', timing: { start, end: start + 1 } },
  });
  const document = {
    layers: [
      { id: 'box', group: true, timing: { start: 0, end: 2 }, sceneId: 's', sceneOverflow: false },
      { ...member('a', 'row', 0), sceneOverflow: false },
      ...[member('b', 'row', 1), member('c', 'own', 0)],
    ],
    tracks: [{ id: 'row', groupId: 'box' }, { id: 'own', groupId: 'box' }, { id: 'box' }],
    scenes: [{ id: 's', name: 'S', start: 0, end: 2 }],
  };
  const leave = ['a', 'c'].map((clip) => ({ op: 'set', clip, value: { groupId: null } }));
  const { project } = applyPatch(document as never, leave);
  expect(groupProblems(project)).toEqual([]);
  expect(project.tracks).toEqual([
    { id: 'row', groupId: 'box' },
    { id: 'a-track' },
    { id: 'own' },
    { id: 'box' },
  ]);
  const { project: back } = applyPatch(project, { op: 'set', clip: 'c', value: { groupId: 'box' } });
  const scenesOf = ({ layers }: Project) => layers.map(({ sceneId }) => sceneId);
  expect([scenesOf(project), scenesOf(back)]).toEqual([
    ['s', 's', undefined, 's'],
    ['s', 's', undefined, undefined],
  ]);
});

test.each([
  ['listed', [{ id: 'row' }]],
  ['named by its clips', undefined],
])(
  'clips of a row that is %s go into a group alone, and their agent hears on which track they lie',
  (_, tracks) => {
    const take = (id: string, start: number) => ({
      ...{ id, trackId: 'row', src: 'media/title.png', timing: { start, end: start + 1 } },
    });
    const document = {
      layers: [take('a', 0), take('b', 1), take('c', 2)],
      tracks,
    } as never;
    const { project, changed } = applyPatch(document, [
      { op: 'add', clip: { id: 'box', group: true, timing: { start: 0, end: 2 } } },
      ...['a', 'b'].map((clip) => ({ op: 'set', clip, value: { groupId: 'box' } })),
    ]);
    expect(groupProblems(project)).toEqual([]);
    expect(project.tracks).toEqual([{ id: 'row' }, { id: 'a-track', groupId: 'box' }, { id: 'box' }]);
    expect(changed.slice(3)).toEqual(
      ['a', 'b'].map((id) => `clip ${id} lies on track a-track, since track row lies outside of groups`),
    );
    const { changed: moved } = applyPatch(project, { op: 'move', clip: 'c', track: 'a-track' });
    expect(moved[1]).toBe('clip c lies on track c-track, since track a-track belongs to group box');
  },
);

test('who fades or animates a film where its group has cut it off is told what is heard and seen', () => {
  const cut = applyPatch(placedFilm(), {
    op: 'set',
    clip: group,
    value: { timing: { start: 4, end: 7 } },
  }).project;
  const told = (...operations: object[]) => cutOffSettings(cut, applyPatch(cut, operations).project);
  const zoom = (at: number) => ({ op: 'add', to: picture, effect: { at, duration: 1, effect: 'zoom' } });
  expect(told(zoom(0))).toEqual([expect.stringContaining('add it to the group')]);
  expect(told(zoom(2))).toEqual([]);
  const [fades] = told({ op: 'set', clip: sound, value: { video: { fadeIn: 0.5, fadeOut: 1 } } });
  const { value } = JSON.parse(fades!.slice(fades!.indexOf('{')));
  const keys = [0, 1, 1, 0].map((volume, index) => ({ time: [2, 2.5, 4, 5][index], volume }));
  expect(value.video).toEqual({ volumeKeys: keys, fadeIn: null, fadeOut: null });
  expect(told({ op: 'set', clip: sound, value: { video: { volume: 0.5 } } })).toEqual([]);
});
