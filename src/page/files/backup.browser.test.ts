import { afterEach, expect, test, vi } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import type { BackupRecord } from './backup.ts';

let pages = 0;

/** The module as a page has it that opens now, beside those that are open. */
async function openPage({ armed = true } = {}): Promise<typeof import('./backup.ts')> {
  sessionStorage.clear();
  const backup = await import(/* @vite-ignore */ `./backup.ts?page=${pages++}`);
  if (armed) backup.allowBackupWrites();
  return backup;
}

/** What closing every page does. */
async function closePages(): Promise<void> {
  for (const { name } of (await navigator.locks.query()).held ?? []) {
    if (name?.startsWith('vimbrel-editor/')) await navigator.locks.request(name, { steal: true }, () => {});
  }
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

async function stored(): Promise<{ records: string[]; media: string[] }> {
  const database = await openDatabase();
  const transaction = database.transaction(['backup', 'media']);
  const [records, media] = ['backup', 'media'].map((store) => transaction.objectStore(store).getAllKeys());
  await finished(transaction);
  database.close();
  return { records: records!.result.map(String), media: media!.result.map(String) };
}

afterEach(async () => {
  await closePages();
  await new Promise((resolve) => {
    indexedDB.deleteDatabase('vimbrel-editor').onsuccess = resolve;
  });
});

test('a page finds what the one before it left', async () => {
  const unarmed = await openPage({ armed: false });
  expect(await unarmed.writeBackup(record({}))).toBe(false);
  expect(await unarmed.readBackup()).toBeNull();
  await closePages();

  const { writeBackup } = await openPage();
  expect(await writeBackup(record({ one: file('1'), two: file('2') }))).toBe(true);
  expect(await stored()).toEqual({ records: ['current'], media: ['one', 'two'] });
  await closePages();
  const next = await openPage();
  const found = await next.readBackup();
  expect(found).toMatchObject({ fileName: 'Film', dirty: true, missing: [] });
  expect(await found!.blobs.get('two')!.text()).toBe('2');

  await next.clearBackup();
  expect(await stored()).toEqual({ records: [], media: [] });
});

test('files are stored once, go when nothing uses them, and come back if somebody took them', async () => {
  const { writeBackup, readBackup } = await openPage();
  const [one, two] = [file('1'), file('2')];
  await writeBackup(record({ one, two }));
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  await writeBackup(record({ one }));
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
  expect((await readBackup())!.missing).toEqual(['one']);
  await writeBackup(record({ one }));
  expect((await readBackup())!.missing).toEqual([]);
});

test('pages that are open together keep what each has, for those that follow', async () => {
  const open = [await openPage(), await openPage(), await openPage()];
  for (const [index, { writeBackup }] of open.entries()) {
    sessionStorage.clear();
    const fields = { fileName: `Film ${index}`, dirty: index > 0 };
    await writeBackup(record({ [`file ${index}`]: file(String(index)) }, fields));
  }
  expect((await stored()).media).toEqual(['file 0', 'file 1', 'file 2']);
  const isDirty = ({ dirty }: { dirty: boolean }) => dirty;
  expect(await (await openPage()).readBackup(isDirty)).toBeNull();
  await closePages();

  const next = [await openPage(), await openPage(), await openPage()];
  const found = [];
  for (const { readBackup } of next) {
    sessionStorage.clear();
    found.push((await readBackup(isDirty))?.fileName);
  }
  expect(found).toEqual(['Film 1', 'Film 2', undefined]);
  expect((await stored()).media).toEqual(['file 1', 'file 2']);
});

test('a write that fails leaves the last backup whole, and the next one succeeds', async () => {
  const { writeBackup, readBackup } = await openPage();
  await writeBackup(record({ one: file('1') }));
  const broken = record({ two: file('2') }, { fileName: (() => {}) as unknown as string });
  expect(await writeBackup(broken)).toBe(false);
  expect(await readBackup()).toMatchObject({ fileName: 'Film', missing: [] });
  expect(await writeBackup(record({ two: file('2') }))).toBe(true);
  expect((await stored()).media).toEqual(['two']);
});
