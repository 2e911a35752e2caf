import { describe, expect, test } from 'vitest';
import { clone } from '../base/clone.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { setCustomName } from '../clips/names.ts';
import { growProject, shiftSpan, timeRange } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { addMarker } from '../document/markers.ts';
import { validateProjectStructure } from '../document/project-validation.ts';
import { sceneMembers } from '../document/scene-model.ts';
import { savable, testClip, testProject, WAV } from '../document/testing.ts';
import { changeVideo } from '../edits/change-video.ts';
import { splitVideoClip, trimVideoClip } from '../edits/clip-cuts.ts';
import { dealEffects, partsInPlace } from '../edits/deal-effects.ts';
import { clipEffects, placeEffect } from '../edits/effect-placement.ts';
import { followSplit } from '../edits/follow-split.ts';
import { createGroup, splitGroup } from '../edits/groups/group-edit.ts';
import { dissolveGroup, moveGroupMembers } from '../edits/groups/group-levels.ts';
import { setGroupSpeed } from '../edits/groups/group-timing.ts';
import { keepParts } from '../edits/kept-parts.ts';
import { removeClips } from '../edits/remove-clips.ts';
import { applyShifts, insertHold, shiftClip } from '../edits/ripple.ts';
import { registerSceneArea } from '../edits/scenes/scene-area.ts';
import { addScene, editScene, removeScene } from '../edits/scenes/scene-edit.ts';
import { extractScene, importSceneAsset } from '../edits/scenes/scene-library.ts';
import { setTransition } from '../edits/transition-edit.ts';
import { changedFrame } from '../frame/testing-film.ts';
import type { PresetId } from '../records/effects.ts';
import type { Conflict, Layer, Project, VideoSettings } from '../records/project.ts';
import { withChoice } from './choices.ts';
import { holdRanges } from './clip-ranges.ts';
import { isChosen, keptClip } from './kept-clips.ts';
import { mergeDocuments, mergeFilms } from './merge-documents.ts';
import { lanesOf } from './sides.ts';

type Edit = (project: Project) => void;

const clipOf = ({ layers }: Project, id: string): Layer => layers.find((clip) => clip.id === id)!;

const take = (id: string, start: number, end: number): Layer =>
  testClip(id, { trackId: 'row', timing: timeRange(start, end) });

/** A film, a picture behind it on its track, a title above them, and a group of two. */
function film(): Project {
  const at = (start: number, end: number) => ({ timing: timeRange(start, end) });
  const project = testProject(
    [
      testClip('film', { trackId: 'main', ...at(0, 4), video: { start: 1, end: 5, loop: false } }),
      testClip('next', { trackId: 'main', ...at(4, 7) }),
      testClip('title', { trackId: 'title', ...at(1, 5), text: { content: 'Title' } as never }),
      testClip('one', { trackId: 'one', ...at(2, 6) }),
      testClip('two', { trackId: 'two', ...at(3, 5) }),
    ],
    { tracks: ['main', 'title', 'one', 'two'].map((id) => ({ id, name: id })) },
  );
  createGroup(project, ['one', 'two'], { id: 'group' });
  for (const [id, time] of [
    ['film', 1],
    ['title', 2],
  ] as const) {
    placeEffect(project, clipOf(project, id), { preset: 'shake' } as never, { at: time, id: 'effect-1' });
  }
  return savable(project);
}

const cut =
  (id: string, time: number, part: string): Edit =>
  (project) => {
    const clip = clipOf(project, id);
    if (isGroup(clip)) return void splitGroup(project, id, time, { partId: part });
    const parts = splitVideoClip(clip, time, project.fps, part);
    dealEffects(project, clip, partsInPlace(project, ...parts));
    project.layers.splice(project.layers.indexOf(clip), 1, ...parts);
    followSplit(project, ...parts);
  };
const move =
  (id: string, by: number): Edit =>
  (project) => {
    shiftClip(project, clipOf(project, id), by);
    growProject(project, clipEnd(clipOf(project, id)));
  };
const trimEnd =
  (id: string, end: number): Edit =>
  (project) => {
    const clip = clipOf(project, id);
    const was = { start: clipStart(clip), end: clipEnd(clip) };
    clip.timing = timeRange(was.start, end);
    if (clip.video) clip.video.end += (end - was.end) * clip.video.speed;
    dealEffects(project, clip, partsInPlace(project, clip), { was });
  };
const growTo =
  (id: string, end: number): Edit =>
  (project) => {
    clipOf(project, id).timing!.end = end;
    growProject(project, end);
  };
const trimStart =
  (id: string, start: number): Edit =>
  (project) => {
    const clip = clipOf(project, id);
    const was = { start: clipStart(clip), end: clipEnd(clip) };
    Object.assign(clip, trimVideoClip(clip, 'start', start, project.fps));
    dealEffects(project, clip, partsInPlace(project, clip), { was });
  };
const speed =
  (id: string, rate: number): Edit =>
  (project) =>
    changeVideo(project, id, { speed: rate });
const groupSpeed =
  (id: string, rate: number): Edit =>
  (project) =>
    void setGroupSpeed(project, id, rate);
const freeze =
  (id: string, time: number, hold = 'hold'): Edit =>
  (project) =>
    void insertHold(project, id, time, 1, { holdId: hold, rightId: `${hold}-rest` });
const group =
  (...ids: string[]): Edit =>
  (project) =>
    void createGroup(project, ids, { id: 'both' });
const both =
  (...edits: Edit[]): Edit =>
  (project) => {
    for (const edit of edits) edit(project);
  };
const effect =
  (id: string, at: number, preset: PresetId = 'rotate'): Edit =>
  (project) =>
    void placeEffect(project, clipOf(project, id), { preset, rotateTo: 90 } as never, { at, id: preset });
const shiftEffects =
  (id: string, by: number): Edit =>
  (project) => {
    for (const { segment } of clipEffects(project, id))
      Object.assign(segment, { start: segment.start + by, end: segment.end! + by });
  };
const place =
  (id: string, x: number): Edit =>
  (project) => {
    clipOf(project, id).placement.x = x;
  };
/** Another film in the place of what a clip shows. */
const show =
  (id: string, name: string, width: number): Edit =>
  (project) => {
    const clip = clipOf(project, id);
    Object.assign(clip, {
      src: `data:video/mp4;base64,${btoa(name)}`,
      dimensions: { width, height: 2 },
      video: { ...clip.video, hasAudio: width > 2 },
    });
  };
const add =
  (id: string, start: number, end: number, more: Partial<Layer> = {}): Edit =>
  (project) => {
    project.layers.push(testClip(id, { trackId: id, timing: timeRange(start, end), ...more } as never));
    if (!more.trackId) project.tracks!.push({ id, name: id, ...(more.groupId && { groupId: more.groupId }) });
    growProject(project, end);
    Object.assign(project, savable(project));
  };
/** Everything from there on makes room for it. */
const before =
  (id: string, at = 0): Edit =>
  (project) => {
    growProject(project, 20);
    const later = project.layers.filter((clip) => !clip.groupId && clipStart(clip) >= at);
    applyShifts(
      project,
      later.map((clip) => ({ clip, delta: 2 })),
    );
    add(id, at, at + 2)(project);
  };
const intro = before('intro');
const transition =
  (from: string, to: string, duration = 0.5, type = 'dissolve'): Edit =>
  (project) =>
    setTransition(project, { from, to, type, duration });
const remove =
  (id: string): Edit =>
  (project) =>
    removeClips(project, [id]);

function edited(project: Project, ...edits: readonly Edit[]): Project {
  const copy = clone(project);
  for (const edit of edits) edit(copy);
  return savable(copy);
}

/** A scene that takes in all that lies in its time. */
const scene: Edit = (project) => {
  addScene(project, { id: 'scene', name: 'scene', start: 0, end: 9 });
  registerSceneArea(project, 'scene');
};

test.each<[string, Edit, Edit]>([
  ['a cut and an effect behind it', cut('film', 1.5, 'rest'), effect('film', 2)],
  ['an exit and another speed', effect('film', 3.5, 'exit'), speed('film', 2)],
  ['a cut and a look', cut('title', 2.5, 'rest'), place('title', 50)],
  ['a scene of what was there and a closed gap', scene, both(remove('film'), move('next', -4))],
  [
    'an effect that was moved over a cut and its look',
    both(
      (project) => void shiftSpan(clipEffects(project, 'title')[0]!.segment, -0.4),
      cut('title', 2, 'rest'),
    ),
    (project) => void Object.assign(clipEffects(project, 'title')[0]!.segment.effect, { speed: 3 }),
  ],
  [
    'a cut group and a transition in it',
    cut('group', 3, 'rest'),
    both(trimEnd('one', 4), transition('one', 'two')),
  ],
  ['a cut group and a new member', cut('group', 4, 'rest'), add('new', 3, 5, { groupId: 'group' })],
  ['two cuts', cut('film', 1, 'rest'), cut('film', 3, 'end')],
  ['a move and a trim', move('title', 1), trimEnd('title', 3.5)],
  ['a move and an effect', move('film', 9), effect('film', 2)],
  ['another speed and a move', (project) => changeVideo(project, 'film', { speed: 2 }), move('film', 9)],
  ['a slower film and a move of what follows', speed('film', 0.5), move('next', 1)],
  [
    'a slower film, trimmed then, and a move of what follows',
    both(speed('film', 0.5), trimEnd('film', 7)),
    move('next', 1),
  ],
  [
    'a trimmed film, faster then, and a move of what follows',
    both(trimEnd('film', 3), speed('film', 2)),
    move('next', 1),
  ],
  [
    'a trim behind two stills and a move of what follows',
    both(freeze('film', 1), freeze('hold-rest', 3, 'pause'), trimEnd('pause-rest', 5)),
    move('next', 1),
  ],
  [
    'a new group that moves and a move in it',
    both(group('film', 'title'), move('both', 2)),
    move('title', 1),
  ],
  ['an intro and an effect', intro, effect('title', 3)],
  ['an intro and a move', intro, move('title', 1)],
  [
    'an intro and a trimmed clip of a dissolved group',
    intro,
    (project) => {
      dissolveGroup(project, 'group');
      trimEnd('one', 5)(project);
    },
  ],
  ['an intro and a new clip', intro, add('new', 7, 9, { trackId: 'main' })],
  [
    'an intro of two clips and a new clip',
    both(intro, before('logo')),
    add('new', 7, 9, { trackId: 'main' }),
  ],
  ['an intro, a move and a new clip', both(intro, move('title', 1)), add('new', 7, 9, { trackId: 'main' })],
  ['two intros, one of them trimmed since', both(intro, trimEnd('intro', 1)), before('logo')],
  ['two intros, one of them with a transition', both(intro, transition('title', 'next')), before('logo')],
  [
    'two intros, one of them with clips that take over in turn',
    both(intro, transition('intro', 'next'), transition('next', 'title')),
    before('logo'),
  ],
  ['a clip put into the film and an intro', before('ad', 4), intro],
  ['a clip put into the film and a new one before it', before('ad', 4), add('new', 3, 6)],
  ['two clips put into the film at one place', before('ad', 4), before('logo', 4)],
  ['an intro of two clips and a move', both(intro, before('logo')), move('group', 1)],
  ['an intro with a still behind it and a move', both(intro, freeze('film', 4)), move('next', 1)],
  ['a group that moves and its member', move('group', 2), place('one', 70)],
  [
    'another place of a group and its end',
    place('group', 70),
    (project) => void dissolveGroup(project, 'group'),
  ],
  [
    'an intro and a group in a group with a new clip',
    intro,
    both(
      add('new', 3, 5, { groupId: 'group' }),
      (project) => void createGroup(project, ['one', 'new'], { id: 'inner' }),
    ),
  ],
  [
    'a still at the end of a film and a look',
    both(freeze('film', 2), remove('hold-rest')),
    place('next', 40),
  ],
  [
    'a new group in one half of a cut group and a look',
    both(cut('group', 4, 'rest'), group('one', 'two')),
    place('one', 40),
  ],
  ['a faster group and its member', groupSpeed('group', 2), effect('one', 3)],
  [
    'a new group and a move',
    (project) => void createGroup(project, ['film', 'next'], { id: 'both' }),
    move('next', 1),
  ],
  [
    'a group behind an intro and a move',
    (project) => {
      createGroup(project, ['film', 'next'], { id: 'both' });
      intro(project);
    },
    move('next', 1),
  ],
  [
    'a group in a new group and another track',
    both(group('film', 'title'), (project) => void createGroup(project, ['film', 'title'], { id: 'inner' })),
    (project) => {
      project.tracks!.push({ id: 'top', name: 'top' });
      clipOf(project, 'film').trackId = 'top';
    },
  ],
  ['a transition and a film that gets too short for it', transition('title', 'next'), trimEnd('title', 1.2)],
  ['a transition from a film that the other one deletes', transition('title', 'next'), remove('title')],
  [
    'a transition from a film with a still and a trim',
    both(transition('film', 'next'), freeze('film', 1)),
    trimStart('film', 0.5),
  ],
  [
    'a still in a film and a look',
    (project) => void insertHold(project, 'film', 2, 1, { holdId: 'hold', rightId: 'rest' }),
    place('film', 40),
  ],
  [
    'a still with nothing behind it and a look',
    both(freeze('film', 2), remove('hold-rest')),
    place('title', 40),
  ],
  ['effects of one id on two clips', effect('film', 3), cut('title', 3, 'rest')],
  [
    'a marker each',
    (project) => void addMarker(project, { time: 1 }),
    (project) => void addMarker(project, { time: 2 }),
  ],
])('%s are merged as if one came after the other', (_, one, other) => {
  const base = film();
  const [a, b] = [edited(base, one), edited(base, other)];
  const orders = [
    [one, other],
    [other, one],
  ].flatMap((edits) => {
    try {
      return [edited(base, ...edits)];
    } catch {
      return [];
    }
  });
  for (const [local, remote] of [
    [a, b],
    [b, a],
  ] as const) {
    const { project, conflicts } = mergeDocuments(base, local, remote);
    expect(conflicts).toEqual([]);
    const saved = savable(project);
    const changes = orders.map((wanted) => changedFrame(wanted, saved)) as unknown[];
    if (!changes.includes(undefined)) expect(changes).toEqual([]);
    // A save comes again when its answer was lost.
    expect(mergeDocuments(base, local, saved)).toEqual({ project: saved, conflicts: [] });
  }
});

