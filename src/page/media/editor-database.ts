/**
 * The database in which the browser keeps a person's work: the records of what was edited, and the files that these name.
 * Files have a store of their own, so that records are never kept waiting while a long film is copied.
 */
import { t } from '#core/language/i18n.ts';

export const DATABASE = 'vimbrel-editor';
const VERSION = 2;

type StoreName = 'backup' | 'media';

let database: Promise<IDBDatabase> | null = null;
const lossListeners = new Set<() => void>();

/** Tells that the database has gone while the page was open, as when somebody clears the site's data. */
export const onDatabaseLoss = (listener: () => void) => lossListeners.add(listener);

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
      opened.onclose = () => {
        database = null;
        for (const listener of lossListeners) listener();
      };
      resolve(opened);
    };
    request.onerror = () => reject(request.error);
  });
  return database;
}

/** After a failure the next task opens the database anew. One whose database was deleted meanwhile begins again itself. */
async function attempt<T>(task: (opened: IDBDatabase) => Promise<T>, isSecond = false): Promise<T> {
  const opening = open();
  try {
    return await task(await opening);
  } catch (error) {
    const opened = await opening.catch(() => null);
    const wasClosed = opened !== null && isClosed(opened);
    if (database === opening) database = null;
    opened?.close();
    if (wasClosed && !isSecond) return attempt(task, true);
    throw error;
  }
}

function isClosed(opened: IDBDatabase): boolean {
  try {
    opened.transaction('backup').abort();
    return false;
  } catch {
    return true;
  }
}

export function read<T>(store: StoreName, ask: (store: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  return attempt((opened) => answer(ask(opened.transaction(store).objectStore(store))));
}

/** Either all edits happen or nothing. Each has a turn of its own: the browser copies what it stores while the page waits. */
export function change(
  store: StoreName,
  ...edits: readonly ((store: IDBObjectStore) => void)[]
): Promise<void> {
  return attempt(async (opened) => {
    const transaction = opened.transaction(store, 'readwrite');
    const done = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onerror = () => reject(transaction.error);
      transaction.onabort = () => reject(transaction.error ?? new Error(t('백업이 취소되었습니다.')));
    });
    const records = transaction.objectStore(store);
    const waiting = [...edits];
    function editNext(): void {
      try {
        waiting.shift()?.(records);
        // Any request keeps the transaction open for another turn.
        if (waiting.length) records.count().onsuccess = editNext;
        // By itself that happens only in a later turn, which a page that is being left doesn't have.
        else transaction.commit();
      } catch {
        // The browser has ended one that it refuses.
        if (!transaction.error) transaction.abort();
      }
    }
    editNext();
    await done;
  });
}

function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
