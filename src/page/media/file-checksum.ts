import { crc32 } from '#core/formats/zip.ts';
import { blobChunks } from '#core/media/media-store.ts';

/** The CRC-32 of a file, read piece by piece. */
export async function fileChecksum(file: Blob): Promise<number> {
  let crc = 0;
  for await (const piece of blobChunks(file)) crc = crc32(piece, crc);
  return crc;
}
