/** The boxes of MP4 and QuickTime files, and their index, found without reading any media. */

export interface BoxReference {
  type: string;
  /** The first byte of the content, and the first after the box. */
  start: number;
  end: number;
}

export interface UnsupportedTrack {
  unsupported: string;
}

export type ReadBytes = (offset: number, length: number) => Promise<Uint8Array<ArrayBuffer>>;

const LARGEST_INDEX = 2 ** 28;
export const NO_INDEX = 'no moov';
export const DAMAGED: UnsupportedTrack = { unsupported: 'damaged file' };
/** The file ends within its index. */
export const CUT_OFF: UnsupportedTrack = { ...DAMAGED };

/** So many boxes are looked at one by one before the end of the file is searched for the index. */
export const NEAR_BOXES = 32;
const TAIL = 2 ** 23;
const WINDOW = 2 ** 16;

export const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

export function typeAt(view: DataView, at: number): string {
  return String.fromCharCode(...[0, 1, 2, 3].map((index) => view.getUint8(at + index)));
}

/** The size of a box and of its head; a size of 0 reaches to the end. */
export function measure(view: DataView, at: number, end: number): { size: number; head: number } {
  const short = view.getUint32(at);
  if (short === 0) return { size: end - at, head: 8 };
  if (short !== 1) return { size: short, head: 8 };
  if (at + 16 > view.byteLength) return { size: 0, head: 16 };
  return { size: Number(view.getBigUint64(at + 8)), head: 16 };
}

/** The boxes between two places, in order, as far as they are whole. */
export function boxes(bytes: Uint8Array, start: number, end: number): BoxReference[] {
  const view = viewOf(bytes);
  const found: BoxReference[] = [];
  for (let at = start; at + 8 <= end; ) {
    const { size, head } = measure(view, at, end);
    if (size < head || at + size > end) break;
    found.push({ type: typeAt(view, at + 4), start: at + head, end: at + size });
    at += size;
  }
  return found;
}

/** The first box of each type inside the one before. */
export function boxAt(
  bytes: Uint8Array,
  box: BoxReference | undefined,
  ...path: string[]
): BoxReference | undefined {
  let found = box;
  for (const type of path)
    found = found && boxes(bytes, found.start, found.end).find((inner) => inner.type === type);
  return found;
}

/** 0 where a box is missing or damaged. */
export function fieldOf(view: DataView, box: BoxReference | undefined, at: number): number {
  return box && box.start + at + 4 <= box.end ? view.getUint32(box.start + at) : 0;
}

/** Finds the `moov` box without reading any media. */
export async function readIndex(
  read: ReadBytes,
  size: number,
): Promise<Uint8Array<ArrayBuffer> | UnsupportedTrack> {
  let window = { start: 0, bytes: new Uint8Array(0) };
  for (let at = 0, hops = 0; at + 8 <= size; hops++) {
    if (hops === NEAR_BOXES) {
      const index = await readLastIndex(read, at, size);
      if (index) return index;
    }
    if (at < window.start || at + 16 > window.start + window.bytes.length) {
      const length = Math.min(hops < NEAR_BOXES ? 16 : WINDOW, size - at);
      window = { start: at, bytes: await read(at, length) };
    }
    const view = viewOf(window.bytes.subarray(at - window.start));
    if (view.byteLength < 8) return DAMAGED;
    const { size: boxSize, head } = measure(view, 0, size - at);
    if (boxSize < head) return DAMAGED;
    if (typeAt(view, 4) === 'moov') {
      if (at + boxSize > size) return CUT_OFF;
      if (boxSize > LARGEST_INDEX) return DAMAGED;
      return read(at, boxSize);
    }
    at += boxSize;
  }
  return { unsupported: NO_INDEX };
}

/** A streamed film has a box for each picture and its index last: found from the end in one read. */
async function readLastIndex(
  read: ReadBytes,
  from: number,
  size: number,
): Promise<Uint8Array<ArrayBuffer> | null> {
  const length = Math.min(TAIL, size - from);
  const bytes = await read(size - length, length);
  const view = viewOf(bytes);
  const moov = 0x6d6f6f76;
  for (let at = bytes.length - 8; at >= 0; at--) {
    if (bytes[at + 4] !== 0x6d || view.getUint32(at + 4) !== moov) continue;
    if (view.getUint32(at) !== bytes.length - at) continue;
    const movie = { type: 'moov', start: at + 8, end: bytes.length };
    return boxAt(bytes, movie, 'trak', 'mdia') ? bytes.subarray(at) : null;
  }
  return null;
}
