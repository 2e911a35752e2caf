/*
 * Feeds raw bytes in several encodings to decodeAnyText and compares the words that come out.
 */
import { expect, it } from 'vitest';
import { decodeAnyText } from './decode-text.ts';
import { setLocale } from './i18n.ts';

it.each([
  ['UTF-8', [0xef, 0xbb, 0xbf, 0xec, 0x9e, 0x90, 0xeb, 0xa7, 0x89]],
  ['UTF-16', [0xff, 0xfe, 0x90, 0xc7, 0xc9, 0xb9]],
  ['the old encoding of Korean', [0xc0, 0xda, 0xb8, 0xb7]],
])('a file in %s is read', (_, bytes) => {
  expect(decodeAnyText(new Uint8Array(bytes))).toBe('자막');
});

it('Western files are read in every language, and damaged ones but for what is damaged', () => {
  // The byte 0xfc is not valid UTF-8. Decoding leniently gives one replacement character and no
  // other non-ASCII letter, and 0 > 1 fails, so the text does not pass as damaged UTF-8.
  const western = [0x4b, 0xfc, 0x63, 0x68, 0x65];
  expect(decodeAnyText(new Uint8Array(western))).toBe('Küche');
  // Two whole letters outweigh one replacement character, so the UTF-8 reading is kept.
  expect(decodeAnyText(new Uint8Array([0xec, 0x9e, 0x90, 0xeb, 0xa7, 0x89, 0xec]))).toBe('자막\ufffd');
});

it.each([
  [
    'Korean',
    'bec8b3e7c7cfbcbcbfe42c20bacebefdc0d4b4cfb4d92e20c4e1c0bb20b3d6b0ed20b9b0c0bb20bacec0b8bcbcbfe4',
    '안녕하세요, 부엌입니다. 콩을 넣고 물을 부으세요',
  ],
  [
    'Japanese',
    '82b182f182c982bf82cd814191e48f8a82c582b7814293a482f093fc82ea82c482ad82be82b382a2',
    'こんにちは、台所です。豆を入れてください',
  ],
  // As files are often called.
  ['Japanese', '835c8393834f8145836583588367', 'ソング・テスト'],
])('old %s files are read in every language', (_, hex, words) => {
  for (const language of ['ko', 'ja', 'en']) {
    setLocale(language);
    expect(decodeAnyText(Buffer.from(hex, 'hex')), language).toBe(words);
  }
  // The locale is shared state, so it must not stay at the last language tried.
  setLocale('ko');
});
