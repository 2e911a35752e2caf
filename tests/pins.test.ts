/** Pins and outlines of pictures, as a person sets them in a project that an agent edits too. */
import type { Page } from 'playwright';
import { expect, test, vi } from 'vitest';
import { displacementPng } from '#core/effects/warp/displacement-map.ts';
import { onDisk, openServed } from './support/served-editor.ts';
import { place, placeOnDisk, serveTwoClips, twoClips } from './support/two-clips.ts';

vi.setConfig({ testTimeout: 300_000 });
const { editor, bench, patch } = serveTwoClips();

/** The picture of clip "b" can be seen here. */
function serve(name: string) {
  // The picture comes as a data URL, with its base64 text after the comma. That text can't contain
  // a comma itself, so the split gives exactly two parts.
  const [, data] = displacementPng().split(',');
  // The picture is named after the spread, so it wins over an entry of the same name there.
  const files = { ...twoClips, 'media/b.png': Buffer.from(data!, 'base64') };
  return bench.open(files, name, { origins: [editor.address] });
}

/**
 * The point is in the page's own coordinates, as the mouse takes them. It holds only until the
 * layout changes, so measure again after a move.
 */
async function middle(page: Page, selector: string): Promise<readonly [x: number, y: number]> {
  const { x, y, width, height } = (await page.locator(selector).first().boundingBox())!;
  return [x + width / 2, y + height / 2];
}

test('a pin is pulled while an agent edits, gets keys on its bar, and is there again later', async () => {
  const service = await serve('pins');
  const page = await openServed(editor, service);
  await page.click('[data-layer-id="b"].placement');
  await page.click('[data-asset-tab="effects"]');
  await page.click('.effect-card[data-preset="pin"]');
  await page.locator('.pin-area').waitFor();
  // The same point serves to set the pin and then to take hold of it.
  const [x, y] = await middle(page, '.pin-area');
  await page.mouse.click(x, y);
  await page.locator('.pin-handle').waitFor({ state: 'attached' });
  // The clip's own handles would be in the way of the mesh.
  expect(await page.locator('.resize-handle:visible').count()).toBe(0);
  await page.mouse.move(x, y);
  await page.mouse.down();
  // It waits for the hand.
  const patched = patch(service, [place('a', { x: -200, y: 40, scale: 0.4 })]);
  // A quick hand, or a busy page, makes one event of the whole way.
  await page.mouse.move(x + 34, y);
  await page.mouse.up();
  // The button must be up before this wait. The patch is held back as long as the hand holds the
  // pin, so waiting any earlier would never end.
  await patched;
  // A precision of -1 allows less than 5 pixels either way. The hand moved 34, so the pin may lie
  // between 25 and 35 to the right of its start.
  expect((await middle(page, '.pin-handle'))[0]).toBeCloseTo(x + 30, -1);
  // The agent's edit to the other clip arrives after the pull, and neither change has replaced the
  // other.
  await expect.poll(() => placeOnDisk(service, 'a')?.x, { timeout: 60_000 }).toBe(-200);
  // Kept as the text of the field, to be compared letter for letter when the project is opened
  // again.
  const pulled = await page.inputValue('#pinDx');
  expect(Number(pulled)).toBeGreaterThan(5);

  await page.locator('.effect-range.current').dblclick();
  await expect.poll(() => page.locator('.kf-dot.pose').count()).toBeGreaterThan(1);
  expect(await page.getAttribute('#pinControl [data-value="keys"]', 'aria-pressed')).toBe('true');
  // The keys go in one step, while the pull that was made before them stays.
  await page.click('#undo');
  await expect.poll(() => page.locator('.kf-dot.pose').count()).toBe(0);
  // On disk the pull has to be a plain positive fraction, such as 0.1, in the pin's `dx`. A list
  // of keys in its place would not match, so this also waits for the undo to be saved.
  await expect
    .poll(() => JSON.stringify(onDisk(service)), { timeout: 60_000 })
    .toMatch(/"pins":\[\{[^[]*"dx":0\.\d+[^[]*\}\]/);
  await page.close();

  const later = await openServed(editor, service, { language: 'ja' });
  await later.locator('[data-do="toggle-lanes"]', { hasText: '1' }).click();
  await later.click('.effect-range');
  await later.locator('.pin-handle').waitFor({ state: 'attached' });
  await later.mouse.click(...(await middle(later, '.pin-handle')));
  // The second page knows the pin only from the saved project, so an equal value shows that
  // nothing was lost on the way. The other language must not change it either.
  expect(await later.inputValue('#pinDx')).toBe(pulled);
  expect(await later.textContent('#pinSelected')).toBe('選択中のピン 1');
});

test('an outline of a picture becomes a shape that follows it until it is unlinked', async () => {
  const service = await serve('outlines');
  const page = await openServed(editor, service);
  await page.click('[data-layer-id="b"].placement');
  await page.click('[data-group="basic"]');
  await page.selectOption('#alphaMode', 'image');
  await page.locator('.alpha-tools > .nw').waitFor();
  await page.click('#contourOpen');
  await page.check('#contourFollow');
  // The button can't be pressed until the outline is ready; `:enabled` makes the click wait for
  // that.
  await page.click('#contourCreate:enabled');
  await page.locator('#contourDialog').waitFor({ state: 'hidden' });
  // The shape names the clip that it follows.
  expect(await page.locator('#contourLinkLabel').textContent()).toBe('위치·변형은 원본을 따릅니다. B');
  await page.click('#contourUnlink');
  await page.locator('#contourLinkInfo').waitFor({ state: 'hidden' });
  // Unlinking is a step of its own in the history: one undo brings back the link, and the shape
  // with it.
  await page.click('#undo');
  await page.locator('#contourLinkInfo').waitFor();
});
