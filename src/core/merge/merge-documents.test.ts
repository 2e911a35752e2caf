/*
 * Checks how two changed copies of one film document are brought together. The tests take a base,
 * turn it into a local and a remote copy by small edits, and look at the merged project and at the
 * conflicts, whose paths name what somebody has to choose. Many results are judged by whether a
 * frame looks different and not by fields, so a cut that nobody can see counts as no change. Many
 * tests also swap the two sides, since either may be the local one. Some go on to make a choice
 * and look at the film after it.
 */
import { describe, expect, test } from 'vitest';
import { clone } from '../base/clone.ts';
import { clipStart, clipTrackId } from '../clips/clips.ts';
import { shiftSpan, timeRange } from '../clips/time-span.ts';
import { addMarker } from '../document/markers.ts';
import { validateProjectStructure } from '../document/project-validation.ts';
import { savable, testProject } from '../document/testing.ts';
import { changeVideo } from '../edits/change-video.ts';
import { clipEffects, placeEffect } from '../edits/effect-placement.ts';
import { createGroup } from '../edits/groups/group-edit.ts';
import { dissolveGroup } from '../edits/groups/group-levels.ts';
import { removeClips } from '../edits/remove-clips.ts';
import { insertHold, shiftClip } from '../edits/ripple.ts';
import { changedFrame } from '../frame/testing-film.ts';
import type { Conflict, Project } from '../records/project.ts';
import { withChoice } from './choices.ts';
import { mergeDocuments, mergeFilms } from './merge-documents.ts';
import {
  add,
  before,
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
  intro,
  move,
  place,
  remove,
  scene,
  speed,
  take,
  transition,
  trimEnd,
  trimStart,
} from './testing-merges.ts';

// A row belongs here if its two edits can be done one after the other on the same film and leave
// nothing to choose. Which edit stands first makes no difference, since the test merges both ways
// round and compares with both sequences.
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
    'a slower film and a zoom with keys at plain seconds',
    speed('film', 0.5),
    (project) => {
      // Gives the keys { time: 0, value: 1 } and { time: 1, value: 2 }. The effect is placed at
      // second 2 of a film that the other side slows to half its speed, so both the place of the
      // effect and its keys are at stake.
      const zoom = [0, 1].map((time) => ({ time, value: 1 + time }));
      placeEffect(project, clipOf(project, 'film'), { preset: 'zoom', animation: { zoom } } as never, {
        at: 2,
      });
    },
  ],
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
      // The group goes first, so that the trim works on a clip that stands by itself and no longer
      // on a member. The trim helper returns an edit, which is why it is called with the project
      // here.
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
      // The group has to be there before the intro. So the intro pushes one group along, and the
      // other side's move of a clip inside has to be joined with the move of the whole.
      createGroup(project, ['film', 'next'], { id: 'both' });
      intro(project);
    },
    move('next', 1),
  ],
  [
    'a group in a new group and another track',
    both(group('film', 'title'), (project) => void createGroup(project, ['film', 'title'], { id: 'inner' })),
    (project) => {
      // The new track is known to this side alone, while the other side puts the same clip into
      // two groups, one within the other. The merge has to bring over the track, the clip's place
      // on it and both groups.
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
  // The two sides and both sequences start from this one base, so ids and times are comparable.
  // That needs `edited` to leave its first argument as it is.
  const base = film();
  const [a, b] = [edited(base, one), edited(base, other)];
  // What the merged film may look like: the first edit and then the second, or the other way
  // round. The two can differ, for example when a clip is trimmed before or after it gets an
  // effect, so either result will do.
  const orders = [
    [one, other],
    [other, one],
  ].flatMap((edits) => {
    try {
      return [edited(base, ...edits)];
    } catch {
      // An edit may not be possible once the other one has been done. Such an order sets no
      // standard for the merge, and the empty list makes `flatMap` drop it.
      return [];
    }
  });
  // The local side wins where values clash and is treated differently in several steps, so a pair
  // that merges one way round could still fail the other way.
  for (const [local, remote] of [
    [a, b],
    [b, a],
  ] as const) {
    const { project, conflicts } = mergeDocuments(base, local, remote);
    expect(conflicts).toEqual([]);
    const saved = savable(project);
    // Holds one entry for each order that could be carried out. An entry is undefined where no
    // frame of the merged film differs from that order.
    const changes = orders.map((wanted) => changedFrame(wanted, saved)) as unknown[];
    // One matching order is enough. If none matches, the comparison with an empty list fails on
    // purpose, and its message shows the differences that were found for each order.
    if (!changes.includes(undefined)) expect(changes).toEqual([]);
    // A save comes again when its answer was lost.
    expect(mergeDocuments(base, local, saved)).toEqual({ project: saved, conflicts: [] });
  }
});

