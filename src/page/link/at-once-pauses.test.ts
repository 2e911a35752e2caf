/**
 * A film that a person has placed is a group with its sound. Both stay in step while two work on it at once, one of whom may be an agent that
 * takes the pauses out.
 */
import { expect, test } from 'vitest';
import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { nearestFrame } from '#core/clips/time-span.ts';
import { randomSource } from '#core/document/testing.ts';
import { withChoice } from '#core/merge/choices.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { Copy } from './testing/copy.ts';
import { opened } from './testing/documents.ts';
import { savedFilm } from './testing/films.ts';
import { mergedIn } from './testing/forms.ts';
import { person } from './testing/met-edits.ts';
import { kinds, run } from './testing/works.ts';

/**
 * The scale differs from the 2 that enlarge sets, so played can tell an enlarged picture from one
 * that merely carries this placement.
 */
const placement = { x: 0, y: 0, scale: 1.25 };
/**
 * The sound is not listed here, yet edits further down address it as film-audio. The group called
 * other lasts until 30, longer than the talk, so a film that joins it is not cut short by its
 * edges, even when moved to 2–26.
 */
const placed = savedFilm({
  layers: [
    { id: 'talk', group: true, trackId: 'main', placement, timing: { start: 0, end: 24 } },
    { id: 'film', groupId: 'talk', src: 'talk.mp4', timing: { start: 0, end: 24 }, video: { end: 24 } },
    { id: 'title', src: 'a.png', timing: { start: 1, end: 6 } },
    { id: 'other', group: true, timing: { start: 0, end: 30 } },
  ],
} as never);

type Edit = (copy: Copy) => void;
/**
 * Holds an edit back until a copy is handed in, so that a row of a table can name it once and a
 * loop can run it on a fresh copy each time.
 */
const does =
  (...work: Parameters<typeof person>): Edit =>
  (copy) =>
    run(copy, person(...work));
/**
 * Expects a clip with that id and a placement. For the part called rest, the cut that makes it has
 * to run first.
 */
const enlarge =
  (id: string): Edit =>
  (copy) =>
    copy.edit(({ layers }) => {
      layers.find((clip) => clip.id === id)!.placement!.scale = 2;
    });
type Part = [from: number, to: number];

/** The group ends before the first pause, and the file comes again from behind each, by itself or in a group. */
const leave =
  (isGrouped: boolean, ...[[, end], ...parts]: [Part, ...Part[]]): Edit =>
  (copy) => {
    // Runs along the timeline and carries over from part to part, so the parts have to come in
    // playing order. With 0–4, 6.01–10.01 and 19–24 the added clips lie at 4–8 and 8–13. Of the
    // first part only the end counts.
    let start = end;
    const added = parts.flatMap(([from, to]): object[] => {
      // The id is the whole second at which the part begins in the file, so two parts of one call
      // must not begin within the same second.
      const [id, src] = [`at-${Math.floor(from)}`, 'talk.mp4'];
      const clip = { id, trackId: 'main', placement, timing: { start, end: start + to - from } };
      // In a group, the file is laid so that its second zero falls before the group, whose edges
      // then cut out the part. For 6.01 at timeline second 4 it starts at -2.01, and the group
      // shows it from 4 to 8. A clip by itself names its seconds of the file in video instead.
      const timing = { start: start - from, preRoll: true };
      start = clip.timing.end;
      return isGrouped
        ? [
            { id: `${id}-film`, groupId: id, src, timing },
            { ...clip, group: true },
          ]
        : [{ ...clip, src, video: { start: from, end: to } }];
    });
    const operations = added.map((clip) => ({ op: 'add', clip }));
    copy.patch({ op: 'set', clip: 'talk', value: { timing: { end } } }, ...operations);
  };

