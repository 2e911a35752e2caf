/*
 * Tries the editor's workspace in a real browser: the sizes of its panes, its theme, its panels in
 * windows of their own, and the language of its pages. The tests share one served editor, and each
 * opens the pages it needs. Two pages opened in the same context share their storage, which is how
 * a test finds out whether something is remembered. A panel sent to a popup leaves the main page
 * until it is docked or its window closes, so tests follow it from one page to the other.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { dockPanel, says, serveEditor } from './support/editor.ts';

const editor = serveEditor();

/**
 * Takes any page, so it measures in a popup too. An element that isn't visible has no box, and the
 * test then fails on the null.
 */
const box = async (page: Page, selector: string) => (await page.locator(selector).boundingBox())!;
const sizes = async (page: Page) => ({
  assets: Math.round((await box(page, '#assetPane')).width),
  inspector: Math.round((await box(page, '#inspector')).width),
  timeline: Math.round((await box(page, '.timeline-card')).height),
});

/**
 * Grabs the element at its centre and moves in three steps, so the page sees the pointer on its
 * way and not just at the end.
 */
async function drag(page: Page, selector: string, dx: number, dy: number): Promise<void> {
  const { x, y, width, height } = await box(page, selector);
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 3 });
  await page.mouse.up();
}

test('panes follow their dividers, by pointer and keys, and keep their sizes', async () => {
  const context = await editor.newContext();
  const page = await editor.open({}, context);
  const before = await sizes(page);
  await drag(page, '#sidebarDivider', -60, 0);
  await drag(page, '#timelineDivider', 0, 80);
  await page.focus('#assetDivider');
  await page.keyboard.press('ArrowRight');
  const after = await sizes(page);
  // The inspector grows as its divider goes left, and the timeline shrinks as its own goes down.
  // An arrow key moves exactly 16 pixels; the pointer may be off by less than 5.
  expect(after).toEqual({
    assets: before.assets + 16,
    inspector: expect.closeTo(before.inspector + 60, -1),
    timeline: expect.closeTo(before.timeline - 80, -1),
  });

  // A second page of the same context can know these sizes only from what the first has stored.
  expect(await sizes(await editor.open({}, context))).toEqual(after);
  await page.dblclick('#sidebarDivider');
  expect((await sizes(page)).inspector).toBe(before.inspector);
});

test('the theme switches, in every window, and stays', async () => {
  const context = await editor.newContext();
  const page = await editor.open({}, context);
  const panelColor = (shown: Page) =>
    shown.evaluate(() => getComputedStyle(document.querySelector('.timeline-card')!).backgroundColor);
  // The wait for the popup starts together with the click; begun afterwards, it could miss a
  // window that opens at once.
  const [popup] = await Promise.all([
    page.waitForEvent('popup'),
    page.click('.timeline-card > .panel-window-action'),
  ]);
  const before = await panelColor(popup);
  await page.click('#themeToggle');
  const chosen = await page.evaluate(() => document.documentElement.dataset.theme);
  // The popup is a document of its own, so its change of colour is polled and not expected at
  // once.
  await expect.poll(() => panelColor(popup)).not.toBe(before);
  const after = await panelColor(popup);

  const again = await editor.open({}, context);
  expect(await again.evaluate(() => document.documentElement.dataset.theme)).toBe(chosen);
  expect(await panelColor(again)).toBe(after);
});