test.each<[string, Edit, number]>([
  ['a still', freeze('film', 2), 8],
  ['another speed', speed('film', 0.5), 11],
  ['an intro and another speed', both(intro, speed('film', 0.5)), 13],
  ['a trim', trimEnd('film', 3), 7],
  ['a closed gap', both(remove('film'), move('next', -4)), 3],
])('a new clip follows what comes before it on its track: %s', (_, edit, start) => {
  const base = film();
  const [added, changed] = [edited(base, add('new', 7, 9, { trackId: 'main' })), edited(base, edit)];
  for (const [local, remote] of [
    [added, changed],
    [changed, added],
  ] as const) {
    const { project, conflicts } = mergeDocuments(base, local, remote);
    expect(conflicts).toEqual([]);
    expect(clipStart(clipOf(project, 'new'))).toBeCloseTo(start);
  }
});

test.each<[string, Edit, Edit]>([
  ['both have moved that clip too', both(move('film', 1), intro), both(move('film', 3), before('logo'))],
  ['one has drawn that clip over it', intro, both(before('logo'), move('film', -0.5))],
])('what two put before a single clip plays one after the other where %s', (_, mine, theirs) => {
  const base = edited(film(), remove('next'), remove('title'), remove('group'));
  const { project } = mergeDocuments(base, edited(base, mine), edited(base, theirs));
  expect(['intro', 'logo'].map((id) => clipStart(clipOf(project, id))).sort()).toEqual([0, 2]);
});

test('an agent’s short document in which a clip has taken the place of another one is merged with an intro', () => {
  const clip = (id: string, start: number, end: number) => ({ id, src: 'a.png', timing: { start, end } });
  const [base, local, remote] = [
    [clip('title', 1, 5)],
    [clip('title', 3, 7), clip('intro', 0, 2)],
    [clip('new', 1, 3)],
  ].map((layers) => ({ layers }));
  const { project, conflicts } = mergeFilms(base, local, remote);
  expect(conflicts).toEqual([]);
  expect(project!.layers.map(({ id }) => id).sort()).toEqual(['intro', 'new']);
});

test('a new clip stays behind the film when what comes before that has got longer since', () => {
  const base = edited(film(), remove('next'), remove('title'), remove('group'));
  const added = edited(base, add('new', 4, 6, { trackId: 'main' }));
  const { project } = mergeDocuments(base, added, edited(base, intro, trimEnd('intro', 5)));
  expect(clipStart(clipOf(project, 'new'))).toBe(6);
});

test('a new clip stays where it is when a film before it gets faster that loops now', () => {
  const base = edited(film(), remove('next'));
  const loop: Edit = (project) => {
    clipOf(project, 'film').video!.loop = true;
  };
  const added = edited(base, loop, add('new', 7, 9, { trackId: 'main' }));
  const { project } = mergeDocuments(base, edited(base, speed('film', 4)), added);
  expect(clipStart(clipOf(project, 'new'))).toBe(7);
});

test('what came into a group before its last speed goes with that when the other side’s speed counts', () => {
  const base = film();
  const slower = edited(base, groupSpeed('group', 0.5));
  const faster = edited(base, add('new', 3, 5, { groupId: 'group' }), groupSpeed('group', 2));
  const { project, conflicts } = mergeDocuments(base, slower, faster);
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'group', '$times']]);
  expect(clipOf(project, 'new').timing).toEqual({ start: 4, end: 8 });
});

test('a group that both have trimmed, with all that follows, begins with what the person has left of it', () => {
  const base = edited(film(), add('last', 6, 8, { trackId: clipTrackId(clipOf(film(), 'group')) }));
  const trimmed = (by: number) => {
    const trim: Edit = (project) =>
      void Object.assign(clipOf(project, 'group'), { timing: timeRange(2 + by, 6), groupTrimmed: true });
    return edited(base, trim, move('group', -by), move('last', -by));
  };
  const [local, remote] = [trimmed(1), trimmed(0.5)];
  const { project, conflicts } = mergeDocuments(base, local, remote);
  expect(changedFrame(local, savable(project))).toBeUndefined();
  const [{ path, remote: times }] = conflicts as [Conflict];
  expect(path).toEqual(['layers', 'group', '$times']);
  expect(changedFrame(remote, savable(withChoice(project, path, times)))).toBeUndefined();
});

test('what follows a film and its sound, which both have trimmed, goes along once with each that somebody chooses', () => {
  const base = edited(film(), add('sound', 0, 4), add('later', 4, 7, { trackId: 'sound' }));
  const trimmed = (by: number) => {
    const trims = ['film', 'sound'].map((id) => trimEnd(id, 4 - by));
    return edited(base, ...trims, ...['next', 'later'].map((id) => move(id, -by)));
  };
  const [local, remote] = [trimmed(1), trimmed(2)];
  const { project, conflicts } = mergeDocuments(base, local, remote);
  const choices = conflicts.map((conflict) => withChoice(project, conflict.path, conflict.remote));
  expect(choices).toHaveLength(2);
  const chosen = mergeDocuments(project, choices[0]!, choices[1]!).project;
  expect(changedFrame(remote, savable(chosen))).toBeUndefined();
});

test('what follows a film that both have trimmed stays in its row though one side has trimmed another film before it', () => {
  const video = { start: 0, end: 4, loop: false } as VideoSettings;
  const take = add('take', 7, 11, { trackId: 'main', video });
  const base = edited(film(), take, add('last', 11, 13, { trackId: 'main' }));
  const [own, other] = [
    [trimEnd('film', 3), move('next', -1), move('take', -1), trimEnd('take', 9), move('last', -2)],
    [trimEnd('film', 2), move('next', -2), move('take', -2), move('last', -2)],
  ];
  const local = edited(base, ...own!);
  const { project } = mergeDocuments(base, local, edited(base, ...other!));
  expect(changedFrame(local, savable(project))).toBeUndefined();
});

test('what follows two deleted clips of one time stays where it is while the person keeps those', () => {
  const base = edited(film(), add('twin', 0, 4), add('late', 8, 10));
  const trimmed = edited(base, trimEnd('film', 3), trimEnd('twin', 3), move('next', -1));
  const deleted = edited(base, remove('film'), remove('twin'), move('next', -4), move('late', -4));
  const { project, conflicts } = mergeDocuments(base, trimmed, deleted);
  expect(changedFrame(trimmed, savable(project))).toBeUndefined();
  const chosen = conflicts.reduce((film, { path, remote }) => withChoice(film, path, remote), project);
  expect(['next', 'late'].map((id) => clipStart(clipOf(chosen, id)))).toEqual([0, 5]);
});

test('nobody has to choose for a deleted clip that has only followed another one whose beginning was trimmed', () => {
  const video = { start: 0, end: 4, loop: false } as VideoSettings;
  const base = edited(
    film(),
    add('take', 7, 11, { trackId: 'main', video }),
    add('last', 11, 13, { trackId: 'main' }),
  );
  const trimmed = edited(base, trimStart('take', 8), move('take', -1), move('last', -1));
  const shorter = edited(base, remove('last'));
  expect(mergeDocuments(base, trimmed, shorter).conflicts).toEqual([]);
  expect(mergeDocuments(base, shorter, trimmed).conflicts).toEqual([]);
});

test('nobody has to choose for a deleted clip that has only followed a trimmed one, as the next one has, which was trimmed, too', () => {
  const video = { start: 0, end: 4, loop: false } as VideoSettings;
  const base = edited(film(), add('take', 7, 11, { trackId: 'main', video }));
  const trims = [trimEnd('film', 3), move('next', -1), trimStart('take', 8), move('take', -2)];
  const shorter = edited(base, remove('next'), move('take', -3));
  expect(mergeDocuments(base, edited(base, ...trims), shorter).conflicts).toEqual([]);
});

test('a new group in one that the other side makes faster gets faster with that', () => {
  const base = film();
  const slower = edited(base, group('one', 'two'), groupSpeed('both', 0.5));
  const faster = edited(base, groupSpeed('group', 2));
  const { project, conflicts } = mergeDocuments(base, slower, faster);
  expect(conflicts).toEqual([]);
  const wanted = edited(slower, groupSpeed('group', 2));
  expect(changedFrame(wanted, savable(project))).toBeUndefined();
});

test('a new clip stays behind what the other side makes faster with its group', () => {
  const base = edited(film(), remove('next'), group('film', 'title'));
  const dissolved = edited(base, (project) => {
    dissolveGroup(project, 'both');
    add('new', 4, 6, { trackId: clipOf(project, 'film').trackId })(project);
  });
  const faster = edited(base, groupSpeed('both', 2));
  expect(clipStart(clipOf(mergeDocuments(base, dissolved, faster).project, 'new'))).toBe(4);
});

test('a clip that was moved onto another one stays there when that is deleted with its gap', () => {
  const base = film();
  const closed = edited(base, remove('film'), move('next', -4));
  const { project, conflicts } = mergeDocuments(base, closed, edited(base, move('next', -1)));
  expect(conflicts).toEqual([]);
  expect(clipOf(project, 'next').timing).toEqual({ start: 3, end: 6 });
});

test('an effect that one side deletes is gone though the other one has taken it along with a trimmed beginning', () => {
  const lay =
    (start: number, end: number): Edit =>
    (project) =>
      void Object.assign(clipEffects(project, 'film')[0]!.segment, { start, end });
  const trimmed: Edit = (project) => {
    const clip = clipOf(project, 'film');
    Object.assign(clip, trimVideoClip(clip, 'start', 3, project.fps));
  };
  const deleted: Edit = (project) => {
    for (const lane of lanesOf(project))
      lane.effects = lane.effects.filter(({ clipId }) => clipId !== 'film');
  };
  const base = edited(film(), lay(1, 2));
  const written = edited(base, trimmed, lay(3.5, 4));
  const { project, conflicts } = mergeDocuments(base, written, edited(base, deleted));
  expect([clipEffects(project, 'film'), conflicts]).toEqual([[], []]);
});

test.each<[string, Edit]>([
  ['has moved', move('two', 0.5)],
  ['shows for longer beside the earlier one', transition('one', 'two', 1)],
])('a clip that the other side %s takes over so in both halves of a group, too', (_, edit) => {
  const base = edited(film(), trimEnd('one', 4), transition('one', 'two'));
  const halves = cut('group', 3, 'rest');
  const { project } = mergeFilms(base, edited(base, halves), edited(base, edit));
  expect(changedFrame(edited(base, edit, halves), savable(project))).toBeUndefined();
});

test('a transition moves no clip that the other side has moved while it deleted the earlier one', () => {
  const base = film();
  const deleted = edited(base, remove('title'), freeze('film', 2));
  const { project, conflicts } = mergeDocuments(base, edited(base, transition('title', 'next')), deleted);
  expect(conflicts).toEqual([]);
  expect(changedFrame(deleted, savable(project))).toBeUndefined();
});

test('a clip whose transition goes with the earlier one still makes room for what comes before the film', () => {
  const base = film();
  const closed = edited(base, remove('film'), move('next', -4));
  const { project } = mergeDocuments(base, edited(base, transition('film', 'next'), intro), closed);
  expect(clipStart(clipOf(project, 'next'))).toBe(2);
});

test('what one puts into a hidden group is hidden when the other one dissolves that', () => {
  const base = film();
  const hidden = edited(base, add('new', 3, 5, { groupId: 'group' }), (project) => {
    project.tracks!.find(({ id }) => id === clipOf(project, 'group').trackId)!.visible = false;
  });
  const dissolved = edited(base, (project) => dissolveGroup(project, 'group'));
  const { project } = mergeDocuments(base, dissolved, hidden);
  expect(changedFrame(edited(hidden, remove('group')), savable(project))).toBeUndefined();
});

test('a picture whose size nobody knows yet gets as small as the group in which it was', () => {
  const base = edited(film(), (project) => {
    clipOf(project, 'group').placement = { x: 40, y: 0, scale: 0.5 };
  });
  const dissolved = edited(base, (project) => dissolveGroup(project, 'group'));
  const clip = { id: 'new', src: 'media/new.png', groupId: 'group', timing: timeRange(3, 5) } as Layer;
  const { project } = mergeDocuments(base, dissolved, { ...base, layers: [...base.layers, clip] });
  expect(clipOf(project, 'new')).toMatchObject({ placement: { x: 40, scale: 0.5 } });
  expect(clipOf(project, 'new')).not.toHaveProperty('dimensions');
});

test.each<[string, Edit]>([
  ['deletes the rest', remove('rest')],
  ['deletes the beginning', remove('film')],
  ['moves the rest', move('rest', 6)],
  ['trims the beginning', trimEnd('film', 1)],
  ['turns the beginning', (project) => changeVideo(project, 'film', { reverse: true })],
])('a cut that one undoes is there again where the other one %s', (_, edit) => {
  const whole = film();
  const base = edited(whole, cut('film', 2, 'rest'));
  const remote = edited(base, edit);
  const { project, conflicts } = mergeDocuments(base, whole, remote);
  expect(conflicts).toEqual([]);
  expect(changedFrame(remote, savable(project))).toBeUndefined();
});

