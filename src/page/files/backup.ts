/**
 * Keeps the working state in the browser, in a database of its own, so that a crash or a closed tab loses nothing.
 *
 * The first page that is open writes the record "current". Further pages have records of their own, so none of them
 * overwrites the work of another; a lock for each record tells whether its page is still there.
 */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { nextTask } from '../kit/next-frame.ts';
import { change, DATABASE, read } from '../media/editor-database.ts';
import { dropFiles, keepFiles, keptFiles, keptNames } from '../media/kept-files.ts';
import { type KnownFile, knownFile } from '../media/known-file.ts';
import { removeAbandonedEntries } from '../media/private-disk.ts';
import type { Snapshot } from '../session/history/history-types.ts';
import type { ProjectPlace } from './project-place.ts';

export interface BackupTransfer {
  /** Known to the page of the other language only. */
  token: string;
  handle: FileSystemFileHandle | null;
  /** The place of the saved undo step, −1 when there is none. */
  savedIndex: number;
}

export interface BackupHistory {
  entries: Snapshot[];
  meta: { label: string; time: string }[];
  index: number;
  /** The data URLs behind the references in the steps. Older backups have them with those of the document. */
  media?: Record<string, string>;
}

/** What tells whether somebody may want a backup. */
export interface BackupFacts {
  project: Snapshot;
  savedAt: number;
  dirty: boolean;
  /** All of it went into a download, of which nobody hears whether it came to an end. */
  isDownloaded?: boolean;
  fileName: string;
  projectNameIsDefault: boolean;
  /** Where the playhead stood. Older backups don't tell. */
  frame?: number;
  transfer?: BackupTransfer;
  place?: ProjectPlace;
}

export type BackupLabel = Omit<BackupFacts, 'project' | 'savedAt'>;

export interface BackupRecord extends BackupFacts {
  history?: BackupHistory | undefined;
  /** The data URLs behind the references in the document. */
  media: Record<string, string>;
  /** The files that the documents use, by the source that names them there. */
  blobs: Map<string, Blob>;
}

/** A long data URL is stored as a file: the browser refuses a record of 128 MB, but files don't count. */
type StoredMedia = Record<string, string | Blob>;
const LONG_URL = 2 ** 16;

interface StoredHistory extends Omit<BackupHistory, 'media'> {
  media?: StoredMedia | undefined;
}

/** The history lies beside it, and in older records in it. */
interface StoredRecord extends BackupFacts {
  media: StoredMedia;
  history?: StoredHistory;
  blobKeys?: string[];
  /** In case that there is no copy. */
  blobFacts?: KnownFile[];
  /** Older records have these alone. */
  blobTypes?: string[];
}

export interface FoundBackup extends BackupRecord {
  key: string;
  /** Files without a copy. */
  missing: Map<string, KnownFile>;
}

type Wanted = (record: Readonly<BackupFacts>, key: string) => boolean;

const FIRST = 'current';
const TAB_KEY = 'vimbrel.backup';
/** Where pages tell the key of the record that they have come for. */
const ASKED = `${DATABASE}/asked`;

/** A page that closes gives its record free a moment later. So that is tried several times, after so many milliseconds. */
const RETRY_MS = 50;
const TRIES = 4;
const TRIES_IF_ASKED = 40;

/** What a tab that sleeps may come back to stays for some days, with its files as long as all that is kept takes so little room. */
const DAYS = 3;
const ROOM = 2 ** 31;

/** A record's key, held until the page closes or gives it back. */
interface Place {
  key: string;
  giveBack(): void;
}

let armed = false;
const queue = createSerialQueue();
/** Where this page's own work goes. */
let own: Place | null = null;
/** Where the work lies that was found and has no answer yet. */
let found: Place | null = null;
/** The files that the page's own record names. */
let named: ReadonlyMap<string, KnownFile> = new Map();
/** The files of the newest backup, from the moment it begins. */
let latest: ReadonlyMap<string, Blob> = new Map();

/** Until this is called nothing is written. */
export function allowBackupWrites(): void {
  armed = true;
}

