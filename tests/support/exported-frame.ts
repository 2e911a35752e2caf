/** The shown frame as the editor exports it, a PNG. */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';

export async function exportedFrame(page: Page): Promise<Buffer> {
  await page.click('#render');
  await page.check('input[value=frame-png]');
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('#exportStart')]);
  const picture = readFileSync(await download.path());
  await page.keyboard.press('Escape');
  return picture;
}
