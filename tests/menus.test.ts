/*
 * Drives the editor in a browser through its menus, shortcuts and pointer, and checks what a
 * person would notice: the bars in the timeline, the focus, the status line and the play button.
 * The tests share one served editor, and each opens a page of its own, with the demo project or
 * with one passed in the address. The small helpers take the page as an argument, so they work
 * just as well on a panel that has its own window. Checks that read at once follow actions that
 * take effect directly, while slower ones are polled.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { says, serveEditor } from './support/editor.ts';

const editor = serveEditor();

/**
 * Effects have bars as well; this range alone stands for the clip itself, so counting these counts
 * clips.
 */
const bars = (page: Page) => page.locator('.timeline-bar[data-range-id="display"]');
/**
 * Gives undefined when the focus is on something that belongs to no clip, which is how a lost
 * focus shows.
 */
const focused = (page: Page) => page.evaluate(() => (document.activeElement as HTMLElement).dataset.layerId);
const message = (page: Page) => page.locator('#status').textContent();
/**
 * The whole name has to match, with the shortcut if the entry shows one, as in '삭제 Delete'.
 */
const entry = (page: Page, name: string) => page.getByRole('menuitem', { name, exact: true });

/** The menu of the dog's clip, by keys alone. */
async function openClipMenu(page: Page): Promise<void> {
  await bars(page).first().focus();
  await page.keyboard.press('ContextMenu');
  await entry(page, '이름 변경').waitFor();
}

test('the keyboard alone names, copies and deletes a clip, and never loses its place', async () => {
  const page = await editor.open();
  // Copying acts on the clip from now on, not on the asset.
  await page.locator('#assets [data-asset-id]').first().click();
  await bars(page).first().focus();
  await page.keyboard.press('Enter');
  await openClipMenu(page);
  await page.keyboard.press('Enter');
  await page.keyboard.type('One dog');
  await page.keyboard.press('Enter');
  expect(await message(page)).toContain('"One dog"');
  expect(await focused(page)).toBe('demo-dog');

  await page.keyboard.press('Control+c');
  await page.keyboard.press('Control+v');
  // Two clips are there at first, so the pasted one is the third and the duplicate below the
  // fourth.
  await expect.poll(() => bars(page).count()).toBe(3);
  const pasted = await focused(page);
  expect(pasted).not.toBe('demo-dog');
  await page.keyboard.press('Control+d');
  expect(await bars(page).count()).toBe(4);
  // What lies behind a dialog is safe.
  await page.locator('#openAbout').dispatchEvent('click');
  await page.keyboard.press('Delete');
  await page.keyboard.press('Escape');
  expect(await bars(page).count()).toBe(4);
  await page.keyboard.press('Delete');
  // The same key works once the dialog is closed, so the count of 4 above was due to the dialog
  // and not to a missing selection.
  expect(await bars(page).count()).toBe(3);
  expect(await focused(page)).toBeDefined();

  // Space plays while a bar has the focus, and again stops.
  await page.keyboard.press('Space');
  await expect.poll(() => page.locator('#play').textContent()).toBe('일시정지');
  await page.keyboard.press('Space');
  await expect.poll(() => page.locator('#play').textContent()).toBe('재생');
});

test('the keys that save do so at once while a menu is open', async () => {
  // Without the picker the page saves by a download, which the test can wait for.
  const page = await editor.open({ before: 'delete window.showSaveFilePicker' });
  await openClipMenu(page);
  await Promise.all([page.waitForEvent('download', { timeout: 8000 }), page.keyboard.press('Control+s')]);
});

test('with Shift the key that deletes a clip closes the gap too', async () => {
  const page = await editor.open();
  const dogs = bars(page).filter({ hasText: '우댕이' });
  await dogs.focus();
  await page.keyboard.press('Enter');
  // Puts a copy of the clip into the timeline, whose text holds the name of the first one too.
  await page.keyboard.press('Control+d');
  // Both bars match the name by now, so the id has to pick the original.
  await dogs.and(page.locator('[data-layer-id="demo-dog"]')).focus();
  await page.keyboard.press('Shift+Delete');
  // The copy now begins at 0 where the deleted clip was. Without closing the gap it would have
  // stayed at its own time.
  await expect.poll(() => dogs.getAttribute('aria-label')).toBe('우댕이 복사 0초 – 4초');
});

