/**
 * The project's own copies of its files. A file that a person picks stays theirs: once it is moved, renamed or changed, the
 * browser reads it no more. So each is copied into the editor's database while the person goes on, and its source stands for
 * the copy from then on. The backup names the copies, so that a crash loses none.
 */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { isVideoSource } from '#core/clips/playback.ts';
import {
  fileSource,
  knownMedia,
  mediaBlob,
  onMediaRelease,
  replaceMedia,
  soundOf,
} from '#core/media/media-store.ts';
import { change, onDatabaseLoss, read } from './editor-database.ts';
import { goneFile, isGone, knownFile } from './known-file.ts';
import { fingerprintBlob, isBroken, mapMedia, passFingerprint } from './media-tasks.ts';
import { originOf, removeWithMedia } from './private-disk.ts';

/** What the copy of a source that came out of the database is called there. Other copies bear their source's name. */
const names = new Map<string, string>();
const sources = new Map<string, string>();
/** The files that sources were first registered with. Elements go on playing those, as long as they can be read. */
const firstFiles = new Map<string, Blob>();
/** Where elements find the copies of those that can't. */
const addresses = new Map<string, string>();
/** The project's own files behind those sources that show something else, since their files can't be read. */
const covered = new Map<string, Blob>();
/** The names of the copies that were there when somebody last looked. */
let present = new Set<string>();
/** Goes up when the database is lost. */
let generation = 0;
/** What came out of the database, and which one that was. The browser never answers who reads from one that is gone. */
const copies = new WeakMap<Blob, number>();
const isUnreadable = (file: Blob) => isGone(file) || (copies.get(file) ?? generation) !== generation;
const contentListeners = new Set<(source: string) => void>();
/** Goes up whenever a source stands for another file, or a copy was lost, and there is something to be copied. */
let revision = 0;
const queue = createSerialQueue();
const MOST_IN_MEMORY = 64 * 2 ** 20;

onMediaRelease((source) => {
  const name = keptName(source);
  // A backup that was opened twice has given it to a later source.
  if (sources.get(name) === source) sources.delete(name);
  names.delete(source);
  firstFiles.delete(source);
  covered.delete(source);
  const address = addresses.get(source);
  if (address === undefined) return;
  addresses.delete(source);
  URL.revokeObjectURL(address);
});

onDatabaseLoss(() => {
  revision++;
  generation++;
  present.clear();
  for (const source of knownMedia()) {
    const copy = ownFile(source);
    if (copy && copies.has(copy)) putBehind(source, firstFiles.get(source) ?? lostCopy(copy));
  }
});

function lostCopy(copy: Blob): Blob {
  const { type, size } = copy;
  const file = goneFile({ type, size });
  passFingerprint(copy, file);
  return file;
}

/** The name of a source's copy, made or to be made. */
export const keptName = (source: string): string => names.get(source) ?? source;

/** The source whose copy has this name. */
export const keptSource = (name: string): string => sources.get(name) ?? name;

/** Remembers what the copy of a source is called. */
export function nameKept(source: string, name: string): void {
  names.set(source, name);
  sources.set(name, source);
}

/** The project's own file behind a source, also where something else shows in its place. */
export const ownFile = (source: string): Blob | null => covered.get(source) ?? mediaBlob(source);

function putBehind(source: string, file: Blob): void {
  if (covered.has(source)) covered.set(source, file);
  else replaceMedia(source, file);
}

/**
 * Shows something else in the place of a file that can't be read. The file stays the project's own: the backup and the
 * private disk keep it as before.
 */
export function coverFile(source: string, standIn: Blob): void {
  covered.set(source, ownFile(source)!);
  replaceMedia(source, standIn);
  showAnew(source);
}

/** The file can be read again. */
export function uncoverFile(source: string): void {
  const file = covered.get(source);
  if (!file) return;
  revision++;
  covered.delete(source);
  replaceMedia(source, file);
  showAnew(source);
}

export const fileRevision = () => revision;

export const isCovered = (source: string): boolean => covered.has(source);

