/** Playback in the built editor, of films that the project's service streams. */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import { serveEditor } from './support/editor.ts';
import { filmFolder, testTone } from './support/films.ts';
import { openServed } from './support/served-editor.ts';

const editor = serveEditor();
const bench = createToolbench();
const films = filmFolder();
/**
 * A poll gives up after a second unless told otherwise, which is too short for films that have to
 * be loaded and decoded.
 */
const PATIENT = { timeout: 30_000 };

beforeAll(bench.listen);
beforeAll(() => {
  // The bars don't move, so pictures taken at different moments of the film can be compared with
  // each other.
  const bars = ['-f', 'lavfi', '-i', 'smptebars=s=160x120:r=30:d=4'];
  films.ffmpeg(...bars, ...testTone(4), '-pix_fmt', 'yuv420p', 'level.mp4');
});
beforeAll(() => {
  // Two seconds each of red, lime and blue, joined in this order: lime lasts from second 2 to 4
  // and blue from 4 to 6. `openParts` cuts its clips from these.
  const colours = ['red', 'lime', 'blue'].map((name) => `color=${name}:s=160x120:r=30:d=2`);
  const graph = `${colours.map((colour, at) => `${colour}[${at}]`).join(';')};[0][1][2]concat=n=3`;
  films.ffmpeg('-f', 'lavfi', '-i', graph, '-pix_fmt', 'yuv420p', 'colours.mp4');
});
afterAll(bench.close);
afterAll(films.dispose);

declare global {
  interface Window {
    /** The colours that the middle of the stage has had. */
    seen: string[];
  }
}

/** Four seconds of a film that stands still, of which the output has `seconds`. */
async function open(name: string, seconds: number, before: string): Promise<Page> {
  const video = { duration: 4, loop: false, muted: false };
  const clip = { id: 'film', name, src: 'media/film.mp4', timing: { start: 0, end: 4 }, video };
  // The clip always lasts four seconds. With `seconds` at 2, the output ends while the film could
  // still go on.
  const project = { width: 640, height: 360, output: { start: 0, end: seconds }, layers: [clip] };
  const files = { 'project.vimbrel': project, 'media/film.mp4': films.read(`${name}.mp4`) };
  return openServed(editor, await bench.open(files, name, { origins: [editor.address] }), { before });
}

/** Wireless headphones; and `uploaded` tells what the stage last got its picture from. */
const LATE_SOUND = `{
  Object.defineProperty(AudioContext.prototype, 'outputLatency', { value: 0.2 });
  const { texImage2D } = WebGL2RenderingContext.prototype;
  WebGL2RenderingContext.prototype.texImage2D = function (...args) {
    const source = args.at(-1);
    if (source instanceof VideoFrame || source instanceof HTMLVideoElement) window.uploaded = source.constructor.name;
    texImage2D.apply(this, args);
  };
}`;

/** The stage's picture, coarsely, once it comes from such a source. */
async function pictureFrom(page: Page, source: string): Promise<number[]> {
  // The function runs again and again in the page until it returns something other than null.
  const read = await page.waitForFunction(
    (wanted) => {
      if ((window as { uploaded?: string }).uploaded !== wanted) return null;
      const context = new OffscreenCanvas(48, 32).getContext('2d')!;
      // Scaling down to 48 by 32 evens out small differences between the two ways of drawing.
      context.drawImage(document.querySelector<HTMLCanvasElement>('.gl-preview')!, 0, 0, 48, 32);
      const { data } = context.getImageData(0, 0, 48, 32);
      // A stage that is still empty or of one colour has only a few different values, so it is not
      // taken for the picture.
      return new Set(data).size > 20 ? [...data] : null;
    },
    source,
    PATIENT,
  );
  return (await read.jsonValue())!;
}

test.each([90, 180])('a film turned by %i° looks the same while it waits for its sound', async (angle) => {
  // The pictures are copied as they are and only the note about the rotation is added, so the
  // player has to do the turning.
  films.ffmpeg('-i', 'level.mp4', '-c', 'copy', '-metadata:s:v', `rotate=${angle}`, `turned${angle}.mp4`);
  const page = await open(`turned${angle}`, 4, LATE_SOUND);
  await page.click('#play');
  // While the sound is late the stage draws from decoded frames, and once stopped it draws from
  // the video element. Each source could treat the rotation in its own way.
  const playing = await pictureFrom(page, 'VideoFrame');
  await page.click('#play');
  const stopped = await pictureFrom(page, 'HTMLVideoElement');
  // No colour value may differ by 6 or more out of 255; a picture turned the wrong way would be
  // far off.
  expect(Math.max(...playing.map((value, at) => Math.abs(value - stopped[at]!)))).toBeLessThan(6);
});