/** When each part of the film is seen or heard, and from which second of the file. Parts that go on in each other are one. */
function played({ layers }: Project, isHeard: boolean): string[] {
  const known = new Map(layers.map((clip) => [clip.id, clip]));
  // Lists the clip and then each group around it, from the inside out. It ends at a clip without a
  // group, as the lookup of an empty id finds nothing.
  const around = (clip: Layer | undefined): Layer[] =>
    clip ? [clip, ...around(known.get(clip.groupId ?? ''))] : [];
  const parts = layers
    .filter(({ src, video }) => video && isAudioSource(src) === isHeard)
    .map((clip) => {
      const clips = around(clip);
      // A part is seen only where it and all its groups overlap, hence the latest start and the
      // earliest end. Where they do not overlap, the end is not behind the start and the filter
      // below drops the part.
      const edges = [Math.max(...clips.map(clipStart)), Math.min(...clips.map((one) => clipEnd(one)))];
      // Rounding to frames makes edges that differ by a tiny fraction equal, which the comparison
      // of end and start further down relies on.
      const [start, end] = edges.map((time) => nearestFrame(time, 30) / 30) as [number, number];
      const { start: first, speed } = clip.video!;
      // Counts from the clip's own start, not from the visible edge. A film that starts at -2.01
      // with second 0 is at 6.01 when its group begins at 4, which reads as 6.0.
      const secondAt = (time: number) => (first + (time - clipStart(clip)) * speed).toFixed(1);
      // A group's scale counts for the film inside it. Sound gets no mark, so what is expected of
      // it has to be written without one.
      const look = !isHeard && clips.some(({ placement }) => placement!.scale === 2) ? ' ×2' : '';
      return { start, end, from: secondAt(start), to: secondAt(end), look };
    })
    .filter(({ start, end }) => start < end)
    .sort((a, b) => a.start - b.start);
  const joined: typeof parts = [];
  for (const part of parts) {
    // A part goes on in another if it begins at the same frame, at the same second of the file and
    // with the same look. A plain cut thus leaves no trace in the result, while a removed pause
    // does, because the seconds jump.
    const last = joined.findLast(
      ({ end, to, look }) => end === part.start && to === part.from && look === part.look,
    );
    if (last) Object.assign(last, { end: part.end, to: part.to });
    else joined.push(part);
  }
  return joined.map(
    ({ start, end, from, look }) => `${+start.toFixed(2)}–${+end.toFixed(2)} from ${from}${look}`,
  );
}

/**
 * What is left once leave has kept 0–4, 6.01–10.01 and 19–24: the lengths 4, 4 and 5 follow each
 * other, and 6.01 is written as 6.0.
 */
const PARTS = ['0–4 from 0.0', '4–8 from 6.0', '8–13 from 19.0'];

