/*
 * Builds tiny GIF files byte by byte and checks which of them `isStillGif` takes for a single
 * picture. The parts are joined in file order, and colours and data are filled with the byte that
 * starts a picture, so a search for that byte would miscount.
 */
import { expect, test } from 'vitest';
import { isStillGif } from './gif.ts';

const head = (flags: number) => [...new TextEncoder().encode('GIF89a'), 8, 0, 8, 0, flags, 0, 0];
const delay = [0x21, 0xf9, 4, 0, 10, 0, 0, 0];
const loop = [0x21, 0xff, 11, ...new TextEncoder().encode('NETSCAPE2.0'), 3, 1, 0, 0, 0];
/** Its colours hold what would begin another picture. */
const picture = [0x2c, 0, 0, 0, 0, 8, 0, 8, 0, 0x80, ...new Array(6).fill(0x2c), 2, 3, 0x2c, 0x2c, 0x2c, 0];
const END = 0x3b;

// Flags of 0x81 announce 3 * 2 ** 2 = 12 bytes of shared colours.
test.each([
  ['one picture', [...head(0), ...delay, ...picture, END], true],
  ['one picture after shared colours', [...head(0x81), ...new Array(12).fill(0x2c), ...picture, END], true],
  ['two pictures', [...head(0), ...loop, ...delay, ...picture, ...delay, ...picture, END], false],
  ['a file that is cut off', [...head(0), ...picture.slice(0, 20)], false],
  ['another file', [...new TextEncoder().encode('no picture')], false],
])('a GIF that stands still: %s', async (_, bytes, expected) => {
  expect(await isStillGif(new Blob([new Uint8Array(bytes)]))).toBe(expected);
});
