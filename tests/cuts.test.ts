/** A film with its sound and a counting title are cut by hand, and what is exported stays the same. */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { importFiles, says, serveEditor } from './support/editor.ts';
import { filmFolder } from './support/films.ts';

// A test exports four times, and each export may take up to two minutes.
vi.setConfig({ testTimeout: 300_000 });
const editor = serveEditor();
const files = filmFolder();
afterAll(files.dispose);

beforeAll(() => {
  // No two pictures are alike, and no two moments of the sound.
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=24:d=4'];
  // The pitch rises from 200 Hz by 180 Hz a second, to 920 Hz at the end, so a piece of sound that
  // is shifted or repeated differs from the original.
  const sound = ['-f', 'lavfi', '-i', "aevalsrc='0.4*sin(2*PI*(200*t+90*t*t))':s=48000:d=4"];
  files.ffmpeg(...picture, ...sound, '-c:v', 'libx264', '-pix_fmt', 'yuv420p', '-c:a', 'aac', 'film.mp4');
});

/**
 * After a cut several bars have the same name, so callers take the first.
 */
const bar = (page: Page, name: string) =>
  page.locator('.timeline-bar[data-range-id="display"]', { hasText: name });

async function seek(page: Page, frame: number): Promise<void> {
  await page.fill('#frameNumber', String(frame));
  await page.press('#frameNumber', 'Enter');
  // Fails if the editor puts another number into the field than the one asked for.
  await expect.poll(() => page.inputValue('#frameNumber')).toBe(String(frame));
}

async function placeAtStart(page: Page, name: string): Promise<void> {
  const from = (await page.locator(`#assets [aria-label$=": ${name}"]`).boundingBox())!;
  // The whole text has to match, or the tick of 10 seconds would be found as well.
  const start = page.locator('.timeline-ruler .tick', { hasText: /^0초$/ });
  await page.mouse.move(from.x + 20, from.y + 20);
  await page.mouse.down();
  await page.mouse.move(from.x + 30, from.y + 30, { steps: 3 });
  // Measured while the drag is under way, so a layout that changes with it is already taken into
  // account.
  const to = (await start.boundingBox())!;
  await page.mouse.move(to.x - 5, to.y + 4, { steps: 3 });
  await page.mouse.move(to.x, to.y + 4);
  await page.mouse.up();
}

/**
 * Cuts the clip that is selected, so callers click its bar first. They go from left to right,
 * because the later part is the selected one after a cut.
 */
async function cut(page: Page, frame: number): Promise<void> {
  await seek(page, frame);
  await page.click('[data-menu="edit"]');
  await page.getByRole('menuitem', { name: /^재생 위치에서 분할/ }).click();
  await says(page, '재생 위치에서 클립을 나눴습니다.');
}

async function exported(page: Page, format: 'mp4' | 'wav', name: string): Promise<void> {
  await page.click('#render');
  await page.check(`input[value=${format}]`);
  const saved = page.locator('#savedFile');
  // The link keeps the file of the export before. Only a changed address tells that the new one is
  // ready; at first there is none.
  const last = await saved.getAttribute('href');
  await page.click('#exportStart');
  await expect.poll(() => saved.getAttribute('href'), { timeout: 120_000 }).not.toBe(last);
  // The wait for the download begins before the click, so the event can't be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), saved.click()]);
  await file.saveAs(files.path(name));
  await page.keyboard.press('Escape');
}

// The film's own rate is 24.
test.each([25, 60])('cuts change no frame and no sample of an export at %i fps', async (fps) => {
  // The count runs for 3 seconds, so both cuts of the title, at about 0.9 and 2.1 seconds, fall
  // into it.
  const count = { to: 1000, timing: 'custom', duration: 3 };
  const text = { content: 'Sold 1,000', fontSize: 14, count, reveal: 'chars' };
  const project = {
    ...{ width: 320, height: 180, fps, duration: 4 },
    // Above the film, which fills four fifths of the canvas.
    layers: [{ id: 'title', name: 'title', text, timing: { start: 0, end: 4 }, placement: { y: -80 } }],
  };
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify(project))}`,
    before: 'delete window.showSaveFilePicker;',
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  await importFiles(page, files.path('film.mp4'));
  await says(page, '에셋을 가져왔습니다.');
  await placeAtStart(page, 'film.mp4');
  await bar(page, 'film').first().waitFor({ timeout: 15_000 });
  await exported(page, 'mp4', 'whole.mp4');
  await exported(page, 'wav', 'whole.wav');

  await bar(page, 'film').first().click();
  // At 25 fps this is frame 33, at 1.32 seconds, where the film is at picture 31.68. The cut falls
  // between two pictures of the film, and so does the next one, at frame 66.
  await cut(page, Math.round(1.3 * fps));
  await cut(page, Math.round(2.6 * fps) + 1);
  await bar(page, 'title').first().click();
  await cut(page, Math.round(0.9 * fps));
  await cut(page, Math.round(2.1 * fps));
  await exported(page, 'mp4', 'cut.mp4');
  await exported(page, 'wav', 'cut.wav');

  expect(files.pictures('cut.mp4')).toEqual(files.pictures('whole.mp4'));
  // The sound has to be the same to the byte. Comparing to a boolean keeps a failure from printing
  // both files.
  expect(Buffer.from(files.read('cut.wav')).equals(files.read('whole.wav'))).toBe(true);
});
