/*
 * Builds tiny pictures byte by byte and asks `endsEarly` about them. A whole picture must count as
 * complete, with or without foreign bytes behind it, and a PNG or JPEG cut short must not.
 */
import { expect, test } from 'vitest';
import { endsEarly } from './picture-end.ts';

const text = (letters: string) => [...new TextEncoder().encode(letters)];
/**
 * The length fills only the lowest of its four bytes, so data must stay under 256 bytes. The
 * checksum is left at zero because `endsEarly` doesn't read it.
 */
const chunk = (name: string, ...data: number[]) => [0, 0, 0, data.length, ...text(name), ...data, 0, 0, 0, 0];

/** Each holds early on what would end it. */
test.each([
  [
    'png',
    [
      0x89,
      ...text('PNG\r\n\x1a\n'),
      ...chunk('tEXt', ...text('IEND')),
      ...chunk('IDAT', 1),
      ...chunk('IEND'),
    ],
  ],
  ['jpg', [0xff, 0xd8, 0xff, 0xe1, 0, 4, 0xff, 0xd9, 0xff, 0xda, 0, 3, 1, 0xff, 0, 7, 0xff, 0xd9]],
  ['webp', [...text('RIFF'), 8, 0, 0, 0, ...text('WEBPVP8 ')]],
])('a %s picture that is cut off', async (_, bytes) => {
  const file = (count: number) => new Blob([new Uint8Array(bytes).subarray(0, count)]);
  expect(await endsEarly(file(bytes.length))).toBe(false);
  // Other programs put more behind it, as a phone does with the film of a moving photo.
  expect(await endsEarly(new Blob([file(bytes.length), 'more']))).toBe(false);
  for (let count = 12; count < bytes.length - 4; count++) expect(await endsEarly(file(count))).toBe(true);
});

test('a long photo that a phone has added something to', async () => {
  // The first end mark sits in a segment that begins at 2 and is jumped over to 8, where the scan
  // starts. The filler exceeds the 65536 bytes of the tail, so the tail can't see that mark.
  const head = [0xff, 0xd8, 0xff, 0xe1, 0, 4, 0xff, 0xd9, 0xff, 0xda, 0, 3, 1];
  const photo = (...end: number[]) =>
    new Blob([new Uint8Array(head), new Uint8Array(100_000).fill(7), new Uint8Array(end)]);
  expect(await endsEarly(photo())).toBe(true);
  expect(await endsEarly(photo(0xff, 0xd9, 1, 2, 3))).toBe(false);
});