test('the timeline works in a window of its own, and leaves its room to the stage', async () => {
  const page = await editor.open();
  const stage = (await box(page, '#stage')).height;
  const [popup] = await Promise.all([
    page.waitForEvent('popup'),
    page.click('.timeline-card > .panel-window-action'),
  ]);
  // The card is moved and not copied, so the main page has none while the popup is open.
  expect(await page.locator('.timeline-card').count()).toBe(0);
  expect((await box(page, '#stage')).height).toBeGreaterThan(stage + 100);

  const names = async () => Math.round((await box(popup, '#timelineNames')).width);
  const width = await names();
  await popup.focus('#namesDivider');
  await popup.keyboard.press('ArrowRight');
  expect(await names()).toBe(width + 16);
  await drag(popup, '#namesDivider', 30, 0);
  // The key gave 16 and the pointer adds 30, which makes 46; the limit of 36 leaves 10 pixels for
  // inexact dragging.
  expect(await names()).toBeGreaterThan(width + 36);
  // The names had grown for a wide window; in one of 400 pixels they have to give way.
  await popup.setViewportSize({ width: 400, height: 300 });
  // The clips keep more than half of it.
  await expect.poll(names).toBeLessThan(190);

  await dockPanel(popup);
  expect((await box(page, '#stage')).height).toBe(stage);
  // The divider sits inside the card, so finding exactly one in the workspace shows that the card
  // came back with its parts.
  expect(await page.locator('.workspace > .timeline-card #namesDivider').count()).toBe(1);
});

test("a project is saved from a panel's own window, and goes on being saved when that has closed", async () => {
  // As the browser refuses its dialogs to a window where nobody has pressed anything.
  const before = `window.showSaveFilePicker = async () => { throw new DOMException('', 'SecurityError'); }`;
  // The main page's own file dialog fails from the start, so a save can succeed only through the
  // popup's or with a file chosen earlier.
  const page = await editor.open({ before });
  const [popup] = await Promise.all([
    page.waitForEvent('popup'),
    page.click('.timeline-card > .panel-window-action'),
  ]);
  // A test can't operate the system's dialog, so the popup's is replaced by one that gives a file
  // in the browser's private storage.
  await popup.evaluate(() => {
    const choose = async () =>
      (await navigator.storage.getDirectory()).getFileHandle('film.vbrv', { create: true });
    Object.assign(window, { showSaveFilePicker: choose });
  });
  await popup.keyboard.press('Control+s');
  await says(page, '"film.vbrv"에 저장했습니다.');
  await dockPanel(popup);

  // A change is made after the popup has closed. Saving it has to use the file already chosen, as
  // asking again in this page would fail.
  await page.locator('.timeline-bar').first().click();
  await page.keyboard.press('Delete');
  await says(page, '삭제했습니다.');
  await page.keyboard.press('Control+s');
  await says(page, '"film.vbrv"에 저장했습니다.');
});

test("what is typed in a panel's own window is kept when that closes, and can be undone", async () => {
  const page = await editor.open();
  await page.locator('.timeline-bar').first().click();
  await page.click('[data-group="basic"]');
  const before = await page.inputValue('#x');
  const [popup] = await Promise.all([
    page.waitForEvent('popup'),
    page.click('#inspector > .panel-window-action'),
  ]);
  // Three clicks select the whole number, so what is typed replaces it and isn't added to it.
  await popup.click('#x', { clickCount: 3 });
  await popup.keyboard.type('77');
  // The window closes with the cursor still in the field, before Enter or a change of focus could
  // have confirmed the value.
  await popup.close();
  await expect.poll(() => page.locator('#inspector #x').count()).toBe(1);
  expect(await page.inputValue('#x')).toBe('77');
  // One step back restores the old number, so the typing counts as a single change.
  await page.click('#undo');
  await expect.poll(() => page.inputValue('#x')).toBe(before);
});

// The markup is fetched without a browser, so the language has to be in the page as served and not
// put there by a script.
test.each([
  ['', 'ko', '내보내기'],
  ['en/', 'en', 'Export'],
  ['ja/', 'ja', '書き出す'],
])('the page at /%sedit/ speaks its language', async (path, language, text) => {
  const page = await (await fetch(`${editor.address}/${path}edit/`)).text();
  expect(page).toContain(`<html lang="${language}"`);
  expect(page).toMatch(new RegExp(`<button[^>]* id="render"[^>]*>${text}`));
});
