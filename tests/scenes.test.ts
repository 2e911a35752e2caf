/*
 * Takes one scene of a small film through its life in the editor: clips are registered to it, it
 * is moved along the timeline, shown alone, stored in the library and exported as a video. The
 * project is built in memory and loaded through the file input. A single test does all this on one
 * page, so each step relies on the state left by the one before, above all on the scene's place
 * after the move.
 */
import type { Page } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { serveEditor } from './support/editor.ts';
import { filmFolder, testPicture } from './support/films.ts';

const editor = serveEditor();
const films = filmFolder();
afterAll(films.dispose);
const PATIENT = { timeout: 30_000 };

function project(): string {
  films.ffmpeg(...testPicture('1', 1), '-frames:v', '1', 'card.png');
  // The picture is written into the document itself, so the project is a single file with no media
  // beside it.
  const src = `data:image/png;base64,${Buffer.from(films.read('card.png')).toString('base64')}`;
  const clip = (id: string, start: number, end: number) => ({
    ...{ id, name: id, trackId: id, src, dimensions: { width: 160, height: 90 } },
    timing: { start, end },
  });
  return JSON.stringify({
    version: 2,
    ...{ width: 160, height: 90, durationInFrames: 300 },
    layers: [clip('a', 1, 4), clip('b', 5, 9)],
    scenes: [{ id: 'one', name: 'One', start: 1, end: 4 }],
  });
}

const bar = (page: Page) => page.locator('[data-scene-id="one"]');
/**
 * The entry must match exactly, because a menu item whose name merely contains the text would
 * otherwise fit too.
 */
const choose = async (page: Page, entry: string) => {
  await bar(page).click({ button: 'right' });
  await page.getByRole('menuitem', { name: entry, exact: true }).click();
};

test('a scene takes its clips in and along, joins the library, and leaves as a film of its length', async () => {
  const page = await editor.open();
  const buffer = Buffer.from(project());
  await page.setInputFiles('#load', { name: 'scenes.json', mimeType: 'application/json', buffer });
  await expect.poll(() => page.textContent('#status'), PATIENT).toContain('scenes.json');
  await choose(page, '영역 클립 등록');
  const clip = page.locator('.layer-range[data-layer-id="a"]');
  await clip.and(page.locator('.scene-member')).waitFor();

  // What is made while it is shown alone is part of it, and takes what is typed.
  await bar(page).click();
  await page.click('[data-asset-tab="tools"]');
  await page.getByLabel('텍스트 박스 추가').click();
  await page.locator('.inline-text-edit:focus').waitFor();
  await page.keyboard.type('Hello');
  await page.keyboard.press('Escape');
  await page.locator('.layer-range.scene-member', { hasText: 'Hello' }).waitFor();
  await page.click('[data-asset-tab="files"]');
  await page.locator('[data-scene-all]').click();

  const { x, y, width } = (await bar(page).boundingBox())!;
  // The scene lasts from 1 to 4, so a third of its bar is one second.
  const second = width / 3;
  const before = (await clip.boundingBox())!.x;
  // Taken hold of one second in and let go at three, the scene moves by two seconds: 1–4 becomes
  // 3–6.
  await page.mouse.move(x + second, y + 10);
  await page.mouse.down();
  await page.keyboard.down('Alt');
  await page.mouse.move(x + 3 * second, y + 10, { steps: 4 });
  await page.mouse.up();
  await page.keyboard.up('Alt');
  expect((await bar(page).getAttribute('title'))!).toBe('One (3.00–6.00s)');
  // The precision of -1 allows a difference of just under 5 pixels, enough for rounding to frames
  // and pixels.
  expect((await clip.boundingBox())!.x - before).toBeCloseTo(2 * second, -1);

  // Selected, it is all that the timeline shows.
  await bar(page).click();
  // The scene at 3–6 now overlaps clip b at 5–9. That b disappears all the same shows that
  // membership decides, not time.
  await page.locator('.layer-range[data-layer-id="b"]').waitFor({ state: 'detached' });
  await page.locator('[data-scene-all]').click();
  await page.locator('.layer-range[data-layer-id="b"]').waitFor();

  await choose(page, '씬 에셋으로 저장');
  await page.locator('#assets', { hasText: 'One.scene' }).waitFor();

  // Without the picker the export arrives as a download, which the test can catch and probe.
  await page.evaluate(() => Reflect.deleteProperty(window, 'showSaveFilePicker'));
  const [download] = await Promise.all([
    page.waitForEvent('download', PATIENT),
    choose(page, '씬 영상 내보내기'),
  ]);
  expect(download.suggestedFilename()).toBe('One.mp4');
  await download.saveAs(films.path('One.mp4'));
  const [stream] = films.probe('One.mp4').streams;
  // Three seconds at 30 frames each make 90; the whole film would have 300.
  expect(stream).toMatchObject({ codec_name: 'h264', nb_read_frames: '90' });
});
