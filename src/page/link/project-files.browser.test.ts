import { expect, test, vi } from 'vitest';
import { isKnownMedia, registerMedia } from '#core/media/media-store.ts';
import { importMedia } from '../media/import-media.ts';
import { type Bridge, setBridge } from './bridge.ts';
import { importIntoProject } from './project-files.ts';

vi.mock('../media/import-media.ts');

test('what is converted for a package stays until it is written there, and then goes', async () => {
  const src = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
  vi.mocked(importMedia).mockResolvedValue({ src, dimensions: { width: 16, height: 9 } });
  const addMedia = vi.fn(async (name: string, film: Blob) => {
    expect([name, await film.text(), isKnownMedia(src)]).toEqual(['old.mp4', 'film', true]);
    throw new Error('The disk is full');
  });
  setBridge({ info: { storage: 'package' }, client: { addMedia } } as unknown as Bridge);
  await expect(importIntoProject(new File(['old'], 'old.avi'), '')).rejects.toThrow('full');
  expect(isKnownMedia(src)).toBe(false);
  setBridge(null);
});
