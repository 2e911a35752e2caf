/** A project on a disk that has less room left than its package takes. */
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, rmSync, statSync, utimesSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { createWorkshop, picture, type Served } from '../testing/served-project.ts';
import { writePackage } from './package-writer.ts';
import { packFolder } from './packing.ts';

/** A stand-in for the disk that holds one folder. */
const disk = vi.hoisted(() => ({
  ...{ folder: '/none', size: Number.POSITIVE_INFINITY, knowsItsRoom: true },
  /** While this file is there no other one fits. */
  filler: '/none',
  /** What happens right before a change of this path. */
  before: (_path: string) => {},
}));

/**
 * Adds up what lies directly in the folder, anew at each call. Tests set disk.size to used() plus
 * a number, which leaves just that many bytes free at that moment.
 */
const used = () =>
  readdirSync(disk.folder).reduce((sum, name) => sum + statSync(join(disk.folder, name)).size, 0);

vi.mock('node:fs/promises', async (importOriginal) => {
  const { withDisk } = await import('../testing/disk.ts');
  const files = withDisk(await importOriginal(), ({ path, growth }) => {
    disk.before(path);
    // While the filler is there, a change that grows anything is refused, whatever its path.
    // Changes without growth aren't held up by it, so room can still be made.
    const isFull = growth > 0 && existsSync(disk.filler);
    // The size binds only what lies directly in the folder. With 800,000 bytes left there, a
    // growth of 900,000 throws and one of 300,000 passes.
    if (!isFull && (dirname(path) !== disk.folder || growth <= disk.size - used())) return;
    throw Object.assign(new Error('no space left'), { code: 'ENOSPC' });
  });
  return {
    ...files,
    async statfs(path: string) {
      if (existsSync(disk.filler)) return { bsize: 1, blocks: 1, bavail: 0 };
      if (path !== disk.folder) return files.statfs(path);
      // Blocks of one byte make bavail the number of free bytes. A disk that doesn't know its room
      // gives 0 as its total, while bavail stays right.
      return { bsize: 1, blocks: disk.knowsItsRoom ? disk.size : 0, bavail: disk.size - used() };
    },
  };
});

const workshop = createWorkshop();
afterAll(workshop.close);

/**
 * The letter fills the end of the picture, so the last byte tells films apart.
 */
const film = (letter: string, size: number) => picture(letter.repeat(size));
/**
 * unzip reads every entry and compares its checksum. It ends with an error status on a damaged
 * archive, and execFileSync then throws, so the test fails even before the text is looked at.
 */
const accepted = (file: string) => execFileSync('unzip', ['-t', file]).toString();

let count = 0;
let archive: string;
let service: Served;
/**
 * Gives archive and service a new numbered place, so that no test meets the package of another. It
 * sets the folder and size of the disk, but leaves filler and knowsItsRoom as they were.
 */
async function begin({ contentAddressed = true } = {}): Promise<void> {
  const layers = [{ id: 'a', name: 'a', src: 'a.png' }];
  const folder = workshop.write(
    { 'project.vimbrel': { layers }, 'a.png': film('a', 900_000) },
    `${++count}/made`,
  );
  archive = join(workshop.write({}, `${count}/disk`), 'Film.vbrv');
  Object.assign(disk, { folder: dirname(archive), size: Number.POSITIVE_INFINITY });
  await packFolder(folder, archive, { contentAddressed });
  service = await workshop.serve(archive);
}

/** Imports a second film, and takes it back. */
async function importAndUndo(): Promise<number> {
  const { project, revision } = await service.read();
  const { src } = (await service.call('POST', 'media/import?name=b.png', { body: film('b', 300_000) })).json;
  const layers = [...project.layers, { id: 'b', name: 'b', src }];
  expect((await service.save({ ...project, layers }, revision)).status).toBe(204);
  // Saves the project as it was before the import, so the document doesn't name b any more. The
  // revision is read again because a save came in between.
  return (await service.save({ ...project, note: 'undone' }, (await service.read()).revision)).status;
}

