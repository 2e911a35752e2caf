/*
 * Copies an opened project with a stubbed clipboard and reads from the JSON which file names the
 * sources were given.
 */
import { expect, test, vi } from 'vitest';
import { registerMedia } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import { clip, openProject } from '../session/testing.ts';
import { copyForAgent } from './copy-for-agent.ts';

test('pictures of one name keep apart in what goes to a chat', async () => {
  const writeText = vi.fn(async (_text: string) => {});
  vi.stubGlobal('window', { navigator: { clipboard: { writeText } } });
  const pictures = ['one', 'two', 'unlisted', 'lost'].map((id) =>
    clip(id, 0, 1, { src: registerMedia(new Blob([id], { type: 'image/png' })) }),
  );
  const assets = pictures.slice(0, 2).map(({ id, src }) => ({ id, name: 'image.png', src }) as Asset);
  openProject(pictures, { assets });
  await copyForAgent();
  const { layers } = JSON.parse(writeText.mock.lastCall![0]);
  // The two assets share a name, so the second gets a number. The other two clips have no asset
  // and fall back to "media", numbered in the same way.
  const names = ['image.png', 'image-2.png', 'media', 'media-2'];
  expect(layers.map(({ src }: { src: string }) => src)).toEqual(names);
  vi.unstubAllGlobals();
});
