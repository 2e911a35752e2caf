/*
 * Runs bridgeMedia against hand-made clients that answer just the calls a case reaches, with fresh
 * caches for each. The cases follow a refused conversion, a cached font asked for again as a
 * picture, and a sound played from a converted copy.
 */
import { expect, test } from 'vitest';
import { mediaType } from '#core/media/media-store.ts';
import type { BridgeClient } from './client.ts';
import { bridgeMedia } from './media.ts';
import type { MediaCache } from './media-cache.ts';

test('nobody is asked how to convert a file that no conversion can mend', async () => {
  // isFinalReason has to accept this reason: interactive defaults to true, so otherwise the
  // fallback dialog would open before the error is thrown on.
  const refusal = Object.assign(new Error('No length'), { reason: 'Media needs a known positive duration' });
  const client: Partial<BridgeClient> = {
    identity: () => Promise.resolve({ id: '1', size: 1 } as never),
    prepare: () => Promise.reject(refusal),
  };
  const cache = { media: new Map(), originalMedia: new Map() } as Partial<MediaCache> as MediaCache;
  // A question would need a page.
  const medium = bridgeMedia(client as BridgeClient, { src: 'media/a.webm' }, { cache });
  await expect(medium).rejects.toBe(refusal);
});

test('a font that texts have used is no picture for the library', async () => {
  const font = new Blob(['letters'], { type: 'font/woff2' });
  const client: Partial<BridgeClient> = {
    identity: () => Promise.resolve({ id: '1', size: font.size } as never),
    media: () => Promise.resolve(font),
  };
  const cache = { media: new Map(), originalMedia: new Map(), paths: new Map() } as never;
  const src = 'media/letters.woff2';
  // The record kept here has no dimensions. The next request finds the same id in the cache, but
  // without the font flag it also needs dimensions, so the file is read again and refused.
  await bridgeMedia(client as BridgeClient, { src, font: true }, { cache });
  await expect(bridgeMedia(client as BridgeClient, { src }, { cache })).rejects.toThrow('지원하지 않는');
});

test('a sound that is played from a copy keeps its own file, which the film is made from', async () => {
  const facts = { duration: 2, video: null, audio: { codec: 'pcm_f32le' }, alpha: false };
  const client: Partial<BridgeClient> = {
    identity: () => Promise.resolve({ id: '1', size: 9 } as never),
    url: (path) => `http://localhost/${path}`,
    // With proxy set and no video, the copy's type is audio/mp4 without a probe; the probed
    // audio/wav goes to the original alone.
    prepare: () => Promise.resolve({ ...facts, proxy: true, path: 'media/copy.m4a', size: 5 } as never),
    probe: () => Promise.resolve({ type: 'audio/wav' } as never),
  };
  const cache = { media: new Map(), originalMedia: new Map() } as Partial<MediaCache> as MediaCache;
  const medium = await bridgeMedia(client as BridgeClient, { src: 'media/voice.wav' }, { cache });
  expect([medium.sourcePath, medium.originalPath]).toEqual(['media/copy.m4a', 'media/voice.wav']);
  expect([medium.src, medium.originalSrc].map((source) => mediaType(source!))).toEqual([
    'audio/mp4',
    'audio/wav',
  ]);
});
