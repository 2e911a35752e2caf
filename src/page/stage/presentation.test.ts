/*
 * Checks that clock texts cut fractions, 125.9 to 125 or 2:05, and stop at zero.
 */
import { expect, test } from 'vitest';
import { formatClock } from './presentation.ts';

test.each([
  [125.9, '2:05'],
  [600, '10:00'],
  [-3, '0:00'],
])('%d s', (seconds, text) => {
  expect(formatClock(seconds)).toBe(text);
});
