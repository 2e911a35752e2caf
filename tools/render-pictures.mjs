/** Draws the PNG pictures that ship from their SVG sources, after one of those was changed. */
import { readFile, writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright';
import { findChromium } from './chromium.mjs';

const assets = fileURLToPath(new URL('../src/page/assets/', import.meta.url));
const pictures = [
  { source: 'cat.svg', target: 'cat.png', size: 800 },
  { source: 'dog.svg', target: 'dog.png', size: 800 },
  { source: 'brand/mark.svg', target: 'brand/favicon.png', size: 192 },
  { source: 'brand/mark.svg', target: 'brand/icon-512.png', size: 512 },
  { source: 'brand/logo-mark.svg', target: 'brand/logo-mark.png', size: 96 },
];

const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
const page = await browser.newPage();
for (const { source, target, size } of pictures) {
  // A screenshot covers just the viewport, and the SVG is stretched to its full width, so `size`
  // is the picture's width in pixels: `brand/mark.svg` gives 192 for one target and 512 for the
  // other.
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(
    `<style>body{margin:0}svg{display:block;width:100vw}</style>${await readFile(assets + source, 'utf8')}`,
  );
  // Without `omitBackground` the page's white would fill what the SVG leaves unpainted. With it
  // those pixels stay transparent.
  await writeFile(assets + target, await page.screenshot({ omitBackground: true }));
}
await browser.close();