// A row without a fourth entry expects the sound to match the picture. Second 12 lies in the pause
// from 10.01 to 19, so the rest of that cut holds just the third part. An end at 20 leaves one
// second of it, 8–9. Where both sides take out pauses, what both keep remains: 0–4, 6–8, 9–10 and
// 19–24.
test.each<[string, Edit[], seen: string[], heard?: string[]]>([
  ['makes it larger', [enlarge('talk')], PARTS.map((part) => `${part} ×2`)],
  [
    'cuts it, and makes the second part larger',
    [does('cut', { clip: 'talk', at: 12, part: 'rest' }), enlarge('rest')],
    [PARTS[0]!, PARTS[1]!, `${PARTS[2]} ×2`],
  ],
  [
    'ends it earlier',
    [does('trimGroup', { clip: 'talk', edge: 'end', to: 20 })],
    [PARTS[0]!, PARTS[1]!, '8–9 from 19.0'],
  ],
  [
    'ends its picture earlier',
    [does('trim', { clip: 'film', edge: 'end', to: 20 })],
    [PARTS[0]!, PARTS[1]!, '8–9 from 19.0'],
    PARTS,
  ],
  ['deletes its picture', [does('removeTrack', { track: 'film', clips: ['film'] })], [], PARTS],
  ['deletes its sound', [does('removeTrack', { track: 'film-audio', clips: ['film-audio'] })], PARTS, []],
  [
    'makes it faster',
    [does('speed', { clip: 'film', speed: 2 })],
    ['0–2 from 0.0', '2–4 from 6.0', '4–6.5 from 19.0'],
  ],
  ['takes the film out of its group', [does('leave', { clip: 'film' })], PARTS],
  ['takes the sound out of its group', [does('leave', { clip: 'film-audio' })], PARTS],
  [
    'puts its sound into another group',
    [does('leave', { clip: 'film-audio' }), does('group', { clips: ['title', 'film-audio'], id: 'box' })],
    PARTS,
  ],
  ['dissolves its group', [does('ungroup', { clip: 'talk' })], PARTS],
  ['moves it', [does('move', { clip: 'talk', by: 2 })], ['2–6 from 0.0', '6–10 from 6.0', '10–15 from 19.0']],
  ['puts a title into it', [does('join', { clip: 'title', group: 'talk' })], PARTS],
  [
    'takes out another pause',
    [leave(false, [0, 8], [9, 24])],
    ['0–4 from 0.0', '4–6 from 6.0', '6–7 from 9.0', '7–12 from 19.0'],
  ],
])(
  'all that is left of it follows, with its sound, where the other one %s',
  (_, edits, seen, heard = seen) => {
    // The same result is wanted whether the other side adds the parts as single clips or as groups
    // with the film inside.
    for (const isGrouped of [false, true]) {
      const [base, mine, theirs] = [new Copy(placed), new Copy(placed), new Copy(placed)];
      for (const edit of edits) edit(mine);
      // These seconds are not on whole frames at 30 a second: 6.01 is frame 180.3. The parts still
      // have to meet without a gap.
      leave(isGrouped, [0, 4], [6.01, 10.01], [19, 24])(theirs);
      const { project, conflicts } = mergedIn('saved', [base, mine, theirs]);
      const film = opened(project);
      expect(played(film, false)).toEqual(seen);
      expect(played(film, true)).toEqual(heard.map((part) => part.replace(/ ×.*/, '')));
      expect(conflicts).toEqual([]);
      // A track that no clip lies on any more must not remain after the merge, for example where
      // the picture or the sound was deleted.
      const used = new Set(film.layers.map(clipTrackId));
      expect(film.tracks!.filter(({ id }) => !used.has(id))).toEqual([]);
    }
  },
);

/**
 * The last argument is the second of the file at which the take begins. The second take lies at
 * 10–18 and plays 20–28.
 */
const take = (id: string, start: number, end: number, from: number) => [
  { id, group: true, trackId: 'main', timing: { start, end } },
  {
    ...{ id: `${id}-film`, groupId: id, src: 'talk.mp4' },
    ...{ timing: { start, end }, video: { start: from, end: from + end - start } },
  },
];
/**
 * The takes touch each other, and the seconds they play are far apart, so a result shows which
 * take a part comes from. The logo starts together with the last take.
 */
const takes = savedFilm({
  layers: [
    ...take('first', 0, 10, 0),
    ...take('second', 10, 18, 20),
    ...take('last', 18, 24, 40),
    { id: 'logo', src: 'a.png', timing: { start: 18, end: 20 } },
  ],
} as never);
const ripple = (clip: string) => does('rippleRemove', { clip });
/**
 * The place counts in the clip's own seconds, and the rest keeps that count. Cutting second at 2
 * and its rest at 4 parts the take at seconds 22 and 24 of the file. For a clip of the file
 * itself, such as second-film-audio, 24 is the second of the file.
 */
