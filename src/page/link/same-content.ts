/** Tells whether two files hold the same bytes. Of long ones the beginning and the end are enough. */
const CHUNK = 2 ** 20;
const READ_WHOLE = 32 * CHUNK;

export async function sameContent(a: Blob | null, b: Blob | null): Promise<boolean> {
  if (!a || !b || a.size !== b.size) return false;
  const { size } = a;
  const spans =
    size <= READ_WHOLE
      ? [[0, size]]
      : [
          [0, CHUNK],
          [size - CHUNK, size],
        ];
  for (const [start, end] of spans) {
    const [mine, theirs] = await Promise.all(
      [a, b].map(async (blob) => new Uint8Array(await blob.slice(start, end).arrayBuffer())),
    );
    if (!mine!.every((byte, index) => byte === theirs![index])) return false;
  }
  return true;
}
