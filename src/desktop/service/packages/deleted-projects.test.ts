/*
 * Checks which edits are offered after their project has vanished from its place, and what ends
 * the offer. The tests serve projects from one workshop, edit them, then delete, rename or replace
 * the source and ask `offered` what the cache still holds. That cache is shared, so the tests
 * depend on their order: an exact list only holds if earlier tests left nothing on offer.
 */
import { existsSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createWorkshop, picture, type Served } from '../testing/served-project.ts';
import { discardEdits, editsOfDeleted } from './deleted-projects.ts';
import { packFolder } from './packing.ts';
import { readMarker, writeMarker } from './source-marker.ts';
import { dropSpareCopies } from './spare-copies.ts';

const workshop = createWorkshop();
afterAll(workshop.close);
const cache = join(workshop.folder, 'cache');

const layers = [{ id: 'beach', src: 'beach.png' }];
const files = { 'project.vimbrel': { name: 'Trip', layers }, 'beach.png': picture('beach') };

/**
 * Saves on top of the latest revision, so a refusal comes from the state of the source and not
 * from an outdated revision. The status is returned because some tests expect the save to fail.
 */
async function edit(service: Served, note: string): Promise<number> {
  const { project, revision } = await service.read();
  return (await service.save({ ...project, note }, revision)).status;
}
/**
 * A copy that can't be examined is only logged by `editsOfDeleted`, so here a logged line fails
 * the test. The note is read from the offered place itself, which proves that the right edit lies
 * there.
 */
const offered = async () => {
  const found = await editsOfDeleted(cache, (line) => expect.fail(line));
  return found.map(({ name, place }) => {
    const { note } = JSON.parse(readFileSync(join(place, 'project.vimbrel'), 'utf8'));
    return { name, place, note };
  });
};

/** Deletes a folder after it was edited. */
async function deleteEdited(name: string, note = 'mine'): Promise<Served> {
  const folder = workshop.write(files, name);
  const service = await workshop.serve(folder, { stageLegacy: true });
  await edit(service, note);
  // The service has to be closed first, as a copy in use is passed over. Its `root` remains usable
  // as the path of the work copy.
  await service.close();
  rmSync(folder, { recursive: true });
  return service;
}

test('what was edited in a project folder is offered once that is deleted, until it is in a package or thrown away', async () => {
  const folder = workshop.write(files, 'plain');
  const open = () => workshop.serve(folder, { stageLegacy: true });
  await (await open()).close();
  rmSync(folder, { recursive: true });
  // Deleted without an edit.
  expect(await offered()).toEqual([]);

  const { root } = await deleteEdited('films/trip');
  // The parent folder goes too, and this must still count as a deletion, not as a disk that is
  // away.
  rmSync(join(workshop.folder, 'films'), { recursive: true });
  expect(await offered()).toEqual([{ name: 'Trip', place: root, note: 'mine' }]);

  const again = await workshop.serve(root, { stageLegacy: true });
  await edit(again, 'more');
  const copy = join(workshop.folder, 'Trip.vbrv');
  await again.exportFile(copy);
  // Once the exported package takes over, neither the first work copy nor the one made by opening
  // it may be offered.
  await again.giveWayToCopy(await workshop.serve(copy));
  await again.close();
  expect(await offered()).toEqual([]);

  const unwanted = await deleteEdited('unwanted');
  // Opening the offered place makes a second copy with edits of its own, and discarding must
  // remove both.
  const looked = await workshop.serve(unwanted.root, { stageLegacy: true });
  await edit(looked, 'more');
  await looked.close();
  await discardEdits(unwanted.root);
  expect([await offered(), existsSync(unwanted.root), existsSync(looked.root)]).toEqual([[], false, false]);
});

