/*
 * Checks how disputed values are kept while the document goes on changing. Each test builds small
 * documents with just the fields that matter, files conflicts with `keep`, and then mostly passes
 * a later document to `follow`, as a save would. What `list` tells and what `withTheirs` makes of
 * the document are compared with the values expected in the later one. The store holds state
 * between calls, so the order of calls within a test matters; the announcements go nowhere.
 */
import { expect, test } from 'vitest';
import { conflictAt } from '#core/document/project-merge.ts';
import type { StoredProject } from '#core/files/package.ts';
import { createConflicts } from './conflicts.ts';

test('of two effects that have lain at one place each keeps its own choice, or has none', () => {
  const effect = (clipId: string) => ({ id: 'effect-1', clipId, effect: { strength: 1 } });
  // Maps tracks to the clip whose effect lies there. Track, lane and effect ids are all that a
  // path names, so only `clipId` tells the two effects apart.
  const film = (lanes: Record<string, string>) =>
    ({
      layers: [{ id: 'one' }, { id: 'two' }],
      tracks: Object.entries(lanes).map(([id, clip]) => ({
        id,
        effectTracks: [{ id: 'lane', effects: [effect(clip)] }],
      })),
    }) as unknown as StoredProject;
  const path = ['tracks', 'main', 'effectTracks', 'lane', 'effects', 'effect-1', 'effect', 'strength'];
  const strengths = (remote: number) => [conflictAt(path, { base: 0, local: 1, remote })];
  const conflicts = createConflicts(() => {});
  conflicts.keep(strengths(2), film({ main: 'one' }), 'agent');
  const moved = film({ other: 'one', main: 'two' });
  // The first conflict follows its effect to the track `other` but keeps the key made from its old
  // path.
  conflicts.follow(moved);
  // The same key comes in for the effect of `two`. `keep` drops the older entry that has this key
  // at another place, so the choice with 3 is the one left.
  conflicts.keep(strengths(3), moved, 'agent');
  const { conflicts: left } = conflicts.list();
  expect(new Set(left.map(({ key }) => key)).size).toBe(left.length);
  expect(conflicts.find(JSON.stringify(path), moved)).toMatchObject({ clipId: 'two', theirs: 3 });
});

test('a value in dispute is whose who has changed it last', () => {
  const path = ['layers', 'one', 'volume'];
  const film = (volume: number) => ({ layers: [{ id: 'one', volume }] }) as unknown as StoredProject;
  const conflicts = createConflicts(() => {});
  const found = { ...conflictAt(path, { base: 0, local: 1, remote: 2 }), mineByAgent: true as const };
  conflicts.keep([found], film(1), 'agent');
  // Without a third argument nobody is known to have made the change: the value becomes 3 and the
  // agent's mark stays.
  conflicts.follow(film(3));
  expect(conflicts.list().conflicts).toMatchObject([{ mine: 3, mineByAgent: true }]);
  conflicts.follow(film(4), true);
  expect(conflicts.list().conflicts).toMatchObject([{ mine: 4 }]);
  expect(conflicts.list().conflicts[0]).not.toHaveProperty('mineByAgent');
  // Nor is it the person's any more once an agent has written over it.
  conflicts.follow(film(5), false);
  expect(conflicts.list().conflicts).toMatchObject([{ mine: 5, mineByAgent: true }]);
});

// The intro moves both clips by 2 seconds, `b` from 5 to 7. Since `a` has moved just as far, this
// counts as a move of the film, and the other side's start of 4.5 is told as 6.5. If `b` had moved
// alone, it would stay 4.5.
test('times of the other side are told as they are in the film of now', () => {
  const clip = (id: string, start: number, end: number) => ({ id, trackId: 'row', timing: { start, end } });
  const film = (...layers: object[]) => ({ fps: 30, layers }) as unknown as StoredProject;
  const timing = (start: number) => ({ timing: { start, end: 8 } });
  const found = conflictAt(['layers', 'b', '$times'], {
    base: timing(4),
    local: timing(5),
    remote: timing(4.5),
  });
  const conflicts = createConflicts(() => {});
  conflicts.keep([found], film(clip('a', 0, 4), clip('b', 5, 8)), 'agent');
  conflicts.follow(film(clip('intro', 0, 2), clip('a', 2, 6), clip('b', 7, 10)), true);
  expect(conflicts.list().conflicts).toMatchObject([
    { mine: { timing: { start: 7, end: 10 } }, theirs: { timing: { start: 6.5, end: 10 } } },
  ]);
});

