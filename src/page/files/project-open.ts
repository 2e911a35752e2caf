/** Tells a folder's document from a package, and finds the folder of a chosen document. */
import type { StoredProject } from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { decodeAnyText } from '#core/language/decode-text.ts';
import { t } from '#core/language/i18n.ts';
import { readSettled } from './settled-file.ts';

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
  const head = new Uint8Array(await file.slice(0, 512).arrayBuffer());
  if (decodeAnyText(head).trimStart().startsWith('{')) return 'document';
  const [first, second] = head;
  if (first === 0x50 && second === 0x4b) return 'archive';
  throw new Error('INVALID_PROJECT_FILE');
}

/**
 * A picker gives no access to a file's neighbours. The folder that is granted later must hold the same file, or where no handle
 * tells, the same document: agents may have written it since.
 */
export async function selectedProjectDocument(
  folder: FileSystemDirectoryHandle,
  chosen: File,
  handle: FileSystemFileHandle | null = null,
): Promise<{ file: File; project: StoredProject }> {
  const found = await folder.getFileHandle(chosen.name).catch((error) => {
    // So browsers refuse names that Windows doesn't take.
    if (error.name !== 'TypeError') throw error;
    throw new Error(
      t(
        '브라우저는 이름에 ?나 ~ 같은 기호가 있는 프로젝트 파일을 열지 못합니다. 이름을 바꾼 뒤 다시 여세요.',
      ),
    );
  });
  const isChosen = handle !== null && (await found.isSameEntry(handle));
  const present = await found.getFile();
  if (!isChosen && (await present.text()) !== (await chosen.text())) {
    throw new Error('PROJECT_FOLDER_MISMATCH');
  }
  const { file, content: project } = await readSettled(present, { handle: found }, readDocument);
  return { file, project };
}

/** The document in a file that stands alone, or beside its media. */
export const readDocument = async (file: File): Promise<StoredProject> =>
  parseSavedDocument(new Uint8Array(await file.arrayBuffer()), file.name);

/** The file at a relative path. With `create` it is made, and the folders around it. */
export async function fileInFolder(
  folder: FileSystemDirectoryHandle,
  path: string,
  { create = false } = {},
): Promise<FileSystemFileHandle> {
  const names = path.split(/[\\/]/).filter((name) => name && name !== '.');
  let inner = folder;
  for (const name of names.slice(0, -1)) {
    const here = inner;
    inner = await findSpelled(here, name, (own, making) => here.getDirectoryHandle(own, making), { create });
  }
  return findSpelled(inner, names.at(-1)!, (own, making) => inner.getFileHandle(own, making), { create });
}

type Making = { create: boolean };

/** Systems write one name in two ways, and archives bring names of the one to the other. */
async function findSpelled<Handle>(
  folder: FileSystemDirectoryHandle,
  name: string,
  find: (name: string, making?: Making) => Promise<Handle>,
  making: Making,
): Promise<Handle> {
  // Most names have one spelling, and large folders are slow to list.
  if (name.normalize('NFC') === name.normalize('NFD')) return find(name, making);
  const found = await find(name).catch(() => null);
  if (found) return found;
  for await (const own of folder.keys()) {
    if (own !== name && own.normalize() === name.normalize()) return find(own);
  }
  return find(name, making);
}
