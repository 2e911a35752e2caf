/** The built website in a real browser: what its visitors and their installed editor meet. */
import { cp, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { type PageServer, servePages } from '#desktop/app/page-server.ts';
import { languages } from '#site/addresses.ts';
import { defaultOutput } from '../tools/build.mjs';
import { browserArguments, findChromium } from '../tools/chromium.mjs';

/**
 * An ES module has no require of its own, so one is made to find the script on disk. The path is
 * what the accessibility test needs: it injects the file into pages and doesn't load it here.
 */
const axe = createRequire(import.meta.url).resolve('axe-core/axe.min.js');
/**
 * The order counts: started and languages are read by the index of a root, so '/en/' at 1 goes
 * with 'Import assets, then'. A language has to be put at the same place in each.
 */
const roots = ['/', '/en/', '/ja/'];
/** What the editor says last as it starts. */
const started = ['에셋을 가져온 뒤', 'Import assets, then', 'アセットを読み込んでから'];
/**
 * Three roots with three sections give nine paths; '/ja/' and 'guide/' become '/ja/guide/', and
 * the empty section is the home page.
 */
const pages = roots.flatMap((root) => ['', 'download/', 'guide/'].map((section) => root + section));

/** A copy, since somebody may build again meanwhile. */
async function copySite(): Promise<string> {
  const copy = await mkdtemp(join(tmpdir(), 'site-'));
  await cp(join(defaultOutput, 'site'), copy, { recursive: true });
  return copy;
}

/**
 * The folder, server and browser last for the whole run, while the context is replaced before each
 * test. A test that stops its server or changes the files makes its own, often under the same
 * name.
 */
let folder = '';
let server: PageServer;
let browser: Browser;
let context: BrowserContext;

beforeAll(async () => {
  folder = await copySite();
  server = await servePages(folder);
  browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
});
afterAll(async () => {
  // When beforeAll fails half way, the browser or the server is still undefined; the question
  // marks let the rest be cleaned up even then.
  await browser?.close();
  await server?.close();
  await rm(folder, { recursive: true, force: true });
});
beforeEach(async () => {
  // A new context starts with empty storage and without service workers, so what one test has
  // saved or installed doesn't reach the next. Korean is the language of the pages at '/', which
  // therefore stay where they are.
  context = await browser.newContext({ locale: 'ko-KR', reducedMotion: 'reduce' });
});
afterEach(() => context.close());

/**
 * Waits until the page's service worker can take over. The ready promise gives a worker that may
 * still be activating, hence the polling of its state. Tests call this before they take the server
 * away or deploy another build.
 */
async function installed(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const { active } = await navigator.serviceWorker.ready;
    while (active?.state !== 'activated') await new Promise((next) => setTimeout(next, 50));
  });
}

const cacheNames = (page: Page) => page.evaluate(() => caches.keys());

test('after one visit the editor starts without a network, in each language', async () => {
  // A server of its own, because it is closed half way; the shared one has to go on for the tests
  // that follow.
  const server = await servePages(folder);
  const page = await context.newPage();
  await page.goto(`${server.address}/edit/`);
  await installed(page);
  // Collects the paths of the requests in the page's caches. Origin and query are dropped, so a
  // kept '/edit/?new' would count as '/edit/'.
  const kept = await page.evaluate(async () => {
    const requests = await Promise.all(
      (await caches.keys()).map(async (name) => (await caches.open(name)).keys()),
    );
    return requests.flat().map(({ url }) => new URL(url).pathname);
  });
  expect(kept.length).toBeGreaterThan(100);
  // Video and sound are not to be among what a first visit stores.
  expect(kept.filter((path) => /\.(?:mp4|mp3|wav|webm)$/.test(path))).toEqual([]);

  // From here on only what the browser has kept can answer. Just '/edit/' was visited, yet the
  // editors in the two other languages have to start as well.
  await server.close();
  for (const [index, root] of roots.entries()) {
    await page.goto(`${server.address}${root}edit/`);
    await page.locator('#status', { hasText: started[index]! }).waitFor();
    await page.locator('.timeline-bar').first().waitFor();
  }
});