// The number is where the new clip has to begin. It was put at 7, right behind `next`. A still
// adds one second, which makes 8; half speed turns 4 seconds of film into 8, which makes 11, and
// an intro of 2 seconds before that 13. A mere trim leaves a gap and moves nothing, so 7 stays,
// while a gap closed by 4 seconds gives 3.
test.each<[string, Edit, number]>([
  ['a still', freeze('film', 2), 8],
  ['another speed', speed('film', 0.5), 11],
  ['an intro and another speed', both(intro, speed('film', 0.5)), 13],
  ['a trim', trimEnd('film', 3), 7],
  ['a closed gap', both(remove('film'), move('next', -4)), 3],
])('a new clip follows what comes before it on its track: %s', (_, edit, start) => {
  const base = film();
  // The side with the new clip knows nothing of the other edit, so it has written 7 as a plain
  // time. The merge has to find out from the clips before it on the track that it should follow
  // them.
  const [added, changed] = [edited(base, add('new', 7, 9, { trackId: 'main' })), edited(base, edit)];
  for (const [local, remote] of [
    [added, changed],
    [changed, added],
  ] as const) {
    const { project, conflicts } = mergeDocuments(base, local, remote);
    expect(conflicts).toEqual([]);
    // Compared with a tolerance, since the start comes from sums and quotients of seconds.
    expect(clipStart(clipOf(project, 'new'))).toBeCloseTo(start);
  }
});

// The clip is on the track of the title, which has ended by then, so nothing on its own track
// tells where it belongs. It begins at 6, while `next` plays below it from 4 to 7. The other side
// puts 2 seconds in at 4, and so it has to go to 8 together with what is below.
test('a new clip moves on with the film below it where the other side puts something in before that', () => {
  const base = film();
  const [added, moved] = [
    edited(base, add('new', 6, 7, { trackId: 'title' })),
    edited(base, before('ad', 4)),
  ];
  for (const sides of [
    [added, moved],
    [moved, added],
  ] as const)
    expect(clipStart(clipOf(mergeDocuments(base, ...sides).project, 'new'))).toBeCloseTo(8);
});

test('an agent’s short document in which a clip has taken the place of another one is merged with an intro', () => {
  const clip = (id: string, start: number, end: number) => ({ id, src: 'a.png', timing: { start, end } });
  // The base has one title from 1 to 5. Locally it begins 2 seconds later, behind an intro of 2
  // seconds. The remote document no longer has it, and has a new clip from 1 to 3 instead. None of
  // the three lists tracks, a frame rate or a duration, so the merge has to do without them.
  const [base, local, remote] = [
    [clip('title', 1, 5)],
    [clip('title', 3, 7), clip('intro', 0, 2)],
    [clip('new', 1, 3)],
  ].map((layers) => ({ layers }));
  const { project, conflicts } = mergeFilms(base, local, remote);
  expect(conflicts).toEqual([]);
  // The title was merely pushed along by the intro, which is no work on it that could be lost. So
  // its deletion counts without a conflict, and both new clips stay. Sorted, because the order of
  // the layers is not what is tested.
  expect(project!.layers.map(({ id }) => id).sort()).toEqual(['intro', 'new']);
});

// The number is where `next` begins after the merge: the intro pushes it from 4 to 6, and a move
// on another track leaves it at 4.
test.each<[string, Edit, number]>([
  ['puts an intro', intro, 6],
  ['moves a clip of another track', move('title', 1), 4],
])(
  'an effect stays as an agent has written it, by the seconds of its clip, where the other side %s',
  (_, edit, start) => {
    const base = edited(film());
    // Written by `at` and `duration`, counted from the beginning of the clip, and not by a start
    // and an end on the timeline. One second into `next` stays one second into it wherever the
    // clip goes.
    const written = { id: 'turn', at: 1, duration: 2, effect: { preset: 'rotate' } };
    const remote = clone(base);
    Object.assign(clipOf(remote, 'next'), { effects: [written] });
    const { project, conflicts } = mergeFilms(base, edited(base, edit), remote);
    expect(conflicts).toEqual([]);
    // The effect has to come back in the very form in which it was written. If it were turned into
    // times of the film, or shifted by the 2 seconds of the intro as well, `at` would no longer be
    // 1.
    expect(clipOf(project, 'next')).toMatchObject({ timing: { start }, effects: [written] });
  },
);

