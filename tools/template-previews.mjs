/**
 * Lets the built editor export every template, for the still and the small film by which it is chosen.
 *
 *   node tools/template-previews.mjs [KEY…]
 *   node tools/template-previews.mjs --frames FOLDER [--at SECONDS]… [KEY…]   whole frames, to look at
 */
import { execFileSync } from 'node:child_process';
import { cp, mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright';
import { runnerImport } from 'vite';
import { buildIfChanged, defaultOutput } from './build.mjs';
import { browserArguments, findChromium } from './chromium.mjs';

const previews = fileURLToPath(new URL('../src/page/assets/previews/', import.meta.url));
const FRAMES = 30;

/** @typedef {import('../src/core/templates/templates.ts').Template} Template */

/** @param {import('playwright').Browser} browser @param {string} site @param {import('../src/core/templates/clips.ts').TemplateProject} project */
async function openTemplate(browser, site, project) {
  const page = await browser.newPage({ locale: 'en-US', viewport: { width: 1280, height: 800 } });
  // Files come as downloads where nobody can answer the browser's own picker.
  await page.addInitScript('delete window.showSaveFilePicker');
  await page.goto(`${site}/en/edit/#json=${encodeURIComponent(JSON.stringify(project))}`);
  const clip = page.locator(`.timeline-body [data-layer-id="${project.layers.at(-1).id}"]`).first();
  await clip.waitFor({ timeout: 120_000 });
  return page;
}

/** @param {import('playwright').Page} page @param {string} format @param {string} target */
async function exportFile(page, format, target) {
  await page.click('#render');
  await page.check(`input[value=${format}]`);
  const download = page.waitForEvent('download', { timeout: 1_200_000 });
  await page.click('#exportStart');
  if (format === 'mp4') await page.locator('#savedFile').click({ timeout: 1_200_000 });
  await (await download).saveAs(target);
}

/** @param {string[]} options */
const ffmpeg = (...options) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...options]);

/** @param {string} film @param {string} key @param {Template} template */
function writePreview(film, key, { posterAt = 0.5, vertical }) {
  const size = `scale=${vertical ? '360:640' : '640:360'}:flags=lanczos`;
  const quality = ['-c:v', 'libx264', '-preset', 'veryslow', '-crf', '26', '-pix_fmt', 'yuv420p'];
  ffmpeg('-i', film, '-an', '-vf', size, ...quality, '-movflags', '+faststart', join(previews, `${key}.mp4`));
  const length = Number(
    execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', film]),
  );
  const still = ['-ss', String(length * posterAt), '-i', film, '-frames:v', '1', '-vf', size, '-q:v', '3'];
  ffmpeg(...still, join(previews, `${key}.jpg`));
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
const { servePages } = await import(`${draft}/desktop/page-server.js`);
const source = fileURLToPath(new URL('../src/core/templates/templates.ts', import.meta.url));
const { templates, templateProject } = (await runnerImport(source, { configFile: false })).module;
const server = await servePages(`${draft}/site`);
const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
await mkdir(values.frames ?? previews, { recursive: true });
for (const key of positionals.length ? positionals : Object.keys(templates)) {
  const page = await openTemplate(browser, server.address, templateProject(key, 'en'));
  if (values.frames) {
    for (const at of values.at) {
      await page.fill('#frameNumber', String(Math.round(Number(at) * FRAMES)));
      await page.locator('#frameNumber').blur();
      await exportFile(page, 'frame-png', join(values.frames, `${key}-${at}.png`));
    }
  } else {
    const film = join(draft, `${key}.mp4`);
    await exportFile(page, 'mp4', film);
    writePreview(film, key, templates[key]);
  }
  await page.close();
  console.log(key);
}
await rm(draft, { recursive: true });
await browser.close();
await server.close();