test('an editor whose parts have not all come says so, and can be loaded again', async () => {
  const page = await context.newPage();
  // Matches the exporter in the folder of whichever build is there, such as
  // '/image-effects/v-0123456789abcdef/exporter.js', so the test needn't know its name.
  const part = /\/v-[^/]+\/exporter\.js$/;
  await page.route(part, (route) => route.abort());
  await page.goto(`${server.address}/edit/`);
  const again = page.getByRole('button', { name: '다시 불러오기' });
  await again.waitFor();
  // The block has to go before the click, or the second attempt would fail like the first.
  await page.unroute(part);
  await again.click();
  await page.locator('#status', { hasText: started[0]! }).waitFor();
  expect(await again.isVisible()).toBe(false);
});

test('on a network that never answers the editor starts all the same', async () => {
  const server = await servePages(folder);
  const page = await context.newPage();
  await page.goto(`${server.address}/edit/`);
  await installed(page);
  await server.close();
  // Connections are remembered because nothing else ends them: closing a server only stops new
  // ones and waits for those that are open.
  const sockets = new Set<Socket>();
  // Listens on the port that the closed server had, since service worker and caches belong to an
  // origin, and the port is part of it. A closed port refuses at once; this one accepts and leaves
  // the browser waiting.
  const silent = createServer((socket) => void sockets.add(socket)).listen(
    Number(new URL(server.address).port),
  );
  // Waiting for the load event could take as long as a request that the silent server holds, so
  // goto returns as soon as the navigation is committed.
  await page.goto(`${server.address}/edit/?open`, { waitUntil: 'commit' });
  await page.locator('#status', { hasText: started[0]! }).waitFor();
  for (const socket of sockets) socket.destroy();
  silent.close();
});

test('without a network a photo comes in, and the video beside it is refused with what it needs', async () => {
  const server = await servePages(folder);
  const page = await context.newPage();
  await page.goto(`${server.address}/en/edit/`);
  await installed(page);
  await server.close();
  await page.goto(`${server.address}/en/edit/?new`);
  await page.locator('#status', { hasText: started[1]! }).waitFor();
  // Four bytes of text will do for a film, as the refusal expected below is about the missing
  // connection and not about its contents.
  const video = { name: 'film.mp4', mimeType: 'video/mp4', buffer: Buffer.from('film') };
  const photo = await readFile(join(folder, 'image-effects/assets/cat.png'));
  await page.setInputFiles('#uploadAssets', [
    video,
    { name: 'cat.png', mimeType: 'image/png', buffer: photo },
  ]);
  // Both files come in one selection, but are judged one by one: the photo counts as imported, and
  // the film is named with the reason why it was skipped.
  const said = /Imported 1 asset.* Skipped 1\. film\.mp4: .* Connect to the internet/;
  await page.locator('#status', { hasText: said }).waitFor();
});

test('a font that was asked for without a network comes once that is back', async () => {
  // With service workers blocked, the font has to come over the network, which setOffline can cut.
  // This context isn't the shared one, so the test closes it itself.
  const visitor = await browser.newContext({ locale: 'ko-KR', serviceWorkers: 'block' });
  const page = await visitor.newPage();
  await page.goto(`${server.address}/edit/?new`);
  await page.locator('#status', { hasText: started[0]! }).waitFor();
  await page.getByRole('tab', { name: '도구' }).click();
  await page.getByRole('button', { name: '텍스트 박스 화면에 바로 입력' }).click();
  await visitor.setOffline(true);
  await page.selectOption('#textFont', 'jua');
  await page.locator('#status', { hasText: '글꼴 “jua”을 불러오지 못했습니다.' }).waitFor();
  await visitor.setOffline(false);
  // Another font is chosen in between, so that 'jua' is a change of the selection again and is
  // asked for a second time.
  await page.selectOption('#textFont', 'do-hyeon');
  await page.selectOption('#textFont', 'jua');
  // The sample is Korean because check looks at the faces that its characters need; a font can be
  // split into files by ranges of characters.
  const isThere = () => page.evaluate(() => document.fonts.check('48px Jua', '텍스트'));
  await expect.poll(isThere).toBe(true);
  await visitor.close();
});