/** Two parts of a film that shows one colour after the other, with a time for each. */
async function openParts(name: string, next: number): Promise<Page> {
  const part = (start: number, at: number) => ({
    ...{ id: `from-${start}`, src: 'media/film.mp4', timing: { start: at, end: at + 1 } },
    video: { duration: 6, start, end: start + 1, loop: false },
  });
  // Second 2 to 3 of the film, which is lime, plays at 0, and second 4 to 5, which is blue, plays
  // at `next`.
  const layers = [part(2, 0), part(4, next)];
  const project = { width: 640, height: 360, layers, durationInFrames: (next + 2) * 30 };
  const files = { 'project.vimbrel': project, 'media/film.mp4': films.read('colours.mp4') };
  const page = await openServed(editor, await bench.open(files, name, { origins: [editor.address] }));
  await page.evaluate(() => {
    const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;
    // Each look replaces the pixel, transparency included. With ordinary drawing, an empty stage
    // would leave the colour from before and a gap would go unnoticed.
    context.globalCompositeOperation = 'copy';
    window.seen = [];
    requestAnimationFrame(function look() {
      const stage = document.querySelector<HTMLCanvasElement>('.gl-preview')!;
      context.drawImage(stage, stage.width / 2, stage.height / 2, 1, 1, 0, 0, 1, 1);
      const colour = Array.from(context.getImageData(0, 0, 1, 1).data, (part) => Number(part > 127)).join('');
      // Only changes are noted, so the list is the order of the colours and a gap stands between
      // its neighbours as an entry of its own.
      if (window.seen.at(-1) !== colour) window.seen.push(colour);
      requestAnimationFrame(look);
    });
  });
  // Callers start with the first part on the stage, whatever was seen while the page loaded.
  await expect.poll(async () => (await seen(page)).at(-1), PATIENT).toBe(LIME);
  return page;
}

const seen = (page: Page) => page.evaluate(() => window.seen);
/**
 * One digit each for red, green, blue and opacity, which is 1 above 127. Lime is 0, 255, 0, 255
 * and gives 0101; an empty stage gives 0000.
 */
const [LIME, BLUE] = ['0101', '0011'];

test('a jump to another part of a cut film shows that part next, and nothing in between', async () => {
  const page = await openParts('jump', 20);
  // Its file takes a while to come.
  await page.route('**/film.mp4*', (route) => setTimeout(() => route.continue(), 1000));
  // The second part starts at second 20, which is frame 600, so 610 lies within it.
  await page.fill('#frameNumber', '610');
  await page.keyboard.press('Enter');
  await expect.poll(async () => (await seen(page)).at(-1), PATIENT).toBe(BLUE);
  expect((await seen(page)).slice(-2)).toEqual([LIME, BLUE]);
  // Nor while playback waits for the film.
  await page.fill('#frameNumber', '5');
  await page.keyboard.press('Enter');
  await page.click('#play');
  // The colour that came right after the last blue, or undefined as long as blue still shows.
  const next = async () => (await seen(page))[(await seen(page)).lastIndexOf(BLUE) + 1];
  await expect.poll(next, PATIENT).toBeDefined();
  expect(await next()).toBe(LIME);
});

test('a page that is late at a cut shows nothing between the two films', async () => {
  const page = await openParts('late', 1);
  await page.evaluate(() => {
    const number = document.querySelector<HTMLInputElement>('#frameNumber')!;
    requestAnimationFrame(function look() {
      // The cut is at frame 30. From frame 25 the page is blocked for 600 milliseconds, the time
      // of 18 frames, so it wakes up around frame 43 with the cut behind it. This happens once, as
      // no further look is asked for.
      if (Number(number.value) < 25) return requestAnimationFrame(look);
      const end = performance.now() + 600;
      while (performance.now() < end);
    });
  });
  await page.click('#play');
  await expect.poll(async () => (await seen(page)).includes(BLUE), PATIENT).toBe(true);
  const colours = await seen(page);
  const first = colours.indexOf(LIME);
  // The list may begin with what was there before the film had loaded, so it is read from the
  // first lime on.
  expect(colours.slice(first, first + 2)).toEqual([LIME, BLUE]);
});

test('a frame that is typed while the film plays is the one that shows', async () => {
  const page = await open('level', 2, '');
  await page.click('#play');
  await page.click('#frameNumber');
  const clicked = await page.inputValue('#frameNumber');
  // The number has to go on counting while its field has the focus, which shows that the film is
  // playing when the key comes.
  await expect.poll(() => page.inputValue('#frameNumber'), PATIENT).not.toBe(clicked);
  await page.keyboard.type('7');
  expect(await page.inputValue('#frameNumber')).toBe('7');
});

test('on a page that is hidden, playback still stops at the end of the output', async () => {
  const page = await open('level', 2, '');
  // With the loop on, the film would start again instead of stopping.
  await page.uncheck('#loop');
  await page.evaluate(() => {
    // A browser gives a hidden page no animation frames, so the callbacks are dropped here.
    // Playback has to find its end by other means.
    window.requestAnimationFrame = () => 0;
    Object.defineProperty(document, 'hidden', { value: true });
    document.dispatchEvent(new Event('visibilitychange'));
    document.getElementById('play')!.click();
  });
  // Two seconds at 30 frames are frames 0 to 59, so 59 is the last one of the output.
  await expect.poll(() => page.inputValue('#frameNumber'), PATIENT).toBe('59');
  // The last picture is seen for its time.
  await expect.poll(() => page.getAttribute('#play', 'aria-label'), PATIENT).toBe('재생');
});
