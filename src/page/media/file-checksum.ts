/** The checksum of a file, read piece by piece. */

import { blobChunks } from '#core/formats/blob-chunks.ts';
import { crc32 } from '#core/formats/crc32.ts';

export async function fileChecksum(file: Blob): Promise<number> {
  let crc = 0;
  // Not the file's stream with a reader of mode "byob", though that is faster: now and then its read never settles.
  for await (const piece of blobChunks(file)) crc = crc32(piece, crc);
  return crc;
}