test('a project folder that was only renamed, or whose disk is away, is not missed', async () => {
  const folder = workshop.write(files, 'before');
  const service = await workshop.serve(folder, { stageLegacy: true });
  await edit(service, 'mine');
  await service.close();
  // The old path is gone now, but the project is found nearby under its new name, where it opens
  // with the edits.
  renameSync(folder, join(workshop.folder, 'after'));
  expect(await offered()).toEqual([]);
  rmSync(join(workshop.folder, 'after'), { recursive: true });
  expect(await offered()).toMatchObject([{ note: 'mine' }]);

  const marker = (await readMarker(service.root))!;
  // Only the marker changes: the same edits now seem to come from a folder on a disk that isn't
  // there. This also keeps them out of the later tests.
  await writeMarker(service.root, { ...marker, file: '/stick/films/trip/project.vimbrel', signature: '0:1' });
  expect(await offered()).toEqual([]);
});

test('a project folder that was deleted while it was open, and made anew by somebody else, keeps the work of both', async () => {
  const folder = workshop.write(files, 'shared place');
  const mine = await workshop.serve(folder, { stageLegacy: true });
  rmSync(folder, { recursive: true });
  // The save succeeds without the folder, because edits of an older project go to the work copy.
  expect(await edit(mine, 'mine')).toBe(204);
  const theirs = { 'project.vimbrel': { name: 'Party', layers }, 'beach.png': picture('theirs') };
  workshop.write(theirs, 'shared place');
  expect(await edit(mine, 'mine, too')).toBe(204);
  const { src } = (await mine.read()).project.layers[0];
  // The picture must come from the work copy, since the file of that name in the folder is by now
  // the other person's.
  expect((await mine.call('GET', `files/${src}`)).bytes).toEqual(picture('beach'));
  await mine.close();
  const next = await workshop.serve(folder, { stageLegacy: true });
  expect((await next.read()).project).toMatchObject({ name: 'Party' });
  const kept = JSON.parse(readFileSync(join(next.putAside!, 'project.vimbrel'), 'utf8'));
  expect(kept).toMatchObject({ name: 'Trip', note: 'mine, too' });
  // Byte for byte what was written there, so neither the saves nor the new opening touched the
  // other person's folder.
  const there = Object.keys(theirs).map((name) => readFileSync(join(folder, name)));
  expect(there).toEqual([Buffer.from(JSON.stringify(theirs['project.vimbrel'])), theirs['beach.png']]);
});

test('what a deleted package did not take is offered again until it is thrown away', async () => {
  const file = join(workshop.folder, 'Film.vbrv');
  await packFolder(workshop.write(files, 'film'), file, { contentAddressed: true });
  const service = await workshop.serve(file);
  const { project, revision } = await service.read();
  // The note `lost` is already a step of the saved history, so the later edit returns to a known
  // state and must be offered all the same.
  const entries = ['lost', 'saved'].map((note) => ({ ...project, note }));
  const history = { index: 1, meta: entries.map(() => ({ label: 'Edit', time: '10:00' })), entries };
  const body = { format: 'vimbrel-save', project: entries[1], history };
  expect((await service.save(body, revision)).status).toBe(204);
  rmSync(file);
  // The person takes the last edit back.
  expect(await edit(service, 'lost')).toBe(500);
  // While it is open nothing is missed.
  expect(await offered()).toEqual([]);
  await service.close();
  // Asking has side effects, as refused work is set aside on the way; the second round shows that
  // it is found again afterwards.
  for (const _ of ['once', 'later']) expect(await offered()).toMatchObject([{ name: 'Film', note: 'lost' }]);
  await discardEdits((await offered())[0]!.place);
  expect(await offered()).toEqual([]);
  expect(readdirSync(join(cache, 'projects')).filter((name) => name.includes('recovery'))).toEqual([]);
});

test('what lies beside the work copy of a deleted package is found also when the disk was full in between', async () => {
  const file = join(workshop.folder, 'Shared.vbrv');
  const folder = workshop.write(files, 'shared');
  await packFolder(folder, file, { contentAddressed: true });
  const service = await workshop.serve(file);
  // Another project replaces the package under the open service, so the next save must be refused.
  await packFolder(folder, file, { project: { layers: [], note: 'theirs' } as never });
  expect(await edit(service, 'mine')).toBe(500);
  await service.close();
  // This opening meets the other person's package, and the refused edit has to outlast both it and
  // the clearing of spare copies.
  await (await workshop.serve(file)).close();
  await dropSpareCopies(cache);
  rmSync(file);
  expect(await offered()).toMatchObject([{ note: 'mine' }]);
});
