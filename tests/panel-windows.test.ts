/** Panels in windows of their own, which have the keys and the clipboard while somebody works there. */
import type { Page } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { closeBy, importFiles, says, serveEditor } from './support/editor.ts';
import { filmFolder, testTone } from './support/films.ts';
import { showAnotherTab } from './support/real-tabs.ts';

/**
 * All the tests share this one editor and this one folder of files. Each test opens a page of its
 * own, and files that tests write into the folder need names that differ, such as song.wav and
 * Intro.vbrv.
 */
const editor = serveEditor({ hasRealTabs: true });
const files = filmFolder();
afterAll(files.dispose);

/** Gives a panel its own window, to which the person turns. */
async function detach(page: Page, panel: string): Promise<Page> {
  // The wait for the window starts before the click, because an event that came between the two
  // would be missed.
  const [popup] = await Promise.all([page.waitForEvent('popup'), page.click(`[data-detach="${panel}"]`)]);
  // Shortcuts and the clipboard depend on which document has the focus, so callers may press keys
  // as soon as they have the window.
  await popup.waitForFunction(() => document.hasFocus());
  return popup;
}

test('every panel fills its window', async () => {
  const page = await editor.open();
  await page.locator('#assets [data-asset-id]').first().dblclick();
  // The windows stay open as the loop goes on, so each later panel leaves the main page while the
  // earlier ones are already out.
  for (const key of ['preview', 'assets', 'inspector', 'timeline']) {
    const popup = await detach(page, key);
    const { width, height } = await popup.evaluate(() => ({ width: innerWidth, height: innerHeight }));
    const panel = await popup.locator('.detached-panel').boundingBox();
    // A margin of 8 pixels is left on each side: a window of 800 by 600 has a panel of 784 by 584
    // at 8, 8. The key is passed along so that a failure names its panel.
    expect(panel, key).toEqual({ x: 8, y: 8, width: width - 16, height: height - 16 });
  }
});

test("a clip that was copied by the menu of the timeline's window is pasted, not the picture from before", async () => {
  const context = await editor.newContext();
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const page = await editor.open({}, context);
  const timeline = await detach(page, 'timeline');
  // The picture has to be in the clipboard before the clip is copied, as it is what a paste would
  // wrongly find. It is written from the timeline's window, since a browser lets only a focused
  // document write there.
  await timeline.evaluate(async () => {
    const blob = await new OffscreenCanvas(1, 1).getContext('2d')!.canvas.convertToBlob();
    await navigator.clipboard.write([new ClipboardItem({ [blob.type]: blob })]);
  });
  await timeline.locator('.timeline-bar').first().click({ button: 'right' });
  await timeline.getByRole('menuitem', { name: '복사' }).first().click();
  // The message is awaited in the main page, although the menu was used in the other window. It
  // also keeps the paste from coming before the copy is done.
  await says(page, '복사했습니다.');
  await timeline.locator('.timeline-ruler').first().click();
  await timeline.keyboard.press('Control+v');
  // The film starts with two bars, so one pasted clip makes three.
  await expect.poll(() => timeline.locator('.timeline-bar').count()).toBe(3);
});

test('a library whose window closes while an asset is dragged shows that as before', async () => {
  const page = await editor.open();
  const library = await detach(page, 'assets');
  const asset = library.locator('#assets [data-asset-id]').first();
  await asset.hover();
  await library.mouse.down();
  // Several steps make several move events, as a hand does, and not one jump.
  await library.mouse.move(100, 400, { steps: 5 });
  // The window may close only once the drag has really begun; otherwise the test would pass
  // without one.
  await library.locator('.asset-dragging').waitFor();
  // The button is still down here, so the window never gets the release that would end the drag.
  await library.close();
  // `#assetPane` is part of the selector so that the list counts only when it is back in its place
  // in the main page.
  await page.locator('#assetPane #assets [data-asset-id]').first().waitFor();
  expect(await page.locator('#assets .dragging').count()).toBe(0);
});

test("Delete in the library's own window means the picked asset, not the clip in another window", async () => {
  const page = await editor.open();
  // A clip is picked first, so that Delete has two things it could mean.
  await page.locator('.timeline-bar').first().click();
  const library = await detach(page, 'assets');
  await library.locator('#assets [data-asset-id]').first().click();
  // Where no control is, nothing takes the focus.
  await library.click('#assetDetailText');
  await library.keyboard.press('Delete');
  await expect.poll(() => library.locator('#assets [data-asset-id]').count()).toBe(1);
  // This is read after the asset has gone, when the key has had its effect. Both clips must still
  // be there.
  expect(await page.locator('.timeline-bar').count()).toBe(2);
});