test('what follows two deleted clips of one time stays where it is while the person keeps those', () => {
  // Both `film` and `twin` last from 0 to 4, `next` follows at 4, and `late` begins at 8. One side
  // trims both by a second and draws `next` to 3, but leaves `late`. The other deletes both and
  // draws `next` and `late` forward by 4.
  const base = edited(film(), add('twin', 0, 4), add('late', 8, 10));
  const trimmed = edited(base, trimEnd('film', 3), trimEnd('twin', 3), move('next', -1));
  const deleted = edited(base, remove('film'), remove('twin'), move('next', -4), move('late', -4));
  const { project, conflicts } = mergeDocuments(base, trimmed, deleted);
  // As long as nobody has chosen, the film plays as the person has it, with no part of the closed
  // gap in it.
  expect(changedFrame(trimmed, savable(project))).toBeUndefined();
  // Each choice is made in the film that the choice before it has left, so a gap that is closed
  // once must not be closed again for the second clip.
  const chosen = conflicts.reduce((film, { path, remote }) => withChoice(film, path, remote), project);
  // The kept clips now last 3 seconds, so that is what goes, and not the 4 of the base: `next`
  // goes from 3 to 0 and `late` from 8 to 5. Closing it twice would take `late` to 2.
  expect(['next', 'late'].map((id) => clipStart(clipOf(chosen, id)))).toEqual([0, 5]);
});

test('a clip that was moved onto another one stays there when that is deleted with its gap', () => {
  const base = film();
  const closed = edited(base, remove('film'), move('next', -4));
  const { project, conflicts } = mergeDocuments(base, closed, edited(base, move('next', -1)));
  expect(conflicts).toEqual([]);
  // One side has moved `next` by -4 to close a gap, the other one by -1 on purpose. The purpose
  // counts: 4 - 1 = 3. Adding both would give -1, before the beginning of the film.
  expect(clipOf(project, 'next').timing).toEqual({ start: 3, end: 6 });
});

test.each<[string, Edit]>([
  ['deletes the rest', remove('rest')],
  ['deletes the beginning', remove('film')],
  ['moves the rest', move('rest', 6)],
  ['trims the beginning', trimEnd('film', 1)],
  ['turns the beginning', (project) => changeVideo(project, 'film', { reverse: true })],
])('a cut that one undoes is there again where the other one %s', (_, edit) => {
  const whole = film();
  // The base is the film with the cut, and the local side is the film without it. So the missing
  // `rest` looks like a deletion and the longer `film` like a trim, though together they undo the
  // cut.
  const base = edited(whole, cut('film', 2, 'rest'));
  const remote = edited(base, edit);
  const { project, conflicts } = mergeDocuments(base, whole, remote);
  expect(conflicts).toEqual([]);
  // The other side has treated the two halves differently, which needs them to be two. The result
  // has to play as on that side, without a choice.
  expect(changedFrame(remote, savable(project))).toBeUndefined();
});

test('a cut that one undoes is gone where the other one has only moved the clip', () => {
  const whole = film();
  const base = edited(whole, cut('film', 2, 'rest'));
  const { project } = mergeDocuments(base, whole, edited(base, intro));
  // The intro moves both halves by the same 2 seconds, so they still fit together and can be one
  // clip again: 0 to 4 becomes 2 to 6.
  expect(clipOf(project, 'film').timing).toEqual({ start: 2, end: 6 });
  expect(clipOf(project, 'rest')).toBeUndefined();
});

test('who moves a clip moves all of its parts', () => {
  const base = film();
  const [local, remote] = [edited(base, cut('film', 2, 'rest')), edited(base, move('film', 9))];
  const { project } = mergeDocuments(base, local, remote);
  expect(changedFrame(remote, savable(project))).toBeUndefined();
  // The cut was at 2 and the clip has moved by 9, so the second half, which the moving side has
  // never seen, begins at 11.
  expect(clipStart(clipOf(project, 'rest'))).toBe(11);
});

