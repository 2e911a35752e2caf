/*
 * Runs validateExportAudio against a made decoder that records its requests, which pins the
 * stretch tried for each clip and the way an error or an abort gets out.
 */
import { expect, test } from 'vitest';
import { validateExportAudio } from './export-check.ts';
import { madeDecoder, soundClip, soundProject } from './testing/made-sound.ts';

test('tries the first used stretch of each clip that is heard in the range', async () => {
  const project = soundProject([
    soundClip('early', {}, { timing: { start: 0, end: 4 } }),
    soundClip('running', { start: 1, speed: 2 }, { timing: { start: 2, end: 30 } }),
    soundClip('looping', { end: 3, loop: true }, { timing: { start: 0, end: 30 } }),
    soundClip('muted', { muted: true }),
  ]);
  const { decode, requests } = madeDecoder(() => 0);
  await validateExportAudio(project, { decode, start: 5, end: 20 });
  // At 5 s "running" is 3 s into its timing, so it reads from 1 + 3 * 2 = 7 s, capped at five
  // seconds. "looping" is at 5 % 3 = 2 s of its period, which leaves 1 s before it wraps.
  expect(requests).toEqual([
    { clip: 'running', start: 7, length: 5, speed: 2, rate: 48_000 },
    { clip: 'looping', start: 2, length: 1, speed: 1, rate: 48_000 },
  ]);
});

test('fails with what a source fails with, or as canceled', async () => {
  const project = soundProject([soundClip('a')]);
  const failure = new Error('broken');
  await expect(validateExportAudio(project, { decode: () => Promise.reject(failure) })).rejects.toBe(failure);
  const { decode, requests } = madeDecoder(() => 0);
  const canceled = validateExportAudio(project, { decode, signal: AbortSignal.abort() });
  await expect(canceled).rejects.toMatchObject({ name: 'AbortError', message: 'Aborted' });
  // The signal is checked before each decode, so nothing was asked for.
  expect(requests).toEqual([]);
});
