/** Cropping, painting away and sprite sheets, as a person uses them. */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, expect, test, vi } from 'vitest';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { answer, says, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture } from './support/films.ts';
import { inkOnStage } from './support/ink.ts';
import { onDisk, openServed } from './support/served-editor.ts';

// Films are encoded, cropped and loaded here, so a test may take up to five minutes.
vi.setConfig({ testTimeout: 300_000 });
const editor = serveEditor();
const files = filmFolder();
afterAll(files.dispose);
const workshop = createWorkshop();
afterAll(workshop.close);

/**
 * Needs a picked clip. The group comes first, since the tab is one of its own.
 */
async function openTransform(page: Page): Promise<void> {
  await page.click('[data-group="adjust"]');
  await page.click('[data-tab="transform"]');
}

/** Drags from one place of an element to another, both in fractions of it. */
async function drag(page: Page, selector: string, from: [number, number], to: [number, number]) {
  // The box is measured once, before the press. An element that changes its size under the drag,
  // as the crop's frame does, therefore doesn't shift the target.
  const { x, y, width, height } = (await page.locator(selector).boundingBox())!;
  await page.mouse.move(x + from[0] * width, y + from[1] * height);
  await page.mouse.down();
  await page.mouse.move(x + to[0] * width, y + to[1] * height, { steps: 8 });
  await page.mouse.up();
}

async function crop(page: Page): Promise<void> {
  await page.click('#cropOpen');
  await page.locator('#cropDialog[open]').waitFor();
  // The frame's upper left corner is pulled to half the width and 0.4 of the height. Of a film of
  // 320 by 180, what lies right of 160 and below 72 is left.
  await drag(page, '#cropRect', [0.005, 0.01], [0.5, 0.4]);
  await page.click('#cropApply');
  // The message comes when the new file is stored and the clip uses it, so callers can go on at
  // once. Making the file takes time, hence the two minutes.
  await page.getByText('자른 결과를 새 에셋으로 저장하고 클립을 바꿨습니다.').waitFor({ timeout: 120_000 });
}

test('what is left of a cropped film stays where it was, also after an undo and a redo', async () => {
  // The square reaches from 200 to 240 across and from 100 to 130 down. The crop keeps everything
  // beyond 160 and 72, so the square is whole before and after and can be compared.
  const square = 'drawbox=x=200:y=100:w=40:h=30:color=red:t=fill';
  files.ffmpeg(
    ...['-f', 'lavfi', '-i', `color=white:s=320x180:r=10:d=2,${square}`, '-pix_fmt', 'yuv420p', 'film.mp4'],
  );
  const page = await editor.open({ address: '?new' });
  await page.setInputFiles('#uploadAssets', files.path('film.mp4'));
  await page.locator('#assets [data-asset-id]').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '재생 위치(0.00초)에 배치' }).click();
  await openTransform(page);
  // The stage gets a moment to load and draw the film before its edges are measured.
  const settled = async () => {
    await page.waitForTimeout(1500);
    return (await inkOnStage(page)).edges;
  };
  const before = await settled();
  // Guards the comparisons below, which would mean little if hardly anything had been found on the
  // stage.
  expect(before[2] - before[0]).toBeGreaterThan(100);

  await crop(page);
  expect(await page.locator('#cropDialog').isVisible()).toBe(false);
  // A precision of -1 allows a difference of less than 5, which leaves room for rounding by the
  // crop and the encoder.
  const near = before.map((edge) => expect.closeTo(edge, -1));
  expect(await settled()).toEqual(near);
  await page.click('#undo');
  await page.click('#redo');
  expect(await settled()).toEqual(near);
  // The film and its cropped copy: the redo takes up the copy that is there and adds no third
  // asset.
  expect(await page.locator('#assets [data-asset-id]').count()).toBe(2);
});

test('a cropped film is the same to a project that is opened again', async () => {
  files.ffmpeg(...testPicture('10', 1, '96x64'), '-pix_fmt', 'yuv420p', 'small.mp4');
  // The group with its star is there for the folder check below, as the editor stores a picture
  // for a group.
  const project = {
    layers: [
      { id: 'film', src: 'film.mp4' },
      { id: 'group', group: true },
      { id: 'star', shape: { type: 'star' }, groupId: 'group', placement: { x: 500 } },
    ],
  };
  const service = await workshop.serve(
    workshop.write({ 'project.vimbrel': project, 'film.mp4': files.read('small.mp4') }, 'cropped'),
    { origins: [editor.address] },
  );
  // The files on disk may be read only after this, when the editor has written its last change.
  const saved = (page: Page) => page.locator('#save[data-autosave="saved"]').waitFor();
  const page = await openServed(editor, service);
  await page.locator('.layer-range[data-layer-id="film"]').press('Enter');
  await openTransform(page);
  await crop(page);
  await saved(page);
  // Kept to be compared with what the second page writes.
  const document = onDisk(service);
  // The whole old name stays in front, with its ending, and the new ending follows the mark for a
  // crop.
  expect(document.layers![0]!.src).toBe('film.mp4 (자름).mp4');
  await page.close();

  const again = await openServed(editor, service);
  // The editor keeps the picture of a group in a folder of its own, which is none of the library's.
  expect(readdirSync(join(service.root, 'media'))).toHaveLength(1);
  expect(await again.locator('#assets [data-asset-id]').count()).toBe(2);
  expect(await again.locator('#assets').textContent()).not.toContain('media');
  // Setting a marker and taking it back makes the second page write the project twice. The last
  // comparison thus looks at a file which that page wrote, and not at the one left by the first.
  await again.keyboard.press('m');
  await expect.poll(() => onDisk(service).markers).toHaveLength(1);
  await again.click('#undo');
  // The list may be missing or empty once the marker is gone.
  await expect.poll(() => onDisk(service).markers ?? []).toEqual([]);
  expect(onDisk(service)).toEqual(document);
});

