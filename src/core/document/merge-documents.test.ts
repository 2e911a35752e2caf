/*
 * Merges two edited copies of one document against their common base and checks the merged project
 * and the conflicts left to choose from. The arguments are base, local side, remote side; where
 * both changed the same thing, the local value stands and the remote one is offered as a conflict.
 * withChoice then applies a conflict's remote value to the merged project. The cases build small
 * documents with `set` and cover clip times, deletions, cuts made on one side, and lists of
 * markers and fonts.
 */
import { describe, expect, test } from 'vitest';
import { mergeDocuments, withChoice } from './merge-documents.ts';
import { valueAt, withValueAt } from './project-merge.ts';

/**
 * An effect over seconds 0 to 4, tied to its clip by `clipId` and not by its place in a track.
 */
const range = (id: string, clipId: string) => ({ id, clipId, start: 0, end: 4, effect: { preset: 'shake' } });
/**
 * `start` and `end` are the place on the timeline, `from` and `to` the part of the nine-second
 * film that is shown. By default the film plays from its beginning for as long as the clip lasts.
 */
const film = (start: number, end: number, from = 0, to = end - start) => ({
  ...{ id: 'a', trackId: 'top', timing: { start, end } },
  video: { duration: 9, start: from, end: to, speed: 1, volume: 1 },
});
const base = {
  layers: [film(0, 4), { id: 'b', trackId: 'low', timing: { start: 0, end: 4 } }],
  tracks: [
    { id: 'low', effectTracks: [{ id: 'lane-b', effects: [range('range-b', 'b')] }] },
    { id: 'top', name: 'Mine', effectTracks: [{ id: 'lane-a', effects: [range('range-a', 'a')] }] },
  ],
};
/**
 * Steps of a path name list entries by id. The tests count on the given document staying
 * unchanged, since `base` is used again after every call.
 */
const set = <T>(document: T, path: string[], value: unknown): T => withValueAt(document, path, value);

describe('the times of a clip', () => {
  test('come from one side, and are offered as one', () => {
    // Trimming sets the clip's end and the film's end to 3, while the other side moves the clip to
    // 1–5. Mixing the two field by field could give a clip that neither side made.
    const trimmed = set(base, ['layers', 'a'], film(0, 3));
    const moved = set(base, ['layers', 'a'], { ...film(1, 5), name: 'theirs' });
    const { project, conflicts } = mergeDocuments(base, trimmed, moved);
    expect(valueAt(project, ['layers', 'a'])).toEqual({ ...film(0, 3), name: 'theirs' });
    // `$times` is no real field: it stands for timeline and film times together, so one choice
    // swaps them all. The new name is no part of it and survives either way.
    expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'a', '$times']]);
    const chosen = withChoice(project, conflicts[0]!.path, conflicts[0]!.remote);
    expect(valueAt(chosen, ['layers', 'a'])).toEqual({ ...film(1, 5), name: 'theirs' });
  });

  test('belong to the part of its way that a film shows since it was cut in a transition', () => {
    // `after` changes along with the times: it is 2 for the moved clip and 3 for the trimmed one,
    // and must follow whichever times win.
    const part = (start: number, end: number, after: number) => ({
      ...film(start, end),
      motion: { before: 0, after },
    });
    const cut = set(base, ['layers', 'a'], part(0, 4, 2));
    const moved = set(base, ['layers', 'a'], part(1, 5, 2));
    const trimmed = set(base, ['layers', 'a'], part(0, 3, 3));
    const { project, conflicts } = mergeDocuments(cut, moved, trimmed);
    expect(valueAt(project, ['layers', 'a'])).toEqual(part(1, 5, 2));
    const chosen = withChoice(project, conflicts[0]!.path, conflicts[0]!.remote);
    expect(valueAt(chosen, ['layers', 'a'])).toEqual(part(0, 3, 3));
  });

  test('are no conflict where one side left them alone', () => {
    // The volume lies in the same `video` record as the film's times but does not count as one of
    // them.
    const louder = set(base, ['layers', 'a', 'video', 'volume'], 0.5);
    const { project, conflicts } = mergeDocuments(base, louder, set(base, ['layers', 'a'], film(1, 5)));
    expect(conflicts).toEqual([]);
    expect(valueAt(project, ['layers', 'a'])).toMatchObject({
      timing: { start: 1, end: 5 },
      video: { volume: 0.5 },
    });
  });
});

