/** The bytes of a blob in order, each piece read only when it is asked for. */
export async function* blobChunks(blob: Blob, size = 2 ** 20): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  for (let at = 0; at < blob.size; at += size) {
    yield new Uint8Array(await blob.slice(at, at + size).arrayBuffer());
  }
}
