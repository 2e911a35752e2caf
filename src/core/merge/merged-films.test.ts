/*
 * Merges two edited states of a project and checks when its clips play and which pictures of their
 * files they show, after trims, cuts, changes of speed, stills and replaced files. Both sides
 * start from one base in nearly all tests and go to `mergeDocuments` or `mergeFilms`. The outcome
 * is compared with plain times or, through `changedFrame`, with a project on which the wanted
 * edits were made one after the other; undefined then means that no frame differs. Several tests
 * swap local and remote, because the outcome must not depend on who made which edit.
 */
import { expect, test } from 'vitest';
import { clone } from '../base/clone.ts';
import { clipStart } from '../clips/clips.ts';
import { timeRange } from '../clips/time-span.ts';
import { savable, testClip, testProject, WAV } from '../document/testing.ts';
import { changeVideo } from '../edits/change-video.ts';
import { insertHold } from '../edits/ripple.ts';
import { changedFrame } from '../frame/testing-film.ts';
import type { Conflict, Project, VideoSettings } from '../records/project.ts';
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
  film,
  freeze,
  group,
  growTo,
  intro,
  move,
  place,
  remove,
  show,
  speed,
  trimEnd,
  trimStart,
} from './testing-merges.ts';

test.each<[string, Edit, Edit]>([
  ['both have moved that clip too', both(move('film', 1), intro), both(move('film', 3), before('logo'))],
  ['one has drawn that clip over it', intro, both(before('logo'), move('film', -0.5))],
])('what two put before a single clip plays one after the other where %s', (_, mine, theirs) => {
  const base = edited(film(), remove('next'), remove('title'), remove('group'));
  const { project } = mergeDocuments(base, edited(base, mine), edited(base, theirs));
  // Which of the two goes first is left open, hence the sorting: one has to start at 0 and the
  // other at 2, where the first one ends.
  expect(['intro', 'logo'].map((id) => clipStart(clipOf(project, id))).sort()).toEqual([0, 2]);
});

test('takes that both have moved over others lie where both have them though one side has also put a still into another one', () => {
  const row = [0, 3, 5, 7, 9, 12];
  // Neighbours in `row` are the start and end of a take, so `take1` lasts from 3 to 5. Each take
  // plays from ten times its index in its file, which keeps their pictures apart: `take2` shows 20
  // to 22.
  const takes = row.slice(1).flatMap((end, index) =>
    ['', '-sound'].map((sound) =>
      testClip(`take${index}${sound}`, {
        ...{ trackId: `main${sound}`, timing: timeRange(row[index]!, end), ...(sound && { src: WAV }) },
        video: { start: 10 * index, end: 10 * index + end - row[index]!, loop: false } as VideoSettings,
      }),
    ),
  );
  // The pattern drops the sounds of `take2` and `take3`, so these two are films without a sound of
  // their own.
  const base = savable(testProject(takes.filter(({ id }) => !/[23]-/.test(id))));
  const moved = ['take0', 'take0-sound', 'take2', 'take4-sound'];
  const mine = edited(base, ...moved.map((id) => move(id, 2.4)));
  // There they lie over others, for which the editor gives them tracks of their own.
  const ownTracks: Edit = (film) => {
    for (const id of moved.slice(0, 3)) clipOf(film, id).trackId = id;
  };
  // Both sides build on `mine`, so the move by 2.4 s is the same on either and must count once.
  // The still at 8.2 lies inside `take3`, which lasts from 7 to 9, and must not shift the moved
  // takes from 2.4, 2.4, 7.4 and 11.4.
  const { project } = mergeFilms(base, edited(mine, ownTracks), edited(mine, freeze('take3', 8.2)));
  const startsIn = (film: Project) => moved.map((id) => clipStart(clipOf(film, id)));
  expect(startsIn(project)).toEqual(startsIn(mine));
});

