/**
 * Files on the browser's private disk. A page holds a lock for each entry that it may still use, so an entry
 * that nobody holds was left by a closed page and may go, unless a backup is to be restored from it.
 */
import { isKnownMedia, onMediaRelease } from '#core/media/media-store.ts';

/**
 * The browser may still be copying from them when their page has closed: downloads into the person's folder, converted films
 * and opened packages into the backup.
 */
const FOLDERS = ['vimbrel-convert', 'vimbrel-download', 'vimbrel-opened'] as const;

export type PrivateFolder = (typeof FOLDERS)[number];

const MINUTE = 60_000;
/** Bytes a millisecond of a slow disk. */
const SLOW = 10_000;

/** The milliseconds in which the browser copies a file for sure. */
export const copyTime = (size: number) => MINUTE + size / SLOW;

const lockName = (folder: string, entry: string) => `${folder}/${entry}`;

/** Null where the browser has no private disk, or refuses it, as some do in a private window. */
export async function privateFolder(name: PrivateFolder): Promise<FileSystemDirectoryHandle | null> {
  const root = await navigator.storage?.getDirectory?.().catch(() => null);
  return root?.getDirectoryHandle(name, { create: true }) ?? null;
}

/** Keeps an entry until the page closes or the returned function runs. */
export function holdEntry(folder: PrivateFolder, entry: string): () => void {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Where site data are blocked there is no disk either.
  void navigator.locks?.request(lockName(folder, entry), () => released).catch(() => {});
  return release;
}

/** The browser gives a busy worker two seconds before it ends it and closes its files. */
export async function removeEntry(folder: PrivateFolder, entry: string): Promise<void> {
  const parent = await privateFolder(folder);
  for (let attempt = 1; parent; attempt++) {
    try {
      return await parent.removeEntry(entry, { recursive: true });
    } catch (error) {
      if ((error as Error).name === 'NotFoundError') return;
      if (attempt === 20) throw error;
      await new Promise((resolve) => setTimeout(resolve, 250));
    }
  }
}

/** Where a file's bytes begin on the private disk. */
export interface DiskPlace {
  folder: PrivateFolder;
  entry: string;
  /** The file's name in an entry that is a folder. */
  name?: string;
  start: number;
}

const places = new WeakMap<Blob, DiskPlace>();
/** The entries that go with their media, and the sources that are read from each. */
const readers = new Map<string, { sources: Set<string>; remove(): void }>();

/** Undefined for a file that lies elsewhere. */
export const diskPlace = (file: Blob) => places.get(file);

/** `remove` where the entry goes with its media. See `removeWithMedia`. */
export function rememberPlace(file: Blob, place: DiskPlace, remove?: () => void): void {
  places.set(file, place);
  if (remove) readers.set(place.entry, { sources: new Set(), remove });
}

/** The person's own files that were copied to the private disk, by the copy. */
const origins = new WeakMap<Blob, Blob>();

/** Where the same bytes were before. The person may have changed or moved them since. */
export const originOf = (file: Blob) => origins.get(file);

export function rememberOrigin(copy: Blob, origin: Blob): void {
  origins.set(copy, origin);
}

/** A part of a file, or all of it by another type. It lies on the private disk if the file does. */
export function diskPart(file: Blob, type: string, start = 0, end = file.size): Blob {
  const part = file.slice(start, end, type);
  passPlace(file, part, start);
  return part;
}

/** `part` has the bytes of a file from `start` on. */
export function passPlace(file: Blob, part: Blob, start = 0): void {
  const place = places.get(file);
  if (place) rememberPlace(part, { ...place, start: place.start + start });
  const origin = origins.get(file);
  if (origin) rememberOrigin(part, origin.slice(start, start + part.size, part.type));
}

/**
 * The file in which a closed page has left these bytes. This page keeps it as long as it is read. Then it stays for the next
 * start: whoever gave up restoring a backup may try again. Null when it is gone.
 */
export async function reopenFile({ folder, entry, name }: DiskPlace): Promise<File | null> {
  const release = holdEntry(folder, entry);
  try {
    const parent = (await privateFolder(folder))!;
    const handle = name
      ? await (await parent.getDirectoryHandle(entry)).getFileHandle(name)
      : await parent.getFileHandle(entry);
    const file = await handle.getFile();
    rememberHandle(file, handle);
    rememberPlace(file, { folder, entry, ...(name && { name }), start: 0 }, release);
    return file;
  } catch {
    release();
    return null;
  }
}

const handles = new WeakMap<Blob, FileSystemFileHandle>();

/** Workers read a file of the private disk through its handle. */
export const privateHandle = (file: Blob) => handles.get(file);

export function rememberHandle(file: Blob, handle: FileSystemFileHandle): void {
  handles.set(file, handle);
}

/** A file of the private disk goes with the last of the media that are read from it. Without any it goes at once. */
export function removeWithMedia(file: Blob, sources: Iterable<string>): void {
  const entry = places.get(file)?.entry ?? '';
  for (const source of sources) if (isKnownMedia(source)) readers.get(entry)?.sources.add(source);
  removeUnread(entry);
}

function removeUnread(entry: string): void {
  const { sources, remove } = readers.get(entry) ?? {};
  if (!remove || sources?.size) return;
  readers.delete(entry);
  remove();
}

onMediaRelease((source) => {
  for (const [entry, { sources }] of readers) if (sources.delete(source)) removeUnread(entry);
});

/** Removes what closed pages left, but for these entries. */
export async function removeAbandonedEntries(needed: ReadonlySet<string> = new Set()): Promise<void> {
  if (!navigator.locks) return;
  for (const name of FOLDERS) {
    const folder = await privateFolder(name);
    if (!folder) return;
    for await (const entry of folder.values()) {
      if (needed.has(entry.name)) continue;
      const options = { ifAvailable: true };
      await navigator.locks.request(lockName(name, entry.name), options, async (lock) => {
        if (!lock || (await mayBeCopied(entry))) return;
        // One that can't go yet goes another time.
        await folder.removeEntry(entry.name, { recursive: true }).catch(() => {});
      });
    }
  }
}

/** A file is empty until it was written to its end: what was left half done is of no use to anybody. */
async function mayBeCopied(entry: FileSystemHandle): Promise<boolean> {
  if (entry.kind === 'directory') {
    const folder = entry as FileSystemDirectoryHandle;
    for await (const inner of folder.values()) if (await mayBeCopied(inner)) return true;
    return false;
  }
  const { size, lastModified } = await (entry as FileSystemFileHandle).getFile();
  return size > 0 && Date.now() - lastModified < copyTime(size);
}
