/** What phones and other recorders write, as the page shows and exports it. */
import { afterAll, expect, test } from 'vitest';
import { savable } from '#core/document/testing.ts';
import { forgetMedia, registerMedia } from '#core/media/media-store.ts';
import { COUNT, RATE, RECORDED, readCard, soundDelay } from '#core/media/testing/recorded-card.ts';
import type { Layer, Project, Size } from '#core/records/project.ts';
import { SAMPLE_RATE } from '#core/sound/sound-files.ts';
import { clip, frameTester } from '../gpu/test-frames.ts';
import { browserVideo } from '../media/browser-import.ts';
import { createVideo, releaseVideo, seekVideo, waitVideo } from '../media/video-lifecycle.ts';
import { decodeAudioRange } from '../sound/audio-decoder.ts';
import { createFrameRenderer } from './exporter.ts';

afterAll(() => forgetMedia([]));

/**
 * Counted from zero, so the last is COUNT - 1; these serve both as the frames to render and as the
 * input of `expected`.
 */
const frames = Array.from({ length: COUNT }, (_, frame) => frame);
/** On the stage a few do, beside missing pictures and the ends of fragments. */
const looks = [0, 11, 14, 39];

type Card = ReturnType<typeof readCard>;

/**
 * The reader keeps one canvas and doesn't clear it between calls, so a picture must cover it fully
 * and opaquely, or the card before would show through.
 */
function cardReader({ width, height }: Size): (canvas: CanvasImageSource) => Card {
  const paper = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  return (canvas) => {
    paper.drawImage(canvas, 0, 0);
    return readCard(paper.getImageData(0, 0, width, height).data, width, height);
  };
}

/**
 * Each card is read before the next frame is rendered, since the renderer was given a single
 * canvas to draw on. The cards come back in the order of `at`, which is what lets the test compare
 * them with a mapped list.
 */
async function exportCards(layer: Layer, at: readonly number[]): Promise<Card[]> {
  const { width, height } = layer.dimensions;
  const project = { width, height, fps: RATE, durationInFrames: COUNT, layers: [layer] } as Project;
  const renderer = await createFrameRenderer(savable(project), new OffscreenCanvas(width, height));
  const read = cardReader({ width, height });
  const cards: Card[] = [];
  for (const frame of at) cards.push(read(await renderer.render(frame)));
  await renderer.dispose();
  return cards;
}

// Every recording takes three ways: the export of the imported media, the export with the original
// file beside it, and the stage's own seeking. All must show the same numbers. The first renders
// every frame in order, while the other two jump between the few in `looks`.
test.each(RECORDED)('%s comes out as it went in', async (_, film) => {
  // A film without `expected` must show frame 11 as number 11, and one without `shown` must keep
  // its stored size.
  const { name, expected = (frame) => frame, shown = [film.width, film.height] } = film;
  const [width, height] = shown;
  const file = new File([await (await fetch(`/recorded/${name}`)).blob()], name, { type: 'video/mp4' });
  const media = await browserVideo(file, name.split('.')[1]!);
  expect(media).toMatchObject({ dimensions: { width, height }, video: { fps: RATE } });

  const layer = { id: 'film', placement: { x: 0, y: 0, scale: 1.25 }, ...media } as Layer;
  const exported = await exportCards(layer, frames);
  expect(exported.map(({ number }) => number)).toEqual(frames.map(expected));
  // Projects of the desktop keep the file beside what the page plays in its place.
  const withFile = { ...layer, originalSrc: registerMedia(file) };
  const original = await exportCards(withFile, looks);
  expect(original.map(({ number }) => number)).toEqual(looks.map(expected));

  const video = createVideo();
  // Nothing else sets the address, so loading starts only when `waitVideo` runs this action.
  const action = () => {
    video.src = media.src;
  };
  await waitVideo(video, 'loadeddata', { action });
  const stage = frameTester({ width, height });
  const read = cardReader({ width, height });
  const staged: Card[] = [];
  for (const frame of looks) {
    await seekVideo(video, frame / RATE, { fps: RATE });
    // The name `film` ties the clip to its entry among the sources, so both must change together.
    stage.draw([clip('film', { width, height })], { film: { element: video, video: true } });
    staged.push(read(stage.compositor.canvas));
  }
  stage.compositor.dispose();
  releaseVideo(video);
  expect(staged.map(({ number }) => number)).toEqual(looks.map(expected));
  // One limit holds for the worst card of all three ways, so a single bad frame fails the film.
  expect(Math.max(...[...exported, ...original, ...staged].map(({ off }) => off))).toBeLessThanOrEqual(8);

  // COUNT frames at RATE a second make the length of the whole film in seconds, at normal speed.
  const request = { start: 0, length: COUNT / RATE, speed: 1, rate: SAMPLE_RATE };
  // Sound is decoded both from the imported media and with the original file registered. Within
  // this loop `clip` is a layer and hides the imported helper.
  for (const clip of [layer, withFile]) {
    expect(soundDelay(await decodeAudioRange(clip, request), film)).toBeLessThan(0.015);
  }
});
