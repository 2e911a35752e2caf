/** Many small ranges of a file in few reads: each read of a file is a round trip through the browser. */
import { joined } from '#core/formats/iso-boxes.ts';

export const BLOCK = 2 ** 18;
const BLOCKS_KEPT = 32;

export type ReadRange = (at: number, length: number) => Promise<Uint8Array>;

/** A range that reaches beyond the end comes short. Its bytes are shared with other ranges, and not to be changed. */
export function readAhead(file: Blob): ReadRange {
  const blocks = new Map<number, Promise<ArrayBuffer>>();

  function block(index: number): Promise<ArrayBuffer> {
    const bytes = blocks.get(index) ?? file.slice(index * BLOCK, (index + 1) * BLOCK).arrayBuffer();
    blocks.set(index, bytes);
    if (blocks.size > BLOCKS_KEPT) blocks.delete(blocks.keys().next().value!);
    return bytes;
  }

  async function inBlocks(at: number, length: number): Promise<Uint8Array> {
    const first = Math.floor(at / BLOCK);
    const count = Math.ceil((at + length) / BLOCK) - first;
    const parts = await Promise.all(
      Array.from({ length: count }, async (_, index) => {
        const from = at - (first + index) * BLOCK;
        return new Uint8Array(await block(first + index)).subarray(Math.max(0, from), from + length);
      }),
    );
    return parts.length === 1 ? parts[0]! : joined(parts);
  }

  // A disk may fail at a neighbour alone.
  const alone = async (at: number, length: number) =>
    new Uint8Array(await file.slice(at, at + length).arrayBuffer());
  return (at, length) => inBlocks(at, length).catch(() => alone(at, length));
}
