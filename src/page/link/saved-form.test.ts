/*
 * Checks how `inOneForm` brings three versions of a film, `base`, `disk` and `proposal`, into one
 * form, so that a three-way merge finds real changes only. Most tests write a short document by
 * hand, get the editor's form of it from `savedFilm`, and make each side's change with
 * `applyPatch`. Some then compare the forms themselves; the others hand the three sides on to
 * `mergeFilms` and expect the merged film without conflicts. Two tests leave `inOneForm` out and
 * look at what `applyPatch` makes of effects. Where a document goes through JSON, it loses its
 * undefined keys, as it would on the way through a file.
 */
import { expect, test } from 'vitest';
import { applyPatch } from '#core/agent/patch.ts';
import { inOneForm } from '#core/agent/saved-form.ts';
import { validateProjectStructure } from '#core/document/project-validation.ts';
import { randomSource } from '#core/document/testing.ts';
import type { StoredProject } from '#core/files/package.ts';
import { setLocale } from '#core/language/i18n.ts';
import { registerRemote, releaseMedia } from '#core/media/media-store.ts';
import { mergeFilms } from '#core/merge/merge-documents.ts';
import { measured, opened } from './testing/documents.ts';
import { filmDifference } from './testing/film-difference.ts';
import { savedFilm, shortFilm } from './testing/films.ts';

test('an agent’s short document is written out just as the editor saves it', () => {
  // The seed is the only thing that differs between rounds, so the number of a failing round is
  // enough to build its film again.
  for (let seed = 0; seed < 30; seed++) {
    const short = shortFilm(randomSource(seed));
    const clip = { id: 'new', src: 'new.png', timing: { start: 20, end: 21 } };
    // `changed` alters a clip that the disk knows, and `added` brings one that it has never seen.
    // They are kept apart because the first can borrow what the editor has filled in, and the
    // second can't.
    const [changed, added] = [
      { op: 'set', clip: short.layers![0]!.id, value: { visible: false, timing: { start: 1 } } },
      { op: 'add', clip },
    ].map((operation) => JSON.parse(JSON.stringify(applyPatch(short, operation).project)) as StoredProject);
    // The name is put on the disk's side alone. The proposal below is still expected to carry it:
    // without it, a merge would take the missing name for one that the agent had removed.
    const disk = { ...savedFilm(short), name: 'Film' };
    const { base, proposal } = inOneForm({ base: short, disk, proposal: changed! });
    expect(base).toEqual(disk);
    expect(proposal).toEqual({ ...savedFilm(changed!), name: 'Film' });
    // The editor hasn't seen the new file yet. In which order sounds lie changes nothing.
    const { layers } = inOneForm({ base: short, disk, proposal: added! }).proposal;
    // Sets compare their members without regard to order. The new clip names no track and is
    // expected on one with its own id, `new`.
    expect(new Set(layers)).toEqual(new Set([...disk.layers!, { ...clip, trackId: 'new' }]));
    // Whoever writes the film anew in a few words has not taken away what the editor adds.
    for (const proposal of [short, { ...disk, version: undefined }]) {
      // The list of assets is the one thing taken from the proposal as it stands. For a short film
      // without such a list this is undefined, which `toEqual` treats like a missing key.
      const assets = (proposal as StoredProject).assets;
      expect(inOneForm({ base: disk, disk, proposal }).proposal).toEqual({ ...disk, assets });
      // The same with the roles exchanged: now the file on the disk is the one in few words, and
      // it has to be filled up from the others.
      expect(inOneForm({ base: disk, disk: proposal, proposal: disk }).disk).toEqual({ ...disk, assets });
      // Here the disk has lost its clips, tracks and assets, so what the proposal leaves out can
      // only come from the base.
      const emptied = { ...disk, layers: [], tracks: [], assets: [] };
      expect(inOneForm({ base: disk, disk: emptied, proposal }).proposal).toEqual({ ...disk, assets });
    }
  }
});

