/**
 * Prepares the folder that a service owns. A single-file project is served from a work copy in the cache and written
 * back on every save; an older project is staged there and never touched; a plain folder is served in place.
 */

import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, readdir, readFile, realpath, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { missingMedium } from '#core/files/missing-medium.ts';
import {
  HISTORY_FILE,
  historyFileOf,
  isForeignSource,
  localSources,
  mapSources,
  mediaNames,
  PROJECT_FILE,
  type SavedHistory,
  type StoredProject,
  soundHistory,
} from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { sha } from '../../system/digest.ts';
import { fingerprintFile, mapMedia, statSignature, withoutDisk } from '../../system/media-tasks.ts';
import { errorCode, errorMessage, isMissing, isReadError } from '../../system/request-error.ts';
import { besideName, ifThere, readIfThere, syncFolder, writeAtomic } from '../../system/stored-file.ts';
import { linkOrCopy, manageMedia } from '../content-media.ts';
import { withRoom } from '../disk-room.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { parseHistory, readHistory } from '../saved-history.ts';
import { isDocument, projectFileIn, type Target } from '../targets.ts';
import { type VerifyProgress, verifyMedia } from '../verified-media.ts';
import { mendCopy } from './mend-copy.ts';
import { type ArchiveIdentity, archiveIdentity } from './package-reader.ts';
import { contentHashOf } from './packing.ts';
import { tidyPutAside } from './put-aside.ts';
import { setRefusedAside } from './refused-work.ts';
import { restoreHistory } from './restore-media.ts';
import {
  documentHash,
  MARKER,
  mayHoldEdits,
  readMarker,
  type SourceMarker,
  type TakenMedium,
  writeMarker,
} from './source-marker.ts';
import { type UnpackOptions, unpackPackage } from './unpacking.ts';
import { lacksUnread } from './unread-entries.ts';
import {
  bringEdits,
  isSameFile,
  isToCome,
  isUnwritten,
  LEGACY_COPIES,
  PACKAGE_COPIES,
  retire,
  workCopyOf,
} from './work-copies.ts';

export type Storage = 'archive' | 'legacy' | 'folder';

export interface StagedProject {
  storage: Storage;
  /** The work folder's real path. */
  root: string;
  /** The single-file project that saves are written back to, as it was read. */
  archive: ArchiveIdentity | null;
  /** The opened package, if one was opened. */
  packageFile: string | null;
  /** What the person opened: the package, else the document. Null means the served document itself. */
  sourceFile: string | null;
  /** An earlier work copy that was put aside and holds edits that are nowhere else. */
  putAside?: string | null;
  /** What agents and the user's cache know it by, unless that is the hash of its work folder's path. */
  projectId?: string;
  /** The same at the last opening, if another program has moved it since. */
  formerId?: string | null;
}

export interface StagingOptions extends UnpackOptions {
  storage: Storage;
  cache: string;
  /** A work folder to use instead of the usual one. */
  work?: string;
  onReuse(): void;
  onVerify(progress: VerifyProgress): void;
  onDamaged(name: string): void;
  log(line: string): void;
}

export async function stageProject(target: Target, options: StagingOptions): Promise<StagedProject> {
  return withRoom(options.cache, () => {
    if (options.storage === 'archive' && target.package) return stageArchive(target.package, options);
    if (options.storage === 'legacy') return stageLegacy(target, options);
    return stageFolder(target, options);
  });
}

async function stageArchive(path: string, options: StagingOptions): Promise<StagedProject> {
  const file = await realpath(path);
  let identity = await archiveIdentity(file);
  const { signature } = identity;
  const { folder, former } = options.work
    ? { folder: options.work, former: null }
    : await workCopyOf(join(options.cache, PACKAGE_COPIES), file, signature);
  const marker = await readMarker(folder);
  const isClean = marker?.dirty === false;
  const isSame =
    isSameFile(marker?.signature, signature) ||
    (marker?.file === file &&
      marker.content === identity.content &&
      isUnwritten(marker.signature, signature));
  // What the disk didn't give then it may give now. Such a copy has nothing that the package lacks.
  const isCurrent = isClean && isSame && !(await lacksUnread(folder));
  if (isCurrent) await restoreHistory(folder, file, options.log);
  const named = isCurrent ? await wholeMedia(folder, options) : null;
  let putAside: string | null = null;
  if (!named) {
    const keep = isCurrent || (await mayHoldEdits(folder, marker));
    putAside = await clearFolder(folder, { keep, owned: !options.work });
    identity = await unpackPackage(file, folder, options);
    await manageStaged(folder);
    await nameAfter(file, folder);
    // Another program may write one into the closed copy, and finds it at the next opening.
    const document = await documentHash(folder);
    const { signature: written, content } = identity;
    await writeMarker(folder, { file, signature: written, content, document, dirty: false });
  } else {
    // The package has moved, or an older version didn't note its path.
    if (marker?.file !== file || marker.signature !== signature)
      await writeMarker(folder, { ...marker, file, signature, content: identity.content });
    await nameAfter(file, folder);
  }
  if (!options.work) putAside = await withLostEdits(folder, options);
  const root = await realpath(folder);
  if (named) await dropUnnamed(root, named);
  else await verifyMedia(root, { trustCache: false, onProgress: options.onVerify });
  for (const place of options.work ? [file] : [file, folder]) await dropAbandoned(place);
  return {
    ...{ storage: 'archive', root, archive: identity, packageFile: file, sourceFile: file, putAside },
    projectId: options.work ? sha(file) : basename(root),
    formerId: former && basename(former),
  };
}