/** Puts the next build in the place of the one that the folder holds, as a host does. */
async function deployNext(folder: string): Promise<{ old: string; next: string }> {
  const effects = join(folder, 'image-effects');
  // This file has no build in its address, so the new one takes the place of the old, unlike those
  // in the versioned folder.
  await writeFile(join(effects, 'prores-worker.js'), 'of the next build');
  const old = (await readdir(effects)).find((name) => name.startsWith('v-'))!;
  const next = 'v-0123456789abcdef';
  // After the renaming, addresses with the old name find no file on the server.
  await rename(join(effects, old), join(effects, next));
  const editors = roots.map((root) => join(root, 'edit/index.html'));
  // These files mention the build by name, so the name is replaced in each to match the renamed
  // folder. The changed text of sw.js is also what makes the browser see a new service worker.
  for (const name of ['sw.js', 'build-manifest.json', ...editors]) {
    const text = await readFile(join(folder, name), 'utf8');
    await writeFile(join(folder, name), text.replaceAll(old, next));
  }
  return { old, next };
}

test('an update leaves the page that is open whole, and its files go with the next visit', async () => {
  // The deployment rewrites files, so it gets a copy of its own instead of the shared folder.
  const folder = await copySite();
  const server = await servePages(folder);
  const page = await context.newPage();
  await page.goto(`${server.address}/edit/`);
  await installed(page);
  // Loaded again before the deployment, now that the worker is active, so this is a page of the
  // old build that the worker can serve.
  await page.goto(`${server.address}/edit/?new`);
  const { old, next } = await deployNext(folder);
  await page.evaluate(async () => {
    // The listener is there before the update is asked for; a change of controller that came
    // earlier than the listener would be missed, and the wait wouldn't end.
    const changed = new Promise((done) => {
      navigator.serviceWorker.addEventListener('controllerchange', done, { once: true });
    });
    await (await navigator.serviceWorker.getRegistration())!.update();
    await changed;
  });
  // What it hasn't needed until now is no longer on the server.
  const exporter = `import('/image-effects/${old}/exporter.js').then(Object.keys)`;
  // The names of the module's exports are compared, so a page sent in place of the missing file
  // wouldn't pass for it.
  expect(await page.evaluate(exporter)).toContain('exportProject');
  // FFmpeg's worker is there still, but speaks as the next build does.
  const worker = `fetch('/image-effects/prores-worker.js?v=${old}').then((response) => response.text())`;
  expect(await page.evaluate(worker)).not.toBe('of the next build');
  // The page of the old build closes first, since its files may go only when nobody uses them any
  // more.
  await page.close();
  const visit = await context.newPage();
  await visit.goto(`${server.address}/edit/`);
  // Polled, because the old cache is removed some time after the visit has loaded.
  await expect.poll(() => cacheNames(visit)).not.toContain(`vimbrel-runtime-${old}`);
  expect(await cacheNames(visit)).toContain(`vimbrel-runtime-${next}`);
  // Without the server, the start below shows that the new build was kept whole and not just named
  // in a cache.
  await server.close();
  // The page that was asked for with "?new" was one of the old build.
  await visit.goto(`${server.address}/edit/`);
  await visit.locator('#status', { hasText: started[0]! }).waitFor();
  await rm(folder, { recursive: true });
});

test('after an update that broke off the editor still starts without a network', async () => {
  const folder = await copySite();
  const server = await servePages(folder);
  const page = await context.newPage();
  await page.goto(`${server.address}/edit/`);
  await installed(page);
  const { next } = await deployNext(folder);
  // A part that the editor doesn't start with.
  const assets = join(folder, 'image-effects', next, 'assets');
  const worker = (await readdir(assets)).find((name) => name.startsWith('embedding-worker'))!;
  // Without this file the new service worker can't complete its installation, while the editor
  // itself still starts from the server.
  await rm(join(assets, worker));
  await page.goto(`${server.address}/edit/`);
  await page.locator('#status', { hasText: started[0]! }).waitFor();
  // Makes sure that the page shown was already the new build's, so that new page and old service
  // worker really meet.
  expect(await page.content()).toContain(next);
  await page.evaluate(async () => {
    const registration = (await navigator.serviceWorker.getRegistration())!;
    // A rejection is what a broken update may well give, so it is swallowed; the state afterwards
    // is what counts.
    await registration.update().catch(() => {});
    // The installing worker is gone from the registration once its installation has ended, well or
    // badly. Closing the page earlier would leave the outcome open.
    while (registration.installing) await new Promise((next) => setTimeout(next, 50));
  });
  await page.close();
  await server.close();
  // Two visits, because a first start that threw away something it needs would show only at the
  // second.
  for (const visit of ['first', 'second']) {
    const page = await context.newPage();
    await page.goto(`${server.address}/edit/?${visit}`);
    await page.locator('#status', { hasText: started[0]! }).waitFor();
    await page.close();
  }
  await rm(folder, { recursive: true });
});

