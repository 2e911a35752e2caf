/*
 * Runs completeSavedProject in a real browser on documents in the short form and on complete ones,
 * with canvases, blobs and recorded films as their media. Most tests register a medium, complete a
 * document that names its source, and look at the sources and lengths that come out, often after
 * normalizeProject has filled in the rest. The registry of media and the spy on importMedia are
 * shared by the tests, so each one that replaces or counts something has to restore or clear it.
 */
import { expect, test, vi } from 'vitest';
import { normalizeProject } from '#core/document/project.ts';
import type { StoredProject } from '#core/files/package.ts';
import {
  forgetMedia,
  mediaBlob,
  mediaType,
  registerMedia,
  registerPacked,
  soundOf,
} from '#core/media/media-store.ts';
import { RECORDED } from '#core/media/testing/recorded-card.ts';
import { canvasImageVersion, prepareCanvasImages } from '../draw/canvas-images.ts';
import { nextTask } from '../kit/next-frame.ts';
import { checkMedia } from '../media/decode.ts';
import { importMedia } from '../media/import-media.ts';
import { mediaUrl } from '../media/media-url.ts';
import { rememberPlace, removeWithMedia } from '../media/private-disk.ts';
import { completeSavedProject } from './complete-project.ts';

// With `spy` the real import goes on running while its calls are recorded, so a test can count
// them or put another implementation in for a while.
vi.mock('../media/import-media.ts', { spy: true });

test('clips in the short form get what the editor needs; a complete document stays itself', async () => {
  const canvas = new OffscreenCanvas(40, 30);
  // Nothing is drawn, but a canvas that has no context yet may refuse to become a blob.
  canvas.getContext('2d');
  const picture = registerMedia(await canvas.convertToBlob());
  const short = {
    width: 640,
    height: 360,
    duration: 2,
    layers: [
      { id: 'cat', src: picture, name: 'cat.png' },
      { text: { content: 'Hello' }, timing: { start: 0, end: 1 } },
      { shape: { type: 'star', width: 90, height: 80 } },
    ],
  } as unknown as StoredProject;
  const completed = await completeSavedProject(short);
  const project = normalizeProject(completed as { layers: unknown[] });
  // Two seconds come out as 60 frames, so 30 a second are taken where the document names no rate.
  expect(project.durationInFrames).toBe(60);
  expect(project.layers.map(({ id }) => id)).toEqual(['cat', 'layer-2', 'layer-3']);
  expect(project.layers[0]!.dimensions).toEqual({ width: 40, height: 30 });
  expect(mediaType(project.layers[1]!.src)).toBe('image/png');
  // `toBe` asks for the same object, not an equal one: with a whole number of frames and no short
  // clip left, the document is handed back untouched.
  expect(await completeSavedProject(project)).toBe(project);
  // Undo steps are completed on their own, and must show the same files.
  const step = await completeSavedProject(short);
  expect(step.layers![0]!.src).toBe(completed.layers![0]!.src);
});

test('several files are imported at a time, each of them once', async () => {
  let running = 0;
  let most = 0;
  // The timer keeps each import open for one task, so that others can begin meanwhile and `most`
  // sees how many overlap.
  vi.mocked(importMedia).mockImplementation(async (file) => {
    most = Math.max(most, ++running);
    await new Promise((resolve) => setTimeout(resolve));
    running--;
    return { src: registerMedia(file), dimensions: { width: 40, height: 30 } };
  });
  // Three clips name two sources. Imports are collected by source, so the cat is imported once and
  // both of its clips get the result; that is why `most` is 2 and not 3.
  const [cat, dog] = ['cat', 'dog'].map((name) => registerMedia(new Blob([name], { type: 'image/png' })));
  const layers = [{ src: cat }, { src: dog }, { src: cat }];
  const completed = await completeSavedProject({ layers } as unknown as StoredProject);
  vi.mocked(importMedia).mockRestore();
  const shown = completed.layers!.map(({ src }) => mediaBlob(src!)!.text());
  expect(await Promise.all(shown)).toEqual(['cat', 'dog', 'cat']);
  expect([most, running]).toEqual([2, 0]);
});

test('the page answers between the captions that are drawn, and can give up the rest', async () => {
  const fillText = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText');
  // Counts different strings, not calls, since one caption may be drawn with more than one call.
  const drawn = () => new Set(fillText.mock.calls.map(([text]) => text)).size;
  const layers = Array.from({ length: 60 }, (_, index) => ({ text: { content: `${index}` } }));
  const document = { layers } as unknown as StoredProject;
  const completed = completeSavedProject(document);
  let most = 0;
  // Each round lets one task pass and notes how many captions were added in it. The loop ends only
  // when all 60 are drawn; drawing them in one go would make `most` 60 and fail the limit of 20.
  for (let before = 0; before < layers.length; ) {
    await nextTask();
    const now = drawn();
    most = Math.max(most, now - before);
    before = now;
  }
  await completed;
  expect(most).toBeLessThan(20);

  fillText.mockClear();
  // An error thrown by the awaited callback is the way to stop: it comes out of
  // completeSavedProject as it is, and the captions after it are not drawn.
  const onProgress = async (done = 0) => {
    if (done > 0.2) throw new DOMException('Given up', 'AbortError');
  };
  await expect(completeSavedProject(document, { onProgress })).rejects.toThrow('Given up');
  expect(drawn()).toBeLessThan(20);
  fillText.mockRestore();
});

