/** How long a project of 500 clips takes from its address to its first picture, in the built editor. */
import { execFile } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { BrowserContext } from 'playwright';
import { servePages } from '#desktop/app/page-server.ts';
import { createWorkshop, picture, type Served } from '#desktop/service/testing/served-project.ts';
import type { EditorOptions } from '../tests/support/editor.ts';
import { openServed } from '../tests/support/served-editor.ts';
import { browserArguments, findChromium } from '../tools/chromium.mjs';
import { measureAsync, ratio } from './measure.ts';

// It can't be bundled.
const { chromium }: typeof import('playwright') = createRequire(import.meta.url)('playwright');

const output = await mkdtemp(join(tmpdir(), 'bench-reopen-'));
const workshop = createWorkshop();
const clips = Array.from({ length: 500 }, (_, index) => ({
  id: `clip-${index}`,
  timing: { start: index / 10, end: index / 10 + 3 },
  ...(index % 2 ? { text: { content: `Caption ${index}` } } : { src: `media/${index % 20}.png` }),
}));
const files = Object.fromEntries(
  Array.from({ length: 10 }, (_, index) => [`media/${index * 2}.png`, picture(index)]),
);

try {
  const build = `import('./tools/build.mjs').then(({ build }) => build(${JSON.stringify(join(output, 'built'))}))`;
  await promisify(execFile)(process.execPath, ['--input-type=module', '-e', `await ${build}`]);
  const server = await servePages(join(output, 'built/site'));
  const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
  const editor = {
    address: server.address,
    newContext: () => browser.newContext({ viewport: { width: 1440, height: 900 } }),
    async open({ address, before, started }: EditorOptions, context?: BrowserContext) {
      const page = await context!.newPage();
      await page.addInitScript(before!);
      await page.goto(`${server.address}/edit/${address}`);
      await started!(page);
      return page;
    },
  };
  const open = async (service: Served) => {
    const page = await openServed(editor, service);
    const { phase, error } = await page.evaluate(() => window.loading.at(-1)!);
    if (phase !== 'ready') throw new Error(error);
    await page.context().close();
  };
  const serve = (name: string, layers: object[]) =>
    workshop.serve(workshop.write({ 'project.vimbrel': { layers }, ...files }, name), {
      origins: [server.address],
    });

  const [one, many] = [await serve('one', clips.slice(0, 1)), await serve('many', clips)];
  const empty = await measureAsync('one clip', () => open(one));
  await measureAsync('500 clips for the first time', () => open(many), { times: 1, warmUp: false });
  const again = await measureAsync('500 clips again', () => open(many));
  ratio('500 clips again, against one', again, empty);
  await browser.close();
  await server.close();
} finally {
  await workshop.close();
  await rm(output, { recursive: true, force: true });
}