test('the other side’s place is chosen as it is on the canvas of now, also when the person has moved the clip again', () => {
  const film = (width: number, x: number) => {
    const card = { id: 'card', src: 'a.png', placement: { x, y: 0, scale: 1 } };
    const dimensions = { width: 1280, height: 720 };
    return { width, height: (width * 9) / 16, layers: [{ ...card, dimensions }] } as unknown as StoredProject;
  };
  const path = ['layers', 'card', 'placement', 'x'];
  const conflicts = createConflicts(() => {});
  conflicts.keep([conflictAt(path, { base: 0, local: 100, remote: -300 })], film(1280, 100), 'agent');
  // On half the canvas the card's 100 would be 50; 75 means that the person has moved it, too. The
  // other side's -300 becomes -150 regardless.
  const smaller = film(640, 75);
  conflicts.follow(smaller, true);
  const [conflict] = conflicts.list().conflicts;
  expect(conflict).toMatchObject({ mine: 75, theirs: -150 });
  // `find` gives the stored conflict, still with -300, which belongs to the document of 1280
  // pixels. `withTheirs` puts it in there and merges, so the value is scaled once; the -150 from
  // `list` is scaled already.
  const { layers } = conflicts.withTheirs(conflicts.find(conflict!.key, smaller)!, smaller);
  expect(layers).toMatchObject([{ placement: { x: -150 } }]);
});

test('the other side’s area of a scene is chosen as it is on the canvas of now, also when the person has moved theirs again', () => {
  const area = (x: number, size: number) => ({ x, y: 0, width: size, height: size });
  const film = (width: number, bounds: object) =>
    ({
      ...{ width, height: (width * 9) / 16, fps: 30, layers: [] },
      scenes: [{ id: 'scene', name: 'Scene', start: 0, end: 4, bounds }],
    }) as unknown as StoredProject;
  // Without a base both sides have made the area. For this case `withTheirs` can also merge from a
  // document that lacks it, so that the area stays one value.
  const found = conflictAt(['scenes', 'scene', 'bounds'], {
    ...{ base: undefined, local: area(100, 200), remote: area(300, 200) },
  });
  const conflicts = createConflicts(() => {});
  conflicts.keep([found], film(1280, area(100, 200)), 'agent');
  const smaller = film(640, area(60, 100));
  conflicts.follow(smaller, true);
  expect(conflicts.list().conflicts).toMatchObject([{ theirs: area(150, 100) }]);
  const { scenes } = conflicts.withTheirs(conflicts.find(found.key, smaller)!, smaller);
  expect(scenes).toMatchObject([{ bounds: area(150, 100) }]);
});

test('both parts of a clip that the other side has deleted go, one after the other', () => {
  const part = (id: string, start: number, more: object = {}) => ({
    ...{ id, src: 'a.png', trackId: 'row', timing: { start, end: start + 1 }, ...more },
  });
  // The second part names the first as the clip it comes from, so its conflict has to outlast the
  // deletion of that clip.
  const parts = [part('one', 0), part('two', 1, { partOf: { clip: 'one', from: 1 } })];
  let film = { fps: 30, layers: parts } as unknown as StoredProject;
  const conflicts = createConflicts(() => {});
  const found = parts.map((clip) =>
    conflictAt(['layers', clip.id], { base: clip, local: clip, remote: undefined }),
  );
  conflicts.keep(found, film, 'agent');
  // What is left after each pass: `one` goes first, then `two`. `withTheirs` has to come before
  // `resolve`, which forgets the document that the conflict arose in.
  for (const left of [['two'], []]) {
    const [conflict] = conflicts.list().conflicts;
    film = conflicts.withTheirs(conflict!, film);
    conflicts.resolve(conflict!, 'theirs');
    expect(film.layers!.map(({ id }) => id)).toEqual(left);
  }
});

test.each(['mine', 'theirs'] as const)('one choice of %s is for a trimmed film and its sound', (choice) => {
  const times = (end: number) => ({ timing: { start: 0, end }, video: { start: 0, end } });
  // Two different sources of one file, with equal times on both sides: 0 to 5 here, 0 to 4 there.
  // That is what makes the store treat them as a pair.
  const sources = { film: 'a.mp4', sound: 'a.mp4#audio' };
  const document = {
    fps: 30,
    layers: Object.entries(sources).map(([id, src]) => ({ id, src, trackId: id, ...times(5) })),
  } as unknown as StoredProject;
  const found = Object.keys(sources).map((id) =>
    conflictAt(['layers', id, '$times'], { base: times(8), local: times(5), remote: times(4) }),
  );
  const conflicts = createConflicts(() => {});
  conflicts.keep(found, document, 'agent');
  const [, sound] = conflicts.list().conflicts;
  // Choosing for the sound trims the film to 4 as well. This only computes a document and decides
  // nothing, so it holds for either choice.
  expect(conflicts.withTheirs(sound!, document).layers).toMatchObject([times(4), times(4)]);
  conflicts.resolve(sound!, choice);
  // Resolving the sound's conflict has taken the film's along.
  expect(conflicts.list().conflicts).toEqual([]);
});
