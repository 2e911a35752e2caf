/*
 * Runs the validate command through the toolbench on folders, documents and packages that the
 * tests write, and looks at the printed result or the exit code. Nothing here calls `listen`, so
 * no application answers and the check has to manage without one. The tests share one bench, so
 * each writes under a folder name of its own.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { t } from '#core/language/i18n.ts';
import { packFolder } from '../service/packages/packing.ts';
import { createToolbench } from './testing/tool.ts';

const bench = createToolbench();
afterAll(bench.close);

test('a text that is too large is refused in what an agent writes, and not in what the editor has saved', async () => {
  const text = { content: 'word '.repeat(20), fontSize: 240, layoutWidth: 400 };
  const folder = bench.write({ 'project.vimbrel': { layers: [{ id: 'words', text }] } }, 'words');
  const file = join(bench.folder, 'Words.vbrv');
  await packFolder(folder, file, { contentAddressed: true });
  // The folder and the document path lead to the same file, so both must report the text, while
  // the package made from it reports nothing.
  const errorsOf = async (path: string) => (await bench.run(['validate', path])).result.errors;
  for (const path of [folder, join(folder, 'project.vimbrel')]) {
    expect(await errorsOf(path)).toMatchObject([{ field: 'text' }]);
  }
  expect(await errorsOf(file)).toEqual([]);
});

test('a package that was cut off is refused with what to do about it', async () => {
  const file = join(bench.folder, 'Cut.vbrv');
  await packFolder(bench.write({ 'project.vimbrel': { layers: [] } }, 'whole'), file);
  // Keeps the first 100 bytes, so the file begins as before and only its end is gone.
  writeFileSync(file, readFileSync(file).subarray(0, 100));
  expect((await bench.run(['validate', file])).result.next).toBe(
    t('파일의 뒷부분이 없습니다. 내려받기나 복사가 중간에 끊긴 것 같으니 다시 받거나 복사하세요.'),
  );
});

test('a document passes only under a name under which the application opens it', async () => {
  const document = { layers: [] };
  const folder = bench.write({ 'Film.VBRV': document, 'film.vimbrel': document }, 'documents');
  const statusOf = async (name: string) => (await bench.run(['validate', join(folder, name)])).exitCode;
  // The ending `.VBRV` counts in any case, so plain JSON under it is taken for a package and
  // fails.
  expect([await statusOf('Film.VBRV'), await statusOf('film.vimbrel')]).toEqual([1, 0]);
});

test('a document whose clips are no list hears that, and not a failure of the tool', async () => {
  const folder = bench.write({ 'project.vimbrel': { layers: {} } }, 'unlisted');
  expect((await bench.run(['validate', folder])).result).toMatchObject({
    ok: false,
    errors: [{ path: 'layers' }],
  });
});
