/** Writes ZIP files of stored entries straight to a sink, holding only the chunk in hand and the directory. */
import { t } from '../language/i18n.ts';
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

const SLICE = 1024 * 1024;

export interface ZipWriter {
  /** Adds an entry from memory, or from a file that is read in slices. */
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
  write: (chunk: Uint8Array) => unknown,
  { date = new Date() }: { date?: Date } = {},
): ZipWriter {
  const records: ZipRecord[] = [];
  const stamp = dosDate(date);
  let offset = 0;
  let finished = false;

  async function put(chunk: Uint8Array): Promise<void> {
    if (!Number.isSafeInteger(offset + chunk.length)) {
      throw new Error(t('파일 위치가 지원 범위를 넘었습니다.'));
    }
    await write(chunk);
    offset += chunk.length;
  }

  async function addStream(
    name: string,
    size: number,
    parts: AsyncIterable<Uint8Array> | Iterable<Uint8Array>,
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
      total += part.length;
      if (total > size) throw new Error(t('ZIP 항목 크기가 맞지 않습니다.'));
      if (streamed) record.crc = crc32(part, record.crc);
      await put(part);
    }
    if (total !== size) throw new Error(t('ZIP 항목 크기가 맞지 않습니다.'));
    if (streamed) await put(dataDescriptor(size, record.crc));
    records.push(record);
  }

  return {
    addStream,
    add(name, data, knownCrc) {
      return data instanceof Uint8Array
        ? addStream(name, data.length, [data], crc32(data))
        : addStream(name, data.size, slices(data), knownCrc);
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

async function* slices(file: Blob): AsyncGenerator<Uint8Array> {
  for (let at = 0; at < file.size; at += SLICE) {
    yield new Uint8Array(await file.slice(at, Math.min(at + SLICE, file.size)).arrayBuffer());
  }
}

function dosDate(date: Date): { dosTime: number; dosDate: number } {
  return {
    dosTime: date.getHours() * 2048 + date.getMinutes() * 32 + Math.floor(date.getSeconds() / 2),
    dosDate: (date.getFullYear() - 1980) * 512 + (date.getMonth() + 1) * 32 + date.getDate(),
  };
}