// The agent's addition is in the base, the editor has saved it since, and the proposal is the film
// from before it. The base has to take on the disk's form, or the editor's own fillings would look
// like changes made on the disk.
test('what an agent has added to a saved film is written out just as the editor saves it next', () => {
  for (let seed = 0; seed < 30; seed++) {
    const saved = savedFilm(shortFilm(randomSource(seed)));
    const effect = { id: 'new', at: 0, duration: 1, effect: { preset: 'zoom' } };
    const line = { id: 'line', text: { content: 'Line' }, timing: { start: 0, end: 1 } };
    for (const operation of [
      { op: 'add', to: saved.layers![0]!.id, effect },
      { op: 'add', clip: line },
    ]) {
      const { project } = applyPatch(saved, operation);
      const base = JSON.parse(JSON.stringify(project)) as StoredProject;
      const disk = savedFilm(base);
      const written = inOneForm({ base, disk, proposal: saved });
      expect(written.base).toEqual(disk);
      // The proposal lacks the addition and has to stay that way. If it were filled in from the
      // base, the agent's removal would be lost.
      expect(written.proposal).toEqual(saved);
    }
  }
});

// The title runs from 0 to 4.5 and the box from 0 to 6. The cases cut an end, move a clip and
// change its length at once (6 to 10 is 4 seconds, not 4.5), cut a beginning, move the box with
// its inner clip, and double the group's speed.
test.each([
  { clip: 'title', value: { timing: { end: 2.5 } } },
  { clip: 'title', value: { timing: { start: 6, end: 10 } } },
  { clip: 'box', value: { timing: { start: 1 } } },
  { clip: 'box', value: { timing: { start: 12, end: 13 } } },
  { clip: 'box', value: { groupSpeed: 2 } },
])('%j does the same to effects without times of their own as once the editor has saved them', (change) => {
  // The first effect has a fixed place, 0.5 to 1.5 in its clip. The second has neither `at` nor
  // `duration`, so its range has to follow from the clip, also after the clip has changed.
  const effects = [{ at: 0.5, duration: 1, effect: 'blur' }, { effect: 'rotate' }];
  const short = {
    layers: [
      { id: 'title', text: { content: 'Hello' }, timing: { start: 0, end: 4.5 }, effects },
      { id: 'box', group: true, timing: { start: 0, end: 6 }, effects },
      { id: 'inner', src: 'a.png', groupId: 'box', timing: { start: 0, end: 6 }, effects },
    ],
  } as unknown as StoredProject;
  // One change is made twice, to the short document and to its saved form. Both results are opened
  // before they are compared, as the raw documents differ in how much they spell out.
  const [written, saved] = [short, savedFilm(short)].map((document) => {
    const { project } = applyPatch(document, { op: 'set', ...change });
    return opened(JSON.parse(JSON.stringify(project)));
  });
  expect(filmDifference(saved!, written!)).toBeUndefined();
});

test.each(['float', 'enter', 'exit'])(
  'an agent may go on with a film on which “%s” lasts longer than that',
  (effect) => {
    const film = { id: 'film', src: 'a.mp4', video: { start: 1, end: 2 } };
    // Seconds 1 to 2 of the source leave one second of film. An effect of one second at 0.5 would
    // run on to 1.5, past the end, and one at 2 begins when the clip is already over.
    for (const at of [0.5, 2]) {
      const layers = [{ ...film, effects: [{ at, duration: 1, effect }] }];
      const short = { layers } as unknown as StoredProject;
      // A marker has nothing to do with the clip, so a failure here comes from how the patch
      // handles an effect that was there before.
      const { project } = applyPatch(measured(short), { op: 'add', marker: { time: 0 } });
      expect(validateProjectStructure(project).errors).toEqual([]);
      const [before, after] = [short, project].map((document) =>
        opened(JSON.parse(JSON.stringify(document))),
      );
      expect(after!.tracks).toEqual(before!.tracks);
    }
  },
);

test('a picture without a name is called as in the library, and not after its content', () => {
  const src = `media/${'a'.repeat(64)}.png`;
  const saved = savedFilm({ layers: [{ id: 'a', src: 'a.png' }] } as unknown as StoredProject);
  // The path is exchanged in the text of the whole document, so that no place goes on naming the
  // old file while the library below knows only the new one.
  const disk = JSON.parse(JSON.stringify(saved).replaceAll('a.png', src)) as StoredProject;
  disk.assets = [{ id: 'sea', name: 'Sea.png', src }] as typeof disk.assets;
  const short = { layers: [{ id: 'a', src }], assets: disk.assets } as unknown as StoredProject;
  // The short clip has a path and no name. The name has to be found by that path among the assets,
  // or the long file name would stand in for it.
  expect(inOneForm({ base: disk, disk, proposal: short }).proposal.layers).toMatchObject([
    { name: 'Sea.png' },
  ]);
});

