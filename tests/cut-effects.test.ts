/** Cutting clips with effects on them, in the built editor. */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import { says, serveEditor } from './support/editor.ts';
import { exportedFrame } from './support/exported-frame.ts';
import { filmFolder, testPicture } from './support/films.ts';
import { openServed } from './support/served-editor.ts';

const editor = serveEditor();
const bench = createToolbench();
const films = filmFolder();

beforeAll(bench.listen);
// As long as the clip below, 4 seconds, and half as wide and high as the canvas.
beforeAll(() => films.ffmpeg(...testPicture('30', 4, '320x180'), '-pix_fmt', 'yuv420p', 'film.mp4'));
afterAll(bench.close);
afterAll(films.dispose);

/**
 * The zoom spans the whole clip and the entrance its first second, so a cut at half a second goes
 * through both.
 */
const effects = [
  { at: 0, duration: 4, effect: { preset: 'zoom', zoomTo: 1.5, curve: 'smooth' } },
  { at: 0, duration: 1, effect: { preset: 'enter', transitionMotion: 'pop' } },
];
const timing = { start: 0, end: 4 };
const project = {
  ...{ width: 640, height: 360 },
  layers: [
    { id: 'film', name: 'film', src: 'media/film.mp4', timing, effects, video: { duration: 4, loop: false } },
    { id: 'title', name: 'title', text: { content: 'Title' }, timing, effects },
  ],
};

/**
 * The number takes effect with Enter, not while it is filled in.
 */
async function seek(page: Page, frame: number): Promise<void> {
  await page.fill('#frameNumber', String(frame));
  await page.keyboard.press('Enter');
}

const labels = (page: Page, bars: string) =>
  page.locator(bars).evaluateAll((found) => found.map((bar) => bar.getAttribute('aria-label')!));

test('a film and a title that are cut in three look as before, and each part takes its effects along', async () => {
  const files = { 'project.vimbrel': project, 'media/film.mp4': films.read('film.mp4') };
  const page = await openServed(editor, await bench.open(files, 'cuts', { origins: [editor.address] }));
  // Lies in the middle part of the later cuts at frames 15 and 60, after the entrance and during
  // the zoom. A zoom that started anew in each part would change this picture.
  await seek(page, 50);
  const before = await exportedFrame(page);
  for (const name of ['film', 'title']) {
    await page.locator('.layer-range', { hasText: name }).click({ position: { x: 60, y: 6 } });
    // The first cut goes through the entrance. After it the second part is selected.
    for (const at of [15, 60]) {
      await seek(page, at);
      await page.click('[data-menu="edit"]');
      await page.getByRole('menuitem', { name: '재생 위치에서 분할' }).click();
      await says(page, '재생 위치에서 클립을 나눴습니다.');
    }
  }
  await seek(page, 50);
  // Compares the exported pictures byte by byte, so the smallest shift in either clip fails.
  expect((await exportedFrame(page)).equals(before)).toBe(true);

  // Frame 60 is at 2 seconds, so the last part runs from there to 4 and keeps 2 seconds of the
  // zoom.
  const last = page.locator('.layer-range[aria-label*="2초 – 4초"]', { hasText: 'film' });
  await last.dblclick();
  await expect.poll(() => labels(page, '.effect-range')).toContain('스케일 2초 동안 (2초 – 4초)');
  // Half the width of a clip of 2 seconds is 1 second. Dragged that far, it lies at 3 to 5
  // seconds, and its effect has to come along.
  const { x, y, width, height } = (await last.boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width, y + height / 2, { steps: 5 });
  await page.mouse.up();
  await expect.poll(() => labels(page, '.effect-range')).toContain('스케일 2초 동안 (3초 – 5초)');
  await page.locator('.effect-range[aria-label*="3초 – 5초"]').click();
  // The rest of the zoom starts at the size that the whole one had reached at the cut, not at 100
  // again.
  await page.click('#ownEffect');
  // Half of the way of a smooth zoom from 100 to 150 %.
  await expect.poll(() => page.inputValue('#zoomFrom')).toBe('126');
});
