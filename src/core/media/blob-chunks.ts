/** The bytes of a blob in order, each piece read only when it is asked for. */
export async function* blobChunks(blob: Blob, size = 2 ** 20): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  for (let at = 0; at < blob.size; at += size) {
    // Each slice makes a page wait for the browser, which adds up over many small files.
    const piece = blob.size > size ? blob.slice(at, at + size) : blob;
    yield new Uint8Array(await piece.arrayBuffer());
  }
}
