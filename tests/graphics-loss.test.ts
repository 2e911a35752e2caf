/** The graphics card is taken from the editor, as after a fault of its driver. */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { type EditorSite, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture } from './support/films.ts';
import { openServed } from './support/served-editor.ts';

/** A browser each: for a while it remembers a card that has failed. */
const editors = [serveEditor(), serveEditor()] as const;
const workshop = createWorkshop();
const films = filmFolder();
afterAll(async () => {
  films.dispose();
  await workshop.close();
});

/**
 * Makes a film of the given length, wraps it into a project with that one layer, and opens it from
 * a service that admits this editor's address. The picker for saving is deleted before the page
 * starts, so an export arrives as a download that the test can catch.
 */
async function openFilm(editor: EditorSite, name: string, seconds: number): Promise<Page> {
  films.ffmpeg(...testPicture('30', seconds), '-pix_fmt', 'yuv420p', `${name}.mp4`);
  const layers = [{ id: 'film', src: 'media/film.mp4', timing: { start: 0, end: seconds } }];
  const document = { width: 160, height: 90, layers, output: { start: 0, end: seconds } };
  const files = { 'project.vimbrel': document, 'media/film.mp4': films.read(`${name}.mp4`) };
  const service = await workshop.serve(workshop.write(files, name), { origins: [editor.address] });
  return openServed(editor, service, { before: 'delete window.showSaveFilePicker;' });
}

/**
 * Kills the browser's graphics process outright. The process list comes from the browser as a
 * whole, so every page in it is hit, and the browser has to run on the same machine as the test.
 */
async function loseGraphics(page: Page): Promise<void> {
  const client = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await client.send('SystemInfo.getProcessInfo');
  for (const { type, id } of processInfo) if (type === 'GPU') process.kill(id, 'SIGKILL');
  await client.detach();
}

/** The colours in the middle of the stage. */
const seen = (page: Page) =>
  page.evaluate(() => {
    const stage = document.querySelector<HTMLCanvasElement>('.gl-preview')!;
    // Shrinks the middle eighth of the stage to 8 by 8 pixels and joins their values to one text,
    // which can be compared as a whole.
    const context = new OffscreenCanvas(8, 8).getContext('2d')!;
    const [width, height] = [stage.width / 8, stage.height / 8];
    context.drawImage(stage, 3.5 * width, 3.5 * height, width, height, 0, 0, 8, 8);
    return context.getImageData(0, 0, 8, 8).data.join();
  });

test('the stage shows its film again after each loss, and says what helps while it can not', async () => {
  const page = await openFilm(editors[0], 'stands', 1);
  // A blank or black stage has no value of 10 or more right before a 255, so this waits for real
  // colours.
  await expect.poll(() => seen(page)).toMatch(/[1-9]\d,255/);
  const before = await seen(page);
  await loseGraphics(page);
  // The picture has to be seen to go first; otherwise the next check could pass before the loss
  // had reached the stage.
  await expect.poll(() => seen(page)).not.toBe(before);
  await expect.poll(() => seen(page)).toBe(before);
  await loseGraphics(page);
  await page.getByText('작업을 저장하고 페이지를 새로 고치세요.').waitFor();
  // The browser trusts the card again once somebody opens a page.
  await (await page.context().newPage()).goto(`${editors[0].address}/edit/`);
  await expect.poll(() => seen(page)).toBe(before);
});

test('an export during which the graphics card is lost has every picture', async () => {
  const page = await openFilm(editors[1], 'runs', 5);
  await page.click('#render');
  await page.check('input[value=mp4]');
  await page.click('#exportStart');
  // Five seconds at 30 fps make 150 pictures. At least one is done here, so the loss falls into a
  // running export.
  await page.locator('#renderStatus', { hasText: /[1-9]\d*\/150/ }).waitFor();
  await loseGraphics(page);
  // Listens before clicking, as a quick download could otherwise be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('#savedFile')]);
  films.write('export.mp4', [readFileSync(await download.path())]);
  const pictures = films.pictures('export.mp4');
  // The count alone would accept a picture repeated in place of a lost one; the set shows that all
  // 150 differ.
  expect([pictures.length, new Set(pictures).size]).toEqual([150, 150]);
});