// A saved language goes before the browser's: 'ja' wins over ko-KR. One without pages leads to
// English, as fr-FR does, but a saved 'fr' is ignored. An address that names its language stays,
// so ko-KR keeps '/en/'. Query and hash survive on the home page, while the editor ends up without
// its '?new'.
test.each([
  { locale: 'ja-JP', from: '/?a=1#templates', to: '/ja/?a=1#templates' },
  { locale: 'fr-FR', from: '/download/', to: '/en/download/' },
  // There are no Chinese pages.
  { locale: 'zh-TW', from: '/guide/', to: '/en/guide/' },
  { locale: 'ko-KR', from: '/en/', to: '/en/' },
  { locale: 'ko-KR', saved: 'ja', from: '/edit/?new', to: '/ja/edit/' },
  { locale: 'ko-KR', saved: 'fr', from: '/', to: '/' },
])('a browser in $locale that chose $saved comes from $from to $to', async ({ locale, saved, from, to }) => {
  const visitor = await browser.newContext({ locale, serviceWorkers: 'block' });
  // An init script runs before those of the page, so the choice is already stored when the page
  // decides where to go.
  if (saved) await visitor.addInitScript((code) => localStorage.setItem('vimbrel.lang', code), saved);
  const page = await visitor.newPage();
  await page.goto(server.address + from);
  await page.waitForURL(server.address + to);
  await visitor.close();
});

test('the home page offers to go on with work, and opens projects that its address brings', async () => {
  const page = await context.newPage();
  await page.goto(server.address);
  // Writes a backup straight into the editor's database, so that the home page can be tried with
  // chosen layers and flags without running an editor.
  const keep = (id: string, dirty: boolean) =>
    page.evaluate(
      ([id, dirty]) =>
        new Promise<void>((done) => {
          // The version matters: a number below the stored one fails to open, and a higher one
          // would start an upgrade, for which nothing is prepared here.
          const opening = indexedDB.open('vimbrel-editor', 2);
          opening.onsuccess = () => {
            const change = opening.result.transaction('backup', 'readwrite');
            const project = { layers: [{ id }] };
            change.objectStore('backup').put({ project, savedAt: 0, fileName: 'Trip', dirty }, 'current');
            // The write is certain only when the transaction completes, not when put returns. The
            // connection is closed before the test goes on, so it can't hold up the page's own.
            change.oncomplete = () => {
              opening.result.close();
              done();
            };
          };
        }),
      [id, dirty] as const,
    );
  // Three cases follow: the untouched 'demo-cat' isn't offered, another layer is, and so is
  // 'demo-cat' with unsaved changes.
  await keep('demo-cat', false);
  // That something doesn't appear can be checked only after the page has had its time, hence the
  // wait for a quiet network.
  await page.reload({ waitUntil: 'networkidle' });
  expect(await page.locator('#resume').isVisible()).toBe(false);
  await keep('layer-1', false);
  await page.reload();
  await page.locator('#resume').waitFor();
  await keep('demo-cat', true);
  await page.reload();
  await page.locator('#resume').waitFor();
  expect(await page.locator('#resumeInfo').textContent()).toMatch(
    /^Trip · 자동 저장 .* · 파일에 저장하지 않은/,
  );

  // The hash holds an encoded {}. Only the hash differs from the page that is open, so the browser
  // doesn't load it again; the page has to notice the change and go to the editor itself.
  await page.goto(`${server.address}/#json=%7B%7D`);
  await page.waitForURL(`${server.address}/edit/**`);
});

