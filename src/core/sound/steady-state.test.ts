/*
 * Measures how much heap the sound units use per call once they are warm. Each unit is created
 * once and then fed the same noise thousands of times, while the growth of the heap is divided by
 * the number of calls.
 */
import { expect, test } from 'vitest';
import { type ActiveFx, type FxBar, fxActiveAt } from './audio-fx.ts';
import { createPitchShifter } from './audio-pitch.ts';
import { createSoundFx } from './fx-chain.ts';
import { createLimiter } from './limiter.ts';
import { createLoudnessMeter } from './loudness.ts';
import { noise } from './testing/signals.ts';

const rate = 44_100;
const QUANTUM = 128;
const CALLS = 3000;
/** A single number takes 16 bytes. */
const ALLOWED = 2;

/** Bytes that each call allocates, at best: compiling takes a while, and a collection in between spoils a round. */
function allocation(work: () => void): number {
  // The best round counts, and the loop ends as soon as one is within the allowance; code that
  // allocates on each call stays above it in every undisturbed round.
  let least = Infinity;
  for (let round = 0; round < 100 && least > ALLOWED; round++) {
    const before = process.memoryUsage().heapUsed;
    for (let i = 0; i < CALLS; i++) work();
    // A collection during the round makes the difference negative; without `abs` it would pass as
    // the least.
    least = Math.min(least, Math.abs(process.memoryUsage().heapUsed - before) / CALLS);
  }
  return least;
}

const limiter = createLimiter({ rate });
const meter = createLoudnessMeter({ rate });
const shifter = createPitchShifter({ rate });
const fx = createSoundFx({ rate });
/**
 * Passed in again with each call, so that no new object is needed per piece.
 */
const active: ActiveFx = {};
const bars: FxBar[] = (['gate', 'eq', 'compressor', 'reverb'] as const).map((type) => ({
  type,
  start: 0,
  end: 9,
  eqLow: 3,
}));

// The audio thread must never wait for a garbage collection.
test.each<[string, (left: Float32Array, right: Float32Array) => void]>([
  ['limiter', (left, right) => limiter.process(left, right)],
  ['meter', (left, right) => meter.push(left, right)],
  ['pitch shifter', (left, right) => shifter.process(left, right, left, right, QUANTUM, 3)],
  ['sound effects', (left, right) => fx.process(left, right, QUANTUM, fxActiveAt(bars, 1, active))],
])('the %s allocates nothing while it plays on', (_, process) => {
  // Noise of this level goes beyond the limiter's ceiling, so its gain reduction is measured too.
  const source = noise(QUANTUM, 2);
  const left = new Float32Array(QUANTUM);
  const right = new Float32Array(QUANTUM);
  // The units overwrite their input, so each call starts from a fresh copy, made without
  // allocating.
  const work = () => {
    left.set(source);
    right.set(source);
    process(left, right);
  };
  expect(allocation(work)).toBeLessThanOrEqual(ALLOWED);
});
