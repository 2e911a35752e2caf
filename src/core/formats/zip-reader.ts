/**
 * Reads the directory of a ZIP file without its data, and refuses whatever could escape the archive or confuse
 * a later extraction. The last complete directory counts, so an archive survives an append that broke off.
 */
import { decodeAnyText } from '../language/decode-text.ts';
import { t } from '../language/i18n.ts';
import {
  CENTRAL_HEADER,
  ENCRYPTED,
  END_RECORD,
  HASH_FIELD,
  HASH_FIELD_LENGTH,
  HASH_FIELD_VERSION,
  isLarge,
  LOCAL_HEADER,
  MAX16,
  MAX32,
  ZIP64_FIELD,
  ZIP64_LOCATOR,
  ZIP64_RECORD,
} from './zip-records.ts';

export interface ZipEntry {
  /** Where the data starts. */
  start: number;
  size: number;
  /** Length of the stored data. */
  compressed: number;
  /** 0 stored, 8 deflated. */
  method: number;
  crc: number;
  /** Where the local header starts. */
  offset: number;
  /** SHA-256 of the data, when the writer kept it. */
  hash?: string;
  flags: number;
}

export type ZipEntries = Map<string, ZipEntry>;

export interface ZipDirectory extends ZipEntries {
  /** Just past the end record and its comment: here the valid archive ends. */
  archiveSize: number;
  directoryStart: number;
}

type Range = [at: number, length: number];
/** Asks its driver for ranges of the archive, one at a time. */
type Parser<T> = Generator<Range, T, Uint8Array>;

const WINDOW = 65536;
const END_LENGTH = 22;
/** The directory is read in pieces of this size, whatever size it claims. */
const PIECE = 262144;
const SYMBOLIC_LINK = 0xa000;
const FILE_TYPE = 0xf000;

/** The code of errors that the archive is to blame for. All others are those of its disk. */
export const INVALID = 'INVALID_ARCHIVE';

const damaged = () => t('빔브렐 프로젝트 파일이 아니거나 손상되었습니다.');

export function invalid(detail: string): Error {
  return Object.assign(new Error(`${damaged()} ${detail}`), { code: INVALID });
}

/** What a person reads of a message that refuses an archive. The details at its end are for programs. */
export function archiveRefusal(message: string): string | undefined {
  if (!message.startsWith(damaged())) return undefined;
  if (message.endsWith(' missing directory')) {
    return t('파일의 뒷부분이 없습니다. 내려받기나 복사가 중간에 끊긴 것 같으니 다시 받거나 복사하세요.');
  }
  if (message.endsWith(' expected one project root'))
    return t('빔브렐 프로젝트가 들어 있지 않은 파일입니다.');
  return damaged();
}

export function readZipDirectorySync(bytes: Uint8Array): ZipDirectory {
  const parser = parse(bytes.length);
  let step = parser.next();
  while (!step.done) {
    const [at, length] = checked(step.value, bytes.length);
    step = parser.next(bytes.subarray(at, at + length));
  }
  return step.value;
}

/** `read(at, length)` must deliver exactly that many bytes; its calls come one at a time. */
export async function readZipDirectory(
  read: (at: number, length: number) => Promise<Uint8Array>,
  size: number,
): Promise<ZipDirectory> {
  const parser = parse(size);
  let step = parser.next();
  while (!step.done) {
    const [at, length] = checked(step.value, size);
    const reading = length ? read(at, length) : Promise.resolve(new Uint8Array());
    step = await reading.then(
      (bytes) => {
        if (bytes.length !== length) throw invalid('incomplete read');
        return parser.next(bytes);
      },
      (error) => parser.throw(error),
    );
  }
  return step.value;
}

function checked(range: Range, size: number): Range {
  const [at, length] = range;
  const whole = Number.isSafeInteger(at) && Number.isSafeInteger(length) && at >= 0 && length >= 0;
  if (!whole || at + length > size) throw invalid('entry outside file');
  return range;
}