test('a cut that one undoes is gone where the other one has only moved the clip', () => {
  const whole = film();
  const base = edited(whole, cut('film', 2, 'rest'));
  const { project } = mergeDocuments(base, whole, edited(base, intro));
  expect(clipOf(project, 'film').timing).toEqual({ start: 2, end: 6 });
  expect(clipOf(project, 'rest')).toBeUndefined();
});

test('a film that one side has trimmed is whole again where that is undone, though the other one has turned it', () => {
  const whole = film();
  const base = edited(whole, trimStart('film', 2));
  const turn: Edit = (project) => changeVideo(project, 'film', { reverse: true });
  const { project, conflicts } = mergeDocuments(base, whole, edited(base, turn));
  expect(conflicts).toEqual([]);
  expect(changedFrame(edited(whole, turn), savable(project))).toBeUndefined();
});

test.each<[string, Edit, Edit]>([
  [
    'the beginning of a film',
    freeze('film', 1),
    both(cut('film', 2, 'rest'), remove('film'), move('rest', -2), move('next', -2)),
  ],
  [
    'all behind another still',
    both(freeze('film', 1), freeze('hold-rest', 3, 'pause')),
    both(freeze('film', 1, 'theirs'), remove('theirs-rest'), move('next', -3)),
  ],
  [
    'all but a still',
    freeze('film', 1),
    both(
      freeze('film', 2, 'theirs'),
      remove('film'),
      remove('theirs-rest'),
      move('theirs', -2),
      move('next', -4),
    ),
  ],
])('a still pushes nothing where the other side has cut out its place: %s', (_, still, cutOut) => {
  const base = film();
  const [held, closed] = [edited(base, still), edited(base, cutOut)];
  for (const [local, remote] of [
    [held, closed],
    [closed, held],
  ] as const) {
    const { project, conflicts } = mergeDocuments(base, local, remote);
    expect(conflicts).toEqual([]);
    expect(changedFrame(closed, savable(project))).toBeUndefined();
  }
});

test('who moves a clip moves all of its parts', () => {
  const base = film();
  const [local, remote] = [edited(base, cut('film', 2, 'rest')), edited(base, move('film', 9))];
  const { project } = mergeDocuments(base, local, remote);
  expect(changedFrame(remote, savable(project))).toBeUndefined();
  expect(clipStart(clipOf(project, 'rest'))).toBe(11);
});

test('who deletes a clip deletes all of its parts', () => {
  const base = film();
  const twice = both(cut('film', 1, 'rest'), cut('rest', 3, 'end'));
  const [local, remote] = [edited(base, twice), edited(base, remove('film'))];
  const { project, conflicts } = mergeDocuments(base, local, remote);
  expect(conflicts).toEqual([]);
  expect(changedFrame(remote, savable(project))).toBeUndefined();
});

test('a group is cut once, also where the other side has made it begin later with its clips', () => {
  const base = film();
  const later = edited(base, (project) => {
    clipOf(project, 'one').timing = timeRange(3.5, 6);
    clipOf(project, 'group').timing = timeRange(3, 6);
  });
  const halves = edited(base, cut('group', 2.5, 'rest'));
  const { project, conflicts } = mergeDocuments(base, halves, later);
  expect(conflicts).toEqual([]);
  expect(project.layers.map(({ id }) => id).sort()).toEqual(halves.layers.map(({ id }) => id).sort());
  expect(changedFrame(later, savable(project))).toBeUndefined();
});

test('who cut a clip at the same place has the same parts', () => {
  const base = film();
  for (const [id, time] of [
    ['film', 1.5],
    ['group', 4],
  ] as const) {
    const [mine, theirs] = [edited(base, cut(id, time, 'mine')), edited(base, cut(id, time, 'theirs'))];
    expect(mergeDocuments(base, mine, theirs)).toEqual({ project: mine, conflicts: [] });
  }
});

describe('what both want otherwise', () => {
  test.each<[string, Edit, Edit, string[]]>([
    ['times', move('title', 1), move('title', 3), ['layers', 'title', '$times']],
    ['the end', trimEnd('film', 3), trimEnd('film', 2), ['layers', 'film', '$times']],
    [
      'the end, with what follows',
      both(trimEnd('film', 3), move('next', -1)),
      both(move('next', 1), trimEnd('film', 5)),
      ['layers', 'film', '$times'],
    ],
    [
      'a speed, and where the next clip lies by it',
      speed('film', 2),
      speed('film', 0.5),
      ['layers', 'film', '$times'],
    ],
    [
      'how long a transition lasts',
      transition('film', 'next'),
      transition('film', 'next', 1.5),
      ['layers', 'next', '$times'],
    ],
    ['a place', place('film', 10), place('film', 20), ['layers', 'film', 'placement', 'x']],
    ['a deleted clip', place('film', 10), remove('film'), ['layers', 'film']],
    ['a clip that the person deleted', remove('group'), place('one', 10), ['layers', 'group']],
    [
      'what lies in front in a group that the person deleted',
      remove('group'),
      effect('two', 3.5),
      ['layers', 'group'],
    ],
    [
      'an effect',
      (project) => {
        clipEffects(project, 'film')[0]!.segment.effect.strength = 2;
      },
      (project) => {
        clipEffects(project, 'film')[0]!.segment.effect.strength = 3;
      },
      [],
    ],
    [
      'the group of a clip',
      (project) => void createGroup(project, ['film', 'title'], { id: 'mine' }),
      (project) => void createGroup(project, ['film', 'next'], { id: 'theirs' }),
      ['layers', 'film', 'groupId'],
    ],
    [
      'the file that a clip shows',
      show('film', 'mine.mp4', 2),
      show('film', 'theirs.mp4', 6),
      ['layers', 'film'],
    ],
    [
      'scenes at one time',
      (project) => void addScene(project, { id: 'mine', name: 'mine', start: 0, end: 3 }),
      (project) => void addScene(project, { id: 'theirs', name: 'theirs', start: 2, end: 4 }),
      ['scenes', 'theirs'],
    ],
  ])('is the person’s and can be the other’s: %s', (_, mine, theirs, path) => {
    const base = film();
    const [local, remote] = [edited(base, mine), edited(base, theirs)];
    const { project, conflicts } = mergeDocuments(base, local, remote);
    expect(conflicts).toHaveLength(1);
    if (path.length) expect(conflicts[0]!.path).toEqual(path);
    if (!path.includes('groupId')) expect(changedFrame(local, savable(project))).toBeUndefined();
    const chosen = savable(withChoice(project, conflicts[0]!.path, conflicts[0]!.remote));
    if (!path.includes('groupId')) expect(changedFrame(remote, chosen)).toBeUndefined();
    expect(savable(withChoice(project, conflicts[0]!.path, conflicts[0]!.local))).toEqual(savable(project));
  });
});

test.each<[string, Edit]>([
  ['cut', cut('film', 3, 'rest')],
  ['frozen', freeze('film', 3)],
  ['trimmed', trimStart('film', 3)],
  [
    'turned, and cut',
    both((project) => changeVideo(project, 'film', { reverse: true }), cut('film', 3, 'rest')),
  ],
])('a film that one has %s behind the end of a shorter file plays what that has', (_, edit) => {
  const base = film();
  const shorter = edited(base, show('film', 'shorter.mp4', 2), (project) => {
    Object.assign(clipOf(project, 'film').video!, { duration: 2, start: 0, end: 2 });
  });
  const { project } = mergeFilms(base, edited(base, edit), shorter);
  const { src } = clipOf(shorter, 'film');
  const films = savable(project).layers.filter((clip) => clip.src === src);
  expect(films).not.toEqual([]);
  for (const { video } of films) expect(video).toMatchObject({ duration: 2, end: 2 });
});

test.each<[string, Edit]>([
  ['trims it', trimEnd('film', 3)],
  ['makes it faster', speed('film', 2)],
  ['draws it out', growTo('film', 6)],
])(
  'a clip that shows the beginning of a long film never shows its end where one turns it round, and one %s',
  (_, edit) => {
    const base = edited(film(), remove('next'), (project) => {
      Object.assign(clipOf(project, 'film').video!, { duration: 60, start: 0, end: 60 });
    });
    const turn: Edit = (project) => changeVideo(project, 'film', { reverse: true });
    for (const [mine, theirs] of [
      [turn, edit],
      [edit, turn],
    ] as const) {
      const { project } = mergeFilms(base, edited(base, mine), edited(base, theirs));
      expect(clipOf(project, 'film').video).toMatchObject({ reverse: true });
      expect(clipOf(project, 'film').video!.end).toBeLessThan(7);
    }
  },
);

test('a film whose length only one side knows plays backwards in the parts into which that has cut it', () => {
  const whole = edited(film(), (project) => {
    Object.assign(clipOf(project, 'film').video!, { duration: 60, start: 0, end: 60 });
  });
  const base = clone(whole);
  clipOf(base, 'film').video = {} as VideoSettings;
  const turned = clone(base);
  clipOf(turned, 'film').video = { reverse: true } as VideoSettings;
  const cutThere = cut('film', 3, 'rest');
  const { project } = mergeFilms(base, turned, edited(whole, cutThere));
  // Nobody has told which part of the file that is.
  const turn = (film: Project) => Object.assign(clipOf(film, 'film').video!, { reverse: true });
  const wanted = edited(whole, turn, cutThere);
  expect(changedFrame(wanted, savable(project))).toBeUndefined();
});

test('a film in whose place both have put another one stays where it is, and each file as long as it is', () => {
  const base = film();
  const [local, remote] = [20, 30].map((end) =>
    edited(base, show('film', `${end}.mp4`, 2), (project) => {
      Object.assign(clipOf(project, 'film').video!, { duration: end, start: 0, end });
    }),
  );
  const { project, conflicts } = mergeFilms(base, local!, remote!);
  const { timing, video } = clipOf(local!, 'film');
  expect(clipOf(project, 'film')).toMatchObject({ timing, video });
  expect(conflicts.map((conflict) => conflict.remote)).toMatchObject([{ video: { end: 30, duration: 30 } }]);
});

test.each([
  [12, 4],
  [4, 12],
])('a film of %d s and one of %d s in the place of the same one each play whole', (own, other) => {
  const base = film();
  const [local, remote] = [own, other].map((end) =>
    edited(base, show('film', `${end}.mp4`, 2), (project) => {
      const clip = clipOf(project, 'film');
      clip.timing = { start: 1, end: 1 + end };
      Object.assign(clip.video!, { duration: end, start: 0, end });
    }),
  );
  const { project, conflicts } = mergeFilms(base, local!, remote!);
  const [{ path, remote: theirs }] = conflicts as [Conflict];
  for (const [merged, wanted] of [
    [project, local],
    [withChoice(project, path, theirs), remote],
  ] as const) {
    const { timing, video } = clipOf(wanted!, 'film');
    expect(clipOf(merged, 'film')).toMatchObject({ timing, video });
  }
});

test('a clip that one has moved and cut doesn’t go without a word when the other one deletes it', () => {
  const base = film();
  const cutAndMoved = edited(base, both(move('film', 9), cut('film', 11, 'rest')));
  const { conflicts } = mergeDocuments(base, cutAndMoved, edited(base, remove('film')));
  expect(conflicts.map(({ path }) => path)).toEqual([
    ['layers', 'film'],
    ['layers', 'rest'],
  ]);
});

test.each<[string, Edit, string[][]]>([
  ['moved with all others but the music needs no choice', place('film', 10), []],
  ['moved with those and taken into a scene needs no choice', scene, []],
  ['moved with those and changed has to be chosen', place('line-1', 10), [['layers', 'line-1']]],
])('a deleted clip that the other side has %s', (_, also, disputed) => {
  const lines = Array.from({ length: 20 }, (_, index) => `line-${index}`);
  const base = edited(film(), ...lines.map((id, index) => add(id, index, index + 1)));
  const later = edited(base, ...['film', 'next', ...lines].map((id) => move(id, 2)), also);
  const shorter = edited(base, remove('line-1'));
  for (const [local, remote] of [
    [shorter, later],
    [later, shorter],
  ] as const) {
    const { project, conflicts } = mergeDocuments(base, local, remote);
    expect(conflicts.map(({ path }) => path)).toEqual(disputed);
    if (!disputed.length)
      expect(changedFrame(edited(later, remove('line-1')), savable(project))).toBeUndefined();
  }
});

test.each([
  ['its beginning', 10, { start: 8, end: 10 }],
  ['its end', 6, { start: 9, end: 12 }],
  ['nothing', 8.5, undefined],
])('a scene keeps what the other side’s one leaves of its time when that is chosen: %s', (_, start, left) => {
  const base = edited(
    film(),
    (project) => void addScene(project, { id: 'mine', name: 'mine', start: 0, end: 4 }),
  );
  const local = edited(base, (project) => {
    growProject(project, 20);
    editScene(project, 'mine', left ? { start: 8, end: 12 } : { start: 9, end: 11 });
  });
  const remote = edited(base, (project) => {
    growProject(project, 20);
    addScene(project, { id: 'theirs', name: 'theirs', start, end: start + 3 });
  });
  const { project, conflicts } = mergeDocuments(base, local, remote);
  const [{ path, remote: theirs }] = conflicts as [Conflict];
  const { scenes } = savable(withChoice(project, path, theirs));
  const spans = scenes.map(({ id, start: from, end }) => [id, { start: from, end }]);
  expect(Object.fromEntries(spans)).toEqual({
    theirs: { start, end: start + 3 },
    ...(left && { mine: left }),
  });
});

const moveScene =
  (by: number): Edit =>
  (project) => {
    growProject(project, 20);
    editScene(project, 'scene', { start: by }, { move: true });
  };