test("keys after a press in the text panel's own window mean the words on the stage, not their clip or the film", async () => {
  const page = await editor.open();
  await page.click('[data-asset-tab="more"]');
  await page.click('#addText');
  await page.keyboard.press('Escape');
  const inspector = await detach(page, 'inspector');
  // Detaching has turned to the inspector's window, but the words are edited on the stage of the
  // main page.
  await page.bringToFront();
  await page.locator('.layer-range', { hasText: '텍스트' }).dblclick();
  await page.locator('.inline-text-edit:focus').waitFor();
  // With the caret behind the last letter, Delete has nothing to remove and a typed character is
  // added at the end. The expected words of the rows below rest on that.
  await page.keyboard.press('End');
  // A heading takes no focus.
  for (const [place, key, words] of [
    ['[data-panel="text"] h2', 'Delete', '텍스트'],
    ['#textAlignToolbar [data-value="left"]', 'Delete', '텍스트'],
    ['#textAlignToolbar [data-value="left"]', 'Space', '텍스트 '],
    ['[data-panel="text"] h2', 'a', '텍스트 a'],
  ] as const) {
    // The rows build on each other and can't change places: two Deletes leave the words alone,
    // Space adds a blank, and "a" comes after that blank. If a Delete took the clip instead, there
    // would be no focused words left to read.
    await inspector.bringToFront();
    await inspector.locator(place).first().click();
    await inspector.keyboard.press(key);
    // The test does not turn to the main page itself; the key pressed in the inspector has to
    // bring the focus back there.
    await page.waitForFunction(() => document.hasFocus());
    expect(await page.textContent('.inline-text-edit:focus')).toBe(words);
  }
});

test("Space plays and pauses what the preview's own window shows, and Escape closes it", async () => {
  files.ffmpeg(...testTone(20), 'song.wav');
  const page = await editor.open({ address: '?new' });
  await importFiles(page, files.path('song.wav'));
  await page.locator('#assets [data-asset-id]').first().dblclick();
  const preview = await detach(page, 'preview');
  // Its button keeps the focus.
  await preview.click('#assetPreviewInfo');
  // The facts are opened and closed just to leave the focus on their button, where Space would
  // otherwise press it again instead of playing the song.
  await preview.click('#assetInfoClose');
  const isPaused = () =>
    preview.locator('#assetPreviewAudio').evaluate((song: HTMLAudioElement) => song.paused);
  // The first Space starts the song, so `paused` becomes false, and the second one stops it.
  // Playing starts with a delay, hence the poll.
  for (const paused of [false, true]) {
    await preview.keyboard.press('Space');
    await expect.poll(isPaused).toBe(paused);
  }
  // The main button still offers to play, so neither Space reached the timeline.
  expect(await page.getAttribute('#play', 'aria-label')).toBe('재생');
  await closeBy(preview, () => preview.keyboard.press('Escape'));
  // Escape ends the preview as a whole: it must not come back into the main page as a panel does
  // whose window was merely closed.
  expect(await page.locator('#assetPreview').isVisible()).toBe(false);
});

test("Escape closes an asset's facts that were asked for in the main window while the preview's own showed others", async () => {
  const page = await editor.open();
  const assets = page.locator('#assets [data-asset-id]');
  await assets.first().dblclick();
  const preview = await detach(page, 'preview');
  await preview.click('#assetPreviewInfo');
  await page.bringToFront();
  // Another asset than the one in the preview is asked about, so facts are now open in both
  // windows, and Escape has to close those of the window it is pressed in.
  await assets.last().click({ button: 'right' });
  await page.getByRole('menuitem', { name: '정보' }).click();
  const facts = page.locator('#assetInfoDialog');
  await facts.waitFor();
  await page.keyboard.press('Escape');
  await facts.waitFor({ state: 'hidden', timeout: 10_000 });
});

test("a scene that begins to play in the preview's own window stops the timeline, and the other way round", async () => {
  // Without the browser's file picker a save arrives as a download, which the test can wait for
  // and keep.
  const page = await editor.open({ before: 'delete window.showSaveFilePicker' });
  const [saved] = await Promise.all([page.waitForEvent('download'), page.click('#save')]);
  await saved.saveAs(files.path('Intro.vbrv'));
  // The project that was just saved comes back into its own library as a scene, which can be
  // previewed and played apart from the timeline.
  await importFiles(page, files.path('Intro.vbrv'));
  await page.locator('#assets [aria-label$=": Intro.scene"]').dblclick();
  const preview = await detach(page, 'preview');
  const scene = preview.locator('.scene-controls button');
  // A button names what a press would do, so '일시정지' (pause) means that its side is playing and
  // '재생' (play) that it stands still. The timeline comes first, the scene second.
  const buttons = async () => [await page.getAttribute('#play', 'aria-label'), await scene.textContent()];
  await page.click('#play');
  // There is no poll here: both buttons must have changed by the time the click is done.
  expect(await buttons()).toEqual(['일시정지', '재생']);
  await scene.click();
  expect(await buttons()).toEqual(['재생', '일시정지']);
  await page.click('#play');
  expect(await buttons()).toEqual(['일시정지', '재생']);
});

