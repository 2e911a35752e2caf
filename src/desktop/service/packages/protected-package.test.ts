/** A package whose disk lets nobody put a new file in its place, or that somebody has protected. */
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createWorkshop, picture } from '../testing/served-project.ts';
import { packFolder } from './packing.ts';

type Files = typeof import('node:fs/promises');

/** What the disk refuses: to rename, or to open with these flags, and which paths. */
const refused = vi.hoisted(() => ({ call: '', path: (_path: string) => false }));

// Vitest moves this above the imports, so it can reach `refused` only because that is hoisted as
// well.
vi.mock('node:fs/promises', async (importOriginal) => {
  const files = await importOriginal<Files>();
  const check = (call: string, path: unknown) => {
    if (refused.call !== call || !refused.path(`${path}`)) return;
    throw Object.assign(new Error(`EPERM: operation not permitted, ${call}`), { code: 'EPERM' });
  };
  return {
    ...files,
    async open(...args: Parameters<Files['open']>) {
      // The flags have to match exactly: with `r+` refused, opening the same path with `r` still
      // works.
      check(`${args[1]}`, args[0]);
      return files.open(...args);
    },
    async rename(...args: Parameters<Files['rename']>) {
      // A rename is judged by where it leads, so the package can't be replaced, whatever the new
      // file is called.
      check('rename', args[1]);
      return files.rename(...args);
    },
  };
});

const workshop = createWorkshop();
afterAll(workshop.close);

test.each([
  { fault: 'a folder that takes no new file', call: 'wx', isSaved: true },
  { fault: 'a folder in which nobody replaces the files of others', call: 'rename', isSaved: true },
  { fault: 'a package that is write-protected', call: 'r+', isSaved: false },
])('$fault: an asset is removed and saved: $isSaved', async ({ call, isSaved }) => {
  const layers = ['a', 'b'].map((id) => ({ id, name: id, src: `${id}.png` }));
  const content = { 'project.vimbrel': { layers }, 'a.png': picture('a'), 'b.png': picture('b') };
  const folder = workshop.write(content, `${call}/made`);
  // The package gets a folder to itself, so that the listing further down shows any leftover.
  const archive = join(workshop.write({}, `${call}/shared`), 'Film.vbrv');
  await packFolder(folder, archive, { contentAddressed: true });
  const before = readFileSync(archive);
  const service = await workshop.serve(archive);
  // Siblings only: `shared/Film.vbrv` itself can still be opened, and so can files in other
  // folders.
  const isBeside = (path: string) => dirname(path) === dirname(archive) && path !== archive;
  // Changed in place, as the mock reads this same object, and only now, since packing and serving
  // come before the refusal.
  Object.assign(refused, { call, path: call === 'wx' ? isBeside : (path: string) => path === archive });

  for (const note of ['first', 'second']) {
    const { project, revision } = await service.read();
    // The first round drops `a` and keeps `b`; the second finds one layer left and changes just
    // the note.
    const next = { ...project, note, layers: project.layers.slice(-1), assets: project.assets.slice(-1) };
    expect((await service.save(next, revision)).status).toBe(isSaved ? 204 : 500);
  }
  // Ends the refusal before the work is given up and the package is served again, and for the next
  // case.
  refused.call = '';
  expect(readdirSync(dirname(archive))).toEqual(['Film.vbrv']);
  expect(readFileSync(archive).equals(before)).toBe(!isSaved);
  await service.giveUpRefused();
  await service.close();
  const { project } = await (await workshop.serve(archive)).read();
  // Read through a new service: a refused package still has both layers and no note, as it was
  // packed.
  expect([project.note, project.layers.length]).toEqual(isSaved ? ['second', 1] : [undefined, 2]);
});
