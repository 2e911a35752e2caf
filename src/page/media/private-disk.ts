/**
 * Files on the browser's private disk. A page holds a lock for each entry that it may still use, so an entry
 * that nobody holds was left by a closed page and may go.
 */

const DAY = 24 * 60 * 60 * 1000;

/** What the folders are for, and for how long an entry outlives its page. */
const FOLDERS = new Map([
  ['vimbrel-convert', 0],
  // The browser may still be copying a download when its page closes.
  ['vimbrel-download', DAY],
  ['vimbrel-opened', DAY],
]);

export type PrivateFolder = 'vimbrel-convert' | 'vimbrel-download' | 'vimbrel-opened';

const lockName = (folder: string, entry: string) => `${folder}/${entry}`;

/** Null where the browser has no private disk, or refuses it, as some do in a private window. */
export async function privateFolder(name: PrivateFolder): Promise<FileSystemDirectoryHandle | null> {
  const root = await navigator.storage?.getDirectory?.().catch(() => null);
  return root?.getDirectoryHandle(name, { create: true }) ?? null;
}

/** Keeps an entry until the page closes or the returned function runs. */
export function holdEntry(folder: PrivateFolder, entry: string): () => void {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  void navigator.locks?.request(lockName(folder, entry), () => released);
  return release;
}

/** The browser gives a busy worker two seconds before it ends it and closes its files. */
export async function removeEntry(folder: PrivateFolder, entry: string): Promise<void> {
  const parent = await privateFolder(folder);
  for (let attempt = 1; parent; attempt++) {
    try {
      return await parent.removeEntry(entry, { recursive: true });
    } catch (error) {
      if ((error as Error).name === 'NotFoundError') return;
      if (attempt === 20) throw error;
      await new Promise((resolve) => setTimeout(resolve, 250));
    }
  }
}

/** Removes what closed pages left. Run once when the page starts. */
export async function removeAbandonedEntries(): Promise<void> {
  if (!navigator.locks) return;
  for (const [name, age] of FOLDERS) {
    const folder = await privateFolder(name as PrivateFolder);
    if (!folder) return;
    for await (const entry of folder.values()) {
      const options = { ifAvailable: true };
      await navigator.locks.request(lockName(name, entry.name), options, async (lock) => {
        if (!lock || (await ageOf(entry)) < age) return;
        // One that can't go yet goes another time.
        await folder.removeEntry(entry.name, { recursive: true }).catch(() => {});
      });
    }
  }
}

/** A file is empty until it was written to its end: what was left half done is of no use to anybody. */
async function ageOf(entry: FileSystemHandle): Promise<number> {
  if (entry.kind === 'directory') return 0;
  const { size, lastModified } = await (entry as FileSystemFileHandle).getFile();
  return size ? Date.now() - lastModified : Number.POSITIVE_INFINITY;
}