test('keys that are pressed while somebody paints stay in the dialog', async () => {
  const page = await editor.open();
  await page.fill('#frameNumber', '60');
  await page.locator('.placement').first().click();
  await openTransform(page);
  await page.click('#brushMaskOpen');
  await page.locator('#brushMaskDialog[open]').waitFor();
  await drag(page, '#brushMaskCanvas', [0.3, 0.3], [0.7, 0.4]);
  // Undo becomes available once the stroke has been taken in; keys pressed earlier would test
  // nothing.
  await expect.poll(() => page.isEnabled('#brushMaskUndo')).toBe(true);
  await page.keyboard.press('Delete');
  await page.keyboard.press('Control+z');
  // There was one stroke, so a single Control+z leaves nothing to undo. Had the key gone to the
  // film's own history, the button would have stayed enabled.
  await expect.poll(() => page.isEnabled('#brushMaskUndo')).toBe(false);
  await page.keyboard.press('Escape');
  expect(await page.locator('#brushMaskDialog').isVisible()).toBe(false);
  // Delete was pressed while a clip was picked behind the dialog, and both clips are still on the
  // stage.
  expect(await page.locator('.placement').count()).toBe(2);
});

test('who leaves, or opens another project, while they paint is asked first', async () => {
  const page = await editor.open();
  await page.fill('#frameNumber', '60');
  await page.locator('.placement').first().click();
  await openTransform(page);
  await page.click('#brushMaskOpen');
  await page.locator('#brushMaskDialog[open]').waitFor();
  await drag(page, '#brushMaskCanvas', [0.3, 0.3], [0.7, 0.4]);
  await expect.poll(() => page.isEnabled('#brushMaskUndo')).toBe(true);
  const asked = page.waitForEvent('dialog');
  // Closing this way runs the page's `beforeunload` handlers and doesn't wait for the page to go.
  // The question is awaited through `asked`, whose wait had to start earlier, and dismissing it
  // keeps the page open.
  void page.close({ runBeforeUnload: true });
  await (await asked).dismiss();
  const buffer = Buffer.from(JSON.stringify({ layers: [] }));
  await page.setInputFiles('#load', { name: 'Next.json', mimeType: 'application/json', buffer });
  await answer(page, '취소');
  // The stroke has outlived both attempts, the closing and the other project.
  expect(await page.isEnabled('#brushMaskUndo')).toBe(true);

  await page.click('#brushMaskCancel');
  // The same file again: with the painting cancelled, it opens without a question.
  await page.setInputFiles('#load', { name: 'Next.json', mimeType: 'application/json', buffer });
  await says(page, '"Next" 프로젝트를 열었습니다.');
});

test('chosen frames become a sprite on the timeline', async () => {
  files.ffmpeg(...testPicture('5', 2, '64x48'), 'walk_%02d.png');
  const page = await editor.open({ address: '?new' });
  // The pictures are numbered from 01 to 10, so `at + 1` turns the index into the name's number.
  const frames = Array.from({ length: 10 }, (_, at) => `walk_${String(at + 1).padStart(2, '0')}.png`);
  await page.click('#frameNumber');
  // The playhead is at frame 2 when the files are chosen. The 0 that follows makes it 20 while the
  // sprite is still being made.
  await page.keyboard.press('2');
  await page.setInputFiles('#spriteFrameFiles', frames.map(files.path));
  // Who types meanwhile goes on, and what they have chosen comes where they were.
  await page.keyboard.press('0');
  await page.getByText('프레임 10장으로 스프라이트를 만들었습니다.').waitFor();
  expect(await page.inputValue('#frameNumber:focus')).toBe('20');
  // Frame 2 at 30 frames a second is 2 / 30, or 0.07 seconds. Frame 20 would have given 0.67.
  expect(await page.locator('.timeline-bar').getAttribute('aria-label')).toContain(' 0.07초 – ');
  await page.locator('.placement').click();
  await openTransform(page);
  const grid = ['#spriteColumns', '#spriteRows', '#spriteCount'];
  // Ten frames fill four columns and three rows, which have twelve cells. The count is kept apart
  // so that the two empty cells are not shown.
  expect(await Promise.all(grid.map((id) => page.inputValue(id)))).toEqual(['4', '3', '10']);
  // Strokes would lie on other cells than the one that shows.
  expect(await page.isDisabled('#brushMaskOpen')).toBe(true);
  await page.click('#undo');
  await page.locator('.placement').waitFor({ state: 'detached' });
  // One undo took everything back, so making the sprite is a single step in the history.
  expect(await page.isDisabled('#undo')).toBe(true);
});
