/** Opens a project that lies in a folder with its media beside it. The folder stays the project's place. */
import { openSoundForm } from '#core/agent/salvaged-form.ts';
import { isRecord } from '#core/base/checks.ts';
import { normalizeProject } from '#core/document/project.ts';
import { damageNote } from '#core/document/salvage.ts';
import { MEDIA_INDEX_FILE } from '#core/files/media-index.ts';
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
import { mediaSize, registerMedia, registerPacked } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import { measurePictures } from '../media/decode.ts';
import { isReadable } from '../media/kept-files.ts';
import { goneFile } from '../media/known-file.ts';
import { mapMedia } from '../media/media-tasks.ts';
import { markSaved } from '../session/history/history.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { completeSavedProject, importedAs } from './complete-project.ts';
import { coverFiles, damagedNote, lostFiles } from './lost-media.ts';
import { rememberFile } from './outside-writes.ts';
import { chooseFolder, fileInFolder, selectedProjectDocument } from './project-open.ts';
import { linkPath } from './project-place.ts';
import { latestChoice, openInstead, type UncheckedDocument, uncheckedHistory } from './replace-project.ts';

/**
 * Asks for the folder that holds the chosen document. False when the person calls it off; rejects with a reason for them
 * when it is another folder.
 */
export async function openProjectFolder(
  file: File,
  handle: FileSystemFileHandle | null,
  isWaiting: () => boolean,
): Promise<boolean> {
  const folder = await chooseFolder(handle);
  if (!folder || !isWaiting()) return false;
  const isLatest = latestChoice();
  let found: Awaited<ReturnType<typeof openFrom>>;
  try {
    found = await holdingMedia(() => openFrom(folder, file, handle, () => isWaiting() && isLatest()));
  } catch (error) {
    const { name, message } = error as Error;
    if (message !== 'PROJECT_FOLDER_MISMATCH' && name !== 'NotFoundError') throw error;
    throw new Error(t('선택한 프로젝트 파일이 있는 폴더를 선택해 주세요.'));
  }
  const opened = t('{0} 폴더 프로젝트를 열었습니다. 미디어는 폴더에 그대로 있습니다.', file.name);
  const { mended, isRefused } = found;
  const damaged = lostFiles();
  const refusal = isRefused
    ? t(
        ' 이름에 ?나 ~ 같은 기호가 있거나 프로젝트 폴더 밖에 있는 파일은 브라우저가 열지 못합니다. 편집기에 끌어 놓으면 제자리로 돌아옵니다.',
      )
    : '';
  if (mended.length) status(damageNote({ damaged: mended }) + refusal);
  else status(damaged.length ? damagedNote(damaged) + refusal : opened);
  return true;
}

/** `mended` are the names of what somebody has written wrong, and what so lacks something now. */
async function openFrom(
  folder: FileSystemDirectoryHandle,
  chosen: File,
  handle: FileSystemFileHandle | null,
  isWanted: () => boolean,
): Promise<{ mended: string[]; isRefused: boolean }> {
  const { file, project } = await selectedProjectDocument(folder, chosen, handle);
  refuseWebAddresses(project);
  const media = createFolderMedia(folder);
  await media.register(localSources(project), { mayLack: true });
  const history = await readHistory(folder, file.name, media);
  await measurePictures(await sinceSaved(folder, media.paths));
  const written = media.bring(project);
  await coverFiles(media.missing, [written, ...(history?.entries ?? [])] as Partial<Project>[]);
  const complete = (state: StoredProject) => completeSavedProject(state, media);
  const { opened: document, damaged } = await openSoundForm(
    project,
    async (form) => normalizeProject((await complete(media.bring(form))) as UncheckedDocument),
    media.imported,
  );
  await openInstead(document, history && uncheckedHistory(history, complete), 0, isWanted);
  const name = typeof project.name === 'string' ? project.name.trim() : '';
  await rememberFile(folder, file);
  const { paths: linkedPaths } = media;
  Object.assign(session, { projectDir: folder, documentName: file.name, fileHandle: null, linkedPaths });
  session.projectName = name || folder.name;
  session.projectNameIsDefault = project.name === undefined;
  markSaved();
  return { mended: damaged, isRefused: media.isRefused };
}

