/**
 * Runs the measurements of `bench/NAME.ts`: bundled first, as what ships is.
 * `bench/NAME.browser.ts` runs in a browser, every other in Node.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { chromium } from 'playwright';
import { build } from 'vite';
import { browserArguments, findChromium } from './chromium.mjs';
import { readEngineFile } from './engine.mjs';
import { joinPage } from './page-markup.mjs';

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const output = join(root, 'node_modules/.cache/bench');
/**
 * The file measure.ts lies in the same folder but isn't a benchmark, so it can't be asked for or
 * run.
 */
const files = (await readdir(join(root, 'bench'))).filter(
  (file) => file.endsWith('.ts') && file !== 'measure.ts',
);
/**
 * The name alone is what one types: 'x.ts' and 'x.browser.ts' both become 'x'.
 */
const all = files.map((file) => file.replace(/(\.browser)?\.ts$/, ''));
const wanted = process.argv.slice(2);
/**
 * Names are checked before anything is built, so a typing error doesn't show only after minutes of
 * measuring.
 */
const unknown = wanted.filter((name) => !all.includes(name));
if (unknown.length) {
  console.error(`No such benchmark: ${unknown.join(', ')}. There are: ${all.join(', ')}`);
  process.exit(1);
}

/**
 * The settings of both kinds of build; configFile is off, so a Vite configuration of the project
 * has no say here.
 */
const shared = { configFile: false, root, logLevel: 'warn', publicDir: false };

/** @param {string} name */
async function runInNode(name) {
  // Dependencies are bundled too, and into one file. The output folder isn't emptied, since each
  // benchmark writes a file of its own name there.
  await build({
    ...shared,
    ssr: { noExternal: true, target: 'node' },
    build: {
      outDir: output,
      emptyOutDir: false,
      ssr: true,
      target: 'node20',
      minify: false,
      rolldownOptions: {
        input: { [name]: join(root, 'bench', `${name}.ts`) },
        output: { entryFileNames: '[name].js', codeSplitting: false },
      },
    },
  });
  // Importing the bundle is what runs it, in this very process; the await lasts until its top
  // level has finished.
  await import(pathToFileURL(join(output, `${name}.js`)).href);
}

/**
 * Serves a bundle as a page of this machine's own, where the browser allows everything, and with it FFmpeg.
 * @param {string} name
 */
async function serveBundle(name) {
  // The result stays in memory and is served from there. With an inline limit of 0, assets remain
  // files that the page has to request.
  const built = await build({
    ...shared,
    base: './',
    worker: { format: 'es' },
    build: {
      write: false,
      target: 'chrome120',
      modulePreload: false,
      assetsInlineLimit: 0,
      rolldownOptions: {
        input: join(root, 'bench', `${name}.browser.ts`),
        output: { codeSplitting: false, entryFileNames: 'bench.js' },
      },
    },
  });
  // Vite returns one result or a list of them; flat makes both a list, whose first entry is used.
  const files = new Map([built].flat()[0].output.map((file) => [file.fileName, file]));
  const server = createServer(async (request, response) => {
    const path = new URL(request.url ?? '/', 'http://localhost').pathname.slice(1);
    if (path === 'page.html') {
      response.end(await joinPage(join(root, 'src/page/page.html'), {}));
      return;
    }
    // A path is looked for in the bundle, then among the engine's files. Anything else, '/'
    // included, gets an empty page, which is where the benchmark is imported.
    const file = files.get(path);
    const engine = file ? null : await readEngineFile(path);
    response.setHeader(
      'Content-Type',
      engine?.type ?? (path.endsWith('.js') ? 'text/javascript' : 'text/html'),
    );
    response.end(
      file ? (file.type === 'chunk' ? file.code : file.source) : (engine?.body ?? '<!doctype html>'),
    );
  });
  // Port 0 lets the system pick a free one, which the caller reads from the server's address.
  await new Promise((listening) => server.listen(0, '127.0.0.1', () => listening(undefined)));
  return server;
}

/** @param {string} name */
async function runInBrowser(name) {
  const server = await serveBundle(name);
  // A profile of its own: without one the browser keeps a page's files in memory.
  const profile = await mkdtemp(join(tmpdir(), 'bench-'));
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: findChromium(),
    args: browserArguments,
  });
  try {
    const page = await context.newPage();
    page.on('console', (message) => console.log(message.text()));
    const session = await /** @type {import('playwright').Browser} */ (
      context.browser()
    ).newBrowserCDPSession();
    // Lets a benchmark call browserMemory() from its page, which can't see processes itself. The
    // sizes of the browser's processes are added up, so memory that they share counts more than
    // once.
    await page.exposeFunction('browserMemory', async () => {
      const { processInfo } = await session.send('SystemInfo.getProcessInfo');
      const sizes = await Promise.all(processInfo.map(({ id }) => residentMemory(id)));
      return sizes.reduce((sum, size) => sum + size, 0);
    });
    await page.goto(`http://127.0.0.1:${server.address().port}/`);
    // An import ends only when the whole script has.
    await page.evaluate(() => import('/bench.js').then(() => {}));
  } finally {
    // The browser closes first, as it still uses both the server and the profile.
    await context.close();
    server.close();
    await rm(profile, { recursive: true, force: true });
  }
}

/** MiB that a process holds; 0 where that can't be read. @param {number} id */
async function residentMemory(id) {
  // A process that has ended meanwhile, or a system without /proc, gives an empty text and so 0.
  // The figure is in KiB: 204800 becomes 200.
  const status = await readFile(`/proc/${id}/status`, 'utf8').catch(() => '');
  return Number(/VmRSS:\s*(\d+)/.exec(status)?.[1] ?? 0) / 1024;
}

// One after the other, so that benchmarks don't compete for the machine.
for (const name of wanted.length ? wanted : all) {
  console.log(`\n${name}`);
  await (files.includes(`${name}.browser.ts`) ? runInBrowser(name) : runInNode(name));
}
