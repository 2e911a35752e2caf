/*
 * Drives the editor in a browser to check how effects are animated by keys: in the panel, in the
 * table of keys and as dots on the effect's bar. Most tests start from openWithEffect, which puts
 * the chosen effect at frame 60, and then switch the mode from simple to keys. From there they
 * compare the fields, the dots and the playhead after typing, dragging, playing and undoing. Steps
 * build on the state left by earlier ones, so their order within a test matters. Results that may
 * arrive late are polled.
 */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { serveEditor } from './support/editor.ts';

const editor = serveEditor();

/** An effect on the sample project's cat, from 2 to 3 s. */
async function openWithEffect(preset: string): Promise<Page> {
  const page = await editor.open();
  // Frame 60 is 2 s at 30 frames a second. The playhead is set before the card is clicked, as the
  // effect starts there.
  await page.fill('#frameNumber', '60');
  await page.click('[data-layer-id="demo-cat"].placement');
  await page.click('[data-asset-tab="effects"]');
  await page.click(`.effect-card[data-preset="${preset}"]`);
  return page;
}

async function seek(page: Page, frame: number): Promise<void> {
  await page.fill('#frameNumber', String(frame));
  await page.keyboard.press('Enter');
}

/**
 * Gives the point in the viewport coordinates that page.mouse takes. The element must be visible,
 * since boundingBox gives null otherwise.
 */
