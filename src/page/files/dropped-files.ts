/** The files that a drop brings, with those inside dropped folders. */
import { isImportableMedia } from '#core/media/import-kinds.ts';

/** A file that came in by a panel's own window is of another class, and can't be read any more once that closes. */
export function ownFile(file: File): File {
  return file instanceof File ? file : structuredClone(file);
}

/**
 * To be called while the drop is handled: afterwards the browser forgets what was dropped. Of a folder only the media are
 * taken, and each knows its path in it, like the files of a chosen folder.
 */
export async function filesOfDrop(data: DataTransfer | null): Promise<File[]> {
  const items = Array.from(data?.items ?? []).filter((item) => item.kind === 'file');
  const dropped = items.map((item) => ({ entry: item.webkitGetAsEntry(), file: item.getAsFile() }));
  const files = await Promise.all(
    dropped.map(async ({ entry, file }) => {
      if (entry?.isDirectory) return (await filesInside(entry)).filter(isImportableMedia);
      return file ? [ownFile(file)] : [];
    }),
  );
  return files.flat();
}

async function filesInside(entry: FileSystemEntry): Promise<File[]> {
  if (entry.isFile) {
    const file = await new Promise<File>((resolve, reject) => {
      (entry as FileSystemFileEntry).file(resolve, reject);
    });
    const path = entry.fullPath.replace(/^\//, '');
    return [Object.defineProperty(ownFile(file), 'webkitRelativePath', { value: path })];
  }
  const reader = (entry as FileSystemDirectoryEntry).createReader();
  const files: File[] = [];
  // A folder is read in pieces, the last of which is empty.
  for (;;) {
    const entries = await new Promise<FileSystemEntry[]>((resolve, reject) => {
      reader.readEntries(resolve, reject);
    });
    if (!entries.length) return files;
    for (const inner of entries) files.push(...(await filesInside(inner)));
  }
}
