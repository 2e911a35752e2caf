import { expect, it } from 'vitest';
import { decodeAnyText } from './decode-text.ts';

it.each([
  ['UTF-8', [0xef, 0xbb, 0xbf, 0xec, 0x9e, 0x90, 0xeb, 0xa7, 0x89]],
  ['UTF-16', [0xff, 0xfe, 0x90, 0xc7, 0xc9, 0xb9]],
  ['the old encoding of Korean', [0xc0, 0xda, 0xb8, 0xb7]],
])('a file in %s is read', (_, bytes) => {
  expect(decodeAnyText(new Uint8Array(bytes))).toBe('자막');
});

it('Western files are read in every language, and damaged ones but for what is damaged', () => {
  const western = [0x4b, 0xfc, 0x63, 0x68, 0x65];
  expect(decodeAnyText(new Uint8Array(western))).toBe('Küche');
  expect(decodeAnyText(new Uint8Array([0xec, 0x9e, 0x90, 0xeb, 0xa7]))).toBe('자\ufffd');
});
