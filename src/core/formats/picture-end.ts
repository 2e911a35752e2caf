/** Pictures whose file ends before they do, as after a copy that was broken off. Browsers show what there is of them. */
import { fileExtension } from './medium-extension.ts';

const PNG_SIGNATURE = 8;
const PNG_END = 0x49454e44;
const JPEG_SCAN = 0xda;
/** What closes a JPEG. */
export const JPEG_END = new Uint8Array([0xff, 0xd9]);
/** Bytes in which most photos end, with what phones write behind them. */
const TAIL = 2 ** 16;

export async function endsEarly(file: Blob): Promise<boolean> {
  const format = await fileExtension(file, '');
  if (format === 'jpg') {
    const tail = await bytesOf(file.slice(-TAIL));
    if (tail.length < file.size && isClosed(tail, 0)) return false;
    const bytes = await bytesOf(file);
    return !isClosed(bytes, scanOf(bytes));
  }
  if (format === 'png') {
    const last = new DataView(await file.slice(-12).arrayBuffer());
    const isLast = last.getUint32(0) === 0 && last.getUint32(4) === PNG_END;
    return !isLast && !hasLastChunk(await file.arrayBuffer());
  }
  if (format !== 'webp') return false;
  // The file tells its length after its first four letters.
  const length = new DataView(await file.slice(4, 8).arrayBuffer());
  return 8 + length.getUint32(0, true) > file.size;
}

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer());

function hasLastChunk(file: ArrayBuffer): boolean {
  const view = new DataView(file);
  for (let at = PNG_SIGNATURE; at + 12 <= view.byteLength; at += 12 + view.getUint32(at)) {
    if (view.getUint32(at + 4) === PNG_END) return true;
  }
  return false;
}

/** Where the picture itself begins. What stands before may hold a small one, with an end of its own. */
function scanOf(bytes: Uint8Array): number {
  let at = 2;
  while (at + 4 <= bytes.length && bytes[at + 1] !== JPEG_SCAN) {
    at += 2 + (bytes[at + 2]! << 8) + bytes[at + 3]!;
  }
  return at;
}

/** Nothing in a picture's own data looks like its end. */
function isClosed(bytes: Uint8Array, from: number): boolean {
  const [mark, end] = JPEG_END;
  let at = bytes.indexOf(mark!, from);
  while (at >= 0 && bytes[at + 1] !== end) at = bytes.indexOf(mark!, at + 1);
  return at >= 0;
}