test('films that the library describes are not imported again', async () => {
  // Calls counted in earlier tests could fail the expectation that there are none.
  vi.mocked(importMedia).mockClear();
  // These bytes are no real film, so the description in the document is all there is to go by.
  const src = registerMedia(new Blob(['film'], { type: 'video/mp4' }));
  const film = { src, dimensions: { width: 640, height: 360 }, video: { duration: 2, fps: 30 } };
  const timing = { start: 0, end: 1 };
  // The film has its duration already. The title without a picture is what makes the document
  // short, so that it is completed at all.
  const layers = [
    { id: 'film', ...film, timing },
    { id: 'title', text: { content: 'Not drawn yet' }, timing },
  ];
  const document = { layers, assets: [{ id: 'sea', name: 'sea.mp4', ...film }], durationInFrames: 60 };
  const { assets, ...completed } = await completeSavedProject(document as unknown as StoredProject);
  expect(importMedia).not.toHaveBeenCalled();
  expect([completed.layers![0], ...assets!]).toMatchObject([film, film]);
  expect(completed.layers![1]!.src).toMatch(/^blob:/);
});

test('the opened package stays on the private disk as long as a film is read from it', async () => {
  const [, { name }] = RECORDED[0]!;
  const film = new Blob([await (await fetch(`/recorded/${name}`)).arrayBuffer()], { type: 'video/mp4' });
  const remove = vi.fn();
  // The callback stands for deleting the package from the disk. It is tied to the packed source
  // first, and completing has to tie it to the imported source too.
  rememberPlace(film, { folder: 'vimbrel-opened', entry: 'package', start: 0 }, remove);
  const packed = registerMedia(film);
  removeWithMedia(film, [packed]);
  const { layers } = await completeSavedProject({ layers: [{ src: packed }] } as unknown as StoredProject);
  // The list names the sources that stay. The packed source isn't among them, yet the film read
  // from the same place is, so the callback must wait until the list is empty.
  forgetMedia([layers![0]!.src!]);
  expect(remove).not.toHaveBeenCalled();
  forgetMedia([]);
  expect(remove).toHaveBeenCalledOnce();
});

// With 90 frames given the document looks complete by its length, but a film without a duration
// still counts as short, so both cases are completed.
test.each([{}, { durationInFrames: 90 }])(
  'a film and its sound may lie on two tracks, in %j',
  async (more) => {
    const [, { name }] = RECORDED[0]!;
    const bytes = await (await fetch(`/recorded/${name}`)).arrayBuffer();
    const film = registerMedia(new Blob([bytes], { type: 'video/mp4' }));
    const layers = [{ id: 'film', src: film }, { src: soundOf(film) }];
    const completed = await completeSavedProject({ layers, ...more } as unknown as StoredProject);
    const project = normalizeProject(completed as { layers: unknown[] });
    // There is no expectation here: the test fails if this rejects.
    await checkMedia(project);
    // Two clips are written and three come out, as one with sound stands before the film and
    // another after it.
    expect(project.layers.map(({ src }) => mediaType(src))).toEqual(['audio/mp4', 'video/mp4', 'audio/mp4']);
  },
);

test('a drawing stays one, also in a text, where the stage goes on showing it', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 3"><path d="M0 0h4v3Z"/></svg>';
  const src = await registerPacked(new Blob([svg], { type: 'image/svg+xml' }));
  await prepareCanvasImages([src], mediaUrl);
  // Read once the drawing is prepared, so that only completing could still change it. An equal
  // version afterwards means that the stage keeps its prepared image.
  const version = canvasImageVersion();
  const text = { content: 'Not drawn yet', fills: [{ type: 'image', src }], label: { icon: src } };
  const layers = [{ id: 'logo', src }, { text }];
  const completed = await completeSavedProject({ layers } as unknown as StoredProject);
  const clips = normalizeProject(completed as { layers: unknown[] }).layers;
  expect(clips).toMatchObject([{ src }, { text: { fills: [{ src }], label: { icon: src } } }]);
  expect(canvasImageVersion()).toBe(version);
});

test('a film stays as long as another program has measured it', async () => {
  const [, { name }] = RECORDED[0]!;
  const film = registerMedia(
    new Blob([await (await fetch(`/recorded/${name}`)).arrayBuffer()], { type: 'video/mp4' }),
  );
  const { video } = await importMedia(new File([mediaBlob(film)!], name, { type: 'video/mp4' }));
  // The written length differs on purpose from what this browser measures: a film of 2 seconds
  // would be written as 2.4, and 2.4 has to come out although the film is imported again.
  const length = video!.duration! + 0.4;
  const written = { ...video, duration: length, end: length };
  const timing = { start: 0, end: 1 };
  const layers = [
    { id: 'film', src: film, video: written, timing },
    { text: { content: 'Not drawn yet' }, timing },
  ];
  const completed = await completeSavedProject({ layers, durationInFrames: 60 } as unknown as StoredProject);
  expect(normalizeProject(completed as { layers: unknown[] }).layers).toMatchObject([{ video: written }, {}]);
});
