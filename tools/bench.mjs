/**
 * Runs the measurements of `bench/NAME.ts`: bundled first, as what ships is.
 * `bench/NAME.browser.ts` runs in a browser, every other in Node.
 */
import { readdir } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { chromium } from 'playwright';
import { build } from 'vite';
import { browserArguments, findChromium } from './chromium.mjs';

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const output = join(root, 'node_modules/.cache/bench');
const files = (await readdir(join(root, 'bench'))).filter(
  (file) => file.endsWith('.ts') && file !== 'measure.ts',
);
const all = files.map((file) => file.replace(/(\.browser)?\.ts$/, ''));
const wanted = process.argv.slice(2);
const unknown = wanted.filter((name) => !all.includes(name));
if (unknown.length) {
  console.error(`No such benchmark: ${unknown.join(', ')}. There are: ${all.join(', ')}`);
  process.exit(1);
}

const shared = { configFile: false, root, logLevel: 'warn', publicDir: false };

/** @param {string} name */
async function runInNode(name) {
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
  await import(pathToFileURL(join(output, `${name}.js`)).href);
}

/** @param {string} name */
async function runInBrowser(name) {
  const built = await build({
    ...shared,
    build: {
      write: false,
      target: 'chrome120',
      modulePreload: false,
      rolldownOptions: {
        input: join(root, 'bench', `${name}.browser.ts`),
        output: { codeSplitting: false },
      },
    },
  });
  const [{ code }] = [built].flat()[0].output;
  const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
  try {
    const page = await browser.newPage();
    page.on('console', (message) => console.log(message.text()));
    // An import ends only when the whole script has.
    await page.evaluate(
      (text) => import(URL.createObjectURL(new Blob([text], { type: 'text/javascript' }))).then(() => {}),
      code,
    );
  } finally {
    await browser.close();
  }
}

for (const name of wanted.length ? wanted : all) {
  console.log(`\n${name}`);
  await (files.includes(`${name}.browser.ts`) ? runInBrowser(name) : runInNode(name));
}