test('who deletes a clip deletes all of its parts', () => {
  const base = film();
  // Leaves three parts, from 0 to 1, 1 to 3 and 3 to 4. The last one comes from `rest` and not
  // from `film`, so the deletion has to be followed through both cuts.
  const twice = both(cut('film', 1, 'rest'), cut('rest', 3, 'end'));
  const [local, remote] = [edited(base, twice), edited(base, remove('film'))];
  const { project, conflicts } = mergeDocuments(base, local, remote);
  expect(conflicts).toEqual([]);
  expect(changedFrame(remote, savable(project))).toBeUndefined();
});

test('who cut a clip at the same place has the same parts', () => {
  const base = film();
  for (const [id, time] of [
    ['film', 1.5],
    ['group', 4],
  ] as const) {
    const [mine, theirs] = [edited(base, cut(id, time, 'mine')), edited(base, cut(id, time, 'theirs'))];
    // The second halves have different ids but show the same. Keeping both would lay one over the
    // other, so the person's half stands for both and the result is exactly the local document.
    expect(mergeDocuments(base, mine, theirs)).toEqual({ project: mine, conflicts: [] });
  }
});

test('a clip that one has moved and cut doesn’t go without a word when the other one deletes it', () => {
  const base = film();
  const cutAndMoved = edited(base, both(move('film', 9), cut('film', 11, 'rest')));
  const { conflicts } = mergeDocuments(base, cutAndMoved, edited(base, remove('film')));
  // A cut alone is no reason to ask, as the test of a deletion after two cuts shows. Here the clip
  // was moved as well, which would be lost. Each half gets a conflict of its own, so each can be
  // kept by itself.
  expect(conflicts.map(({ path }) => path)).toEqual([
    ['layers', 'film'],
    ['layers', 'rest'],
  ]);
});

// In each row one side deletes a clip and adds another with something in common with it: another
// stretch of the same file, or the same picture. The merge could take that for what is left of the
// old clip and hand it the other side's work.
test.each<[string, string, Edit]>([
  [
    'a later part of its file',
    'film',
    add('again', 9, 13, { video: { duration: 60, start: 2, end: 6 } } as never),
  ],
  [
    'another part in its place',
    'film',
    add('again', 0, 3, { trackId: 'main', video: { duration: 60, start: 9, end: 12 } } as never),
  ],
  ['the same picture elsewhere', 'next', add('again', 9, 12)],
])('work on a deleted clip is named, and not done to %s', (_, id, again) => {
  const base = film();
  const replaced = edited(base, remove(id), again);
  const { project, conflicts } = mergeDocuments(base, replaced, edited(base, place(id, 50)));
  // The new place was meant for the clip that is gone, so it is offered as a choice there, and the
  // clip that was added stays just as its side has made it.
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', id]]);
  expect(clipOf(project, 'again')).toEqual(clipOf(replaced, 'again'));
});

test.each<[string, Edit, string[][]]>([
  ['moved with all others but the music needs no choice', place('film', 10), []],
  ['moved with those and taken into a scene needs no choice', scene, []],
  ['moved with those and changed has to be chosen', place('line-1', 10), [['layers', 'line-1']]],
])('a deleted clip that the other side has %s', (_, also, disputed) => {
  // So many clips that nearly the whole film moves by the same 2 seconds. That makes the move one
  // of the film and not work on `line-1`, whose deletion can then stand without a choice.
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
    // Without a dispute, the film has to be the later one without that clip. Where it is disputed,
    // the result depends on whose side is local, so only the path is checked.
    if (!disputed.length)
      expect(changedFrame(edited(later, remove('line-1')), savable(project))).toBeUndefined();
  }
});

test('a clip that one moves to the beginning, and the other one elsewhere, has to be chosen though that has added something behind it', () => {
  const base = film();
  const later = edited(base, move('title', 6), add('new', 14, 15));
  const { conflicts } = mergeDocuments(base, edited(base, move('title', -1)), later);
  // The title began at 1 and is now at 0 on one side and at 7 on the other. The clip added at 14
  // must not make the move by 6 look like something put in before the title, since then nobody
  // would be asked. The path ends in `$times` because the times of a clip are chosen together.
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'title', '$times']]);
});

test('what the other side draws to a clip that it has trimmed is drawn no further where the person has deleted that', () => {
  const base = film();
  const remote = edited(base, trimEnd('film', 3), move('next', -1));
  const { project, conflicts } = mergeDocuments(base, edited(base, remove('film')), remote);
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'film']]);
  // The remote side has trimmed one second and drawn `next` along, from 4 to 3. The person has
  // deleted the film and left the gap open, so that one second is all that `next` moves.
  expect(clipStart(clipOf(project, 'next'))).toBe(3);
});

