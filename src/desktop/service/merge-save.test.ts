import { expect, test } from 'vitest';
import type { StoredProject } from '#core/files/package.ts';
import { mergeSave } from './merge-save.ts';

test('of others’ work that doesn’t fit what the person saved, all is taken that does, and the rest is named', async () => {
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
  const { project, conflicts } = await mergeSave(base, mine, theirs, opens);
  expect(project).toMatchObject({ name: 'long', output: { end: 4 } });
  expect(project.layers!.map(({ id, placement }) => [id, placement.x])).toEqual([
    ['a', 4],
    ['b', 1],
    ['c', 4],
    ['e', 4],
  ]);
  expect(conflicts).toMatchObject([{ path: ['layers', 'd'], local: undefined, remote: { id: 'd' } }]);
});
