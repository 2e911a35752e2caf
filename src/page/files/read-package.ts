/** Opens a package without loading it: each medium stays a piece of the chosen file. */

import { inflateRaw } from '#core/formats/inflate.ts';
import {
  HISTORY_FILE,
  isForeignSource,
  isSavedHistory,
  LEGACY_PROJECT_FILE,
  mapSources,
  PROJECT_FILE,
  packedMediaType,
  type SavedHistory,
  type StoredProject,
  sourcesOf,
  TEXT_BYTES,
  VBRV_MIME,
  VIMBREL_FORMAT,
  VIMBREL_MIME,
} from '#core/formats/package.ts';
import {
  projectZipEntries,
  readZipDirectory,
  type ZipEntries,
  zipEntryName,
} from '#core/formats/zip-reader.ts';
import { t } from '#core/language/i18n.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { fingerprintBlob, mapMedia } from '#page/media/media-tasks.ts';

/** Most media are small, and reading them is mostly waiting. Large ones queue for the checksum workers anyway. */
const READ_AT_ONCE = 32;

export interface OpenedPackage {
  project: StoredProject;
  history: SavedHistory | null;
  /** The document as it is stored, its media under their names in the package. */
  sourceProject?: StoredProject;
}

interface ReadOptions {
  withHistory?: boolean;
  withSource?: boolean;
}

export function readVimbrelFile(
  file: Blob,
  options: ReadOptions & { withHistory: true },
): Promise<OpenedPackage>;
export function readVimbrelFile(file: Blob, options?: ReadOptions): Promise<StoredProject>;
export async function readVimbrelFile(
  file: Blob,
  { withHistory = false, withSource = false }: ReadOptions = {},
): Promise<OpenedPackage | StoredProject> {
  if ((await file.slice(0, 512).text()).trimStart().startsWith('{')) {
    throw new Error(t('이 파일은 폴더 프로젝트입니다. 미디어가 있는 폴더를 열어 주세요.'));
  }
  const directory = await readZipDirectory(
    async (at, length) => new Uint8Array(await file.slice(at, at + length).arrayBuffer()),
    file.size,
  );
  const entries = projectZipEntries(directory);
  const read = (name: string, type?: string) => readEntry(file, entries, name, type);

  if (entries.has('mimetype')) {
    const type = await (await read('mimetype')).text();
    if (type !== VIMBREL_MIME && type !== VBRV_MIME) {
      throw new Error(t('빔브렐 프로젝트 파일이 아니거나 손상되었습니다.'));
    }
  }
  const name = entries.has(PROJECT_FILE) ? PROJECT_FILE : LEGACY_PROJECT_FILE;
  const sourceProject = JSON.parse(await (await read(name)).text()) as StoredProject;
  if ((sourceProject.formatVersion ?? 0) > VIMBREL_FORMAT) {
    throw new Error(t('더 새 버전의 편집기에서 저장한 파일입니다.'));
  }
  const saved = withHistory && entries.has(HISTORY_FILE) ? await readHistory(() => read(HISTORY_FILE)) : null;

  const states = [sourceProject, ...(saved?.entries ?? [])];
  const media = await loadMedia(new Set(states.flatMap(sourcesOf)), entries, read);
  const live = (source: string) => media.get(source) ?? source;
  const {
    format: _format,
    formatVersion: _version,
    savedAt: _savedAt,
    ...project
  } = mapSources(sourceProject, live);
  if (!withHistory) return project;
  const history = saved && { ...saved, entries: saved.entries.map((state) => mapSources(state, live)) };
  return { project, history, ...(withSource && { sourceProject }) };
}

/** A history that can't be read is no reason to keep a person from their project. */
async function readHistory(read: () => Promise<Blob>): Promise<SavedHistory | null> {
  try {
    const history: unknown = JSON.parse(await (await read()).text());
    return isSavedHistory(history) ? history : null;
  } catch {
    return null;
  }
}

async function readEntry(file: Blob, entries: ZipEntries, name: string, type = ''): Promise<Blob> {
  const stored = zipEntryName(entries, name);
  if (stored === undefined) throw new Error(`Missing project entry: ${name}`);
  const { start, size, compressed, method, crc } = entries.get(stored)!;
  if (!type && size > TEXT_BYTES) throw new Error(`Invalid ZIP size: ${name}`);
  let bytes = file.slice(start, start + compressed, type);
  if (method === 8) {
    bytes = new Blob(await inflateRaw(bytes, size, () => new Error(`Invalid ZIP size: ${name}`)), { type });
  }
  if (bytes.size !== size) throw new Error(`Invalid uncompressed size: ${name}`);
  if ((await fingerprintBlob(bytes)).crc !== crc) {
    throw new Error(t('프로젝트 파일이 손상되었습니다: ') + name);
  }
  return bytes;
}

/** The registered source of each medium that the package holds. */
async function loadMedia(
  sources: ReadonlySet<string>,
  entries: ZipEntries,
  read: (name: string, type?: string) => Promise<Blob>,
): Promise<Map<string, string>> {
  const media = new Map<string, string>();
  const load = async (source: string) => {
    if (zipEntryName(entries, source) === undefined) {
      if (isForeignSource(source)) return;
      throw new Error(`Missing project media: ${source}`);
    }
    const type = packedMediaType(source);
    if (!type) throw new Error(t('지원하지 않는 프로젝트 미디어 형식입니다.'));
    media.set(source, registerMedia(await read(source, type)));
  };
  await mapMedia(sources, load, { limit: READ_AT_ONCE });
  return media;
}
