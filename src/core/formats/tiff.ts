/** What a TIFF tells of its picture that FFmpeg doesn't go by. */

const COMPRESSION = 259;
const ORIENTATION = 274;
const TILE_WIDTH = 322;
const JPEG = [6, 7];

/** The value of a tag of the first picture, if the file is a TIFF and has it. */
async function tagOf(file: Blob, tag: number): Promise<number | undefined> {
  const read = async (at: number, length: number) =>
    new DataView(await file.slice(at, at + length).arrayBuffer());
  const head = await read(0, 8);
  if (head.byteLength < 8) return undefined;
  const little = head.getUint16(0) === 0x4949;
  if (!(little || head.getUint16(0) === 0x4d4d) || head.getUint16(2, little) !== 42) return undefined;
  const listAt = head.getUint32(4, little);
  const count = await read(listAt, 2);
  if (count.byteLength < 2) return undefined;
  const entries = await read(listAt + 2, count.getUint16(0, little) * 12);
  for (let at = 0; at + 12 <= entries.byteLength; at += 12) {
    if (entries.getUint16(at, little) === tag) return entries.getUint16(at + 8, little);
  }
  return undefined;
}

/** Whether a TIFF keeps its picture as a JPEG or in tiles, which FFmpeg takes for a flat surface without a word. */
export async function isMisreadTiff(file: Blob): Promise<boolean> {
  const isJpeg = JPEG.includes((await tagOf(file, COMPRESSION)) ?? 0);
  return isJpeg || (await tagOf(file, TILE_WIDTH)) !== undefined;
}

/** By orientation, from 1. */
const UPRIGHT = [
  [],
  ['hflip'],
  ['hflip', 'vflip'],
  ['vflip'],
  ['transpose=cclock_flip'],
  ['transpose=clock'],
  ['transpose=clock_flip'],
  ['transpose=cclock'],
] as const;

/** FFmpeg's filters that put a picture upright which was scanned or taken another way. */
export async function uprightFilters(file: Blob): Promise<readonly string[]> {
  return UPRIGHT[((await tagOf(file, ORIENTATION)) ?? 1) - 1] ?? [];
}
