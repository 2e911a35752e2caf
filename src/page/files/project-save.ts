/** Saves a project as one file or into a linked folder. The editor's own state is left to the caller. */

import { fileNameStart } from '#core/base/text-start.ts';
import {
  buildMediaIndexAsync,
  MEDIA_INDEX_FILE,
  mediaTypeOf,
  type StoredFile,
} from '#core/files/media-index.ts';
import {
  historyFileOf,
  mapSources,
  PROJECT_FILE,
  type SavedHistory,
  type StoredProject,
  VBRV_MIME,
} from '#core/files/package.ts';
import { blobPieces } from '#core/formats/blob-chunks.ts';
import { t } from '#core/language/i18n.ts';
import { fileSource } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import {
  downloadSink,
  fileSink,
  type Sink,
  whenDiskFull,
  writeAhead,
  writeBlocked,
} from '../export/file-sink.ts';
import { type OnProgress, unlessGivenUp } from '../kit/work-panel.ts';
import { isLost } from '../media/kept-files.ts';
import { mapMedia } from '../media/media-tasks.ts';
import { packProject, sizeOf, writeVbrv } from './pack-project.ts';
import { fileInFolder } from './project-open.ts';

const UNSAFE = /[\\/:*?"<>|\u0000-\u001f]+/g;

/** The file name of a package, made from a project's name. */
export function projectFileName(name: string, { copy = false }: { copy?: boolean } = {}): string {
  const stem = name
    .replace(/\.(vbrv|vimbrel|vimbrel\.zip)$/i, '')
    .replace(UNSAFE, '_')
    .trim();
  return `${fileNameStart(stem) || t('프로젝트')}${copy ? t(' 사본') : ''}.vbrv`;
}

export type SaveMode = 'save' | 'save-as' | 'copy';

export interface SaveContent<Entry> {
  project: Project;
  history: SavedHistory | null;
  /** Whatever the caller wants to know the saved state by. */
  entry: Entry;
}

/** The platform's save picker. */
export type PickFile = (options: {
  suggestedName: string;
  types: { description: string; accept: Record<string, string[]> }[];
}) => Promise<FileSystemFileHandle>;

/** Lets a file take the place of the older one by `write`. What it throws before leaves that as it was. */
type Replace<Place> = <T>(place: Place, write: () => Promise<T>) => Promise<T>;

export interface SaveOptions<Entry> {
  mode?: SaveMode;
  /** Where the project was saved last. */
  handle?: FileSystemFileHandle | null;
  name: string;
  getContent: () => Promise<SaveContent<Entry>>;
  pickFile?: PickFile;
  /** Asks for a file name where there is no picker; null cancels. */
  askName?: (suggested: string) => Promise<string | null> | string | null;
  download?: typeof downloadSink;
  write?: typeof writeVbrv;
  replace?: Replace<FileSystemFileHandle>;
  /** Runs what takes long, until the file is in its place. */
  work?: <T>(run: (onProgress?: OnProgress) => Promise<T>) => Promise<T>;
}

export interface SavedFile<Entry> {
  /** The file that was written, or null after a download. */
  handle: FileSystemFileHandle | null;
  fileName: string;
  name: string;
  entry: Entry;
  /** The download's address. */
  url: string | null;
  /** The file that the person chose, or the project's own, can't be written and is as it was. */
  refused: boolean;
  copy: boolean;
}

const justWrite = <T>(_: unknown, write: () => Promise<T>) => write();

export async function saveProjectDocument<Entry>(options: SaveOptions<Entry>): Promise<SavedFile<Entry>> {
  const { mode = 'save', name, pickFile, askName } = options;
  const { download = downloadSink, write = writeVbrv, work = (run) => run(), replace = justWrite } = options;
  if (!['save', 'save-as', 'copy'].includes(mode)) throw new Error(t('지원하지 않는 저장 방식입니다.'));
  const copy = mode === 'copy';
  let fileName = projectFileName(name, { copy });
  let handle: FileSystemFileHandle | null = null;
  if (pickFile) {
    handle =
      (mode === 'save' && options.handle) ||
      (await pickFile({
        suggestedName: fileName,
        types: [{ description: t('빔브렐 프로젝트'), accept: { [VBRV_MIME]: ['.vbrv'] } }],
      }));
  } else if (mode !== 'save' && askName) {
    const answer = await askName(fileName);
    if (answer === null) throw new DOMException(t('저장을 취소했습니다.'), 'AbortError');
    fileName = projectFileName(answer);
  }

  // Only now: the person may have gone on editing while the picker was open.
  const { project, history, entry } = await options.getContent();
  if (handle) fileName = handle.name || fileName;
  const stream = await handle?.createWritable().catch((error) => {
    if (!writeBlocked(error)) throw error;
    return undefined;
  });
  const refused = handle !== null && !stream;
  if (refused) handle = null;
  const isNew = handle !== options.handle;
  const sink: Sink =
    stream && handle ? fileSink(stream, handle, { isNew }) : await download(fileName, VBRV_MIME);
  try {
    const result = await work(async (onProgress) => {
      await write(project, (bytes) => sink.write(bytes), { history, ...(onProgress && { onProgress }) });
      return handle ? replace(handle, () => sink.close()) : sink.close();
    });
    return {
      ...{ handle, fileName, entry, copy, refused },
      name: fileName.replace(/\.(vbrv|vimbrel|vimbrel\.zip)$/i, ''),
      url: 'url' in result ? (result.url ?? null) : null,
    };
  } catch (error) {
    await sink.abort().catch(() => {});
    throw error;
  }
}

export interface LinkedSaveOptions {
  project: Project;
  history?: SavedHistory | null;
  /** Media that already lie in the folder, by source. Those that somebody has taken out of it since are written again. */
  linkedPaths?: ReadonlyMap<string, string>;
  fileName?: string;
  overwrite?: boolean;
  /** Awaited after each part of the media, with what is written of them, from 0 to 1. */
  onProgress?: OnProgress;
  replace?: Replace<FileSystemDirectoryHandle>;
}

export interface LinkedSave {
  dir: FileSystemDirectoryHandle;
  fileName: string;
  /** The number of media files written. */
  mediaCount: number;
  /** The path written for each source. */
  mapping: Map<string, string>;
  /** The document as written. */
  project: StoredProject;
}

export async function saveLinkedProject(
  dir: FileSystemDirectoryHandle,
  {
    project,
    history,
    linkedPaths = new Map(),
    fileName = PROJECT_FILE,
    overwrite = true,
    onProgress,
    replace = justWrite,
  }: LinkedSaveOptions,
): Promise<LinkedSave> {
  if (dir?.kind !== 'directory') throw new Error(t('폴더를 선택하지 못했습니다.'));
  const links = await presentLinks(dir, linkedPaths);
  const link = (source: string) => links.get(source) ?? source;
  const packing = packProject(mapSources(project, link), {
    history: history && { ...history, entries: history.entries.map((state) => mapSources(state, link)) },
  });
  const packed = await unlessGivenUp(packing, onProgress);
  if (!overwrite && (await findFile(dir, fileName))) {
    throw new Error(t('{0}이(가) 이 폴더에 이미 있습니다.', fileName));
  }
  // The media come first: a document never names files that were not written.
  const written = new Map<string, StoredFile>();
  const total = packed.media.reduce((sum, { bytes }) => sum + sizeOf(bytes), 0);
  let done = 0;
  for (const { name, bytes } of packed.media) {
    await writeInto(dir, name, bytes, (part) => {
      done += part;
      return onProgress?.(done / total);
    });
    const size = sizeOf(bytes);
    written.set(name, { size, type: (bytes as Blob).type || mediaTypeOf(name) });
  }
  const { json, mapping } = packed;
  await replace(dir, () => writeInto(dir, fileName, JSON.stringify(json)));
  const index = await buildMediaIndexAsync(json, {
    history: packed.history,
    projectName: json.name,
    stat: async (path) => written.get(path) ?? storedFile(dir, path),
  });
  await writeInto(dir, MEDIA_INDEX_FILE, JSON.stringify(index));
  const historyFile = historyFileOf(fileName);
  if (packed.history) await writeInto(dir, historyFile, new Blob(packed.history.pieces));
  // An older one would be taken for this document's.
  else await dir.removeEntry(historyFile).catch(ignoreMissing);
  return { dir, fileName, mediaCount: packed.media.length, mapping, project: json };
}

async function presentLinks(
  dir: FileSystemDirectoryHandle,
  links: ReadonlyMap<string, string>,
): Promise<Map<string, string>> {
  const present = await mapMedia(links, async ([source, path]) => {
    // No medium is empty. Of what the page can't write either the document goes on telling where it belongs.
    const isLinked = (await storedFile(dir, fileSource(path)))?.size || (await isLost(fileSource(source)));
    return isLinked ? [[source, path] as const] : [];
  });
  return new Map(present.flat());
}

function ignoreMissing(error: unknown): null {
  if ((error as Error)?.name === 'NotFoundError') return null;
  throw error;
}

async function findFile(dir: FileSystemDirectoryHandle, name: string): Promise<FileSystemFileHandle | null> {
  return dir.getFileHandle(name).catch(ignoreMissing);
}

async function writeInto(
  dir: FileSystemDirectoryHandle,
  path: string,
  content: Blob | Uint8Array<ArrayBuffer> | string,
  afterPart?: (size: number) => Promise<void> | undefined,
): Promise<void> {
  const stream = await (await fileInFolder(dir, path, { create: true })).createWritable();
  const ahead = writeAhead(stream);
  try {
    for (const part of content instanceof Blob ? blobPieces(content) : [content]) {
      await ahead.write(part);
      if (part instanceof Blob) await afterPart?.(part.size);
    }
    await ahead.close(content instanceof Blob ? content : undefined);
  } catch (error) {
    await stream.abort().catch(() => {});
    whenDiskFull()(error as Error);
  }
}

async function storedFile(dir: FileSystemDirectoryHandle, path: string): Promise<StoredFile | null> {
  try {
    const file = await (await fileInFolder(dir, path)).getFile();
    return { size: file.size, modified: file.lastModified, type: file.type || mediaTypeOf(path) };
  } catch {
    return null;
  }
}
