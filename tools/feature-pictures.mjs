/**
 * Takes the download page's pictures of the desktop application, from the application as it is built now:
 * `node tools/feature-pictures.mjs [NAME…]`. Agents' commands run through its own tool. The models are the small ones of
 * the tests, which know colours and a few words, so the search looks for a colour.
 */
import { execFile, execFileSync } from 'node:child_process';
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { chromium } from 'playwright';
import { buildIfChanged, defaultOutput, loadSource } from './build.mjs';

const site = fileURLToPath(new URL('../src/site/assets/features/', import.meta.url));
const samples = fileURLToPath(new URL('../src/page/assets/', import.meta.url));

await buildIfChanged();
const { createDesk } = await loadSource('tests/support/application.ts');
const { serveMadeModels } = await loadSource('tests/support/made-models/served.ts');
const { packFolder } = await loadSource('src/desktop/service/packages/packing.ts');
const { templateProject } = await loadSource('src/core/templates/templates.ts');
const served = await serveMadeModels();
/**
 * Port 0 lets the browser pick a free one. It writes its choice to the first line of
 * DevToolsActivePort, which is why that file is read only after the start.
 */
const desk = await createDesk({ models: served.models, switches: ['--remote-debugging-port=0'] });
const started = await desk.start();
const [port] = (await readFile(join(desk.folder, 'user/browser/DevToolsActivePort'), 'utf8')).split('\n');
const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);

/** @param {number} seconds */
const pause = (seconds) => new Promise((done) => setTimeout(done, seconds * 1000));

/**
 * A template as a folder of its own, with more media in its library. `panes` are the sizes of the editor's panes.
 * @param {string} key @param {{ change?: (project: any) => void, more?: string[], panes?: object }} [options]
 */
async function openProject(key, { change = () => {}, more = [], panes = {} } = {}) {
  // An init script runs before the scripts of pages loaded later, so the sizes must be registered
  // before the project is opened below.
  await browser.contexts()[0].addInitScript((sizes) => {
    localStorage.setItem('vimbrel.editor-layout', JSON.stringify(sizes));
  }, panes);
  const project = templateProject(key, 'en');
  const folder = join(desk.folder, project.name);
  await mkdir(join(folder, 'media'), { recursive: true });
  // A set, so that media used by several layers, or also named in `more`, is copied once.
  const media = new Set(more);
  for (const clip of project.layers) {
    if (!clip.src) continue;
    // A layer's `/image-effects/assets/videos/galaxy.mp4` goes into the set as
    // `videos/galaxy.mp4`, relative to `samples`, and the layer then points to `media/galaxy.mp4`.
    // Folders are dropped, so the base names within one project have to differ.
    media.add(clip.src.replace('/image-effects/assets/', ''));
    clip.name ??= basename(clip.src);
    clip.src = `media/${basename(clip.src)}`;
  }
  for (const path of media) await cp(join(samples, path), join(folder, 'media', basename(path)));
  // Without `more` the template's own list of assets stays as it is. With it,
  // `photos/bay-beach.jpg` in first place becomes `more-0`, named `bay-beach`, at
  // `media/bay-beach.jpg`.
  if (more.length) {
    project.assets = more.map((path, index) => ({
      ...{ id: `more-${index}`, name: basename(path).replace(/\..*/, ''), src: `media/${basename(path)}` },
    }));
  }
  // Runs once the media is copied and before the project is written and packed, so it may add
  // files to the media folder as well as alter the project. It must work synchronously and in
  // place: its result is neither awaited nor used.
  change(project);
  await writeFile(join(folder, 'project.vimbrel'), JSON.stringify(project));
  const file = `${folder}.vbrv`;
  await packFolder(folder, file, { contentAddressed: true });
  await started.application.projects.open(file);
  // The window is recognised by a title that begins with the project's name. Titles keep the order
  // of `pages`, so the index found in one fits the other.
  const pages = browser.contexts().flatMap((context) => context.pages());
  const titles = await Promise.all(pages.map((page) => page.title()));
  const page = pages[titles.findIndex((title) => title.startsWith(project.name))];
  // 1920 by 1080 pixels, with texts that can be read on the website.
  const session = await page.context().newCDPSession(page);
  // 1440 by 810 times 4/3 gives the 1920 by 1080.
  const size = { width: 1440, height: 810, deviceScaleFactor: 4 / 3, mobile: false };
  await session.send('Emulation.setDeviceMetricsOverride', size);
  await page.emulateMedia({ colorScheme: 'dark' });
  /** What an agent does. @param {string[]} args */
  const agent = async (...args) => {
    // The socket in the desk's folder leads the command to the application started here.
    const env = { ...process.env, VIMBREL_SOCKET: join(desk.folder, 'control.sock') };
    // A command that exits with an error rejects, but the error carries its `stdout` too, so the
    // answer is read the same way in both cases. No shell is involved: JSON and sentences with
    // spaces pass as single arguments without quoting.
    const { stdout } = await promisify(execFile)(
      process.execPath,
      [`${defaultOutput}/desktop/vimbrel.js`, ...args, '--project', file],
      { env },
    ).catch((error) => error);
    const answer = JSON.parse(stdout);
    // Stops the take, so that no picture is made of a step that failed.
    if (answer.error) throw new Error(stdout);
    return answer;
  };
  /** @param {string} name */
  const take = async (name) => {
    await pause(3);
    const { data } = await session.send('Page.captureScreenshot', { format: 'png' });
    // The lossless capture stays in the desk's folder; only the JPEG made from it goes to the
    // website's sources, over an earlier one of that name.
    const whole = join(desk.folder, `${name}.png`);
    await writeFile(whole, Buffer.from(data, 'base64'));
    await mkdir(site, { recursive: true });
    execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', whole, '-q:v', '4', join(site, `${name}.jpg`)]);
  };
  await pause(4);
  return { page, agent, take };
}