test.each([
  { contentAddressed: true, knowsItsRoom: true },
  { contentAddressed: true, knowsItsRoom: false },
  // As other editors name media, which the first save would name anew.
  { contentAddressed: false, knowsItsRoom: true },
  { contentAddressed: false, knowsItsRoom: false },
])('saves go on where only the changes fit: %j', async ({ contentAddressed, knowsItsRoom }) => {
  await begin({ contentAddressed });
  // The package holds a film of 900,000 bytes, so 800,000 free bytes are too few for a second
  // whole package beside it, but enough for the new film of 300,000.
  Object.assign(disk, { size: used() + 800_000, knowsItsRoom });
  expect(await importAndUndo()).toBe(204);
  expect(accepted(archive)).toContain('No errors detected');
  await service.close();
  service = await workshop.serve(archive);
  const { project, revision } = await service.read();
  expect([project.note, project.layers.length]).toEqual(['undone', 1]);

  // What was taken back has left the file, which takes no room for later saves either.
  expect(statSync(archive).size).toBeLessThan(1_000_000);
  // Now a whole new package would fit too. The limit of 1,000,000 lies between the first film
  // alone, 900,000, and both films, 1,200,000.
  disk.size = used() + 2_000_000;
  await service.save({ ...project, note: 'roomy' }, revision);
  expect(statSync(archive).size).toBeLessThan(1_000_000);
  expect(accepted(archive)).toContain('No errors detected');
});

// The package holds 900,000 bytes of a, then 500,000 each of b and c. Without b there is a hole of
// 500,000 before c, and only about 10,000 bytes are free besides. So d with 600,000 fits nowhere,
// and e with 400,000 goes into the hole.
test('a film that comes goes where one lay that was removed, also before others', async () => {
  await begin();
  const add = async (name: string, size: number) => {
    const { project, revision } = await service.read();
    const body = film(name, size);
    const { src } = (await service.call('POST', `media/import?name=${name}.png`, { body })).json;
    const layers = [...project.layers, { id: name, name, src }];
    return (await service.save({ ...project, layers }, revision)).status;
  };
  const remove = async (name: string) => {
    const { project, revision } = await service.read();
    const others = (items: { name: string }[]) => items.filter((item) => item.name !== name);
    const { layers, assets } = project;
    return service.save({ ...project, layers: others(layers), assets: others(assets ?? []) }, revision);
  };
  for (const name of ['b', 'c']) expect(await add(name, 500_000)).toBe(204);
  disk.size = used() + 10_000;
  expect((await remove('b')).status).toBe(204);
  // Nothing is lost where it still doesn't fit.
  expect(await add('d', 600_000)).toBe(500);
  expect(accepted(archive)).toContain('No errors detected');
  expect(await add('e', 400_000)).toBe(204);
  expect(accepted(archive)).toContain('No errors detected');
  await service.close();
  // Without the work copy, the films that are compared below can only come from the package.
  rmSync(service.root, { recursive: true });
  service = await workshop.serve(archive);
  const { project } = await service.read();
  const shown = project.layers.map(({ id, src }: { id: string; src: string }) => [
    id,
    readFileSync(join(service.root, src)).at(-1) === id.charCodeAt(0),
  ]);
  expect(shown).toEqual(['a', 'c', 'e'].map((id) => [id, true]));

  // What lies before others leaves the file as soon as there is room to write it anew.
  await remove('e');
  expect(statSync(archive).size).toBeGreaterThan(1_700_000);
  disk.size = used() + 2_000_000;
  // Nothing is left to remove here; the call is just another save, now with room for a whole new
  // package. That one has a and c, 1,400,000 bytes, where the file had 1,900,000.
  await remove('e');
  expect(statSync(archive).size).toBeLessThan(1_500_000);
});

test('a film that nobody can read stays where it lies, also while nothing names it', async () => {
  const folder = workshop.write(
    { 'b.png': film('b', 300_000), 'c.png': film('c', 300_000), 'd.png': film('d', 200_000) },
    `${++count}/made`,
  );
  archive = join(workshop.write({}, `${count}/disk`), 'Film.vbrv');
  Object.assign(disk, { folder: dirname(archive), size: Number.POSITIVE_INFINITY });
  const document = { name: 'project.vimbrel', data: Buffer.from('{"layers":[]}') };
  const medium = (name: string) => ({ name: `media/${name}.png`, file: join(folder, `${name}.png`) });
  await writePackage(archive, [document, medium('b'), medium('c')]);
  // With 10,000 bytes free, the 200,000 of d need the room of c, which the new list leaves out.
  // The document names no media at all, so only isKept holds b in the package.
  disk.size = used() + 10_000;
  const unread = { name: 'media/b.png', isKept: true as const };
  await writePackage(archive, [document, unread, medium('d')], { append: true });
  expect(accepted(archive).match(/\w+\.png(?= +OK)/g)).toEqual(['b.png', 'd.png']);
});

