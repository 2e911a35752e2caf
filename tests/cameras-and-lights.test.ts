/*
 * Drives the editor in a browser through two effects of the sample cat, checking labels, fields
 * and element positions rather than the stored project. Both tests begin in openWith, which leaves
 * the new effect chosen, so its settings can be used at once. The first follows a camera effect
 * through dragging, zooming, undoing, animating and keyframes until the clip is shown normally
 * again. The second ties a light effect to a lamp and then deletes that lamp. Every step builds on
 * the selection and playhead left by the one before, so their order matters.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { serveEditor } from './support/editor.ts';

const editor = serveEditor();
const CAT = '[data-layer-id="demo-cat"].placement';

/** The sample project with the cat selected, and an effect of the library on it from 2 s on. */
async function openWith(card: string): Promise<Page> {
  const page = await editor.open();
  await page.fill('#frameNumber', '60');
  await page.click(CAT);
  await page.click('[data-asset-tab="effects"]');
  await page.click(`.effect-card[data-preset="${card}"]`);
  return page;
}

const typeInto = async (page: Page, field: string, value: string) => {
  await page.fill(field, value);
  await page.keyboard.press('Enter');
};
/**
 * Reads the options at once without waiting for them, so the settings that hold the list must
 * already be showing.
 */
const optionsOf = (page: Page, list: string) => page.locator(`${list} > option`).allTextContents();

test('a camera takes the whole stage, moves inside its frame, and gives the stage back', async () => {
  const page = await openWith('frameZoom');
  const badge = page.locator('.camera-badge');
  await expect.poll(() => badge.textContent()).toBe('화면 · 150%');
  const frame = (await page.locator(CAT).boundingBox())!;
  const middle = [frame.x + frame.width / 2, frame.y + frame.height / 2] as const;
  await page.mouse.move(...middle);
  await page.mouse.down();
  // Escape is pressed while the button is down but before the pointer moves, and the drag that
  // follows must still count: the field below has to change.
  await page.keyboard.press('Escape');
  await page.mouse.move(middle[0] + frame.width / 10, middle[1], { steps: 3 });
  await page.mouse.up();
  // At 150 % a tenth of the frame is a fifteenth of the picture.
  await expect.poll(() => page.inputValue('#viewToX')).toBe('43');
  // The drag shifts the picture within the frame: the view's centre goes from 50 to 50 - 10 / 1.5
  // = 43.3, shown as 43, while the clip's own box stays where it was.
  expect((await page.locator(CAT).boundingBox())!.x).toBeCloseTo(frame.x, 1);
  await page.mouse.wheel(0, -200);
  await expect.poll(() => badge.textContent()).toBe('화면 · 203%');
  // A turn of the wheel that is no step yet becomes one.
  await page.click('#undo');
  await expect.poll(() => badge.textContent()).toContain('150%');
  // The first undo took back only the wheel. This one takes back the whole drag, though the
  // pointer made it in three moves, and the centre is 50 again.
  await page.click('#undo');
  await expect.poll(() => page.inputValue('#viewToX')).toBe('50');

  await page.check('#viewAnimate');
  await expect.poll(() => badge.textContent()).toBe('시작 화면 · 100%');
  await page.click('#viewSideTo');
  // Choosing the end view also moves the playhead, from frame 60, where the effect was added, to
  // frame 89.
  await expect.poll(() => page.inputValue('#frameNumber')).toBe('89');
  await typeInto(page, '#viewToZoom', '300');
  await expect.poll(() => page.textContent('#viewHint')).toContain('100% → 300%');
  await page.locator('.effect-range.current').dblclick();
  await expect.poll(() => page.textContent('#status')).toContain('키프레임 모드가 켜졌어요');
  await expect.poll(() => badge.textContent()).toContain('키프레임 화면');

  await page.click('#effectBackToClip');
  await badge.waitFor({ state: 'hidden' });
  await page.locator(`${CAT} > .se`).waitFor();
});

test('a light follows a lamp, and remembers one that is gone', async () => {
  const page = await openWith('light:sun');
  const sunLabel = page.locator('.sun-label').first();
  await sunLabel.waitFor();
  // Where the clip fills the stage, the light stands at its edge.
  for (let step = 0; step < 4; step++) await page.click('#zoomIn');
  const isWhole = () =>
    sunLabel.evaluate((label) => {
      // Both rectangles are measured against the viewport, so their edges compare directly at
      // whatever zoom the stage has. The bottom edge is not compared.
      const [own, stage] = [label, document.querySelector('#stage')!].map((part) =>
        part.getBoundingClientRect(),
      );
      return own!.top >= stage!.top && own!.left >= stage!.left && own!.right <= stage!.right;
    });
  await expect.poll(isWhole).toBe(true);
  await page.click('#zoomLevel');
  await page.click('[data-asset-tab="lights"]');
  await page.click('#lampTools [data-value="sunburst"]');
  await page.click('#lampPlaces [data-value="off-tl"]');
  expect(await page.textContent('#lampPlaceHint')).toContain('지금 화면 밖에 있습니다');
  const marker = page.locator('.lamp-marker.off > b');
  await marker.waitFor();

  // Placing the lamp put its own settings on show, so the light effect is picked again to reach
  // its list of sources.
  await page.locator('.effect-range', { hasText: '라이트' }).click();
  expect(await optionsOf(page, '#lightSource')).toEqual(['따라가지 않음 (방향 직접 정하기)', '햇살']);
  await page.selectOption('#lightSource', { label: '햇살' });
  // A light that follows a lamp takes its direction from there, so the handle for setting it by
  // hand disappears.
  await sunLabel.waitFor({ state: 'hidden' });
  expect(await page.textContent('#lightHint')).toBe('광원 따라가기: 햇살 · 페이드 없음');

  await marker.click();
  // Waiting for the lamp's settings makes sure that Delete reaches the lamp and not the effect
  // chosen before.
  await page.locator('#lampKind').waitFor();
  await page.keyboard.press('Delete');
  await marker.waitFor({ state: 'detached' });
  await page.locator('.effect-range', { hasText: '라이트' }).click();
  // The effect keeps its link after the lamp is deleted, and the list shows it as a last entry for
  // a missing source.
  expect((await optionsOf(page, '#lightSource')).at(-1)).toBe('없어진 광원');
});