/**
 * Whether the record and its files are stored now. Without room for a file the record still is, so that only this file is
 * missing; what keeps a record from being stored leaves the last one whole. A `quick` write leaves the history and its
 * files as they were stored last. `isLeaving` for a page that is being left: it may hear no answer any more.
 */
export async function writeBackup(
  record: BackupRecord,
  { quick = false, isLeaving = false } = {},
): Promise<boolean> {
  if (!armed) return false;
  try {
    latest = record.blobs;
    // Side by side: the copy of a long film would hold up the record.
    const writing = queue.run(() => writeRecord(record, { quick, isLeaving }));
    const [written, copied] = await Promise.allSettled([writing, keepFiles(record.blobs, { isLeaving })]);
    if (written.status === 'rejected') return false;
    // Those that have found no room need it most. What is pasted again meanwhile stays.
    await dropFiles(written.value, (name) => named.has(name) || latest.has(name));
    return copied.status === 'fulfilled';
  } catch {
    return false;
  }
}

/** Notes whether the stored work is saved, and where. The next whole record takes its time. */
export function labelBackup(label: BackupLabel): Promise<void> {
  return queue.run(async () => {
    const record = own && (await readRecord(own.key));
    if (record) await change('backup', (store) => store.put({ ...record, ...label }, own!.key));
  });
}

/**
 * What a page that is gone has left, if it is `wanted`; the one of the key `first` before all others. It stays there until
 * `takeFound` or `dropFound`, while this page's work goes into a record of its own. Null says that there is nothing; every
 * failure rejects, so that it is never taken for that. What `mayWait` is left for its own tab.
 */
export function readBackup(
  wanted: Wanted = () => true,
  { first = null, mayWait = () => false }: { first?: string | null; mayWait?: Wanted } = {},
): Promise<FoundBackup | null> {
  return queue.run(async () => {
    const place = await choosePlace(wanted, first, mayWait);
    const record = await readRecord(place.key);
    if (!record || !wanted(record, place.key)) {
      use(place, record);
      return null;
    }
    found = place;
    use(await freePlace(), null);
    return wholeBackup(place, record);
  });
}

/** The same for what else is left, once `dropFound` has made room for it. This page's own record stays where it is. */
export function readNextBackup(wanted: Wanted): Promise<FoundBackup | null> {
  return queue.run(async () => {
    for (const key of await newestFirst(await usedKeys(), wanted)) {
      const place = key === own?.key ? null : await takePlace(key, 1);
      // Another page may have had it until now.
      const record = place && (await readRecord(key));
      if (record && wanted(record, key)) {
        found = place;
        return wholeBackup(place, record);
      }
      place?.giveBack();
    }
    return null;
  });
}

/** A record with its history and its files. */
async function wholeBackup({ key }: Place, record: StoredRecord): Promise<FoundBackup> {
  const { blobKeys: _keys, blobFacts: _facts, blobTypes: _types, ...fields } = record;
  const files = namedFiles(record);
  const history =
    fields.history ??
    (await read<StoredHistory | undefined>('backup', (store) => store.get(historyKey(key))));
  const blobs = await keptFiles([...files.keys()]);
  for (const name of blobs.keys()) files.delete(name);
  return {
    ...fields,
    media: await readMedia(fields.media),
    history: history && { ...history, media: history.media && (await readMedia(history.media)) },
    ...{ key, blobs, missing: files },
  };
}

const storedHistory = ({ media, ...steps }: BackupHistory): StoredHistory => ({
  ...steps,
  media: media && storedMedia(media),
});

function storedMedia(media: Record<string, string>): StoredMedia {
  const stored = Object.entries(media).map(([name, url]) => [
    name,
    url.length > LONG_URL ? new Blob([url]) : url,
  ]);
  return Object.fromEntries(stored);
}

async function readMedia(media: StoredMedia): Promise<Record<string, string>> {
  const urls = Object.entries(media).map(async ([name, url]) => [
    name,
    typeof url === 'string' ? url : await url.text(),
  ]);
  return Object.fromEntries(await Promise.all(urls));
}

