/*
 * Runs the backup module in a real browser against IndexedDB, Web Locks and session storage.
 * Importing the module again under a new query stands for opening another page: each import has
 * its own variables, while the database, the locks and the session storage are shared. Stealing
 * the locks stands for closing pages, after which a fresh import looks for what they left. The
 * tests compare what such a page reads with the keys that lie in the database. After each test the
 * locks go first and then the database, so that the next one starts with nothing.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { mediaBlob, registerMedia } from '#core/media/media-store.ts';
import { leaveMovedFiles } from '../media/kept-files.ts';
import { mediaUrl } from '../media/media-url.ts';
import { rememberPlace, removeAbandonedEntries } from '../media/private-disk.ts';
import type { BackupRecord } from './backup.ts';

// With `spy` the real functions still run, but a test can look at their calls or replace one of
// them.
vi.mock('../media/private-disk.ts', { spy: true });

/**
 * Counts on through all tests: a number used twice would give back the cached module, with the
 * `own` and `found` of an earlier page.
 */
let pages = 0;

/** The module as a page has it that opens now, beside those that are open. */
async function openPage({ armed = true } = {}): Promise<typeof import('./backup.ts')> {
  // All these pages share one tab. With the key of an earlier page still there, `choosePlace`
  // would take the new page for a reloaded one and ask for that record first.
  sessionStorage.clear();
  const backup = await import(/* @vite-ignore */ `./backup.ts?page=${pages++}`);
  if (armed) backup.allowBackupWrites();
  return backup;
}

/** What closing every page does. */
async function closePages(): Promise<void> {
  for (const { name } of (await navigator.locks.query()).held ?? []) {
    // Stealing ends the hold of the page that has the lock, and the empty callback lets go at
    // once. The module of the closed page isn't told: its `own` stays set, so it can still write
    // to its record, which some tests use.
    if (name?.startsWith('vimbrel-editor/')) await navigator.locks.request(name, { steal: true }, () => {});
  }
}

/** What a page finds that opens once all others are closed. */
async function findAfterClosing() {
  await closePages();
  return (await openPage()).readBackup();
}

const file = (text: string) => new Blob([text], { type: 'image/png' });
const record = (blobs: Record<string, Blob>, fields: Partial<BackupRecord> = {}): BackupRecord => ({
  project: testProject([testClip('cat')]),
  media: {},
  savedAt: 1,
  dirty: true,
  fileName: 'Film',
  projectNameIsDefault: false,
  blobs: new Map(Object.entries(blobs)),
  ...fields,
});

async function openDatabase(): Promise<IDBDatabase> {
  // Without a version this takes the database as the module has made it, so a page must have used
  // it before.
  const request = indexedDB.open('vimbrel-editor');
  await new Promise((resolve) => {
    request.onsuccess = resolve;
  });
  return request.result;
}

const finished = (transaction: IDBTransaction) =>
  new Promise((resolve) => {
    transaction.oncomplete = resolve;
  });

/**
 * Reads both stores in one transaction, so the lists belong to the same moment. Keys come sorted,
 * not in the order of writing: "three" stands before "two". The key of a history is an array such
 * as ["current", "history"], which the check for strings sifts out.
 */
async function stored(): Promise<{ records: string[]; media: string[] }> {
  const database = await openDatabase();
  const transaction = database.transaction(['backup', 'media']);
  const [records, media] = ['backup', 'media'].map((store) => transaction.objectStore(store).getAllKeys());
  await finished(transaction);
  // A connection left open would hold up the deletion after the test.
  database.close();
  // Histories lie beside their records.
  const isRecord = (key: IDBValidKey) => typeof key === 'string';
  return {
    records: records!.result.filter(isRecord).map(String),
    media: media!.result.map(String),
  };
}

afterEach(async () => {
  // A lock still held on "current" would send the first page of the next test to "current-2".
  await closePages();
  await new Promise((resolve) => {
    indexedDB.deleteDatabase('vimbrel-editor').onsuccess = resolve;
  });
});

test('a page finds what the one before it left', async () => {
  const unarmed = await openPage({ armed: false });
  expect(await unarmed.writeBackup(record({}))).toBe(false);
  expect(await unarmed.readBackup()).toBeNull();
  // Even a page that may not write holds "current" once it has read.
  await closePages();

  const { writeBackup } = await openPage();
  expect(await writeBackup(record({ one: file('1'), two: file('2') }))).toBe(true);
  expect(await stored()).toEqual({ records: ['current'], media: ['one', 'two'] });
  await closePages();
  const next = await openPage();
  const found = await next.readBackup();
  expect(found).toMatchObject({ fileName: 'Film', dirty: true, missing: new Map() });
  expect(await found!.blobs.get('two')!.text()).toBe('2');

  // What it makes itself doesn't touch that, until the person has answered.
  await next.writeBackup(record({ three: file('3') }, { fileName: 'New' }));
  // The found record keeps "current", so the page's own work went to the first free number, 2.
  expect(await stored()).toEqual({ records: ['current', 'current-2'], media: ['one', 'three', 'two'] });
  await next.dropFound();
  expect(await stored()).toEqual({ records: ['current-2'], media: ['three'] });
});

