/** What an existing package spares the next write: which of its entries stay, and when all of it is better written anew. */
import { extensionOf, isPackable } from '#core/files/package.ts';
import type { ZipEntry } from '#core/formats/zip-reader.ts';
import { readEntry } from '../../system/media-work.ts';
import { DESCRIPTOR } from './free-room.ts';
import type { PackageDirectory } from './package-reader.ts';

/** Why a package was written as a whole. */
export type FullReason =
  'new-file' | 'media-changed' | 'compaction' | 'no-reusable-entries' | 'clone-unavailable';

/** An entry that is about to be written. */
interface NewEntry {
  item: { name: string; isKept?: true };
  nameBytes: Uint8Array;
  size: number;
  crc: number;
  hash: string;
}

export interface ReusePlan<Entry> {
  /** Why a new file is better than one that takes over what the old one has, or null. */
  reason: FullReason | null;
  /** Where the old file has what is to be written. */
  reused: ReadonlyMap<Entry, ZipEntry>;
  /**
   * Media that nothing names any more. A file that has to keep them, for want of room for a new one, goes on listing them:
   * so the next write sees that they are to go.
   */
  outdated: ReadonlyMap<string, ZipEntry>;
}

/** The plan of a package that takes nothing over from an old one. */
export const writtenAnew = <Entry>(reason: FullReason): ReusePlan<Entry> => ({
  reason,
  reused: new Map(),
  outdated: new Map(),
});

const DEAD_BYTES = 16 * 1024 * 1024;

/** How archives tell names apart. */
export const foldedName = (name: string) => name.normalize('NFC').toLowerCase();

/** Removed and replaced media would stay in the file as dead bytes, so they ask for a new one. */
export async function planReuse<Entry extends NewEntry>(
  target: string,
  old: PackageDirectory,
  entries: readonly Entry[],
): Promise<ReusePlan<Entry>> {
  const reused = new Map<Entry, ZipEntry>();
  const names = new Set(entries.map(({ item }) => item.name));
  const removed = [...old].filter(([name]) => !names.has(name));
  let mediaChanged = removed.length > 0;
  let live = 0;
  for (const entry of entries) {
    const { name } = entry.item;
    live += entry.size + 30 + entry.nameBytes.length;
    const before = old.get(name);
    if (!before) continue;
    const comparable = before.method === 0 && before.size === entry.size && before.crc === entry.crc;
    const hasSameHash = async () => (before.hash ?? (await storedHash(target, name, before))) === entry.hash;
    const same = entry.item.isKept || (comparable && (await hasSameHash()));
    if (same) reused.set(entry, before);
    else if (before.method !== 0 || name.startsWith('media/')) mediaChanged = true;
  }
  // Of anything else a package has one, which readers would take for the present one.
  const folded = new Set([...names].map(foldedName));
  const canStay = ([name, { method }]: [string, ZipEntry]) =>
    method === 0 && isPackable(extensionOf(name)) && !folded.has(foldedName(name));
  const outdated = new Map(removed.filter(canStay));
  const isWasteful = old.archiveSize - live > Math.max(DEAD_BYTES, live / 5);
  let reason: FullReason | null = reused.size ? null : 'no-reusable-entries';
  if (isWasteful) reason = 'compaction';
  if (mediaChanged) reason = 'media-changed';
  return { reason, reused, outdated };
}

/** What lies between the entries that stay and the next one that the old directory names: old texts, mostly. */
export function gapBehindMedia(old: PackageDirectory, reused: Iterable<ZipEntry>) {
  const last = Math.max(...Array.from(reused, (entry) => entry.start + entry.compressed));
  const isBehind = ({ offset }: ZipEntry) => offset >= last;
  const next = [...old.values()].filter(isBehind).map(({ offset }) => offset);
  return {
    start: last + DESCRIPTOR,
    end: Math.min(old.directoryStart, ...next),
    /** Those of the entries that don't follow the gap. */
    before: (entries: ReadonlyMap<string, ZipEntry>) =>
      new Map([...entries].filter(([, entry]) => !isBehind(entry))),
  };
}

/** Older writers kept no hash. */
async function storedHash(target: string, name: string, entry: ZipEntry): Promise<string> {
  try {
    return (await readEntry(target, entry, () => {})).hash;
  } catch {
    throw new Error(`Damaged package entry: ${name}`);
  }
}