const cut = (clip: string, at: number) => does('cut', { clip, at, part: `${clip}-rest` });
const lastFirst = does('reorder', { clip: 'last', before: 'first' });
const moveLogo = does('move', { clip: 'logo', by: -1.2 });
const addCaption: Edit = (copy) => {
  const text = { content: 'Hello', role: 'subtitle' };
  copy.patch({ op: 'add', clip: { id: 'caption', text, timing: { start: 12, end: 14 } } });
};

/** Merges what both have made of the takes, where nobody has to choose anything. */
function takesMergedFrom(edits: readonly Edit[], byAgent: readonly object[]): Project {
  const [base, mine, theirs] = [new Copy(takes), new Copy(takes), new Copy(takes)];
  // The order matters, as a later edit may name a clip that an earlier one has made, such as
  // second-rest.
  for (const edit of edits) edit(mine);
  theirs.patch(...byAgent);
  const { project, conflicts } = mergedIn('saved', [base, mine, theirs]);
  expect(conflicts).toEqual([]);
  return opened(project);
}
const startOf = ({ layers }: Project, id: string) => clipStart(layers.find((clip) => clip.id === id)!);

/** How an agent goes on with a take behind a pause. */
const rest = (name: string, timing: { start: number; end: number }, from: number) => [
  { op: 'add', clip: { id: name, group: true, trackId: 'main', timing } },
  {
    op: 'add',
    clip: {
      ...{ id: `${name}-film`, groupId: name, src: 'talk.mp4' },
      timing: { start: timing.start - from, preRoll: true },
    },
  },
];

/**
 * The first take without its pauses at 4 seconds and less: 3–4 and 6.5–7.5 are gone, so its ten
 * seconds become eight.
 */
const FIRST = ['0–3 from 0.0', '3–5.5 from 4.0', '5.5–8 from 7.5'];
/**
 * The second take loses 24–25 as well. With three seconds gone in all, the last one starts at 15
 * instead of 18.
 */
const LEFT = [...FIRST, '8–12 from 20.0', '12–15 from 25.0', '15–21 from 40.0'];

// The last two entries are a clip and where it must start. The caption keeps its 12 though the
// takes below it move. The logo gets both moves: the agent's from 18 to 15 and the person's by
// -1.2, which makes 13.8.
test.each<[string, Edit, seen: string[], id: string, start: number]>([
  ['adds a caption', addCaption, LEFT, 'caption', 12],
  ['moves a picture', moveLogo, LEFT, 'logo', 13.8],
  [
    'puts another take first',
    lastFirst,
    [
      ...['0–6 from 40.0', '6–9 from 0.0', '9–11.5 from 4.0', '11.5–14 from 7.5'],
      ...['14–18 from 20.0', '18–21 from 25.0'],
    ],
    'logo',
    15,
  ],
])(
  'pauses that an agent takes out of several takes are gone where the other side %s',
  (_, edit, seen, id, start) => {
    // The second take is moved before its end is set. A move keeps the length, so with the end set
    // to 12 first, the move to 8 would bring that end to 10.
    const film = takesMergedFrom(
      [edit],
      [
        { op: 'set', clip: 'first', value: { timing: { end: 3 } } },
        ...rest('at-4', { start: 3, end: 5.5 }, 4),
        ...rest('at-7', { start: 5.5, end: 8 }, 7.5),
        { op: 'move', clip: 'second', to: 8 },
        { op: 'set', clip: 'second', value: { timing: { end: 12 } } },
        ...rest('at-25', { start: 12, end: 15 }, 25),
        { op: 'move', clip: 'last', to: 15 },
        { op: 'move', clip: 'logo', to: 15 },
      ],
    );
    expect([played(film, false), played(film, true)]).toEqual([seen, seen]);
    expect(startOf(film, id)).toBeCloseTo(start);
  },
);