function namedFiles(record: StoredRecord | null): Map<string, KnownFile> {
  const { blobKeys = [], blobFacts, blobTypes } = record ?? {};
  return new Map(
    blobKeys.map((name, index) => [name, blobFacts?.[index] ?? { type: blobTypes?.[index] ?? '' }]),
  );
}

/** The work that was found is the page's own now: the next write replaces its record. */
export function takeFound(): Promise<void> {
  return queue.run(async () => {
    if (!found) return;
    const [place, before] = [found, own];
    use(place, await readRecord(place.key));
    found = null;
    if (before) await leave(before);
  });
}

/** Deletes the work that was found, with its files. */
export function dropFound(): Promise<void> {
  return queue.run(async () => {
    const place = found;
    found = null;
    if (place) await leave(place);
  });
}

/** Gives the work that was found to a page that asks for it by its key, as the tab does that has made it and comes back. */
export function onFoundAsked(mayGive: () => boolean, given: () => void): void {
  new BroadcastChannel(ASKED).onmessage = ({ data: key }) => {
    if (found?.key !== key || !mayGive()) return;
    found!.giveBack();
    found = null;
    given();
  };
}

function use(place: Place, record: StoredRecord | null): void {
  own = place;
  named = namedFiles(record);
  rememberKey(place.key);
}

/** Gives the names of the files that nothing needs any more. */
async function writeRecord(
  { blobs, history, media, ...fields }: BackupRecord,
  { quick, isLeaving }: { quick: boolean; isLeaving: boolean },
): Promise<string[]> {
  if (!own) {
    const place = await choosePlace(() => false);
    use(place, await readRecord(place.key));
  }
  const { key } = own!;
  const facts = Array.from(blobs, async ([name, file]) => [name, await knownFile(file)] as const);
  const files = new Map(await Promise.all(facts));
  if (quick) for (const [name, facts] of named) if (!files.has(name)) files.set(name, facts);
  const record: StoredRecord = {
    ...{ ...fields, media: storedMedia(media) },
    ...{ blobKeys: [...files.keys()], blobFacts: [...files.values()] },
  };
  // The browser copies a long history as slowly as the page has put it together, and the page answers in between.
  if (!isLeaving) await nextTask();
  const writeDocument = (store: IDBObjectStore) => void store.put(record, key);
  const writeHistory = (store: IDBObjectStore) => {
    if (history) store.put(storedHistory(history), historyKey(key));
    else store.delete(historyKey(key));
  };
  const writeBoth = (store: IDBObjectStore) => {
    writeDocument(store);
    writeHistory(store);
  };
  if (quick) await change('backup', writeDocument);
  else if (isLeaving) await change('backup', writeBoth);
  else await change('backup', writeDocument, writeHistory);
  const unused = [...named.keys()].filter((name) => !files.has(name));
  named = files;
  return unused;
}

const historyKey = (key: string) => [key, 'history'];

const readRecord = async (key: string): Promise<StoredRecord | null> =>
  (await read<StoredRecord | undefined>('backup', (store) => store.get(key))) ?? null;

const usedKeys = async () =>
  (await read('backup', (store) => store.getAllKeys())).filter((key) => typeof key === 'string');

/**
 * The place of the newest record that is wanted and whose page is gone; without one, the first that is free. What is not
 * wanted and not replaced soon is removed: its files can be large.
 */
async function choosePlace(
  wanted: Wanted,
  first: string | null = null,
  mayWait: Wanted = () => false,
): Promise<Place> {
  const before = keyOfTab();
  const used = await usedKeys();
  const newest = await newestFirst(used, wanted);
  const asked = [...used.filter((key) => key === first), ...(before ? [before] : [])];
  const pages = new BroadcastChannel(ASKED);
  let chosen: Place | null = null;
  let isFound = false;
  for (const key of new Set([...asked, ...newest, FIRST, ...used])) {
    // A page that is reloaded follows close upon itself, and whoever only offers the work to the person gives it back.
    const place = asked.includes(key)
      ? await takePlace(key, TRIES_IF_ASKED, () => pages.postMessage(key))
      : await takePlace(key, key === FIRST ? TRIES : 1);
    if (!place) continue;
    const record = await readRecord(key);
    if (record && wanted(record, key)) {
      // Another page that starts is offered what is left.
      if (isFound) place.giveBack();
      else {
        if (chosen) await leave(chosen);
        chosen = place;
        isFound = true;
      }
    } else if (record && key !== before && mayWait(record, key) && (await canWait(key, record)))
      place.giveBack();
    else if (chosen) await leave(place);
    else chosen = place;
  }
  pages.close();
  return chosen ?? freePlace();
}