test.each<[string, Edit]>([
  ['has moved it, too', moveScene(1)],
  [
    'has another one there',
    (project) => void addScene(project, { id: 'mine', name: 'mine', start: 9, end: 10 }),
  ],
])(
  'a scene lies with all its clips where the other side has moved it once that is chosen: the person %s',
  (_, mine) => {
    const base = edited(film(), scene, (project) => growProject(project, 20));
    const [local, remote] = [edited(base, mine), edited(base, moveScene(3))];
    const { project, conflicts } = mergeFilms(base, local, remote);
    expect(conflicts.map(({ path }) => path)).toEqual([['scenes', 'scene']]);
    expect(changedFrame(local, savable(project))).toBeUndefined();
    const chosen = savable(withChoice(project, ['scenes', 'scene'], conflicts[0]!.remote));
    expect(changedFrame(remote, chosen)).toBeUndefined();
    expect(chosen.scenes.find(({ id }) => id === 'scene')).toMatchObject({ start: 3, end: 12 });
  },
);

test.each<[string, Edit, Edit, Edit]>([
  [
    'has one there',
    () => {},
    (project) => void addScene(project, { id: 'mine', name: 'mine', start: 0, end: 3 }),
    scene,
  ],
  ['has deleted it', scene, (project) => removeScene(project, 'scene'), moveScene(3)],
])('a scene has its clips again once it is chosen: the person %s', (_, earlier, mine, theirs) => {
  const base = edited(film(), earlier);
  const [local, remote] = [edited(base, mine), edited(base, theirs)];
  const { project, conflicts } = mergeFilms(base, local, remote);
  expect(conflicts.map(({ path }) => path)).toEqual([['scenes', 'scene']]);
  const chosen = savable(withChoice(project, ['scenes', 'scene'], conflicts[0]!.remote));
  const members = (document: Project) => sceneMembers(document, 'scene').map(({ id }) => id);
  expect(members(remote).length).toBeGreaterThan(3);
  expect(members(chosen)).toEqual(members(remote));
  expect(isChosen(chosen, ['scenes', 'scene'], conflicts[0]!.remote)).toBe(true);
});

test('who chooses the words of a text has chosen its name', () => {
  const say =
    (content: string): Edit =>
    (project) =>
      void Object.assign(clipOf(project, 'title'), { name: content, autoName: undefined, text: { content } });
  const base = edited(film(), say('Title'));
  const { project, conflicts } = mergeDocuments(base, edited(base, say('Mine')), edited(base, say('Theirs')));
  expect(conflicts.map(({ path }) => path.join(' '))).toEqual(['layers title text content']);
  expect(clipOf(project, 'title').name).toBe('Mine');
  const [{ path, remote }] = conflicts as [Conflict];
  expect(clipOf(withChoice(project, path, remote), 'title').name).toBe('Theirs');
});

test('who chooses the other side’s film keeps what else was done to the clip', () => {
  const base = film();
  const mine = both(show('film', 'mine', 3), place('film', 10), effect('film', 2));
  const { project, conflicts } = mergeDocuments(
    base,
    edited(base, mine),
    edited(base, show('film', 'theirs', 4)),
  );
  const [{ path, remote }] = conflicts as [Conflict];
  const wanted = edited(project, show('film', 'theirs', 4));
  expect(savable(withChoice(project, path, remote))).toEqual(wanted);
});

test('who chooses from which clip another one takes over has them overlap', () => {
  const base = film();
  const [mine, theirs] = ['title', 'film'].map((from) => edited(base, transition(from, 'next')));
  const { project, conflicts } = mergeDocuments(base, mine!, theirs!);
  const [{ path, remote }] = conflicts as [Conflict];
  const { timing, transitionIn } = clipOf(withChoice(project, path, remote), 'next');
  expect({ timing, transitionIn }).toEqual({
    timing: timeRange(3.5, 6.5),
    transitionIn: { from: 'film', type: 'dissolve' },
  });
});

test('a transition of which one changes the type lasts as long as the other one wants', () => {
  const base = edited(film(), transition('film', 'next'));
  const local = edited(base, transition('film', 'next', 0.5, 'slide-left'));
  const { project, conflicts } = mergeDocuments(base, local, edited(base, transition('film', 'next', 1.5)));
  expect(conflicts).toEqual([]);
  expect(clipOf(project, 'next')).toMatchObject({
    timing: timeRange(2.5, 5.5),
    transitionIn: { type: 'slide-left' },
  });
});

test('a group that the person has dissolved comes back as fast as the other side has made it', () => {
  const base = film();
  const faster = edited(base, groupSpeed('group', 2));
  const { project, conflicts } = mergeDocuments(
    base,
    edited(base, (copy) => dissolveGroup(copy, 'group')),
    faster,
  );
  const [{ path, remote }] = conflicts as [Conflict];
  expect(changedFrame(faster, savable(withChoice(project, path, remote)))).toBeUndefined();
});

test('who chooses where the other side has moved a clip in a group has it there at the new speed of that', () => {
  const base = film();
  const remote = edited(base, move('two', 0.4));
  const local = edited(base, move('two', -0.4), groupSpeed('group', 2));
  const { project, conflicts } = mergeDocuments(base, local, remote);
  const [{ path, remote: value }] = conflicts as [Conflict];
  const wanted = edited(remote, groupSpeed('group', 2));
  expect(changedFrame(wanted, savable(withChoice(project, path, value)))).toBeUndefined();
});

test('a talk is in step with its sound where somebody chooses that it takes over from a film', () => {
  const clip = (id: string, src: string, start: number) => {
    const timing = { start, end: start + 4 };
    return { id, src, trackId: id, timing, video: { start: 0, end: 4, duration: 9 } };
  };
  const layers = [clip('film', 'a.mp4', 0), clip('talk', 'b.mp4', 4), clip('sound', 'b.mp4#audio', 4)];
  const chosen = withChoice({ layers }, ['layers', 'talk', 'transitionIn'], {
    from: 'film',
    type: 'dissolve',
  });
  const starts = chosen.layers.map(({ id, timing }) => [id, timing.start]);
  expect(Object.fromEntries(starts)).toEqual({ film: 0, talk: 3.5, sound: 3.5 });
});

test('what follows a clip stays behind it when that is kept from being deleted with its gap', () => {
  const base = film();
  const local = edited(base, place('film', 10));
  const remote = edited(base, remove('film'), move('next', -4));
  const { project, conflicts } = mergeDocuments(base, local, remote);
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'film']]);
  expect(changedFrame(local, savable(project))).toBeUndefined();
});

test('what the other side draws to a clip that it has trimmed is drawn no further where the person has deleted that', () => {
  const base = film();
  const remote = edited(base, trimEnd('film', 3), move('next', -1));
  const { project, conflicts } = mergeDocuments(base, edited(base, remove('film')), remote);
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'film']]);
  expect(clipStart(clipOf(project, 'next'))).toBe(3);
});

test('a project gets no longer with each merge of a film whose length nobody knows', () => {
  const still = { id: 'title', src: 'a.png', timing: { start: 1, end: 3 } };
  const filmFrom = (start: number, title = still) => ({
    durationInFrames: 300,
    layers: [{ id: 'film', src: 'a.mp4', video: {}, timing: { start } }, title],
  });
  const moved = { ...still, timing: { start: 4, end: 6 } };
  const intro = { id: 'intro', src: 'a.png', timing: { start: 0, end: 2 } };
  const later = filmFrom(3, { ...still, timing: { start: 3, end: 5 } });
  const withIntro = { ...later, layers: [...later.layers, intro] };
  for (const [local, remote] of [
    [filmFrom(2), filmFrom(1, moved)],
    [withIntro, filmFrom(1, moved)],
  ])
    expect(mergeDocuments<object>(filmFrom(1), local!, remote!)).toMatchObject({
      conflicts: [],
      project: { durationInFrames: 300 },
    });
});

describe('documents that leave out what is usual', () => {
  const clip = { id: 'film', src: 'a.mp4', video: { start: 5, end: 9 } };
  const other = { id: 'other', src: 'a.png', timing: { start: 0, end: 2 } };
  const box = { id: 'box', group: true, timing: { start: 1, end: 6 } };
  const inner = { id: 'inner', groupId: 'box', src: 'a.png', timing: { start: 1, end: 5 } };
  const short = { ...inner, timing: { start: 2, end: 5 } };
  const added = { ...inner, id: 'added', timing: { start: 2, end: 4 } };
  const later = { timing: { start: 2 } };
  test.each<[string, object, object, object, object]>([
    [
      'a move and a trim',
      { layers: [clip] },
      { layers: [{ ...clip, ...later }] },
      { layers: [{ ...clip, timing: { start: 1 }, video: { start: 6, end: 9 } }] },
      { layers: [{ ...clip, timing: { start: 3 }, video: { start: 6, end: 9 } }] },
    ],
    [
      'a move and a new clip',
      { layers: [clip] },
      { layers: [{ ...clip, ...later }] },
      { layers: [clip, other] },
      { layers: [{ ...clip, ...later }, other] },
    ],
    [
      'a place of which each side sets a part',
      { layers: [clip] },
      { layers: [{ ...clip, placement: { x: 5 } }] },
      { layers: [{ ...clip, placement: { y: 7 } }] },
      { layers: [{ ...clip, placement: { x: 5, y: 7 } }] },
    ],
    [
      'a hidden track and a listed one',
      { layers: [clip] },
      { layers: [clip], tracks: [{ id: 'film', visible: false }] },
      { layers: [clip, other], tracks: [{ id: 'film' }, { id: 'other' }] },
      { layers: [clip, other], tracks: [{ id: 'film', visible: false }, { id: 'other' }] },
    ],
    [
      'a trimmed member with its group and a new one',
      { layers: [box, inner] },
      {
        layers: [
          { ...box, timing: { start: 2, end: 6 } },
          { ...inner, timing: { start: 2, end: 5 }, partOf: { clip: 'inner', from: 1 } },
        ],
      },
      { layers: [box, inner, added] },
      {
        layers: [
          { ...box, timing: { start: 2, end: 6 }, groupOrigin: 1 },
          { ...inner, timing: { start: 2, end: 5 }, partOf: { clip: 'inner', from: 1 } },
          added,
        ],
      },
    ],
    [
      'two clips of a group of which one is moved to before its beginning',
      { layers: [box, inner, added] },
      { layers: [box, { ...inner, timing: { start: 1.5, end: 5.5 } }, added] },
      {
        layers: [
          { ...box, timing: { start: 0.5, end: 6 } },
          inner,
          { ...added, timing: { start: 0.5, end: 2.5 } },
        ],
      },
      {
        layers: [
          { ...box, timing: { start: 0.5, end: 6 }, groupOrigin: 1 },
          { ...inner, timing: { start: 1.5, end: 5.5 } },
          { ...added, timing: { start: 0.5, end: 2.5 } },
        ],
      },
    ],
    [
      'a group that moves after one of its clips and a look',
      { layers: [box, inner, added] },
      {
        layers: [{ ...box, timing: { start: 2, end: 7 } }, { ...inner, timing: { start: 2, end: 6 } }, added],
      },
      { layers: [{ ...box, blend: 'screen' }, inner, added] },
      {
        layers: [
          { ...box, timing: { start: 2, end: 7 }, blend: 'screen' },
          { ...inner, timing: { start: 2, end: 6 } },
          added,
        ],
      },
    ],
    [
      'a clip that comes back into a group and a move of the only other one there',
      { layers: [box, short] },
      { layers: [box, short, added] },
      {
        layers: [
          { ...box, timing: { start: 1, end: 7 }, groupOrigin: 3 },
          { ...short, timing: { start: 4, end: 7 } },
        ],
      },
      {
        layers: [
          { ...box, timing: { start: 1, end: 7 }, groupOrigin: 1 },
          { ...short, timing: { start: 4, end: 7 } },
          added,
        ],
      },
    ],
  ])('%s', (_, base, one, two, wanted) => {
    expect(mergeDocuments(base, one, two)).toEqual({ project: wanted, conflicts: [] });
    expect(mergeDocuments(base, two, one)).toEqual({ project: wanted, conflicts: [] });
  });
});

test.each<[string, Edit, string[]]>([
  ['is there once', () => {}, ['rest']],
  ['is as the agent wants it where the person has only cut it', effect('again', 3), ['again']],
  [
    'is as loud as the agent wants it where the person has only cut it',
    (project) => void Object.assign(clipOf(project, 'again').video!, { volume: 0.5 }),
    ['again'],
  ],
])(
  'the rest of a film that the person has cut in its group, and an agent by adding the file again, %s',
  (_, work, rests) => {
    const sound = { src: WAV, video: { start: 0, end: 4, duration: 4 } as VideoSettings };
    const base = edited(film(), add('music', 0, 4, sound), group('film', 'music'));
    const { src, video } = clipOf(base, 'film');
    const byAgent: Edit = (project) => {
      clipOf(project, 'both').timing!.end = 2;
      add('again', 2, 4, { src, video: { ...video!, start: 3 } })(project);
      work(project);
    };
    const [mine, theirs] = [edited(base, cut('both', 2, 'rest')), edited(base, byAgent)];
    for (const sides of [
      [mine, theirs],
      [theirs, mine],
    ] as const) {
      const { project, conflicts } = mergeFilms(base, ...sides);
      expect(conflicts).toEqual([]);
      expect(project.layers.flatMap(({ id }) => (/^(rest|again)$/.test(id) ? [id] : []))).toEqual(rests);
    }
  },
);