async function middle(element: Locator): Promise<{ x: number; y: number }> {
  const { x, y, width, height } = (await element.boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
}

test('the keys of a zoom are set in the panel, and moved, deleted and added on its bar', async () => {
  const page = await openWithEffect('zoom');
  const dots = page.locator('.kf-dot');
  const frame = () => page.inputValue('#frameNumber');
  const value = () => page.inputValue('#keyValueNumber');
  await page.click('#keyMode [data-value="keys"]');
  await expect.poll(() => dots.count()).toBe(2);
  // The sizes at both ends say nothing now that keys drive the zoom.
  expect(await page.locator('#zoomOptions').evaluate((panel) => (panel as HTMLElement).inert)).toBe(true);

  const atStart = await value();
  // Frame 75 lies halfway through the effect, which runs from 60 to 90, so the value there is
  // between those of the two keys.
  await seek(page, 75);
  await expect.poll(value).not.toBe(atStart);
  const unkeyed = await value();
  const slider = await middle(page.locator('#keyValueSlider'));
  await page.mouse.move(slider.x, slider.y);
  await page.mouse.down();
  await expect.poll(value).not.toBe(unkeyed);
  // Escape comes while the button is still down, and the release after it must not set the value
  // again.
  await page.keyboard.press('Escape');
  await page.mouse.up();
  // Nor does a key stay that the slider made on its way.
  await expect.poll(value).toBe(unkeyed);
  expect(await dots.count()).toBe(2);

  // No Enter follows. The click on the first dot takes the focus away and moves the playhead, yet
  // the 2 belongs to frame 75 and makes a third key there. The marker below repeats this with 1.5.
  await page.fill('#keyValueNumber', '2');
  // It is given to the moment at which it was typed.
  await dots.first().click();
  await expect.poll(() => dots.count()).toBe(3);
  await page.keyboard.press('m');
  await seek(page, 75);
  await page.fill('#keyValueNumber', '1.5');
  await page.click('[data-marker-id]');
  await seek(page, 75);
  await expect.poll(value).toBe('1.5');
  await page.fill('#keyValueNumber', '2');
  await page.keyboard.press('Enter');
  await page.fill('#keyValueNumber', '11');
  await page.keyboard.press('Enter');
  expect(await value()).toBe('2');

  await page.click('#keyTable summary');
  const last = page.locator('.key-row').last();
  for (const [name, wrong, kept] of [
    ['time', '3', '0.9667'],
    ['value', '11', '1.2'],
  ] as const) {
    const field = last.locator(`[data-field="${name}"]`);
    await field.fill(wrong);
    await page.keyboard.press('Enter');
    expect(await field.inputValue()).toBe(kept);
    expect(await page.textContent('#status')).toContain('범위로 입력하세요');
  }

  // A key that gets behind another one keeps the hand: its value is the next field.
  const shown = () =>
    page
      .locator('.key-row input')
      .evaluateAll((inputs) => inputs.map((input) => (input as HTMLInputElement).value));
  const before = await shown();
  await page.locator('.key-row [data-field="time"]').first().selectText();
  await page.keyboard.type('0.7');
  await page.keyboard.press('Tab');
  await page.keyboard.type('3');
  await page.keyboard.press('Enter');
  // The first key moves from 0 to 0.7 and so passes the one at 0.5. The rows change places, but
  // Tab still leads to the value of the moved key, which takes the 3. The last key, from index 4
  // on, is untouched.
  expect(await shown()).toEqual(['0.5', '2', '0.7', '3', ...before.slice(4)]);
  // The time and the value were entered separately, so they take two steps to undo.
  for (let step = 0; step < 2; step++) await page.click('#undo');
  await expect.poll(shown).toEqual(before);

  const bar = (await page.locator('.effect-range.current').boundingBox())!;
  const from = await middle(dots.nth(1));
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  // A fifth of the bar is 0.2 s, or 6 frames, which takes the key from frame 75 to 81. The drag
  // leaves the playhead at 75, and the click afterwards brings it to 81.
  await page.mouse.move(from.x + bar.width / 5, from.y, { steps: 4 });
  await page.mouse.up();
  const to = await middle(dots.nth(1));
  expect(to.x - from.x).toBeCloseTo(bar.width / 5, 0);
  expect(await frame()).toBe('75');
  await dots.nth(1).click();
  await expect.poll(frame).toBe('81');
  expect(await value()).toBe('2');
  expect((await middle(page.locator('.timeline-playhead'))).x).toBeCloseTo(to.x, 0);

  await dots.nth(1).click({ button: 'right' });
  await expect.poll(() => dots.count()).toBe(2);
  expect(await page.locator('[role="menu"]').isVisible()).toBe(false);
  await page.click('#undo');
  await expect.poll(() => dots.count()).toBe(3);
  // The first undo brought back the deleted key, and this one takes back the drag.
  await page.click('#undo');
  await expect.poll(async () => (await middle(dots.nth(1))).x).toBeCloseTo(from.x, 0);

  await page.mouse.dblclick(bar.x + bar.width * 0.3, bar.y + bar.height - 3);
  await expect.poll(() => dots.count()).toBe(4);

  await page.click('#keyMode [data-value="simple"]');
  await expect.poll(() => dots.count()).toBe(0);
  // The keys hold factors and these fields percentages, so the last key's 1.2 appears as 120.
  expect([await page.inputValue('#zoomFrom'), await page.inputValue('#zoomTo')]).toEqual(['100', '120']);
});

test('a slider that is dragged while the film plays sets one key, and the film stops there', async () => {
  const page = await openWithEffect('rotate');
  await page.click('#keyMode [data-value="keys"]');
  const slider = await middle(page.locator('#keyValueSlider'));
  await page.mouse.move(slider.x, slider.y);
  const start = Number(await page.inputValue('#frameNumber'));
  await page.keyboard.press('Space');
  // The film must be seen running before the button goes down, or the drag would just start from a
  // still frame.
  await expect.poll(async () => Number(await page.inputValue('#frameNumber'))).toBeGreaterThan(start + 2);
  await page.mouse.down();
  for (let step = 1; step <= 5; step++) {
    await page.mouse.move(slider.x + 4 * step, slider.y);
    // The pauses give a film that kept running time to reach other frames, where further moves
    // would set more than the one key expected.
    await page.waitForTimeout(50);
  }
  await page.mouse.up();
  await expect.poll(() => page.locator('.kf-dot').count()).toBe(3);
});

test('a key that is dragged goes back with Escape or a lost pointer, and stays where the window was left', async () => {
  const page = await openWithEffect('rotate');
  await page.click('#keyMode [data-value="keys"]');
  const last = page.locator('.kf-dot').last();
  const from = await middle(last);
  // The way is where the key should end up, in pixels from its start. The window case comes last
  // because it leaves the key 60 pixels to the left, while the others need it back at its start.
  const interruptions: [name: string, way: number, interrupt: () => Promise<void>][] = [
    ['Escape', 0, () => page.keyboard.press('Escape')],
    ['a lost pointer', 0, () => last.dispatchEvent('pointercancel', { pointerId: 1 })],
    ['another window', -60, () => page.evaluate(() => void window.dispatchEvent(new Event('blur')))],
  ];
  for (const [name, way, interrupt] of interruptions) {
    await page.mouse.move(from.x, from.y);
    await page.mouse.down();
    await page.mouse.move(from.x - 60, from.y, { steps: 3 });
    await expect.poll(async () => (await middle(last)).x).toBeLessThan(from.x - 50);
    await interrupt();
    // The pointer goes on after the interruption, and the key must no longer follow. If it did, it
    // would end at -120, and the offset for Escape would be -12 instead of 0.
    await page.mouse.move(from.x - 120, from.y, { steps: 3 });
    await page.mouse.up();
    const offset = async () => Math.round(((await middle(last)).x - from.x - way) / 10);
    await expect.poll(offset, { message: name }).toBeCloseTo(0);
  }
  // The effect is still the selected one.
  expect(await page.locator('.effect-range.current').count()).toBe(1);
});

test('the quick actions leave the labels of a movement in sight', async () => {
  const page = await openWithEffect('move');
  const label = page.locator('.canvas-label', { hasText: '끝 위치' });
  const bar = page.locator('#stageToolbar');
  await page.click('[data-group="basic"]');
  const up = Number(await page.inputValue('#y'));
  for (const by of [0, 30, 50, 70, 90]) {
    await page.fill('#y', String(up - by));
    await page.keyboard.press('Enter');
    // Sorts the two boxes by their top edge, so it doesn't matter which is above. The gap runs
    // from the bottom of the upper one to the top of the lower one: with tops at 100 and 130 and
    // an upper height of 20 it is 10. Below zero they overlap in height.
    const gap = async () => {
      const [above, below] = (await Promise.all([label, bar].map((box) => box.boundingBox()))).toSorted(
        (a, b) => a!.y - b!.y,
      );
      return below!.y - above!.y - above!.height;
    };
    await expect.poll(gap, { message: `${by} higher` }).toBeGreaterThanOrEqual(0);
  }
});

test('the look of a picture fades by its settings and by its keys', async () => {
  const page = await openWithEffect('shapeStyle');
  expect(await page.locator('#fillColorRow').isVisible()).toBe(false);
  // Three clicks select the old number, so typing replaces it. The 150 is refused and 30 stays.
  await page.click('#shapeFillOpacityTo', { clickCount: 3 });
  await page.keyboard.type('150\n');
  expect(await page.inputValue('#shapeFillOpacityTo')).toBe('30');
  await page.fill('#shapeFillOpacityTo', '0');
  await page.keyboard.press('Enter');
  // Frame 89 is the last one of the effect, where the key takes over the end setting of 0. The 40
  // typed there returns to that setting in simple mode.
  await seek(page, 89);
  await page.click('#keyMode [data-value="keys"]');
  expect(await page.inputValue('#look-shapeFillOpacity')).toBe('0');
  await page.fill('#look-shapeFillOpacity', '40');
  await page.keyboard.press('Enter');
  await page.click('#keyMode [data-value="simple"]');
  expect(await page.inputValue('#shapeFillOpacityTo')).toBe('40');
});

test("a double click on a camera's bar lets saved views drive it, and saves the one of that moment", async () => {
  const page = await openWithEffect('frameZoom');
  const dots = page.locator('.kf-dot.pose');
  expect(await dots.count()).toBe(0);
  const bar = (await page.locator('.effect-range.current').boundingBox())!;
  const x = bar.x + bar.width / 2;
  await page.mouse.dblclick(x, bar.y + bar.height - 4);
  await expect.poll(() => dots.count()).toBeGreaterThan(1);
  expect(await page.textContent('#status')).toContain('키프레임 모드가 켜졌어요.');
  const added = await middle(dots.last());
  // The bar stands for 30 frames, so the new key is less than one frame away from the click.
  expect(Math.abs(added.x - x)).toBeLessThan(bar.width / 30);
  // A single undo takes back the saved view and the switch to keys together.
  await page.click('#undo');
  await expect.poll(() => dots.count()).toBe(0);
});
