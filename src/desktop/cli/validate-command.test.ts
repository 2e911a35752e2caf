import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { packFolder } from '../service/packages/packing.ts';
import { createToolbench } from './testing/tool.ts';

const bench = createToolbench();
afterAll(bench.close);

test('a text that is too large is refused in what an agent writes, and not in what the editor has saved', async () => {
  const text = { content: 'word '.repeat(20), fontSize: 240, layoutWidth: 400 };
  const folder = bench.write({ 'project.vimbrel': { layers: [{ id: 'words', text }] } }, 'words');
  const file = join(bench.folder, 'Words.vbrv');
  await packFolder(folder, file, { contentAddressed: true });
  const errorsOf = async (path: string) => (await bench.run(['validate', path])).result.errors;
  for (const path of [folder, join(folder, 'project.vimbrel')]) {
    expect(await errorsOf(path)).toMatchObject([{ field: 'text' }]);
  }
  expect(await errorsOf(file)).toEqual([]);
});
