/*
 * Runs `mergeSave` on small documents made by hand, as a rule three per test: the common base,
 * what the person saved and what others wrote. The `opens` callback stands for the check whether a
 * project can be opened. Where it accepts everything, the first merge is the result; where it
 * refuses some combinations, the merge has to go on with parts of the other side. Nothing is read
 * from or written to disk, and the documents hold just the fields a test needs, hence the casts to
 * `StoredProject`.
 */
import { expect, test } from 'vitest';
import { expandAgentProject } from '#core/agent/agent-project.ts';
import { normalizeProject } from '#core/document/project.ts';
import type { StoredProject } from '#core/files/package.ts';
import { registerRemote } from '#core/media/media-store.ts';
import { mergeSave } from './merge-save.ts';

test('of others’ work that doesn’t fit what the person saved, all is taken that does, and the rest is named', async () => {
  // The length of the name also sets the output's end and each clip's x, so "a" gives 1 and "long"
  // gives 4, and a value in the result tells which side it came from.
  const film = (name: string, ...ids: string[]) =>
    ({
      name,
      output: { start: 0, end: name.length },
      layers: ids.map((id) => ({ id, placement: { x: name.length } })),
    }) as unknown as StoredProject;
  const [base, mine, theirs] = [film('a', 'a'), film('a', 'a', 'b'), film('long', 'a', 'c', 'd', 'e')];
  /** The person's clip "b" can't be beside "d". */
  const opens = async ({ layers = [] }: StoredProject) =>
    !['b', 'd'].every((id) => layers.some((clip) => clip.id === id));
  // The full merge has both "b" and "d" and is refused, while the person's own document opens. The
  // others' changes are then tried in halves until "d" is refused alone, and once more at the end,
  // with the same outcome.
  const { project, conflicts } = await mergeSave(base, mine, theirs, opens);
  expect(project).toMatchObject({ name: 'long', output: { end: 4 } });
  expect(project.layers!.map(({ id, placement }) => [id, placement.x])).toEqual([
    ['a', 4],
    ['b', 1],
    ['c', 4],
    ['e', 4],
  ]);
  // The refused clip is reported with the person's side undefined, since the merged project has no
  // "d".
  expect(conflicts).toMatchObject([{ path: ['layers', 'd'], local: undefined, remote: { id: 'd' } }]);
});

test('a clip that was copied by hand with its id comes in beside all else that was written', async () => {
  const film = (...clips: [id: string, x: number][]) =>
    ({ layers: clips.map(([id, x]) => ({ id, placement: { x } })) }) as unknown as StoredProject;
  const [base, mine] = [film(['a', 0], ['b', 0]), film(['a', 0], ['b', 5])];
  // The clip "a" is here twice, and the changed copy at 1 comes before the one that equals the
  // base.
  const theirs = film(['a', 1], ['a', 0], ['b', 0], ['new', 0]);
  const { project, conflicts } = await mergeSave(base, mine, theirs, async () => true);
  const places = project.layers!.map(({ id, placement }) => [id, placement.x]);
  // The copy at 0 keeps the id although it is second, and the one at 1 becomes "a-2". A map is
  // compared without regard to the order of the clips.
  expect(new Map(places as [string, number][])).toEqual(
    new Map([
      ['a', 0],
      ['a-2', 1],
      ['b', 5],
      ['new', 0],
    ]),
  );
  expect(conflicts).toEqual([]);
});

test('tracks keep their order where somebody has written one of them twice', async () => {
  const film = (name: string, ...ids: string[]) =>
    ({ name, layers: [], tracks: ids.map((id) => ({ id })) }) as unknown as StoredProject;
  // The person has changed just the name, so the order of the tracks is up to the merge.
  const [base, mine, theirs] = [film('', 'a', 'b'), film('mine', 'a', 'b'), film('', 'a', 'b', 'a')];
  const { project } = await mergeSave(base, mine, theirs, async () => true);
  expect(project.tracks!.map(({ id }) => id)).toEqual(['a', 'b', 'a-2']);
});

// One has a number as its id, one has effects that are no list, and one has a list of effects with
// null in it.
test.each([{ id: 5 }, { id: 'a', effects: { preset: 'fade' } }, { id: 'a', effects: [null] }])(
  'what was written twice by hand and is no clip keeps no edit from being saved: %j',
  async (clip) => {
    const film = (x: number, ...more: object[]) =>
      ({ layers: [{ id: 'mine', placement: { x } }, ...more] }) as unknown as StoredProject;
    // Refuses each document with a layer other than the person's, so neither of the two extra
    // entries can be taken.
    const opens = async ({ layers }: StoredProject) => layers!.every(({ id }) => id === 'mine');
    // The save must resolve, with the person's move from 0 to 5 kept.
    const { project } = await mergeSave(film(0), film(5), film(0, clip, clip), opens);
    expect(project).toEqual(film(5));
  },
);

test('what an agent has moved in its short document is no choice for who saves that for the first time', async () => {
  const src = registerRemote('media/a.png', { type: 'image/png', size: 1 });
  const clip = { id: 'a', src, timing: { start: 0, end: 2 } };
  const short = (more: object) => ({ layers: [{ ...clip, ...more }] }) as unknown as StoredProject;
  const media = new Map([[src, { src, dimensions: { width: 80, height: 60 } }]]);
  // The person's side is the short document written out in full, with a name for the clip as the
  // one edit.
  const saved = normalizeProject(expandAgentProject(short({ name: 'Beach' }), { media }));
  const mine: StoredProject = JSON.parse(JSON.stringify(saved));
  const theirs = short({ placement: { x: 20, y: 5 } });
  // The base has no placement, the written-out form may have one, and the agent sets 20 and 5.
  // Both sides have to be brought into one form first, or values that were merely filled in could
  // count as the person's edits.
  const { project, conflicts } = await mergeSave(short({}), mine, theirs, async () => true);
  expect(conflicts).toEqual([]);
  expect(project.layers).toMatchObject([{ name: 'Beach', placement: { x: 20, y: 5 } }]);
});

