/*
 * Checks how saves notice what others wrote, on real file handles from the browser's private
 * storage. Each test remembers a file's state, changes the file through another handle or save,
 * and looks at what `fileOfOthers` and `replaceFile` make of it. The last one covers asking for
 * permission from a separate window.
 */
import { afterEach, expect, test } from 'vitest';
import { popups } from '../kit/elements.ts';
import { session } from '../session/session.ts';
import { askToWrite, fileOfOthers, OvertakenSave, rememberFile, replaceFile } from './outside-writes.ts';

const NAME = 'shared.vbrv';
const disk = await navigator.storage.getDirectory();
// Removing a file that isn't there rejects, so each test has to end with the file in place.
afterEach(() => disk.removeEntry(NAME));
const file = () => disk.getFileHandle(NAME, { create: true });

async function write(handle: FileSystemFileHandle, text: string): Promise<void> {
  const stream = await handle.createWritable();
  await stream.write(text);
  await stream.close();
}

test('of two tabs that save into one place in the same instant the later finds out', async () => {
  // Each tab has a handle of its own.
  const tabs = [await file(), await file()];
  for (const handle of tabs) {
    await rememberFile(handle);
    expect(await fileOfOthers(handle)).toBeNull();
  }
  // Both saves start together, and the lock lets them through in order. The texts differ in
  // length, 5 and 10 bytes against 0 before, so the stamps differ even within one millisecond.
  const saves = tabs.map((handle, index) =>
    replaceFile(handle, () => write(handle, ['first', 'the second'][index]!)),
  );
  expect(await Promise.allSettled(saves)).toEqual([
    { status: 'fulfilled', value: undefined },
    { status: 'rejected', reason: expect.any(OvertakenSave) },
  ]);
  expect(await (await tabs[0]!.getFile()).text()).toBe('first');
  expect(await Promise.all(tabs.map(fileOfOthers))).toEqual([null, NAME]);
});

test('what somebody puts where the file was deleted is not written over', async () => {
  const handle = await file();
  await rememberFile(handle);
  await disk.removeEntry(NAME);
  // This look finds no file and notes that, which is why any file found later counts as somebody
  // else's.
  expect(await fileOfOthers(handle)).toBeNull();
  await write(await file(), 'theirs');
  await expect(replaceFile(handle, () => write(handle, 'mine'))).rejects.toThrow(OvertakenSave);
  expect(await fileOfOthers(handle)).toBe(NAME);
});

test("a copy that the person puts over the project's own file is nobody else's", async () => {
  const [own, chosen] = [await file(), await file()];
  await rememberFile(own);
  session.fileHandle = own;
  await replaceFile(chosen, () => write(chosen, 'mine'));
  expect(await fileOfOthers(own)).toBeNull();
  session.fileHandle = null;
});

test("the browser asks in the panel's own window where the person saves", async () => {
  const answers = { requestPermission: async () => 'denied' };
  const navigator = { userActivation: { isActive: true } };
  const win = { document: { hasFocus: () => true }, navigator, structuredClone: () => answers };
  popups.set('timeline', { win } as never);
  expect(await askToWrite(await file())).toBe('denied');
  popups.delete('timeline');
});