interface Bounds {
  count: number;
  start: number;
  size: number;
  /** The directory may reach up to here. */
  limit: number;
}

function* parse(archiveLength: number): Parser<ZipDirectory> {
  const end = yield* findEnd(archiveLength);
  const { count, start, size, limit } = yield* directoryBounds(end);
  if (start + size > limit || count > size / 46) throw invalid('directory bounds');

  const entries: ZipEntries = new Map();
  const all: ZipEntry[] = [];
  const taken = new Set<string>();
  const directory = pieces(start, start + size);
  let at = start;
  for (let index = 0; index < count; index++) {
    const header = view(yield* directory(at, 46));
    if (header.getUint32(0, true) !== CENTRAL_HEADER) throw invalid('directory entry');
    const nameLength = header.getUint16(28, true);
    const extraLength = header.getUint16(30, true);
    const variable = yield* directory(at + 46, nameLength + extraLength);
    const name = safeZipName(decode(variable.subarray(0, nameLength)));
    const entry = centralEntry(name, header, variable.subarray(nameLength));
    const spelling = name.normalize('NFC').toLowerCase();
    if (taken.has(spelling)) throw invalid(`duplicate path ${name}`);
    taken.add(spelling);
    yield* locateData(name, nameLength, entry, start);
    all.push(entry);
    if (!name.endsWith('/')) entries.set(name, entry);
    at += 46 + nameLength + extraLength + header.getUint16(32, true);
    if (at > start + size) throw invalid('directory overflow');
  }
  if (at !== start + size) throw invalid('directory size');
  refuseBomb(all);
  return Object.assign(entries, { archiveSize: end.archiveSize, directoryStart: start });
}

/** Silence and plain colours are packed so many times, which is the most that there is. */
const BEST_PACKED = 1032;
/** Silence for three quarters of an hour. */
const LONGEST_SILENCE = 2 ** 29;

/**
 * Beyond a few megabytes nothing packs so well but sounds and pictures that are stored raw: it is made to fill the memory or the disk
 * of whoever opens it.
 */
export function isBomb(
  { size, compressed }: Pick<ZipEntry, 'size' | 'compressed'>,
  { isRaw }: { isRaw: boolean },
): boolean {
  const most = isRaw && size <= LONGEST_SILENCE ? BEST_PACKED : 250;
  return size > 4 * 2 ** 20 && size > compressed * most;
}

/** Entries that share their bytes, or many small ones, unfold to as much as a large one. */
function refuseBomb(entries: readonly ZipEntry[]): void {
  const all = { size: 0, compressed: 0 };
  let end = 0;
  for (const { offset, start, size, compressed } of entries.toSorted((a, b) => a.offset - b.offset)) {
    if (offset < end) throw invalid('overlapping entries');
    end = start + compressed;
    all.size += size;
    all.compressed += compressed;
  }
  if (isBomb(all, { isRaw: true })) throw invalid(`${all.compressed} → ${all.size}`);
}

interface End {
  at: number;
  view: DataView;
  archiveSize: number;
}

/**
 * Scans backwards, in windows that overlap so that no record hides on a seam. The first one holds just the record, which mostly is
 * the file's very end: a disk may fail at what lies before it.
 */
function* findEnd(length: number): Parser<End> {
  let windowEnd = length;
  let windowStart = Math.max(0, length - END_LENGTH);
  while (windowEnd - windowStart >= END_LENGTH) {
    const bytes = yield [windowStart, windowEnd - windowStart];
    const window = view(bytes);
    for (let at = bytes.length - END_LENGTH; at >= 0; at--) {
      if (bytes[at] !== 0x50 || window.getUint32(at, true) !== END_RECORD) continue;
      const record = new DataView(bytes.buffer, bytes.byteOffset + at, END_LENGTH);
      const position = windowStart + at;
      const archiveSize = position + END_LENGTH + record.getUint16(20, true);
      if (archiveSize <= length && plausibleEnd(record, position)) {
        return { at: position, view: record, archiveSize };
      }
    }
    if (windowStart === 0) break;
    windowEnd = windowStart + END_LENGTH - 1;
    windowStart = Math.max(0, windowStart - WINDOW);
  }
  throw invalid('missing directory');
}

