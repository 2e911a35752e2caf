/*
 * Merges two edited copies of one film and checks what stays when somebody settles a conflict for
 * the other side. A test typically derives a local and a remote copy from one base with `edited`,
 * merges them, and hands a conflict's `path` and `remote` value to `withChoice`. Until then the
 * merged project holds the local value, so the order of the two copies in the call matters.
 * Results are compared as whole films, where `changedFrame` has to find no difference, or as plain
 * times and ids. Another group of tests expects no conflict, often with the sides swapped as well,
 * because one change merely follows from another.
 */
import { describe, expect, test } from 'vitest';
import { clone } from '../base/clone.ts';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { setCustomName } from '../clips/names.ts';
import { growProject, timeRange } from '../clips/time-span.ts';
import { addMarker } from '../document/markers.ts';
import { validateProjectStructure } from '../document/project-validation.ts';
import { sceneMembers } from '../document/scene-model.ts';
import { savable, testClip, testProject } from '../document/testing.ts';
import { clipEffects } from '../edits/effect-placement.ts';
import { createGroup } from '../edits/groups/group-edit.ts';
import { dissolveGroup, moveGroupMembers } from '../edits/groups/group-levels.ts';
import { setGroupSpeed } from '../edits/groups/group-timing.ts';
import { removeClips } from '../edits/remove-clips.ts';
import { shiftClip } from '../edits/ripple.ts';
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
import {
  add,
  both,
  clipOf,
  cut,
  type Edit,
  edited,
  effect,
  film,
  freeze,
  group,
  groupSpeed,
  growTo,
  move,
  place,
  remove,
  scene,
  shiftEffects,
  show,
  speed,
  take,
  transition,
  trimEnd,
  trimStart,
} from './testing-merges.ts';

/**
 * `by` is handed over as the new start, not as a difference. With 3, a test further down finds the
 * scene at 3 to 12.
 */
const moveScene =
  (by: number): Edit =>
  (project) => {
    // Comes before the move, so that the project already reaches to 20 when the scene is put to
    // where it ends at 12.
    growProject(project, 20);
    editScene(project, 'scene', { start: by }, { move: true });
  };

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
    // The list is emptied rather than one marker taken out of it, so the other side's change
    // concerns a record whose whole list is gone.
    mine: (project) => void Object.assign(project, { markers: [] }),
    theirs: (project) => void Object.assign(project.markers![0]!, { time: 2 }),
  },
  {
    name: 'one has taken out of its group what the other one moves to before the film there',
    mine: (project) => void moveGroupMembers(project, ['one'], null),
    // `one` begins at 2 in the film, so three seconds earlier it would begin at -1, a time that no
    // film has. The merge has to cope with that although the clip has also left its group.
    theirs: (project) => shiftClip(project, clipOf(project, 'one'), -3),
  },
  {
    name: 'one has put a scene right before one that the other one has moved there, and followed by another',
    earlier: (project) => void addScene(project, { id: 'scene', name: 'Scene', start: 4, end: 9 }),
    mine: (project) => void addScene(project, { id: 'mine', name: 'Mine', start: 2, end: 4 }),
    theirs: (project) => {
      // The moved scene reaches from 3 to 8 and so overlaps `mine`, at 2 to 4, by one second. It
      // can't give way to the back either, since `theirs` begins right at 8.
      Object.assign(project.scenes[0]!, { start: 3, end: 8 });
      addScene(project, { id: 'theirs', name: 'Theirs', start: 8, end: 10 });
    },
  },
  {
    name: 'both have put one group into the other one, each its own way',
    earlier: group('next', 'title'),
    // Both moves together would put `both` into `group` and `group` into `both`, a circle in which
    // neither has a place in the film. A merge may therefore keep one of them at most.
    mine: (project) => void moveGroupMembers(project, ['both'], 'group'),
    theirs: (project) => void moveGroupMembers(project, ['group'], 'both'),
  },
];