test('editing for long fills no disk: old texts make room for new ones', async () => {
  await begin();
  const { src } = (await service.read()).project.layers[0];
  disk.size = used() + 300_000;
  for (let edit = 0; edit < 12; edit++) {
    const { project, revision } = await service.read();
    // From edit 10 on the number has two digits, so these notes have 120,000 characters. All
    // twelve come to 840,000, against 300,000 free bytes at the start.
    const note = `${edit}`.repeat(60_000);
    expect((await service.save({ ...project, note }, revision)).status).toBe(204);
    expect(accepted(archive)).toContain('No errors detected');
  }
  await service.close();
  service = await workshop.serve(archive);
  const { project } = await service.read();
  expect([project.note, project.layers[0].src]).toEqual(['11'.repeat(60_000), src]);
});

/** So much sound that the oldest, which it gives, can go. */
function decodeSound(): string {
  const sounds = Array.from({ length: 17 }, (_, index) => `media/${index}/audio.pcm`);
  const cache = workshop.write(Object.fromEntries(sounds.map((name) => [name, 'sound'])), 'cache');
  const oldest = join(cache, sounds[0]!);
  // A time in 1970 makes this one the oldest for certain, since files written together may have
  // the same time.
  utimesSync(oldest, 1, 1);
  return oldest;
}

test('a save takes the room of sound that was decoded for an export', async () => {
  await begin();
  const { project, revision } = await service.read();
  // As long as the oldest sound exists, nothing can grow and statfs gives no free room. The save
  // can pass only after that file is gone.
  disk.filler = decodeSound();
  expect((await service.save({ ...project, note: 'edited' }, revision)).status).toBe(204);
  expect((await service.read()).project.note).toBe('edited');
});

test('an opening, a save and an import take the room of work copies that nothing needs', async () => {
  await begin();
  const [other, { root: spare }] = [archive, service];
  await service.close();
  await begin();
  await service.close();
  rmSync(service.root, { recursive: true });
  disk.filler = spare;
  service = await workshop.serve(archive);
  const { project, revision } = await service.read();
  expect(existsSync(spare)).toBe(false);

  const fillAgain = async () => {
    // The other package needs room for its work copy too, so the disk takes changes until that
    // copy is there and closed.
    disk.filler = '/none';
    const again = await workshop.serve(other);
    expect(again.root).toBe(spare);
    await again.close();
    // It goes first, and is not enough.
    decodeSound();
    disk.filler = spare;
  };
  await fillAgain();
  expect((await service.save({ ...project, note: 'edited' }, revision)).status).toBe(204);
  expect(existsSync(spare)).toBe(false);

  await fillAgain();
  expect((await service.call('POST', 'media/import?name=b.png', { body: film('b', 9) })).status).toBe(200);
  expect(existsSync(spare)).toBe(false);
});

test('a package opens while another project takes the room of a copy that it would go on with', async () => {
  await begin();
  const first = service;
  await packFolder(join(archive, '../../made'), archive, { project: { layers: [] } as never });
  const second = await workshop.serve(archive);
  for (const { close } of [first, second]) await close();
  disk.before = (path) => {
    // Plays the other project: as soon as a change of the first copy begins, the second one
    // disappears, and the opening has to end up with the first.
    if (path === first.root && existsSync(second.root)) rmSync(second.root, { recursive: true });
  };
  // The disk is shared by the tests of this file, so the hook goes also when an expectation fails.
  onTestFinished(() => {
    disk.before = () => {};
  });
  expect((await workshop.serve(archive)).root).toBe(first.root);
});

test('a save for which nothing is left changes nothing, and the next one works', async () => {
  await begin();
  const { project, revision } = await service.read();
  const before = readFileSync(archive);
  disk.size = used() + 100;
  expect((await service.save({ ...project, note: 'lost' }, revision)).status).toBe(500);
  expect(readFileSync(archive).equals(before)).toBe(true);
  expect(readdirSync(disk.folder)).toEqual(['Film.vbrv']);
  disk.size += 100_000;
  // The revision from before the refused save is still taken, which shows that the refusal left it
  // alone.
  expect((await service.save({ ...project, note: 'kept' }, revision)).status).toBe(204);
});