test('the menu of an effect switches that one off and deletes it, though another has its id', async () => {
  const clip = (id: string) => ({ id, trackId: id, shape: { type: 'star' }, timing: { start: 0, end: 4 } });
  const track = (id: string) => {
    // Both effects are called `fx`; only the clip and the track tell them apart.
    const effect = { id: 'fx', clipId: id, start: 1, end: 3, effect: { preset: 'shake' } };
    return { id, effectTracks: [{ id: `lane-${id}`, effects: [effect] }] };
  };
  const project = { layers: [clip('a'), clip('b')], tracks: [track('a'), track('b')] };
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify(project))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  // A double click shows a clip's effects.
  for (const id of ['a', 'b'])
    await bars(page)
      .and(page.locator(`[data-layer-id="${id}"]`))
      .dblclick();
  // The menu is used on `b`, the second in the project. A search by the effect's id alone would
  // find that of `a` first and change the wrong one.
  const [own, other] = ['b', 'a'].map((id) => page.locator(`.effect-range[data-track-id="${id}"]`));
  const isOff = () => own!.evaluate((bar) => bar.classList.contains('off'));
  await own!.click({ button: 'right' });
  await entry(page, '끄기').click();
  await expect.poll(isOff).toBe(true);
  await own!.click({ button: 'right' });
  await entry(page, '삭제 Delete').click();
  await expect.poll(() => own!.count()).toBe(0);
  expect(await other!.getAttribute('class')).not.toContain('off');
});

test('a right-click on the stage means the clip that is seen there, and the selected one on its own box', async () => {
  const clip = (id: string) => ({ id, trackId: id, shape: { type: 'star' }, timing: { start: 0, end: 4 } });
  // The clip fades in from 0, so with the playhead at the start it lies on the stage but cannot be
  // seen.
  const fade = { preset: 'enter', transitionMotion: 'fade', transitionFade: true };
  const effectTracks = [
    { id: 'lane', effects: [{ id: 'fx', clipId: 'hidden', start: 0, end: 1, effect: fade }] },
  ];
  const layers = ['seen', 'hidden'].map((id) => ({ ...clip(id), name: id }));
  const project = { layers, tracks: [{ id: 'seen' }, { id: 'hidden', effectTracks }] };
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify(project))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  // The first line of the menu is the name of the clip it is for. Escape closes the menu here and
  // leaves the selection alone.
  const menuOf = async () => {
    await page.locator('#stage').click({ button: 'right' });
    const title = await page.locator('[role="menu"]').first().innerText();
    await page.keyboard.press('Escape');
    return title.split('\n')[0];
  };
  // The clip is selected after opening, so its own box counts although nothing of it is visible.
  expect(await menuOf()).toBe('hidden');
  // Nothing is selected then.
  await page.keyboard.press('Escape');
  expect(await menuOf()).toBe('seen');
});

test('a double click in a menu presses nothing behind it', async () => {
  const page = await editor.open();
  await bars(page).first().click({ button: 'right' });
  // The first press picks the entry and closes the menu, and the second lands on whatever is
  // behind. The name field has to survive that, or the typing below goes nowhere.
  await entry(page, '이름 변경').dblclick();
  await page.keyboard.type('One dog');
  await page.keyboard.press('Enter');
  await says(page, '"One dog"');

  await page.click('#outputMenu');
  await page.getByRole('menuitem', { name: '처음부터 끝까지' }).dblclick();
  // The timeline lies there.
  expect(await page.inputValue('#frameNumber')).toBe('0');
});

