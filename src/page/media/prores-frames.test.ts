import { expect, test } from 'vitest';
import { splitProresFrames } from './prores-frames.ts';

function frame(size: number, claimed = size, name = 'icpf'): number[] {
  const head = [0, 0, claimed >> 8, claimed & 255, ...new TextEncoder().encode(name)];
  return [...head, ...new Array<number>(size - 8).fill(size)];
}
const split = (...frames: number[][]) => splitProresFrames(Uint8Array.from(frames.flat()), 'damaged');

test('cuts frames at their own sizes and leaves a short tail out', () => {
  expect(split(frame(300), frame(8), frame(20), [1, 2, 3, 4, 5]).map((data) => data.byteLength)).toEqual([
    300, 8, 20,
  ]);
});

test.each([
  ['a size below its head', frame(12, 7)],
  ['a size beyond the end', frame(12, 13)],
  ['another sort of frame', frame(12, 12, 'jpeg')],
])('refuses %s', (_, damaged) => {
  expect(() => split(frame(9), damaged)).toThrow('damaged');
});
