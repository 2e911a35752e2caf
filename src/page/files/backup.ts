/**
 * Keeps the working state in the browser, in a database of its own, so that a crash or a closed tab loses nothing.
 *
 * The first page that is open writes the record "current". Further pages have records of their own, so none of them
 * overwrites the work of another; a lock for each record tells whether its page is still there.
 */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { t } from '#core/language/i18n.ts';
import type { Snapshot } from '../session/history/history-types.ts';

export interface BackupTransfer {
  /** Known to the page of the other language only. */
  token: string;
  handle: FileSystemFileHandle | null;
  /** The place of the saved undo step, −1 when there is none. */
  savedIndex: number;
}

export interface BackupFields {
  project: Snapshot;
  history?: { entries: Snapshot[]; meta: { label: string; time: string }[]; index: number };
  /** The data URLs behind the references in the documents. */
  media: Record<string, string>;
  savedAt: number;
  dirty: boolean;
  fileName: string;
  projectNameIsDefault: boolean;
  transfer?: BackupTransfer;
}

export interface BackupRecord extends BackupFields {
  /** The files that the documents use, by the source that names them there. */
  blobs: Map<string, Blob>;
}

interface StoredRecord extends BackupFields {
  blobKeys: string[];
}

export interface FoundBackup extends BackupRecord {
  /** Files that should be there and are not. */
  missing: string[];
}

type Wanted = (record: Readonly<BackupFields>) => boolean;

const DATABASE = 'vimbrel-editor';
const VERSION = 2;
const FIRST = 'current';
const TAB_KEY = 'vimbrel.backup';

/** A page that closes gives its record free a moment later. So that is tried several times, after so many milliseconds. */
const RETRY_MS = 50;
const TRIES = 4;
const TRIES_AFTER_RELOAD = 40;

/** A record's key, held until the page closes or gives it back. */
interface Place {
  key: string;
  giveBack(): void;
}

let armed = false;
const queue = createSerialQueue();
let database: Promise<IDBDatabase> | null = null;
let own: Place | null = null;
/** The files that are stored for the page's own record. */
let storedKeys: ReadonlySet<string> = new Set();

/** Until this is called nothing is written: there may be something to restore. */
export function allowBackupWrites(): void {
  armed = true;
}

/**
 * Whether the record and its files are stored now. If not, what was there before is whole. `isLeaving` for a page that is
 * being left: it may hear no answer any more.
 */
export function writeBackup(record: BackupRecord, { isLeaving = false } = {}): Promise<boolean> {
  if (!armed) return Promise.resolve(false);
  return enqueue(() => write(record, isLeaving)).then(
    () => true,
    () => false,
  );
}

/**
 * What a page that is gone has left, if it is `wanted`. Null says that there is nothing; every failure rejects, so that
 * it is never taken for that.
 */
export function readBackup(wanted: Wanted = () => true): Promise<FoundBackup | null> {
  return enqueue(async () => {
    own ??= await choosePlace(wanted);
    const record = await readRecord(own.key);
    return record && wanted(record) ? await withFiles(record) : null;
  });
}

/** Deletes the page's record with its files. */
export function clearBackup(): Promise<void> {
  return enqueue(async () => {
    await remove(await ownKey(), storedKeys);
    storedKeys = new Set();
  }).catch(() => {
    // The next write replaces it.
  });
}

/** One after another. After a failure, such as that of a deleted database, the next one opens it anew. */
function enqueue<T>(task: () => Promise<T>): Promise<T> {
  return queue.run(async () => {
    try {
      return await task();
    } catch (error) {
      const failed = database;
      database = null;
      (await failed?.catch(() => null))?.close();
      throw error;
    }
  });
}

async function write({ blobs, ...fields }: BackupRecord, isLeaving: boolean): Promise<void> {
  const key = await ownKey();
  const record: StoredRecord = { ...fields, blobKeys: [...blobs.keys()] };
  await change(async (records, media) => {
    const present = isLeaving ? storedKeys : new Set<IDBValidKey>(await answer(media.getAllKeys()));
    for (const [name, file] of blobs) if (!present.has(name)) media.put(file, name);
    for (const name of storedKeys) if (!blobs.has(name)) media.delete(name);
    records.put(record, key);
  });
  storedKeys = new Set(blobs.keys());
}

async function readRecord(key: string): Promise<StoredRecord | null> {
  const records = (await open()).transaction('backup').objectStore('backup');
  const record = await answer<StoredRecord | undefined>(records.get(key));
  return record ?? null;
}