/**
 * The media that a work copy names, or null where it lacks some: programs that clean up caches, and power cuts, take files out of
 * it. The package still has them all.
 */
async function wholeMedia(
  folder: string,
  { onReuse, onVerify, log }: StagingOptions,
): Promise<ReadonlySet<string> | null> {
  onReuse();
  try {
    return await verifyMedia(await realpath(folder), { trustCache: true, onProgress: onVerify });
  } catch (error) {
    log(`work copy: ${errorMessage(error)}; unpacking the project again`);
    return null;
  }
}

/** Removes media that only undo steps of earlier sessions could bring back. A copy that is unpacked anew has none of them either. */
async function dropUnnamed(root: string, named: ReadonlySet<string>): Promise<void> {
  for (const name of (await ifThere(readdir(join(root, 'media')))) ?? []) {
    const source = `media/${name}`;
    // One that another program holds open goes the next time.
    if (contentHashOf(source) && !named.has(source)) await rm(join(root, source)).catch(() => {});
  }
}

/** The newest of the earlier copies that have edits which this one lacks. */
async function withLostEdits(folder: string, { log }: StagingOptions): Promise<string | null> {
  try {
    await setRefusedAside(folder);
    return (await tidyPutAside(folder)).at(-1) ?? null;
  } catch (error) {
    log(`earlier work copies: ${errorMessage(error)}`);
    return null;
  }
}

/**
 * Makes room for a fresh copy. What may hold a person's edits is moved aside and never touched again; the answer is its
 * new place.
 */
async function clearFolder(
  folder: string,
  { keep, owned }: { keep: boolean; owned: boolean },
): Promise<string | null> {
  const names = await readdir(folder).catch((error) => {
    if (isMissing(error)) return null;
    throw error;
  });
  if (!names) return null;
  if (names.length && !owned && !names.includes(MARKER)) {
    throw new Error('The work folder already contains files; move it aside to unpack again');
  }
  return retire(folder, { keep: keep && names.length > 0 });
}

/** Names the project after its file, which people rename outside the application. */
async function nameAfter(archive: string, folder: string): Promise<void> {
  const projectPath = join(folder, PROJECT_FILE);
  const name = basename(archive).replace(/\.vbrv$/i, '');
  const project = parseSavedDocument(await readFile(projectPath), PROJECT_FILE);
  if (project.name !== name) await writeAtomic(projectPath, JSON.stringify({ ...project, name }));
}

const ABANDONED_MS = 10 * 60_000;

/** A process that was killed while it wrote a package, or unpacked one, leaves something unfinished beside it. */
export async function dropAbandoned(path: string): Promise<void> {
  const folder = dirname(path);
  const prefix = besideName(path);
  for (const name of await readdir(folder).catch(() => [])) {
    if (!name.startsWith(prefix) || !/^(?:[0-9a-f]{4}){3,4}\.tmp$/.test(name.slice(prefix.length))) continue;
    const rest = join(folder, name);
    const info = await stat(rest).catch(() => null);
    if (!info || Date.now() - info.mtimeMs < ABANDONED_MS) continue;
    await rm(rest, { recursive: true, force: true }).catch(() => {});
  }
}