test('after a press the Delete key takes what is selected by then, or nothing', async () => {
  const project = { layers: [{ id: 'title', text: { content: 'Title' }, timing: { start: 0, end: 4 } }] };
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify(project))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  // Frame 30 is one second into the clip, so the split makes parts from 0 to 1 and from 1 to 4.
  await page.fill('#frameNumber', '30');
  await page.keyboard.press('Enter');
  await bars(page).click({ button: 'right' });
  await entry(page, '재생 위치에서 분할').click();
  await expect.poll(() => bars(page).count()).toBe(2);
  // The second part is the selected one.
  await page.keyboard.press('Delete');
  await expect.poll(() => bars(page).count()).toBe(1);
  // The first part is left, so Delete took the part selected by the split and not the clip that
  // the menu was opened on.
  expect(await bars(page).getAttribute('aria-label')).toContain('0초 – 1초');
  await bars(page).click();
  // Takes the selection away while the pointer stays on the bar, so Delete has nothing to act on.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Delete');
  expect(await bars(page).count()).toBe(1);
});

test('a number or a name that is being typed is undone by the menu, also as the first edit', async () => {
  const page = await editor.open();
  await bars(page).first().click();
  await page.click('[data-group="basic"]');
  const x = page.locator('#x');
  const before = await x.inputValue();
  await x.click();
  // Neither Enter nor Tab follows: opening the menu has to end the typing and make it an edit that
  // can be undone.
  await page.keyboard.type('123');
  await page.click('[data-menu="edit"]');
  await entry(page, '실행 취소 Ctrl+Z').click();
  await expect.poll(() => x.inputValue()).toBe(before);
  // One undo was all there was. Had each digit been a step, more would be left.
  expect(await page.isDisabled('#undo')).toBe(true);

  await openClipMenu(page);
  await page.keyboard.press('Enter');
  await page.keyboard.type('One dog');
  await page.click('[data-menu="edit"]');
  await entry(page, '실행 취소 Ctrl+Z').click();
  await expect.poll(() => bars(page).first().textContent()).not.toContain('One dog');
});

test('the menu bar by arrow keys and by pointer', async () => {
  const page = await editor.open();
  await openClipMenu(page);
  await page.keyboard.press('Escape');
  await page.focus('[data-menu="file"]');
  // Goes from the file menu to the edit menu; the arrow up then opens that one at its last entry.
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowUp');
  const active = () => page.evaluate(() => document.activeElement?.textContent);
  expect(await active()).toContain('삭제');
  await page.keyboard.press('ArrowRight');
  // With a menu open, the arrow moves on to the next menu and its first entry.
  expect(await active()).toContain('확대');
  await page.keyboard.press('Escape');
  // Escape gives the focus back to the button in the bar, not to the page.
  expect(await active()).toBe('보기');

  await bars(page).first().focus();
  await page.click('[data-menu="view"]');
  // While one menu is open, pointing at another is enough to change to it.
  await page.hover('[data-menu="edit"]');
  await entry(page, '복제 Ctrl+D').click();
  // The clip that had the focus before the menus were opened is the one that is copied.
  expect(await bars(page).count()).toBe(3);
  await page.click('[data-menu="options"]');
  await page.getByRole('menuitemcheckbox', { name: '드라큘라' }).click();
  expect(await page.evaluate(() => document.documentElement.dataset.palette)).toBe('dracula');
});

test('menus, questions and keys in a timeline that has a window of its own', async () => {
  const page = await editor.open();
  await page.focus('.timeline-card > .panel-window-action');
  // The wait for the window starts together with the key, since it may open before the key press
  // has returned.
  const [popup] = await Promise.all([page.waitForEvent('popup'), page.keyboard.press('Enter')]);
  await expect
    .poll(() => popup.evaluate(() => document.activeElement?.className))
    .toContain('panel-window-action');
  await openClipMenu(popup);
  await entry(popup, '초기화').click();
  // After the entry has done its work, the focus is back on the clip within the popup.
  expect(await focused(popup)).toBe('demo-dog');
  await popup.keyboard.press('m');
  await popup.locator('[data-marker-id]').click({ button: 'right' });
  await entry(popup, '이름 변경').click();
  await popup.getByRole('dialog').getByRole('textbox').fill('Beat');
  await popup.keyboard.press('Enter');
  // The status line stays in the main page, also for what is done in the popup.
  await expect.poll(() => message(page)).toBe('마커 이름을 바꿨습니다.');
  await popup.locator('[data-marker-id]').click({ button: 'right' });
  // A press in the other window closes the menu too.
  await page.locator('#stage').click({ position: { x: 5, y: 5 } });
  expect(await popup.locator('#editorContextMenu').isVisible()).toBe(false);
});

