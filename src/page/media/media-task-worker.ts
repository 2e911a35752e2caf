/** Reads one file at a time and answers with its checksum. */
import { fileChecksum } from './file-checksum.ts';

self.onmessage = async ({ data }: MessageEvent<Blob>) => {
  try {
    self.postMessage({ crc: await fileChecksum(data) });
  } catch (error) {
    self.postMessage({ error: error instanceof Error ? error.message : String(error) });
  }
};
