/** How texts and shapes are painted: by the panels, in the file, and in the exported frame. */
import type { Page } from 'playwright';
import { afterAll, expect, test, vi } from 'vitest';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { says, serveEditor } from './support/editor.ts';
import { exportedFrame } from './support/exported-frame.ts';
import { onDisk, openServed } from './support/served-editor.ts';

// Holds for every test of the file, as one of them exports frames twice. Saves are awaited with
// shorter limits of their own, so one that fails to arrive is reported much earlier.
vi.setConfig({ testTimeout: 300_000 });
const editor = serveEditor();
const workshop = createWorkshop();
afterAll(workshop.close);

/** The colour in the middle of a picture. */
function middleOf(page: Page, picture: Buffer): Promise<number[]> {
  // Draws the picture onto a canvas of a single pixel, shifted by half its size, so that its
  // centre falls on that pixel: 1280 by 720 is drawn at -640, -360. The bytes travel as base64
  // because the page receives arguments as plain data.
  return page.evaluate(async (data) => {
    const image = new Image();
    image.src = `data:image/png;base64,${data}`;
    await image.decode();
    const context = new OffscreenCanvas(1, 1).getContext('2d')!;
    context.drawImage(image, -image.width / 2, -image.height / 2);
    return Array.from(context.getImageData(0, 0, 1, 1).data);
  }, picture.toString('base64'));
}

// The rectangle covers the middle of the frame and the word stands 220 below it, so the middle
// pixel shows the rectangle's fill alone. That colour is read from an exported frame before and
// after the page is loaded anew.
test('what the panel says is what the frame shows, after undo and a reload too', async () => {
  const clips = [
    { id: 'card', shape: { type: 'rectangle', width: 400, height: 300 }, timing: { start: 0, end: 2 } },
    {
      id: 'word',
      text: { content: '안녕', fontSize: 90 },
      placement: { y: 220 },
      timing: { start: 0, end: 2 },
    },
  ];
  const root = workshop.write({ 'project.vimbrel': { width: 1280, height: 720, layers: clips } }, 'painted');
  const service = await workshop.serve(root, { origins: [editor.address] });
  const page = await openServed(editor, service);
  const onDiskNow = (id: string) => onDisk(service).layers!.find((clip) => clip.id === id)!;
  // Clips are found by the label on the timeline. The rectangle has no name, so it is looked for
  // under the Korean word for a shape.
  const openPanel = async (clip: string, tab: string) => {
    await page.locator('.layer-range', { hasText: clip }).click();
    await page.click('[data-group="basic"]');
    await page.click(`[data-tab="${tab}"]`);
  };
  const saved = (check: () => void) => vi.waitFor(check, { timeout: 30_000 });

  await openPanel('도형', 'shape');
  await page.locator('summary', { hasText: '겹쳐 칠하기' }).locator('visible=true').click();
  await page.click('#shapeFillAdd');
  const row = page.locator('#shapeFills .list-row');
  await row.getByLabel('채우기 유형 1').selectOption('solid');
  await row.getByLabel('불투명도 1').fill('1');
  // Four colours follow each other as they do when somebody drags through a colour picker. The
  // last must win in the file and in the frame, where #cc2200 is 204, 34, 0.
  for (const shade of ['11', '55', '99', 'cc'])
    await row.getByLabel('색 1', { exact: true }).fill(`#${shade}2200`);
  await saved(() => {
    expect(onDiskNow('card').shape!.paint!.fills).toMatchObject([
      { type: 'solid', color: '#cc2200', opacity: 1 },
    ]);
  });
  expect(await middleOf(page, await exportedFrame(page))).toEqual([204, 34, 0, 255]);

  // A short word takes as much of a warp as its letters have room for.
  await openPanel('안녕', 'text');
  await page.click('#wordArtPresets [data-look="circle"]');
  await saved(() => expect(onDiskNow('word').text).toMatchObject({ warp: 'circle', color: '#fff2ad' }));
  expect(onDiskNow('word').text!.warpBend).toBeLessThan(40);
  await page.click('#undo');
  await saved(() => expect(onDiskNow('word').text!.warp).toBe('none'));

  await page.reload();
  // A reloaded page exists before its project does. Without this wait the panel would be opened
  // while there are no clips to click.
  await page.waitForFunction(() => window.loading.some(({ phase }) => phase === 'ready'));
  await openPanel('도형', 'shape');
  expect(await row.getByLabel('색 1', { exact: true }).inputValue()).toBe('#cc2200');
  expect(await middleOf(page, await exportedFrame(page))).toEqual([204, 34, 0, 255]);
});

// The look of the first caption is handed to the other two of its track. Their words, and the
// number that each counts to, must stay their own.
test('the other texts of a track get the look of one, and whose words that cuts off is told', async () => {
  // Captions last one second each and follow one another. Their boxes are equally large, so
  // whether the words still fit after the change depends on the length of the text.
  const caption = (id: string, start: number, content: string, fontSize: number) => ({
    ...{ id, trackId: 'captions', timing: { start, end: start + 1 } },
    text: { content, fontSize, box: { width: 400, height: 100 } },
  });
  const lead = caption('lead', 0, '4 soups', 48);
  const layers = [
    { ...lead, text: { ...lead.text, count: { to: 4 } } },
    caption('short', 1, '12 beans', 20),
    caption('long', 2, 'Two onions and a lemon', 20),
  ];
  const root = workshop.write({ 'project.vimbrel': { layers, tracks: [{ id: 'captions' }] } }, 'captions');
  const service = await workshop.serve(root, { origins: [editor.address] });
  const page = await openServed(editor, service);
  await page.locator('.layer-range', { hasText: 'soups' }).click();
  await page.click('[data-group="basic"]');
  await page.locator('summary', { hasText: '현재 트랙의' }).click();
  await page.check('[data-share="size"]');
  await page.check('[data-share="reveal"]');
  await page.click('#textShareApply');
  // Two boxes were changed, and one of them is reported as cut off: at size 48 the sentence about
  // onions needs more than 400 by 100, while "12 beans" fits.
  await says(page, '텍스트 박스 2개에 적용했습니다. 실행 취소로 되돌릴 수 있습니다. 그중 1개는 문구가');
  await vi.waitFor(
    () => expect(onDisk(service).layers!.map(({ text }) => text!.fontSize)).toEqual([48, 48, 48]),
    { timeout: 30_000 },
  );
  // Each counts to its own number.
  expect(onDisk(service).layers![1]!.text!.count!.to).toBe(12);
});
