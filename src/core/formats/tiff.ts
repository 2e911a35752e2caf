/** Which TIFF pictures FFmpeg can read. */

const COMPRESSION = 259;
const JPEG = [6, 7];

/** Whether a TIFF keeps its picture as a JPEG, which FFmpeg takes for a flat surface without a word. */
export async function isJpegTiff(file: Blob): Promise<boolean> {
  const read = async (at: number, length: number) =>
    new DataView(await file.slice(at, at + length).arrayBuffer());
  const head = await read(0, 8);
  if (head.byteLength < 8) return false;
  const little = head.getUint16(0) === 0x4949;
  if (!(little || head.getUint16(0) === 0x4d4d) || head.getUint16(2, little) !== 42) return false;
  const listAt = head.getUint32(4, little);
  const count = await read(listAt, 2);
  if (count.byteLength < 2) return false;
  const entries = await read(listAt + 2, count.getUint16(0, little) * 12);
  for (let at = 0; at + 12 <= entries.byteLength; at += 12) {
    if (entries.getUint16(at, little) === COMPRESSION)
      return JPEG.includes(entries.getUint16(at + 8, little));
  }
  return false;
}