test('a film in a group can be merged that one side has drawn out to its end, made slower, and cut there', () => {
  const base = edited(film(), (project) => {
    const { src } = clipOf(project, 'film');
    // The clip shows 1 s of a file of 5 s. Drawn out to 6 it plays 1 to 5, right up to the end of
    // the file; at 0.9 of the speed those 4 s take 4.44 s, or 133.3 frames, so the last frame is
    // only partly filled.
    const video = { start: 1, end: 2, duration: 5, loop: false };
    Object.assign(clipOf(project, 'one'), { src, timing: timeRange(2, 3), video });
    clipOf(project, 'group').timing = timeRange(2, 5);
  });
  // It lasts until the end of a frame, which lies behind that of the film.
  const longer = edited(base, trimEnd('one', 6), speed('one', 0.9), cut('one', 5, 'part'), (project) => {
    clipOf(project, 'group').timing!.end = clipOf(project, 'part').timing!.end;
  });
  const { project } = mergeFilms(base, longer, edited(base, move('title', 1)));
  // The two sides touch different clips, so making both edits in turn gives exactly the film that
  // the merge has to reach.
  expect(changedFrame(edited(longer, move('title', 1)), savable(project))).toBeUndefined();
});

test('a new clip stays behind the film when what comes before that has got longer since', () => {
  const base = edited(film(), remove('next'), remove('title'), remove('group'));
  const added = edited(base, add('new', 4, 6, { trackId: 'main' }));
  const { project } = mergeDocuments(base, added, edited(base, intro, trimEnd('intro', 5)));
  // The new clip was added at 4, where the film ends. The intro moves the film by 2 s, so its end
  // and the new clip lie at 6.
  expect(clipStart(clipOf(project, 'new'))).toBe(6);
});

test('a new clip stays where it is when a film before it gets faster that loops now', () => {
  const base = edited(film(), remove('next'));
  const loop: Edit = (project) => {
    clipOf(project, 'film').video!.loop = true;
  };
  const added = edited(base, loop, add('new', 7, 9, { trackId: 'main' }));
  const { project } = mergeDocuments(base, edited(base, speed('film', 4)), added);
  // Played once at four times the speed, the film would last 1 s instead of 4, and what follows
  // could move up by 3. A loop fills its 4 s at whatever speed, so no time is set free.
  expect(clipStart(clipOf(project, 'new'))).toBe(7);
});

test('what follows a film that both have trimmed stays in its row though one side has trimmed another film before it', () => {
  const video = { start: 0, end: 4, loop: false } as VideoSettings;
  const take = add('take', 7, 11, { trackId: 'main', video });
  const base = edited(film(), take, add('last', 11, 13, { trackId: 'main' }));
  // Locally the film ends at 3, `take` lasts from 6 to 9 and `last` begins at 9. On the other side
  // the film ends at 2, `take` lasts from 5 to 9 and `last` begins at 9 too. Both move `last` by
  // −2 for different reasons, so neither adding these moves nor mixing the trims would keep the
  // row closed.
  const [own, other] = [
    [trimEnd('film', 3), move('next', -1), move('take', -1), trimEnd('take', 9), move('last', -2)],
    [trimEnd('film', 2), move('next', -2), move('take', -2), move('last', -2)],
  ];
  const local = edited(base, ...own!);
  const { project } = mergeDocuments(base, local, edited(base, ...other!));
  expect(changedFrame(local, savable(project))).toBeUndefined();
});