describe('documents that leave out what is usual', () => {
  const clip = { id: 'film', src: 'a.mp4', video: { start: 5, end: 9 } };
  const other = { id: 'other', src: 'a.png', timing: { start: 0, end: 2 } };
  // The box says nothing of a `groupOrigin`. Where its start changes but what it holds does not
  // move with it, as from 1 to 2 or from 1 to 0.5, the wanted document has a `groupOrigin` of 1,
  // the start it had before. Otherwise its content would seem to have moved along.
  const box = { id: 'box', group: true, timing: { start: 1, end: 6 } };
  const inner = { id: 'inner', groupId: 'box', src: 'a.png', timing: { start: 1, end: 5 } };
  const short = { ...inner, timing: { start: 2, end: 5 } };
  const added = { ...inner, id: 'added', timing: { start: 2, end: 4 } };
  const later = { timing: { start: 2 } };
  // The four objects are the base, the two sides and the wanted result. In the first row one side
  // moves the clip by 2, and the other cuts one second off its beginning, so its start becomes 0 +
  // 1 + 2 = 3 and its video begins at 6 instead of 5. No end is written, as none was there before.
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
    // Compares the documents themselves and not the frames, so that usual values which the merge
    // works out on its way do not end up in a document that had left them out.
    expect(mergeDocuments(base, one, two)).toEqual({ project: wanted, conflicts: [] });
    expect(mergeDocuments(base, two, one)).toEqual({ project: wanted, conflicts: [] });
  });
});

test('a clip on a track that the other side deletes stays behind what it is behind', () => {
  const base = film();
  // Tracks that come first in the list lie behind the others, so this one is behind everything. It
  // has to be in the base before the sides are made, or neither would have changed it.
  base.tracks!.unshift({ id: 'back', name: 'back', effectTracks: [] });
  const moved: Edit = (project) => void Object.assign(clipOf(project, 'next'), { trackId: 'back' });
  const gone: Edit = (project) => void project.tracks!.shift();
  const { project } = mergeDocuments(base, edited(base, moved), edited(base, gone));
  // The deleted track returns because a clip now lies on it. It has to return to the first place:
  // at the end of the list, the clip would cover what it was behind.
  expect(project.tracks!.map(({ id }) => id)).toEqual(base.tracks!.map(({ id }) => id));
});

test('a font stays that one side let go of while the other gave it to a text', () => {
  const [a, b] = ['a', 'b'].map((name) => ({ id: `userfont-${name}`, name, src: `media/${name}.ttf` }));
  const document = (fontFamily: string, ...fonts: unknown[]) => ({
    layers: [{ id: 'a', text: { content: 'a', fontFamily } }],
    fonts,
  });
  // One side gives the text the font `a`, the other removes both fonts from the list. Joined value
  // by value, the text would name a font that the document no longer has. So `a` stays, while `b`,
  // which no text uses, goes.
  const [before, used, gone] = [document('serif', a, b), document('userfont-a', a, b), document('serif')];
  for (const [mine, theirs] of [
    [used, gone],
    [gone, used],
  ] as const)
    expect(mergeDocuments(before, mine, theirs).project).toEqual(document('userfont-a', a));
});

// The run colours `world`, at 6 to 11 of `Hello world`. In `Hi world` that word lies at 3 to 8,
// and in `Hello my world` at 9 to 14, so the numbers have to follow the word and not stay as they
// are.
test.each<[string, string, [number, number]]>([
  ['shorter', 'Hi world', [3, 8]],
  ['longer', 'Hello my world', [9, 14]],
])(
  'a word keeps the colour that one gives it though the other one makes the text %s',
  (_, words, [start, end]) => {
    const red = { color: '#ff0000' };
    const base = film();
    // Replaces the whole text, so a text written without `runs` has none afterwards.
    const write =
      (text: object): Edit =>
      (project) =>
        void Object.assign(clipOf(project, 'title'), { text });
    write({ content: 'Hello world' })(base);
    const coloured = edited(base, write({ content: 'Hello world', runs: [{ start: 6, end: 11, ...red }] }));
    const reworded = edited(base, write({ content: words }));
    for (const sides of [[coloured, reworded] as const, [reworded, coloured] as const]) {
      const { project, conflicts } = mergeFilms(base, ...sides);
      expect(clipOf(project, 'title').text).toMatchObject({ content: words, runs: [{ start, end, ...red }] });
      expect(conflicts).toEqual([]);
    }
    // Who wants the other words has them in the styles of the person’s.
    const greeted = edited(coloured, write({ content: 'Ahoy world', runs: [{ start: 5, end: 10, ...red }] }));
    // Now both sides have changed the words, so there is something to choose. The person's red
    // lies at 5 to 10 of `Ahoy world`.
    const { project, conflicts } = mergeFilms(base, greeted, reworded);
    const [{ path, remote }] = conflicts as [Conflict];
    // Choosing the other side's words does not drop the red, though that side never had it: it is
    // carried over to where `world` stands in those words.
    const chosen = clipOf(withChoice(project, path, remote), 'title');
    expect(chosen.text).toMatchObject({ content: words, runs: [{ start, end, ...red }] });
  },
);