async function withFiles({ blobKeys = [], ...fields }: StoredRecord): Promise<FoundBackup> {
  const media = (await open()).transaction('media').objectStore('media');
  const files = await Promise.all(blobKeys.map((key) => answer<Blob | undefined>(media.get(key))));
  const blobs = new Map<string, Blob>();
  for (const [index, key] of blobKeys.entries()) if (files[index]) blobs.set(key, files[index]);
  storedKeys = new Set(blobs.keys());
  return { ...fields, blobs, missing: blobKeys.filter((key) => !blobs.has(key)) };
}

async function ownKey(): Promise<string> {
  if (!own) {
    own = await choosePlace(() => false);
    storedKeys = new Set((await readRecord(own.key))?.blobKeys);
  }
  return own.key;
}

/**
 * The place of the first record that is wanted and whose page is gone; without one, the first that is free. What is not
 * wanted and not replaced soon is removed: its files can be large.
 */
async function choosePlace(wanted: Wanted): Promise<Place> {
  const records = (await open()).transaction('backup').objectStore('backup');
  const used = (await answer(records.getAllKeys())).map(String);
  const before = keyOfTab();
  let chosen: Place | null = null;
  for (const key of new Set([...(before ? [before] : []), FIRST, ...used])) {
    // A page that is reloaded follows close upon itself.
    const tries = key === before ? TRIES_AFTER_RELOAD : key === FIRST ? TRIES : 1;
    const place = await takePlace(key, tries);
    if (!place) continue;
    const record = await readRecord(key);
    if (record && wanted(record)) {
      if (chosen) await leave(chosen);
      chosen = place;
      break;
    }
    if (chosen) await leave(place);
    else chosen = place;
  }
  for (let number = 2; !chosen; number++) chosen = await takePlace(`${FIRST}-${number}`, 1);
  rememberKey(chosen.key);
  return chosen;
}

async function leave({ key, giveBack }: Place): Promise<void> {
  const record = await readRecord(key);
  if (record) await remove(key, record.blobKeys);
  giveBack();
}

function remove(key: string, files: Iterable<string> = []): Promise<void> {
  return change((records, media) => {
    records.delete(key);
    for (const name of files) media.delete(name);
  });
}

/** Null when another page has the place, and keeps it for so many tries. */
async function takePlace(key: string, tries: number): Promise<Place | null> {
  if (!navigator.locks) return { key, giveBack() {} };
  for (let left = tries; left > 0; left--) {
    const place = await new Promise<Place | null>((resolve, reject) => {
      const hold = (lock: Lock | null) => {
        if (!lock) return resolve(null);
        return new Promise<void>((giveBack) => resolve({ key, giveBack }));
      };
      navigator.locks.request(`${DATABASE}/${key}`, { ifAvailable: true }, hold).catch(reject);
    });
    if (place) return place;
    if (left > 1) await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
  }
  return null;
}

function keyOfTab(): string | null {
  try {
    return sessionStorage.getItem(TAB_KEY);
  } catch {
    return null;
  }
}

function rememberKey(key: string): void {
  try {
    sessionStorage.setItem(TAB_KEY, key);
  } catch {
    // A reloaded page then looks for its record like a new one.
  }
}

function open(): Promise<IDBDatabase> {
  database ??= new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE, VERSION);
    request.onupgradeneeded = () => {
      for (const store of ['backup', 'media']) {
        if (!request.result.objectStoreNames.contains(store)) request.result.createObjectStore(store);
      }
    };
    request.onsuccess = () => {
      const opened = request.result;
      // Somebody deletes the database, or brings it to a newer form.
      opened.onversionchange = () => {
        opened.close();
        database = null;
      };
      resolve(opened);
    };
    request.onerror = () => reject(request.error);
  });
  return database;
}

/** Either all of an edit happens or nothing. It may await answers of the stores, and nothing else. */
async function change(
  edit: (records: IDBObjectStore, media: IDBObjectStore) => void | Promise<void>,
): Promise<void> {
  const transaction = (await open()).transaction(['backup', 'media'], 'readwrite');
  const done = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onerror = () => reject(transaction.error);
    transaction.onabort = () => reject(transaction.error ?? new Error(t('백업이 취소되었습니다.')));
  });
  try {
    await edit(transaction.objectStore('backup'), transaction.objectStore('media'));
    // By itself that happens only in a later turn, which a page that is being left doesn't have.
    transaction.commit();
  } catch {
    transaction.abort();
  }
  await done;
}

function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
