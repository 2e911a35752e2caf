/** The bytes of a ZIP file's headers. Every entry is stored; ZIP64 fields appear exactly where others run out. */

export const MAX16 = 0xffff;
/**
 * A 32-bit field holding this value sends readers to the ZIP64 data, so a real size or offset
 * equal to it has to move there too. Hence the comparisons use >=: 4294967294 still fits a plain
 * field, 4294967295 does not.
 */
export const MAX32 = 0xffffffff;

/**
 * Signatures are written little-endian, so 0x04034b50 lands in the file as the bytes 50 4b 03 04,
 * "PK" and two numbers.
 */
export const LOCAL_HEADER = 0x04034b50;
export const DATA_DESCRIPTOR = 0x08074b50;
export const CENTRAL_HEADER = 0x02014b50;
export const END_RECORD = 0x06054b50;
export const ZIP64_RECORD = 0x06064b50;
export const ZIP64_LOCATOR = 0x07064b50;

/** Extra fields: 64-bit sizes and offset, and our own SHA-256 of an entry's data. */
export const ZIP64_FIELD = 1;
export const HASH_FIELD = 0xa60e;
/**
 * One version byte and 32 digest bytes; the four bytes of field id and length are not counted.
 */
export const HASH_FIELD_LENGTH = 33;
export const HASH_FIELD_VERSION = 1;

export const UTF8_NAMES = 0x0800;
/**
 * With this bit the local header carries a CRC of 0, and the real one comes after the data.
 */
export const DESCRIPTOR_FOLLOWS = 0x0008;
export const ENCRYPTED = 0x0001;

/** What the headers of one entry say. */
export interface ZipRecord {
  name: Uint8Array;
  size: number;
  /**
   * For a streamed entry this changes while data passes, so it is final for the central header but
   * not for the local one.
   */
  crc: number;
  flags: number;
  /** Where the local header starts. */
  offset: number;
  dosTime?: number;
  dosDate?: number;
  /** SHA-256 of the data, in hex. */
  hash?: string;
  /** Unix type and permission bits. */
  mode?: number;
}

const VERSION = 45;
const PLAIN_VERSION = 20;
/**
 * The high byte of "version made by" names the host system, giving 0x0300 | 45 = 0x032d; it tells
 * readers that the attributes carry a Unix mode.
 */
const UNIX = 3 << 8;

export const isLarge = (size: number) => size >= MAX32;

export function localHeader(record: ZipRecord): Uint8Array {
  const large = isLarge(record.size);
  // A local ZIP64 field must hold both sizes, even when they are equal.
  const extra = extraFields(large ? [record.size, record.size] : [], record.hash);
  const bytes = new Uint8Array(30 + record.name.length + extra.length);
  const view = new DataView(bytes.buffer);
  const streamed = (record.flags & DESCRIPTOR_FOLLOWS) !== 0;
  view.setUint32(0, LOCAL_HEADER, true);
  view.setUint16(4, large ? VERSION : PLAIN_VERSION, true);
  view.setUint16(6, record.flags, true);
  writeDate(view, 10, record);
  view.setUint32(14, streamed ? 0 : record.crc, true);
  writeSizes(view, 18, record.size);
  view.setUint16(26, record.name.length, true);
  view.setUint16(28, extra.length, true);
  bytes.set(record.name, 30);
  bytes.set(extra, 30 + record.name.length);
  return bytes;
}

/**
 * The width follows the same test as in localHeader, so both agree for an entry: 4 + 4 + 8 + 8 =
 * 24 bytes when large, otherwise 16.
 */
export function dataDescriptor(size: number, crc: number): Uint8Array {
  const large = isLarge(size);
  const bytes = new Uint8Array(large ? 24 : 16);
  const view = new DataView(bytes.buffer);
  view.setUint32(0, DATA_DESCRIPTOR, true);
  view.setUint32(4, crc, true);
  if (large) {
    view.setBigUint64(8, BigInt(size), true);
    view.setBigUint64(16, BigInt(size), true);
  } else {
    writeSizes(view, 8, size);
  }
  return bytes;
}

