/**
 * What a package holds. Where a disk fails at its list of contents, the headers in front of each entry's data tell the same. Texts
 * of earlier saves, which the list leaves out, are among them.
 */
import { crc32 } from '../formats/crc32.ts';
import {
  INVALID,
  invalid,
  readExtra,
  readZipDirectory,
  safeZipName,
  type ZipDirectory,
  type ZipEntries,
  type ZipEntry,
} from '../formats/zip-reader.ts';
import { DATA_DESCRIPTOR, DESCRIPTOR_FOLLOWS, ENCRYPTED, LOCAL_HEADER } from '../formats/zip-records.ts';
import { t } from '../language/i18n.ts';
import {
  LEGACY_PROJECT_FILE,
  PROJECT_FILE,
  type SavedHistory,
  type StoredProject,
  TEXT_BYTES,
} from './package.ts';

/** Gives exactly so many bytes, or fails. Its calls come one at a time. */
type Read = (at: number, length: number) => Promise<Uint8Array>;

const WINDOW = 2 ** 18;
/** What a disk loses at once. */
const SECTOR = 4096;
/** A file that was changed meanwhile, or whose disk has gone, gives nothing at all. */
const MOST_LOST = 64;

export interface PackageContents extends ZipDirectory {
  /** The list could not be read, nor maybe what the last save wrote right before it. */
  isListLost?: true;
}

export async function readPackageContents(read: Read, size: number): Promise<PackageContents> {
  try {
    return await readZipDirectory(read, size);
  } catch (error) {
    if ((error as { code?: string }).code === INVALID) throw (await otherFile(read, size)) ?? error;
    const entries = await findEntries(read, size);
    if (!entries) throw error;
    // A save puts its list behind all that is there.
    return Object.assign(entries, { archiveSize: size, directoryStart: size, isListLost: true as const });
  }
}

/** What is no archive at all, such as a document in a file of its own, has not lost its end. */
async function otherFile(read: Read, size: number): Promise<Error | undefined> {
  const start = new TextDecoder().decode(await read(0, Math.min(size, 512))).trim();
  if (!start || start.startsWith('PK')) return undefined;
  const beginning = JSON.stringify(start.slice(0, 20));
  return invalid(`It begins with ${beginning}. A document in JSON is called ${PROJECT_FILE}`);
}

/** What people read among the files that are damaged, when the list or the document is lost. */
export const partOfLastSave = () => t('마지막 저장의 일부');

/** What stands for a document that can't be read: the undo history holds the same state. `error` is thrown when that is lost too. */
export function presentState(
  error: unknown,
  history: SavedHistory | null,
  onDamaged?: (name: string) => void,
): StoredProject {
  if (!history || !onDamaged) throw error;
  onDamaged(partOfLastSave());
  return history.entries[history.index]!;
}

/** Null where too little can be read. */
async function findEntries(read: Read, size: number): Promise<ZipEntries | null> {
  const found: ZipEntries = new Map();
  let lost = 0;
  for (let at = 0; at < size; ) {
    const next = await entryAt(read, at, size).catch(() => null);
    if (next) {
      const [name, entry] = next;
      const known = found.get(name);
      if (!known || (await isNewer(read, name, entry, known))) found.set(name, entry);
      at = entry.start + entry.compressed;
      continue;
    }
    const from = at + 1;
    const sectorEnd = Math.min(from - (from % SECTOR) + SECTOR, size);
    const bytes =
      (await read(from, Math.min(WINDOW, size - from)).catch(() => null)) ??
      (await read(from, sectorEnd - from).catch(() => null));
    if (!bytes && ++lost > MOST_LOST) return null;
    at = bytes ? from + placeOfHeader(bytes) : sectorEnd;
  }
  return found.size ? found : null;
}

/** Or how many of the bytes begin none. */
function placeOfHeader(bytes: Uint8Array): number {
  const view = viewOf(bytes);
  const last = bytes.length - 4;
  for (let at = bytes.indexOf(0x50); at >= 0 && at <= last; at = bytes.indexOf(0x50, at + 1)) {
    if (view.getUint32(at, true) === LOCAL_HEADER) return at;
  }
  return Math.max(last, 0);
}

async function entryAt(read: Read, at: number, size: number): Promise<[string, ZipEntry] | null> {
  const header = viewOf(await read(at, 30));
  if (header.getUint32(0, true) !== LOCAL_HEADER) return null;
  const nameLength = header.getUint16(26, true);
  const variable = await read(at + 30, nameLength + header.getUint16(28, true));
  const entry: ZipEntry = {
    start: at + 30 + variable.length,
    size: header.getUint32(22, true),
    compressed: header.getUint32(18, true),
    method: header.getUint16(8, true),
    crc: header.getUint32(14, true),
    offset: at,
    flags: header.getUint16(6, true),
  };
  readExtra(entry, variable.subarray(nameLength));
  const end = entry.start + entry.compressed;
  const isStored = entry.method === 0 && entry.size === entry.compressed;
  if (entry.flags & ENCRYPTED || !(isStored || entry.method === 8) || end > size) return null;
  if (entry.flags & DESCRIPTOR_FOLLOWS) {
    const descriptor = await read(end, 8).then(viewOf, () => null);
    // Programs that don't know a size beforehand leave it out of the header.
    if (!entry.size || (descriptor && descriptor.getUint32(0, true) !== DATA_DESCRIPTOR)) return null;
    // Without its checksum it counts as damaged, and is used as it is.
    entry.crc = descriptor?.getUint32(4, true) ?? 0;
  }
  return [safeZipName(new TextDecoder().decode(variable.subarray(0, nameLength))), entry];
}

/** What follows was written later, but for documents that a full disk has put where earlier ones were. */
async function isNewer(read: Read, name: string, entry: ZipEntry, known: ZipEntry): Promise<boolean> {
  if (name !== PROJECT_FILE && name !== LEGACY_PROJECT_FILE) return true;
  return (await savedAt(read, entry)) >= (await savedAt(read, known));
}

async function savedAt(read: Read, { start, size, method, crc }: ZipEntry): Promise<string> {
  try {
    const bytes = method === 0 && size <= TEXT_BYTES ? await read(start, size) : new Uint8Array();
    return crc32(bytes) === crc ? `${JSON.parse(new TextDecoder().decode(bytes)).savedAt ?? ''}` : '';
  } catch {
    return '';
  }
}

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
