/** Room inside of a package that nothing needs any more, for when its disk has none. */
import { extensionOf, HISTORY_FILE, isPackable, localSources, PROJECT_FILE } from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { zipEntryName } from '#core/formats/zip-reader.ts';
import { parseHistory } from '../saved-history.ts';
import { type PackageDirectory, packageEntry } from './package-reader.ts';

/** A checksum and two sizes may stand behind the data of an entry that was streamed. */
export const DESCRIPTOR = 24;

export interface Hole {
  start: number;
  end: number;
}

/** What lies between the entries that the directory lists, up to a place in the file. */
export function holesBefore(limit: number, directory: PackageDirectory): Hole[] {
  const holes: Hole[] = [];
  let start = 0;
  for (const entry of [...directory.values()].sort((a, b) => a.offset - b.offset)) {
    if (entry.offset >= limit) break;
    if (entry.offset > start) holes.push({ start, end: entry.offset });
    start = entry.start + entry.compressed + DESCRIPTOR;
  }
  return holes;
}

/** The place of so many bytes in one of the holes, which then is smaller, or null. */
export function takeRoom(holes: Hole[], length: number): number | null {
  const hole = holes.find(({ start, end }) => end - start >= length);
  if (!hole) return null;
  const at = hole.start;
  hole.start += length;
  return at;
}

/** The media that a package lists and its own document and undo history don't name. */
export async function unusedMedia(archive: string, directory: PackageDirectory): Promise<Set<string>> {
  const read = async (name: string) => {
    const entry = directory.get(name);
    return entry ? packageEntry(archive, entry, name) : null;
  };
  const document = await read(PROJECT_FILE);
  if (!document) return new Set();
  const project = parseSavedDocument(document, PROJECT_FILE);
  const sources = localSources(project, parseHistory(await read(HISTORY_FILE)));
  const used = new Set(Array.from(sources, (source) => zipEntryName(directory, source)));
  return new Set([...directory.keys()].filter((name) => isPackable(extensionOf(name)) && !used.has(name)));
}
