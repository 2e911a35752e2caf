/*
 * Pins down how the batch size is rounded, clamped and replaced for NaN.
 */
import { expect, test } from 'vitest';
import { setEmbeddingBatch } from './embed.ts';

test('the number of pictures at once is a whole one from 1 to 16, and 4 for an empty field', () => {
  expect([0, 0.3, 7.6, 40, Number.NaN].map((value) => setEmbeddingBatch(value))).toEqual([1, 1, 8, 16, 4]);
});
