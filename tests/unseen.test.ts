/** Work goes on, or waits, while the person reads another tab. */
import { expect, test } from 'vitest';
import { serveEditor } from './support/editor.ts';
import { sleep } from './support/real-tabs.ts';

const editor = serveEditor({ hasRealTabs: true });

test('the editor starts in a tab behind', async () => {
  const page = await editor.open({ isBehind: true });
  expect(await page.evaluate(() => document.visibilityState)).toBe('hidden');
  await sleep(page, 3);
  expect(await page.evaluate(() => document.visibilityState)).toBe('hidden');
  await page.bringToFront();
  expect(await page.evaluate(() => document.visibilityState)).toBe('visible');
});
