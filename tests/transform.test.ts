/** Corners, blend modes, masks and shadows of clips, as a person sets them in the transform tab and on the stage. */
import type { Page } from 'playwright';
import { expect, test, vi } from 'vitest';
import { openServed } from './support/served-editor.ts';
import { boxOf, clipOnDisk, place, placeOnDisk, serveTwoClips } from './support/two-clips.ts';

vi.setConfig({ testTimeout: 300_000 });
const { editor, serve, patch } = serveTwoClips();

/**
 * The tab is reached through its group, so the group is opened first.
 */
async function showTransform(page: Page): Promise<void> {
  await page.click('[data-group="adjust"]');
  await page.click('[data-tab="transform"]');
}

test('a corner that is dragged while an agent edits keeps both edits, and all of it is there again later', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  await page.click('[data-layer-id="b"].placement');
  await showTransform(page);
  const before = await boxOf(page, 'b');

  const corner = page.locator('[data-pinned-corner="br"]');
  const { x, y } = (await corner.boundingBox())!;
  // The handle's own x and y lie on the clip's lower right corner, so they can be pressed as they
  // are, without adding half its size.
  expect([x, y]).toEqual([
    expect.closeTo(before.x + before.width, 0),
    expect.closeTo(before.y + before.height, 0),
  ]);
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x - 20, y - 12);
  // It waits for the hand.
  const patched = patch(service, [place('a', { x: -200, y: 40, scale: 0.4 })]);
  await page.mouse.move(x - before.width / 4, y - before.height / 4, { steps: 20 });
  await page.mouse.up();
  // Awaited only after the release: the patch isn't finished while the corner is held, so waiting
  // any earlier would block the drag that it waits for.
  await patched;
  await expect
    .poll(() => clipOnDisk(service, 'b')?.corners?.br[0], { timeout: 60_000 })
    .toBeCloseTo(-0.25, 1);
  // The drag went a quarter of the width to the left, saved as about -0.25. The agent's edit of
  // the other clip must be there beside it, so neither has overwritten the other.
  await expect.poll(() => placeOnDisk(service, 'a')?.x).toBe(-200);

  await page.selectOption('#blendMode', 'multiply');
  await page.selectOption('#maskShape', 'triangle');
  await page.fill('#maskFeather', '20');
  await page.click('#shadowOn');
  // The stage belongs to the shadow now: a press on the other clip moves it.
  const other = await boxOf(page, 'a');
  await page.mouse.move(other.x + 20, other.y + 20);
  await page.mouse.down();
  await page.mouse.move(other.x + 20, other.y + 60, { steps: 3 });
  await page.mouse.up();
  // Read back from the field and then compared with the file and with the second page, so the test
  // needs no fixed distance.
  const distance = await page.inputValue('#shadowDistance');
  expect(Number(distance)).toBeGreaterThan(40);
  // Escape ends the editing of the shadow, but the clip stays selected.
  await page.keyboard.press('Escape');
  expect(await page.getAttribute('#shadowEdit', 'aria-pressed')).toBe('false');
  expect(await page.locator('.placement.selected').getAttribute('data-layer-id')).toBe('b');
  // The feather is typed as 20 percent and saved as the share 0.2.
  await expect
    .poll(() => clipOnDisk(service, 'b'), { timeout: 60_000 })
    .toMatchObject({ blend: 'multiply', mask: { feather: 0.2 }, shadow: { distance: Number(distance) } });

  await page.close();
  // A fresh page can have these values only from the service. In Japanese the option's text
  // changes while its value stays 'multiply'.
  const later = await openServed(editor, service, { language: 'ja' });
  await later.click('[data-layer-id="b"].placement');
  await showTransform(later);
  const values = ['#blendMode', '#maskShape', '#maskFeather', '#shadowDistance'];
  expect(await Promise.all(values.map((id) => later.inputValue(id)))).toEqual([
    ...['multiply', 'triangle', '20', distance],
  ]);
  expect(await later.locator('#blendMode option:checked').textContent()).toBe('乗算');
  await later.click('#cornersReset');
  await expect.poll(() => later.inputValue('[data-corner="br.x"]')).toBe('0');
  await later.click('#undo');
  // The field shows percent where the file has a share: -0.25 reads as -25. One undo brings back
  // what the reset took.
  await expect.poll(async () => Number(await later.inputValue('[data-corner="br.x"]'))).toBeCloseTo(-25, 0);
});
