/** Unpacks a package into a new folder: all of it or nothing. */
import { mkdir, readdir, realpath, rename, rm, rmdir, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { missingMedium } from '#core/files/missing-medium.ts';
import {
  extensionOf,
  HISTORY_FILE,
  isForeignSource,
  isPackable,
  LEGACY_PROJECT_FILE,
  localSources,
  mediaNames,
  PROJECT_FILE,
  type SavedHistory,
  type StoredProject,
  soundHistory,
  VBRV_MIME,
  VIMBREL_FORMAT,
  VIMBREL_MIME,
} from '#core/files/package.ts';
import { partOfLastSave, presentState } from '#core/files/package-contents.ts';
import { checkInflation, parsePackedDocument } from '#core/files/saved-document.ts';
import { projectZipEntries, type ZipEntries, type ZipEntry, zipEntryName } from '#core/formats/zip-reader.ts';
import { t } from '#core/language/i18n.ts';
import { randomHex } from '../../system/digest.ts';
import { extractMedia, mapMedia, rememberFingerprint } from '../../system/media-tasks.ts';
import type { MediaDigest } from '../../system/media-work.ts';
import { isReadError, isSystemError } from '../../system/request-error.ts';
import { ifThere } from '../../system/stored-file.ts';
import { writeIndexOf } from '../media-index-file.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { parseHistory } from '../saved-history.ts';
import { SEARCH_FILES } from '../search/search-files.ts';
import { packageTitle } from '../targets.ts';
import {
  type ArchiveIdentity,
  archiveIdentity,
  archiveStatSignature,
  packageEntry,
  readPackage,
} from './package-reader.ts';
import { canKeepUnread, markUnread } from './unread-entries.ts';

export interface UnpackProgress {
  phase: 'archive';
  /** Entries. */
  done: number;
  total: number;
  file?: string;
  bytesDone?: number;
  bytesTotal?: number;
}

export interface UnpackOptions {
  onProgress?: (progress: UnpackProgress) => void;
  signal?: AbortSignal;
  /**
   * Hears what people call each medium that is damaged or missing, of which the folder gets what is left. Otherwise such a package
   * is refused.
   */
  onDamaged?: (name: string) => void;
}

/** How often another program may save the package meanwhile. Each further try only reads what is new. */
const TRIES = 20;

/** `folder` must be missing or empty. Resolves with the identity of the package that it was filled from. */
export async function unpackPackage(
  file: string,
  folder: string,
  options: UnpackOptions = {},
): Promise<ArchiveIdentity> {
  const { onProgress, signal, onDamaged } = options;
  signal?.throwIfAborted();
  onProgress?.({ phase: 'archive', done: 0, total: 0 });
  const present = await readdir(folder).catch(() => null);
  if (present?.length) {
    throw new Error('The work folder already contains files; move it aside to unpack again');
  }
  const staging = `${folder}.${randomHex(6)}.tmp`;
  await mkdir(staging, { recursive: true });
  try {
    const root = await realpath(staging);
    const extracted: Extracted = new Map();
    for (let left = TRIES; ; left--) {
      const identity = await archiveIdentity(file);
      const isSame = async () => archiveStatSignature(await stat(file)) === identity.signature;
      const damaged = new Set<string>();
      const tell = onDamaged && ((name: string) => damaged.add(name));
      try {
        await unpackInto(root, file, { ...options, onDamaged: tell, extracted });
      } catch (error) {
        // Of a file that is just being written anything may be wrong.
        if (signal?.aborted || !left || (await isSame())) throw error;
        continue;
      }
      signal?.throwIfAborted();
      if (!(await isSame())) {
        if (left) continue;
        throw new Error('Project archive changed while opening');
      }
      for (const name of damaged) onDamaged!(name);
      if (present) await rmdir(folder);
      await rename(staging, folder);
      const final = await realpath(folder);
      await mapMedia(extracted.values(), ([path, digest]) =>
        rememberFingerprint(join(final, path.slice(root.length)), digest),
      );
      return identity;
    }
  } finally {
    await rm(staging, { recursive: true, force: true });
  }
}

/** The whole files that were extracted, by their names in the package. */
type Extracted = Map<string, [path: string, digest: MediaDigest]>;

async function unpackInto(
  root: string,
  file: string,
  { onProgress, signal, onDamaged, extracted }: UnpackOptions & { extracted: Extracted },
): Promise<void> {
  const contents = await readPackage(file);
  if (contents.isListLost) onDamaged?.(partOfLastSave());
  const entries = projectZipEntries(contents);
  const document = await readDocument(file, entries, onDamaged);
  const saved = await readHistory(file, entries, localSources(document));
  const names = mediaNames(document, saved);
  const missing = missingMedia(entries, document);
  if (missing.length && !onDamaged) throw new Error(`Missing ZIP media: ${missing[0]}`);
  const needed = mediaEntries(entries, [document]);
  const searchFiles = SEARCH_FILES.flatMap((name) => {
    const entry = entries.get(name);
    return entry ? [[name, entry] as const] : [];
  });
  const wanted = new Map([...searchFiles, ...needed, ...mediaEntries(entries, saved?.entries ?? [])]);
  await dropOutdated(extracted, wanted);
  const lost = await extractAll(file, root, wanted, {
    ...{ names, onProgress, signal, onDamaged, extracted },
    // Damaged vectors are made again, and an undo step with a damaged medium is left out.
    mayLack: (name) => !needed.has(name),
  });
  for (const source of missing) {
    const target = await resolveProjectPath(root, source);
    await mkdir(dirname(target), { recursive: true });
    await writeFile(target, missingMedium(source));
    onDamaged?.(names.get(source) ?? basename(source));
  }
  const history = soundHistory(saved, (source) => !lost.has(zipEntryName(entries, source)));
  const name = document.name || packageTitle(file);
  await writeFile(join(root, PROJECT_FILE), `${JSON.stringify({ ...document, name }, null, 1)}\n`);
  if (history) await writeFile(join(root, HISTORY_FILE), JSON.stringify(history));
  else await rm(join(root, HISTORY_FILE), { force: true });
  await writeIndexOf(root, { ...document, name }, history);
  await mkdir(join(root, 'media'), { recursive: true });
}

export interface PackedProject {
  document: StoredProject;
  history: SavedHistory | null;
  /** What both need, by its name in the package. */
  media: ReadonlyMap<string, ZipEntry>;
}

export async function readPackedProject(file: string): Promise<PackedProject> {
  const entries = projectZipEntries(await readPackage(file));
  const document = await readDocument(file, entries, undefined);
  const history = await readHistory(file, entries, localSources(document));
  return { document, history, media: mediaEntries(entries, [document, ...(history?.entries ?? [])]) };
}

/** What an earlier try has extracted, and the package now has otherwise or not at all. */
async function dropOutdated(extracted: Extracted, wanted: ReadonlyMap<string, ZipEntry>): Promise<void> {
  for (const [name, [path, digest]] of extracted) {
    const entry = wanted.get(name);
    if (entry?.crc === digest.crc && entry.size === digest.size) continue;
    extracted.delete(name);
    await rm(path, { force: true });
  }
}

async function readDocument(
  file: string,
  entries: ZipEntries,
  onDamaged: UnpackOptions['onDamaged'],
): Promise<StoredProject> {
  const name = entries.has(PROJECT_FILE) ? PROJECT_FILE : LEGACY_PROJECT_FILE;
  const entry = entries.get(name);
  if (!entry) throw new Error('Missing project document');
  const type = entries.get('mimetype');
  // One that is damaged keeps nobody from their project.
  const mime = type && (await packageEntry(file, type, 'mimetype').catch(() => null));
  if (mime && ![VIMBREL_MIME, VBRV_MIME].includes(mime.toString())) {
    throw new Error('Unsupported project type');
  }
  const { savedAt: _savedAt, ...document } = await packageEntry(file, entry, name).then(
    (bytes) => parsePackedDocument(bytes, name),
    async (error) => presentState(error, await readHistory(file, entries, new Set()), onDamaged),
  );
  if ((document.formatVersion ?? 0) > VIMBREL_FORMAT) {
    throw new Error('This project needs a newer version of VIMBREL');
  }
  return document;
}

/** A damaged one counts as none. Steps may lack what the document lacks too. */
async function readHistory(
  file: string,
  entries: ZipEntries,
  needed: ReadonlySet<string>,
): Promise<SavedHistory | null> {
  const entry = entries.get(HISTORY_FILE);
  const bytes = entry ? await packageEntry(file, entry, HISTORY_FILE).catch(() => null) : null;
  const isThere = (source: string) =>
    isForeignSource(source) ||
    ((needed.has(source) || zipEntryName(entries, source) !== undefined) && isPackable(extensionOf(source)));
  return soundHistory(parseHistory(bytes), isThere);
}

/** The files that a document names and the package lacks. */
function missingMedia(entries: ZipEntries, document: StoredProject): string[] {
  const missing = [...localSources(document)].filter((source) => zipEntryName(entries, source) === undefined);
  for (const source of missing) checkPackable(source);
  return missing;
}

/** The folder that a package is unpacked to is one that programs work in: a script or a setting has no place there. */
function checkPackable(name: string): void {
  if (!isPackable(extensionOf(name))) throw new Error(t('지원하지 않는 프로젝트 미디어 형식입니다.'));
}

/** The media that documents need, by their names in the package. */
function mediaEntries(entries: ZipEntries, documents: readonly StoredProject[]): Map<string, ZipEntry> {
  const wanted = new Map<string, ZipEntry>();
  for (const source of new Set(documents.flatMap((document) => [...localSources(document)]))) {
    const name = zipEntryName(entries, source);
    if (name === undefined) continue;
    checkPackable(name);
    wanted.set(name, entries.get(name)!);
  }
  return wanted;
}

interface ExtractOptions extends UnpackOptions {
  /** What people call the files. */
  names: ReadonlyMap<string, string>;
  mayLack: (name: string) => boolean;
  /** Gets what is whole. */
  extracted: Extracted;
}

/** Gives the names of the entries that nothing is left of. */
async function extractAll(
  file: string,
  root: string,
  wanted: Map<string, ZipEntry>,
  { names, onProgress, signal, onDamaged, mayLack, extracted }: ExtractOptions,
): Promise<Set<string | undefined>> {
  const bytesTotal = [...wanted.values()].reduce((sum, entry) => sum + entry.size, 0);
  let done = 0;
  let bytesDone = 0;
  const lost = new Set<string | undefined>();

  async function extract([name, entry]: [string, ZipEntry]): Promise<void> {
    signal?.throwIfAborted();
    checkInflation(entry, name);
    let bytes = 0;
    const called = names.get(name) ?? name;
    const report = () =>
      onProgress?.({ phase: 'archive', done, total: wanted.size, file: called, bytesDone, bytesTotal });
    if (extracted.has(name)) {
      done += 1;
      bytesDone += entry.size;
      return report();
    }
    const target = await resolveProjectPath(root, name);
    await mkdir(dirname(target), { recursive: true });
    // An earlier try may have left a piece of it.
    await rm(target, { force: true });
    const digest = await extractMedia(file, entry, target, {
      signal,
      onProgress(now) {
        bytesDone += now - bytes;
        bytes = now;
        report();
      },
    });
    done += 1;
    report();
    extracted.set(name, [target, digest]);
  }

  await mapMedia(wanted, (item) =>
    extract(item).catch(async (error): Promise<void> => {
      const [name, entry] = item;
      const isUnread = onDamaged && isReadError(error) && canKeepUnread(name, entry);
      // A full disk is no damage.
      if (signal?.aborted || (isSystemError(error) && !isUnread)) throw error;
      const target = await resolveProjectPath(root, name);
      if (isUnread) {
        await writeFile(target, missingMedium(name));
        await markUnread(root);
        if (!mayLack(name)) onDamaged(names.get(name) ?? basename(name));
        return;
      }
      if (mayLack(name)) {
        await rm(target, { force: true });
        lost.add(name);
        return;
      }
      if (!onDamaged || !(await ifThere(stat(target)))) throw error;
      onDamaged(names.get(name) ?? basename(name));
    }),
  );
  return lost;
}