async function stageLegacy(target: Target, options: StagingOptions): Promise<StagedProject> {
  const path = target.package ?? (await projectFileIn(target.folder!));
  if (!path) throw new Error('Missing legacy project document');
  const source = await realpath(path);
  const signature = statSignature(await stat(source));
  const copies = join(options.cache, LEGACY_COPIES);
  const { folder, former } = await workCopyOf(copies, source, signature);
  // The web editor also saves into documents with names of their own.
  const isPackage = !(await isDocument(source));
  const marker = await readMarker(folder);
  const isUntouched =
    marker?.signature !== undefined && withoutDisk(marker.signature) === withoutDisk(signature);
  const hash = isUntouched ? marker.hash : await hashOf(source);
  const isKnown = isUntouched || (marker?.hash !== undefined && marker.hash === hash);
  const media = isPackage ? undefined : marker?.media;
  const isSame = isKnown && (await mendCopy(folder, { ...options, source, media }));
  if (isSame && (marker?.signature !== signature || marker.file !== source))
    await writeMarker(folder, { ...marker, file: source, signature }, { durable: true });
  if (!isSame) {
    await clearFolder(folder, { keep: await mayHoldEdits(folder, marker), owned: true });
    let taken: ReadonlyMap<string, TakenMedium> = new Map();
    if (isPackage) await unpackPackage(source, folder, options);
    else taken = await copyProject(source, folder, options);
    const names = await manageStaged(folder);
    const media = Object.fromEntries(
      Array.from(taken, ([path, medium]) => [path, { ...medium, src: names.get(medium.src) ?? medium.src }]),
    );
    // The person's edits will be nowhere else, so a power cut must find this copy and its marker whole.
    await syncTree(folder);
    const began = await documentHash(folder);
    const present = { file: source, signature, hash, document: began, ...(!isPackage && { media }) };
    await writeMarker(folder, present, { durable: true });
    await syncFolder(dirname(folder));
    if (!marker) await bringEdits(folder, present);
  }
  const putAside = await withLostEdits(folder, options);
  await dropAbandoned(folder);
  const root = await realpath(folder);
  const packageFile = isPackage ? source : null;
  return {
    ...{ storage: 'legacy', root, archive: null, packageFile, sourceFile: source, putAside },
    formerId: former && sha(former),
  };
}

/** Puts every file below a folder on the disk. */
async function syncTree(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true });
  await mapMedia(entries, async (entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) await syncTree(path);
    else if (entry.isFile()) await syncFolder(path);
  });
  await syncFolder(folder);
}

/**
 * Takes over a project folder without copying its media where the disk can link them. Gives the identity of each file and its name
 * in the copy, by its path. One that is missing has no identity, and is taken in once it is there.
 */
async function copyProject(
  document: string,
  folder: string,
  { onDamaged }: StagingOptions,
): Promise<Map<string, TakenMedium>> {
  const origin = await realpath(dirname(document));
  const project = parseSavedDocument(await readFile(document), basename(document));
  const historyFile = await resolveProjectPath(origin, historyFileOf(basename(document)));
  const saved = parseHistory(await readIfThere(historyFile));
  const own = localSources(project);
  const paths = await pathsIn(origin, localSources(project, saved));
  const there = new Map<string, { file: string; signature: string }>();
  const missing = new Set<string>();
  await mapMedia(paths, async ([source, path]) => {
    const file = await resolveProjectPath(origin, path).catch(() => null);
    if (file === null) return;
    const info = await ifThere(stat(file)).catch(() => undefined);
    if (info === null || (info && isToCome(info))) missing.add(source);
    else if (info?.isFile()) there.set(source, { file, signature: statSignature(info) });
  });
  // A whole drive may be missing, and bring back what only undo steps show as well.
  const mayReturn = [...own].some((source) => missing.has(source));
  const isKept = (source: string) => there.has(source) || (mayReturn && missing.has(source));
  const history = soundHistory(saved, (source) => isForeignSource(source) || isKept(source));
  await mkdir(folder, { recursive: true });
  const root = await realpath(folder);
  const taken = new Map<string, TakenMedium>();
  const names = mediaNames(project, history);
  await mapMedia(localSources(project, history), async (source) => {
    const path = paths.get(source)!;
    const found = there.get(source);
    if (found && (await takeOver(found.file, await placeIn(root, path)))) {
      taken.set(path, { src: path, signature: found.signature });
      return;
    }
    // Not every name that a document tells can be that of a file.
    const name = basename(path).replaceAll('\0', '').slice(-80);
    const src = `media/${sha(path)}/${name}`;
    await writeFile(await placeIn(root, src), missingMedium(path));
    taken.set(path, { src, signature: '' });
    if (own.has(source)) onDamaged(names.get(source) ?? name);
  });
  const inCopy = (source: string) => taken.get(paths.get(source) ?? '')?.src ?? source;
  const entries = history?.entries.map((state) => mapSources(state, inCopy));
  await writeDocuments(root, mapSources(project, inCopy), history && { ...history, entries: entries! });
  return taken;
}

