/** Other programs move a package, or put their own file in its place, while it is saved. */
import { copyFileSync, mkdirSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createWorkshop, picture } from '../testing/served-project.ts';
import { packFolder } from './packing.ts';

/** What they do before and after the next package is written. */
const others = vi.hoisted(() => ({ before: () => {}, after: () => {} }));

vi.mock('./packing.ts', async (importOriginal) => {
  const packing = await importOriginal<typeof import('./packing.ts')>();
  const besideOthers: typeof packing.packFolder = async (...options) => {
    const { before, after } = others;
    Object.assign(others, { before() {}, after() {} });
    before();
    const result = await packing.packFolder(...options);
    after();
    return result;
  };
  return { ...packing, packFolder: besideOthers };
});

const workshop = createWorkshop();
afterAll(workshop.close);
// No other disk is one that certainly stays.
vi.stubEnv('HOME', workshop.folder);

const layers = ['a', 'b'].map((id) => ({ id, name: id, src: `${id}.png` }));

/** Without one of its media a package is written anew. */
test.each([{ shown: ['a', 'b'] }, { shown: ['a'] }])(
  'saves follow one that is moved as they end, and leave alone what takes its place as they begin: $shown',
  async ({ shown }) => {
    const media = { 'a.png': picture('a'), 'b.png': picture('b'), 'c.png': picture('c') };
    const folder = workshop.write({ 'project.vimbrel': { layers }, ...media }, `${shown.length}/project`);
    const place = (name: string) => join(folder, '..', name);
    await packFolder(folder, place('Film.vbrv'), { contentAddressed: true });
    const theirs = { layers: [{ id: 'c', name: 'c', src: 'c.png' }], note: 'theirs' };
    await packFolder(folder, place('Theirs.vbrv'), { project: theirs as never, contentAddressed: true });
    const service = await workshop.serve(place('Film.vbrv'));
    const save = async (note: string) => {
      const { project, revision } = await service.read();
      const kept = (items: { name: string }[]) => items.filter(({ name }) => shown.includes(name));
      const changed = { ...project, note, layers: kept(project.layers), assets: kept(project.assets) };
      return (await service.save(changed, revision)).status;
    };
    mkdirSync(place('Elsewhere'));
    const moved = place('Elsewhere/Film.vbrv');
    others.after = () => renameSync(place('Film.vbrv'), moved);
    expect([await save('one'), await save('two'), service.sourceFile]).toEqual([204, 204, moved]);

    others.before = () => {
      copyFileSync(place('Theirs.vbrv'), place('new'));
      renameSync(place('new'), moved);
    };
    expect([await save('three'), await save('four')]).toEqual([500, 500]);
    expect(readFileSync(moved).equals(readFileSync(place('Theirs.vbrv')))).toBe(true);
  },
);
