/**
 * Converted files live in the browser's private disk, each run in a folder of its own.
 * A page holds a lock for each folder whose files it may still use, so any other folder may go.
 */
import { CONVERT_FOLDER } from './disk-outputs.ts';

const lockName = (folder: string) => `${CONVERT_FOLDER}/${folder}`;

export interface ConvertFolder {
  name: string;
  /** Removes the folder of a run that failed, and goes on trying while a stopped worker still holds it. */
  discard(): void;
}

async function convertFolders(): Promise<FileSystemDirectoryHandle | null> {
  if (!navigator.storage?.getDirectory) return null;
  const root = await navigator.storage.getDirectory();
  return root.getDirectoryHandle(CONVERT_FOLDER, { create: true });
}

export function claimConvertFolder(): ConvertFolder {
  const name = crypto.randomUUID();
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  void navigator.locks?.request(lockName(name), () => released);
  return {
    name,
    discard() {
      removeFolder(name).then(release, release);
    },
  };
}

/** The browser gives a busy worker two seconds before it ends it and closes its files. */
async function removeFolder(name: string): Promise<void> {
  const parent = await convertFolders();
  for (let attempt = 1; parent; attempt++) {
    try {
      return await parent.removeEntry(name, { recursive: true });
    } catch (error) {
      if ((error as Error).name === 'NotFoundError') return;
      if (attempt === 20) throw error;
      await new Promise((resolve) => setTimeout(resolve, 250));
    }
  }
}

/** Removes the folders that closed pages left. Run once when the page starts. */
export async function removeAbandonedConversions(): Promise<void> {
  const parent = navigator.locks && (await convertFolders());
  if (!parent) return;
  for await (const name of parent.keys()) {
    await navigator.locks.request(lockName(name), { ifAvailable: true }, async (lock) => {
      if (lock) await parent.removeEntry(name, { recursive: true });
    });
  }
}
