/**
 * Lets the built editor export every template, for the still and the small film by which it is chosen.
 *
 *   node tools/template-previews.mjs [KEY…]
 *   node tools/template-previews.mjs --frames FOLDER [--at SECONDS]… [KEY…]   whole frames, to look at
 */
import { cp, mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright';
import { buildIfChanged, defaultOutput, loadSource } from './build.mjs';
import { browserArguments, findChromium } from './chromium.mjs';
import { exportFile, writeForWeb } from './exported-films.mjs';

const previews = fileURLToPath(new URL('../src/page/assets/previews/', import.meta.url));
const FRAMES = 30;

/** @typedef {import('../src/core/templates/clips.ts').TemplateProject} TemplateProject */

/** @param {import('playwright').Browser} browser @param {string} site @param {TemplateProject} project */
async function openTemplate(browser, site, project) {
  // browser.newPage gives each page a context of its own, so no storage carries over from one
  // template to the next.
  const page = await browser.newPage({ locale: 'en', serviceWorkers: 'block' });
  page.setDefaultTimeout(120_000);
  // Init scripts run before the page's own, so this has to be registered before goto. Without the
  // picker the page can't open a native save dialog, which Playwright can't operate.
  await page.addInitScript('delete window.showSaveFilePicker');
  // The project travels in the fragment, which browsers don't send to the server. Encoding keeps
  // any # or % in its texts from being misread.
  await page.goto(`${site}/en/edit/#json=${encodeURIComponent(JSON.stringify(project))}`);
  // The timeline's first row.
  await page
    .locator(`.timeline-bar[data-layer-id="${project.layers.at(-1).id}"]`)
    .first()
    .waitFor();
  return page;
}

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    frames: { type: 'string' },
    at: { type: 'string', multiple: true, default: ['0.5', '1.2', '3', '4.4'] },
  },
});
await buildIfChanged();
// A copy, since somebody may build again meanwhile.
const draft = await mkdtemp(join(tmpdir(), 'previews-'));
await cp(defaultOutput, draft, { recursive: true });
/**
 * Taken from the copy as well, so that the server and the site it serves belong to the same build.
 */
const { servePages } = await import(`${draft}/desktop/page-server.js`);
const { templates, templateProject } = await loadSource('src/core/templates/templates.ts');
const server = await servePages(`${draft}/site`);
const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
await mkdir(values.frames ?? previews, { recursive: true });
try {
  for (const key of positionals.length ? positionals : Object.keys(templates)) {
    const project = templateProject(key, 'en');
    const page = await openTemplate(browser, server.address, project);
    if (values.frames) {
      for (const at of values.at) {
        // The field counts frames, so seconds are multiplied and rounded: 1.2 becomes frame 36.
        await page.fill('#frameNumber', String(Math.round(Number(at) * FRAMES)));
        // Filling fires only an input event; leaving the field fires change too.
        await page.locator('#frameNumber').blur();
        await exportFile(page, 'frame-png', join(values.frames, `${key}-${at}.png`));
      }
    } else {
      const { posterAt = 0.5, vertical } = templates[key];
      // The full export stays in the draft folder and goes with it.
      const film = join(draft, `${key}.mp4`);
      await exportFile(page, 'mp4', film);
      const size = vertical ? '360:640' : '640:360';
      // posterAt is a share of the duration: at 0.5, a film of 6 seconds gets its still at second
      // 3.
      writeForWeb(film, join(previews, key), { size, quality: 26, stillAt: project.duration * posterAt });
    }
    await page.close();
    console.log(key);
  }
} finally {
  // Also reached when an export throws. The folder goes last, since the server reads its pages
  // from there.
  await browser.close();
  await server.close();
  await rm(draft, { recursive: true });
}
