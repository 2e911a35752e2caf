/** The checksum of a file, read piece by piece. */
import { crc32 } from '#core/formats/crc32.ts';
import { blobChunks } from '#core/media/blob-chunks.ts';

const PIECE = 2 ** 18;

export async function fileChecksum(file: Blob): Promise<number> {
  let crc = 0;
  const reader = file.size > PIECE ? bufferReader(file) : null;
  for await (const piece of reader ? inOneBuffer(reader) : blobChunks(file)) crc = crc32(piece, crc);
  return crc;
}

/** Null in a browser that can't read files into a given buffer. */
function bufferReader(file: Blob): ReadableStreamBYOBReader | null {
  try {
    return file.stream().getReader({ mode: 'byob' });
  } catch {
    return null;
  }
}

/** Several times faster than a slice and new memory for each piece. A piece lasts until the next is asked for. */
async function* inOneBuffer(reader: ReadableStreamBYOBReader): AsyncGenerator<Uint8Array> {
  for (let buffer = new ArrayBuffer(PIECE); ; ) {
    const { value, done } = await reader.read(new Uint8Array(buffer));
    if (done) return;
    yield value;
    buffer = value.buffer;
  }
}
