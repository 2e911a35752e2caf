/*
 * Shows that an inline sound keeps one fetchable object URL while documents need it, and loses it
 * afterwards.
 */
import { expect, test } from 'vitest';
import { forgetMedia } from '#core/media/media-store.ts';
import { mediaUrl } from './media-url.ts';

test('a sound inside a document has an address until no document needs it', async () => {
  const sound = 'data:audio/wav;base64,AAAA';
  const address = mediaUrl(sound);
  forgetMedia([sound]);
  expect(mediaUrl(sound)).toBe(address);
  // Four base64 characters hold three bytes.
  expect((await (await fetch(address)).blob()).size).toBe(3);
  forgetMedia([]);
  await expect(fetch(address)).rejects.toThrow();
  expect(mediaUrl(sound)).not.toBe(address);
});