/**
 * Needs a scene with the id `scene`, which is why the case that uses this adds one beforehand. Run
 * on both sides, it makes two library entries of one name. It is a function declaration because
 * the table above refers to it before the code gets here; a constant would not be set yet at that
 * time.
 */
function saveScene(project: Project): void {
  importSceneAsset(project, extractScene(project, 'scene'), 'Scene');
}

// Two conflicts are about one cut, as picture and sound are trimmed together, and the clips behind
// them must not be pulled along twice.
test('what follows a film and its sound, which both have trimmed, goes along once with each that somebody chooses', () => {
  const base = edited(film(), add('sound', 0, 4), add('later', 4, 7, { trackId: 'sound' }));
  // The new end is a place in the film and the shift a difference. With 1, film and sound end at 3
  // and what follows begins there; with 2, both happen at 2.
  const trimmed = (by: number) => {
    const trims = ['film', 'sound'].map((id) => trimEnd(id, 4 - by));
    return edited(base, ...trims, ...['next', 'later'].map((id) => move(id, -by)));
  };
  const [local, remote] = [trimmed(1), trimmed(2)];
  const { project, conflicts } = mergeDocuments(base, local, remote);
  // Each choice starts from the same merged project and not from the result of the other one, so
  // that the two outcomes can be merged as two sides below.
  const choices = conflicts.map((conflict) => withChoice(project, conflict.path, conflict.remote));
  expect(choices).toHaveLength(2);
  // With the project as the base, both sides have moved the followers from 3 to 2. Adding up the
  // two shifts would put them at 1, and the film would differ from the remote one.
  const chosen = mergeDocuments(project, choices[0]!, choices[1]!).project;
  expect(changedFrame(remote, savable(chosen))).toBeUndefined();
});

test('nobody has to choose for a deleted clip that has only followed another one whose beginning was trimmed', () => {
  const video = { start: 0, end: 4, loop: false } as VideoSettings;
  const base = edited(
    film(),
    add('take', 7, 11, { trackId: 'main', video }),
    add('last', 11, 13, { trackId: 'main' }),
  );
  // `take` loses its first second, becomes 8 to 11 and goes back to 7 to 10, and `last` follows
  // from 11 to 10. That shift is a consequence of the trim and no work on `last` itself, so it
  // doesn't contradict its deletion.
  const trimmed = edited(base, trimStart('take', 8), move('take', -1), move('last', -1));
  const shorter = edited(base, remove('last'));
  expect(mergeDocuments(base, trimmed, shorter).conflicts).toEqual([]);
  expect(mergeDocuments(base, shorter, trimmed).conflicts).toEqual([]);
});

test('nobody has to choose for a deleted clip that has only followed a trimmed one, as the next one has, which was trimmed, too', () => {
  const video = { start: 0, end: 4, loop: false } as VideoSettings;
  const base = edited(film(), add('take', 7, 11, { trackId: 'main', video }));
  // The film now ends at 3, so `next` goes to 3 to 6. `take` loses a second at its beginning and
  // goes from 8 to 6, which makes up for both trims. On the other side it closes the gap of the
  // deleted `next`, from 7 to 4. The shift of `next` by -1 has to be recognised as following the
  // film's end.
  const trims = [trimEnd('film', 3), move('next', -1), trimStart('take', 8), move('take', -2)];
  const shorter = edited(base, remove('next'), move('take', -3));
  expect(mergeDocuments(base, edited(base, ...trims), shorter).conflicts).toEqual([]);
});