export function centralHeader(record: ZipRecord): Uint8Array {
  const large = isLarge(record.size);
  const far = record.offset >= MAX32;
  // The format fixes this order, and only values whose 32-bit field holds MAX32 may appear. A
  // small entry beyond 4 GiB has just its offset here, in a field of 4 + 8 = 12 bytes.
  const wide = [...(large ? [record.size, record.size] : []), ...(far ? [record.offset] : [])];
  const extra = extraFields(wide, record.hash);
  const bytes = new Uint8Array(46 + record.name.length + extra.length);
  const view = new DataView(bytes.buffer);
  view.setUint32(0, CENTRAL_HEADER, true);
  view.setUint16(4, record.mode === undefined ? VERSION : UNIX | VERSION, true);
  // A far offset alone raises the version here, while the local header of the same entry still
  // says 20.
  view.setUint16(6, large || far ? VERSION : PLAIN_VERSION, true);
  view.setUint16(8, record.flags, true);
  writeDate(view, 12, record);
  view.setUint32(16, record.crc, true);
  writeSizes(view, 20, record.size);
  view.setUint16(28, record.name.length, true);
  view.setUint16(30, extra.length, true);
  // The external attributes start at 38, and the mode is their upper half.
  if (record.mode !== undefined) view.setUint16(40, record.mode, true);
  view.setUint32(42, Math.min(record.offset, MAX32), true);
  bytes.set(record.name, 46);
  bytes.set(extra, 46 + record.name.length);
  return bytes;
}

/** What follows the central directory: the ZIP64 records when they are needed, then the end record. */
export function endRecords(count: number, start: number, size: number): Uint8Array {
  // One value at its limit is enough to add 56 + 20 bytes before the 22 of the end record.
  const zip64 = count >= MAX16 || start >= MAX32 || size >= MAX32;
  const bytes = new Uint8Array(zip64 ? 98 : 22);
  const view = new DataView(bytes.buffer);
  if (zip64) {
    view.setUint32(0, ZIP64_RECORD, true);
    // The record's length without its signature and this field: 56 - 12.
    view.setBigUint64(4, 44n, true);
    view.setUint16(12, VERSION, true);
    view.setUint16(14, VERSION, true);
    view.setBigUint64(24, BigInt(count), true);
    view.setBigUint64(32, BigInt(count), true);
    view.setBigUint64(40, BigInt(size), true);
    view.setBigUint64(48, BigInt(start), true);
    view.setUint32(56, ZIP64_LOCATOR, true);
    // The ZIP64 record begins right where the directory ends.
    view.setBigUint64(64, BigInt(start + size), true);
    view.setUint32(72, 1, true);
  }
  const end = bytes.length - 22;
  view.setUint32(end, END_RECORD, true);
  view.setUint16(end + 8, Math.min(count, MAX16), true);
  view.setUint16(end + 10, Math.min(count, MAX16), true);
  view.setUint32(end + 12, Math.min(size, MAX32), true);
  view.setUint32(end + 16, Math.min(start, MAX32), true);
  return bytes;
}

function writeDate(view: DataView, at: number, record: ZipRecord): void {
  view.setUint16(at, record.dosTime ?? 0, true);
  view.setUint16(at + 2, record.dosDate ?? 0, true);
}

/** The compressed and the uncompressed size, which are the same here. */
function writeSizes(view: DataView, at: number, size: number): void {
  view.setUint32(at, Math.min(size, MAX32), true);
  view.setUint32(at + 4, Math.min(size, MAX32), true);
}

/**
 * Without values and hash the result is empty, so callers can add its length unconditionally.
 */
function extraFields(wide: number[], hash: string | undefined): Uint8Array {
  const wideLength = wide.length ? 4 + wide.length * 8 : 0;
  const bytes = new Uint8Array(wideLength + (hash ? 4 + HASH_FIELD_LENGTH : 0));
  const view = new DataView(bytes.buffer);
  if (wide.length) {
    view.setUint16(0, ZIP64_FIELD, true);
    view.setUint16(2, wide.length * 8, true);
    for (const [index, value] of wide.entries()) view.setBigUint64(4 + index * 8, BigInt(value), true);
  }
  if (hash) {
    view.setUint16(wideLength, HASH_FIELD, true);
    view.setUint16(wideLength + 2, HASH_FIELD_LENGTH, true);
    bytes[wideLength + 4] = HASH_FIELD_VERSION;
    // Expects 64 hex digits, two for each byte; digits past those are ignored.
    for (let index = 0; index < 32; index++) {
      bytes[wideLength + 5 + index] = Number.parseInt(hash.slice(index * 2, index * 2 + 2), 16);
    }
  }
  return bytes;
}