test('a range that both sides have cut shows the part of its motion that belongs to its time', () => {
  const path = ['tracks', 'top', 'effectTracks', 'lane-a', 'effects', 'range-a'];
  // One side cuts a second from the start, the other a second from the end. The local range is
  // expected whole, with start 1, end 4 and its own motion; neither the end of 3 nor the `after`
  // of 1 is mixed in.
  const begun = { ...range('range-a', 'a'), start: 1, motion: { before: 1, after: 0 } };
  const ended = { ...range('range-a', 'a'), end: 3, motion: { before: 0, after: 1 } };
  const { project } = mergeDocuments(base, set(base, path, begun), set(base, path, ended));
  expect(valueAt(project, path)).toEqual(begun);
});

describe('a clip that the other side deleted', () => {
  // The other side removed clip `a` and also its track `top`, with the effects on it.
  const without = { layers: base.layers.slice(1), tracks: base.tracks.slice(0, 1) };

  // In the second case the clip record itself is untouched: a new effect that names the clip is
  // enough to count as work on it.
  test.each([
    ['moved', set(base, ['layers', 'a'], film(1, 4))],
    [
      'gave an effect',
      set(base, ['tracks', 'top', 'effectTracks', 'lane-a', 'effects', 'new'], range('new', 'a')),
    ],
  ])('stays with its effects and its track when the person %s', (_name, mine) => {
    const { project, conflicts } = mergeDocuments(base, mine, without as typeof base);
    expect(project).toEqual(mine);
    expect(conflicts).toMatchObject([{ path: ['layers', 'a'], remote: undefined }]);
    // Choosing undefined carries out the deletion, which must also take every effect that names
    // the clip.
    const chosen = withChoice(project, conflicts[0]!.path, undefined);
    expect(chosen.layers.map(({ id }) => id)).toEqual(['b']);
    expect(JSON.stringify(chosen.tracks)).not.toContain('"clipId":"a"');
  });

  test('goes with all that it had when nobody works on it', () => {
    // Only `b` was edited here, so the deletion of `a` goes through without a conflict.
    const mine = set(base, ['layers', 'b', 'name'], 'mine');
    const { project, conflicts } = mergeDocuments(base, mine, without as typeof base);
    expect([project.layers.length, project.tracks.length, conflicts]).toEqual([1, 1, []]);
  });

  test('stays with its group', () => {
    const group = {
      layers: [
        { id: 'g', group: true },
        { id: 'm', groupId: 'g' },
        { id: 'n', groupId: 'g' },
      ],
    };
    // Only `m` is edited, yet the group `g` and the untouched member `n` must come back too.
    const mine = set(group, ['layers', 'm', 'name'], 'mine');
    expect(mergeDocuments(group, mine, { layers: [] }).project).toEqual(mine);
  });
});

