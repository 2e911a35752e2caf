/** Bulk work on one file: hashing it, or extracting it from a package. Runs in worker threads for large files. */
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { open } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { crc32, createInflateRaw } from 'node:zlib';
import type { ZipEntry } from '#core/formats/zip-reader.ts';

export interface MediaDigest {
  /** SHA-256, in hex. */
  hash: string;
  crc: number;
  size: number;
}

const PIECE = 1024 * 1024;
const PROGRESS_MS = 100;

export interface ExtractOptions {
  /** Receives the number of bytes written so far. */
  onProgress?: (bytes: number) => void;
  signal?: AbortSignal;
}

export async function hashFile(file: string): Promise<MediaDigest> {
  const digest = createDigest();
  const handle = await open(file);
  try {
    const buffer = Buffer.allocUnsafe(PIECE);
    for (;;) {
      const { bytesRead } = await handle.read(buffer, 0, PIECE);
      if (!bytesRead) return digest.result();
      digest.add(buffer.subarray(0, bytesRead));
    }
  } finally {
    await handle.close();
  }
}

export function digestOf(bytes: Uint8Array): MediaDigest {
  const digest = createDigest();
  digest.add(bytes);
  return digest.result();
}

function createDigest() {
  const sha = createHash('sha256');
  let crc = 0;
  let size = 0;
  return {
    get size() {
      return size;
    },
    add(bytes: Uint8Array) {
      size += bytes.length;
      crc = crc32(bytes, crc);
      sha.update(bytes);
    },
    result: (): MediaDigest => ({ hash: sha.digest('hex'), crc, size }),
  };
}

/** The data of a package's entry as it was before it was packed; fails where the bytes don't match the directory. */
export async function readEntry(
  file: string,
  entry: ZipEntry,
  take: (bytes: Buffer) => void | Promise<void>,
  signal?: AbortSignal,
): Promise<MediaDigest> {
  const digest = createDigest();
  async function check(source: AsyncIterable<Buffer>): Promise<void> {
    for await (const bytes of source) {
      if (digest.size + bytes.length > entry.size) throw new Error('Invalid ZIP size');
      digest.add(bytes);
      await take(bytes);
    }
  }
  if (entry.compressed) {
    const end = entry.start + entry.compressed - 1;
    const stored = createReadStream(file, { start: entry.start, end, highWaterMark: PIECE });
    if (entry.method === 8) await pipeline(stored, createInflateRaw({ chunkSize: PIECE }), check, { signal });
    else await pipeline(stored, check, { signal });
  }
  const result = digest.result();
  if (result.size !== entry.size || result.crc !== entry.crc) throw new Error('Damaged project ZIP entry');
  return result;
}

/** Writes an entry to a new file. A target that broke off is left to the caller. */
export async function extractEntry(
  file: string,
  entry: ZipEntry,
  target: string,
  { onProgress, signal }: ExtractOptions = {},
): Promise<MediaDigest> {
  signal?.throwIfAborted();
  const output = await open(target, 'wx');
  let written = 0;
  let reported = 0;
  try {
    const digest = await readEntry(
      file,
      entry,
      async (bytes) => {
        await output.writeFile(bytes);
        written += bytes.length;
        const now = performance.now();
        if (now - reported < PROGRESS_MS) return;
        reported = now;
        onProgress?.(written);
      },
      signal,
    );
    if (entry.hash && entry.hash !== digest.hash) throw new Error('Damaged project ZIP hash');
    onProgress?.(written);
    return digest;
  } finally {
    await output.close();
  }
}