test('the home page offers the work of each editor once that is closed', async () => {
  const home = await context.newPage();
  await home.goto(`${server.address}/guide/`);
  // Reads the saved work as text from a page of the same origin, so a title can be looked for
  // wherever it stands. Opened without a number, the database comes in the version it has.
  const backups = () =>
    home.evaluate(
      () =>
        new Promise<string>((done) => {
          const opening = indexedDB.open('vimbrel-editor');
          opening.onsuccess = () => {
            const asked = opening.result.transaction('backup').objectStore('backup').getAll();
            asked.onsuccess = () => {
              opening.result.close();
              done(JSON.stringify(asked.result));
            };
          };
        }),
    );
  const editors: Page[] = [];
  for (const title of ['Trip', 'Zoo']) {
    const editor = await context.newPage();
    await editor.goto(`${server.address}/edit/?new`);
    await editor.locator('#status', { hasText: started[0]! }).waitFor();
    // Clicked from within the page, the button needn't be visible, whereas a click by Playwright
    // would wait until its tab is open.
    await editor.evaluate(() => document.getElementById('addText')!.click());
    await editor.locator('.inline-text-edit:focus').waitFor();
    await editor.keyboard.type(title);
    await editor.keyboard.press('Escape');
    editors.push(editor);
    // The editor saves its backup in its own time, so the test waits up to a minute for the title
    // before it opens the next one.
    await expect.poll(backups, { timeout: 60_000 }).toContain(title);
  }
  await home.goto(server.address, { waitUntil: 'networkidle' });
  // Both works are still open in their editors, so neither is offered.
  expect(await home.locator('#resume').isVisible()).toBe(false);
  // Only Zoo becomes free. The home page was loaded before this and isn't reloaded, so its offer
  // has to appear by itself; the late page finds it as it loads.
  await editors[1]!.close();
  const late = await context.newPage();
  await late.goto(server.address);
  await late.locator('#resume').waitFor();
  await home.locator('#resume a').click();
  await home.locator('#status', { hasText: '브라우저 백업에서 복구했습니다.' }).waitFor();
  await home.locator('.timeline-bar', { hasText: 'Zoo' }).waitFor();

  // The late page still offers Zoo, which the first one has opened meanwhile. It has to say so and
  // not open the same work twice.
  await late.locator('#resume a').click();
  await late.locator('#status', { hasText: '다른 탭에 열려 있습니다.' }).waitFor();
});

test('an installed editor keeps unsaved work on a full disk, and opens files whatever its window shows', async () => {
  // Installing needs a profile on disk, as the contexts of the other tests are private ones. The
  // file to open lies in it too and goes with it at the end.
  const profile = await mkdtemp(join(tmpdir(), 'profile-'));
  const file = join(profile, 'Trip.vimbrel');
  await writeFile(file, '{}');
  const launch = { executablePath: findChromium(), args: browserArguments, locale: 'ko-KR' };
  const context = await chromium.launchPersistentContext(profile, launch);
  const page = await context.newPage();
  const manifestId = `${server.address}/edit/`;
  await page.goto(manifestId);
  await installed(page);
  const client = await context.newCDPSession(page);
  await client.send('PWA.install', { manifestId });
  await client.send('PWA.launch', { manifestId });
  await page.reload();
  // Persisted storage is what the browser doesn't clear by itself when the disk runs full. The
  // grant can come after the reload, so it is polled.
  await expect.poll(() => page.evaluate(() => navigator.storage.persisted())).toBe(true);
  for (const section of ['edit/', '', 'download/', 'guide/']) {
    await page.goto(`${server.address}/${section}`);
    // Opens the file as the system would with the installed app. Whichever section the window
    // shows, it has to end at the editor's address.
    await client.send('PWA.launchFilesInApp', { manifestId, files: [file] });
    await page.waitForURL(manifestId);
    // The file holds only {}, so a message that names it is awaited, which is enough to show that
    // it arrived.
    await page.getByText('Trip.vimbrel 파일은').waitFor();
  }
  await context.close();
  await rm(profile, { recursive: true });
});

test('the browser finds nothing that keeps an editor from being installed', async () => {
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  for (const root of roots) {
    await page.addInitScript(
      (language) => localStorage.setItem('vimbrel.lang', language),
      languages[roots.indexOf(root)],
    );
    await page.goto(`${server.address}${root}edit/`);
    const { installabilityErrors } = await session.send('Page.getInstallabilityErrors');
    // Test browsers are private ones.
    expect(installabilityErrors.filter(({ errorId }) => errorId !== 'in-incognito')).toEqual([]);
    const { url, errors } = await session.send('Page.getAppManifest');
    // Each language has a manifest of its own; its address and its errors are compared together,
    // so a failure shows both.
    expect([url, errors]).toEqual([`${server.address}${root}manifest.webmanifest`, []]);
  }
});

