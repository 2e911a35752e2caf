/** Takes the picture of the editor that the README shows. */
import { mkdir } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright';
import { buildIfChanged, defaultOutput, loadSource } from './build.mjs';
import { browserArguments, findChromium } from './chromium.mjs';

const path = fileURLToPath(new URL('../docs/editor.png', import.meta.url));

// The build has to finish before the next line, because page-server.js is one of its products.
// That is why it is imported dynamically here and not at the top.
await buildIfChanged();
const { servePages } = await import(`${defaultOutput}/desktop/page-server.js`);
const { templateAddress } = await loadSource('src/site/home/template-cards.ts');
const server = await servePages(`${defaultOutput}/site`);
const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
/**
 * The picture comes out at 1920 by 1200 pixels, which is 1280 by 800 times 1.5.
 */
const page = await browser.newPage({
  viewport: { width: 1280, height: 800 },
  deviceScaleFactor: 1.5,
  colorScheme: 'dark',
});
await page.goto(server.address + templateAddress('summer-sale', 'en'));
await page
  .locator('.timeline-bar', { hasText: 'SUMMER' })
  .click({ position: { x: 90, y: 8 }, timeout: 60_000 });
await page.click('[data-group="basic"]');
// By then every text has entered.
await page.fill('#frameNumber', '75');
await page.locator('#frameNumber').blur();
// Takes the pointer off the button clicked last, so that no hover style gets into the picture.
await page.mouse.move(0, 0);
// Waiting for a hidden element succeeds at once if it has not appeared yet, so this pause lets a
// late status show first.
await page.waitForTimeout(2000);
await page.locator('#proxyStatus').waitFor({ state: 'hidden', timeout: 120_000 });
await mkdir(fileURLToPath(new URL('../docs/', import.meta.url)), { recursive: true });
await page.screenshot({ path });
await browser.close();
await server.close();
