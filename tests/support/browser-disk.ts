/** What the browser keeps of a person's work: the files that its pickers give, and the backup, also after a crash. */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { readZipDirectorySync } from '#core/formats/zip-reader.ts';
import { translate } from '#core/language/i18n.ts';

const SAVED = '"{0}" 사본을 저장했습니다. 현재 프로젝트의 저장 위치는 유지됩니다.';

/** The browser's own dialogs can't be answered: these pick files and folders of its private disk instead. */
export const before = `{
  const disk = () => navigator.storage.getDirectory();
  const create = { create: true };
  window.showSaveFilePicker = async ({ suggestedName }) => (await disk()).getFileHandle(suggestedName, create);
  window.showOpenFilePicker = async () => [await (await disk()).getFileHandle(window.chosen)];
  window.showDirectoryPicker = async () => (await disk()).getDirectoryHandle(window.chosenFolder, create);
}`;

/** Puts a project folder onto the browser's private disk. */
export async function writeFolder(page: Page, folder: string, name: string): Promise<void> {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((path) => statSync(join(folder, path)).isFile())
    .map((path) => [path, readFileSync(join(folder, path), 'base64')] as const);
  await page.evaluate(
    async ([root, contents]) => {
      const create = { create: true };
      const disk = await navigator.storage.getDirectory();
      for (const [path, base64] of contents) {
        const names = [root, ...path.split('/')];
        let inner = disk;
        for (const part of names.slice(0, -1)) inner = await inner.getDirectoryHandle(part, create);
        const stream = await (await inner.getFileHandle(names.at(-1)!, create)).createWritable();
        await stream.write(Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0)));
        await stream.close();
      }
    },
    [name, files] as const,
  );
}

/** Lets the person choose a folder of the private disk, and its document. */
export async function chooseFolder(page: Page, name: string): Promise<void> {
  await page.evaluate(async (chosenFolder) => {
    const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle(chosenFolder);
    const document = await folder.getFileHandle('project.vimbrel');
    Object.assign(window, { chosenFolder, showOpenFilePicker: async () => [document] });
  }, name);
}

export async function savedFile(page: Page, name: string): Promise<Buffer> {
  const base64 = await page.evaluate(async (file) => {
    const handle = await (await navigator.storage.getDirectory()).getFileHandle(file);
    // Where it is written meanwhile, this fails.
    const bytes = await (await handle.getFile()).arrayBuffer();
    const reader = new FileReader();
    reader.readAsDataURL(new Blob([bytes]));
    await new Promise((resolve) => reader.addEventListener('load', resolve, { once: true }));
    return (reader.result as string).split(',')[1]!;
  }, name);
  return Buffer.from(base64, 'base64');
}

/**
 * A package's document, without the time at which it was written. Its media stand there by their content: one that
 * was part of the document before has another name once it is a file.
 */
function packedDocument(bytes: Buffer): string {
  const entries = readZipDirectorySync(bytes);
  const { start, compressed } = entries.get('project.vimbrel')!;
  return bytes
    .subarray(start, start + compressed)
    .toString()
    .replace(/"savedAt":"[^"]+",/, '')
    .replace(/(?:media|scene)\/[^"#]+/g, (path) => String(entries.get(path)?.crc ?? path));
}

export const savedDocument = async (page: Page, name: string) => packedDocument(await savedFile(page, name));

/** What a package holds. */
export const packedContent = (bytes: Buffer): object =>
  // What is opened has its first clip selected.
  JSON.parse(packedDocument(bytes), (key, value) => (key.startsWith('selected') ? undefined : value));

/** What the project holds, as a copy of it is saved. Also gives the copy's name, and what the editor says of it. */
export async function contentOf(page: Page): Promise<{ content: object; name: string; note: string }> {
  const language = await page.evaluate(() => document.documentElement.lang);
  const [opening, rest] = translate(SAVED, [], language).split('{0}') as [string, string];
  // The editor may say something else right after it.
  await page.locator('#status').evaluate((line, text) => {
    Object.assign(window, { said: '' });
    const note = (_: unknown, observer: MutationObserver) => {
      if (!line.textContent.includes(text)) return;
      observer.disconnect();
      Object.assign(window, { said: line.textContent });
    };
    new MutationObserver(note).observe(line, { childList: true, characterData: true, subtree: true });
  }, rest);
  // Scripts press, since a menu closes when another window takes the focus.
  await page.locator('#saveOptions').evaluate((button: HTMLElement) => button.click());
  await page
    .getByRole('menuitem', { name: translate('사본 저장…', [], language) })
    .evaluate((entry: HTMLElement) => entry.click());
  const said = await page.waitForFunction(() => Reflect.get(window, 'said'));
  const note = String(await said.jsonValue());
  const name = note.slice(opening.length, note.indexOf(rest));
  return { content: packedContent(await savedFile(page, name)), name, note };
}

/** Ends the tab's process, as a crash does. The answer to that never comes. */
export async function crash(page: Page): Promise<void> {
  const client = await page.context().newCDPSession(page);
  const crashed = page.waitForEvent('crash');
  void client.send('Page.crash').catch(() => {});
  await crashed;
}

/** Closes the tab as a person does whom it first asks whether to leave, and who does. */
export async function leaveWhenAsked(page: Page): Promise<void> {
  const asked = page.waitForEvent('dialog');
  const closed = page.waitForEvent('close');
  void page.close({ runBeforeUnload: true });
  await (await asked).accept();
  // The whole browser crashes when its window is closed meanwhile.
  await closed;
}

/** A backup is begun at most 1.2 seconds after a change. */
const BEGUN_MS = 3000;

/** Waits until the browser's backup holds the state that the page shows, with all its files. */
export async function backedUp(page: Page): Promise<void> {
  /** When the last whole backup of work that is as unsaved as the page's was made. */
  const savedAt = () =>
    page.evaluate(async () => {
      const request = indexedDB.open('vimbrel-editor');
      await new Promise((resolve) => {
        request.onsuccess = resolve;
      });
      const transaction = request.result.transaction(['backup', 'media']);
      const records = transaction.objectStore('backup').getAll();
      const files = transaction.objectStore('media').getAllKeys();
      await new Promise((resolve) => {
        transaction.oncomplete = resolve;
      });
      request.result.close();
      const isUnsaved = document.title.startsWith('• ');
      const whole = records.result.filter(
        ({ blobKeys, dirty }) =>
          dirty === isUnsaved && blobKeys?.every((key: string) => files.result.includes(key)),
      );
      return Math.max(0, ...whole.map((record) => record.savedAt));
    });
  const asked = Date.now();
  const isMade = async () => {
    const time = await savedAt();
    // It may have been made before anybody asked.
    return time > asked || (time > 0 && Date.now() > asked + BEGUN_MS);
  };
  // On a busy machine the copies of all files take their time.
  await expect.poll(isMade, { timeout: 100_000 }).toBe(true);
}