/** What films are made from: a clip's own file, unless only the copy is left that the page plays in its place. */
export const exportedSource = ({ src, originalSrc }: { src: string; originalSrc?: string }): string =>
  originalSrc && !isCovered(fileSource(originalSrc)) ? originalSrc : src;

/** Puts another file into the place of one that is lost. */
export function giveFile(source: string, file: Blob): void {
  revision++;
  nameKept(source, `${source}/${crypto.randomUUID()}`);
  firstFiles.delete(source);
  covered.delete(source);
  replaceMedia(source, file);
  removeWithMedia(file, [source]);
  showAnew(source);
}

/** Tells that a source shows something else from now on: what was made of its pictures or sounds is out of date. */
export const onNewContent = (listener: (source: string) => void) => contentListeners.add(listener);

function showAnew(source: string): void {
  playCopies(source);
  for (const view of viewsOf(source)) for (const listener of contentListeners) listener(view);
}

/** The sound of a film has an address of its own. */
const viewsOf = (source: string) => (isVideoSource(source) ? [source, soundOf(source)!] : [source]);

/** Leads elements from the first file of a source, which they can't play any more, to what stands behind it now. */
function playCopies(source: string): void {
  for (const view of viewsOf(source)) addresses.set(view, URL.createObjectURL(mediaBlob(view)!));
}

export async function isReadable(file: Blob): Promise<boolean> {
  if (isUnreadable(file)) return false;
  // The first byte tells nothing of one that a failing disk has given only in part.
  if (isBroken(file)) return isReadableToItsEnd(file);
  try {
    await file.slice(0, 1).arrayBuffer();
    return true;
  } catch {
    return false;
  }
}

/** Reads all of it. */
export async function isReadableToItsEnd(file: Blob): Promise<boolean> {
  if (isUnreadable(file)) return false;
  try {
    await fingerprintBlob(file);
    // That may have been read before the person moved or changed the file.
    await file.slice(0, 1).arrayBuffer();
    return true;
  } catch {
    return false;
  }
}

/** Whether the project's own file behind a source can't be read. */
export async function isLost(source: string): Promise<boolean> {
  const file = ownFile(source);
  return file !== null && !(await isReadable(file));
}

/** The file behind a source that shows something else, if it can be read. It is saved as it is, however damaged. */
export async function coveredFile(source: string): Promise<Blob | null> {
  const file = covered.get(source);
  return file && (await isReadable(file)) ? file : null;
}

/**
 * Copies those of the files, given by name, that have no copy yet. Those that can't be read any more are passed over;
 * rejects when the browser has no room. `isLeaving` for a page that is being left, which hears no answers any more.
 */
export async function keepFiles(files: ReadonlyMap<string, Blob>, { isLeaving = false } = {}): Promise<void> {
  if (isLeaving) {
    for (const [name, file] of files) {
      if (!present.has(name) && !isUnreadable(file)) void put(name, file).catch(() => {});
    }
    return;
  }
  if (!files.size) return;
  await queue.run(async () => {
    present = new Set(await keptNames());
    const failures: unknown[] = [];
    await mapMedia(files, async ([name, file]) => {
      // Where a long film finds no room, a photo may.
      if (!present.has(name)) await keep(name, file).catch((error) => failures.push(error));
      // It was copied as the person was about to leave, and then stayed.
      else if (isUncopied(name, file)) await useCopy(name, file);
    });
    if (failures.length) throw failures[0];
  });
}

/** Whoever edits while many files are copied names each by what stood behind its source before. */
const isUncopied = (name: string, file: Blob) => !copies.has(file) && ownFile(keptSource(name)) === file;

const put = (name: string, file: Blob) => change('media', (store) => store.put(file, name));

async function keep(name: string, file: Blob): Promise<void> {
  if (isUnreadable(file)) return;
  try {
    await put(name, await loose(file));
  } catch (error) {
    const isFull = (error as Error | null)?.name === 'QuotaExceededError';
    if (await (isFull ? isReadable(file) : isReadableToItsEnd(file))) throw error;
    return;
  }
  // Written over while it was copied: the copy holds pieces of both.
  if (!(await isReadable(file))) {
    await change('media', (store) => store.delete(name));
    return;
  }
  present.add(name);
  await useCopy(name, file, { isKnownWhole: true });
}