test('a film that one side has trimmed is whole again where that is undone, though the other one has turned it', () => {
  const whole = film();
  const base = edited(whole, trimStart('film', 2));
  const turn: Edit = (project) => changeVideo(project, 'film', { reverse: true });
  // The untrimmed film is the local side, which makes the undo a change against the base like any
  // other. The 2 s it brings back belong to the end of the turned film, since its first pictures
  // now play last.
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
  // In the first case the still holds the picture at 1, while the other side removes 0 to 2 and
  // moves the rest up to 0. The place of the still is gone, so its second may push nothing, and
  // the merged film has to look like `closed`.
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
  // The file put in place of the film lasts 2 s, while the edits are made at 3. Their times
  // therefore lie where this file has no pictures left.
  const shorter = edited(base, show('film', 'shorter.mp4', 2), (project) => {
    Object.assign(clipOf(project, 'film').video!, { duration: 2, start: 0, end: 2 });
  });
  const { project } = mergeFilms(base, edited(base, edit), shorter);
  const { src } = clipOf(shorter, 'film');
  const films = savable(project).layers.filter((clip) => clip.src === src);
  // Without this check, the loop below would pass on a project that had lost the film altogether.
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
      // This `end` is that of the file, far behind the 4 s that the clip has time to show. A film
      // that is turned plays backwards from its `end`, so keeping 60 would show its last seconds
      // instead of its first.
      Object.assign(clipOf(project, 'film').video!, { duration: 60, start: 0, end: 60 });
    });
    const turn: Edit = (project) => changeVideo(project, 'film', { reverse: true });
    for (const [mine, theirs] of [
      [turn, edit],
      [edit, turn],
    ] as const) {
      const { project } = mergeFilms(base, edited(base, mine), edited(base, theirs));
      expect(clipOf(project, 'film').video).toMatchObject({ reverse: true });
      // The cases show 3, 4 and 6 s of the file: trimmed to 3, 4 s at double speed, and drawn out
      // to 6. A bound of 7 therefore fits all three and is far from 60.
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
  // Remote is derived from `whole` and not from `base`, so it brings the length of the file along
  // with its cut, while local knows no more than that the film is turned.
  const { project } = mergeFilms(base, turned, edited(whole, cutThere));
  // Nobody has told which part of the file that is.
  const turn = (film: Project) => Object.assign(clipOf(film, 'film').video!, { reverse: true });
  // Turning comes before the cut, so that both parts belong to one run backwards. After the cut,
  // `turn` would reach `film` alone and leave `rest` playing forwards.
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
  // The merged project has the file of local with its 20 s. The conflict offers the range and
  // duration of remote together, so a choice can't combine one file with the length of the other.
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
  // The tuple type lets the single conflict be taken apart without a check. Its path and remote
  // value are what `withChoice` needs to build the project as remote wants it.
  const [{ path, remote: theirs }] = conflicts as [Conflict];
  for (const [merged, wanted] of [
    [project, local],
    [withChoice(project, path, theirs), remote],
  ] as const) {
    // The times have to change with the file: the one of 12 s lasts from 1 to 13, the one of 4 s
    // from 1 to 5. With the times of the other side, a file would be cut short or run out.
    const { timing, video } = clipOf(wanted!, 'film');
    expect(clipOf(merged, 'film')).toMatchObject({ timing, video });
  }
});

test('a project gets no longer with each merge of a film whose length nobody knows', () => {
  const still = { id: 'title', src: 'a.png', timing: { start: 1, end: 3 } };
  // With an empty `video` and no `end`, nothing tells how long the film lasts. Moving it must not
  // be taken as a reason to add to the 300 frames.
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
    // The film moves to 2 whichever side has the intro, and `new` keeps the content of local. The
    // other `new` is offered in the conflict with its time already adapted: "Sea" goes from 5 to 8
    // on to 7 to 10, in a group just as alone.
    expect(project).toEqual(document(2, ...mine));
    expect(conflicts.map((conflict) => conflict.remote)).toMatchObject(theirs);
  }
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
  // Each pair is the start of a still and the picture it holds. The film begins with the picture
  // at 1 s, so freezing at 1 holds 2 and freezing at 3 holds 4; the second still starts at 4
  // because the first one has pushed it by a second.
  expect(stills).toEqual([
    [1, 2],
    [4, 4],
  ]);
  // What comes after the film has made room for both.
  expect(clipStart(clipOf(project, 'next'))).toBe(6);
  // The later still goes in first. After one at 1, `film` would end there, and the time 3 would
  // fall into another part.
  const twice = both(freeze(3), (project) => {
    insertHold(project, 'film', 1, 1, { holdId: 'hold-2', rightId: 'rest-2' });
  });
  for (const sides of [
    [edited(base, twice), edited(base, freeze(1))],
    [edited(base, freeze(1)), edited(base, twice)],
  ] as const) {
    const saved = savable(mergeDocuments(base, ...sides).project);
    // One side already has both stills, so the still at 1 must be recognised as the same although
    // it is called `hold-2` there and `hold` on the other side. Matching by name would add a third
    // one or mix up the two.
    expect(changedFrame(edited(base, twice), saved)).toBeUndefined();
  }
  const cuts = [cut('film', 1, 'part'), cut('film', 3, 'part')].map((edit) => edited(base, edit));
  const { layers } = mergeDocuments(base, cuts[0]!, cuts[1]!).project;
  // Both cuts call their right part `part`, and still all three parts must be there, beginning at
  // 0, 1 and 3.
  expect(layers.filter(({ video }) => video).map(clipStart)).toEqual([0, 1, 3]);
});

