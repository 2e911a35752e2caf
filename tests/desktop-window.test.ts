/*
 * Checks how the editor's page works with a desktop application around it, without starting one. A
 * script that runs before the page puts a substitute at `window.vimbrelDesktop`, which notes the
 * page's requests in `asked` and keeps its listeners by event. The tests act on the page as a
 * person does and read the notes back, or play the application's part by calling a listener
 * through `tell`. Only one listener is kept for an event, so a later one takes the place of an
 * earlier one.
 */
import { writeFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { picture } from '#desktop/service/testing/served-project.ts';
import { dropFiles } from './support/drop-files.ts';
import { serveEditor } from './support/editor.ts';
import { filmFolder } from './support/films.ts';

const editor = serveEditor();
const files = filmFolder();
afterAll(files.dispose);

/** Stands for the application around a desktop's window: it notes what it is asked for. */
const before = `{
  const listeners = new Map();
  const asked = [];
  const note = (name) => async (...values) => {
    asked.push([name, ...values]);
    return { fullscreen: false };
  };
  window.vimbrelDesktop = {
    platform: 'linux',
    language: () => 'ko',
    on: (event, listener) => {
      listeners.set(event, listener);
      return () => {};
    },
    windowTheme: note('windowTheme'),
    showLauncher: note('showLauncher'),
    open: note('open'),
    pathForFile: (file) => '/films/' + file.name,
    async renameProject(name) {
      asked.push(['renameProject', name]);
      throw new Error("Error invoking remote method 'project:rename': Error: Taken");
    },
  };
  window.asked = asked;
  window.tell = (event, value) => listeners.get(event)(value);
}`;

/**
 * Hands both values over in one array, since `evaluate` passes on a single argument. It throws if
 * the page hasn't registered a listener for the event.
 */
const tell = (page: Page, event: string, value: unknown) =>
  page.evaluate(
    ([name, data]) => (window as unknown as { tell(...data: unknown[]): void }).tell(name, data),
    [event, value] as const,
  );
const asked = (page: Page) => page.evaluate(() => (window as unknown as { asked: unknown[][] }).asked);

test('the window renames its project, follows its theme, and knows when it fills the screen', async () => {
  const page = await editor.open({ before });
  const name = page.locator('.desktop-project > #projectName');
  await name.click();
  await page.keyboard.type('A film');
  // Escape drops the typed name. No request may follow from it, which the exact list of requests
  // below proves.
  await page.keyboard.press('Escape');
  await name.focus();
  await page.keyboard.press('Enter');
  // The spaces around the name have to be gone in the request.
  await page.keyboard.type(' Holidays ');
  await page.keyboard.press('Enter');
  // The substitute refuses every name. Of its long message only the last word may be shown, so the
  // pattern covers the whole text.
  await page.locator('#status', { hasText: /^Taken$/ }).waitFor();
  expect(await name.textContent()).toBe('새 프로젝트');
  await page.click('#themeToggle');
  await page.click('.brand');
  const theme = await page.evaluate(() => document.documentElement.dataset.theme);
  // The list is compared as a whole and in order, so any further request fails. The first theme is
  // told when the page starts, the second after the click.
  expect(await asked(page)).toEqual([
    ['windowTheme', 'light'],
    ['renameProject', 'Holidays'],
    ['windowTheme', theme],
    ['showLauncher'],
  ]);
  await tell(page, 'fullscreen', true);
  expect(await page.getAttribute('body', 'class')).toContain('desktop-fullscreen');

  await page.click('#canvasSettings');
  await page.selectOption('#canvasPreset', '3840x2160');
  await page.fill('#fps', '48');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.textContent('#canvasSummary')).toBe('3840×2160 · 48fps');
});

test('a project that is dropped beside other files opens in its own window, and those come in', async () => {
  const page = await editor.open({ before });
  const names = ['Trip.vbrv', 'sea.png'];
  // Both files get a picture as their content, so the project has to be recognised by its name.
  for (const name of names) writeFileSync(files.path(name), picture(name));
  await dropFiles(page, { x: 700, y: 10 }, names.map(files.path));
  // The picture comes in here, while the project beside it is only handed on.
  await page.locator('#assets [aria-label$=": sea.png"]').waitFor();
  // The folder comes from the substitute's `pathForFile`. Other requests, such as the theme, are
  // in the list too.
  expect(await asked(page)).toContainEqual(['open', '/films/Trip.vbrv']);
});

test('the page changes its language in place, and back', async () => {
  const page = await editor.open({ before });
  /** Every Korean text and tooltip that can be seen. */
  const hangul = () =>
    page.evaluate(() => {
      // What is hidden may still be in the old language, as nobody sees it.
      const shown = Array.from(document.querySelectorAll('body *')).filter((element) =>
        element.checkVisibility(),
      );
      // Takes only an element's own text nodes, so a text isn't counted again for each element
      // around it.
      const texts = shown.flatMap((element) => [
        ...Array.from(element.childNodes, (node) =>
          node.nodeType === Node.TEXT_NODE ? node.nodeValue! : '',
        ),
        ...['title', 'aria-label', 'placeholder'].map((name) => element.getAttribute(name) ?? ''),
      ]);
      // The range holds the composed Hangul syllables, so a single Korean one left in a text is
      // enough to report it.
      return texts.filter((text) => /[\uac00-\ud7a3]/.test(text));
    });
  const korean = await hangul();
  await tell(page, 'settings', { lang: 'en' });
  expect(await hangul()).toEqual([]);
  expect(await page.textContent('#render')).toBe('Export');
  expect(await page.title()).toBe('Untitled project · VIMBREL Video Editor');
  expect(await page.getAttribute('html', 'lang')).toBe('en');
  await tell(page, 'settings', { lang: 'ja' });
  expect(await page.textContent('#render')).toBe('書き出す');
  await tell(page, 'settings', { lang: 'ko' });
  // The same texts in the same order: nothing from English or Japanese may be left.
  expect(await hangul()).toEqual(korean);
});

test('the open help and the window of a panel follow the language too', async () => {
  const page = await editor.open({ before });
  // The wait for the new window starts before the click that opens it. A dispatched click also
  // reaches a button that isn't visible.
  const [panel] = await Promise.all([
    page.waitForEvent('popup'),
    page.locator('#inspector > .panel-window-action').dispatchEvent('click'),
  ]);
  await page.locator('#openAbout').dispatchEvent('click');
  // Only the main page is told, so the panel's window has to learn of the language through it.
  await tell(page, 'settings', { lang: 'en' });
  await panel.getByTitle('Video editor home').waitFor();
  // They would lead to pages that the application doesn't have.
  expect(await page.locator('#aboutDialog a[href^="/"]:visible').count()).toBe(0);
});