test('a film gets as loud as an agent writes beside it after the editor has taken out its sound', async () => {
  const src = registerRemote('media/a.mp4', { type: 'video/mp4', size: 1 });
  const short = (track: object) =>
    ({ layers: [{ id: 'film', src }], tracks: [{ id: 'film', ...track }] }) as unknown as StoredProject;
  const video = { duration: 2, fps: 30, start: 0, end: 2, hasAudio: true };
  const media = new Map([[src, { src, video, dimensions: { width: 80, height: 60 } }]]);
  const saved: StoredProject = JSON.parse(
    JSON.stringify(normalizeProject(expandAgentProject(short({}), { media }))),
  );
  // The base is once the short document and once the written-out one, which equals the person's
  // side.
  for (const base of [short({}), saved]) {
    const { project, conflicts } = await mergeSave(base, saved, short({ gain: -12 }), async () => true);
    // The agent names the track "film" alone, yet its -12 has to reach "film-audio" too. Sorting
    // takes the order of the tracks out of the comparison.
    const loudness = project.tracks!.map(({ id, gain }) => [id, gain]);
    expect([loudness.sort(), conflicts]).toEqual([
      [
        ['film', -12],
        ['film-audio', -12],
      ],
      [],
    ]);
  }
});

test('a sound is still heard when one side hides the group that the other one dissolves', async () => {
  const sound = { id: 'music', src: 'media/a.wav', trackId: 'music', timing: { start: 0, end: 2 } };
  const box = { id: 'box', group: true, trackId: 'box', timing: { start: 0, end: 2 } };
  const grouped = (look: object) =>
    ({
      tracks: [
        { id: 'box', ...look },
        { id: 'music', groupId: 'box' },
      ],
      layers: [box, { ...sound, groupId: 'box' }],
    }) as unknown as StoredProject;
  // The person has dissolved the group: its track, its clip and both references to it are gone.
  const mine = { tracks: [{ id: 'music' }], layers: [sound] } as unknown as StoredProject;
  const { project } = await mergeSave(grouped({}), mine, grouped({ visible: false }), async () => true);
  expect(project).toMatchObject({ tracks: [{ id: 'music' }], layers: [sound] });
  // `toMatchObject` lets additional properties pass, so a `visible` carried over from the group
  // needs a check of its own.
  expect(project.tracks![0]).not.toHaveProperty('visible');
});

test('an effect without an end of its own still follows its clip, which one side has moved and the other one slowed down', async () => {
  const film = (start: number, speed: number) => {
    const blur = { id: 'blur', clipId: 'a', start, end: null, effect: { preset: 'blur' } };
    // Four seconds of film at speed 1 last from 0 to 4, and at speed 0.5 from 0 to 8.
    const timing = { start, end: start + 4 / speed };
    return {
      tracks: [{ id: 'a', effectTracks: [{ id: 'lane', effects: [blur] }] }],
      layers: [{ id: 'a', src: 'media/a.mp4', video: { start: 0, end: 4, speed }, timing }],
    } as unknown as StoredProject;
  };
  // The person's clip ends at 6 and the other one at 8, but moved and slowed down it has to last
  // from 2 to 10. Neither side's end is right, so picking one of them would fail here, as would an
  // effect that still starts at 0.
  const { project } = await mergeSave(film(0, 1), film(2, 1), film(0, 0.5), async () => true);
  expect(project).toEqual(film(2, 0.5));
});

test('a fault of the merge is logged, and no save fails for it', async () => {
  const later = { timing: { start: 2, end: 3 } };
  const [base, mine, theirs] = [{}, later, { src: 'b.png' }].map(
    (edit) => ({ markers: 1, layers: [{ id: 'a', src: 'a.png', ...edit }] }) as unknown as StoredProject,
  ) as [StoredProject, StoredProject, StoredProject];
  const lines: string[] = [];
  const log = (line: string) => lines.push(line);
  // As `opens` accepts everything, just the first merge runs, which is the one that reports to the
  // log.
  const { project } = await mergeSave(base, mine, theirs, async () => true, log);
  expect(project.layers).toEqual([{ id: 'a', src: 'b.png', ...later }]);
  // Exactly one entry is expected, with the stack below the message, so that the place of the
  // fault can be found.
  expect(lines).toEqual([expect.stringMatching(/^merge: TypeError.*\n +at /)]);
});

test('a file that the editor has listed meanwhile has the one entry of an agent’s short document', async () => {
  const layers = [{ id: 'title', text: { content: 'Title' } }];
  const short = { layers } as unknown as StoredProject;
  const listed = { id: 'listed', name: 'b.png', src: 'media/b.png' };
  // Has the fields of a written-out document beside an entry for the file that the agent lists
  // under another id.
  const mine = { ...short, version: 2, transparent: true, tracks: [], assets: [listed] } as never;
  const own = { id: 'own', name: 'Own', src: 'media/b.png' };
  const theirs = { ...short, assets: [own] } as never;
  const { project } = await mergeSave(short, mine, theirs, async () => true);
  // Both entries have the same source, and the agent's remains with its own id and name.
  expect(project.assets).toEqual([own]);
});
