/** Long files piece by piece. Each piece is a round trip from a page to the browser and back. */

/** Much smaller ones take more than twice as long. */
const READ = 8 * 2 ** 20;
/** Nothing of these is held in memory: they are only small enough to tell how far a long file is. */
const PASSED_ON = 32 * 2 ** 20;

/** The bytes of a blob in order, each piece read only when it is asked for. */
export async function* blobChunks(blob: Blob, size = READ): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  for (const piece of blobPieces(blob, size)) yield new Uint8Array(await piece.arrayBuffer());
}

/** A blob as pieces that can be written without being read. */
export function* blobPieces(blob: Blob, size = PASSED_ON): Generator<Blob> {
  // A slice of its own would make a page wait once more for each of many small files.
  if (blob.size && blob.size <= size) yield blob;
  else for (let at = 0; at < blob.size; at += size) yield blob.slice(at, at + size);
}