test('a clip that comes back after its group was dissolved lies outside of it', () => {
  const base = film();
  const dissolved: Edit = (project) => {
    remove('one')(project);
    dissolveGroup(project, 'group');
  };
  const { project, conflicts } = mergeDocuments(
    base,
    edited(base, dissolved),
    edited(base, place('one', 10)),
  );
  const chosen = savable(withChoice(project, conflicts[0]!.path, conflicts[0]!.remote));
  expect(clipOf(chosen, 'one')).toMatchObject({ placement: { x: 10 } });
  expect(clipOf(chosen, 'one').groupId).toBeUndefined();
});

test('what an agent has put behind all else in a group lies there when that comes back', () => {
  const base = film();
  const theirs = edited(base, add('new', 3, 5, { groupId: 'group' }));
  // Agents leave the clips in their order.
  const tracks = theirs.tracks!.filter(({ id }) => id !== 'new');
  const place = tracks.findIndex(({ id }) => id === 'one');
  theirs.tracks = tracks.toSpliced(place, 0, theirs.tracks!.find(({ id }) => id === 'new')!);
  const { project, conflicts } = mergeDocuments(base, edited(base, remove('group')), theirs);
  const [{ path, remote }] = conflicts as [Conflict];
  const { layers } = savable(withChoice(project, path, remote));
  expect(layers.flatMap(({ id, groupId }) => (groupId ? id : []))).toEqual(['new', 'one', 'two']);
});

test('a clip that comes back after its track was deleted lies behind what it lay behind', () => {
  const base = film();
  const withoutTrack = both(remove('film'), remove('next'), (project) => {
    project.tracks = project.tracks!.filter(({ id }) => id !== 'main');
  });
  const theirs = edited(base, place('film', 10));
  const { project, conflicts } = mergeDocuments(base, edited(base, withoutTrack), theirs);
  const [{ path, remote }] = conflicts as [Conflict];
  const chosen = savable(withChoice(project, path, remote));
  expect(changedFrame(edited(theirs, remove('next')), chosen)).toBeUndefined();
});

test('a clip on a track that the other side deletes stays behind what it is behind', () => {
  const base = film();
  base.tracks!.unshift({ id: 'back', name: 'back', effectTracks: [] });
  const moved: Edit = (project) => void Object.assign(clipOf(project, 'next'), { trackId: 'back' });
  const gone: Edit = (project) => void project.tracks!.shift();
  const { project } = mergeDocuments(base, edited(base, moved), edited(base, gone));
  expect(project.tracks!.map(({ id }) => id)).toEqual(base.tracks!.map(({ id }) => id));
});

test('a film that is kept from being deleted is kept with its sound, and either can go', () => {
  const video = { duration: 9, start: 0, end: 4 };
  const film = (x: number) => [
    { id: 'film', src: 'talk.mp4', timing: { start: 0, end: 4 }, video, placement: { x, y: 0, scale: 1 } },
    { id: 'sound', src: 'talk.mp4#audio', timing: { start: 0, end: 4 }, video },
  ];
  const title = { id: 'title', src: 'a.png', timing: { start: 0, end: 4 } };
  const sides = [film(0), film(60), []].map((clips) => ({ layers: [...clips, title] }));
  const { project, conflicts } = mergeDocuments<{ layers: object[] }>(...(sides as [never, never, never]));
  expect(project.layers).toHaveLength(3);
  expect(conflicts.map(({ path }) => path.join(' '))).toEqual(['layers film', 'layers sound']);
});

test.each([0, 2])(
  'a deleted clip that is chosen has room again, and %i s behind it, though its gap was closed',
  (gap) => {
    const base = edited(film(), move('next', gap));
    const theirs = edited(base, place('film', 10));
    const mine = edited(base, remove('film'), move('next', -4));
    const { project, conflicts } = mergeDocuments(base, mine, theirs);
    const [{ path, remote }] = conflicts as [Conflict];
    expect(changedFrame(theirs, savable(withChoice(project, path, remote)))).toBeUndefined();
  },
);

test.each([0, 2])('a deletion that is chosen closes the gap, but for the %i s behind the clip', (gap) => {
  const base = edited(film(), move('next', gap));
  const theirs = edited(base, remove('film'), move('next', -4));
  const { project, conflicts } = mergeDocuments(base, edited(base, place('film', 10)), theirs);
  const [{ path, remote }] = conflicts as [Conflict];
  expect(changedFrame(theirs, savable(withChoice(project, path, remote)))).toBeUndefined();
  const moved = edited(project, move('next', 1));
  expect(clipStart(clipOf(withChoice(moved, path, remote), 'next'))).toBe(5 + gap);
});

test('what the person has put into a group stays where it is seen when the deletion of that is chosen', () => {
  const base = edited(film(), place('group', 70), move('title', 1));
  const mine = edited(base, (project) => void moveGroupMembers(project, ['title'], 'group'));
  const theirs = edited(base, remove('group'));
  const { project, conflicts } = mergeDocuments(base, mine, theirs);
  const [{ path, remote }] = conflicts as [Conflict];
  expect(changedFrame(theirs, savable(withChoice(project, path, remote)))).toBeUndefined();
});

test('a group grows over the clip that is chosen to come into it', () => {
  const base = film();
  const join: Edit = (project) => void moveGroupMembers(project, ['next'], 'group');
  const { project, conflicts } = mergeDocuments(
    base,
    edited(base, group('next', 'title')),
    edited(base, join),
  );
  const [{ path, remote }] = conflicts as [Conflict];
  expect(clipEnd(clipOf(withChoice(project, path, remote), 'group'))).toBe(7);
});

test('who makes a new group of clips has it, also when the other side dissolves the one around them', () => {
  const base = film();
  const sides = [group('one', 'two'), (project: Project) => dissolveGroup(project, 'group')];
  const [mine, theirs] = sides.map((edit) => edited(base, edit));
  for (const { project, conflicts } of [
    mergeDocuments(base, mine!, theirs!),
    mergeDocuments(base, theirs!, mine!),
  ]) {
    expect(conflicts).toEqual([]);
    expect(['one', 'two', 'both'].map((id) => clipOf(project, id).groupId)).toEqual([
      'both',
      'both',
      undefined,
    ]);
  }
});

test('who dissolves a group that the other side changes keeps its clips, with what became of them there', () => {
  const base = film();
  const dissolved = edited(base, (project) => dissolveGroup(project, 'group'));
  const joined: Edit = (project) => moveGroupMembers(project, ['next'], 'group');
  const look: Edit = (project) => Object.assign(clipOf(project, 'group'), { blend: 'screen' });
  const changed = edited(base, joined, look, place('one', 20), effect('two', 4));
  const { project, conflicts } = mergeDocuments(base, dissolved, changed);
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'group']]);
  expect(project.layers.map(({ id }) => id).sort()).toEqual(['film', 'next', 'one', 'title', 'two']);
  expect(clipOf(project, 'one').placement!.x).toBe(20);
  expect(clipEffects(project, 'two')).toHaveLength(1);
});

test.each([
  ['another group', group('next', 'title'), [['layers', 'next', 'groupId']]],
  [
    'a group that the person has dissolved',
    (project: Project) => moveGroupMembers(project, ['next'], 'group'),
    [],
  ],
])('a clip that the other side puts into %s needs no more than one choice', (_, theirs, paths) => {
  const base = film();
  const mine: Edit = (project) => {
    dissolveGroup(project, 'group');
    createGroup(project, ['next', 'one'], { id: 'mine' });
  };
  const { conflicts } = mergeDocuments(base, edited(base, mine), edited(base, theirs as Edit));
  expect(conflicts.map(({ path }) => path)).toEqual(paths);
});

test('a clip that is chosen takes over from another one as it did', () => {
  const base = film();
  const joined = edited(base, (project) => {
    setTransition(project, { from: 'film', to: 'next', type: 'dissolve', duration: 1 });
  });
  const { project, conflicts } = mergeDocuments(base, edited(base, remove('next')), joined);
  const chosen = withChoice(project, conflicts[0]!.path, conflicts[0]!.remote);
  expect(clipOf(chosen, 'next')).toMatchObject({
    transitionIn: { from: 'film' },
    timing: { start: 3, end: 6 },
  });
});

test('an effect that is chosen lies in its clip, also when a transition has moved that', () => {
  const shake = (strength: number) => ({
    id: 'shake',
    at: 3,
    duration: 1,
    effect: { preset: 'shake', strength },
  });
  const film = (next: object) => {
    const clips = [
      { id: 'film', timing: { start: 0, end: 4 } },
      { id: 'next', timing: { start: 4, end: 8 }, ...next },
    ];
    return { layers: clips.map((clip) => ({ ...clip, src: 'a.png', trackId: clip.id })) };
  };
  const joined = { timing: { start: 3, end: 7 }, transitionIn: { from: 'film', type: 'dissolve' } };
  const [base, remote] = [1, 2].map((strength) => film({ effects: [shake(strength)] }));
  const { project, conflicts } = mergeDocuments<object>(base!, film(joined), remote!);
  const chosen = withChoice(project, conflicts[0]!.path, conflicts[0]!.remote);
  expect(validateProjectStructure(chosen).errors).toEqual([]);
  expect(chosen).toMatchObject({
    layers: [{}, { effects: [{ start: 6, end: 7, effect: { strength: 2 } }] }],
  });
});

test('whoever chooses the other clip of the same name gets its effects, too', () => {
  const base = film();
  const added = (x: number, preset: PresetId) =>
    edited(base, add('new', 0, 5), place('new', x), effect('new', 1, preset));
  const { project, conflicts } = mergeDocuments(base, added(1, 'shake'), added(2, 'rotate'));
  const chosen = savable(withChoice(project, conflicts[0]!.path, conflicts[0]!.remote));
  expect(clipEffects(chosen, 'new').map(({ segment }) => segment.effect.preset)).toEqual(['rotate']);
});

test.each(['a title', 'a group'])('an intro moves the film though the other side calls %s so', (kind) => {
  const added = (content: string, start: number, end: number) => {
    const title = { id: 'new', text: { content }, timing: { start, end } };
    if (kind === 'a title') return [title];
    return [
      { id: 'new', group: true, timing: { start, end } },
      { ...title, id: 'label', groupId: 'new' },
    ];
  };
  const document = (start: number, ...clips: object[]) => ({
    layers: [{ id: 'film', timing: { start, end: start + 9 } }, ...clips],
  });
  const title = document(0, ...added('Sea', 5, 8));
  const intro = document(2, ...added('Hello', 0, 2));
  const [late, first] = [added('Sea', 7, 10), added('Hello', 0, 2)];
  for (const [local, remote, mine, theirs] of [
    [title, intro, late, first],
    [intro, title, first, late],
  ] as const) {
    const { project, conflicts } = mergeDocuments<object>(document(0), local, remote);
    expect(project).toEqual(document(2, ...mine));
    expect(conflicts.map((conflict) => conflict.remote)).toMatchObject(theirs);
  }
});

test('a title that both sides have added under one id can be chosen with its own times', () => {
  const [base, local, remote] = [[], [[0, 3]], [[10, 12]]].map((spans) => ({
    layers: [
      { id: 'film', timing: { start: 0, end: 20 } },
      ...spans.map(([start, end]) => ({ id: 'new', text: { content: 'Sea' }, timing: { start, end } })),
    ],
  }));
  const { project, conflicts } = mergeDocuments<object>(base!, local!, remote!);
  expect(project).toEqual(local);
  expect(conflicts).toMatchObject([{ remote: { timing: { start: 10, end: 12 } } }]);
});

test('an effect needs no choice where a clip may lack the list of them', () => {
  const clip = { id: 'a', src: 'a.png', timing: { start: 0, end: 4 } };
  const [base, local, remote] = [
    { ...clip, effects: [] },
    { ...clip, placement: { x: 1 } },
    { ...clip, effects: [{ id: 'new', at: 0, duration: 1, effect: { preset: 'shake' } }] },
  ].map((layer) => ({ layers: [layer] }));
  const { project, conflicts } = mergeDocuments<object>(base!, local!, remote!);
  expect(conflicts).toEqual([]);
  expect(project).toMatchObject({ layers: [{ placement: { x: 1 }, effects: [{ id: 'new' }] }] });
});

test('two freezes and two cuts that programs gave the same names are all there', () => {
  const base = film();
  const names = { holdId: 'hold', rightId: 'rest' };
  const freeze =
    (time: number): Edit =>
    (project) =>
      void insertHold(project, 'film', time, 1, names);
  const { project, conflicts } = mergeDocuments(base, edited(base, freeze(1)), edited(base, freeze(3)));
  expect(conflicts).toEqual([]);
  const stills = project.layers.flatMap(({ video, timing }) =>
    video?.freeze === undefined ? [] : [[timing!.start, video.freeze]],
  );
  expect(stills).toEqual([
    [1, 2],
    [4, 4],
  ]);
  // What comes after the film has made room for both.
  expect(clipStart(clipOf(project, 'next'))).toBe(6);
  const twice = both(freeze(3), (project) => {
    insertHold(project, 'film', 1, 1, { holdId: 'hold-2', rightId: 'rest-2' });
  });
  for (const sides of [
    [edited(base, twice), edited(base, freeze(1))],
    [edited(base, freeze(1)), edited(base, twice)],
  ] as const) {
    const saved = savable(mergeDocuments(base, ...sides).project);
    expect(changedFrame(edited(base, twice), saved)).toBeUndefined();
  }
  const cuts = [cut('film', 1, 'part'), cut('film', 3, 'part')].map((edit) => edited(base, edit));
  const { layers } = mergeDocuments(base, cuts[0]!, cuts[1]!).project;
  expect(layers.filter(({ video }) => video).map(clipStart)).toEqual([0, 1, 3]);
});