test.each([
  ['moves', move('title', 3)],
  ['trims', trimEnd('title', 2.5)],
])('words that are new in half a text all appear there though the other side %s it', (_, edit) => {
  const write =
    (content: string): Edit =>
    (project) => {
      const clip = clipOf(project, 'title');
      clip.text = { content, reveal: 'words' } as never;
      // Takes away what the clip had of this before, so that a `motion` in the base can come from
      // nothing but the cut that follows.
      delete clip.motion;
    };
  const base = edited(film(), write('one two three four'), cut('title', 3, 'rest'));
  // Makes sure that the test starts from what it is about: the cut has noted on the first half how
  // much of the clip lies beyond it, which is where the later words would appear.
  expect(clipOf(base, 'title').motion).toBeDefined();
  const { project } = mergeFilms(base, edited(base, edit), edited(base, write('Hello')));
  const { text, motion } = clipOf(project, 'title');
  // The old note was for four words spread over both halves. With it, part of the new text would
  // be left to the other half, so it has to go, even though the other side has changed the times
  // of the clip.
  expect([text!.content, motion]).toEqual(['Hello', undefined]);
});

test('each letter has the colour that either side has given it, and nobody has to choose unless both have', () => {
  const say = (...runs: object[]) =>
    edited(
      film(),
      (project) => void Object.assign(clipOf(project, 'title'), { text: { content: 'Hello world', runs } }),
    );
  const [red, green] = [
    { start: 0, end: 5, color: '#ff0000' },
    { start: 6, end: 11, color: '#00ff00' },
  ];
  // Red covers the letters 0 to 5 and green 6 to 11. They share none, so both are kept, though
  // both sides have changed the same list.
  const { project, conflicts } = mergeFilms(say(), say(red), say(green));
  expect([clipOf(project, 'title').text!.runs, conflicts]).toEqual([[red, green], []]);
  // From 4 on, green claims the last letter of `Hello`, which is red on the other side. One shared
  // letter is enough to ask, and until then the local runs stand as they were.
  const disputed = mergeFilms(say(), say(red), say({ ...green, start: 4 }));
  expect(clipOf(disputed.project, 'title').text!.runs).toEqual([red]);
  expect(disputed.conflicts.map(({ path }) => path.join(' '))).toEqual(['layers title text runs']);
});

test('a number counts to what one side writes though the other one has let it count', () => {
  const [base, counting, written] = [film(), film(), film()];
  const text = { content: '100 songs' };
  for (const [side, words] of [
    [base, text],
    [counting, { ...text, count: { to: 100 } }],
    [written, { content: '2,500 songs' }],
  ] as const) {
    Object.assign(clipOf(side, 'title'), { text: words });
  }
  const { project } = mergeFilms(base, counting, written);
  // The count was set for 100 and would stop there under a text that says 2,500. It has to take
  // its goal from the new words, with the comma read as part of the number.
  expect(clipOf(project, 'title').text).toMatchObject({ content: '2,500 songs', count: { to: 2500 } });
});