test('a picture that an agent has put in the place of another one has no size until the editor opens it', () => {
  // Each result goes through JSON, so that a key set to undefined is really absent, as it is for a
  // reader of the file.
  const after = (document: StoredProject, operation: object) =>
    JSON.parse(JSON.stringify(applyPatch(document, operation).project)) as StoredProject;
  const card = { id: 'card', src: 'a.png', timing: { start: 0, end: 2 } };
  const saved = savedFilm({ layers: [card] } as unknown as StoredProject);
  const base = after(saved, { op: 'set', clip: 'card', value: { src: 'b.png' } });
  const emptied = after(base, { op: 'remove', clip: 'card' });
  const longer = after(base, { op: 'set', clip: 'card', value: { timing: { end: 3 } } });
  // The disk no longer has the clip, and the base got `b.png` by a patch. The size of `a.png` must
  // not come back for a picture that it doesn't belong to.
  expect(inOneForm({ base, disk: emptied, proposal: longer }).proposal.layers![0]).not.toHaveProperty(
    'dimensions',
  );
  const disk = savedFilm(base);
  // The proposal has removed the clip, but the base must still take on what the editor has saved
  // for it. Otherwise the disk would seem to have changed a clip that the agent deleted, and that
  // is a conflict.
  expect(inOneForm({ base, disk, proposal: emptied }).base).toEqual(disk);
});

test('nobody has to choose where an agent puts out more of a short film than its old length', () => {
  const clip = { id: 'a', src: 'a.png', timing: { start: 0, end: 2 } };
  const short = { duration: 2, layers: [clip] } as unknown as StoredProject;
  // The short film names no output, while the disk puts out 0 to 2, which is its whole duration.
  // That range must not count as somebody's choice, or it would stand against the agent's 0 to 4.
  const [disk, output] = [
    { ...savedFilm(short), output: { start: 0, end: 2 } },
    { start: 0, end: 4 },
  ];
  const longer = { ...short, output, layers: [{ ...clip, timing: output }] } as StoredProject;
  const sides = inOneForm({ base: short, disk, proposal: longer });
  expect(mergeFilms(sides.base, sides.disk, sides.proposal)).toMatchObject({
    project: { output },
    conflicts: [],
  });
});

test('the names that the editor has given in another language are no change', () => {
  const shake = { id: 'shake', at: 0, duration: 1, effect: { preset: 'shake' } };
  const clip = { id: 'a', src: 'a.png' };
  const short = { layers: [{ ...clip, effects: [shake] }] } as unknown as StoredProject;
  const saved = savedFilm({ layers: [clip] } as unknown as StoredProject);
  // The effect arrives once in a short document and once in a saved one that an agent has patched.
  // Neither base has the lane's name yet, so it has to come from the disk.
  for (const base of [short, applyPatch(saved, { op: 'add', to: 'a', effect: shake }).project]) {
    // The disk is written in English and read in Korean. A name made up anew while reading would
    // differ from the one on the disk.
    setLocale('en');
    const disk = savedFilm(base);
    setLocale('ko');
    // Makes sure that the disk does hold an English name. Without one, the comparison after it
    // would prove nothing about languages.
    expect(disk.tracks![0]!.effectTracks![0]!.name).toBe('Effect track 1');
    expect(inOneForm({ base, disk, proposal: base }).base).toEqual(disk);
  }
});

test('a film with scenes and a font of its own is written out, too', () => {
  const src = registerRemote('media/letters.woff2', { type: 'font/woff2', size: 0 });
  const fonts = [{ id: 'userfont-letters', name: 'Letters', src }];
  const scenes = [{ id: 'scene', name: 'Opening', start: 0, end: 4 }];
  const clip = { id: 'a', src: 'a.png', sceneId: 'scene', timing: { start: 0, end: 4 } };
  const short = { layers: [clip], scenes, fonts } as unknown as StoredProject;
  const { project } = applyPatch(short, { op: 'set', clip: 'a', value: { placement: { x: 20 } } });
  const disk = { ...savedFilm(short), name: 'Film' };
  // The service only reads documents.
  releaseMedia(src);
  // The font has been released by now, so the forms have to be found without its entry in the
  // media store. The name from the disk and the agent's new place must both survive the merge.
  const sides = inOneForm({ base: short, disk, proposal: project });
  expect(mergeFilms(sides.base, sides.disk, sides.proposal)).toMatchObject({
    project: { name: 'Film', layers: [{ placement: { x: 20 } }] },
    conflicts: [],
  });
});

