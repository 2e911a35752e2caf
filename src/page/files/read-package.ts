/** Opens a package without loading it: each medium stays a piece of the chosen file, or of its copy. */

import { mediaFileName } from '#core/agent/agent-form.ts';
import { missingMedium } from '#core/files/missing-medium.ts';
import {
  HISTORY_FILE,
  isForeignSource,
  LEGACY_PROJECT_FILE,
  liveSources,
  mediaNames,
  PROJECT_FILE,
  packedMediaType,
  type SavedHistory,
  type StoredProject,
  soundHistory,
  sourcesOf,
  TEXT_BYTES,
  VBRV_MIME,
  VIMBREL_FORMAT,
  VIMBREL_MIME,
} from '#core/files/package.ts';
import { partOfLastSave, presentState, readPackageContents } from '#core/files/package-contents.ts';
import { checkInflation, parsePackedDocument } from '#core/files/saved-document.ts';
import { crc32 } from '#core/formats/crc32.ts';
import { inflateRaw } from '#core/formats/inflate.ts';
import { projectZipEntries, type ZipEntries, type ZipEntry, zipEntryName } from '#core/formats/zip-reader.ts';
import { decodeAnyText } from '#core/language/decode-text.ts';
import { t } from '#core/language/i18n.ts';
import { onMediaRelease, registerMedia, registerPacked } from '#core/media/media-store.ts';
import { type OnProgress, unlessGivenUp } from '../kit/work-panel.ts';
import { rememberTried, tryFilm, tryPicture } from '../media/decode.ts';
import { isReadable, isReadableToItsEnd } from '../media/kept-files.ts';
import { goneFile } from '../media/known-file.ts';
import { fingerprintBlob, mapMedia, partChecksum, rememberChecksum } from '../media/media-tasks.ts';
import { diskPart, removeWithMedia } from '../media/private-disk.ts';
import { BLOCK, type ReadRange, readAhead } from './read-ahead.ts';

/** Most media are small, and checking them is mostly waiting. Large ones queue for the checksum workers anyway. */
const READ_AT_ONCE = 32;
/** Smaller entries are read together with their neighbours. */
const SMALL_ENTRY = 2 * BLOCK;

const packedNames = new Map<string, string>();
onMediaRelease((source) => packedNames.delete(source));

/** The path that a registered medium had in its package. */
export const packedName = (source: string): string | undefined => packedNames.get(source);

export interface OpenedPackage {
  project: StoredProject;
  history: SavedHistory | null;
  /** The document as it is stored, its media under their names in the package. */
  sourceProject?: StoredProject;
}

interface ReadOptions {
  withHistory?: boolean;
  withSource?: boolean;
  /** Tries the clips' media while the file is checked, so that `checkMedia` has less left to do. */
  tryClips?: boolean;
  /** Makes the copy of the file that the media are to be pieces of. The file is checked meanwhile. */
  copyWith?: (file: Blob) => Promise<Blob>;
  /** Asked now and then whether the opening is given up. */
  onProgress?: OnProgress;
  /** Hears what people call each medium that is damaged or missing. Otherwise such a package is refused. */
  onDamaged?: (name: string) => void;
}

export function readVimbrelFile(
  file: Blob,
  options: ReadOptions & { withHistory: true },
): Promise<OpenedPackage>;
export function readVimbrelFile(file: Blob, options?: ReadOptions): Promise<StoredProject>;
export async function readVimbrelFile(
  file: Blob,
  { copyWith, ...options }: ReadOptions = {},
): Promise<OpenedPackage | StoredProject> {
  const copy = copyWith?.(file);
  try {
    return await readFrom(file, copy ?? file, options);
  } catch (error) {
    copy?.then((unused) => removeWithMedia(unused, [])).catch(() => {});
    throw error;
  }
}

