/*
 * Writes minimal TIFFs in either byte order and checks what is read from their tags: whether
 * FFmpeg would misread the picture, and which filters turn it upright.
 */
import { expect, test } from 'vitest';
import { isMisreadTiff, uprightFilters } from './tiff.ts';

function tiff(value: number, little: boolean, tag = 259): Blob {
  // 8 bytes of head, 2 for the count of entries, and two entries of 12.
  const view = new DataView(new ArrayBuffer(8 + 2 + 24));
  view.setUint16(0, little ? 0x4949 : 0x4d4d);
  view.setUint16(2, 42, little);
  view.setUint32(4, 8, little);
  view.setUint16(8, 2, little);
  // The width comes first, so the tag in question is found only by walking the list.
  for (const [index, [name, entry]] of [[256, 64] as const, [tag, value] as const].entries()) {
    view.setUint16(10 + index * 12, name, little);
    view.setUint16(12 + index * 12, 3, little);
    view.setUint32(14 + index * 12, 1, little);
    view.setUint16(18 + index * 12, entry, little);
  }
  return new Blob([view.buffer]);
}

test.each([
  ['a JPEG of the newer kind', tiff(7, true), true],
  ['a JPEG of the older kind, big end first', tiff(6, false), true],
  ['tiles', tiff(128, true, 322), true],
  ['another compression', tiff(5, true), false],
  ['a file that is cut off', tiff(7, true).slice(0, 9), false],
  ['another file', new Blob(['no picture']), false],
])('finds the TIFFs that FFmpeg misreads: %s', async (_, file, expected) => {
  expect(await isMisreadTiff(file)).toBe(expected);
});

test('tells how a picture is put upright', async () => {
  expect(await uprightFilters(tiff(6, true, 274))).toEqual(['transpose=clock']);
  // Orientation 1, an unknown one and a missing one all need no filter; 99 falls outside the
  // table.
  for (const file of [tiff(1, false, 274), tiff(99, true, 274), tiff(5, true)]) {
    expect(await uprightFilters(file)).toEqual([]);
  }
});
