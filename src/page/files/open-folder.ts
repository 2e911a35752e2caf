/** Opens a project that lies in a folder with its media beside it. The folder stays the project's place. */
import {
  HISTORY_FILE,
  historyFileOf,
  isForeignSource,
  LEGACY_PROJECT_FILE,
  liveSources,
  localSources,
  packedMediaType,
  type SavedHistory,
  type StoredProject,
  soundHistory,
} from '#core/files/package.ts';
import { refuseWebAddresses } from '#core/files/saved-document.ts';
import { t } from '#core/language/i18n.ts';
import { holdingMedia } from '#core/media/media-holds.ts';
import { registerPacked } from '#core/media/media-store.ts';
import { markSaved } from '../session/history/history.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { damagedNote, lostFiles } from './lost-media.ts';
import { rememberFile } from './outside-writes.ts';
import { fileInFolder, selectedProjectDocument } from './project-open.ts';
import { linkPath } from './project-place.ts';
import { openInstead, type UncheckedDocument, uncheckedHistory } from './replace-project.ts';

type FolderPicker = (options: {
  id: string;
  mode: 'readwrite';
  startIn?: FileSystemHandle;
}) => Promise<FileSystemDirectoryHandle>;

/** Undefined where pages can't open folders. */
export function folderPicker(): FolderPicker | undefined {
  const { showDirectoryPicker } = window as { showDirectoryPicker?: FolderPicker };
  return showDirectoryPicker?.bind(window);
}

/**
 * Asks for the folder that holds the chosen document. False when the person calls it off; rejects with a reason for them
 * when it is another folder.
 */
export async function openProjectFolder(file: File, handle: FileSystemFileHandle | null): Promise<boolean> {
  let folder: FileSystemDirectoryHandle;
  try {
    const options = { id: 'vimbrel-project', mode: 'readwrite' as const, ...(handle && { startIn: handle }) };
    folder = await folderPicker()!(options);
  } catch (error) {
    if ((error as Error).name === 'AbortError') return false;
    throw error;
  }
  try {
    await holdingMedia(() => openFrom(folder, file));
  } catch (error) {
    const { name, message } = error as Error;
    if (message !== 'PROJECT_FOLDER_MISMATCH' && name !== 'NotFoundError') throw error;
    throw new Error(t('선택한 프로젝트 파일이 있는 폴더를 선택해 주세요.'));
  }
  const opened = t('{0} 폴더 프로젝트를 열었습니다. 미디어는 폴더에 그대로 있습니다.', file.name);
  const damaged = lostFiles();
  status(damaged.length ? damagedNote(damaged) : opened);
  return true;
}

async function openFrom(folder: FileSystemDirectoryHandle, file: File): Promise<void> {
  const { project } = await selectedProjectDocument(folder, file);
  refuseWebAddresses(project);
  const media = createFolderMedia(folder);
  for (const path of localSources(project)) await media.register(path);
  const history = await readHistory(folder, file.name, media);
  const document = media.bring(project);
  await openInstead(document as UncheckedDocument, history && uncheckedHistory(history));
  const name = typeof project.name === 'string' ? project.name.trim() : '';
  await rememberFile(folder, file);
  const { paths: linkedPaths } = media;
  Object.assign(session, { projectDir: folder, documentName: file.name, fileHandle: null, linkedPaths });
  session.projectName = name || folder.name;
  session.projectNameIsDefault = project.name === undefined;
  markSaved();
}

type FolderMedia = ReturnType<typeof createFolderMedia>;

/** Media of the folder as the page uses them: the files themselves, never copies. */
function createFolderMedia(folder: FileSystemDirectoryHandle) {
  const sources = new Map<string, string>();
  const paths = new Map<string, string>();

  async function register(path: string): Promise<void> {
    if (!path || sources.has(path) || !staysInside(path)) return;
    const handle = await fileInFolder(folder, path).catch((error: Error) => {
      throw error.name === 'NotFoundError' ? new Error(t('미디어가 없습니다: ') + path) : error;
    });
    const file = await handle.getFile();
    const type = packedMediaType(path) ?? file.type;
    const source = await registerPacked(file.type === type ? file : file.slice(0, file.size, type));
    sources.set(path, source);
    linkPath(paths, source, path);
  }

  return {
    /** Where each source lies in the folder. */
    paths,
    register,
    has: (path: string) => sources.has(path),
    /** The document with its media as sources of the page. */
    bring: (document: StoredProject): StoredProject =>
      liveSources(document, (path) => sources.get(path) ?? path),
  };
}

function staysInside(path: string): boolean {
  return !isForeignSource(path) && !path.startsWith('/') && !path.split(/[\\/]/).includes('..');
}

/** A history that can't be read, or steps whose media are gone, keep nobody from their project. */
async function readHistory(
  folder: FileSystemDirectoryHandle,
  documentName: string,
  media: FolderMedia,
): Promise<SavedHistory | null> {
  try {
    const file = await (await historyIn(folder, documentName)).getFile();
    const saved = soundHistory(JSON.parse(await file.text()));
    for (const path of localSources({}, saved)) await media.register(path).catch(() => {});
    const history = soundHistory(saved, (source) => isForeignSource(source) || media.has(source));
    return history && { ...history, entries: history.entries.map(media.bring) };
  } catch {
    return null;
  }
}

async function historyIn(
  folder: FileSystemDirectoryHandle,
  documentName: string,
): Promise<FileSystemFileHandle> {
  const find = (name: string) => folder.getFileHandle(name).catch(() => null);
  const own = await find(historyFileOf(documentName));
  if (own) return own;
  // A document that somebody has renamed left its history behind, unless that belongs to another one.
  for await (const name of folder.keys()) {
    const isDocument = name === LEGACY_PROJECT_FILE || /\.vimbrel$/i.test(name);
    if (isDocument && name !== documentName) throw new Error('No history');
  }
  return folder.getFileHandle(HISTORY_FILE);
}
