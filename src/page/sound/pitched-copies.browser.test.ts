/*
 * Requests copies of registered sources at other pitches, waits for their callback and looks up
 * the URL with pitchedUrl. One test decodes a finished copy and measures it; the other follows a
 * source that fails, one that is served locally, and the failed one again after its file is
 * replaced.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { wavBytes } from '#core/formats/wav.ts';
import { forgetMedia, registerLocalMedia, registerMedia } from '#core/media/media-store.ts';
import type { LocalAdapter } from '#core/media/types.ts';
import { giveFile } from '../media/kept-files.ts';
import { pitchedUrl, requestPitched } from './pitched-copies.ts';

afterAll(() => forgetMedia([]));

const RATE = 48_000;

function requested(source: string, semitones: number): Promise<void> {
  return new Promise((resolve) => requestPitched(source, semitones, { onReady: () => resolve() }));
}

test('a copy has another pitch and the same length', async () => {
  const tone = Int16Array.from(
    { length: 3 * RATE },
    (_, at) => 9000 * Math.sin((at * 440 * 2 * Math.PI) / RATE),
  );
  const file = wavBytes({ pcm: tone, rate: RATE, channels: 1 });
  const source = registerMedia(new Blob([file], { type: 'audio/x-wav' }));
  const ready = requested(source, 7);
  // The request returns before the copy exists; until then the lookup gives null.
  expect(pitchedUrl(source, 7)).toBeNull();
  await ready;
  const copy = await (await fetch(pitchedUrl(source, 7)!)).arrayBuffer();
  const heard = await new OfflineAudioContext(1, 1, RATE).decodeAudioData(copy);
  expect(heard.duration).toBeCloseTo(3, 1);
  const samples = heard.getChannelData(0).subarray(RATE, 2 * RATE);
  // Counts upward zero crossings over exactly one second, which is the frequency in hertz: 440 *
  // 2^(7/12) is about 659. The second is taken from the middle, away from the edges.
  const waves = samples.filter((sample, at) => at > 0 && samples[at - 1]! < 0 && sample >= 0).length;
  expect(Math.abs(waves - 440 * 2 ** (7 / 12))).toBeLessThan(5);
});

test('each copy gets one attempt, and a failure holds up none behind it', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const broken = registerMedia(new Blob(['no sound'], { type: 'audio/mpeg' }));
  requestPitched(broken, 2);
  requestPitched(broken, 2);
  const served = 'http://localhost/song.mp3';
  // This source names its pitched URL itself, so the lookup returns that address and not a blob.
  registerLocalMedia(served, { pitched: (by: number) => `${served}?pitch=${by}` } as unknown as LocalAdapter);
  await requested(served, -3);
  expect(pitchedUrl(served, -3)).toBe(`${served}?pitch=-3`);
  expect(pitchedUrl(broken, 2)).toBeNull();
  requestPitched(broken, 2);
  requestPitched(served, 0);
  expect(pitchedUrl(served, 0)).toBeNull();
  // Three requests for the broken source, one of them after it had failed, led to a single attempt
  // and one warning.
  expect(warned).toHaveBeenCalledTimes(1);
  // The person has found the lost file.
  giveFile(
    broken,
    new Blob([wavBytes({ pcm: new Int16Array(RATE), rate: RATE, channels: 1 })], { type: 'audio/wav' }),
  );
  // The source keeps its URL; the newly given file is what earns it another attempt.
  await requested(broken, 2);
  expect(pitchedUrl(broken, 2)).toMatch(/^blob:/);
});