function plausibleEnd(record: DataView, position: number): boolean {
  const count = record.getUint16(10, true);
  const size = record.getUint32(12, true);
  const start = record.getUint32(16, true);
  const placed = start === MAX32 || size === MAX32 || count === MAX16 || start + size === position;
  return placed && (count === MAX16 || count <= size / 46);
}

function* directoryBounds(end: End): Parser<Bounds> {
  if (end.view.getUint16(4, true) || end.view.getUint16(6, true)) {
    throw invalid('split archives are unsupported');
  }
  const count = end.view.getUint16(10, true);
  const size = end.view.getUint32(12, true);
  const start = end.view.getUint32(16, true);
  if (count !== MAX16 && size !== MAX32 && start !== MAX32) return { count, start, size, limit: end.at };

  const locator = view(yield [end.at - 20, 20]);
  const single = locator.getUint32(4, true) === 0 && locator.getUint32(16, true) === 1;
  if (locator.getUint32(0, true) !== ZIP64_LOCATOR || !single) throw invalid('ZIP64 locator');
  const limit = wide(locator, 8);
  const record = view(yield [limit, 56]);
  const whole = record.getUint32(16, true) === 0 && record.getUint32(20, true) === 0;
  if (record.getUint32(0, true) !== ZIP64_RECORD || !whole) throw invalid('ZIP64 record');
  return { count: wide(record, 32), size: wide(record, 40), start: wide(record, 48), limit };
}

/** Hands out ranges of the directory from pieces read ahead. */
function pieces(start: number, end: number): (at: number, length: number) => Parser<Uint8Array> {
  let pieceStart = start;
  let piece: Uint8Array = new Uint8Array();
  return function* range(at, length) {
    if (at < pieceStart || at + length > pieceStart + piece.length) {
      pieceStart = at;
      piece = yield [at, Math.max(length, Math.min(PIECE, end - at))];
    }
    return piece.subarray(at - pieceStart, at - pieceStart + length);
  };
}

function centralEntry(name: string, header: DataView, extra: Uint8Array): ZipEntry {
  const flags = header.getUint16(8, true);
  const method = header.getUint16(10, true);
  if (flags & ENCRYPTED || (method !== 0 && method !== 8) || header.getUint16(34, true) !== 0) {
    throw invalid(`unsupported encoding: ${name}`);
  }
  if ((header.getUint16(40, true) & FILE_TYPE) === SYMBOLIC_LINK) throw invalid(`symbolic link: ${name}`);
  const entry: ZipEntry = {
    start: 0,
    size: header.getUint32(24, true),
    compressed: header.getUint32(20, true),
    method,
    crc: header.getUint32(16, true),
    offset: header.getUint32(42, true),
    flags,
  };
  readExtra(entry, extra);
  return entry;
}

/** Takes over what an entry's extra fields tell. */
export function readExtra(entry: ZipEntry, extra: Uint8Array): void {
  const fields = view(extra);
  for (let at = 0; at < extra.length; ) {
    if (at + 4 > extra.length) throw invalid('extra field');
    const id = fields.getUint16(at, true);
    const length = fields.getUint16(at + 2, true);
    const data = at + 4;
    at = data + length;
    if (at > extra.length) throw invalid('extra field');
    if (id === ZIP64_FIELD) {
      let next = data;
      for (const field of ['size', 'compressed', 'offset'] as const) {
        if (entry[field] !== MAX32) continue;
        if (next + 8 > at) throw invalid('ZIP64 sizes');
        entry[field] = wide(fields, next);
        next += 8;
      }
    } else if (id === HASH_FIELD && length === HASH_FIELD_LENGTH && extra[data] === HASH_FIELD_VERSION) {
      entry.hash = Array.from(extra.subarray(data + 1, at), (byte) =>
        byte.toString(16).padStart(2, '0'),
      ).join('');
    }
  }
}

