/** Pictures whose file ends before they do, as after a copy that was broken off. Browsers show what there is of them. */
import { fileExtension } from './medium-extension.ts';

const PNG_SIGNATURE = 8;
const JPEG_SCAN = 0xda;
/** What closes a JPEG. */
export const JPEG_END = new Uint8Array([0xff, 0xd9]);
/** What closes a PNG, ahead of four more bytes. */
const PNG_END = [0, 0, 0, 0, 0x49, 0x45, 0x4e, 0x44];

export async function endsEarly(file: Blob): Promise<boolean> {
  const format = await fileExtension(file, '');
  if (format === 'webp') {
    // The file tells its length after its first four letters.
    const length = new DataView(await file.slice(4, 8).arrayBuffer());
    return 8 + length.getUint32(0, true) > file.size;
  }
  if (format !== 'png' && format !== 'jpg') return false;
  // Most files are over with their picture, and needn't be read.
  const tail = new Uint8Array(await file.slice(format === 'png' ? -12 : -2).arrayBuffer());
  const end = format === 'png' ? PNG_END : JPEG_END;
  if (end.every((byte, index) => byte === tail[index])) return false;
  const view = new DataView(await file.arrayBuffer());
  return format === 'png' ? !hasLastChunk(view) : !hasEndMarker(view);
}

function hasLastChunk(view: DataView): boolean {
  for (let at = PNG_SIGNATURE; at + 12 <= view.byteLength; at += 12 + view.getUint32(at)) {
    if (view.getUint32(at + 4) === 0x49454e44) return true;
  }
  return false;
}

/** Of the picture itself: what stands before it may hold a small one. Its own data never look like the marker. */
function hasEndMarker(view: DataView): boolean {
  const last = view.byteLength - 2;
  let at = 2;
  while (at <= last - 2 && view.getUint8(at + 1) !== JPEG_SCAN) at += 2 + view.getUint16(at + 2);
  while (at <= last && view.getUint16(at) !== 0xffd9) at += 1;
  return at <= last;
}
