/*
 * Plays sines through the loudness meter and compares its readings with known levels. A helper
 * feeds each signal in pieces and returns the meter, whose getters are read afterwards.
 */
import { expect, test } from 'vitest';
import { createLoudnessMeter } from './loudness.ts';
import { sine } from './testing/signals.ts';

/**
 * Pieces of 1000 fit neither the meter's 128-sample steps nor its blocks of a tenth of a second,
 * so blocks have to fill up across calls.
 */
function measured(left: Float32Array, right = left, rate = 48_000, size = 1000) {
  const meter = createLoudnessMeter({ rate });
  for (let at = 0; at < left.length; at += size) {
    meter.push(left.subarray(at, at + size), right.subarray(at, at + size));
  }
  return meter;
}

test.each([48_000, 44_100, 96_000])('reads the standard’s calibration at %i Hz', (rate) => {
  const tone = sine(997, rate * 4, 1, rate);
  // The other side is silent: the same tone on both would double the power and read 3 dB more.
  const one = measured(tone, new Float32Array(tone.length), rate);
  for (const reading of [one.momentary, one.shortTerm, one.integrated]) expect(reading).toBeCloseTo(-3.01, 1);
  expect(one.peak).toBeCloseTo(1, 4);
});

test('needs 400 ms for a first reading and 3 s for the short-term one', () => {
  const tone = sine(1000, 48_000 * 3, 0.1);
  const upTo = (seconds: number) => measured(tone.subarray(0, seconds * 48_000));
  // 0.399 s hold only three whole blocks, and the momentary reading needs four.
  expect(upTo(0.399).momentary).toBe(-Infinity);
  expect(upTo(0.4).momentary).toBeCloseTo(-20, 1);
  expect(upTo(2.99).shortTerm).toBe(-Infinity);
  expect(upTo(3).shortTerm).toBeCloseTo(-20, 1);
});

test('quiet passages and silence don’t count for the whole', () => {
  const tone = sine(1000, 48_000 * 10, 0.5);
  const loud = measured(tone).integrated;
  // The second half is 15 dB softer, a power of 0.032 against 1. The mean is about 0.516, which
  // puts the relative gate at 0.052, so the soft half drops out.
  const half = tone.map((sample, at) => (at < tone.length / 2 ? sample : sample * 10 ** (-15 / 20)));
  // The reading that straddles the change counts in part.
  expect(Math.abs(measured(half).integrated - loud)).toBeLessThan(0.2);
  // At -75 dB the tone lies below the absolute gate of -70 LUFS.
  expect(measured(sine(1000, 48_000, 10 ** (-75 / 20))).integrated).toBe(-Infinity);
  expect(measured(new Float32Array(48_000)).integrated).toBe(-Infinity);
});

test('low tones show their peak but hardly any loudness', () => {
  const meter = measured(sine(20, 48_000 * 2, 0.5));
  expect(meter.momentary).toBeLessThan(-15);
  // The peak is taken before the weighting filters, so the 20 Hz tone shows its full 0.5 here.
  expect(meter.resetPeak()).toBeCloseTo(0.5, 3);
  expect(meter.peak).toBe(0);
});