// The agent's copy does not have the new clip, so the merge has to work out its place. The pauses
// 24–25, 43–44 and 45–45.5 make 2.5 seconds, and 24 becomes 21.5.
test('what somebody puts behind the last take follows it where an agent takes pauses out of that and others', () => {
  const film = takesMergedFrom(
    [does('newClip', { id: 'end', track: 'main', start: 24, end: 26 })],
    [
      { op: 'set', clip: 'second', value: { timing: { end: 14 } } },
      ...rest('at-25', { start: 14, end: 17 }, 25),
      { op: 'move', clip: 'last', to: 17 },
      { op: 'set', clip: 'last', value: { timing: { end: 20 } } },
      ...rest('at-44', { start: 20, end: 21 }, 44),
      ...rest('at-45', { start: 21, end: 21.5 }, 45.5),
    ],
  );
  expect(startOf(film, 'end')).toBeCloseTo(21.5);
});

/**
 * Ten seconds at 1.5 take 6.67, eight at 2 take 4, and six at 1.5 take 4 again.
 */
const FASTER = ['0–6.67 from 0.0', '6.67–10.67 from 20.0', '10.67–14.67 from 40.0'];

// Cutting a piece out of the second take leaves 20–22 and 24–28, which last 1 and 2 seconds at
// double speed. The cut at 4.1 falls 61.5 frames into the faster take, between two frames, and
// must still leave no gap.
test.each<[string, Edit[], seen: string[], logo?: number]>([
  ['puts another one first', [lastFirst], ['0–4 from 40.0', '4–10.67 from 0.0', '10.67–14.67 from 20.0']],
  [
    'deletes the second half of one with its gap',
    [cut('first', 6), ripple('first-rest')],
    ['0–4 from 0.0', '4–8 from 20.0', '8–12 from 40.0'],
  ],
  [
    'cuts a piece out of one',
    [cut('second', 2), cut('second-rest', 4), ripple('second-rest')],
    ['0–6.67 from 0.0', '6.67–7.67 from 20.0', '7.67–9.67 from 24.0', '9.67–13.67 from 40.0'],
  ],
  ['cuts one', [cut('second', 4.1)], FASTER],
  ['moves a picture', [moveLogo], FASTER, 9.467],
])(
  'takes follow each other without gaps where an agent makes them faster and the other one %s',
  (_, edits, seen, logo = 10.667) => {
    const speed = (clip: string, groupSpeed: number) => ({ op: 'set', clip, value: { groupSpeed } });
    const film = takesMergedFrom(edits, [
      ...[speed('first', 1.5), speed('second', 2), speed('last', 1.5)],
      // Agents write no more decimals.
      { op: 'move', clip: 'second', to: 6.667 },
      { op: 'move', clip: 'last', to: 10.667 },
      { op: 'move', clip: 'logo', to: 10.667 },
    ]);
    expect([played(film, false), played(film, true)]).toEqual([seen, seen]);
    expect(startOf(film, 'logo')).toBeCloseTo(logo);
  },
);

test('what follows a take makes room where somebody chooses that it ends later', () => {
  const [base, mine, theirs] = [new Copy(takes), new Copy(takes), new Copy(takes)];
  // The second take lasts eight seconds, so the last one follows at end + 8 and each side's own
  // film has no gaps.
  const endFirst = (end: number) => [
    { op: 'set', clip: 'first', value: { timing: { end } } },
    { op: 'move', clip: 'second', to: end },
    { op: 'move', clip: 'last', to: end + 8 },
  ];
  mine.patch(...endFirst(4));
  theirs.patch(...endFirst(6));
  const { project, conflicts } = mergedIn('saved', [base, mine, theirs]);
  const [{ path, remote }] = conflicts as [(typeof conflicts)[number]];
  // Only one value is chosen, but the takes behind it have to follow: the second starts at 6
  // rather than 4, the last at 14 rather than 12.
  const chosen = opened(withChoice(project, path, remote));
  const seen = ['0–6 from 0.0', '6–14 from 20.0', '14–20 from 40.0'];
  expect([played(chosen, false), played(chosen, true)]).toEqual([seen, seen]);
});

