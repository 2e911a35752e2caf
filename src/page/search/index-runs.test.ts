/*
 * Counts how often the model and the decoder are called when two indexing runs overlap or a file
 * can't be decoded. The modules that embed, draw and store previews are mocked, so the counts come
 * from the indexing code alone. Pictures go through `indexPictures` directly, sounds through
 * `listen`, which makes a new sound index at each call.
 */
import { expect, test, vi } from 'vitest';
import { testClip, testProject, WAV } from '#core/document/testing.ts';
import { indexPictures } from './picture-index.ts';
import { createSoundIndex, type SoundIndexHost, type SoundRun } from './sound-index.ts';

/**
 * `vi.mock` factories run before the imports, so a mock that they hand out has to be made in
 * `vi.hoisted`.
 */
const { embedPictures } = vi.hoisted(() => ({
  embedPictures: vi.fn(async (pictures: object[]) => pictures.map(() => new Float32Array(256).fill(1))),
}));
// With one picture to a request, the number of calls equals the number of stills that were
// embedded.
vi.mock('./embed.ts', () => ({ embedPictures, picturesPerRequest: () => 1 }));
vi.mock('./previews.ts', () => ({ writePreview: async () => {} }));
vi.mock('./pictures.ts', () => ({ searchPicture: (bitmap: object) => bitmap }));

/** Listens to five windows of a file. */
function listen(identity: string, host: Partial<SoundIndexHost>, run: Partial<SoundRun> = {}) {
  const video = { duration: 25, loop: false, muted: false };
  const clip = testClip('s', { src: WAV, timing: { start: 0, end: 25 }, video } as never);
  const sounds = createSoundIndex({
    ...{ load: async () => null, vectors: async () => new Uint8Array(), prepareModel: async () => {} },
    ...{ decode: async () => new Float32Array(16).fill(1), ...host },
  } as SoundIndexHost);
  return sounds.listenToAll(
    { project: testProject([clip], { durationInFrames: 750 }), revision: null },
    new Map([[WAV, identity]]),
    { signal: new AbortController().signal, report() {}, ...run },
  );
}

test('of what the library and the timeline come to at once, the model sees and hears everything once', async () => {
  const times = [0, 1, 2];
  const film = { id: 'film', fingerprint: 'film', times, stills: async () => times.map(() => ({}) as never) };
  // Both runs start before any vector is kept, so the counts below would double if each did its
  // own work: 6 instead of 3 for the stills, 10 instead of 5 for the windows.
  await Promise.all([indexPictures([film]), indexPictures([film])]);
  expect(embedPictures).toHaveBeenCalledTimes(times.length);

  const embed = vi.fn(async () => new Float32Array(256).fill(1));
  const saved = [vi.fn(async () => {}), vi.fn(async () => {})];
  await Promise.all(saved.map((saveVectors) => listen('file', { embed, saveVectors })));
  expect(embed).toHaveBeenCalledTimes(5);
  // Each index needs the vectors that it names.
  for (const save of saved) expect(save).toHaveBeenCalledOnce();
});

test('a sound whose file is gone is tried once with each run', async () => {
  const decode = vi.fn().mockRejectedValue(new Error('Gone'));
  const onUnreadable = vi.fn();
  // The run must resolve although `decode` rejects; the failure is told through `onUnreadable`.
  await listen('gone', { decode }, { onUnreadable });
  expect(decode).toHaveBeenCalledOnce();
  expect(onUnreadable).toHaveBeenCalledOnce();
});