describe('what both want otherwise', () => {
  // A row holds a name, what the person does, what the other side does, and the path of the one
  // conflict that may come of it. `$times` in a path stands for the times of a clip as one value,
  // so start and end can't be chosen apart. Rows that also move `next` show that the clip behind
  // needs no choice of its own.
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
    // An empty path in a row means that the place of the conflict isn't checked there, just that
    // there is exactly one.
    if (path.length) expect(conflicts[0]!.path).toEqual(path);
    // Where the sides differ about a group, the films aren't compared, neither here nor after the
    // choice. What is checked then is the path, and that choosing the local value changes nothing.
    if (!path.includes('groupId')) expect(changedFrame(local, savable(project))).toBeUndefined();
    const chosen = savable(withChoice(project, conflicts[0]!.path, conflicts[0]!.remote));
    if (!path.includes('groupId')) expect(changedFrame(remote, chosen)).toBeUndefined();
    // The merged project already holds the local value, so choosing that has to be without any
    // effect. Otherwise somebody who confirms what they see would get another film.
    expect(savable(withChoice(project, conflicts[0]!.path, conflicts[0]!.local))).toEqual(savable(project));
  });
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
    // Both sides grow to the same 20 seconds. So there is room for scenes that end at 13, and the
    // length itself is nothing to choose.
    growProject(project, 20);
    // At 8 to 12 the scene sticks out of the other one: 10 to 13 leaves it 8 to 10, and 6 to 9
    // leaves it 9 to 12. In the third case 9 to 11 lies wholly within 8.5 to 11.5, and no time is
    // left for it.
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
  // Spreading undefined adds no key, so in the third case the scene `mine` has to be gone
  // altogether and not just be empty.
  expect(Object.fromEntries(spans)).toEqual({
    theirs: { start, end: start + 3 },
    ...(left && { mine: left }),
  });
});

test.each<[string, Edit]>([
  ['has moved it, too', moveScene(1)],
  [
    'has another one there',
    (project) => void addScene(project, { id: 'mine', name: 'mine', start: 9, end: 10 }),
  ],
])(
  'a scene lies with all its clips where the other side has moved it once that is chosen: the person %s',
  (_, mine) => {
    // The base reaches to 20 from the start, since the scene `mine` of the second case lies at 9
    // to 10 and the moved one ends at 12. Those two overlap, which is why the second case also
    // needs a choice.
    const base = edited(film(), scene, (project) => growProject(project, 20));
    const [local, remote] = [edited(base, mine), edited(base, moveScene(3))];
    const { project, conflicts } = mergeFilms(base, local, remote);
    expect(conflicts.map(({ path }) => path)).toEqual([['scenes', 'scene']]);
    expect(changedFrame(local, savable(project))).toBeUndefined();
    const chosen = savable(withChoice(project, ['scenes', 'scene'], conflicts[0]!.remote));
    // Comparing the whole films makes sure that the clips of the scene have moved with it. Its own
    // times in the next check would be right even if the clips had stayed behind.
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
  // Keeps the comparison below from succeeding with two empty lists: the remote scene must really
  // have members for it to say anything.
  expect(members(remote).length).toBeGreaterThan(3);
  expect(members(chosen)).toEqual(members(remote));
  // `isChosen` has to recognise the remote scene in the project that came of the choice, and still
  // do so after that has gone through `savable`.
  expect(isChosen(chosen, ['scenes', 'scene'], conflicts[0]!.remote)).toBe(true);
});

test('who chooses the words of a text has chosen its name', () => {
  // Name and words are written together, as the same string, so each side differs from the base in
  // two fields at once.
  const say =
    (content: string): Edit =>
    (project) =>
      void Object.assign(clipOf(project, 'title'), { name: content, autoName: undefined, text: { content } });
  const base = edited(film(), say('Title'));
  const { project, conflicts } = mergeDocuments(base, edited(base, say('Mine')), edited(base, say('Theirs')));
  // Just the words come up for a choice. The name goes with them without a conflict of its own: it
  // is "Mine" before the choice and "Theirs" after it.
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
  // What is wanted is built on the merged project and not on the remote copy, since x = 10 and the
  // effect at 2 were done by the person and have nothing to do with the file.
  const wanted = edited(project, show('film', 'theirs', 4));
  expect(savable(withChoice(project, path, remote))).toEqual(wanted);
});