/** @param {import('playwright').Page} page @param {number} frame */
async function seek(page, frame) {
  await page.fill('#frameNumber', String(frame));
  await page.press('#frameNumber', 'Enter');
  await page.locator('#frameNumber').blur();
}

const photos = ['bay-beach', 'mountain-lake', 'rain-window', 'desert-stars', 'coffee-table', 'forest-rays'];
const videos = ['ocean-waves', 'galaxy'];

/**
 * The keys are the names accepted on the command line. Each take opens a project of its own,
 * brings the editor into the state to be shown and calls `take` last.
 */
const takes = {
  async 'ai-search'() {
    const more = [
      ...photos.map((name) => `photos/${name}.jpg`),
      ...videos.map((name) => `videos/${name}.mp4`),
    ];
    const panes = { assets: 440, timeline: 0.36 };
    const { page, agent, take } = await openProject('winter-weekend', { more, panes });
    await page.click('.timeline-bar[data-layer-id="title"]');
    // A click from inside the page also reaches an element that is not visible, for which
    // Playwright's own click would wait. If there is no such element, nothing happens.
    await page.evaluate(() => document.getElementById('semanticMode')?.click());
    await agent('assets', 'search', 'blue');
    await seek(page, 90);
    await page.fill('#assetSearch', 'blue');
    await page.press('#assetSearch', 'Enter');
    await take('ai-search');
  },
  async 'build-scene'() {
    const { page, agent, take } = await openProject('zoom-and-pan');
    await page.click('.timeline-bar[data-layer-id="title"]');
    await page.click('#aiButton');
    await seek(page, 90);
    await agent('sheet', '--count', '6');
    const clip = {
      id: 'place',
      text: { content: 'KAENA POINT', fontFamily: 'black-han-sans', fontSize: 44, color: '#ffffff' },
      ...{ placement: { x: 0, y: 120 }, timing: { start: 1, end: 6 } },
    };
    await agent('patch', JSON.stringify([{ op: 'add', clip }]), '--no-compare');
    await agent('frame', '3');
    await take('build-scene');
  },
  async 'review-frame'() {
    const { page, agent, take } = await openProject('slow-morning');
    await page.click('.timeline-bar[data-layer-id="quote"]');
    await seek(page, 120);
    await agent('show', '4', '--note', 'The quote could start a little lower. Shall I move it?');
    await page.click('#aiButton');
    await take('review-frame');
  },
  async 'direct-look'() {
    const { page, take } = await openProject('forest-shafts');
    await page.click('.timeline-bar[data-layer-id="bg"]');
    await seek(page, 75);
    await page.click('[data-group="anim"]');
    // The exact match leaves out longer texts that contain the word, and the last one is taken
    // where several remain.
    await page.getByText('Light', { exact: true }).last().click();
    await take('direct-look');
  },
  async subtitles() {
    const { page, take } = await openProject('summer-sale', {
      change(project) {
        // The made model hears two lines in a low tone, which are written over below.
        const media = join(desk.folder, project.name, 'media');
        // Five seconds of a 200 Hz tone become the sound of the template's film, whose picture is
        // copied without encoding. `-shortest` ends the result with the shorter of the two, so
        // `duration` and `timing` below say 5 as well. At 30 frames a second that makes 150
        // frames, and the frames sought later, 60 and 90, lie within them.
        const tone = ['-f', 'lavfi', '-i', 'sine=200:r=48000:d=5'];
        const film = ['-i', join(media, 'beach-sunset.mp4'), '-c:v', 'copy', '-shortest'];
        execFileSync('ffmpeg', ['-v', 'error', ...tone, ...film, join(media, 'speech.mp4')]);
        const video = { duration: 5, fps: 30, loop: false, muted: false, hasAudio: true };
        // Only the first layer is kept, with its remaining properties; the project's length is
        // then cut to that of the film.
        const [background] = project.layers;
        project.layers = [
          {
            ...background,
            name: 'Evening at the beach',
            src: 'media/speech.mp4',
            video,
            timing: { start: 0, end: 5 },
            effects: [],
          },
        ];
        project.duration = 5;
      },
    });
    // The film's sound has a bar of its own.
    await page.locator('.timeline-bar', { hasText: 'Evening' }).last().click();
    await seek(page, 60);
    await page.evaluate(() => document.getElementById('autoSubtitle')?.click());
    await page.click('#autoSubtitleStart');
    const lines = page.locator('#autoSubtitleCues input');
    // Once the second line is there the first is too, so both can be written over.
    await lines.nth(1).waitFor({ timeout: 120_000 });
    await lines.nth(0).fill('We came for the sunset.');
    await lines.nth(1).fill('We stayed for the stars.');
    await page.click('#autoSubtitleAdd');
    // Finds the bar by a word of the second line filled in above; the two texts have to change
    // together.
    await page.locator('.timeline-bar', { hasText: 'stars' }).click();
    await page.click('[data-group="basic"]');
    await page.selectOption('#textFont', 'noto-sans-kr');
    await seek(page, 90);
    await take('subtitles');
  },
};

/**
 * Without names every take runs. A name that matches no key is passed over silently.
 */
const wanted = process.argv.slice(2);
// The takes share one application and one browser connection, so they run one after another. The
// first that fails ends the run, and everything started above is still closed.
try {
  for (const [name, take] of Object.entries(takes)) {
    if (wanted.length && !wanted.includes(name)) continue;
    console.log(name);
    await take();
  }
} finally {
  await browser.close();
  await desk.close();
  served.close();
}
