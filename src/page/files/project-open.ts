/** Tells a folder's document from a package, and finds the folder of a chosen document. */
import type { StoredProject } from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';

type FolderPicker = (options: {
  id: string;
  mode: 'readwrite';
  startIn?: FileSystemHandle;
}) => Promise<FileSystemDirectoryHandle>;

const folderPicker = () => (window as { showDirectoryPicker?: FolderPicker }).showDirectoryPicker;

export const canOpenFolders = () => folderPicker() !== undefined;

/** Null when the person calls it off. */
export async function chooseFolder(
  startIn: FileSystemHandle | null = null,
): Promise<FileSystemDirectoryHandle | null> {
  try {
    const options = { id: 'vimbrel-project', mode: 'readwrite' as const, ...(startIn && { startIn }) };
    return await folderPicker()!.call(window, options);
  } catch (error) {
    if ((error as Error).name === 'AbortError') return null;
    throw error;
  }
}

/** Both kinds of files can bear the same name, so only the content tells. */
export async function projectFileKind(file: Blob): Promise<'document' | 'archive'> {
  const head = file.slice(0, 512);
  if ((await head.text()).trimStart().startsWith('{')) return 'document';
  const [first, second] = new Uint8Array(await head.arrayBuffer());
  if (first === 0x50 && second === 0x4b) return 'archive';
  throw new Error('INVALID_PROJECT_FILE');
}

/** A picker gives no access to a file's neighbours: the folder that is granted later must hold the same document. */
export async function selectedProjectDocument(
  folder: FileSystemDirectoryHandle,
  file: File,
): Promise<{ text: string; project: StoredProject }> {
  const found = await (await folder.getFileHandle(file.name)).getFile();
  const text = await found.text();
  if (text !== (await file.text())) throw new Error('PROJECT_FOLDER_MISMATCH');
  return { text, project: parseSavedDocument(text, file.name) };
}

/** The file at a relative path. With `create` it is made, and the folders around it. */
export async function fileInFolder(
  folder: FileSystemDirectoryHandle,
  path: string,
  { create = false } = {},
): Promise<FileSystemFileHandle> {
  const names = path.split(/[\\/]/).filter(Boolean);
  let inner = folder;
  for (const name of names.slice(0, -1)) inner = await inner.getDirectoryHandle(name, { create });
  return inner.getFileHandle(names.at(-1)!, { create });
}
