/** Writes ZIP files of stored entries straight to a sink, holding only the chunk in hand and the directory. */
import { t } from '../language/i18n.ts';
import { blobChunks, blobPieces } from './blob-chunks.ts';
import { crc32 } from './crc32.ts';
import {
  centralHeader,
  DESCRIPTOR_FOLLOWS,
  dataDescriptor,
  endRecords,
  localHeader,
  MAX16,
  UTF8_NAMES,
  type ZipRecord,
} from './zip-records.ts';

/** A file's own pieces are passed on unread where its checksum is known. */
export type ZipPart = Uint8Array | Blob;

export interface ZipWriter {
  /** Adds an entry from memory, or a file. */
  add(name: string, data: Uint8Array | Blob, knownCrc?: number): Promise<void>;
  /** Adds an entry of a size known beforehand whose bytes arrive in parts. */
  addStream(
    name: string,
    size: number,
    parts: AsyncIterable<Uint8Array> | Iterable<Uint8Array>,
    knownCrc?: number,
  ): Promise<void>;
  /** Writes the directory and returns the length of the whole archive. */
  finish(): Promise<number>;
}

/**
 * A CRC known beforehand is written as it is; without one it is computed on the way and follows the data.
 */
export function createZipWriter(
  write: (part: ZipPart) => unknown,
  { date = new Date() }: { date?: Date } = {},
): ZipWriter {
  const records: ZipRecord[] = [];
  const stamp = dosDate(date);
  let offset = 0;
  let finished = false;

  async function put(part: ZipPart): Promise<void> {
    const end = offset + sizeOf(part);
    if (!Number.isSafeInteger(end)) throw new Error(t('파일 위치가 지원 범위를 넘었습니다.'));
    await write(part);
    offset = end;
  }

  async function addParts(
    name: string,
    size: number,
    parts: AsyncIterable<ZipPart> | Iterable<ZipPart>,
    knownCrc?: number,
  ): Promise<void> {
    if (finished || !Number.isSafeInteger(size) || size < 0) throw new Error(t('ZIP 항목 크기 오류'));
    const nameBytes = new TextEncoder().encode(name);
    if (nameBytes.length > MAX16) throw new Error(t('파일 이름이 너무 깁니다.'));
    const streamed = knownCrc === undefined;
    const flags = UTF8_NAMES | (streamed ? DESCRIPTOR_FOLLOWS : 0);
    const record: ZipRecord = { name: nameBytes, size, crc: knownCrc ?? 0, flags, offset, ...stamp };
    await put(localHeader(record));
    let total = 0;
    for await (const part of parts) {
      total += sizeOf(part);
      if (total > size) throw new Error(t('ZIP 항목 크기가 맞지 않습니다.'));
      if (streamed) record.crc = crc32(part as Uint8Array, record.crc);
      await put(part);
    }
    if (total !== size) throw new Error(t('ZIP 항목 크기가 맞지 않습니다.'));
    if (streamed) await put(dataDescriptor(size, record.crc));
    records.push(record);
  }

  return {
    addStream: addParts,
    add(name, data, knownCrc) {
      if (data instanceof Uint8Array) return addParts(name, data.length, [data], crc32(data));
      return addParts(
        name,
        data.size,
        knownCrc === undefined ? blobChunks(data) : blobPieces(data),
        knownCrc,
      );
    },
    async finish() {
      if (finished) throw new Error(t('이미 닫힌 ZIP입니다.'));
      finished = true;
      const start = offset;
      for (const record of records) await put(centralHeader(record));
      await put(endRecords(records.length, start, offset - start));
      return offset;
    },
  };
}

const sizeOf = (part: ZipPart) => (part instanceof Uint8Array ? part.length : part.size);

function dosDate(date: Date): { dosTime: number; dosDate: number } {
  return {
    dosTime: date.getHours() * 2048 + date.getMinutes() * 32 + Math.floor(date.getSeconds() / 2),
    dosDate: (date.getFullYear() - 1980) * 512 + (date.getMonth() + 1) * 32 + date.getDate(),
  };
}