/** The media that aren't as long as when the folder was saved: of all others its documents know the size. */
async function sinceSaved(
  folder: FileSystemDirectoryHandle,
  paths: ReadonlyMap<string, string>,
): Promise<string[]> {
  const index: unknown = await fileInFolder(folder, MEDIA_INDEX_FILE)
    .then((handle) => handle.getFile())
    .then(async (file) => JSON.parse(await file.text()))
    .catch(() => null);
  const listed: unknown[] = isRecord(index) && Array.isArray(index.assets) ? index.assets : [];
  const sizes = new Map(listed.filter(isRecord).map(({ path, size }) => [path, size]));
  return [...paths].flatMap(([source, path]) => (mediaSize(source) === sizes.get(path) ? [] : source));
}

type FolderMedia = ReturnType<typeof createFolderMedia>;

/** Media of the folder as the page uses them: the files themselves, never copies. */
function createFolderMedia(folder: FileSystemDirectoryHandle) {
  const sources = new Map<string, string>();
  const paths = new Map<string, string>();
  const missing = new Map<string, Blob>();
  let isRefused = false;

  /** What is missing, or on a disk that fails, keeps its place until it is back. Without `mayLack` it is left out. */
  async function register(wanted: Iterable<string>, { mayLack }: { mayLack: boolean }): Promise<void> {
    const added = [...wanted].filter((path) => !sources.has(path));
    // Each file answers late while the browser copies those of the project before.
    const files = await mapMedia(added, async (path) => {
      const file = await readFile(path, mayLack).catch(() => null);
      return { path, file, isThere: file !== null && (await isReadable(file)) };
    });
    for (const { path, file, isThere } of files) {
      if (!file || !(isThere || mayLack)) continue;
      const source = isThere ? await registerPacked(file) : registerMedia(file);
      if (!isThere) missing.set(source, file);
      sources.set(path, source);
      linkPath(paths, source, path);
    }
  }

  async function readFile(path: string, mayLack: boolean): Promise<Blob> {
    const known = packedMediaType(path);
    try {
      const file = await (await fileInFolder(folder, path)).getFile();
      return known === undefined || file.type === known ? file : file.slice(0, file.size, known);
    } catch (error) {
      if (!mayLack) throw error;
      // Browsers give nothing outside of the folder, nor files with names that Windows doesn't take, such as "Why?.mp4".
      isRefused ||= (error as Error).name === 'TypeError' || path.startsWith('/');
      return goneFile({ type: known ?? '' });
    }
  }

  return {
    /** Where each source lies in the folder. */
    paths,
    /** The files that the folder lacks or that can't be read, by source. */
    missing,
    /** Whether some are there, under names that the browser refuses. */
    get isRefused() {
      return isRefused;
    },
    register,
    pathOf: (source: string) => paths.get(source),
    imported: (path: string) => importedAs(sources.get(path) ?? path),
    /** An import gives a file another source, which stands for it still unless the file was converted. */
    onImport(source: string, { src, originalSrc = src }: { src: string; originalSrc?: string }): void {
      const path = paths.get(source);
      const same = [src, originalSrc].filter((now) => mediaSize(now) === mediaSize(source));
      if (path !== undefined) for (const now of same) linkPath(paths, now, path);
    },
    has: (path: string) => sources.has(path),
    /** The document with its media as sources of the page. */
    bring: (document: StoredProject): StoredProject =>
      liveSources(document, (path) => sources.get(path) ?? path),
  };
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
    // A whole drive may be missing, and bring back what only undo steps show as well.
    const mayLack = media.missing.size > 0;
    await media.register(localSources({}, saved), { mayLack });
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