test('a copied still belongs to no film', () => {
  const base = film();
  const still = add('copy', 8, 9, { video: { start: 2, end: 3, freeze: 2 } as never });
  const { conflicts } = mergeFilms(base, edited(base, place('one', 1)), edited(base, still));
  expect(conflicts).toEqual([]);
});

test('who freezes a film that the other one makes faster has a still that shows one of its pictures', () => {
  const base = film();
  const freeze: Edit = (project) => {
    insertHold(project, 'film', 2.8, 1, { holdId: 'later', rightId: 'end' });
    insertHold(project, 'film', 1, 1, { holdId: 'hold', rightId: 'rest' });
  };
  const faster: Edit = (project) => changeVideo(project, 'film', { speed: 4 });
  const { project } = mergeDocuments(base, edited(base, freeze), edited(base, faster));
  for (const { video } of project.layers) {
    if (video?.freeze !== undefined) expect(video.freeze).toBe(video.start);
  }
  expect(() => savable(project)).not.toThrow();
});

test('a still shows the moment at which the film is cut, whatever else was frozen and however fast it plays', () => {
  const base = film();
  const stills = both(freeze('film', 1.8, 'later'), freeze('film', 1, 'earlier'));
  const { project } = mergeDocuments(base, edited(base, stills), edited(base, speed('film', 4)));
  for (const id of ['earlier', 'later']) {
    const { partOf, video } = clipOf(project, id);
    expect(video!.freeze).toBeCloseTo(partOf!.from);
  }
});

test('a sound pauses with its film for a new still, unless the other side has moved the film away from it', () => {
  const src = 'data:audio/wav;base64,AAAA';
  const base = edited(film(), add('sound', 0, 4, { src, video: { start: 1, end: 5, loop: false } as never }));
  const still: Edit = (project) => {
    const ids = { holdId: 'hold', rightId: 'rest' };
    insertHold(project, 'film', 2, 1, ids, { sameFile: () => true, restId: () => 'sound-rest' });
  };
  for (const [edit, start] of [
    [place('film', 40), 3],
    [trimStart('sound', 3), 4],
    [move('film', 9), 2],
    [both(cut('sound', 3, 'part'), intro), 5],
  ] as const) {
    const { project, conflicts } = mergeDocuments(base, edited(base, still), edited(base, edit));
    expect(conflicts).toEqual([]);
    expect(clipStart(clipOf(project, 'sound-rest'))).toBeCloseTo(start);
  }
});

test('only the last half of a cut group grows over clips that get longer on both sides', () => {
  const base = film();
  const longer =
    (id: string, end: number): Edit =>
    (project) => {
      trimEnd(id, end)(project);
      clipOf(project, 'group').timing = timeRange(2, end);
    };
  const local = edited(base, longer('one', 7), cut('group', 4, 'rest'));
  const { project, conflicts } = mergeDocuments(base, local, edited(base, longer('two', 8)));
  expect(conflicts).toEqual([]);
  expect(['group', 'rest'].map((id) => clipEnd(clipOf(project, id)))).toEqual([4, 8]);
});

test('both halves of a cut group can be drawn out over all of their clips, whatever the other side puts behind the cut', () => {
  const base = film();
  const caption = add('caption', 5, 6, { groupId: 'group' });
  const { project } = mergeDocuments(base, edited(base, cut('group', 4, 'rest')), edited(base, caption));
  expect(clipEnd(clipOf(project, 'one'))).toBe(6);
});

test('the last half of a cut group shows all of a clip that got longer there, though the other side’s group got shorter', () => {
  const base = film();
  const longer: Edit = (project) => {
    const { id } = project.layers.find((clip) => clip.groupId === 'rest' && clipEnd(clip) === 6)!;
    trimEnd(id, 8)(project);
    clipOf(project, 'rest').timing = timeRange(4, 8);
  };
  const earlier: Edit = (project) => {
    move('one', -1)(project);
    clipOf(project, 'group').timing = timeRange(1, 5);
  };
  const local = edited(base, cut('group', 4, 'rest'), longer);
  const { project, conflicts } = mergeDocuments(base, local, edited(base, earlier));
  expect(conflicts).toEqual([]);
  expect(['group', 'rest'].map((id) => clipEnd(clipOf(project, id)))).toEqual([4, 7]);
});

test('a sound stays silent that the person has hidden with its track though the agent puts its film elsewhere', () => {
  const sound = (trackId: string) =>
    testClip('sound', {
      src: WAV,
      trackId,
      timing: timeRange(0, 4),
      video: { start: 0, end: 4, duration: 4 },
    });
  const base = savable(testProject([sound('film-audio')], { tracks: [{ id: 'film-audio', name: 'Sound' }] }));
  const hidden = edited(base, ({ tracks }) => void Object.assign(tracks![0]!, { visible: false }));
  const elsewhere = savable(
    testProject([sound('main-audio')], { tracks: [{ id: 'main-audio', name: 'Sound' }] }),
  );
  const { project, conflicts } = mergeDocuments(base, hidden, elsewhere);
  expect(conflicts).toEqual([]);
  expect(project.tracks).toMatchObject([{ id: clipOf(project, 'sound').trackId, visible: false }]);
});

test.each<[string, Edit]>([
  ['in the still of a film that the other one has made faster', both(speed('film', 2), freeze('film', 1.5))],
  ['from a film whose speed the other one has changed twice', both(speed('film', 4), speed('film', 2))],
])('an effect is gone also %s', (_, faster) => {
  const base = edited(film(), effect('film', 1));
  const without: Edit = (project) => {
    for (const lane of project.tracks!.flatMap((track) => track.effectTracks ?? []))
      lane.effects = lane.effects.filter(({ effect: { preset } }) => preset !== 'rotate');
  };
  const { project, conflicts } = mergeDocuments(base, edited(base, faster), edited(base, without));
  expect(conflicts).toEqual([]);
  expect(JSON.stringify(project.tracks)).not.toContain('rotate');
});

test('an effect that falls between two frames of a film that got faster begins with the later one', () => {
  const base = film();
  const faster = both(move('film', 8), speed('film', 4));
  const { project } = mergeDocuments(base, edited(base, faster), edited(base, effect('film', 1.8)));
  const { segment } = clipEffects(project, 'film').find(({ segment: { id } }) => id === 'rotate')!;
  // 8.45 s are 253.5 frames.
  expect(segment.start * base.fps).toBeCloseTo(254);
});

test('somebody has to choose where both have moved an effect, also when one of them has made its film faster', () => {
  const base = film();
  const local = edited(base, shiftEffects('film', -0.4));
  const remote = edited(base, shiftEffects('film', 0.4), speed('film', 2));
  for (const sides of [[local, remote] as const, [remote, local] as const]) {
    const { conflicts } = mergeDocuments(base, ...sides);
    expect(conflicts.map(({ path }) => path.at(-1))).toEqual(['effect-1']);
  }
});

test('a part that another speed makes shorter than a frame keeps its effects within itself', () => {
  const base = edited(film(), effect('film', 1));
  const local = edited(base, shiftEffects('film', 0.4), freeze('film', 4 - 2 / 30));
  const remote = edited(base, speed('film', 4));
  const { project } = mergeDocuments(base, local, remote);
  expect(clipEffects(project, 'hold-rest')).not.toEqual([]);
  expect(validateProjectStructure(project).errors).toEqual([]);
});

test('an effect ends with its clip also once the other speed is chosen', () => {
  const base = film();
  const local = edited(base, speed('film', 4));
  const remote = edited(base, speed('film', 0.5), trimEnd('film', 2.5 + 1 / 30));
  const { project, conflicts } = mergeDocuments(base, local, remote);
  const { path, remote: other } = conflicts.find((conflict) => conflict.path[1] === 'film')!;
  const chosen = withChoice(project, path, other);
  const ends = clipEffects(chosen, 'film').map(({ segment }) => segment.end!);
  expect(Math.max(...ends)).toBeLessThan(clipEnd(clipOf(chosen, 'film')) + 1e-3);
});

test('what is cut off a film that the other one makes faster leaves no overlap', () => {
  const base = film();
  const { project } = mergeDocuments(
    base,
    edited(base, speed('film', 2)),
    edited(base, trimStart('film', 1)),
  );
  expect(clipOf(project, 'film').timing).toEqual({ start: 0.5, end: 2 });
});

test('what took over from an intro begins with the film once that intro is undone', () => {
  const base = edited(film(), intro);
  const takeOver: Edit = (project) => {
    move('film', -0.5)(project);
    setTransition(project, { from: 'intro', to: 'film', type: 'dissolve', duration: 0.5 });
  };
  const { project } = mergeDocuments(base, film(), edited(base, takeOver));
  expect(clipOf(savable(project), 'film').timing).toEqual({ start: 0, end: 4 });
});

test('what takes over from a clip is in front of it, also where the other side has raised that', () => {
  const base = film();
  const raised = edited(base, intro, transition('intro', 'title'));
  const { project, conflicts } = mergeDocuments(base, edited(base, transition('title', 'next')), raised);
  expect(conflicts).toEqual([]);
  const stack = project.layers.map(({ id }) => id).filter((id) => ['intro', 'title', 'next'].includes(id));
  expect(stack).toEqual(['intro', 'title', 'next']);
});

test('a group that one trims and the other one makes faster begins where it was trimmed', () => {
  const base = film();
  const faster: Edit = groupSpeed('group', 2);
  const trimmed: Edit = (project) => {
    Object.assign(clipOf(project, 'group'), { timing: timeRange(3, 6), groupTrimmed: true });
  };
  const { project } = mergeDocuments(base, edited(base, faster), edited(base, trimmed));
  expect(clipOf(project, 'group').timing).toEqual({ start: 3, end: 4.5 });
});

test('an effect moves with its group, also with a new one in that around a clip that was trimmed', () => {
  const base = edited(film(), (project) => void createGroup(project, ['film', 'title'], { id: 'outer' }));
  const local = edited(base, group('film', 'title'), effect('outer', 2));
  const remote = edited(base, trimStart('film', 1), move('outer', 1));
  const { project, conflicts } = mergeDocuments(base, local, remote);
  expect(conflicts).toEqual([]);
  expect(clipEffects(project, 'outer')[0]!.segment.start).toBe(3);
});

test('an effect is gone also from a title that the other one has put into a group and made slower with that', () => {
  const base = film();
  const joined: Edit = (project) => {
    moveGroupMembers(project, ['title'], 'group');
    setGroupSpeed(project, 'group', 0.5);
  };
  const without: Edit = (project) => {
    for (const lane of project.tracks!.flatMap((track) => track.effectTracks ?? []))
      lane.effects = lane.effects.filter(({ clipId }) => clipId !== 'title');
  };
  const { project, conflicts } = mergeDocuments(base, edited(base, joined), edited(base, without));
  expect(conflicts).toEqual([]);
  expect(clipEffects(project, 'title')).toEqual([]);
});

test('what is new in a group that the other one makes slower keeps its effects', () => {
  const base = film();
  const added = edited(base, add('new', 3, 5, { groupId: 'group' }), effect('new', 4));
  const slower = edited(base, groupSpeed('group', 0.5));
  const { project } = mergeDocuments(base, added, slower);
  const { start, end } = clipOf(project, 'new').timing!;
  const starts = clipEffects(project, 'new').map(({ segment }) => segment.start);
  expect(starts).toEqual([(start + end!) / 2]);
});

test('a new group lasts as long as its clips did when it was made, also with a still that the other one put in', () => {
  const base = film();
  const grouped = both(group('film', 'next'), move('next', -1));
  const { project } = mergeDocuments(base, edited(base, grouped), edited(base, freeze('film', 3)));
  expect(clipOf(project, 'both').timing).toEqual({ start: 0, end: 8 });
});

test('what one changes of a clip is changed in both halves of a group that the other one made around it', () => {
  const base = film();
  const halves = both(group('film', 'title'), cut('both', 2, 'rest'));
  for (const [mine, theirs] of [
    [halves, speed('film', 0.5)],
    [speed('film', 0.5), halves],
  ] as const) {
    const { project, conflicts } = mergeDocuments(base, edited(base, mine), edited(base, theirs));
    expect(conflicts).toEqual([]);
    expect(project.layers.flatMap(({ video }) => (video ? [video.speed] : []))).toEqual([0.5, 0.5]);
  }
});

test('an effect has the same name after another one of its name is gone', () => {
  const [base, renamed] = [film(), film()];
  const rangeOf = (project: Project) => clipEffects(project, 'title')[0]!.segment;
  rangeOf(base).id = 'title-effect-1';
  rangeOf(renamed).id = 'effect-1';
  const faint: Edit = (project) => {
    rangeOf(project).effect.strength = 0.1;
  };
  const { project, conflicts } = mergeDocuments(
    base,
    edited(base, faint),
    edited(renamed, place('film', 30)),
  );
  expect(conflicts).toEqual([]);
  expect(clipEffects(project, 'title').map(({ segment }) => [segment.id, segment.effect.strength])).toEqual([
    ['title-effect-1', 0.1],
  ]);
});

test('a group that is as long as its clips on both sides is so afterwards', () => {
  const base = film();
  const shorter =
    (id: string, end: number): Edit =>
    (project) => {
      trimEnd(id, end)(project);
      const ends = project.layers.filter(({ groupId }) => groupId === 'group').map((clip) => clipEnd(clip));
      clipOf(project, 'group').timing!.end = Math.max(...ends);
    };
  const local: Edit = (project) => {
    effect('group', 4)(project);
    shorter('one', 4)(project);
  };
  const { project } = mergeDocuments(base, edited(base, local), edited(base, shorter('two', 4.5)));
  expect(clipOf(project, 'group').timing).toEqual({ start: 2, end: 4.5 });
  expect(clipEffects(savable(project), 'group')[0]!.segment).toMatchObject({ start: 4, end: 4.5 });
});