test('who chooses from which clip another one takes over has them overlap', () => {
  const base = film();
  const [mine, theirs] = ['title', 'film'].map((from) => edited(base, transition(from, 'next')));
  const { project, conflicts } = mergeDocuments(base, mine!, theirs!);
  const [{ path, remote }] = conflicts as [Conflict];
  // The film ends at 4 and `next` lasts three seconds, so an overlap of half a second puts it at
  // 3.5 to 6.5. Taking over the source without the times would leave a transition that doesn't fit
  // where the clips lie.
  const { timing, transitionIn } = clipOf(withChoice(project, path, remote), 'next');
  expect({ timing, transitionIn }).toEqual({
    timing: timeRange(3.5, 6.5),
    transitionIn: { from: 'film', type: 'dissolve' },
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
  // The whole films are compared, so it isn't enough that the group is back: its members have to
  // lie in it again and play at double speed.
  expect(changedFrame(faster, savable(withChoice(project, path, remote)))).toBeUndefined();
});

test('who chooses where the other side has moved a clip in a group has it there at the new speed of that', () => {
  const base = film();
  const remote = edited(base, move('two', 0.4));
  const local = edited(base, move('two', -0.4), groupSpeed('group', 2));
  const { project, conflicts } = mergeDocuments(base, local, remote);
  const [{ path, remote: value }] = conflicts as [Conflict];
  // The order matters: the clip is moved at the old speed, and the group is made faster
  // afterwards. A shift of 0.4 seconds then counts as 0.2 seconds, so the remote time can't be
  // copied as it is.
  const wanted = edited(remote, groupSpeed('group', 2));
  expect(changedFrame(wanted, savable(withChoice(project, path, value)))).toBeUndefined();
});

test('a talk is in step with its sound where somebody chooses that it takes over from a film', () => {
  // Sound and picture belong together by their source, which is the same but for `#audio`, and by
  // their equal times. They lie on different tracks, so being neighbours in a row can't be what
  // moves them together.
  const clip = (id: string, src: string, start: number) => {
    const timing = { start, end: start + 4 };
    return { id, src, trackId: id, timing, video: { start: 0, end: 4, duration: 9 } };
  };
  const layers = [clip('film', 'a.mp4', 0), clip('talk', 'b.mp4', 4), clip('sound', 'b.mp4#audio', 4)];
  // There is no merge before this: a choice also works on a bare document with nothing but layers.
  // The transition names no length, and half a second is taken, so the talk goes from 4 to 3.5 and
  // its sound has to follow.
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
  // The other side has closed the gap and put `next` at 0. As the film stays because of the
  // person's work on it, `next` has to remain at 4, or the two would lie over each other.
  const remote = edited(base, remove('film'), move('next', -4));
  const { project, conflicts } = mergeDocuments(base, local, remote);
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'film']]);
  expect(changedFrame(local, savable(project))).toBeUndefined();
});

test('a trimmed group can come back onto a smaller canvas', () => {
  const frame = { x: 900, y: 100, width: 300, height: 200 };
  const box = testClip('box', { group: true, timing: { start: 0, end: 4 }, frame });
  const smaller = testProject([], { width: 320, height: 180 });
  const chosen = withChoice(smaller, ['layers', 'box'], keptClip(testProject([box]), 'box'));
  // The height of 200 is more than the canvas has and becomes 180, while the width of 300 fits
  // into 320 and stays. The place of the frame, which at x = 900 lay outside of this canvas, isn't
  // checked.
  expect(savable(chosen).layers).toMatchObject([{ id: 'box', frame: { width: 300, height: 180 } }]);
});

