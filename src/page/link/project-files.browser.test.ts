/*
 * Runs the two ways in which media get into a linked project against a bridge of a few fields,
 * with the conversion mocked. Each test links its own bridge through `setBridge` and unlinks it at
 * the end, as that link is shared by the whole module.
 */
import { expect, test, vi } from 'vitest';
import { isKnownMedia, registerMedia, soundOf } from '#core/media/media-store.ts';
import type { Asset } from '#core/records/project.ts';
import { importMedia } from '../media/import-media.ts';
import { panels } from '../session/panels.ts';
import { type Bridge, setBridge } from './bridge.ts';
import { addAssetsToBridge, importIntoProject } from './project-files.ts';

vi.mock('../media/import-media.ts');

test('what is converted for a package stays until it is written there, and then goes', async () => {
  const src = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
  vi.mocked(importMedia).mockResolvedValue({ src, dimensions: { width: 16, height: 9 } });
  const addMedia = vi.fn(async (name: string, film: Blob) => {
    // Checked during the write, when the converted film must still be readable. A mismatch here
    // would reject with another message than `full`, and so fail the test too.
    expect([name, await film.text(), isKnownMedia(src)]).toEqual(['old.mp4', 'film', true]);
    throw new Error('The disk is full');
  });
  setBridge({ info: { storage: 'package' }, client: { addMedia } } as unknown as Bridge);
  await expect(importIntoProject(new File(['old'], 'old.avi'), '')).rejects.toThrow('full');
  expect(isKnownMedia(src)).toBe(false);
  setBridge(null);
});

test('what went into a package is told by the names that people know', async () => {
  const show = vi.fn();
  panels.statusLine = { show };
  const src = registerMedia(new Blob(['photo'], { type: 'image/png' }));
  const client = { addMedia: async () => `media/${'0'.repeat(64)}.png` };
  setBridge({ paths: new Map(), saved: new Set(), client } as unknown as Bridge);
  // Both sources of the sound point into the film, so `fileSource` gives something else for them
  // and they are passed over.
  const film = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
  const sound = { id: 's', name: 'Sea', src: soundOf(film), originalSrc: `${film}#audio` };
  await addAssetsToBridge([sound, { id: 'a', name: 'Beach.png', src }] as Asset[]);
  expect(show.mock.lastCall![0]).toContain('Beach.png');
  setBridge(null);
});
