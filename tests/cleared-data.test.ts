/** Somebody clears the site's data while a project is open: all that the browser has kept of it is gone at once. */
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { packFolder } from '#desktop/service/packages/packing.ts';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { backedUp, before, crash, savedDocument } from './support/browser-disk.ts';
import { importFiles, says, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';
import { twoClips } from './support/two-clips.ts';

vi.setConfig({ testTimeout: 300_000 });

const editor = serveEditor();
const workshop = createWorkshop();
const films = filmFolder();
const FILES = ['beach.mp4', 'sea.png'];
/**
 * The literal types let each name form a known key of twoClips when the pictures are written
 * below.
 */
const PACKED = ['a.png', 'b.png'] as const;
let packed = '';
beforeAll(async () => {
  packed = join(workshop.folder, 'Film.vbrv');
  await packFolder(workshop.write(twoClips, 'film'), packed, { contentAddressed: true });
  // The pictures inside the package are also written as loose files, so that the first test can
  // import them by hand once the browser's copy is gone.
  for (const name of PACKED) films.write(name, [twoClips[`media/${name}`]]);
  films.ffmpeg(...testPicture('30', 1), ...testTone(1), '-pix_fmt', 'yuv420p', 'beach.mp4');
  films.ffmpeg(...testPicture('30', 1), '-frames:v', '1', 'sea.png');
});
afterAll(async () => {
  films.dispose();
  await workshop.close();
});

/**
 * Clears the storage of the page's origin through the DevTools protocol, which needs a Chromium
 * browser. The page is not reloaded, so whatever it holds in memory outlives the clearing.
 */
async function clearData(page: Page): Promise<void> {
  const client = await page.context().newCDPSession(page);
  const origin = await page.evaluate(() => location.origin);
  await client.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
}

const importAll = async (page: Page, files: readonly string[]) => {
  await importFiles(page, ...files.map(films.path));
  await says(page, '에셋을 가져왔습니다');
};

/** What the project holds, as a copy of it is saved, and what the editor says of that. */
async function copyOf(page: Page): Promise<{ content: object; note: string }> {
  // The line is emptied first because copyOf runs more than once on a page: the message of an
  // earlier copy would otherwise end the wait before the new one is saved.
  await page.locator('#status').evaluate((line) => line.replaceChildren());
  await page.click('#saveOptions');
  await page.getByRole('menuitem', { name: '사본 저장' }).click();
  await says(page, '사본을 저장했습니다.');
  const note = (await page.textContent('#status'))!;
  // The status puts the copy's file name in quotation marks, so splitting there leaves the name as
  // the second piece.
  const text = await savedDocument(page, note.split('"')[1]!);
  // Returning undefined from the reviver drops a key. What is selected may differ after a restore
  // or an import without the project being different.
  const content = JSON.parse(text, (key, value) => (key.startsWith('selected') ? undefined : value));
  return { content, note };
}

const restore = async (page: Page) => {
  await page.click('#restoreYes');
  await says(page, '브라우저 백업에서 복구했습니다.');
};

test('files that the person still has are copied anew, and what is gone is left out and named', async () => {
  const context = await editor.newProfile();
  const page = await editor.open({ before }, context);
  // Of an opened package the browser reads a copy of its own.
  await page.setInputFiles('#load', packed);
  await says(page, 'Film.vbrv을(를) 열었습니다.');
  await importAll(page, FILES);
  // The backup must be complete before the data is cleared or the page crashes, or there would be
  // nothing definite to compare with.
  await backedUp(page);
  const saved = await copyOf(page);
  await clearData(page);
  await backedUp(page);
  // The note is compared too, so a file reported as missing would fail here even if the document
  // were the same.
  expect(await copyOf(page)).toEqual(saved);
  await crash(page);

  // The same context keeps the browser's storage across the crash, which is where the restore
  // finds the backup written after the clearing.
  const again = await editor.open({ before }, context);
  await restore(again);
  expect(await copyOf(again)).toEqual(saved);
  // Nobody but the browser had these.
  await clearData(again);
  const without = await copyOf(again);
  for (const name of FILES) expect(without.note).toContain(name);
  await importAll(again, [...FILES, ...PACKED]);
  // Equal content shows that the imported files took the places of the lost ones and left no extra
  // entries. The note is left out of this comparison.
  expect((await copyOf(again)).content).toEqual(saved.content);
});

test('of a backup that waits for its restore all but its files is given back', async () => {
  const context = await editor.newProfile();
  const page = await editor.open({ before }, context);
  await importAll(page, FILES);
  await backedUp(page);
  await crash(page);
  const again = await editor.open({ before }, context);
  // The banner shows that the page has found the backup. Only then is the storage cleared, so the
  // restore has to rely on what the page had already read.
  await again.locator('#restoreBanner').waitFor();
  await clearData(again);
  await restore(again);
  for (const name of FILES) expect(await again.textContent('#status')).toContain(name);
  await importAll(again, FILES);
  // The copy's note no longer speaks of unreadable files once both have been imported again.
  expect((await copyOf(again)).note).not.toContain('읽을 수 없는');
});
