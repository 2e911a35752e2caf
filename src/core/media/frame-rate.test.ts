/*
 * Checks that rates rounded to two decimals become exact fractions, while others pass through
 * unchanged.
 */
import { expect, test } from 'vitest';
import { exactFrameRate } from './frame-rate.ts';

test('rounded television rates are made exact', () => {
  expect([23.98, 29.97, 59.94, 25, 30, 12.5].map(exactFrameRate)).toEqual([
    24_000 / 1001,
    30_000 / 1001,
    60_000 / 1001,
    25,
    30,
    12.5,
  ]);
});
