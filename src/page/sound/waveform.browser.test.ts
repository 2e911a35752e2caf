/*
 * Measures made sounds whose loud seconds are known and reads the peaks back. A registered source
 * of known length is decoded in pieces, a bare blob address goes whole to the browser's decoder,
 * and a local adapter answers by itself. Answers are kept by address, so each test uses an address
 * of its own.
 */
import { expect, test } from 'vitest';
import { testClip } from '#core/document/testing.ts';
import { keepRanges } from '#core/edits/silence.ts';
import { wavHeader } from '#core/formats/wav.ts';
import { registerLocalMedia, registerMedia } from '#core/media/media-store.ts';
import type { LocalAdapter } from '#core/media/types.ts';
import { hasWaveform, waveformPeaks } from './waveform.ts';

const RATE = 8000;

/** Silence but for a loud start of each listed second. */
function sound(seconds: number, loud: readonly number[]): Blob {
  const samples = new Int16Array(seconds * RATE);
  for (const second of loud) samples.fill(16384, second * RATE, second * RATE + 400);
  return new Blob([wavHeader(samples.length, RATE, 1), samples], { type: 'audio/wav' });
}

test('a long source is measured in pieces that join without a gap', async () => {
  // Pieces last 30 s, so second 29 ends the first and second 30 opens the next. With 65 parts for
  // 65 s, a part's index is its second.
  const url = registerMedia(sound(65, [0, 29, 30, 64]));
  expect(hasWaveform(url)).toBe(false);
  const peaks = await waveformPeaks(url, 65, 65);
  expect(hasWaveform(url)).toBe(true);
  const heard = Array.from(peaks!.values, (value, second) => (value > 0.4 ? second : -1));
  expect(heard.filter((second) => second >= 0)).toEqual([0, 29, 30, 64]);
  expect(await waveformPeaks(url, 10, 65), 'measured once').toBe(peaks);
});

test('a sound that plays on one side only is heard', async () => {
  const samples = Int16Array.from({ length: 2 * RATE }, (_, index) => (index % 2) * 16384);
  const file = new Blob([wavHeader(RATE, RATE, 2), samples], { type: 'audio/wav' });
  const peaks = await waveformPeaks(URL.createObjectURL(file), 10);
  // Left is 0 and right 0.5 throughout; averaging the sides would give 0.25.
  expect(Math.min(...Array.from(peaks!.values))).toBeCloseTo(0.5, 1);
});

test('a source that is no sound has no peaks', async () => {
  expect(await waveformPeaks(URL.createObjectURL(new Blob(['no sound'])))).toBeNull();
});

test('the pauses of a long recording are found', async () => {
  const duration = 1800;
  // Three seconds of speech, and a pause of one.
  const level = (time: number) => (time % 4 < 3 ? 0.5 : 0);
  const waveform = async (count = 0) => {
    const lasting = duration / count;
    // A part that touches speech at either end is loud. The 1e-6 keeps one that ends at second 4
    // within the pause.
    const loudest = (_: unknown, at: number) =>
      Math.max(level(at * lasting), level((at + 1) * lasting - 1e-6));
    return { values: Array.from({ length: count }, loudest), duration };
  };
  const url = registerLocalMedia('http://localhost/talk.wav', { waveform } as LocalAdapter);
  const clip = testClip('talk', {
    timing: { start: 0, end: duration },
    video: { duration, end: duration, loop: false },
  });
  // Parts of 0.05 s would make 36,000, but 10,000 is the most, so each lasts 0.18 s and several
  // fit in a pause.
  expect(keepRanges(clip, await waveformPeaks(url, undefined, duration))).toHaveLength(duration / 4);
});