test('each side’s folders and deleted records are the library’s, also the last ones', () => {
  const layers = [{ id: 'a', src: 'a.png' }];
  const [a, b, c] = ['a', 'b', 'c'].map((id) => ({ id, name: id, src: `${id}.png` }));
  // A side that leaves out a whole list has deleted its last record: mine has no `assets` and
  // theirs no `luts`. So `a` and `b` go, the `c` that the other side added to each list stays, and
  // of the folders `old` goes while `mine` and `theirs` are joined.
  const before = { layers, assets: [a], luts: [b], assetFolders: ['old'] };
  const mine = { layers, luts: [b, c], assetFolders: ['old', 'mine'] };
  const theirs = { layers, assets: [a, c], assetFolders: ['theirs'] };
  const { project, conflicts } = mergeDocuments<object>(before, mine, theirs);
  expect(project).toEqual({ layers, assets: [c], luts: [c], assetFolders: ['mine', 'theirs'] });
  expect(conflicts).toEqual([]);
});

test('two scenes of the library to which both have given one name keep folders of their own', () => {
  // Nothing else than the library has changed in a whole document.
  const library = (...names: string[]) => ({
    fps: 30,
    durationInFrames: 60,
    layers: [{ id: 'a', timing: { start: 0, end: 2 } }],
    assets: names.map((name, at) => ({ id: `scene-${at}`, name, scenePath: `scene/${name}` })),
  });
  const before = library('Intro', 'End');
  const paths = ({ assets }: ReturnType<typeof library>) => assets.map(({ scenePath }) => scenePath);
  const mine = library('Titles', 'End');
  // One side renames the first scene to `Titles` and the other one the second. Their ids differ,
  // so both stay, but a shared folder would make one overwrite the other. The later one in the
  // list gets a number.
  expect(paths(mergeDocuments(before, mine, library('Intro', 'Titles')).project)).toEqual([
    'scene/Titles',
    'scene/Titles-2',
  ]);
  // The same where the other side's `Titles` is a new scene and not a renamed one. `End` lies
  // between them and keeps its folder.
  expect(paths(mergeDocuments(before, mine, library('Intro', 'End', 'Titles')).project)).toEqual([
    'scene/Titles',
    'scene/End',
    'scene/Titles-2',
  ]);
  // A picture that takes a scene's place needs none.
  const picture = { id: 'scene-0', name: 'Sea', src: 'sea.png' };
  const [, end] = before.assets;
  const other = { id: 'other', name: 'Sky', src: 'sky.png' };
  // The picture has the id of the first scene, so it is merged as a change of that record. Its
  // `scenePath` must vanish with the scene and not be filled in again.
  const pictured = { ...before, assets: [picture, end] };
  const { project } = mergeDocuments(before, { ...before, assets: [...before.assets, other] }, pictured);
  expect(project.assets).toEqual([picture, end, other]);
});

test('a file that the editor lists while somebody else writes an entry for it is listed once, with its sound', () => {
  const before = { layers: [{ id: 'a', src: 'a.png' }], assets: [] };
  const video = { duration: 2, muted: true };
  const sound = { id: 'sound', name: 'Sound', src: 'b.mp4#audio' };
  const listed = { id: 'listed', name: 'b.mp4', src: 'b.mp4', video, audioAssetId: 'sound' };
  const clip = { id: 'b', src: 'b.mp4', assetId: 'listed' };
  const mine = { layers: [...before.layers, clip], assets: [sound, listed] };
  const own = { id: 'own', name: 'Own', src: 'b.mp4' };
  const merged = (assets: object[]) =>
    mergeDocuments<object>(before, { ...mine, assets }, { ...before, assets: [own] });
  const { project, conflicts } = merged(mine.assets);
  // The clip was made with the editor's entry, which gives way to the written one. Its `assetId`
  // has to change too, or it would point to an entry that is gone.
  expect(project).toMatchObject({ layers: [{ id: 'a' }, { id: 'b', assetId: 'own' }] });
  // The written entry keeps its id and name and gets what it lacks from the listed one: the
  // `video` facts and the sound that belongs to it. Sets are compared because the order of the
  // library does not matter here.
  expect(new Set((project as Project).assets)).toEqual(
    new Set([sound, { ...own, video, audioAssetId: 'sound' }]),
  );
  expect(conflicts).toEqual([]);
  // What the person has named stays.
  const called = { ...listed, name: 'Mine', nameCustom: true };
  // With `nameCustom` the listed entry is the person's own work and not just a listing, so both
  // entries for the file stay.
  expect(new Set((merged([called]).project as Project).assets)).toEqual(new Set([called, own]));
});