// The change to the sound keeps the whole take, and the deletion is left as the one conflict. The
// last take has to be back at 18, although the other side moved it to 10, or the two would
// overlap.
test('a deleted take is between the others where somebody else has made it quieter', () => {
  const [base, mine, theirs] = [new Copy(takes), new Copy(takes), new Copy(takes)];
  mine.patch({ op: 'set', clip: 'second-film-audio', value: { video: { volume: 0.5 } } });
  theirs.patch({ op: 'remove', clip: 'second', cascade: true }, { op: 'move', clip: 'last', to: 10 });
  const { project, conflicts } = mergedIn('saved', [base, mine, theirs]);
  const seen = ['0–10 from 0.0', '10–18 from 20.0', '18–24 from 40.0'];
  expect(played(opened(project), false)).toEqual(seen);
  expect(conflicts).toMatchObject([{ path: ['layers', 'second'] }]);
});

test('the gap of a deleted take is closed though somebody else has cut its sound', () => {
  // Unlike a change of volume, a cut does not hold the deletion up, and nobody is asked. Both
  // halves of the sound have to go, or the comparison of what is heard would fail.
  const film = takesMergedFrom(
    [cut('second-film-audio', 24)],
    [
      { op: 'remove', clip: 'second', cascade: true },
      { op: 'move', clip: 'last', to: 10 },
    ],
  );
  const seen = ['0–10 from 0.0', '10–16 from 40.0'];
  expect([played(film, false), played(film, true)]).toEqual([seen, seen]);
});

test.each<[string, Parameters<typeof person>, string[]]>([
  ['moves that', ['move', { clip: 'talk', by: 2 }], ['2–26 from 0.0']],
  ['makes that faster', ['groupSpeed', { clip: 'talk', speed: 2 }], ['0–12 from 0.0']],
  ['ends that earlier', ['trimGroup', { clip: 'talk', edge: 'end', to: 20 }], ['0–20 from 0.0']],
])(
  'a film and its sound stay together where one leaves their group, and the other side %s',
  (_, work, wanted) => {
    // Tries the picture and the sound in turn, so it must not matter which of the two leaves.
    for (const clip of ['film', 'film-audio']) {
      const parting = [does('leave', { clip }), does('join', { clip, group: 'other' })];
      // Each edit is tried by itself on fresh copies. The clip joins the other group straight from
      // its own, without leaving first.
      for (const edit of parting) {
        const [base, mine, theirs] = [new Copy(placed), new Copy(placed), new Copy(placed)];
        edit(mine);
        run(theirs, { ...person(...work), side: 'remote' });
        const film = opened(mergedIn('saved', [base, mine, theirs]).project);
        expect([played(film, false), played(film, true)]).toEqual([wanted, wanted]);
      }
    }
  },
);

test('the film is heard as it is seen, whatever somebody else does to it', () => {
  const edits =
    'cut,cutOut,move,reorder,trimGroup,groupSpeed,remove,duplicate,group,ungroup,join,leave'.split(',');
  for (let seed = 1; seed <= 60; seed++) {
    // The seed fixes the kind of edit, its plan and the form of the parts, so a failure can be
    // repeated from the seed in the message.
    const random = randomSource(seed);
    const [base, mine, theirs] = [new Copy(placed), new Copy(placed), new Copy(placed)];
    const kind = random.pick(edits);
    try {
      run(mine, person(kind, kinds[kind]!.plan(mine, random)));
    } catch {
      // Nothing here can be edited so.
      continue;
    }
    // They want it so.
    if (`${played(mine.film, true)}` !== `${played(mine.film, false)}`) continue;
    leave(random.chance(0.5), [0, 4], [6, 10], [19, 24])(theirs);
    const film = opened(mergedIn('saved', [base, mine, theirs]).project);
    expect(played(film, true), `seed ${seed}, ${kind}`).toEqual(played(film, false));
  }
});