test('a clip that comes back after its group was dissolved lies outside of it', () => {
  const base = film();
  const dissolved: Edit = (project) => {
    // Takes the clip out while it is still in the group, so the copy that can be chosen later
    // comes from a side on which the group exists and goes into a project without it.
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
  // A `groupId` that came back with the clip would name a group that the project no longer has.
  expect(clipOf(chosen, 'one').groupId).toBeUndefined();
});

test('what an agent has put behind all else in a group lies there when that comes back', () => {
  const base = film();
  const theirs = edited(base, add('new', 3, 5, { groupId: 'group' }));
  // Agents leave the clips in their order.
  const tracks = theirs.tracks!.filter(({ id }) => id !== 'new');
  // The place is looked up in the list that already lacks `new`, so that it is right for putting
  // the track in directly before that of `one`.
  const place = tracks.findIndex(({ id }) => id === 'one');
  theirs.tracks = tracks.toSpliced(place, 0, theirs.tracks!.find(({ id }) => id === 'new')!);
  const { project, conflicts } = mergeDocuments(base, edited(base, remove('group')), theirs);
  const [{ path, remote }] = conflicts as [Conflict];
  const { layers } = savable(withChoice(project, path, remote));
  // `new` was added last but has to come first here. So the order has to be taken from the tracks,
  // as `layers` was left unsorted on that side.
  expect(layers.flatMap(({ id, groupId }) => (groupId ? id : []))).toEqual(['new', 'one', 'two']);
});

test('a clip that comes back after its track was deleted lies behind what it lay behind', () => {
  const base = film();
  // Both clips go before their track does, so that no clip is left with a `trackId` that leads
  // nowhere.
  const withoutTrack = both(remove('film'), remove('next'), (project) => {
    project.tracks = project.tracks!.filter(({ id }) => id !== 'main');
  });
  const theirs = edited(base, place('film', 10));
  const { project, conflicts } = mergeDocuments(base, edited(base, withoutTrack), theirs);
  const [{ path, remote }] = conflicts as [Conflict];
  const chosen = savable(withChoice(project, path, remote));
  // Choosing the film brings back its track but not `next`, which stays deleted. The comparison
  // would also show if the track came back at another height among the others.
  expect(changedFrame(edited(theirs, remove('next')), chosen)).toBeUndefined();
});

test('a film that is kept from being deleted is kept with its sound, and either can go', () => {
  const video = { duration: 9, start: 0, end: 4 };
  const film = (x: number) => [
    { id: 'film', src: 'talk.mp4', timing: { start: 0, end: 4 }, video, placement: { x, y: 0, scale: 1 } },
    { id: 'sound', src: 'talk.mp4#audio', timing: { start: 0, end: 4 }, video },
  ];
  const title = { id: 'title', src: 'a.png', timing: { start: 0, end: 4 } };
  // The person has moved the picture from x = 0 to 60 and left the sound alone, and the other side
  // has deleted both. Taken by itself, the sound would simply go, as nobody contradicts that; it
  // is kept, with a conflict of its own, because its picture is.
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
    // With a gap of 2, `next` lies at 6 and comes to 2 when the film goes. Choosing the film has
    // to push it back to 6: not merely behind the film's end at 4, but with the two seconds
    // between them.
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
  // The counterpart of the test above: `next` goes from 4 + gap back to the gap itself, so with 2
  // it begins at 2 and not at 0.
  expect(changedFrame(theirs, savable(withChoice(project, path, remote)))).toBeUndefined();
  const moved = edited(project, move('next', 1));
  // Somebody has moved `next` after the merge, from 4 + gap to 5 + gap. The choice then leaves it
  // there and doesn't pull it along to close the film's gap.
  expect(clipStart(clipOf(withChoice(moved, path, remote), 'next'))).toBe(5 + gap);
});

test('what the person has put into a group stays where it is seen when the deletion of that is chosen', () => {
  // The group stands off its usual place, so that a title which kept values counted from the group
  // would show up elsewhere once the group is gone.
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
  // The group ends at 6 and `next` at 7. Choosing the membership alone would leave the clip
  // sticking out of its group by a second.
  expect(clipEnd(clipOf(withChoice(project, path, remote), 'group'))).toBe(7);
});

// In the first case there are two groups that both exist and want the clip, which is a real
// choice. In the second one the group has gone, so the wish to put something into it needs no
// question.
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
  // `next` comes back at 3 and not at 4: the transition of one second needs it to overlap the
  // film, which is still there and ends at 4.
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
  // Stands in for the imported `film` within this test. The two clips lie on tracks of their own,
  // and the sides differ in nothing but what is given for `next`.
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
  // The effect begins three seconds after its clip does. The clip now begins at 3, so it lies at 6
  // to 7. Taken over with the time it had on the other side, 7 to 8, it would lie behind the
  // clip's end at 7.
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
  // Exactly one effect may be left. With the clip's own values chosen but its effects untouched,
  // `shake` would still be there, alone or beside `rotate`.
  expect(clipEffects(chosen, 'new').map(({ segment }) => segment.effect.preset)).toEqual(['rotate']);
});

