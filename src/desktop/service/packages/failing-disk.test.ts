/** A project on a disk that can't read one of its films any more, or only now and then. */
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { crc32 } from 'node:zlib';
import { afterAll, expect, test, vi } from 'vitest';
import { createWorkshop, picture, type Served } from '../testing/served-project.ts';
import { packFolder } from './packing.ts';

/** The checksums of what a stand-in for the disk doesn't give. */
const lost = vi.hoisted(() => new Set<number>());

vi.mock('../../system/media-work.ts', async (importOriginal) => {
  const work = await importOriginal<typeof import('../../system/media-work.ts')>();
  const refuse = () => {
    throw Object.assign(new Error('EIO: i/o error, read'), { code: 'EIO' });
  };
  return {
    ...work,
    async hashFile(file: string) {
      const digest = await work.hashFile(file);
      return lost.has(digest.crc) ? refuse() : digest;
    },
    extractEntry: ((file, entry, target, options) =>
      work
        .extractEntry(file, entry, target, options)
        .then((digest) => (lost.has(digest.crc) ? refuse() : digest))) as typeof work.extractEntry,
  };
});

const workshop = createWorkshop();
afterAll(workshop.close);

const names = ['a', 'b', 'c'];
const layers = names.map((id) => ({ id, name: id, src: `${id}.png` }));
const folder = (place: string) =>
  workshop.write(
    {
      'project.vimbrel': { layers },
      ...Object.fromEntries(names.map((id) => [`${id}.png`, picture(id)])),
    },
    place,
  );

/** By clip, the end of what its source has. */
function shown(service: Served, { layers: clips }: { layers: { id: string; src: string }[] }) {
  const bytes = ({ src }: { src: string }) => readFileSync(join(service.root, src));
  return Object.fromEntries(
    clips.map((clip) => [clip.id, bytes(clip).subarray(picture('').length).toString()]),
  );
}
const damaged = async (service: Served) => (await service.call('GET', 'info')).json.damagedMedia;

test.each(['a package', 'a folder'])(
  '%s opens without it, and has it again once the disk gives it',
  async (kind) => {
    const root = folder(kind);
    const file = `${root}.vbrv`;
    const isPackage = kind === 'a package';
    if (isPackage) await packFolder(root, file, { contentAddressed: true });
    const open = () => (isPackage ? workshop.serve(file) : workshop.serve(root, { stageLegacy: true }));
    lost.add(crc32(picture('b')));
    const first = await open();
    expect(await damaged(first)).toEqual(['b']);
    const { project } = await first.read();
    const others = (items: { name: string }[], gone: string) => items.filter(({ name }) => name !== gone);
    // A package without one of its media is otherwise written as a whole. An undo brings back the film.
    for (const gone of ['b', 'a']) {
      const layers = others(project.layers, gone);
      const assets = others(project.assets, gone);
      const { revision } = await first.read();
      expect((await first.save({ ...project, layers, assets }, revision)).status).toBe(204);
    }
    await first.close();
    const again = await open();
    expect(shown(again, (await again.read()).project)).toMatchObject({ c: 'c' });
    await again.close();

    lost.clear();
    const last = await open();
    expect(await damaged(last)).toBeUndefined();
    expect(shown(last, (await last.read()).project)).toEqual({ b: 'b', c: 'c' });
    expect(last.putAside).toBeNull();
  },
);

test('a film that was imported and removed again leaves the package, whose other films nobody can read', async () => {
  const root = folder('removed');
  const file = `${root}.vbrv`;
  await packFolder(root, file, { contentAddressed: true });
  lost.add(crc32(picture('b')));
  const service = await workshop.serve(file);
  const save = async (project: object) =>
    expect((await service.save(project, (await service.read()).revision)).status).toBe(204);
  const { project } = await service.read();
  const body = picture('x'.repeat(500_000));
  const { src } = (await service.call('POST', 'media/import?name=new.png', { body })).json;
  await save({ ...project, layers: [...project.layers, { id: 'new', name: 'new', src }] });
  // It takes more room than the texts from before the import.
  await save({ ...project, note: 'n'.repeat(20_000) });
  expect(statSync(file).size).toBeLessThan(100_000);
  await service.close();
  lost.clear();
  const last = await workshop.serve(file);
  expect(shown(last, (await last.read()).project)).toEqual({ a: 'a', b: 'b', c: 'c' });
});
