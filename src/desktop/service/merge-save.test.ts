import { expect, test } from 'vitest';
import { valueAt } from '#core/document/project-merge.ts';
import type { StoredProject } from '#core/files/package.ts';
import { mergeSave } from './merge-save.ts';

test('a clip that can’t move under a new effect keeps all its times', async () => {
  const film = (start: number, effects: object[] = []) =>
    ({
      layers: [
        { id: 'a', timing: { start, end: start + 4 }, video: { duration: 4, start: 0, end: 4, speed: 1 } },
      ],
      tracks: [{ id: 'top', effectTracks: [{ id: 'lane', effects }] }],
    }) as unknown as StoredProject;
  const fits = async ({ layers, tracks }: StoredProject) => {
    const { start, end } = layers![0]!.timing!;
    const ranges = tracks![0]!.effectTracks![0]!.effects;
    return end! - start <= 4 && ranges.every((range) => range.start! >= start && range.end! <= end!);
  };
  const mine = film(0, [{ id: 'shake', clipId: 'a', start: 0, end: 4 }]);
  const { project, conflicts } = await mergeSave(film(0), mine, film(1), fits);
  expect(project).toEqual(mine);
  expect(conflicts).toMatchObject([{ path: ['layers', 'a', '$times'] }]);
  expect(conflicts[0]!.remote).toEqual(valueAt(film(1), conflicts[0]!.path));
});
