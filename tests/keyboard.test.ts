/** Somebody without a mouse makes a short video, and always knows where they are. */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { says, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';

vi.setConfig({ testTimeout: 300_000 });
const editor = serveEditor();
const files = filmFolder();
afterAll(files.dispose);

// The film is made before the tests run, with three seconds of picture and of tone, so that the
// import below has a real file to read and the export has sound to keep.
beforeAll(() => {
  const codecs = ['-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-c:a', 'aac'];
  files.ffmpeg(...testPicture('30', 3, '320x180'), ...testTone(3), ...codecs, 'film.mp4');
});

/** What a screen reader calls the control with the focus, and nothing where no ring shows it. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const control = document.activeElement;
    if (!control?.matches(':focus-visible')) return null;
    // An aria-label wins over a label element, and that over the control's own text. Since ??
    // passes on just null and undefined, an empty aria-label would still win.
    const text =
      control.ariaLabel ?? (control as HTMLInputElement).labels?.[0]?.textContent ?? control.textContent;
    return text?.replace('\u2060', '').trim();
  });

/**
 * The name becomes a pattern that is tied to the start alone, so callers can write 'film.mp4.*
 * 0.5초' to skip what stands between. It polls, because the focus may arrive some time after the
 * key.
 */
const isAt = (page: Page, name: string) => expect.poll(() => focused(page)).toMatch(new RegExp(`^${name}`));

async function press(page: Page, key: string, name: string): Promise<void> {
  await page.keyboard.press(key);
  await isAt(page, name);
}

/** Moves the playhead by half a second. */
async function step(page: Page, key: ',' | '.'): Promise<void> {
  // At 30 frames a second, 15 presses of one frame make 15 / 30 = 0.5 s.
  for (let frame = 0; frame < 15; frame++) await page.keyboard.press(key);
}

/**
 * Presses before it looks, so a control that already has the focus isn't found until the focus
 * comes round to it again. The name is compared literally here, not as a pattern, and the limit
 * turns an endless round into a readable error.
 */
async function goTo(page: Page, name: string, key = 'Tab'): Promise<void> {
  for (let steps = 0; steps < 150; steps++) {
    await page.keyboard.press(key);
    if ((await focused(page))?.startsWith(name)) return;
  }
  throw new Error(`${key} doesn't lead to ${name}`);
}

async function choose(page: Page, entry: string, next: string): Promise<void> {
  await page.keyboard.press('Shift+F10');
  // The menu may open with the wanted entry already focused. An arrow key would then leave it, so
  // the entry is checked first.
  if (!(await focused(page))?.startsWith(entry)) await goTo(page, entry, 'ArrowDown');
  await press(page, 'Enter', next);
}

test('a film is made, changed and exported with the keys alone', async () => {
  // With both pickers gone from the window, files pass through the filechooser and download events
  // that this test listens for.
  const before = 'delete window.showSaveFilePicker; delete window.showOpenFilePicker;';
  const page = await editor.open({ address: '?new', before });
  page.on('filechooser', (chooser) => chooser.setFiles(files.path('film.mp4')));
  await goTo(page, '＋ 가져오기');
  await press(page, 'Enter', '파일');
  await page.keyboard.press('Enter');
  await says(page, '2개 에셋을 가져왔습니다.');
  await isAt(page, '에셋: film.mp4');
  await choose(page, '재생 위치', 'film.mp4 0초 – 3초');

  // The second part goes, comes back and goes again.
  await step(page, '.');
  await choose(page, '재생 위치에서 분할', 'film.mp4.* 0.5초 – 3초');
  await press(page, 'Delete', 'film.mp4 0초 – 0.5초');
  await says(page, '삭제했습니다.');
  await page.keyboard.press('Control+z');
  await says(page, '실행 취소 · ');
  // Undo has to bring back the focus along with the part, or the next Delete would hit something
  // else.
  await isAt(page, 'film.mp4.* 0.5초 – 3초');
  await press(page, 'Delete', 'film.mp4 0초 – 0.5초');
  await page.keyboard.press('o');
  await step(page, ',');

  await goTo(page, '도형', 'Shift+Tab');
  await page.keyboard.press('Enter');
  await goTo(page, '텍스트 박스 추가');
  await press(page, 'Enter', '문구');
  await page.keyboard.type('Hello');
  await press(page, 'Escape', 'Hello');
  await choose(page, '위치 이동', '위치 이동');

  await goTo(page, '내보내기', 'Shift+Tab');
  await press(page, 'Enter', '투명 MOV');
  await press(page, 'ArrowDown', 'MP4');
  await goTo(page, '내보내기');
  await press(page, 'Enter', '출력 취소');
  await says(page, '출력이 끝났어요.');
  await isAt(page, '파일 받기');
  // The wait for the download starts before Enter is pressed, since an event that fires earlier
  // would be missed.
  const [film] = await Promise.all([page.waitForEvent('download'), page.keyboard.press('Enter')]);
  await film.saveAs(files.path('made.mp4'));
  // What is left of the film is 0 to 0.5 s, which is 15 frames at 30 a second. The array must
  // match in length too, so there is one picture and one sound stream, in this order.
  expect(files.probe('made.mp4').streams).toMatchObject([{ nb_read_frames: '15' }, { codec_name: 'aac' }]);
  await goTo(page, '출력 결과 닫기', 'Shift+Tab');
  await press(page, 'Enter', '내보내기');
});

test('full screen gives the focus back, and Space opens the colours of a field', async () => {
  const star = { id: 'star', shape: { type: 'star' }, timing: { start: 0, end: 2 } };
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify({ layers: [star] }))}`,
    started: (opened) => opened.locator('.layer-range[data-layer-id="star"]').waitFor(),
  });
  // The name is read from the page instead of being written here, and full screen must lead back
  // to that same control.
  const before = await focusedAfter(page, 4);
  await press(page, 'f', '재생');
  await press(page, 'f', before);

  await page.click('.layer-range[data-layer-id="star"]');
  await page.click('[data-group="basic"]');
  await page.click('[data-tab="shape"]');
  const colour = page.locator('#shapeFill');
  // The listener leaves a mark on the field, so that the click which Space causes can be read from
  // the page afterwards.
  await colour.evaluate((field) =>
    field.addEventListener('click', () => field.setAttribute('data-open', '')),
  );
  await colour.focus();
  await page.keyboard.press(' ');
  await expect.poll(() => colour.getAttribute('data-open')).toBe('');
});

test('clips that are picked with Shift and Enter move together, until another one is selected', async () => {
  const names = ['One', 'Two', 'Three'];
  const layers = names.map((name) => ({ name, shape: { type: 'star' }, timing: { start: 0, end: 2 } }));
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify({ layers }))}`,
    started: (opened) => opened.locator('.layer-range').nth(2).waitFor(),
  });
  const marked = page.locator('.layer-range.co-selected');
  await goTo(page, 'One 0', 'Shift+Tab');
  await page.keyboard.press('Enter');
  await goTo(page, 'Two 0', 'Shift+Tab');
  await page.keyboard.press('Shift+Enter');
  // Just Two has the focus when the arrow is pressed. That One is then found at 0.1초 as well shows
  // that the pair moved together.
  await press(page, 'Shift+ArrowRight', 'Two 0.1초');
  await goTo(page, 'One 0.1초');
  await goTo(page, '도형');
  await page.keyboard.press('Enter');
  // Opening the list of shapes must not undo the pick. It ends when the fourth bar, the new star,
  // appears.
  expect(await marked.count()).toBe(2);
  await goTo(page, '별 추가');
  await page.keyboard.press('Enter');
  await page.locator('.layer-range').nth(3).waitFor();
  await expect.poll(() => marked.count()).toBe(0);
});

test('a marker that is deleted leaves the focus to what is next to it', async () => {
  const page = await editor.open();
  await focusedAfter(page, 1);
  await page.keyboard.press('m');
  await page.locator('.ruler-marker').waitFor();
  const isAtMarker = () => page.evaluate(() => document.activeElement?.matches('.ruler-marker'));
  while (!(await isAtMarker())) await page.keyboard.press('Shift+Tab');
  await press(page, 'Delete', '.+ 0초');
});

/**
 * The last Tab must land on a control with a visible focus ring, because the ! doesn't turn a null
 * into a name.
 */
async function focusedAfter(page: Page, steps: number): Promise<string> {
  for (let step = 0; step < steps; step++) await page.keyboard.press('Tab');
  return (await focused(page))!;
}