/** Where there is no room for its files the project's own place still has them. */
async function canWait(key: string, record: StoredRecord): Promise<boolean> {
  const { savedAt, place, blobKeys = [], blobFacts = [] } = record;
  if (Date.now() - savedAt > DAYS * 24 * 60 * 60 * 1000) return false;
  // Pages without a certificate are told nothing.
  const { usage = ROOM } = (await navigator.storage?.estimate()) ?? {};
  if (usage < ROOM) return true;
  if (!(place?.file ?? place?.folder)) return false;
  const facts = blobFacts.map(({ place: _, ...known }) => known);
  await change('backup', (store) => store.put({ ...record, blobFacts: facts }, key));
  await dropFiles(blobKeys, (name) => named.has(name));
  return true;
}

/** Those of the keys whose records are wanted. */
async function newestFirst(keys: readonly string[], wanted: Wanted): Promise<string[]> {
  const records = await Promise.all(keys.map(async (key) => ({ key, record: await readRecord(key) })));
  return records
    .flatMap(({ key, record }) => (record && wanted(record, key) ? { key, savedAt: record.savedAt } : []))
    .sort((one, other) => other.savedAt - one.savedAt)
    .map(({ key }) => key);
}

/** A place without a record. */
async function freePlace(): Promise<Place> {
  const used = new Set(await usedKeys());
  for (let number = 2; ; number++) {
    const key = `${FIRST}-${number}`;
    const place = used.has(key) ? null : await takePlace(key, 1);
    if (place) return place;
  }
}

async function leave({ key, giveBack }: Place): Promise<void> {
  const record = await readRecord(key);
  if (record) {
    await change('backup', (store) => {
      store.delete(key);
      store.delete(historyKey(key));
    });
    await dropFiles(record.blobKeys ?? [], (name) => named.has(name));
  }
  giveBack();
}

/** Removes what closed pages left and no record needs: copies, and files on the private disk. */
export async function dropForgotten(): Promise<void> {
  const copies = await keptNames();
  const records = await Promise.all((await usedKeys()).map((key) => readRecord(String(key))));
  const needed = new Map(records.flatMap((record) => [...namedFiles(record)]));
  const uncopied = new Map(needed);
  for (const name of copies) uncopied.delete(name);
  await removeAbandonedEntries(new Set([...uncopied.values()].flatMap(({ place }) => place?.entry ?? [])));
  if (!copies.length || (await hasOtherPages())) return;
  await dropFiles(copies, (name) => needed.has(name) || latest.has(name));
}

/** They copy files whose record follows a moment later. */
async function hasOtherPages(): Promise<boolean> {
  if (!navigator.locks) return true;
  const mine = [own, found].map((place) => place && lockName(place.key));
  const { held = [] } = await navigator.locks.query();
  return held.some(({ name = '' }) => name.startsWith(lockName('')) && !mine.includes(name));
}

const lockName = (key: string) => `${DATABASE}/${key}`;

/** Null when another page has the place, and keeps it for so many tries. `ask` runs before each but the first. */
async function takePlace(key: string, tries: number, ask?: () => void): Promise<Place | null> {
  if (!navigator.locks) return { key, giveBack() {} };
  for (let left = tries; left > 0; left--) {
    const place = await new Promise<Place | null>((resolve, reject) => {
      const hold = (lock: Lock | null) => {
        if (!lock) return resolve(null);
        return new Promise<void>((giveBack) => resolve({ key, giveBack }));
      };
      navigator.locks.request(lockName(key), { ifAvailable: true }, hold).catch(reject);
    });
    if (place) return place;
    if (left === 1) return null;
    ask?.();
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
  }
  return null;
}

/** The record that this tab had before it was loaded anew, or has now. */
export function keyOfTab(): string | null {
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
