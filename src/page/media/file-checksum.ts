/** The checksum of a file, read piece by piece. */
import { blobChunks } from '#core/formats/blob-chunks.ts';
import { crc32 } from '#core/formats/crc32.ts';
import type { SyncFile } from './disk-outputs.ts';

export async function fileChecksum(file: Blob): Promise<number> {
  let crc = 0;
  // Not the file's stream with a reader of mode "byob", though that is faster: now and then its read never settles.
  for await (const piece of blobChunks(file)) crc = crc32(piece, crc);
  return crc;
}

/** A part of a file on the private disk. */
export interface DiskPart {
  handle: FileSystemFileHandle;
  start: number;
  size: number;
}

type ReadableHandle = FileSystemFileHandle & {
  createSyncAccessHandle(options: { mode: 'read-only' }): Promise<SyncFile>;
};

const PIECE = 8 * 2 ** 20;

/** Reads past the browser's messages, many times as fast as a blob. Only workers can, and not in every browser. */
export async function diskChecksum({ handle, start, size }: DiskPart): Promise<number> {
  const file = await (handle as ReadableHandle).createSyncAccessHandle({ mode: 'read-only' });
  try {
    const buffer = new Uint8Array(Math.min(PIECE, size));
    let crc = 0;
    for (let done = 0; done < size; ) {
      const read = file.read(buffer.subarray(0, size - done), { at: start + done });
      if (!read) throw new Error('The file is shorter than it was');
      crc = crc32(buffer.subarray(0, read), crc);
      done += read;
    }
    return crc;
  } finally {
    file.close();
  }
}
