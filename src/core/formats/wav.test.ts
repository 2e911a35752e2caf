/*
 * Checks the bytes that the WAV writer gives: in full hex for short files, and field by field for
 * a head whose sizes outgrow 32 bits.
 */
import { expect, test } from 'vitest';
import { wavBytes, wavHeader } from './wav.ts';

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex');
const text = (bytes: Uint8Array) => Buffer.from(bytes).toString('latin1');

test('a second of stereo', () => {
  const head = wavHeader(48_000);
  expect(hex(head)).toBe(
    [
      '52494646',
      '24ee0200', // 192036
      '57415645666d7420',
      '10000000',
      '01000200',
      '80bb0000',
      '00ee0200',
      '04001000',
      '64617461',
      '00ee0200',
    ].join(''),
  );
});

test('the sizes of a file past 4 GB stand in a chunk of their own', () => {
  // The head adds 36 bytes to the 32-bit size, and 3 more make the rest divisible by 4: 1073741814
  // frames give 4294967292, one more gives 4294967296, just past the limit.
  const most = (0xffffffff - 36 - 3) / 4;
  expect(wavHeader(most)).toHaveLength(44);
  const head = wavHeader(most + 1);
  const view = new DataView(head.buffer);
  expect(head).toHaveLength(80);
  expect([0, 8, 12, 48, 72].map((at) => text(head.subarray(at, at + 4)))).toEqual([
    ...['RF64', 'WAVE', 'ds64', 'fmt ', 'data'],
  ]);
  expect([4, 76].map((at) => view.getUint32(at, true))).toEqual([0xffffffff, 0xffffffff]);
  const size = (most + 1) * 4;
  expect([20, 28, 36].map((at) => Number(view.getBigUint64(at, true)))).toEqual([size + 72, size, most + 1]);
});

test('a whole file holds its samples after the head', () => {
  const whole = new Int16Array([9, 1, -2, 3, -4]);
  // The view begins 2 bytes into its buffer, so the 9 would turn up here if its offset were
  // ignored.
  const file = wavBytes({ pcm: whole.subarray(1), rate: 8000, channels: 2 });
  expect(hex(file.subarray(40))).toBe('080000000100feff0300fcff');
});