describe('a change of a clip that the other side cuts meanwhile', () => {
  const text = (content: string, color = '#ffffff') => ({ content, color });
  const whole = {
    layers: [{ ...film(0, 4), name: 'a', text: text('Hello') }],
    tracks: [{ id: 'top', effectTracks: [{ id: 'lane', effects: [range('range', 'a')] }] }],
  };
  // `motion` says how much of the original four seconds lies outside the piece. The piece from 0
  // to 1 has 0 before and 3 after, the one from 1 to 4 has 1 before and 0 after.
  const piece = (id: string, clipId: string, start: number, end: number) => ({
    ...{ ...range(id, clipId), start, end },
    motion: { before: start, after: 4 - end },
  });
  // The first part keeps the ids `a` and `range`. The second part and its effect get new ones, so
  // the merge has to find out by itself that they stem from the same clip.
  const cut = {
    layers: [
      { ...whole.layers[0]!, ...film(0, 1) },
      { ...whole.layers[0]!, ...film(1, 4, 1, 4), id: 'b', name: 'a 2' },
    ],
    tracks: [
      {
        id: 'top',
        effectTracks: [{ id: 'lane', effects: [piece('range', 'a', 0, 1), piece('rest', 'b', 1, 4)] }],
      },
    ],
  };
  // Four changes to the uncut clip: text, name, volume and the preset of its effect.
  let changed = set(whole, ['layers', 'a', 'text'], text('Bye', '#ff0000'));
  changed = set(changed, ['layers', 'a', 'name'], 'theirs');
  changed = set(changed, ['layers', 'a', 'video', 'volume'], 0.5);
  const effects = ['tracks', 'top', 'effectTracks', 'lane', 'effects'];
  changed = set(changed, [...effects, 'range', 'effect'], { preset: 'float' });

  // Both argument orders must give the same result, as neither side contradicts the other.
  test.each([
    ['the person', cut, changed],
    ['the agent', changed, cut],
  ])('reaches all parts where %s cuts, and only once', (_, local, remote) => {
    const { project, conflicts } = mergeDocuments<object>(whole, local, remote);
    const at = (...path: string[]) => valueAt(project, path);
    expect(conflicts).toEqual([]);
    // The second part takes over the text and the volume but keeps the name "a 2" that the cut
    // gave it. The new name reaches the first part only.
    expect(at('layers', 'b')).toEqual({
      ...cut.layers[1],
      text: text('Bye', '#ff0000'),
      video: { ...cut.layers[1]!.video, volume: 0.5 },
    });
    expect(at('layers', 'a')).toMatchObject({
      name: 'theirs',
      timing: { start: 0, end: 1 },
      text: text('Bye', '#ff0000'),
    });
    expect([at(...effects, 'range', 'effect'), at(...effects, 'rest', 'effect')]).toEqual([
      { preset: 'float' },
      { preset: 'float' },
    ]);
    // Merging the result with the same remote side once more must change nothing.
    expect(mergeDocuments<object>(whole, project, remote).project).toEqual(project);
    // A save whose answer was lost comes again.
    expect(mergeDocuments<object>(whole, local, project)).toEqual({ project, conflicts: [] });
  });

  test('is the only one where an effect lies in a later part as a whole', () => {
    const lane = ['tracks', 'top', 'effectTracks', 'lane', 'effects'];
    // From 3 to 4 the effect lies wholly within the second part, so the cut does not split it:
    // `late` on `a` is gone and `late part` on `b` takes its place. The new preset must land there
    // without bringing `late` back.
    const late = { ...range('late', 'a'), start: 3 };
    const two = set(whole, [...lane, 'late'], late);
    const parted = set(cut, [...lane, 'late part'], { ...late, id: 'late part', clipId: 'b' });
    const other = set(two, [...lane, 'late', 'effect'], { preset: 'float' });
    const wanted = set(parted, [...lane, 'late part', 'effect'], { preset: 'float' });
    expect(mergeDocuments<object>(two, parted, other)).toEqual({ project: wanted, conflicts: [] });
    expect(mergeDocuments<object>(two, other, parted)).toEqual({ project: wanted, conflicts: [] });
  });

  test('gives a part another film only where that is long enough', () => {
    // The new film ends at 4 or at its own length, whichever comes first.
    const replaced = (duration: number) => {
      const video = { ...film(0, 4).video, duration, end: Math.min(4, duration) };
      return set(set(whole, ['layers', 'a', 'src'], 'new.mp4'), ['layers', 'a', 'video'], video);
    };
    const part = (duration: number) =>
      valueAt(mergeDocuments<object>(whole, cut, replaced(duration)).project, ['layers', 'b']);
    // The second part shows seconds 1 to 4 of the film. Five seconds of new film cover that; three
    // do not, so this part keeps its old source.
    expect(part(5)).toEqual({
      ...cut.layers[1],
      src: 'new.mp4',
      video: { ...cut.layers[1]!.video, duration: 5 },
    });
    expect(part(3)).toEqual(cut.layers[1]);
  });

  test('stays with the first part where it was made after the cut', () => {
    // This side already contains the cut, so its new text was meant for `a` alone and `b` keeps
    // "Hello".
    const later = set(cut, ['layers', 'a', 'text'], text('Bye'));
    expect(mergeDocuments<object>(whole, cut, later).project).toEqual(later);
  });

  test('leaves alone what the person has changed of a part', () => {
    // Text merges field by field: the part's own content stays, while the color, which was not
    // changed there, comes from the other side.
    const own = set(cut, ['layers', 'b', 'text'], text('Mine'));
    const { project } = mergeDocuments<object>(whole, own, changed);
    expect(valueAt(project, ['layers', 'b', 'text'])).toEqual(text('Mine', '#ff0000'));
  });
});

test('the first records that each side adds to a list are all kept', () => {
  // `base` has no marker list at all, so both sides create one. The local record comes first.
  const [mine, theirs] = ['one', 'two'].map((id) => ({ ...base, markers: [{ id, time: 1 }] }));
  const { project, conflicts } = mergeDocuments<object>(base, mine!, theirs!);
  expect(project).toMatchObject({ markers: [{ id: 'one' }, { id: 'two' }] });
  expect(conflicts).toEqual([]);
});

test('a font stays that one side let go of while the other gave it to a text', () => {
  const [a, b] = ['a', 'b'].map((name) => ({ id: `userfont-${name}`, name, src: `media/${name}.ttf` }));
  const document = (fontFamily: string, ...fonts: unknown[]) => ({
    layers: [{ id: 'a', text: { content: 'a', fontFamily } }],
    fonts,
  });
  // The side that let go has no fonts left. Font `a` must return because a text now uses it; `b`,
  // which no text uses, stays deleted.
  const [before, used, gone] = [document('serif', a, b), document('userfont-a', a, b), document('serif')];
  for (const [mine, theirs] of [
    [used, gone],
    [gone, used],
  ] as const)
    expect(mergeDocuments(before, mine, theirs).project).toEqual(document('userfont-a', a));
});
