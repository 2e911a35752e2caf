/** Reads the blocks of a WebM film with transparency, whose pictures are two films: one of colours, one of opacity. */
import type { ReadBytes } from './mp4-index.ts';

const SEGMENT = 0x18538067;
const TRACKS = 0x1654ae6b;
const TRACK = 0xae;
const CODEC = 0x86;
const CLUSTER = 0x1f43b675;
const BLOCK_GROUP = 0xa0;
const BLOCK = 0xa1;
const ADDITIONS = 0x75a1;
const MORE = 0xa6;
const ADDITIONAL = 0xa5;
const INSIDE: ReadonlySet<number> = new Set([
  ...[SEGMENT, TRACKS, TRACK, CLUSTER, BLOCK_GROUP, ADDITIONS, MORE],
]);

/** What is read of the file at a time. */
const CHUNK = 2 ** 20;
/** An element's id and size take so many bytes at most. */
const LONGEST_HEAD = 12;
/** The track's number, a time and flags stand before the picture in a block. */
const BLOCK_HEAD = 4;

interface Element {
  id: number;
  /** The first byte of the content, and the first after the element. */
  start: number;
  end: number;
}

/**
 * Whether the opacity of some key picture builds upon pictures before it. Browsers decode both films from there on when they
 * seek, and the film almost vanishes.
 */
export async function hasLooseAlpha(read: ReadBytes, size: number): Promise<boolean> {
  const bytesAt = chunked(read, size);
  let isVp9 = false;
  let isKey = false;
  for (let at = 0; at < size; ) {
    const element = elementAt(await bytesAt(at, LONGEST_HEAD), at, size);
    if (!element) return false;
    const { id, start, end } = element;
    if (id === CODEC) isVp9 ||= new TextDecoder().decode(await bytesAt(start, end - start)) === 'V_VP9';
    if (id === BLOCK) isKey = isKeyPicture(await bytesAt(start + BLOCK_HEAD, 1), isVp9);
    if (id === ADDITIONAL && isKey && !isKeyPicture(await bytesAt(start, 1), isVp9)) return true;
    at = INSIDE.has(id) ? start : end;
  }
  return false;
}

function elementAt(head: Uint8Array, at: number, size: number): Element | null {
  const [first = 0] = head;
  const idLength = Math.clz32(first) - 23;
  const lengthByte = head[idLength];
  if (idLength > 4 || lengthByte === undefined) return null;
  const length = Math.clz32(lengthByte) - 23;
  if (length > 8) return null;
  const id = head.subarray(0, idLength).reduce((value, byte) => value * 256 + byte, 0);
  const bytes = head.subarray(idLength, idLength + length);
  const mask = 2 ** (8 - length) - 1;
  const content = bytes.reduce((value, byte, index) => value * 256 + (index ? byte : byte & mask), 0);
  // Live recordings leave the size open, with all bits set.
  const isOpen = content === 2 ** (7 * length) - 1;
  const start = at + idLength + length;
  return { id, start, end: isOpen ? size : start + content };
}

/** By the first byte of a picture, in VP9 or VP8. */
function isKeyPicture([byte = 0]: Uint8Array, isVp9: boolean): boolean {
  if (!isVp9) return (byte & 1) === 0;
  const isProfile3 = (byte & 0x30) === 0x30;
  return ((byte >> (isProfile3 ? 1 : 2)) & 0b11) === 0;
}

function chunked(read: ReadBytes, size: number): ReadBytes {
  let from = 0;
  let chunk = new Uint8Array(0);
  return async (at, length) => {
    if (at < from || at + length > from + chunk.length) {
      chunk = await read(at, Math.min(CHUNK, size - at));
      from = at;
    }
    return chunk.slice(at - from, at - from + length);
  };
}