/** Checks the local header against the directory and finds where the data starts. */
function* locateData(name: string, nameLength: number, entry: ZipEntry, directory: number): Parser<void> {
  // One read takes the header and the name; a name of another length cannot match anyway.
  const available = Math.max(30, Math.min(30 + nameLength, directory - entry.offset));
  let extraLength: number;
  try {
    const bytes = yield [entry.offset, available];
    extraLength = checkLocalHeader(bytes, name, nameLength, entry);
  } catch (error) {
    if ((error as { code?: string }).code === INVALID) throw error;
    // A disk fails here. It may give the data, which lies where our writers put it.
    extraLength = (isLarge(entry.size) ? 20 : 0) + (entry.hash ? 4 + HASH_FIELD_LENGTH : 0);
  }
  entry.start = entry.offset + 30 + nameLength + extraLength;
  const fits = entry.start + entry.compressed <= directory;
  if (!fits || (entry.method === 0 && entry.size !== entry.compressed)) throw invalid('entry bounds');
}

/** Gives the length of its extra field. */
function checkLocalHeader(bytes: Uint8Array, name: string, nameLength: number, { method }: ZipEntry): number {
  const header = view(bytes);
  const sound =
    header.getUint32(0, true) === LOCAL_HEADER &&
    header.getUint16(8, true) === method &&
    !(header.getUint16(6, true) & ENCRYPTED);
  if (!sound) throw invalid('local header');
  const localLength = header.getUint16(26, true);
  if (localLength !== nameLength || decode(bytes.subarray(30, 30 + localLength)) !== name) {
    throw invalid('local path mismatch');
  }
  return header.getUint16(28, true);
}

/** Returns a relative path that stays inside any folder it is extracted to; refuses all others. */
export function safeZipName(name: string): string {
  const parts = name.replace(/\/$/, '').split('/');
  const sound =
    name !== '' && !/[\\:\u0000-\u001f]/.test(name) && parts.every((part) => !['', '.', '..'].includes(part));
  if (!sound) throw invalid(`unsafe path ${name}`);
  return name;
}

/** The entries of the one project in an archive, also when it lies in a folder, under names relative to it. */
export function projectZipEntries(files: ZipEntries): ZipEntries {
  const foreign = (name: string) => name.startsWith('__MACOSX/');
  const documents = [...files.keys()].filter(
    (name) => !foreign(name) && /^(?:[^/]+\/)?project\.(?:vimbrel|json)$/.test(name),
  );
  const roots = new Set(documents.map((name) => name.slice(0, name.indexOf('/') + 1)));
  if (roots.size !== 1) throw invalid('expected one project root');
  const root = [...roots][0]!;
  const entries: ZipEntries = new Map();
  for (const [name, entry] of files) {
    if (name.startsWith(root) && !foreign(name)) entries.set(name.slice(root.length), entry);
  }
  if (entries.has('project.vimbrel') && entries.has('project.json')) {
    throw invalid('ambiguous project documents');
  }
  return entries;
}

const spellings = new WeakMap<ZipEntries, Map<string, string>>();

/** The archive's own spelling of a name, also when the two differ in their Unicode form. */
export function zipEntryName(files: ZipEntries, name: unknown): string | undefined {
  if (typeof name !== 'string') return undefined;
  if (files.has(name)) return name;
  let composed = spellings.get(files);
  if (!composed) {
    composed = new Map();
    for (const key of files.keys()) composed.set(key.normalize('NFC'), key);
    spellings.set(files, composed);
  }
  return composed.get(name.normalize('NFC'));
}

const view = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/** Windows packs names in the letters of its own language. Read as others, several would become one. */
function decode(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { ignoreBOM: true, fatal: true }).decode(bytes);
  } catch {
    return decodeAnyText(bytes);
  }
}

function wide(fields: DataView, at: number): number {
  const value = fields.getBigUint64(at, true);
  if (value > BigInt(Number.MAX_SAFE_INTEGER)) throw invalid('entry too large');
  return Number(value);
}