test('Space and a drag move the view, and nothing else', async () => {
  const page = await editor.open();
  const place = () => page.evaluate(() => document.getElementById('canvas')!.getBoundingClientRect().x);
  const before = await place();
  const stage = (await page.locator('#stage').boundingBox())!;
  const [x, y] = [stage.x + stage.width / 2, stage.y + stage.height / 2];
  await page.mouse.move(x, y);
  await page.keyboard.down('Space');
  const cursor = () =>
    page.evaluate(() => getComputedStyle([...document.querySelectorAll(':hover')].at(-1)!).cursor);
  await expect.poll(cursor).toBe('grab');
  await page.mouse.move(stage.x + 5, stage.y + 5);
  await expect.poll(cursor).toBe('grab');
  // Back to the middle, so that the drag is measured from there and not from the corner.
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 40, y, { steps: 2 });
  await expect.poll(cursor).toBe('grabbing');
  await page.keyboard.up('Space');
  // Space is up already, but the drag goes on until the button is released: 40 pixels before and
  // 10 more here make the 50 below.
  await page.mouse.move(x + 50, y);
  await page.mouse.up();
  expect(await place()).toBeCloseTo(before + 50, 0);
  // Releasing Space after a drag must not start the film, and moving the view is no edit to undo.
  expect(await page.locator('#play').textContent()).toBe('재생');
  expect(await page.locator('#undo').isDisabled()).toBe(true);

  // A tap shows no hand.
  const showsHand = await page.evaluate(() => {
    const send = (type: string) =>
      document.body.dispatchEvent(new KeyboardEvent(type, { key: ' ', bubbles: true }));
    send('keydown');
    const isShown = document.querySelector('.under-hand') !== null;
    send('keyup');
    return isShown;
  });
  expect(showsHand).toBe(false);
  expect(await page.locator('#play').textContent()).toBe('일시정지');
});

test('Space plays after a click on a button, and presses one that was gone to by keys', async () => {
  const page = await editor.open();
  await bars(page).first().click();
  await page.click('[data-asset-tab="effects"]');
  // The card adds its effect when pressed, so the number of effect bars shows whether Space
  // pressed it again.
  const card = page.getByRole('button', { name: '페이드 인', exact: true });
  await card.click();
  const effects = page.locator('.timeline-bar:not([data-range-id="display"])');
  const count = await effects.count();
  await page.keyboard.press('Space');
  await expect.poll(() => page.locator('#play').textContent()).toBe('일시정지');
  await page.keyboard.press('Space');
  // The click left the focus on the card, yet Space only started and stopped the film.
  expect(await effects.count()).toBe(count);

  // Away and back again: the same card has the focus, but this time by keys, so Space presses it
  // and does not play.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Space');
  await expect.poll(() => effects.count()).toBe(count + 1);
  expect(await page.locator('#play').textContent()).toBe('재생');
});

test('F10 opens the first menu on the desktop, also while typing', async () => {
  // Stands in for what the desktop gives the page, and notes that the settings were asked for.
  const bridge = 'window.vimbrelDesktop = { showSettings() { window.asked = true; } };';
  const page = await editor.open({ before: bridge });
  await page.focus('#frameNumber');
  await page.keyboard.press('F10');
  await entry(page, '설정').click();
  expect(await page.evaluate(() => (window as { asked?: boolean }).asked)).toBe(true);
  // The field that was typed in has the focus again after the entry was picked.
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('frameNumber');
  await page.keyboard.press('F10');
  // The second press closes the menu that the first one opened.
  await page.keyboard.press('F10');
  expect(await page.locator('#editorContextMenu').isVisible()).toBe(false);
  // Behind the player nobody would see it.
  await page.click('#presentPreview');
  await page.locator('#presentBar').waitFor();
  await page.keyboard.press('F10');
  expect(await page.locator('#editorContextMenu').isHidden()).toBe(true);
});
