/*
 * Checks how a run of encoded frames is cut apart and how canvas pixels are put right, on inputs
 * small enough to follow by hand.
 */
import { expect, test } from 'vitest';
import { splitProresFrames, straightenFrames } from './prores-frames.ts';

/**
 * `claimed` lets the head lie about the size. It fills only the low 16 bits of the size field.
 */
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

test('frames of a canvas are turned the right way up, each by itself, and lose what their alpha has taken', () => {
  const [clear, half, full] = [
    [0, 0, 0, 0],
    [64, 13, 128, 128],
    [9, 99, 200, 255],
  ];
  // Two frames of one pixel by three rows.
  const frames = [full, clear, half, full, half, clear];
  const rgba = Uint8Array.from(frames.flat() as number[]);
  straightenFrames(rgba, 1, 3);
  // The half pixel divided by its alpha: 64 * 255 / 128 = 127.5, rounded to 128, and 13 gives 26.
  const straight = [128, 26, 255, 128];
  expect([...rgba]).toEqual([straight, clear, full, clear, straight, full].flat());
});
