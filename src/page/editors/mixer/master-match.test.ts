/*
 * Checks the gain search from outside: a made sound is matched to a target, the gain found is
 * rounded to tenths of a decibel, and the finished mix is measured again with that gain. The
 * sounds are chosen so that the search ends at once, has to correct itself, or has no answer.
 */
import { expect, test } from 'vitest';
import { measureFinishedLoudness } from '../../sound/export-mix.ts';
import { madeDecoder, soundClip, soundProject } from '../../sound/testing/made-sound.ts';
import { matchMaster } from './master-match.ts';

const RATE = 48_000;
/** A tone with a short blow at nearly full scale twice a second. */
const beats = (index: number) => {
  // At 48,000 samples a second a blow lasts 480 samples, or 10 ms, in every 24,000. Its peaks lie
  // about 19 dB above the rest, so they reach the ceiling long before the mix as a whole is loud.
  const isBlow = index % 24_000 < 480;
  return Math.round((isBlow ? 30_000 : 3277) * Math.sin((2 * Math.PI * 440 * index) / RATE));
};
const tone = (index: number) => Math.round(3277 * Math.sin((2 * Math.PI * 1000 * index) / RATE));

test.each([
  ['below the limiter', tone, true, -14],
  ['far into the limiter', beats, true, -11],
  ['into full scale, without a limiter', beats, false, -11],
])('the finished mix lands on its target: %s', async (_, sample, limiter, target) => {
  const { decode } = madeDecoder(sample);
  const project = soundProject([soundClip('a')], { master: { gain: -3, limiter } });
  const options = { decode, start: 0, end: 6 };
  const { wanted } = await matchMaster(project, target, options);
  const gain = Math.round(wanted * 10) / 10;
  const loudness = await measureFinishedLoudness({ ...project, master: { gain, limiter } }, options);
  expect(Math.abs(loudness - target)).toBeLessThan(0.1);
});

test('a silent mix has no gain that would help', async () => {
  const { decode } = madeDecoder(() => 0);
  // The target minus a loudness of minus infinity isn't finite, so the search returns before its
  // first round.
  const { wanted } = await matchMaster(soundProject([soundClip('a')]), -14, { decode, end: 2 });
  expect(Number.isFinite(wanted)).toBe(false);
});
