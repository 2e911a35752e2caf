/**
 * Takes the website's pictures of the editor, from the editor as it is built now:
 *
 *   node tools/site-pictures.mjs [editor] [hero] [features] [social]
 *
 * Run it again when the editor looks different. Without a name it takes all of them.
 */
import { mkdir, mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright';
import { buildIfChanged, defaultOutput, loadSource } from './build.mjs';
import { browserArguments, findChromium } from './chromium.mjs';
import { exportFile, ffmpeg, writeForWeb } from './exported-films.mjs';

const assets = fileURLToPath(new URL('../src/site/assets/', import.meta.url));
const HERO = 'first-light';

/** @typedef {import('playwright').Page} Page */

await buildIfChanged();
const { servePages } = await import(`${defaultOutput}/desktop/page-server.js`);
const { templateAddress } = await loadSource('src/site/home/template-cards.ts');
const server = await servePages(`${defaultOutput}/site`);
const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
const draft = await mkdtemp(join(tmpdir(), 'site-pictures-'));

/** @param {Page} page @param {string} path */
async function takePicture(page, path) {
  const whole = join(draft, 'picture.png');
  await page.screenshot({ path: whole });
  await mkdir(join(assets, path, '..'), { recursive: true });
  ffmpeg('-i', whole, '-q:v', '3', join(assets, path));
}

/**
 * The editor with the template that the home page begins with.
 * @param {import('playwright').BrowserContextOptions & { panes?: object }} options
 */
async function openEditor({ panes = {}, locale = 'en', ...options }) {
  const context = await browser.newContext({ ...options, locale, serviceWorkers: 'block' });
  await context.addInitScript((wishes) => {
    localStorage.setItem('vimbrel.editor-layout', JSON.stringify(wishes));
    // Files come as downloads where nobody can answer the browser's own picker.
    Object.assign(window, { showSaveFilePicker: undefined });
  }, panes);
  const page = await context.newPage();
  await page.goto(server.address + templateAddress(HERO, locale));
  await page.locator('.timeline-bar').first().waitFor({ timeout: 120_000 });
  return page;
}

/**
 * Where the home page lays its video and its playhead over the screenshot, in the screenshot's pixels. The panes, and the
 * timeline's zoom, put the editor's own canvas and timeline there.
 */
const places = { canvas: [351.8, 166.5, 636.5, 358], timeline: [191, 714.6] };
const panes = { assets: 246, sidebar: 346, timeline: 0.3415, names: 173 };

/** @param {Page} page @param {string} selector @returns {Promise<number[]>} */
const boxOf = (page, selector) =>
  page
    .locator(selector)
    .first()
    .evaluate((element) => {
      const { left, top, width, height } = element.getBoundingClientRect();
      return [left, top, width, height];
    });

/** Lasts as long as the video. */
const WHOLE = '.timeline-bar[data-layer-id="haze"]';

/** Turns the wheel over the timeline until the video is as long there as wanted. @param {Page} page */
async function zoomTimeline(page) {
  const [left, top, width] = await boxOf(page, WHOLE);
  await page.mouse.move(left + 1, top + 8);
  await page.keyboard.down('Control');
  for (let rest = Math.log(width / places.timeline[1]) / 0.006; Math.abs(rest) > 0.01; ) {
    const turn = Math.max(-50, Math.min(50, rest));
    await page.mouse.wheel(0, turn);
    await page.waitForTimeout(800);
    rest -= turn;
  }
  await page.keyboard.up('Control');
}

/**
 * What the page's video and playhead show anew or cover in part: the picture and the lamps' marks that reach past the canvas,
 * and the editor's playhead.
 * @param {Page} page @param {number[]} canvas
 */
async function hideMoving(page, [left, top, width, height]) {
  const [across, down] = await boxOf(page, '.gl-preview');
  const [x, y] = [left - across, top - down];
  const corners = [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
  ];
  const shape = corners.map((corner) => corner.map((value) => `${value}px`).join(' ')).join();
  await page.addStyleTag({
    content: `.gl-preview { clip-path: polygon(${shape}) } .timeline-playhead, .ruler-head, .lamp-markers { visibility: hidden }`,
  });
}

async function takeEditor() {
  for (const locale of ['ko', 'en']) {
    for (const colorScheme of /** @type {const} */ (['light', 'dark'])) {
      const page = await openEditor({ locale, colorScheme, panes, viewport: { width: 1440, height: 1000 } });
      await zoomTimeline(page);
      await page.locator('.timeline-bar[data-layer-id="title"]').click({ position: { x: 120, y: 8 } });
      await page.fill('#frameNumber', '120');
      await page.locator('#frameNumber').blur();
      await page.click('[data-group="basic"]');
      const canvas = await boxOf(page, '#canvas');
      await hideMoving(page, canvas);
      await page.mouse.move(0, 0);
      await page.waitForTimeout(3000);
      const [start, , length] = await boxOf(page, WHOLE);
      const found = [...canvas, start, length];
      const wanted = [...places.canvas, ...places.timeline];
      if (found.some((value, index) => Math.abs(value - wanted[index]) > 1)) {
        throw new Error(`Canvas and timeline lie at ${found}, and the home page expects them at ${wanted}`);
      }
      await takePicture(page, `previews/editor-${locale}-${colorScheme}.jpg`);
      await page.context().close();
    }
  }
}

/** The video on the home page's screenshot: the same template, exported by the editor. */
async function takeHero() {
  const page = await openEditor({ viewport: { width: 1280, height: 800 } });
  const film = join(draft, 'hero.mp4');
  await exportFile(page, 'mp4', film);
  await page.context().close();
  await mkdir(join(assets, 'previews'), { recursive: true });
  writeForWeb(film, join(assets, 'previews/hero'), { size: '960:540', quality: 25, stillAt: 4 });
}

/** What a link to the site shows elsewhere: the editor under the site's name. */
async function takeSocial() {
  const page = await browser.newPage({ viewport: { width: 1200, height: 630 } });
  // Its fonts and colours are those of the site.
  await page.goto(`${server.address}/en/`);
  const picture = async (/** @type {string} */ name) =>
    `data:image/jpeg;base64,${(await readFile(join(assets, 'previews', name))).toString('base64')}`;
  const pictures = [await picture('editor-en-dark.jpg'), await picture('hero.jpg')];
  await page.evaluate(([editor, scene]) => {
    document.documentElement.dataset.theme = 'dark';
    document.body.innerHTML = `
      <div style="position:fixed;inset:0;padding:56px 64px;background:var(--page);overflow:hidden">
        <p style="display:flex;align-items:center;gap:20px;font-size:52px;line-height:1;letter-spacing:-.02em">
          <i class="logo" style="width:60px;height:60px"></i><b>VIMBREL</b></p>
        <p style="margin-top:20px;font-size:32px">Video editing in your browser</p>
        <div class="screen" style="position:absolute;top:206px;left:64px;width:1072px">
          <img src="${editor}" alt=""><img id="heroVideo" src="${scene}" alt="">
        </div>
      </div>`;
  }, pictures);
  await page.evaluate(() => document.fonts.ready);
  await page.waitForTimeout(500);
  await page.screenshot({ path: join(assets, 'brand/editor-social.png') });
  await page.close();
}

const takes = { editor: takeEditor, hero: takeHero, social: takeSocial };
const wanted = process.argv.slice(2);
try {
  for (const [name, take] of Object.entries(takes)) {
    if (wanted.length && !wanted.includes(name)) continue;
    console.log(name);
    await take();
  }
} finally {
  await browser.close();
  await server.close();
  await rm(draft, { recursive: true });
}
