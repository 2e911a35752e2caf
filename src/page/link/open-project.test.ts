/*
 * Covers two steps between the document on the disk and the page's project: reading it with lost
 * fonts replaced, and choosing which of its assets the library takes.
 */
import { expect, test } from 'vitest';
import { mediaRequests } from '#core/agent/agent-form.ts';
import type { Asset, Layer } from '#core/records/project.ts';
import type { Bridge } from './bridge.ts';
import { takeKnownAssets } from './known-assets.ts';
import { readDisk } from './open-project.ts';

test('a font that the project on the disk lacks keeps nothing that others write there from the page', async () => {
  const text = { content: 'a', fontFamily: 'userfont-gone', runs: [{ fontFamily: 'userfont-gone' }] };
  const blob = new Blob([JSON.stringify({ layers: [{ id: 'a', text }] })]);
  const client = { project: async () => ({ blob, version: '"1"' }) };
  const { document } = await readDisk({ client } as unknown as Bridge);
  expect(mediaRequests(document)).toEqual([]);
  expect(document.layers![0]!.text!.fontFamily).toBe('sans-serif');
});

test('of a film and its sound only those come into the library by themselves that nobody has taken out of it', () => {
  const film = { id: 'film', src: 'film.mp4' } as Asset;
  const sound = { id: 'sound', src: 'film.mp4#audio' } as Asset;
  const layers = [{ id: 'a', src: 'film.mp4' }] as Layer[];
  // Each row pairs the assets the page shows with those left afterwards. The layer already uses
  // film.mp4, so showing the sound alone drops the film, the film alone keeps both, and neither
  // keeps none.
  for (const [shown, left] of [
    [[sound], [sound]],
    [[film], [sound, film]],
    [[], []],
  ]) {
    // Built anew for each row, since takeKnownAssets changes the project it is given.
    const project = { assets: [sound, film] };
    takeKnownAssets(project, {}, { assets: shown, layers });
    expect(project.assets).toEqual(left);
  }
});
