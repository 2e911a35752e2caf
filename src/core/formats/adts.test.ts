/*
 * Feeds hand-made frames to the parser, whole and damaged, to check the payloads, the decoder
 * setup and the errors.
 */
import { expect, test } from 'vitest';
import { parseAdts } from './adts.ts';

/** A frame of stereo at 48 kHz; `head` replaces the second byte. */
function frame(payload: number[], head = 0xf1): number[] {
  const checksum = head & 1 ? [] : [0, 0];
  const length = 7 + checksum.length + payload.length;
  return [
    ...[0xff, head, 0x4c, 0x80 | (length >> 11), (length >> 3) & 255, ((length & 7) << 5) | 31, 0xfc],
    ...checksum,
    ...payload,
  ];
}

test('gives the bare frames and what sets a decoder up', () => {
  // The second head announces a checksum, which must not reach the payload. The last two bytes are
  // too short for a head and are ignored.
  const stream = [frame([1, 2, 3]), frame([4], 0xf0), frame([5, 6], 0xf9), [0xff, 0xf1]].flat();
  const { config, frames } = parseAdts(new Uint8Array(stream));
  // From 0x4c and 0x80 come object type 2, frequency index 3 and 2 channels.
  expect([...config]).toEqual([0x11, 0x90]);
  expect(frames.map((bytes) => [...bytes])).toEqual([[1, 2, 3], [4], [5, 6]]);
});

test.each([
  ['AAC 데이터 구분 실패', frame([1], 0xf2)],
  ['AAC 프레임 길이 오류', frame([1, 2, 3]).slice(0, -1)],
  ['AAC 프레임이 없습니다.', []],
])('refuses a damaged stream: %s', (message, bytes) => {
  expect(() => parseAdts(new Uint8Array(bytes))).toThrow(message);
});