test('a copied still belongs to no film', () => {
  const base = film();
  // It has a range and a `freeze` like a still taken from the film, but it is given no `partOf`.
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
    // A still has to begin with the very picture it holds. The comparison is exact, so both
    // numbers must come out equal after the change of speed, not just close to each other.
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
    // `from` tells where in the film this part begins. Two stills are tested so that the second
    // one set earlier in the film can't throw off the picture of the later one.
    expect(video!.freeze).toBeCloseTo(partOf!.from);
  }
});

test('a sound pauses with its film for a new still, unless the other side has moved the film away from it', () => {
  const src = 'data:audio/wav;base64,AAAA';
  const base = edited(film(), add('sound', 0, 4, { src, video: { start: 1, end: 5, loop: false } as never }));
  const still: Edit = (project) => {
    const ids = { holdId: 'hold', rightId: 'rest' };
    // The sound has another `src` than the film, so `sameFile` answers true to have it split and
    // paused as well. `restId` fixes the name by which its second half is found below.
    insertHold(project, 'film', 2, 1, ids, { sameFile: () => true, restId: () => 'sound-rest' });
  };
  // Without further edits the sound is split at 2 and goes on at 3, after the second of the still.
  // Trimmed to begin at 3, it begins at 4 instead; with an intro of 2 s it goes on at 5. Where the
  // film has moved 9 s away, the sound has nothing to wait for and goes on at 2.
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
  // Which of the two track ids remains is left open. There must be one track, the sound must lie
  // on it, and it must be hidden, or the sound would be heard again.
  expect(project.tracks).toMatchObject([{ id: clipOf(project, 'sound').trackId, visible: false }]);
});

test('what is cut off a film that the other one makes faster leaves no overlap', () => {
  const base = film();
  const { project } = mergeDocuments(
    base,
    edited(base, speed('film', 2)),
    edited(base, trimStart('film', 1)),
  );
  // The second trimmed off takes half a second at double speed, so the film begins at 0.5. It ends
  // at 2, where all of it ends at that speed.
  expect(clipOf(project, 'film').timing).toEqual({ start: 0.5, end: 2 });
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
  // The part was put from 3 to 8, and remote moves it to 7. Pushed by the second of the still, it
  // would be back at 8.
  expect(clipStart(clipOf(project, 'rest'))).toBe(7);
});

test('a film whose length nobody knows yet stands still where the other side has frozen the one that was there, and has no end either', () => {
  const base = film();
  const mine = clone(base);
  Object.assign(clipOf(mine, 'film'), { src: 'b.mp4', video: {}, timing: { start: 0, end: null } });
  const { project } = mergeFilms(base, mine, edited(base, freeze('film', 2)));
  // A missing end and one of null both count as no end. The still takes 2 to 3, and the part
  // behind it stays open because the length of the new file isn't known.
  const ends = ['film', 'hold', 'hold-rest'].map((id) => clipOf(project, id).timing?.end ?? null);
  expect(ends).toEqual([2, 3, null]);
});

test('what follows a new still moves on, also where other parts of the film lie in another order', () => {
  const parts = [cut('film', 1, 'second'), cut('second', 2, 'third'), cut('third', 3, 'last')];
  // `second` now lasts from 10 to 11, `third` begins at 1.2 and `last` at 11, so the order in time
  // is no longer that in the file. A still at 10.5 may push `last` to 12, but has no effect on
  // `third`.
  const places = [move('second', 9), move('third', -0.8), move('last', 8)];
  const base = edited(film(), ...parts, ...places, group('film', 'title'));
  const mine = edited(base, freeze('second', 10.5));
  const { project } = mergeFilms(base, mine, edited(base, place('next', 50)));
  expect(clipOf(mine, 'last').timing).toEqual(timeRange(12, 13));
  expect(clipOf(project, 'last').timing).toEqual(timeRange(12, 13));
});

test.each([
  ['deleted', remove('film')],
  ['ended as early', trimEnd('film', 1)],
])(
  'a film that one puts into the project again stays there while the other one ends a clip of it earlier that was %s',
  (_, first) => {
    const base = film();
    const { src, video } = clipOf(base, 'film');
    // It plays from 3 s into the file, while the film trimmed at 1 shows nothing beyond 2 s. It
    // must not be mistaken for a piece of the film that the trim takes away.
    const again = add('again', 10, 12, { src, video: { ...video!, start: 3 } });
    const { project } = mergeFilms(base, edited(base, first, again), edited(base, trimEnd('film', 1)));
    expect(clipOf(project, 'again')?.timing).toEqual(timeRange(10, 12));
  },
);