test('a font stays that one side let go of while the other gave it to a text', () => {
  const [a, b] = ['a', 'b'].map((name) => ({ id: `userfont-${name}`, name, src: `media/${name}.ttf` }));
  const document = (fontFamily: string, ...fonts: unknown[]) => ({
    layers: [{ id: 'a', text: { content: 'a', fontFamily } }],
    fonts,
  });
  const [before, used, gone] = [document('serif', a, b), document('userfont-a', a, b), document('serif')];
  for (const [mine, theirs] of [
    [used, gone],
    [gone, used],
  ] as const)
    expect(mergeDocuments(before, mine, theirs).project).toEqual(document('userfont-a', a));
});

test('each side’s folders and deleted records are the library’s, also the last ones', () => {
  const layers = [{ id: 'a', src: 'a.png' }];
  const [a, b, c] = ['a', 'b', 'c'].map((id) => ({ id, name: id, src: `${id}.png` }));
  const before = { layers, assets: [a], luts: [b], assetFolders: ['old'] };
  const mine = { layers, luts: [b, c], assetFolders: ['old', 'mine'] };
  const theirs = { layers, assets: [a, c], assetFolders: ['theirs'] };
  const { project, conflicts } = mergeDocuments<object>(before, mine, theirs);
  expect(project).toEqual({ layers, assets: [c], luts: [c], assetFolders: ['mine', 'theirs'] });
  expect(conflicts).toEqual([]);
});

test.each([2, 1.4])(
  'the first half of a group that is cut at %s s begins where it did at any speed',
  (time) => {
    const base = film();
    const halved: Edit = (project) => {
      moveGroupMembers(project, ['title'], 'group');
      clipOf(project, 'group').timing!.start = 1;
      cut('group', time, 'half')(project);
    };
    const slower = groupSpeed('group', 0.25);
    const { project } = mergeDocuments(base, edited(base, halved), edited(base, slower));
    expect(clipOf(project, 'group').timing).toEqual(clipOf(edited(base, halved, slower), 'group').timing);
    expect(validateProjectStructure(project).errors).toEqual([]);
  },
);

test('a trimmed group that the other side moves away still shows what came into it', () => {
  const base = edited(film(), cut('group', 4, 'half'));
  const joined: Edit = (project) => {
    moveGroupMembers(project, ['title'], 'half');
    clipOf(project, 'half').timing!.start = 1;
  };
  const { project } = mergeDocuments(base, edited(base, joined), edited(base, move('half', 3)));
  const [half, title] = ['half', 'title'].map((id) => clipOf(project, id).timing!);
  // It moves with the group that it has come into.
  expect([title, half]).toEqual([
    { start: 4, end: 8 },
    { start: 4, end: 9 },
  ]);
});

test('an effect on a still stays there when the other side cuts that', () => {
  const base = edited(film(), freeze('film', 2));
  const { project, conflicts } = mergeDocuments(
    base,
    edited(base, cut('hold', 2.4, 'rest')),
    edited(base, effect('hold', 2.5)),
  );
  expect(conflicts).toEqual([]);
  expect(clipEffects(project, 'rest').map(({ segment }) => segment.effect.preset)).toContain('rotate');
});

test('a part that was cut off and put elsewhere before doesn’t move for a still in the rest', () => {
  const elsewhere: Edit = (project) => {
    clipOf(project, 'rest').trackId = 'title';
    move('rest', 5)(project);
  };
  const base = edited(film(), cut('film', 3, 'rest'), elsewhere);
  const [local, remote] = [freeze('film', 2), move('rest', -1)].map((edit) => edited(base, edit));
  const { project, conflicts } = mergeDocuments(base, local!, remote!);
  expect(conflicts).toEqual([]);
  expect(clipStart(clipOf(project, 'rest'))).toBe(7);
});

test('what one cuts off a part comes into the group that the other one has put around that part', () => {
  const base = edited(film(), cut('film', 2, 'rest'));
  const grouped = edited(base, group('rest', 'title'));
  const { project } = mergeDocuments(base, grouped, edited(base, cut('rest', 3, 'end')));
  expect(['film', 'rest', 'end'].map((id) => clipOf(project, id).groupId)).toEqual([
    undefined,
    'both',
    'both',
  ]);
});

test.each([
  { name: 'made the first longer', edge: 'end', by: 1, first: [4, 9], rest: [9, 12, 16] },
  { name: 'trimmed the start of the first', edge: 'start', by: -1, first: [4, 7], rest: [7, 10, 14] },
] as const)(
  'films in groups of their own lie in a row where both have $name, and each has trimmed another one',
  ({ edge, by, first, rest }) => {
    const groups = ['one', 'two', 'three'].map((id, place) => {
      const timing = timeRange(4 * place + 4, 4 * place + 8);
      return testClip(id, { group: true, groupOrigin: timing.start, trackId: 'row', timing });
    });
    const films = groups.map(({ id, timing }) => testClip(`${id}-film`, { groupId: id, timing }));
    const base = savable(testProject([...groups, ...films]));
    const trim: Edit = (project) => {
      const clip = clipOf(project, 'one');
      clip.groupTrimmed = true;
      clip.timing![edge]! += 1;
    };
    const trimmed = both(trim, ...(by < 0 ? [move('one', by)] : []), move('two', by), move('three', by));
    const [mine, theirs] = [
      edited(base, trimmed, growTo('three', rest[2] + 2)),
      edited(base, trimmed, growTo('two', rest[1]), move('three', -1)),
    ];
    for (const sides of [
      [mine, theirs],
      [theirs, mine],
    ] as const) {
      const { project, conflicts } = mergeFilms(base, ...sides);
      expect(conflicts).toEqual([]);
      expect(clipOf(project, 'one').timing).toEqual(timeRange(first[0], first[1]));
      expect(clipOf(project, 'two').timing).toEqual(timeRange(rest[0], rest[1]));
      expect(clipOf(project, 'three').timing).toEqual(timeRange(rest[1], rest[2] + 1));
      for (const { id } of films) expect(clipOf(project, id).timing).toEqual(clipOf(theirs, id).timing);
    }
  },
);

test('a title that one side has deleted is called by the words that the other one has given it', () => {
  const base = film();
  const gone = clone(base);
  removeClips(gone, ['title']);
  const other = clone(base);
  Object.assign(clipOf(base, 'title'), { name: 'Title' });
  Object.assign(clipOf(other, 'title'), { name: 'Sea', text: { content: 'Sea' } });
  const { project, conflicts } = mergeFilms(base, gone, other);
  expect(clipOf(withChoice(project, conflicts[0]!.path, conflicts[0]!.remote), 'title').name).toBe('Sea');
  expect(mergeFilms(base, other, gone).conflicts).toMatchObject([{ local: { name: 'Sea' } }]);
});

test('both halves of a title are called by the words that the other side gives it, before and after the cut', () => {
  const say =
    (content: string): Edit =>
    ({ layers }) => {
      for (const { text } of layers) if (text) text.content = content;
    };
  const called = (base: Project, mine: Edit, theirs: Edit) => {
    const { project } = mergeDocuments(base, edited(base, mine), edited(base, theirs));
    return project.layers.flatMap(({ text, name }) => (text ? [name] : []));
  };
  const named = { name: 'Title', autoName: undefined };
  const whole = edited(film(), (project) => void Object.assign(clipOf(project, 'title'), named));
  const half = cut('title', 3, 'half');
  expect(called(whole, half, say('Sea'))).toEqual(['Sea', 'Sea']);
  expect(called(edited(whole, half), place('film', 10), say('Sea'))).toEqual(['Sea', 'Sea']);
  const grouped = edited(whole, group('film', 'title'));
  expect(called(grouped, cut('both', 3, 'half'), say('Sea'))).toEqual(['Sea', 'Sea']);
});

test.each([2, 1.25])(
  'pauses that one takes out of a film in a group are gone without gaps though the other makes it %s times as fast',
  (speed) => {
    const end = 20;
    const video = { start: 0, end, loop: false };
    const clips = ['film', 'sound'].map((id) =>
      testClip(id, { trackId: id, timing: timeRange(0, end), video: { ...video } }),
    );
    const film = testProject(clips, { tracks: clips.map(({ id }) => ({ id, name: id })) });
    createGroup(film, ['film', 'sound'], { id: 'group' });
    const base = savable(film);
    const [cut, faster] = [clone(base), clone(base)];
    keepParts(
      cut,
      'film',
      [
        [1.2, 3.5],
        [6.2, 9.9],
        [12, 15.3],
      ],
      { pack: true, partners: ['sound'] },
    );
    setGroupSpeed(faster, 'group', speed);
    const wanted = clone(cut);
    setGroupSpeed(wanted, 'group', speed);
    const timesOf = ({ layers }: Project) =>
      layers.map((clip) => [clipStart(clip), clipEnd(clip)].map((time) => Math.round(time * base.fps)));
    for (const sides of [
      [cut, faster],
      [faster, cut],
    ] as const) {
      const { project, conflicts } = mergeFilms(base, ...sides);
      expect(conflicts).toEqual([]);
      expect(timesOf(project).sort()).toEqual(timesOf(wanted).sort());
    }
  },
);

test('nobody has to choose for a pause that one takes out of half a group where the other has made all of that faster', () => {
  const base = film();
  cut('group', 3, 'pause')(base);
  const [shorter, faster] = [clone(base), clone(base)];
  cut('pause', 4, 'rest')(shorter);
  removeClips(shorter, ['pause']);
  for (const half of ['group', 'pause']) setGroupSpeed(faster, half, 2);
  for (const sides of [
    [shorter, faster],
    [faster, shorter],
  ] as const) {
    const { project, conflicts } = mergeFilms(base, ...sides);
    expect(conflicts).toEqual([]);
    expect(project.layers.flatMap(({ id, groupSpeed }) => (groupSpeed ? [[id, groupSpeed]] : []))).toEqual([
      ['group', 2],
      ['rest', 2],
    ]);
  }
});

test('nobody has to choose for the name of what an agent shows of a film behind a pause while the person cuts that', () => {
  const base = film();
  const [mine, theirs] = [clone(base), clone(base)];
  cut('film', 1, 'part')(mine);
  trimEnd('film', 2)(theirs);
  const { video, src } = clipOf(base, 'film');
  const rest = { trackId: 'main', src, video: { ...video!, start: 4 }, timing: timeRange(2, 3) };
  theirs.layers.push(testClip('rest', rest));
  const { project, conflicts } = mergeFilms(base, mine, theirs);
  expect(conflicts).toEqual([]);
  expect(clipOf(project, 'rest').name).toBe(clipOf(theirs, 'rest').name);
});

test('what one has made of a film that the other one has deleted can be chosen with all its parts', () => {
  const base = film();
  const [without, shorter] = [clone(base), clone(base)];
  removeClips(without, ['film']);
  cut('film', 3, 'rest')(shorter);
  trimEnd('film', 2)(shorter);
  const { project, conflicts } = mergeFilms(base, without, shorter);
  const chosen = conflicts.reduce((now, { path, remote }) => withChoice(now, path, remote), project);
  expect(['film', 'rest'].map((id) => clipOf(chosen, id)?.timing)).toEqual([
    timeRange(0, 2),
    timeRange(3, 4),
  ]);
});

test('nobody has to choose for a clip of a short document that one deletes while the other one groups others', () => {
  const clip = (id: string) => ({ id, src: 'a.png', timing: { start: 0, end: 4 } });
  const grouped = ['one', 'two'].map((id) => ({ ...clip(id), groupId: 'group' }));
  const group = { id: 'group', group: true, timing: { start: 0, end: 4 } };
  const documents = [
    [clip('one'), clip('two'), clip('three')],
    [...grouped, clip('three'), group],
    [clip('one'), clip('two')],
  ].map((layers) => ({ layers }) as unknown as Project) as [Project, Project, Project];
  const { project, conflicts } = mergeFilms(...documents);
  expect(conflicts).toEqual([]);
  expect(project.layers.map(({ id }) => id).sort()).toEqual(['group', 'one', 'two']);
});

test('what one has cut off a clip stays behind it, whichever side’s place the clip gets', () => {
  const base = film();
  const placesIn = ({ layers }: Project) =>
    layers.filter(({ id }) => id === 'title' || id === 'rest').map(({ timing }) => timing);
  const mine = edited(base, both(move('title', 2), cut('title', 4, 'rest')));
  const { project, conflicts } = mergeFilms(base, mine, edited(base, move('title', 1)));
  expect(placesIn(project)).toEqual([timeRange(3, 4), timeRange(4, 7)]);
  const { path, remote } = conflicts[0]!;
  expect(placesIn(withChoice(project, path, remote))).toEqual([timeRange(2, 3), timeRange(3, 6)]);
});

test('a group that the person leaves longer than its clips stays so, also where one of them takes over from another one since', () => {
  const base = edited(film(), trimEnd('one', 2.8));
  const mine = edited(base, both(move('one', 2.4), transition('two', 'one')));
  const { project } = mergeFilms(base, mine, edited(base, place('title', 50)));
  expect(clipOf(project, 'group').timing).toEqual(clipOf(mine, 'group').timing);
});

test('a group that can be chosen reaches over all in it, though the person has made another one of that', () => {
  const base = film();
  const mine = edited(base, group('one', 'two'), (project) => void dissolveGroup(project, 'group'));
  const theirs = edited(base, both(move('one', 8), growTo('group', 14), effect('group', 12)));
  const { conflicts } = mergeDocuments(base, mine, theirs);
  expect(conflicts.map(({ remote }) => clipEnd(remote as Layer))).toEqual([14]);
});