test('an agent’s work meets nothing of the person’s who has deleted a group', () => {
  const time = { timing: { start: 0, end: 4 } };
  const clip = { id: 'a', src: 'a.png', ...time };
  const box = { id: 'box', group: true, ...time };
  const short = { layers: [clip, box, { ...clip, id: 'b', groupId: 'box' }] } as unknown as StoredProject;
  const effect = { id: 'shake', at: 0, duration: 1, effect: { preset: 'shake' } };
  const base = applyPatch(savedFilm(short), { op: 'add', to: 'a', effect }).project;
  // `cascade` takes `b` along, which lies in the box. The agent has only moved `a`, so neither `b`
  // nor the box may appear changed on its side, or their deletion would meet a conflict.
  const disk = savedFilm(applyPatch(base, { op: 'remove', clip: 'box', cascade: true }).project);
  const proposal = applyPatch(base, { op: 'set', clip: 'a', value: { placement: { x: 20 } } }).project;
  const sides = inOneForm({ base, disk, proposal });
  const { project, conflicts } = mergeFilms(sides.base, sides.disk, sides.proposal);
  expect(conflicts).toEqual([]);
  // `toMatchObject` ignores further keys but not further items, so this also proves that `b` and
  // the box are gone.
  expect(project.layers).toMatchObject([{ id: 'a', placement: { x: 20 } }]);
});

test('nobody has to choose for a new text that one agent deletes and another one sees on another canvas', () => {
  const saved = savedFilm({ layers: [{ id: 'a', src: 'a.png' }] } as unknown as StoredProject);
  const text = { id: 'text', text: { content: 'Sea' }, timing: { start: 0, end: 1 } };
  const { project: base } = applyPatch(saved, { op: 'add', clip: text });
  // Only the canvas differs from the base. If the text came out otherwise for the new size than in
  // the base, its deletion on the disk would meet a change.
  const proposal = { ...base, width: 1080, height: 1080 };
  const sides = inOneForm({ base, disk: saved, proposal });
  const { project, conflicts } = mergeFilms<object>(sides.base, sides.disk, sides.proposal);
  expect(conflicts).toEqual([]);
  expect(project).toMatchObject({ width: 1080, layers: [{ id: 'a' }] });
});

test('agents can work at once on clips without ids', () => {
  const text = (content: string, start: number) => ({ text: { content }, timing: { start, end: start + 3 } });
  const [one, two, three] = [text('One', 0), text('Two', 3), text('Three', 6)] as const;
  const [hello, late] = [text('Hello', 9), { ...three, text: { content: 'Third' } }];
  const base = { layers: [one, two, three] } as unknown as StoredProject;
  const patched = (operation: object) => applyPatch(base, operation).project.layers;
  // Without ids, clips have to be recognized by what they hold. In the first case `hello` stands
  // in front, and going by position would take it for `One`. The other cases delete a clip, append
  // a different one on each side, append the same one on both, which may appear only once, and
  // change two clips by patches that address them by position, as `layer-1` and `layer-3`.
  for (const [mine, theirs, wanted] of [
    [[hello, one, two, three], [one, two, late], 'Hello 9, One 0, Two 3, Third 6'],
    [[two, three], [one, two, late], 'Two 3, Third 6'],
    [[one, two, three, hello], [one, two, three, text('Bye', 12)], 'One 0, Two 3, Three 6, Hello 9, Bye 12'],
    [[one, two, three, hello], [one, two, late, hello], 'One 0, Two 3, Third 6, Hello 9'],
    [
      patched({ op: 'set', clip: 'layer-1', value: { text: 'First' } }),
      patched({ op: 'move', clip: 'layer-3', by: 1 }),
      'First 0, Two 3, Three 7',
    ],
  ] as const) {
    const [disk, proposal] = [mine, theirs].map((layers) => ({ layers }) as unknown as StoredProject);
    const sides = inOneForm({ base, disk: disk!, proposal: proposal! });
    const { project, conflicts } = mergeFilms(sides.base, sides.disk, sides.proposal);
    expect(conflicts).toEqual([]);
    expect(project.layers!.map((clip) => `${clip.text!.content} ${clip.timing!.start}`).join(', ')).toBe(
      wanted,
    );
  }
});

