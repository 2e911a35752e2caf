/*
 * Feeds made-up signals to the limiter and checks delay, gain and ceiling of what comes out. The
 * limiter works in place, so expectations refer to the arrays that were passed in, shifted by the
 * latency where the timing matters.
 */
import { expect, test } from 'vitest';
import { createLimiter } from './limiter.ts';
import { difference, inPieces, largest, noise, sine } from './testing/signals.ts';

/**
 * About 0.891; the noise of 0.89 in the first test stays just below it.
 */
const CEILING = 10 ** (-1 / 20);

test('sound below the ceiling passes unchanged, only late', () => {
  const quiet = noise(5000, 0.89);
  const limiter = createLimiter({ rate: 48_000 });
  const out = inPieces({ left: quiet, right: quiet }, 128, (left, right) => limiter.process(left, right));
  // The window is 48 000 × 0.005 = 240 samples, and the latency one less.
  expect(limiter.latency).toBe(239);
  expect(difference(quiet, out.left, 239)).toBe(0);
  expect(largest(out.right, 0, 239)).toBe(0);
  expect(limiter.takeReduction()).toBe(1);
});

test('a single peak comes out at the ceiling, and the level recovers after it', () => {
  const left = new Float32Array(24_000).fill(0.1);
  const right = left.slice();
  // Only the right side has a peak, so a drop on the left shows that the gain is shared.
  right[1000] = 1;
  const limiter = createLimiter({ rate: 48_000 });
  limiter.process(left, right);
  expect(right[1239]).toBeCloseTo(CEILING, 6);
  // Both sides go down together, gradually.
  const gains = [1000, 1120, 1239, 1300, 6000, 23_999].map((at) => left[at]! / 0.1);
  expect(gains[0]).toBeGreaterThan(0.999);
  // By sample 1120 about half of the window, 121 of 240 gains, holds the lowered value, so their
  // mean is halfway down.
  expect(gains[1]).toBeCloseTo((1 + CEILING) / 2, 2);
  expect(gains[2]).toBeCloseTo(CEILING, 6);
  expect(gains[3]).toBeLessThan(gains[4]!);
  expect(gains[5]).toBeGreaterThan(0.998);
  expect(limiter.takeReduction()).toBeCloseTo(CEILING, 6);
  // The call before has set the reading back to 1.
  expect(limiter.takeReduction()).toBe(1);
});

test('no sample passes the ceiling, whatever comes', () => {
  const loud = noise(96_000, 4);
  const tone = sine(1000, 96_000, 1.5);
  const limiter = createLimiter({ rate: 44_100, ceiling: -3 });
  limiter.process(loud, tone);
  // The samples are 32-bit floats, so the limit is rounded the same way; its nearest float may lie
  // slightly above the exact number.
  expect(largest(loud)).toBeLessThanOrEqual(Math.fround(10 ** (-3 / 20)));
  expect(largest(tone)).toBeLessThanOrEqual(Math.fround(10 ** (-3 / 20)));
});
