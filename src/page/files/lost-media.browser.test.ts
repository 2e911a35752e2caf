import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { forgetMedia, mediaBlob, registerMedia, replaceMedia } from '#core/media/media-store.ts';
import { damagedMedia } from '../media/decode.ts';
import { change } from '../media/editor-database.ts';
import { keepFiles } from '../media/kept-files.ts';
import { openProject } from '../session/testing.ts';
import { replaceDamagedFiles, replaceLostFiles } from './lost-media.ts';

beforeEach(() => void openProject([]));

afterEach(async () => {
  vi.restoreAllMocks();
  forgetMedia([]);
  await new Promise((resolve) => {
    indexedDB.deleteDatabase('vimbrel-editor').onsuccess = resolve;
  });
});

/** A photo of the person's that can be moved away. */
async function photo(text: string): Promise<{ file: Blob; move(): Promise<void> }> {
  const disk = await navigator.storage.getDirectory();
  const handle = await disk.getFileHandle(crypto.randomUUID(), { create: true });
  const stream = await handle.createWritable();
  await stream.write(text);
  await stream.close();
  const whole = await handle.getFile();
  return { file: whole.slice(0, whole.size, 'image/png'), move: () => disk.removeEntry(handle.name) };
}

const documentOf = (src: string) => testProject([testClip('sea', { src })]);
const textOf = (source: string) => mediaBlob(source)!.text();

test('a photo that was copied as the person was about to leave is found in its copy', async () => {
  const { file, move } = await photo('sea');
  const src = registerMedia(file);
  // The page hears nothing of that copy. A private window, as tests have it, would keep only the photo's place.
  await change('media', (store) => store.put(new Blob(['sea'], { type: 'image/png' }), src));
  await move();
  expect(await replaceLostFiles([documentOf(src)])).toEqual([]);
  expect(await textOf(src)).toBe('sea');
});

test('a photo whose copy is gone is read where it came from', async () => {
  const [{ file, move }, gone] = await Promise.all([photo('sea'), photo('copy')]);
  const src = registerMedia(file);
  await keepFiles(new Map([[src, file]]));
  // As after the browser's data were cleared.
  await new Promise((resolve) => {
    indexedDB.deleteDatabase('vimbrel-editor').onsuccess = resolve;
  });
  replaceMedia(src, gone.file);
  await gone.move();
  expect(await replaceLostFiles([documentOf(src)])).toEqual([]);
  expect(await textOf(src)).toBe('sea');
  await move();
});

test('a photo that is there but damaged keeps nobody from their project: a stand-in shows in its place', async () => {
  const project = documentOf(registerMedia(new Blob(['no picture'], { type: 'image/png' })));
  expect(await replaceDamagedFiles(project)).toEqual([project.layers[0]!.name]);
  expect(await damagedMedia(project)).toEqual([]);
});

test('no stand-in takes the place of what came back while it was made', async () => {
  const { file, move } = await photo('sea');
  const src = registerMedia(file);
  await move();
  const { convertToBlob } = OffscreenCanvas.prototype;
  vi.spyOn(OffscreenCanvas.prototype, 'convertToBlob').mockImplementation(function (this: OffscreenCanvas) {
    replaceMedia(src, new Blob(['found'], { type: 'image/png' }));
    return convertToBlob.call(this);
  });
  expect(await replaceLostFiles([documentOf(src)])).toEqual([]);
  expect(await textOf(src)).toBe('found');
});