test('a clip to which an agent gives no id is one more in a saved film, whoever was first', () => {
  const saved = savedFilm({ layers: [{ id: 'a', src: 'a.png' }] } as unknown as StoredProject);
  const line = { text: { content: 'Line' }, timing: { start: 0, end: 1 } };
  const added = { ...saved, layers: [...saved.layers!, line] } as StoredProject;
  const moved = applyPatch(saved, { op: 'set', clip: 'a', value: { placement: { x: 20 } } }).project;
  // Each side comes first once. The new line must get the same id both times, `layer-2` after its
  // place in the list, and must not be taken for the saved clip.
  for (const [disk, proposal] of [
    [moved, added],
    [added, moved],
  ] as const) {
    const sides = inOneForm({ base: saved, disk, proposal });
    const { project, conflicts } = mergeFilms(sides.base, sides.disk, sides.proposal);
    expect(conflicts).toEqual([]);
    expect(project.layers).toMatchObject([
      { id: 'a', placement: { x: 20 } },
      { id: 'layer-2', ...line },
    ]);
  }
});

test('what an agent leaves out of a saved clip, since only the editor fills it in, is nobody’s wish', () => {
  const saved = savedFilm({ layers: [{ id: 'a', src: 'a.png' }] } as unknown as StoredProject);
  // Takes the size out of the saved clip, as an agent does who writes only what it knows.
  const { dimensions: _, ...clip } = saved.layers![0]!;
  const size = { width: 640, height: 360 };
  const [short, sized] = [clip, { ...clip, dimensions: size }].map(
    (written) => ({ ...saved, layers: [written] }) as StoredProject,
  );
  // A missing size is no deletion. If it were, it would stand against the 640 by 360 of the other
  // side, whichever of the two is on the disk.
  for (const [disk, proposal] of [
    [short!, sized!],
    [sized!, short!],
  ] as const) {
    const sides = inOneForm({ base: saved, disk, proposal });
    const { project, conflicts } = mergeFilms(sides.base, sides.disk, sides.proposal);
    expect(conflicts).toEqual([]);
    expect(project.layers).toMatchObject([{ dimensions: size }]);
  }
});

test('an agent may write a saved film anew with an effect on the lane of a picture that the editor hasn’t seen', () => {
  const disk = savedFilm({ layers: [{ id: 'a', src: 'a.png' }] } as unknown as StoredProject);
  const picture = { id: 'new', src: 'new.png', timing: { start: 0, end: 2 } };
  const range = { id: 'shake', start: 0, end: 1, effect: { preset: 'shake' }, enabled: true };
  const lane = { id: 'fx', name: 'Effects', effects: [{ ...range, clipId: 'new' }] };
  // The new picture has no effects of its own; its shake lies on a lane and points to it by
  // `clipId`.
  const proposal = {
    layers: [...disk.layers!, picture],
    tracks: [...disk.tracks!, { id: 'new', name: 'New', effectTracks: [lane] }],
  } as unknown as StoredProject;
  const { layers } = inOneForm({ base: disk, disk, proposal }).proposal;
  // The effect has moved from the lane to its clip and lost the `clipId`, which says nothing new
  // there. The clip starts at 0, so the range reads the same in its time as in the film's.
  expect(layers).toEqual([...disk.layers!, { ...picture, effects: [range] }]);
});

test('agents can work at once on effects without ids', () => {
  const effects = (strength: number) => [{ at: 0, duration: 1, effect: { preset: 'shake', strength } }];
  const document = (strength: number) =>
    ({
      layers: [{ id: 'a', text: { content: 'Sea' }, effects: effects(strength) }],
    }) as unknown as StoredProject;
  const later = { at: 2, duration: 1, effect: { preset: 'exit' } };
  const disk = applyPatch(document(1), { op: 'add', to: 'a', effect: later }).project;
  // The disk adds a second effect while the proposal raises the strength of the first from 1 to 2.
  // The shake has to be recognized despite its new strength, or there would be two of them or a
  // conflict.
  const sides = inOneForm({ base: document(1), disk, proposal: document(2) });
  const { project, conflicts } = mergeFilms(sides.base, sides.disk, sides.proposal);
  expect(conflicts).toEqual([]);
  expect(project.layers![0]!.effects).toMatchObject([
    { effect: { strength: 2 } },
    { effect: { preset: 'exit' } },
  ]);
});

