/** Pictures whose file ends before they do, as after a copy that was broken off. Browsers show what there is of them. */
import { fileExtension } from './medium-extension.ts';

const PNG_SIGNATURE = 8;
const JPEG = { end: 0xd9, scan: 0xda } as const;

export async function endsEarly(file: Blob): Promise<boolean> {
  const format = await fileExtension(file, '');
  if (format !== 'png' && format !== 'jpg' && format !== 'webp') return false;
  const view = new DataView(await file.arrayBuffer());
  // The file tells its length after its first four letters.
  if (format === 'webp') return 8 + view.getUint32(4, true) > file.size;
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
  while (at <= last - 2 && view.getUint8(at + 1) !== JPEG.scan) at += 2 + view.getUint16(at + 2);
  while (at <= last && view.getUint16(at) !== (0xff00 | JPEG.end)) at += 1;
  return at <= last;
}
