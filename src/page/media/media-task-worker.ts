/** Reads one file, or a part of one, at a time and answers with its checksum. */
import { type DiskPart, diskChecksum, fileChecksum } from './file-checksum.ts';

export interface ChecksumRequest {
  file: Blob;
  /** Where the same bytes lie on the private disk. */
  place?: DiskPart | undefined;
}

self.onmessage = async ({ data: { file, place } }: MessageEvent<ChecksumRequest>) => {
  try {
    const crc = await (place ? diskChecksum(place).catch(() => fileChecksum(file)) : fileChecksum(file));
    self.postMessage({ crc });
  } catch (error) {
    self.postMessage({ error: error instanceof Error ? error.message : String(error) });
  }
};