test("the playhead moves evenly in the timeline's window while another tab is in front of the editor", async () => {
  const page = await editor.open();
  const timeline = await detach(page, 'timeline');
  await showAnotherTab(page);
  await timeline.bringToFront();
  // The rest proves something only if the browser really counts the editor's page as hidden.
  expect(await page.evaluate(() => document.hidden)).toBe(true);
  await timeline.keyboard.press('Space');
  const frames = new Set<number>();
  // A set drops repeated frames and keeps the order in which they came. Each look adds at most
  // one, so the size can't jump over 6.
  await expect.poll(async () => frames.add(Number(await page.inputValue('#frameNumber'))).size).toBe(6);
  // The first frame may date from before playback began, so it is left out.
  const passed = Array.from(frames).slice(1);
  // Here `passed[index]` is the frame before `frame`, because the mapped list starts one later.
  // Frames 3, 6, 9, 12 and 15 would give four steps of 3. The absolute value also takes a jump
  // back to the start.
  const steps = passed.slice(1).map((frame, index) => Math.abs(frame - passed[index]!));
  // Timers behind run once a second, which has 30 frames.
  expect(Math.min(...steps)).toBeLessThan(15);
});

test("F10 in a panel's own window goes to the menus, and opens none behind a dialog", async () => {
  const page = await editor.open({ before: 'window.vimbrelDesktop = {};' });
  const timeline = await detach(page, 'timeline');
  await timeline.keyboard.press('F10');
  // Both halves are needed: a document keeps its active element while another window has the
  // focus.
  const hasKeys = () => document.hasFocus() && document.activeElement?.role === 'menuitem';
  await page.waitForFunction(hasKeys);
  await page.keyboard.press('Escape');
  // This opens a dialog in the main page, so the second F10 must find the menus out of reach.
  await page.click('#canvasSettings');
  await timeline.bringToFront();
  await timeline.keyboard.press('F10');
  expect(await page.locator('#editorContextMenu').isVisible()).toBe(false);
});

test("F in a panel's own window shows the film in full screen", async () => {
  const page = await editor.open();
  const timeline = await detach(page, 'timeline');
  // So long the main page may fill the screen after a press of its own.
  await timeline.waitForTimeout(5500);
  await timeline.keyboard.press('f');
  // The stage belongs to the main page's document, so that is where full screen is looked for,
  // though the key was pressed in the timeline's window.
  await page.waitForFunction(() => document.fullscreenElement?.id === 'stage', undefined, {
    timeout: 10_000,
  });
});

test('panels in their own windows are remembered also once the browser has gone back to the editor', async () => {
  const page = await editor.open();
  // The browser keeps the page while another one is shown.
  await page.evaluate(() => {
    // The events are sent by hand, in the order of leaving and coming back. The page's scripts and
    // their state live on in between, so whatever was shut down at `pagehide` has to work again
    // for the detaching that follows.
    for (const type of ['pagehide', 'pageshow']) window.dispatchEvent(new Event(type));
  });
  await detach(page, 'timeline');
  await page.reload();
  await page.locator('.reopen-detached').waitFor();
});

// Each row holds the words for the title and the way of leaving. Neither way releases the mouse
// button, so the drag gets no ordinary end.
test.each([
  ['closes', (timeline: Page) => timeline.close()],
  ['goes to the back', (_timeline: Page, page: Page) => page.bringToFront()],
])('a save waits for no clip that was dragged in a window that %s', async (_, leave) => {
  const page = await editor.open({ before: 'delete window.showSaveFilePicker' });
  const timeline = await detach(page, 'timeline');
  await timeline.locator('.timeline-bar').first().hover();
  await timeline.mouse.down();
  await timeline.mouse.move(300, 100, { steps: 5 });
  await leave(timeline, page);
  // Control+s goes to the main page, which must have the focus first.
  await page.waitForFunction(() => document.hasFocus());
  // The mouse stays where it is.
  await Promise.all([page.waitForEvent('download', { timeout: 10_000 }), page.keyboard.press('Control+s')]);
});

test("a save waits for no light that was turned in the inspector's own window, which closes", async () => {
  const page = await editor.open({ before: 'delete window.showSaveFilePicker' });
  // The clip has to be on the stage at this frame before it can be clicked there.
  await page.fill('#frameNumber', '60');
  await page.click('[data-layer-id="demo-cat"].placement');
  await page.click('[data-asset-tab="effects"]');
  await page.locator('.effect-card[data-preset^="light:"]').first().click();
  const inspector = await detach(page, 'inspector');
  await inspector.hover('#lightDial');
  await inspector.mouse.down();
  await inspector.mouse.move(100, 100, { steps: 5 });
  // The dial is still held when its window goes. A save that waited for the release would run into
  // the time limit below.
  await inspector.close();
  await page.waitForFunction(() => document.hasFocus());
  await Promise.all([page.waitForEvent('download', { timeout: 10_000 }), page.click('#save')]);
});
