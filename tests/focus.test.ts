/** Focus areas as a person draws them on the stage and finds them again in the panel. */
import { expect, test, vi } from 'vitest';
import { onDisk, openServed } from './support/served-editor.ts';
import { boxOf, place, placeOnDisk, serveTwoClips } from './support/two-clips.ts';

vi.setConfig({ testTimeout: 300_000 });
const { editor, serve, patch } = serveTwoClips();

test('an area that is drawn while an agent edits keeps both edits, and is there again later', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  await page.click('[data-asset-tab="more"]');
  await page.click('#addFocusClip');
  await page.click('#drawFocusArea');
  // The area is started a quarter across the canvas and halfway down, which is where the expected
  // focusX of 0.25 comes from.
  const canvas = (await page.locator('#canvas').boundingBox())!;
  const [x, y] = [canvas.x + canvas.width / 4, canvas.y + canvas.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  // The button is down and the pointer has already moved when the patch is sent, so the patch
  // arrives in the middle of the gesture.
  await page.mouse.move(x + 5, y + 5);
  // It waits for the hand.
  const patched = patch(service, [place('a', { x: -200, y: 40, scale: 0.4 })]);
  await page.mouse.move(x + canvas.width / 8, y, { steps: 10 });
  await page.mouse.up();
  // Awaited after the button is up: the patch waits for the hand, so awaiting it any earlier would
  // hang.
  await patched;
  const focus = () => onDisk(service).layers?.find((clip) => clip.focus)?.focus;
  await expect.poll(() => focus()?.focusX, { timeout: 60_000 }).toBeCloseTo(0.25, 2);
  await expect.poll(() => placeOnDisk(service, 'a')?.x).toBe(-200);
  const { width } = await page.evaluate(() => ({ width: document.getElementById('canvas')!.clientWidth }));
  // The drag ended an eighth of the canvas's width to the right of its start, at the same height.
  // That distance is the radius.
  expect(focus()!.focusRadius! / width).toBeCloseTo(1 / 8, 2);

  // Its inside is dragged; beside it a press picks the clip there.
  await page.mouse.move(x + 20, y + 20);
  await page.mouse.down();
  await page.mouse.move(x + 20, y - 20, { steps: 3 });
  await page.mouse.up();
  // The drag went 40 px up, from 20 below the centre to 20 above it, so focusY has to leave 0.5
  // downwards.
  await expect.poll(() => focus()?.focusY, { timeout: 60_000 }).toBeLessThan(0.49);
  const drawn = focus()!;
  const other = await boxOf(page, 'b');
  await page.mouse.click(other.x + other.width / 2, other.y + other.height / 2);
  expect(await page.locator('.placement.selected').getAttribute('data-layer-id')).toBe('b');
  expect(await page.locator('.focus-area').isVisible()).toBe(false);

  await page.close();
  // A second page, in another language, can know the area only from what the service has kept.
  const later = await openServed(editor, service, { language: 'ja' });
  await later.locator('.layer-range.focus-range').click();
  await expect
    .poll(async () => Number(await later.inputValue('#motion-focusY')))
    .toBeCloseTo(drawn.focusY!, 3);
  expect(Number(await later.inputValue('#motion-focusRadius'))).toBeCloseTo(drawn.focusRadius!, 1);
  await later.locator('#align > [data-align="top"]').click();
  // After the alignment, one undo has to end at the drawn height.
  await later.click('#undo');
  await expect
    .poll(async () => Number(await later.inputValue('#motion-focusY')))
    .toBeCloseTo(drawn.focusY!, 3);
});