async function readFrom(
  file: Blob,
  copy: Promise<Blob> | Blob,
  options: Omit<ReadOptions, 'copyWith'>,
): Promise<OpenedPackage | StoredProject> {
  const { withHistory = false, withSource = false, tryClips = false, onProgress, onDamaged } = options;
  // Its failure is met where the media need it.
  Promise.resolve(copy).catch(() => {});
  const range = readAhead(file);
  if (
    new TextDecoder()
      .decode(await range(0, 512))
      .trimStart()
      .startsWith('{')
  ) {
    throw new Error(t('이 파일은 폴더 프로젝트입니다. 미디어가 있는 폴더를 열어 주세요.'));
  }
  const contents = await readPackageContents(range, file.size);
  if (contents.isListLost) onDamaged?.(partOfLastSave());
  const entries = projectZipEntries(contents);

  const archive = { file, range, entries };
  const read = (name: string) => readText(archive, name);

  if (entries.has('mimetype')) {
    // One that is damaged keeps nobody from their project.
    const type = await read('mimetype').catch(() => null);
    if (type !== null && type !== VIMBREL_MIME && type !== VBRV_MIME) {
      throw new Error(t('빔브렐 프로젝트 파일이 아니거나 손상되었습니다.'));
    }
  }
  const name = entries.has(PROJECT_FILE) ? PROJECT_FILE : LEGACY_PROJECT_FILE;
  const savedWith = (sources: ReadonlySet<string>) => readHistory(entries, sources, () => read(HISTORY_FILE));
  const sourceProject = await read(name).then(
    (text) => parsePackedDocument(text, name),
    async (error) => presentState(error, await savedWith(new Set()), onDamaged),
  );
  if ((sourceProject.formatVersion ?? 0) > VIMBREL_FORMAT) {
    throw new Error(t('더 새 버전의 편집기에서 저장한 파일입니다.'));
  }
  const saved = withHistory ? await savedWith(new Set(sourcesOf(sourceProject))) : null;

  const called = mediaNames(sourceProject, saved);
  const tell = onDamaged && ((source: string) => onDamaged(called.get(source) ?? mediaFileName(source)));
  const states = [sourceProject, ...(saved?.entries ?? [])];
  const packed = packedMedia(archive, new Set(states.flatMap(sourcesOf)), tell);
  const clips = tryClips && Array.isArray(sourceProject.layers) ? sourceProject.layers : [];
  const toTry = new Set(clips.map((clip) => clip?.src));
  const media = await loadMedia(archive, packed, {
    ...{ toTry, needed: new Set(sourcesOf(sourceProject)) },
    ...{ copy, onProgress, onDamaged: tell },
  });
  const live = (source: string) => media.get(source) ?? source;
  const {
    format: _format,
    formatVersion: _version,
    savedAt: _savedAt,
    ...project
  } = liveSources(sourceProject, live);
  if (!withHistory) return project;
  const whole = soundHistory(saved, (source) => isForeignSource(source) || media.has(source));
  const history = whole && { ...whole, entries: whole.entries.map((state) => liveSources(state, live)) };
  return { project, history, ...(withSource && { sourceProject }) };
}

/** One that can't be read is no reason to keep a person from their project. Steps may lack what the document lacks too. */
async function readHistory(
  entries: ZipEntries,
  needed: ReadonlySet<string>,
  read: () => Promise<string>,
): Promise<SavedHistory | null> {
  const isThere = (source: string) =>
    isForeignSource(source) ||
    ((needed.has(source) || zipEntryName(entries, source) !== undefined) && !!packedMediaType(source));
  try {
    return soundHistory(JSON.parse(await read()), isThere);
  } catch {
    return null;
  }
}

interface Archive {
  file: Blob;
  range: ReadRange;
  entries: ZipEntries;
}

async function readText(archive: Archive, name: string): Promise<string> {
  const entry = findEntry(archive, name);
  if (entry.size > TEXT_BYTES) throw new Error(`Invalid ZIP size: ${name}`);
  const inflated = await checkEntry(archive, name);
  return decodeAnyText(
    inflated ? new Uint8Array(await inflated.arrayBuffer()) : await archive.range(entry.start, entry.size),
  );
}

function findEntry({ entries }: Archive, name: string): ZipEntry {
  const stored = zipEntryName(entries, name);
  if (stored === undefined) throw new Error(`Missing project entry: ${name}`);
  return entries.get(stored)!;
}

/**
 * Fails when the entry is damaged. A compressed one has to be inflated for that, and comes back so. A large one is read from
 * the copy, once that is there: workers read the private disk many times as fast as the person's file.
 */
async function checkEntry(
  archive: Archive,
  name: string,
  { type = '', copy = archive.file }: { type?: string; copy?: Promise<Blob> | Blob } = {},
): Promise<Blob | null> {
  const entry = findEntry(archive, name);
  const { start, size, compressed, method, crc } = entry;
  checkInflation(entry, name);
  const stored = () => archive.file.slice(start, start + compressed);
  const tooLong = () => new Error(`Invalid ZIP size: ${name}`);
  const inflated = method === 8 ? new Blob(await inflateRaw(stored(), size, tooLong), { type }) : null;
  if (inflated && inflated.size !== size) throw new Error(`Invalid uncompressed size: ${name}`);
  let found: number;
  if (inflated) ({ crc: found } = await fingerprintBlob(inflated));
  else if (size < SMALL_ENTRY) found = crc32(await archive.range(start, size));
  else found = await partChecksum(await copy, start, size);
  if (found !== crc) throw new Error(t('프로젝트 파일이 손상되었습니다: ') + name);
  return inflated;
}

