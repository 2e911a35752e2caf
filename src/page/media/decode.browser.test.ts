/*
 * Runs the checks of media in a real browser, against files of its own making and one recorded
 * film. Each test registers blobs as sources, wraps these in clips and looks at what the checks
 * report or load. The tests share the prototype of media elements, whose `src` setter two of them
 * replace, so clocks and mocks are put back after each.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { testClip } from '#core/document/testing.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { RECORDED } from '#core/media/testing/recorded-card.ts';
import { checkMedia, damagedMedia, decode } from './decode.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A file on the disk that has changed since it was chosen, so that its bytes can't be read any more. */
async function movedFile(type: string): Promise<Blob> {
  const root = await navigator.storage.getDirectory();
  const handle = await root.getFileHandle(crypto.randomUUID(), { create: true });
  const writer = await handle.createWritable();
  await writer.write('bytes');
  await writer.close();
  const file = await handle.getFile();
  // The handle's file outlives its entry, but reading its bytes now fails. The blob made from it
  // still carries a type.
  await root.removeEntry(handle.name);
  return new Blob([file], { type });
}

test('a file counts as damaged when its bytes make no pictures or can not all be read, not when it only did not arrive', async () => {
  const types = ['video/mp4', 'image/png'];
  const made = async (type: string) => {
    const moved = await movedFile(type);
    return [new Blob(['no pictures'], { type }), moved, new Blob(['a failing disk', moved], { type })];
  };
  const damaged = (await Promise.all(types.map(made))).flat().map(registerMedia);
  const layers = [...damaged, '/nowhere.png', '/nowhere.mp4'].map((src) => testClip(src, { src }));
  // Order counts too: the six registered blobs come back as listed, without the two addresses that
  // no blob stands behind.
  expect(await damagedMedia({ layers })).toEqual(damaged);
});

test('a film that was just imported is not loaded again for the check of its project', async () => {
  const [, { name }] = RECORDED[0]!;
  const bytes = await (await fetch(`/recorded/${name}`)).arrayBuffer();
  const src = registerMedia(new Blob([bytes], { type: 'video/mp4' }));
  await decode(src);
  // Set only now, because `decode` itself loads the film.
  const load = vi.spyOn(HTMLMediaElement.prototype, 'src', 'set');
  await checkMedia({ layers: [testClip('film', { src })] });
  expect(load).not.toHaveBeenCalled();
});

test('a film that neither loads nor fails is waited for once, and keeps nobody from their project', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.spyOn(HTMLMediaElement.prototype, 'src', 'set').mockImplementation(() => {});
  const src = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
  const layers = [testClip('film', { src })];
  const damaged = damagedMedia({ layers });
  await vi.advanceTimersByTimeAsync(40_000);
  expect(await damaged).toEqual([]);
  // Nobody moves the clock on any more, so this would hang if the late film weren't remembered as
  // tried.
  await checkMedia({ layers });
});