test('a title that both sides have added under one id can be chosen with its own times', () => {
  // The base has no span and therefore no title, so neither side has changed an existing one: two
  // different clips happen to have the same id.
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
  // The local copy lacks the field `effects`, where the base has an empty list. That must not
  // count as having deleted the list, or the effect that the other side adds would contradict it.
  const [base, local, remote] = [
    { ...clip, effects: [] },
    { ...clip, placement: { x: 1 } },
    { ...clip, effects: [{ id: 'new', at: 0, duration: 1, effect: { preset: 'shake' } }] },
  ].map((layer) => ({ layers: [layer] }));
  const { project, conflicts } = mergeDocuments<object>(base!, local!, remote!);
  expect(conflicts).toEqual([]);
  expect(project).toMatchObject({ layers: [{ placement: { x: 1 }, effects: [{ id: 'new' }] }] });
});

test('somebody has to choose where both have moved an effect, also when one of them has made its film faster', () => {
  const base = film();
  const local = edited(base, shiftEffects('film', -0.4));
  // The speed changes the effect's times as well, which alone would be no reason to ask. What
  // remains is a shift by 0.4 in opposite directions, and this has to be found in either order of
  // the sides.
  const remote = edited(base, shiftEffects('film', 0.4), speed('film', 2));
  for (const sides of [[local, remote] as const, [remote, local] as const]) {
    const { conflicts } = mergeDocuments(base, ...sides);
    expect(conflicts.map(({ path }) => path.at(-1))).toEqual(['effect-1']);
  }
});

test('nobody has to choose for an effect that both let go on to the end of its clip, one by leaving its end open', () => {
  const ending =
    (end: number | null): Edit =>
    (project) =>
      void Object.assign(clipEffects(project, 'title')[0]!.segment, { start: 3, end });
  const base = film();
  // The title ends at 5, so an end of null and one of 5 mean the same moment, while 4 is earlier.
  // This gives no conflict for the first two pairs and one for the last.
  const [open, timed, shorter] = [null, 5, 4].map((end) => edited(base, ending(end)));
  const told = (local: Project, remote: Project) => mergeDocuments(base, local, remote).conflicts.length;
  expect([told(open!, timed!), told(timed!, open!), told(open!, shorter!)]).toEqual([0, 0, 1]);
});

test('a film plays to its end at the person’s speed where an agent writes another one alone, which can be chosen', () => {
  const base = film();
  const faster = edited(base, speed('film', 2));
  const slower = edited(base, (project) => {
    // Writes the speed and nothing else, so the clip still claims 0 to 4. An edit through `speed`
    // also changes the times, as the other side shows, where the film ends at 2.
    clipOf(project, 'film').video!.speed = 0.5;
  });
  const { project, conflicts } = mergeDocuments(base, faster, slower);
  const timesIn = (document: Project) =>
    ['film', 'next'].map((id) => [clipStart(clipOf(document, id)), clipOf(document, id).timing!.end]);
  const [conflict] = conflicts;
  const chosen = withChoice(project, conflict!.path, conflict!.remote);
  // At double speed the film takes 0 to 2 and `next` follows at 2. With 0.5 chosen, the film gets
  // the four seconds it had on the agent's side, and `next` has to make room and go back to 4.
  expect([conflicts.length, timesIn(project), timesIn(chosen), clipOf(chosen, 'film').video!.speed]).toEqual([
    1,
    [
      [0, 2],
      [2, 5],
    ],
    [
      [0, 4],
      [4, 7],
    ],
    0.5,
  ]);
});