test('files are stored once, go when nothing uses them, and come back if somebody took them', async () => {
  const { writeBackup } = await openPage();
  const [one, two] = [file('1'), file('2')];
  await writeBackup(record({ one, two }));
  // The spy passes calls on and sees those of every store, copies of files included.
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  await writeBackup(record({ one }));
  // "one" has its copy already, and without a history there is a delete instead of a second put.
  expect(put.mock.calls.map(([, key]) => key)).toEqual(['current']);
  put.mockRestore();
  expect((await stored()).media).toEqual(['one']);

  const remove = async (key: string) => {
    const database = await openDatabase();
    const transaction = database.transaction('media', 'readwrite');
    transaction.objectStore('media').delete(key);
    await finished(transaction);
    database.close();
  };
  await remove('one');
  // Type and size come from the `blobFacts` in the record, as the copy itself is gone.
  expect([...(await findAfterClosing())!.missing]).toMatchObject([['one', { type: 'image/png', size: 1 }]]);
  await writeBackup(record({ one }));
  expect((await findAfterClosing())!.missing).toEqual(new Map());
});

test('what comes back while it is let go stays, and what nobody needs gives its room to others', async () => {
  const { writeBackup } = await openPage();
  const [one, two, three] = [file('1'), file('2'), file('3')];
  await writeBackup(record({ one, two }));
  // The person undoes an import, and then pastes it.
  await Promise.all([writeBackup(record({ one })), writeBackup(record({ one, two }))]);
  expect((await stored()).media).toEqual(['one', 'two']);

  const { put } = IDBObjectStore.prototype;
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    // Refuses the copies of files, which are put as bare blobs, and lets records through.
    if (value instanceof Blob) throw new DOMException('', 'QuotaExceededError');
    return put.call(this, value, key);
  });
  // The record is stored and names "three" without a copy. "one" and "two" are dropped all the
  // same, since that depends on the record and not on the copying.
  expect(await writeBackup(record({ three }))).toBe(false);
  vi.restoreAllMocks();
  expect((await stored()).media).toEqual([]);
});

test('what a closed page left on the private disk stays as long as a backup has no copy of its media', async () => {
  const [one, two] = [file('1'), file('2')];
  for (const [entry, bytes] of Object.entries({ one, two })) {
    rememberPlace(bytes, { folder: 'vimbrel-opened', entry, start: 0 });
  }
  const { put } = IDBObjectStore.prototype;
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    if (key === 'two') throw new DOMException('', 'QuotaExceededError');
    return put.call(this, value, key);
  });
  const { writeBackup } = await openPage();
  expect(await writeBackup(record({ one, two }))).toBe(false);
  await closePages();

  // Other tests have files of their own there.
  const remove = vi.mocked(removeAbandonedEntries).mockResolvedValue();
  const next = await openPage();
  await next.readBackup();
  await next.dropForgotten();
  // The record needs both files, but "one" has a copy in the database, so just the entry of "two"
  // must stay on the disk.
  expect(remove).toHaveBeenLastCalledWith(new Set(['two']));
  await next.dropFound();
  await next.dropForgotten();
  expect(remove).toHaveBeenLastCalledWith(new Set());
  vi.restoreAllMocks();
});

test('copies that no record names go with the next start', async () => {
  const { writeBackup } = await openPage();
  await writeBackup(record({ one: file('1') }));
  const database = await openDatabase();
  const transaction = database.transaction('media', 'readwrite');
  transaction.objectStore('media').put(file('2'), 'two');
  await finished(transaction);
  database.close();
  const start = async () => {
    const page = await openPage();
    await page.readBackup();
    await page.dropForgotten();
  };
  await start();
  // The first page still holds "current", a lock that isn't among those of the starting page, so
  // `dropForgotten` stops before it drops copies.
  expect((await stored()).media, 'another page may be about to name it').toEqual(['one', 'two']);
  await closePages();
  await start();
  expect((await stored()).media).toEqual(['one']);
});