/** Lets the source of a file stand for its copy, if there is one. */
async function useCopy(name: string, file: Blob, { isKnownWhole = false } = {}): Promise<boolean> {
  const copy = (await keptFiles([name])).get(name);
  if (!copy || !(await isReadable(copy)) || !(isKnownWhole || (await isWhole(copy, file)))) return false;
  const source = keptSource(name);
  // Meanwhile the project may have let go of it, or got another file.
  if (ownFile(source) !== file) return false;
  passFingerprint(file, copy);
  if (!firstFiles.has(source)) firstFiles.set(source, file);
  putBehind(source, copy);
  return true;
}

/**
 * Whether a copy has the bytes that its file had. One that was made as the person was about to leave was not looked at since,
 * and the file may have been written over meanwhile.
 */
async function isWhole(copy: Blob, file: Blob): Promise<boolean> {
  if (await isReadable(file)) return true;
  const { size, crc } = await knownFile(file);
  return copy.size === size && (crc === undefined || (await fingerprintBlob(copy)).crc === crc);
}

/**
 * Finds the bytes of a source whose file can't be read: in a copy that nobody has asked for yet, or, once the browser's data
 * were cleared, where they first came from. Tells whether there are any.
 */
export async function findAgain(source: string): Promise<boolean> {
  const file = ownFile(source);
  if (!file) return false;
  if (!copies.has(file) && (await useCopy(keptName(source), file))) return true;
  const first = firstFiles.get(source) ?? file;
  for (const earlier of [first, originOf(first)]) {
    if (!earlier || earlier === file || !(await isReadable(earlier))) continue;
    if (ownFile(source) !== file) return false;
    passFingerprint(file, earlier);
    revision++;
    putBehind(source, earlier);
    return true;
  }
  return false;
}

/**
 * In a private window the database keeps no bytes of a file, but only its place on the disk: it is given the bytes. Fails for
 * a file that can't be read.
 */
async function loose(file: Blob): Promise<Blob> {
  if (file.size <= MOST_IN_MEMORY) return new Blob([await file.arrayBuffer()], { type: file.type });
  await file.slice(0, 1).arrayBuffer();
  return file;
}

export const keptNames = async (): Promise<string[]> =>
  (await read('media', (store) => store.getAllKeys())).map(String);

/** The copies with these names, where they are. */
export async function keptFiles(wanted: readonly string[]): Promise<Map<string, Blob>> {
  const found = await Promise.all(
    wanted.map((name) => read<Blob | undefined>('media', (store) => store.get(name))),
  );
  for (const copy of found) if (copy) copies.set(copy, generation);
  return new Map(wanted.flatMap((name, index) => (found[index] ? [[name, found[index]] as const] : [])));
}

/** Removes copies, but for those that are needed by the time their turn comes. */
export async function dropFiles(
  names: readonly string[],
  isNeeded: (name: string) => boolean,
): Promise<void> {
  if (!names.length) return;
  await queue.run(async () => {
    const unused = names.filter((name) => !isNeeded(name));
    if (!unused.length) return;
    for (const name of unused) present.delete(name);
    await change('media', (store) => {
      for (const name of unused) store.delete(name);
    });
  });
}

/** Where elements find what their first files can't give them any more. Each goes with its source. */
export const playedCopies = () => addresses.values();

/** The address under which elements play or show a source's file. */
export function playedAddress(source: string): string {
  // The source of a drawn picture only names it.
  if (!source.startsWith('blob:') && !addresses.has(source)) playCopies(source);
  return addresses.get(source) ?? source;
}

/** Leads elements to the copies of those files that the person has moved or changed. Tells whether there were any. */
export async function leaveMovedFiles(): Promise<boolean> {
  const states = await Promise.all(
    Array.from(firstFiles, async ([source, file]) => ({ source, isThere: await isReadable(file) })),
  );
  const moved = states.filter(({ source, isThere }) => !isThere && firstFiles.delete(source));
  for (const { source } of moved) playCopies(source);
  return moved.length > 0;
}