test('what plays no file names none, since the service takes only files of the project', () => {
  const group = { id: 'box', group: true, timing: { start: 0, end: 4 } };
  const short = { layers: [{ id: 'a', src: 'a.png' }] } as StoredProject;
  const proposal = { layers: [...short.layers!, group] } as StoredProject;
  const written = inOneForm({ base: short, disk: savedFilm(short), proposal }).proposal;
  // An empty string would fail here as well: the group's `src` has to be missing altogether.
  expect(written.layers!.map(({ src }) => src)).toEqual(['a.png', undefined]);
});

test('an effect that one agent removes stays away when another one trims its clip to what follows it', () => {
  const zoom = { id: 'zoom', at: 1, duration: 1, effect: { preset: 'zoom' } };
  const clip = { id: 'a', src: 'a.png', timing: { start: 0, end: 4 }, effects: [zoom] };
  const short = { layers: [clip] } as unknown as StoredProject;
  // The zoom runs from 1 to 2. One side removes it, and the other lets the clip begin at 3, when
  // the zoom is already over.
  const [disk, proposal] = [
    { op: 'remove', effect: 'zoom' },
    { op: 'set', clip: 'a', value: { timing: { start: 3 } } },
  ].map((operation) => applyPatch(short, operation).project);
  // The patch itself keeps the effect that has fallen out of the clip. This matters for the test:
  // had it been dropped, both sides would have removed it and nothing would be left to decide.
  expect(proposal!.layers![0]!.effects).toHaveLength(1);
  const sides = inOneForm({ base: short, disk: disk!, proposal: proposal! });
  expect(mergeFilms(sides.base, sides.disk, sides.proposal).project.layers![0]!.effects).toEqual([]);
});

test('two editors can both save a short document for the first time, also with a new group', () => {
  const short = { layers: [{ id: 'a', src: 'a.png' }] } as StoredProject;
  const box = { id: 'box', group: true, timing: { start: 0, end: 4 } };
  const grouped = savedFilm({ layers: [{ id: 'a', src: 'a.png', groupId: 'box' }, box] } as never);
  const sides = { base: short, disk: savedFilm(short), proposal: grouped };
  // Disk and proposal are both saved films already and stay as they are. Only the base is lifted
  // to their form, so that what the editor fills in on a first save doesn't count as added by
  // both.
  expect(inOneForm(sides)).toEqual({ base: savedFilm(short), disk: savedFilm(short), proposal: grouped });
});

test('an effect is the same one when the editor names it after its clip, since a transition has moved that', () => {
  const clip = (id: string, trackId: string, start: number) => ({
    ...{ id, trackId, src: 'a.png', timing: { start, end: start + 4 } },
  });
  const track = (id: string, clipId: string, start: number) => {
    // Both lanes use the id `shake`, so the id alone doesn't tell the effect on `b` from the one
    // on `c`; the clip has to be looked at, too.
    const range = { id: 'shake', clipId, start, end: start + 1, effect: { preset: 'shake' } };
    return { id, effectTracks: [{ id: 'fx', effects: [range] }] };
  };
  const base = savedFilm({
    layers: [clip('a', 'row', 0), clip('b', 'row', 4), clip('c', 'other', 0)],
    tracks: [track('row', 'b', 5), track('other', 'c', 0)],
  } as unknown as StoredProject);
  // A deep copy, since the next line writes into it and the base has to keep its effect without a
  // strength.
  const disk = structuredClone(base);
  disk.tracks![0]!.effectTracks![0]!.effects[0]!.effect.strength = 0.5;
  const proposal = applyPatch(base, { op: 'transition', from: 'a', to: 'b', duration: 1 }).project;
  // The proposal is tried as the patch leaves it and as the editor saves it afterwards, when the
  // effect may have got another id.
  for (const after of [proposal, savedFilm(proposal)]) {
    const sides = inOneForm({ base, disk, proposal: after });
    const { project, conflicts } = mergeFilms(sides.base, sides.disk, sides.proposal);
    expect(conflicts).toEqual([]);
    const lanes = savedFilm(project).tracks!.flatMap(({ effectTracks = [] }) => effectTracks);
    const ranges = lanes.flatMap(({ effects }) => effects).filter(({ clipId }) => clipId === 'b');
    // The transition of one second draws `b` from 4 to 3, and its shake goes along from 5 to 4.
    // The strength set on the disk has to arrive at that moved effect.
    expect(ranges).toMatchObject([{ start: 4, end: 5, effect: { strength: 0.5 } }]);
  }
});