test.each([320, 375])('on a phone of %i pixels the menu is one line in every language', async (width) => {
  const page = await context.newPage();
  await page.setViewportSize({ width, height: 640 });
  for (const address of roots) {
    await page.goto(server.address + address);
    // Counts the different heights at which the links begin: tops of 12, 12 and 12 make one line,
    // while 12, 12 and 40 would make two.
    const lines = await page
      .locator('.tabs > a')
      .evaluateAll((entries) => new Set(entries.map((entry) => entry.getBoundingClientRect().top)).size);
    const wide = await page.evaluate(() => document.documentElement.scrollWidth);
    // The page is as wide as the screen only if nothing sticks out. The address stands on both
    // sides merely so that a failure names the page.
    expect({ address, lines, wide }).toEqual({ address, lines: 1, wide: width });
  }
});

test('a link to a section that has yet to rise into its place leaves room below the bar', async () => {
  const page = await context.newPage();
  // The shared context asks for reduced motion, which has to be undone here for sections to rise
  // at all.
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  await page.goto(server.address + roots[0]);
  // With smooth scrolling, the position read one frame later would be somewhere on the way.
  await page.addStyleTag({ content: 'html { scroll-behavior: auto }' });
  const room = await page.evaluate(async () => {
    location.hash = 'templates';
    await new Promise(requestAnimationFrame);
    // Unlike its rectangle, this is where it comes to rest.
    let top = 0;
    let element = document.getElementById('templates');
    for (; element; element = element.offsetParent as HTMLElement | null) top += element.offsetTop;
    // The distance from the window's top at rest: a section at 1000 with the page scrolled to 912
    // leaves 88.
    return top - scrollY;
  });
  // A precision of -1 allows for less than 5 pixels either way, so 84 passes and 95 doesn't.
  expect(room).toBeCloseTo(88, -1);
});

test('pages are accessible in both themes, and each of their links answers', async () => {
  // Links are gathered from the pages first and asked for at the end; the set lets one that stands
  // on several pages be asked for once.
  const links = new Set<string>();
  // The page for an unknown address is checked as well. The language stored for each is that of
  // its path: 'ja' for '/ja/guide/', and 'ko' where the path names none.
  for (const path of [...pages, '/nothing-here']) {
    const page = await context.newPage();
    // Picked by hand, a language stays.
    await page.addInitScript(
      (language) => localStorage.setItem('vimbrel.lang', language),
      /^\/(en|ja)\//.exec(path)?.[1] ?? 'ko',
    );
    await page.goto(server.address + path);
    await page.addScriptTag({ path: axe });
    for (const colorScheme of ['light', 'dark'] as const) {
      await page.emulateMedia({ colorScheme });
      const faults = await page.evaluate(async () => {
        const { axe } = window as unknown as { axe: { run(): Promise<{ violations: Violation[] }> } };
        interface Violation {
          id: string;
          nodes: { html: string; failureSummary: string }[];
        }
        const { violations } = await axe.run();
        // One line for each faulty element, with its markup cut to 200 characters, so the
        // comparison with an empty list prints something readable.
        return violations.flatMap(({ id, nodes }) =>
          nodes.map((node) => `${id}: ${node.html.slice(0, 200)} ${node.failureSummary}`),
        );
      });
      expect(faults, `${path} ${colorScheme}`).toEqual([]);
    }
    // Relative addresses are resolved against the page. Other origins are left out, and query and
    // hash are dropped, so '/guide/#top' is asked for as '/guide/'.
    const found = await page.evaluate(() =>
      Array.from(document.querySelectorAll('[href], [src], [poster]'), (element) =>
        ['href', 'src', 'poster'].map((name) => element.getAttribute(name)),
      )
        .flat()
        .filter((address) => address !== null)
        .map((address) => new URL(address, location.href))
        .filter(({ origin }) => origin === location.origin)
        .map(({ pathname }) => pathname),
    );
    for (const link of found) links.add(link);
    await page.close();
  }
  const dead: string[] = [];
  // Dead links are collected instead of failing at the first, so one run names them together.
  for (const link of links) if (!(await fetch(server.address + link)).ok) dead.push(link);
  expect(dead).toEqual([]);
});
