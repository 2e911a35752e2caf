/*
 * Checks how copies in the editor's database take over from the files a person picked, using real
 * files on the origin's private disk. The tests let keepFiles copy blobs, then change a file or
 * close or delete the database, and look at what mediaBlob gives and keptNames lists. They share
 * one registry and one database, which are emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { forgetMedia, mediaBlob, registerMedia } from '#core/media/media-store.ts';
import { isReadable, keepFiles, keptNames } from './kept-files.ts';
import { knownFile } from './known-file.ts';
import { fingerprintBlob } from './media-tasks.ts';

afterEach(async () => {
  vi.restoreAllMocks();
  forgetMedia([]);
  await deleteDatabase();
});

const deleteDatabase = () =>
  new Promise((resolve) => {
    indexedDB.deleteDatabase('vimbrel-editor').onsuccess = resolve;
  });

/**
 * A File from getFile() stands for the state at that moment. After a later write or a removal the
 * browser refuses to read it, which is how the tests make a file unreadable.
 */
async function photo(text: string) {
  const disk = await navigator.storage.getDirectory();
  const handle = await disk.getFileHandle(crypto.randomUUID(), { create: true });
  const write = async (content: string) => {
    const stream = await handle.createWritable();
    await stream.write(content);
    await stream.close();
  };
  await write(text);
  return { file: await handle.getFile(), write };
}

test('of a photo that another program writes over while it is copied no piece is kept', async () => {
  const { file, write } = await photo('sea');
  const source = registerMedia(file);
  const { arrayBuffer } = Blob.prototype;
  const read = vi.spyOn(Blob.prototype, 'arrayBuffer').mockImplementation(async function (this: Blob) {
    // The browser looks at the file only as it begins to read.
    if (this !== file) return arrayBuffer.call(this);
    // The three bytes returned below are stored as the copy. Then keep reads the first byte
    // through a slice, which isn't `file` and so gets the real method; that read fails, and the
    // copy is deleted.
    await write('a ship');
    return new TextEncoder().encode('a s').buffer;
  });
  await keepFiles(new Map([[source, file]]));
  expect(read).toHaveBeenCalled();
  expect(await keptNames()).toEqual([]);
  expect(mediaBlob(source)).toBe(file);
});

test('photos that a failing disk gives only in part, or that are gone, are passed over, and the others are copied', async () => {
  const disk = await navigator.storage.getDirectory();
  const { file: gone } = await photo('sea');
  // Its import has read it.
  await fingerprintBlob(gone);
  // The first byte comes from the text and can be read; only the end, on the removed file, fails.
  // A look at one byte would take this for readable.
  const broken = new Blob(['a ship on the ', gone]);
  await disk.removeEntry(gone.name);
  const files = new Map([broken, gone, new Blob(['beach'])].map((file) => [registerMedia(file), file]));
  await keepFiles(files);
  expect(await keptNames()).toEqual([[...files.keys()][2]]);
  expect(await isReadable(broken)).toBe(false);
});

test('a copy that was made as the person was about to leave is used only if it is whole', async () => {
  const found: string[] = [];
  for (const copied of ['sea', 'a s']) {
    const { file, write } = await photo('sea');
    const source = registerMedia(file);
    // With the checksum known, 'a s' is turned down for 'sea'. Both have 3 bytes, and without a
    // checksum isWhole would go by the size alone.
    await fingerprintBlob(file);
    await keepFiles(new Map([[source, new Blob([copied])]]), { isLeaving: true });
    await expect.poll(keptNames).toContain(source);
    await write('a ship');
    await keepFiles(new Map([[source, file]]));
    found.push(
      await mediaBlob(source)!
        .text()
        .catch(() => 'lost'),
    );
  }
  expect(found).toEqual(['sea', 'lost']);
});

test('an edit costs no look at files that are copied, or were being copied when it was made', async () => {
  const files = new Map(
    ['sea', 'ship'].map((text) => new Blob([text])).map((file) => [registerMedia(file), file]),
  );
  const get = vi.spyOn(IDBObjectStore.prototype, 'get');
  await Promise.all([keepFiles(files), keepFiles(files)]);
  // One look for each file, made by useCopy once the copy is written. The second call waits in the
  // queue and finds the sources already standing for their copies.
  expect(get).toHaveBeenCalledTimes(files.size);
  const read = vi.spyOn(Blob.prototype, 'arrayBuffer');
  await keepFiles(new Map(Array.from(files.keys(), (source) => [source, mediaBlob(source)!])));
  expect(get).toHaveBeenCalledTimes(files.size);
  expect(read).not.toHaveBeenCalled();
});

test('a task whose database is closed under it begins again', async () => {
  await keepFiles(new Map([['one', new Blob(['1'])]]));
  vi.spyOn(IDBObjectStore.prototype, 'getAllKeys').mockImplementationOnce(function (this: IDBObjectStore) {
    this.transaction.db.close();
    throw new DOMException('', 'InvalidStateError');
  });
  expect(await keptNames()).toEqual(['one']);
  // It fails only once, so a second try would succeed: the rejection shows that this error, unlike
  // the one above, isn't tried again.
  vi.spyOn(IDBObjectStore.prototype, 'getAllKeys').mockImplementationOnce(() => {
    throw new DOMException('', 'UnknownError');
  });
  await expect(keptNames()).rejects.toThrow();
});

test("when the site's data are cleared, files are read where they came from, and what is gone is not read at all", async () => {
  const [here, restored] = [new Blob(['here']), new Blob(['restored'])].map(registerMedia) as [
    string,
    string,
  ];
  let database: IDBDatabase | undefined;
  const { transaction } = IDBDatabase.prototype;
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(function (this: IDBDatabase, ...given) {
    database = this;
    return transaction.apply(this, given as Parameters<typeof transaction>);
  });
  await keepFiles(new Map([here, restored].map((source) => [source, mediaBlob(source)!])));
  // As a page has it that got it out of the backup.
  const copy = mediaBlob(restored)!;
  // Only `here` stays. The copy then gets a new source without a first file, so that losing the
  // database leaves it nothing to fall back on.
  forgetMedia([here]);
  const source = registerMedia(copy);
  const { crc } = await fingerprintBlob(copy);

  await deleteDatabase();
  // Deletion by script sends no such event; browsers send it when they close a connection
  // themselves, as on clearing data.
  database!.dispatchEvent(new Event('close'));
  expect(await mediaBlob(here)!.text()).toBe('here');
  const read = vi.spyOn(Blob.prototype, 'arrayBuffer');
  expect(await isReadable(copy)).toBe(false);
  expect(await isReadable(mediaBlob(source)!)).toBe(false);
  expect(read).not.toHaveBeenCalled();
  expect(await knownFile(mediaBlob(source)!)).toMatchObject({ size: 8, crc });
  await keepFiles(new Map([here, source].map((one) => [one, mediaBlob(one)!])));
  expect(await keptNames()).toEqual([here]);
});