test('pages that are open together keep what each has, for those that follow', async () => {
  const open = [await openPage(), await openPage(), await openPage()];
  for (const [index, { writeBackup }] of open.entries()) {
    // Each write notes its key in the shared session storage. Left there, it would make the next
    // page try for a held record 40 times, 50 ms apart, about two seconds.
    sessionStorage.clear();
    const fields = { fileName: `Film ${index}`, dirty: index > 0, savedAt: index };
    await writeBackup(record({ [`file ${index}`]: file(String(index)) }, fields));
  }
  expect((await stored()).media).toEqual(['file 0', 'file 1', 'file 2']);
  const isDirty = ({ dirty }: { dirty: boolean }) => dirty;
  // Two records are dirty, but their pages hold the locks.
  expect(await (await openPage()).readBackup(isDirty)).toBeNull();
  await closePages();

  const next = [await openPage(), await openPage(), await openPage()];
  const found = [];
  for (const { readBackup } of next) {
    sessionStorage.clear();
    found.push((await readBackup(isDirty))?.fileName);
  }
  // The first page takes "Film 2", gives "Film 1" back for the second, and removes "Film 0", which
  // isn't wanted, together with its file. The third finds nothing left.
  expect(found, 'the newest first').toEqual(['Film 2', 'Film 1', undefined]);
  expect((await stored()).media).toEqual(['file 1', 'file 2']);
});

/**
 * A function can't be cloned, so the put that meets it throws.
 */
const refused = () => {};

test.each([
  ['document', { fileName: refused }],
  ['history', { fileName: 'Broken', history: { entries: [], meta: [], index: refused } }],
])(
  'a write that fails at the %s leaves the last backup whole, and the next one succeeds',
  async (_, broken) => {
    const { writeBackup } = await openPage();
    await writeBackup(record({ one: file('1') }));
    expect(await writeBackup(record({ two: file('2') }, broken as never))).toBe(false);
    // "Film" instead of "Broken" shows that the document is undone too when the history after it
    // fails. "one" is still there because a failed record returns before `dropFiles`.
    expect(await findAfterClosing()).toMatchObject({ fileName: 'Film', missing: new Map() });
    expect(await writeBackup(record({ two: file('2') }))).toBe(true);
    // `named` changes after a successful write, so it still held "one" from the first, and this
    // write lets that go.
    expect((await stored()).media).toEqual(['two']);
  },
);

test('drawn pictures of any size are stored with their undo steps', async () => {
  const { writeBackup } = await openPage();
  // The browser refuses a value of 128 MB.
  const picture = `data:,${'a'.repeat(70 * 2 ** 20)}`;
  // Two pictures of 70 MB make 140 MB in one value, over the limit. Both are longer than 65,536
  // characters and are stored as blobs, while the small one stays a string.
  const media = { one: picture, two: picture, small: 'data:,b' };
  const history = { entries: [testProject([testClip('cat')])], meta: [{ label: '', time: '' }], index: 0 };
  expect(await writeBackup(record({}, { history: { ...history, media } }))).toBe(true);
  const { one, two, small } = (await findAfterClosing())!.history!.media!;
  // Compared beforehand, so that a failure prints booleans and not the pictures.
  expect([one === picture, two === picture, small]).toEqual([true, true, media.small]);
});

test('while the project plays its document is stored beside the history, which waits', async () => {
  const { writeBackup } = await openPage();
  const history = { entries: [testProject([testClip('cat')])], meta: [{ label: '', time: '' }], index: 0 };
  await writeBackup(record({ one: file('1') }, { history }));
  // A quick write adds the files of the last record to its own, here "one" to "two", as the stored
  // history may still need them.
  await writeBackup(record({ two: file('2') }, { fileName: 'Later' }), { quick: true });
  const found = await findAfterClosing();
  expect(found).toMatchObject({ fileName: 'Later', history: { index: 0 } });
  expect([...found!.blobs.keys()].sort()).toEqual(['one', 'two']);
});

test('a file that its owner has changed is passed over, and one in the database outlives its owner', async () => {
  const disk = await navigator.storage.getDirectory();
  const handle = await disk.getFileHandle(crypto.randomUUID(), { create: true });
  const write = async (text: string) => {
    const stream = await handle.createWritable();
    await stream.write(text);
    await stream.close();
    return handle.getFile();
  };
  const { writeBackup } = await openPage();
  const early = registerMedia(await write('early'));
  expect(await writeBackup(record({ [early]: mediaBlob(early)! }))).toBe(true);
  // Writing to the file again makes the earlier `File` unreadable, so from here on "early" can
  // come from its copy alone. Removing the entry then does the same to "late".
  const late = await write('late');
  await disk.removeEntry(handle.name);
  expect(await mediaBlob(early)!.text()).toBe('early');

  // Elements follow, the sound of a film included.
  expect(mediaUrl(early)).toBe(early);
  expect(await leaveMovedFiles()).toBe(true);
  expect(await (await fetch(mediaUrl(early))).text()).toBe('early');

  // A file that can't be read any more doesn't count as a failure, unlike one without room: the
  // result is true, and "late" turns up among the missing.
  expect(await writeBackup(record({ [early]: mediaBlob(early)!, late }))).toBe(true);
  const found = await findAfterClosing();
  expect([await found!.blobs.get(early)!.text(), [...found!.missing.keys()]]).toEqual(['early', ['late']]);
});
