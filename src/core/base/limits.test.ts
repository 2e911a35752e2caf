/*
 * Checks that 9007199254 seconds times 1e6 stay below 2 ** 53.
 */
import { expect, it } from 'vitest';
import { MAX_SECONDS } from './limits.ts';

it('keeps every time exact in whole microseconds', () => {
  expect(Number.isSafeInteger(MAX_SECONDS * 1e6)).toBe(true);
});
