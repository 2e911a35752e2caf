/** Raw deflate, inflated only as far as it may grow. */

/**
 * The inflated pieces; `tooLong` is thrown as soon as they pass `limit` bytes, and the rest is never read. After a failure
 * `pieces` has what came before it.
 */
export async function inflateRaw(
  data: Blob,
  limit: number,
  tooLong: () => Error,
  pieces: Uint8Array<ArrayBuffer>[] = [],
): Promise<Uint8Array<ArrayBuffer>[]> {
  const reader = data.stream().pipeThrough(new DecompressionStream('deflate-raw')).getReader();
  let length = 0;
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return pieces;
    length += value.length;
    if (length > limit) {
      const error = tooLong();
      await reader.cancel(error).catch(() => {});
      throw error;
    }
    pieces.push(value);
  }
}