test('a half of a group that one deletes can be chosen as long as it has got with a clip that the other one has moved', () => {
  const base = edited(film(), cut('group', 4, 'half'));
  const drawn: Edit = (project) => void Object.assign(clipOf(project, 'group').timing!, { start: 1 });
  const theirs = edited(base, both(move('one', -1), drawn, effect('group', 1)));
  const { conflicts } = mergeFilms(base, edited(base, remove('group')), theirs);
  expect(conflicts.map(({ remote }) => (remote as Layer).timing)).toEqual([timeRange(1, 4)]);
});

test('a half that was put into the other half is asked for where one deletes it with what the other one has put there', () => {
  const base = edited(film(), cut('group', 4, 'half'), (project) =>
    moveGroupMembers(project, ['half'], 'group'),
  );
  const { conflicts } = mergeFilms(
    base,
    edited(base, remove('half')),
    edited(base, add('new', 4, 6, { groupId: 'half' })),
  );
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'half']]);
});

test('a picture that leaves half of a group shows no more than it did there, though the other side moves that half', () => {
  const base = edited(film(), cut('group', 4, 'half'));
  const [picture] = base.layers.filter(({ id, groupId }) => groupId === 'half' && id.startsWith('one'));
  const leave: Edit = (project) => void moveGroupMembers(project, [picture!.id], null);
  const { project } = mergeFilms(base, edited(base, growTo('half', 9)), edited(base, leave));
  expect(clipOf(project, picture!.id).timing).toEqual({ start: 4, end: 6 });
});

test('a clip takes over from part of a film that takes over from another part of it', () => {
  const base = edited(film(), cut('film', 2, 'rest'));
  const first = [move('rest', -0.5), transition('film', 'rest')];
  const mine = edited(base, ...first, move('title', 2), transition('rest', 'title'));
  const { project } = mergeFilms(base, mine, edited(base, place('next', 50)));
  expect(['rest', 'title'].map((id) => clipStart(clipOf(project, id)))).toEqual([1.5, 3]);
});

test('a film whose length nobody knows yet stands still where the other side has frozen the one that was there, and has no end either', () => {
  const base = film();
  const mine = clone(base);
  Object.assign(clipOf(mine, 'film'), { src: 'b.mp4', video: {}, timing: { start: 0, end: null } });
  const { project } = mergeFilms(base, mine, edited(base, freeze('film', 2)));
  const ends = ['film', 'hold', 'hold-rest'].map((id) => clipOf(project, id).timing?.end ?? null);
  expect(ends).toEqual([2, 3, null]);
});

test('what follows a new still moves on, also where other parts of the film lie in another order', () => {
  const parts = [cut('film', 1, 'second'), cut('second', 2, 'third'), cut('third', 3, 'last')];
  const places = [move('second', 9), move('third', -0.8), move('last', 8)];
  const base = edited(film(), ...parts, ...places, group('film', 'title'));
  const mine = edited(base, freeze('second', 10.5));
  const { project } = mergeFilms(base, mine, edited(base, place('next', 50)));
  expect(clipOf(mine, 'last').timing).toEqual(timeRange(12, 13));
  expect(clipOf(project, 'last').timing).toEqual(timeRange(12, 13));
});

test('the rest of a clip is cut where one has cut it, though the other one draws the clip out as far', () => {
  const base = edited(film(), both(cut('title', 3, 'rest'), move('rest', 3)));
  const { project } = mergeFilms(
    base,
    edited(base, cut('rest', 7, 'end')),
    edited(base, trimEnd('title', 5.5)),
  );
  expect(['title', 'rest', 'end'].map((id) => clipOf(project, id).timing)).toEqual([
    timeRange(1, 5.5),
    timeRange(6, 7),
    timeRange(7, 8),
  ]);
});

test('who has frozen a film, and deleted what follows, has that and can choose the rest where the other one has left nothing else', () => {
  const base = film();
  const mine = edited(base, both(freeze('film', 2), remove('hold-rest')));
  const { project, conflicts } = mergeFilms(base, mine, edited(base, trimStart('film', 3)));
  const films = ({ layers }: Project) => layers.filter(({ video }) => video).map(({ id }) => id);
  expect(films(project)).toEqual(['film', 'hold']);
  const [{ path, remote }] = conflicts as [Conflict];
  expect(films(withChoice(project, path, remote))).toHaveLength(3);
});

test.each([
  ['deleted', remove('film')],
  ['ended as early', trimEnd('film', 1)],
])(
  'a film that one puts into the project again stays there while the other one ends a clip of it earlier that was %s',
  (_, first) => {
    const base = film();
    const { src, video } = clipOf(base, 'film');
    const again = add('again', 10, 12, { src, video: { ...video!, start: 3 } });
    const { project } = mergeFilms(base, edited(base, first, again), edited(base, trimEnd('film', 1)));
    expect(clipOf(project, 'again')?.timing).toEqual(timeRange(10, 12));
  },
);

test('nobody has to choose for an effect that one moves while the other one changes the frame rate, and opens the project again', () => {
  const base = edited(film(), shiftEffects('title', 1 / 30));
  const rounded: Edit = (project) => {
    project.fps = 24;
    for (const { segment } of clipEffects(project, 'title'))
      for (const edge of ['start', 'end'] as const)
        segment[edge] = Math.round(segment[edge]! * project.fps) / project.fps;
  };
  const { conflicts } = mergeFilms(base, edited(base, rounded), edited(base, shiftEffects('title', 1)));
  expect(conflicts).toEqual([]);
});

test('a new film plays with its sound though the person has drawn what follows to the left, and put some of that into a group', () => {
  const clips = (id: string, from: number, to: number, file = 'a.mp4') =>
    ['', '#audio'].map((sound) => ({
      ...{
        id: `${id}${sound}`,
        src: `${file}${sound}`,
        trackId: `main${sound}`,
        timing: timeRange(from, to),
      },
      video: { start: from, end: to, speed: 1, duration: 60 },
    }));
  const names = ['talk', 'sea', 'walk', 'end'];
  const base = { layers: names.flatMap((id, index) => clips(id, index * 4, index * 4 + 4)) };
  const moved = (by: number, ids: readonly string[]) =>
    base.layers.map((clip) => {
      const { start, end } = clip.timing;
      return ids.includes(clip.id) ? { ...clip, timing: timeRange(start + by, end! + by) } : clip;
    });
  const later = ['sea', 'sea#audio', 'walk#audio', 'end', 'end#audio'];
  const box = { id: 'box', group: true, src: '', trackId: 'box', timing: timeRange(8, 12) };
  const mine = moved(-4, later)
    .filter(({ id }) => !id.startsWith('talk'))
    .map((clip) => (clip.id === 'walk' ? { ...clip, groupId: 'box', trackId: 'inner' } : clip));
  const theirs = [...moved(2, [...later, 'walk']), ...clips('new', 4, 6, 'b.mp4')];
  const { project } = mergeFilms<unknown>(base, { layers: [...mine, box] }, { layers: theirs });
  const startOf = (id: string) => clipStart(clipOf(project as Project, id));
  expect(startOf('new')).toBe(startOf('new#audio'));
});

/** What one side has done to the film, and the other one. `earlier` was done before. */
const contradictions: { name: string; earlier?: Edit; mine: Edit; theirs: Edit }[] = [
  {
    name: 'the person has named a text on which the other one works',
    earlier: (project) =>
      void Object.assign(clipOf(project, 'title'), { name: 'Title', autoName: undefined }),
    mine: (project) => setCustomName(clipOf(project, 'title'), 'Mine'),
    theirs: move('title', 1),
  },
  {
    name: 'both have saved a scene under one name',
    earlier: (project) => void addScene(project, { id: 'scene', name: 'Scene', start: 0, end: 4 }),
    mine: saveScene,
    theirs: saveScene,
  },
  {
    name: 'one has deleted the only marker, and the other one has moved it',
    earlier: (project) => void addMarker(project, { time: 1 }),
    mine: (project) => void Object.assign(project, { markers: [] }),
    theirs: (project) => void Object.assign(project.markers![0]!, { time: 2 }),
  },
  {
    name: 'one has taken out of its group what the other one moves to before the film there',
    mine: (project) => void moveGroupMembers(project, ['one'], null),
    theirs: (project) => shiftClip(project, clipOf(project, 'one'), -3),
  },
  {
    name: 'one has put a scene right before one that the other one has moved there, and followed by another',
    earlier: (project) => void addScene(project, { id: 'scene', name: 'Scene', start: 4, end: 9 }),
    mine: (project) => void addScene(project, { id: 'mine', name: 'Mine', start: 2, end: 4 }),
    theirs: (project) => {
      Object.assign(project.scenes[0]!, { start: 3, end: 8 });
      addScene(project, { id: 'theirs', name: 'Theirs', start: 8, end: 10 });
    },
  },
  {
    name: 'both have put one group into the other one, each its own way',
    earlier: group('next', 'title'),
    mine: (project) => void moveGroupMembers(project, ['both'], 'group'),
    theirs: (project) => void moveGroupMembers(project, ['group'], 'both'),
  },
];

function saveScene(project: Project): void {
  importSceneAsset(project, extractScene(project, 'scene'), 'Scene');
}

test.each(contradictions)(
  'a project comes out that opens, with each choice, too: $name',
  ({ earlier, mine, theirs }) => {
    const base = earlier ? edited(film(), earlier) : film();
    const { project, conflicts } = mergeFilms(base, edited(base, mine), edited(base, theirs));
    const choices = conflicts.map(({ path, remote }) => withChoice(project, path, remote));
    for (const document of [project, ...choices])
      expect(savable(document).layers.length).toBeGreaterThanOrEqual(base.layers.length);
  },
);

test('nobody has to choose in which order the files came that the library lists', () => {
  const listing = (...ids: string[]): Project =>
    ({ ...film(), assets: ids.map((id) => ({ id, name: id, src: `${id}.png` })) }) as never;
  const { project, conflicts } = mergeFilms(
    listing('a', 'b', 'c'),
    listing('d', 'b', 'a', 'c'),
    listing('a', 'e', 'c', 'b'),
  );
  expect(conflicts).toEqual([]);
  expect(project.assets!.map(({ id }) => id).sort()).toEqual(['a', 'b', 'c', 'd', 'e']);
});

test('a deleted group that would end before the film can be chosen where that begins, with all in it', () => {
  const project = film();
  holdRanges([project]);
  shiftClip(project, clipOf(project, 'group'), -8);
  const { timing, layers } = keptClip(project, 'group');
  expect([timing, ...layers!.map((clip) => clip.timing)]).toEqual([
    timeRange(0, 4),
    timeRange(0, 4),
    timeRange(1, 3),
  ]);
});

test('a deleted group that would begin before the film can be chosen with its effects cut off there', () => {
  const project = edited(film(), effect('group', 2));
  holdRanges([project]);
  shiftClip(project, clipOf(project, 'group'), -3);
  const { timing, effects } = keptClip(project, 'group');
  expect([timing, ...effects!].map((span) => span!.start)).toEqual([0, 0]);
});

test('a new scene of a single frame doesn’t reach into the next one at a lower frame rate', () => {
  const base = edited(film(), (project) => void Object.assign(project, { fps: 60, durationInFrames: 600 }));
  const scenes =
    (...spans: [id: string, start: number, end: number][]): Edit =>
    (project) =>
      void Object.assign(project, {
        scenes: spans.map(([id, start, end]) => ({ id, name: id, start, end })),
      });
  const before = edited(base, scenes(['next', 4, 6]));
  const mine = edited(before, (project) => void Object.assign(project, { fps: 25, durationInFrames: 250 }));
  const theirs = edited(before, scenes(['next', 4, 6], ['short', 4 - 1 / 60, 4]));
  expect(validateProjectStructure(mergeFilms(before, mine, theirs).project).errors).toEqual([]);
});

test.each<[name: string, mine: Layer[], theirs: Partial<Layer>, chosen: [start: number, end: number]]>([
  ['a take that the person has deleted', [], { blend: 'multiply' }, [6, 10]],
  ['another end of one that they have trimmed', [take('b', 6, 9)], { timing: timeRange(4, 7.5) }, [6, 9.5]],
])(
  '%s lies in its row when it is chosen, behind the intro that the person has put in',
  (_, mine, theirs, chosen) => {
    const row = (...layers: Layer[]) => testProject(layers, { tracks: [{ id: 'row', name: 'row' }] });
    const { project, conflicts } = mergeFilms(
      row(take('a', 0, 4), take('b', 4, 8)),
      row(take('intro', 0, 2), take('a', 2, 6), ...mine),
      row(take('a', 0, 4), { ...take('b', 4, 8), ...theirs }),
    );
    const { path, remote } = conflicts[0]!;
    const [start, end] = chosen;
    expect(clipOf(withChoice(project, path, remote), 'b')).toMatchObject({
      trackId: 'row',
      timing: { start, end },
    });
  },
);

test('what one side puts in the place of a take that both delete lies before the next one, though the other side has closed the gap', () => {
  const base = savable(
    testProject([take('gone', 0, 2), take('next', 2, 4)], { tracks: [{ id: 'row', name: 'row' }] }),
  );
  const [closed, filled] = [clone(base), clone(base)];
  removeClips(closed, ['gone']);
  shiftClip(closed, clipOf(closed, 'next'), -2);
  removeClips(filled, ['gone']);
  filled.layers.push(take('card', 0, 2));
  for (const sides of [[closed, filled] as const, [filled, closed] as const]) {
    const { project } = mergeFilms(base, ...sides);
    const places = project.layers.map((clip) => [clip.id, clipStart(clip), clipTrackId(clip)]);
    expect(places.sort()).toEqual([
      ['card', 0, 'row'],
      ['next', 2, 'row'],
    ]);
  }
});