/** Whether the disk fails at a medium, and not at the whole file. */
async function isBehindFault(file: Blob, { start, compressed }: PackedMedium): Promise<boolean> {
  return !(await isReadableToItsEnd(file.slice(start, start + compressed))) && (await isReadable(file));
}

/** What is left of a damaged medium: the next save may write over the package. */
async function inflateRest({ file }: Archive, medium: PackedMedium): Promise<Blob> {
  const { name, type, start, size, compressed } = medium;
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  try {
    checkInflation(medium, name);
    await inflateRaw(file.slice(start, start + compressed), size, () => new Error(name), pieces);
  } catch (error) {
    // The browser says so of a file that it can't read.
    if (error instanceof DOMException) throw error;
  }
  return new Blob(pieces.length ? pieces : [missingMedium(name)], { type });
}

interface PackedMedium extends ZipEntry {
  name: string;
  type: string;
}

/** In the file's order, so that neighbours share their reads. */
function packedMedia(
  archive: Archive,
  sources: ReadonlySet<string>,
  onDamaged: ReadOptions['onDamaged'],
): PackedMedium[] {
  const packed = [...sources].flatMap((name) => {
    const isMissing = zipEntryName(archive.entries, name) === undefined;
    if (isMissing && isForeignSource(name)) return [];
    if (isMissing && !onDamaged) throw new Error(`Missing project media: ${name}`);
    const type = packedMediaType(name);
    if (!type) throw new Error(t('지원하지 않는 프로젝트 미디어 형식입니다.'));
    return { name, type, ...(isMissing ? NO_ENTRY : findEntry(archive, name)) };
  });
  return packed.sort((a, b) => a.start - b.start);
}

async function tryMedium(
  { file, range }: Archive,
  { type, method, start, size }: PackedMedium,
): Promise<boolean> {
  if (method !== 0) return false;
  if (type.startsWith('video/')) return tryFilm(file.slice(start, start + size, type));
  return type.startsWith('image/') && tryPicture(await range(start, Math.min(size, BLOCK)), type);
}

/** Of a medium that the package lacks. */
const NO_ENTRY: ZipEntry = { start: 0, size: 0, compressed: 0, method: 8, crc: 0, offset: 0, flags: 0 };

interface LoadOptions {
  /** What the document names. Of the others, which only undo steps need, damaged ones are left out. */
  needed: ReadonlySet<string>;
  toTry: ReadonlySet<unknown>;
  /** The file that the media are to be pieces of. */
  copy: Promise<Blob> | Blob;
  onProgress: OnProgress | undefined;
  onDamaged: ReadOptions['onDamaged'];
}

/** The registered source of each medium, by its name in the package. */
async function loadMedia(
  archive: Archive,
  packed: readonly PackedMedium[],
  { needed, toTry, copy, onProgress, onDamaged }: LoadOptions,
): Promise<Map<string, string>> {
  const check = async (medium: PackedMedium) => {
    const [inflated, isTried] = await Promise.all([
      checkEntry(archive, medium.name, { type: medium.type, copy }),
      toTry.has(medium.name) && tryMedium(archive, medium),
    ]);
    return { ...medium, inflated, isTried };
  };
  const checkOrSkip = (medium: PackedMedium) =>
    check(medium).catch(async (error) => {
      const { name, method } = medium;
      if (!needed.has(name)) return null;
      if (!onDamaged) throw error;
      const isUnread = await isBehindFault(archive.file, medium);
      // The browser says so of a file that it can't read or copy.
      if (error instanceof DOMException && !isUnread) throw error;
      onDamaged(name);
      if (isUnread) return { ...medium, isUnread };
      const inflated = method === 0 ? null : await inflateRest(archive, medium);
      return { ...medium, inflated, isTried: false, crc: null };
    });
  // A copy that fails or is given up ends the wait for the check too.
  const reading = Promise.all([copy, mapMedia(packed, checkOrSkip, { limit: READ_AT_ONCE })]);
  const [file, all] = await unlessGivenUp(reading, onProgress);
  const checked = all.filter((medium) => medium !== null);

  const media = new Map<string, string>();
  for (const medium of checked) {
    const { name, type, start, size, crc } = medium;
    let source: string;
    if ('isUnread' in medium) source = registerMedia(goneFile({ type, size, crc: medium.crc }));
    else {
      const bytes = medium.inflated ?? diskPart(file, type, start, start + size);
      if (crc !== null) rememberChecksum(bytes, crc);
      if (medium.isTried) rememberTried(bytes);
      source = await registerPacked(bytes);
    }
    packedNames.set(source, name);
    media.set(name, source);
  }
  removeWithMedia(file, media.values());
  return media;
}
