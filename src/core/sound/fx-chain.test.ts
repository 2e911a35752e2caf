/*
 * Sends noise and tones through the whole effect chain and compares levels and samples with the
 * input. `heard` does this in pieces of 128 samples, asking `fxActiveAt` at the start of each, so
 * a bar takes effect at the first piece that begins within it. Levels are mostly compared in
 * decibels and after a settling time. Two tests leave the chain out and check the filter design
 * and the choice among overlapping bars directly.
 */
import { expect, test } from 'vitest';
import { type FxBar, fxActiveAt } from './audio-fx.ts';
import { biquadDesign } from './biquad.ts';
import { createSoundFx } from './fx-chain.ts';
import { difference, inPieces, largest, noise, type Stereo, sine } from './testing/signals.ts';

const RATE = 48_000;

/** Runs a sound through bars, in the pieces that the audio thread has. */
function heard(sound: Stereo | Float32Array<ArrayBuffer>, bars: FxBar[], rate = RATE): Stereo {
  const stereo = 'left' in sound ? sound : { left: sound, right: sound };
  const fx = createSoundFx({ rate });
  return inPieces(stereo, 128, (left, right, from) =>
    fx.process(left, right, left.length, fxActiveAt(bars, from / rate)),
  );
}

/**
 * Ten seconds outlast every sound here, so a bar without an `end` stays on.
 */
const bar = (type: FxBar['type'], more: Partial<FxBar> = {}): FxBar => ({ type, start: 0, end: 10, ...more });
const db = (ratio: number) => 20 * Math.log10(ratio);

test('leaves what no bar touches as it is', () => {
  const sound = noise(RATE, 0.5);
  const bars = [bar('compressor', { start: 0.25, end: 0.5 }), bar('gate', { start: 2 })];
  const out = heard(sound, bars).left;
  expect(difference(sound.subarray(0, 0.25 * RATE), out)).toBe(0);
  // The bar ends at sample 24,000, inside a piece, so the fade starts at 24,064 and its 960
  // samples are over near 25,024, before 25,200.
  const after = 0.525 * RATE;
  expect(difference(sound.subarray(after), out.subarray(after))).toBe(0);
  expect(difference(sound, out)).toBeGreaterThan(0.1);
});

test('fades an effect in and out over 20 ms', () => {
  const sound = sine(50, RATE, 0.001);
  // Both times fall on piece borders (96 * 128 = 12,288 and 192 * 128 = 24,576), so the fades
  // start exactly there. At -60 dB the tone is far below the compressor's threshold, which leaves
  // the makeup gain alone to measure.
  const makeup = bar('compressor', { start: 0.256, end: 0.512, compMakeup: 6 });
  const { left } = heard(sound, [makeup]);
  const gain = (at: number) => left[at]! / sound[at]!;
  const full = 10 ** (6 / 20);
  const start = 0.256 * RATE;
  const end = 0.512 * RATE;
  // The 480th of 960 fade steps, so half of the effect is heard.
  expect(gain(start + 479)).toBeCloseTo((1 + full) / 2, 2);
  expect(gain(start + 970)).toBeCloseTo(full, 5);
  expect(gain(end + 479)).toBeCloseTo((1 + full) / 2, 2);
  // Exactly 1, since a unit whose amount is back at 0 is no longer run.
  expect(gain(end + 970)).toBe(1);
});

test('a flat equaliser changes nothing; a curve raises its band', () => {
  const sound = noise(RATE, 0.5);
  expect(difference(sound, heard(sound, [bar('eq')]).left)).toBeLessThan(1e-6);
  const level = (frequency: number, settings: Partial<FxBar>) => {
    // Only the second half is measured, after the fade in and the filters' settling.
    const out = heard(sine(frequency, RATE, 0.1), [bar('eq', settings)]).left;
    return db(largest(out, RATE / 2) / 0.1);
  };
  expect(level(30, { eqLow: 6 })).toBeCloseTo(6, 0);
  expect(level(1000, { eqMid: -9 })).toBeCloseTo(-9, 1);
  expect(level(16_000, { eqHigh: 12 })).toBeCloseTo(12, 0);
  expect(level(100, { eqLowCut: 100 })).toBeCloseTo(-3, 1);
});

test('no filter is designed past what the sample rate holds', () => {
  // Frequencies are capped at 0.45 of the rate, here 0.45 * 8000 = 3600.
  expect(biquadDesign('highshelf', 6000, 8000, 6)).toEqual(biquadDesign('highshelf', 3600, 8000, 6));
});

test('the gate closes on quiet sound, and opens at once', () => {
  // 0.001 is -60 dB, under the default threshold of -50; the half second at 0.1, or -20 dB, is
  // over it.
  const sound = sine(1000, 2 * RATE, 0.001);
  sound.set(sine(1000, RATE / 2, 0.1), RATE);
  const out = heard(sound, [bar('gate')]).left;
  const level = (from: number, to: number) =>
    db(largest(out, from * RATE, to * RATE) / largest(sound, from * RATE, to * RATE));
  expect(level(0.9, 1)).toBeCloseTo(-30, 1);
  expect(level(1.005, 1.4)).toBeCloseTo(0, 1);
  // It stays open while the envelope falls to the threshold, and 50 ms longer.
  expect(level(1.5, 1.85)).toBeCloseTo(0, 1);
  expect(level(1.95, 2)).toBeLessThan(-3);
});

test('the compressor holds loud sound down and lifts all of it', () => {
  const level = (amplitude: number) => {
    const out = heard(sine(1000, RATE, amplitude), [bar('compressor')]).left;
    return db(largest(out, RATE / 2));
  };
  // 12 dB over the threshold of -24 becomes 3 at a ratio of 4, and 6 dB of makeup brings -21 to
  // -15; the check accepts half a decibel around -14.5.
  expect(level(10 ** (-12 / 20))).toBeCloseTo(-14.5, 0);
  // Below the threshold only the makeup counts: -40 + 6 = -34.
  expect(level(10 ** (-40 / 20))).toBeCloseTo(-34, 2);
});

test('a reverb rings on after its bar, on each side by itself, and then ends', () => {
  const left = new Float32Array(6 * RATE);
  left.set(noise(4800, 0.5), 0);
  const sound = { left, right: new Float32Array(left.length) };
  const out = heard(sound, [bar('reverb', { end: 0.1, reverbMix: 1, reverbSize: 1 })]);
  // Even at a mix of 1 the direct sound stays, and no echo has come back yet.
  expect(difference(left.subarray(0, 1000), out.left)).toBe(0);
  expect(largest(out.left, 1 * RATE, 2 * RATE)).toBeGreaterThan(0.001);
  expect(largest(out.left, 3.9 * RATE, 4 * RATE)).toBeGreaterThan(0);
  // The ring of 4 s counts from the end of the fade out, near 0.12 s, so the room stops being run
  // at about 4.12 s.
  expect(largest(out.left, 4.2 * RATE)).toBe(0);
  expect(largest(out.right)).toBe(0);
});

test('of two bars of one type the first counts', () => {
  const bars = [bar('gate', { start: 1, end: 2, gateRange: -5 }), bar('gate', { end: 3 })];
  // Order in the list decides, not the start time. A start belongs to its bar and an end does not,
  // so at 2 the second bar is back and at 3 none is left.
  expect([0.5, 1, 2, 3].map((time) => fxActiveAt(bars, time).gate)).toEqual([
    bars[1],
    bars[0],
    bars[1],
    undefined,
  ]);
});