/**
 * Where the folder has each source. Some programs write whole paths, or ways that lead out and back in. Nobody reads a file outside
 * of the folder: one whose name no other medium has is looked for beside the document, where people put what is missing.
 */
async function pathsIn(folder: string, sources: Iterable<string>): Promise<Map<string, string>> {
  const found = await mapMedia(sources, async (source) => {
    // Windows would log in at another machine that a path names.
    const isNear = isAbsolute(source) && !/^[\\/]{2}/.test(source);
    const file = isNear ? await realpath(source).catch(() => source) : resolve(folder, source);
    const path = relative(folder, file);
    const isOutside = path.startsWith('..') || isAbsolute(path);
    return { source, isOutside, path: isOutside ? source : path.replaceAll(sep, '/') };
  });
  const isAlone = (name: string) => found.filter(({ path }) => basename(path) === name).length === 1;
  return new Map(
    found.map(({ source, isOutside, path }) => {
      const name = basename(path);
      return [source, isOutside && isAlone(name) ? name : path];
    }),
  );
}

async function placeIn(root: string, path: string): Promise<string> {
  const place = await resolveProjectPath(root, path);
  await mkdir(dirname(place), { recursive: true });
  return place;
}

/** False for a file that a failing disk doesn't give, which counts as missing. */
async function takeOver(file: string, copy: string): Promise<boolean> {
  try {
    await linkOrCopy(file, copy);
    await fingerprintFile(copy);
    return true;
  } catch (error) {
    if (!isReadError(error)) throw error;
    await rm(copy, { force: true });
    return false;
  }
}

async function manageStaged(folder: string): Promise<ReadonlyMap<string, string>> {
  const root = await realpath(folder);
  const project = parseSavedDocument(await readFile(join(root, PROJECT_FILE)), PROJECT_FILE);
  const history = await readHistory(root);
  const managed = await manageMedia(root, project, history, resolveProjectPath);
  await writeDocuments(root, managed.project, managed.history);
  return managed.names;
}

/** As new files: a document may name itself as a medium, and then the copy has a link to it. */
async function writeDocuments(
  root: string,
  project: StoredProject,
  history: SavedHistory | null,
): Promise<void> {
  await writeAtomic(join(root, PROJECT_FILE), JSON.stringify(project));
  if (history) await writeAtomic(join(root, HISTORY_FILE), JSON.stringify(history));
}

async function stageFolder(target: Target, { work, log, onDamaged }: StagingOptions): Promise<StagedProject> {
  if (target.folder) {
    const root = await realpath(target.folder);
    return { storage: 'folder', root, archive: null, packageFile: null, sourceFile: null };
  }
  const file = target.package!;
  const folder = work ?? file.replace(/\.(vbrv|vimbrel\.zip|vimbrel|zip)$/i, '');
  const hash = await hashOf(file);
  const names = await readdir(folder).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  if (names.length) {
    if ((await readMarker(folder))?.hash !== hash) {
      throw new Error(
        'Archive changed or its work folder already has other edits; open the work folder, or move it aside to unpack again',
      );
    }
  } else {
    await unpackPackage(file, folder, { onDamaged });
    const marker: SourceMarker = { source: basename(file), hash, mode: 'folder' };
    await writeAtomic(join(folder, MARKER), `${JSON.stringify(marker)}\n`);
  }
  log(`folder project: ${folder} (source archive is unchanged)`);
  const root = await realpath(folder);
  return { storage: 'folder', root, archive: null, packageFile: file, sourceFile: null };
}

async function hashOf(file: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex');
}

const LEFTOVERS = [
  /^\.(?:upload|import|scene)-[0-9a-f-]{36}\.(?:tmp|vbrv|vbrv\.work)$/,
  /^(?:project\.vimbrel|project\.json|history\.json|media\.index\.json|\.vimbrel-[\w-]+\.json)(?:\.[0-9a-f]{8,16}\.tmp)+$/,
  /^renders\/\.export-[0-9a-f]{24}\.tmp(?:\.json)?$/,
];

/** Removes what a process that was killed left unfinished in a work folder. */
export async function dropLeftovers(root: string): Promise<void> {
  const renders = await resolveProjectPath(root, 'renders')
    .then((folder) => readdir(folder))
    .catch(() => []);
  for (const name of [...(await readdir(root)), ...renders.map((file) => `renders/${file}`)]) {
    if (!LEFTOVERS.some((pattern) => pattern.test(name))) continue;
    await rm(join(root, name), { recursive: true, force: true }).catch((error) => {
      if (errorCode(error) !== 'EBUSY') throw error;
    });
  }
}