test('a title that one side has deleted is called by the words that the other one has given it', () => {
  const base = film();
  const gone = clone(base);
  removeClips(gone, ['title']);
  const other = clone(base);
  // Done after the copies are made, so that the base calls the clip `Title` and the other side has
  // a different name to go with its new words.
  Object.assign(clipOf(base, 'title'), { name: 'Title' });
  Object.assign(clipOf(other, 'title'), { name: 'Sea', text: { content: 'Sea' } });
  const { project, conflicts } = mergeFilms(base, gone, other);
  // The offered clip has to carry the new name. With the one from the base, somebody would choose
  // `Title` and get a clip that says `Sea`.
  expect(clipOf(withChoice(project, conflicts[0]!.path, conflicts[0]!.remote), 'title').name).toBe('Sea');
  expect(mergeFilms(base, other, gone).conflicts).toMatchObject([{ local: { name: 'Sea' } }]);
});

test('what one has cut off a clip stays behind it, whichever side’s place the clip gets', () => {
  const base = film();
  const placesIn = ({ layers }: Project) =>
    layers.filter(({ id }) => id === 'title' || id === 'rest').map(({ timing }) => timing);
  // The title lasts from 1 to 5. Moved by 2 it lies at 3 to 7, and the cut at 4 leaves one second
  // of title and three of `rest`.
  const mine = edited(base, both(move('title', 2), cut('title', 4, 'rest')));
  const { project, conflicts } = mergeFilms(base, mine, edited(base, move('title', 1)));
  expect(placesIn(project)).toEqual([timeRange(3, 4), timeRange(4, 7)]);
  const { path, remote } = conflicts[0]!;
  // The other side has the title at 2 and knows of no `rest`. Choosing that place moves both parts
  // by -1, to 2 and 3. If the title moved alone, a gap of a second would open between them.
  expect(placesIn(withChoice(project, path, remote))).toEqual([timeRange(2, 3), timeRange(3, 6)]);
});

test('the rest of a clip is cut where one has cut it, though the other one draws the clip out as far', () => {
  // The first cut leaves the title at 1 to 3 and `rest` at 3 to 5, which is then moved to 6 to 8.
  // So the halves no longer touch, and each side goes on with a different one.
  const base = edited(film(), both(cut('title', 3, 'rest'), move('rest', 3)));
  const { project } = mergeFilms(
    base,
    edited(base, cut('rest', 7, 'end')),
    edited(base, trimEnd('title', 5.5)),
  );
  // Drawn out by 2.5 seconds, the title reaches 4.5 seconds into the clip as it was once whole,
  // over what `rest` and `end` show of it. Who looked for the new cut by content alone could find
  // it in the title. It belongs to `rest`, at 7.
  expect(['title', 'rest', 'end'].map((id) => clipOf(project, id).timing)).toEqual([
    timeRange(1, 5.5),
    timeRange(6, 7),
    timeRange(7, 8),
  ]);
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
  // The short scene lasts one frame at 60 a second, from about 3.983 to 4. At 25 a second a frame
  // lasts 0.04, and 3.983 is nearest to the frame at 4, where the next scene begins. Rounded there
  // and kept a frame long, the two would overlap, which the validation reports.
  const theirs = edited(before, scenes(['next', 4, 6], ['short', 4 - 1 / 60, 4]));
  expect(validateProjectStructure(mergeFilms(before, mine, theirs).project).errors).toEqual([]);
});

test('what one side puts in the place of a take that both delete lies before the next one, though the other side has closed the gap', () => {
  const base = savable(
    testProject([take('gone', 0, 2), take('next', 2, 4)], { tracks: [{ id: 'row', name: 'row' }] }),
  );
  const [closed, filled] = [clone(base), clone(base)];
  removeClips(closed, ['gone']);
  // This side deletes the first take and draws the next one from 2 to 0, into the very place where
  // the other side puts its card.
  shiftClip(closed, clipOf(closed, 'next'), -2);
  removeClips(filled, ['gone']);
  filled.layers.push({ ...take('card', 0, 2), src: 'data:image/png;base64,CARD' });
  for (const sides of [[closed, filled] as const, [filled, closed] as const]) {
    const { project } = mergeFilms(base, ...sides);
    const places = project.layers.map((clip) => [clip.id, clipStart(clip), clipTrackId(clip)]);
    // The card needs the 2 seconds that were closed, so `next` goes back to 2. Both have to be on
    // the one row, as a card on a track of its own would cover the next take instead of coming
    // before it.
    expect(places.sort()).toEqual([
      ['card', 0, 'row'],
      ['next', 2, 'row'],
    ]);
  }
});