test('an effect ends with its clip also once the other speed is chosen', () => {
  const base = film();
  const local = edited(base, speed('film', 4));
  const remote = edited(base, speed('film', 0.5), trimEnd('film', 2.5 + 1 / 30));
  const { project, conflicts } = mergeDocuments(base, local, remote);
  const { path, remote: other } = conflicts.find((conflict) => conflict.path[1] === 'film')!;
  const chosen = withChoice(project, path, other);
  const ends = clipEffects(chosen, 'film').map(({ segment }) => segment.end!);
  // The two speeds are eight times apart, so an effect left with times from the wrong one would
  // reach far beyond the clip. The thousandth of a second merely allows for rounding.
  expect(Math.max(...ends)).toBeLessThan(clipEnd(clipOf(chosen, 'film')) + 1e-3);
});

test('nobody has to choose for a pause that one takes out of half a group where the other has made all of that faster', () => {
  const base = film();
  // Cut before the copies are made, so that both sides know the halves: `group` up to 3 and
  // `pause` from there on.
  cut('group', 3, 'pause')(base);
  const [shorter, faster] = [clone(base), clone(base)];
  // `pause` is cut again at 4 and its first part removed, which leaves a piece named `rest` that
  // the other side has never seen.
  cut('pause', 4, 'rest')(shorter);
  removeClips(shorter, ['pause']);
  for (const half of ['group', 'pause']) setGroupSpeed(faster, half, 2);
  for (const sides of [
    [shorter, faster],
    [faster, shorter],
  ] as const) {
    const { project, conflicts } = mergeFilms(base, ...sides);
    expect(conflicts).toEqual([]);
    // `rest` must have the speed that the other side gave to `pause`, from which it was cut.
    // Otherwise the second half of the group would play on at the old speed without anybody being
    // asked.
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
  // Put straight into the list under an id of its own, so nothing in the id tells that the clip
  // continues the film; what it shares with that is the source.
  theirs.layers.push(testClip('rest', rest));
  const { project, conflicts } = mergeFilms(base, mine, theirs);
  expect(conflicts).toEqual([]);
  // The person's cut also makes a new piece of the same film. Neither that nor the merge may give
  // the agent's clip another name.
  expect(clipOf(project, 'rest').name).toBe(clipOf(theirs, 'rest').name);
});

test('what one has made of a film that the other one has deleted can be chosen with all its parts', () => {
  const base = film();
  const [without, shorter] = [clone(base), clone(base)];
  removeClips(without, ['film']);
  cut('film', 3, 'rest')(shorter);
  trimEnd('film', 2)(shorter);
  const { project, conflicts } = mergeFilms(base, without, shorter);
  // The choices are applied one after the other, each to the result of the one before, since the
  // film and the part cut from it are separate clips. Afterwards the film lies at 0 to 2 and the
  // part at 3 to 4, with the gap between them that the trim has left.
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
  // Grouping gives `one` and `two` a `groupId` and leaves `three` as it was, so its deletion on
  // the other side contradicts nothing.
  const { project, conflicts } = mergeFilms(...documents);
  expect(conflicts).toEqual([]);
  expect(project.layers.map(({ id }) => id).sort()).toEqual(['group', 'one', 'two']);
});

test('a group that can be chosen reaches over all in it, though the person has made another one of that', () => {
  const base = film();
  const mine = edited(base, group('one', 'two'), (project) => void dissolveGroup(project, 'group'));
  // `one` goes from 2 to 10 and ends at 14, so the group has to reach as far. The effect at 12
  // lies in the part that the group has gained.
  const theirs = edited(base, both(move('one', 8), growTo('group', 14), effect('group', 12)));
  const { conflicts } = mergeDocuments(base, mine, theirs);
  // In the merged project `one` belongs to the person's group. If the end of the offered group
  // were counted from what still lies in it there, it would come out too short.
  expect(conflicts.map(({ remote }) => clipEnd(remote as Layer))).toEqual([14]);
});

test('a half of a group that one deletes can be chosen as long as it has got with a clip that the other one has moved', () => {
  const base = edited(film(), cut('group', 4, 'half'));
  // The cut half begins at 2, and `one` is moved to 1. The group's start is drawn there by hand,
  // so the offered copy has to read 1 to 4 and not the 2 to 4 of the base.
  const drawn: Edit = (project) => void Object.assign(clipOf(project, 'group').timing!, { start: 1 });
  const theirs = edited(base, both(move('one', -1), drawn, effect('group', 1)));
  const { conflicts } = mergeFilms(base, edited(base, remove('group')), theirs);
  expect(conflicts.map(({ remote }) => (remote as Layer).timing)).toEqual([timeRange(1, 4)]);
});

test('who has frozen a film, and deleted what follows, has that and can choose the rest where the other one has left nothing else', () => {
  const base = film();
  const mine = edited(base, both(freeze('film', 2), remove('hold-rest')));
  // The other side shows the film from 3 on, and the person has frozen it at 2 and deleted what
  // comes after. So everything the other side has left lies in the part that the person threw
  // away, and merging both cuts would leave none of the film.
  const { project, conflicts } = mergeFilms(base, mine, edited(base, trimStart('film', 3)));
  const films = ({ layers }: Project) => layers.filter(({ video }) => video).map(({ id }) => id);
  expect(films(project)).toEqual(['film', 'hold']);
  const [{ path, remote }] = conflicts as [Conflict];
  expect(films(withChoice(project, path, remote))).toHaveLength(3);
});

test('nobody has to choose for an effect that one moves while the other one changes the frame rate, and opens the project again', () => {
  // A thirtieth of a second is 0.8 of a step at 24 frames per second. An effect that began this
  // much after a whole second is therefore rounded to a full step and moves by 1/120 of a second,
  // which must not pass for an edit.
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

test.each(contradictions)(
  'a project comes out that opens, with each choice, too: $name',
  ({ earlier, mine, theirs }) => {
    const base = earlier ? edited(film(), earlier) : film();
    const { project, conflicts } = mergeFilms(base, edited(base, mine), edited(base, theirs));
    // Each choice is applied alone to the merged project, since somebody may settle one conflict
    // and leave the others open. Every project that comes of it has to pass through `savable` as
    // well.
    const choices = conflicts.map(({ path, remote }) => withChoice(project, path, remote));
    for (const document of [project, ...choices])
      expect(savable(document).layers.length).toBeGreaterThanOrEqual(base.layers.length);
  },
);

test('nobody has to choose in which order the files came that the library lists', () => {
  const listing = (...ids: string[]): Project =>
    ({ ...film(), assets: ids.map((id) => ({ id, name: id, src: `${id}.png` })) }) as never;
  // The two lists contradict each other in the order of `a`, `b` and `c`, and each has one file
  // more. All five have to be there; their order is left open, hence the sorting below.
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
  // The group lies at 2 to 6 and comes to -6 to -2, wholly before the film. Cutting it off at 0
  // would leave nothing, so it is moved to 0 instead, and its members keep their distance: the
  // second one still begins a second after the group.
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
  // Here the group comes to -1 and still reaches into the film, and its effect, which began with
  // it at 2, comes to -1 as well. Both have to begin at 0.
  shiftClip(project, clipOf(project, 'group'), -3);
  const { timing, effects } = keptClip(project, 'group');
  expect([timing, ...effects!].map((span) => span!.start)).toEqual([0, 0]);
});

test.each<[name: string, mine: Layer[], theirs: Partial<Layer>, chosen: [start: number, end: number]]>([
  ['a take that the person has deleted', [], { blend: 'multiply' }, [6, 10]],
  ['another end of one that they have trimmed', [take('b', 6, 9)], { timing: timeRange(4, 7.5) }, [6, 9.5]],
])(
  '%s lies in its row when it is chosen, behind the intro that the person has put in',
  (_, mine, theirs, chosen) => {
    const row = (...layers: Layer[]) => testProject(layers, { tracks: [{ id: 'row', name: 'row' }] });
    // The intro has pushed the row back by two seconds, while the other side still counts without
    // it. Its 4 to 8 therefore has to become 6 to 10, and its trimmed end of 7.5 has to become
    // 9.5; taken as they are, these times would lie over `a`, which now ends at 6.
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
