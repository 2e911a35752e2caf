/*
 * Runs noise and pure tones through the pitch shifter and measures what comes out. `shifted` feeds
 * a sound to a fresh shifter in calls of a chosen size and returns the output with its latency,
 * which the tests use to line output up with input or to skip the start. Only the piece-by-piece
 * test drives `feed` and `take` by itself.
 */
import { expect, test } from 'vitest';
import { createPitchShifter } from './audio-pitch.ts';
import { difference, largest, noise, sine } from './testing/signals.ts';

function shifted(
  sound: Float32Array,
  semitones: number | ((at: number) => number),
  { size = 128, rate = 48_000 } = {},
) {
  const shifter = createPitchShifter({ rate });
  const out = new Float32Array(sound.length);
  for (let at = 0; at < sound.length; at += size) {
    const piece = sound.subarray(at, at + size);
    const target = out.subarray(at, at + size);
    // A pitch curve is asked by position in the whole sound, hence `at + i`, so it doesn't restart
    // with each call.
    const pitch =
      typeof semitones === 'number' ? semitones : Float32Array.from(piece, (_, i) => semitones(at + i));
    shifter.process(piece, piece, target, target, piece.length, pitch);
  }
  return { out, latency: shifter.latency };
}

/** Rising zero crossings a second. */
function frequency(sound: Float32Array, rate: number): number {
  const crossings: number[] = [];
  for (let i = 1; i < sound.length; i++) {
    const [before, after] = [sound[i - 1]!, sound[i]!];
    // Places the crossing between the two samples on a straight line: -1 followed by 3 crosses a
    // quarter of the way.
    if (before < 0 && after >= 0) crossings.push(i - 1 + before / (before - after));
  }
  // n crossings span n - 1 periods. Fewer than two give NaN, which fails the comparison.
  return ((crossings.length - 1) * rate) / (crossings.at(-1)! - crossings[0]!);
}

test('sound at its own pitch passes as it is, late by the fixed delay', () => {
  const sound = noise(30_000);
  const { out, latency } = shifted(sound, 0);
  // At 48 kHz a grain is 1536 samples and the search reaches 384, so 384 + 2 * 1536 + 2 = 3458.
  expect(latency).toBe(3458);
  expect(difference(sound, out, latency)).toBeLessThan(2e-7);
  expect(largest(out, 0, latency)).toBe(0);
});

test.each([
  [12, 48_000],
  [-12, 48_000],
  [5, 44_100],
  [-7.25, 44_100],
])('moves a tone by %f semitones at %i Hz and keeps its level', (semitones, rate) => {
  const { out, latency } = shifted(sine(440, rate, 0.5, rate), semitones, { rate });
  const steady = out.subarray(2 * latency);
  expect(frequency(steady, rate) / 440).toBeCloseTo(2 ** (semitones / 12), 3);
  expect(largest(steady)).toBeGreaterThan(0.48);
  expect(largest(steady)).toBeLessThan(0.51);
});

test('gives a long sound piece by piece as it does at once, its pitch curve too', () => {
  const sound = noise(48_000);
  const pitches = sound.map((_, at) => 7 * Math.sin(at / 5000));
  const [once, pieces] = [0, 1].map(() => createPitchShifter({ rate: 48_000 }));
  const out = { once: new Float32Array(sound.length), pieces: new Float32Array(sound.length) };
  for (const part of [sound.subarray(0, 30_000), sound.subarray(30_000)]) {
    // `part` is a view into the buffer of `sound`, so its byte offset over 4 bytes a float is its
    // sample position.
    const from = part.byteOffset / 4;
    const semitones = pitches.subarray(from);
    const whole = out.once.subarray(from);
    once!.process(part, part, whole, whole, part.length, semitones);
    pieces!.feed(part, part, part.length, semitones);
    for (let at = 0; at < part.length; at += 1000) {
      const piece = out.pieces.subarray(from + at, from + at + 1000);
      pieces!.take(piece, piece, piece.length);
    }
  }
  // Two silent outputs would be equal too.
  expect(largest(out.once)).toBeGreaterThan(0.1);
  expect(out.pieces).toEqual(out.once);
});

test('keeps the timing of what it moves', () => {
  const sound = sine(440, 48_000).map((sample, at) => (at > 20_000 && at < 30_000 ? sample : 0));
  const { out, latency } = shifted(sound, 7);
  const loud = out.findIndex((sample) => Math.abs(sample) > 0.5) - latency;
  const last = out.findLastIndex((sample) => Math.abs(sample) > 0.5) - latency;
  expect(Math.abs(loud - 20_000)).toBeLessThan(1000);
  expect(Math.abs(last - 30_000)).toBeLessThan(1000);
});

test('gives the same sound however it is cut into calls', () => {
  const sound = noise(40_000, 0.5).map((sample, at) => sample + Math.sin(at / 20));
  const whole = shifted(sound, 3.3, { size: 10_000 }).out;
  // Needs a steady pitch: in calls of one sample, a grain's centre has not been received when the
  // grain is added, so the latest pitch stands in for it.
  expect(difference(shifted(sound, 3.3, { size: 1 }).out, whole)).toBe(0);
  expect(difference(shifted(sound, () => 3.3).out, whole)).toBe(0);
});

test('follows a pitch that changes on the way', () => {
  const tone = sine(300, 96_000, 0.5);
  const { out, latency } = shifted(tone, (at) => (at < 48_000 ? 0 : 12), { size: 9600 });
  // The margins around 48,000 leave out the grains that overlap the change; from 49,152 on, only
  // grains an octave up are heard.
  expect(frequency(out.subarray(latency, 47_000), 48_000)).toBeCloseTo(300, 0);
  expect(frequency(out.subarray(50_000), 48_000)).toBeCloseTo(600, 0);
});
