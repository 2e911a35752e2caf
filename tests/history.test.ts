/*
 * Makes two edits to the sample project and checks that the buttons and the list of steps reach
 * the same states. The text of the output tells the states apart: it ends at 4 s at first, at 3 s
 * after the first edit and at 2 s after the second. The parts build on each other, so their order
 * matters.
 */
import { expect, test } from 'vitest';
import { answer, serveEditor } from './support/editor.ts';

const editor = serveEditor();

test('undo, redo and the list of steps lead to every state', async () => {
  const page = await editor.open();
  const output = () => page.textContent('#outputText');
  const steps = () =>
    page.locator('.history-entry').evaluateAll((entries) => entries.map((entry) => entry.ariaCurrent));
  expect(await page.isDisabled('#undo')).toBe(true);
  await page.fill('#frameNumber', '90');
  await page.evaluate(() => document.getElementById('setOut')!.click());
  await page.click('#canvasSettings');
  await page.fill('#duration', '2');
  await page.keyboard.press('Enter');
  await page.click('#closeCanvasSettings');
  expect(await output()).toBe('0초 ~ 2초 · 2초');

  await page.click('#undo');
  await page.click('#undo');
  await expect.poll(output).toBe('0초 ~ 4초 · 4초');
  expect(await page.isDisabled('#undo')).toBe(true);
  await page.click('#redo');
  await expect.poll(output).toBe('0초 ~ 3초 · 3초');

  await page.click('#openHistory');
  // Two edits and the start make three entries, and the middle one is current after two undos and
  // one redo.
  expect(await steps()).toEqual(['false', 'true', 'false']);
  await page.locator('.history-entry').last().press('Enter');
  await expect.poll(output).toBe('0초 ~ 2초 · 2초');
  // Whoever uses the keys goes on from there.
  expect(await page.locator('.history-entry:focus').count()).toBe(1);
  expect(await steps()).toEqual(['false', 'false', 'true']);

  await page.click('#clearHistory');
  await answer(page, '취소');
  expect(await steps()).toHaveLength(3);
  await page.click('#clearHistory');
  await answer(page, '내역 지우기');
  // Clearing keeps the present state as the new start, which is why the output below still ends at
  // 2 s.
  await expect.poll(steps).toEqual(['true']);
  expect(await page.textContent('.history-entry')).toContain('시작 상태');
  await page.click('#closeHistory');
  expect(await page.isDisabled('#undo')).toBe(true);
  expect(await output()).toBe('0초 ~ 2초 · 2초');
});
