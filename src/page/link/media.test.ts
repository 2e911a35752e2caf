import { expect, test } from 'vitest';
import type { BridgeClient } from './client.ts';
import { bridgeMedia } from './media.ts';
import type { MediaCache } from './media-cache.ts';

test('nobody is asked how to convert a file that no conversion can mend', async () => {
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
  await bridgeMedia(client as BridgeClient, { src, font: true }, { cache });
  await expect(bridgeMedia(client as BridgeClient, { src }, { cache })).rejects.toThrow('지원하지 않는');
});
