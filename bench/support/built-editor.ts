/** The editor as it ships, served and opened in a browser. */
import { execFile } from 'node:child_process';
import { createRequire } from 'node:module';
import { promisify } from 'node:util';
import { servePages } from '#desktop/app/page-server.ts';
import type { EditorSite } from '../../tests/support/editor.ts';
import { browserArguments, findChromium } from '../../tools/chromium.mjs';

// Neither the browser's driver nor the build can be bundled.
const { chromium }: typeof import('playwright') = createRequire(import.meta.url)('playwright');
/**
 * Code given with `-e` resolves relative imports against the working directory, so this has to be
 * started from the folder that holds `tools`, as does `dist/site` below. The outer `await` needs
 * the module input type.
 */
const BUILD = `await (await import('./tools/build.mjs')).buildIfChanged()`;

export interface BuiltEditor extends EditorSite {
  close(): Promise<void>;
}

export async function startBuiltEditor(): Promise<BuiltEditor> {
  // A build that exits with an error rejects here, before a server or a browser has been started.
  await promisify(execFile)(process.execPath, ['--input-type=module', '-e', BUILD]);
  const server = await servePages('dist/site');
  const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
  const newContext = () => browser.newContext({ locale: 'ko-KR', viewport: { width: 1440, height: 900 } });
  return {
    address: server.address,
    newContext,
    async open({ address = '', before, started } = {}, context) {
      const page = await (context ?? (await newContext())).newPage();
      page.on('pageerror', (error) => console.error(error));
      // Init scripts run ahead of the page's own, but only in navigations that follow, so this
      // must precede `goto`.
      if (before) await page.addInitScript(before);
      await page.goto(`${server.address}/edit/${address}`);
      // Without `started`, or if it returns nothing, the page counts as ready once `#status` has
      // content. A promise from `started` is awaited instead.
      await (started?.(page) ?? page.locator('#status:not(:empty)').waitFor());
      return page;
    },
    // The browser goes first, so that no page still has a connection open when the server closes.
    async close() {
      await browser.close();
      await server.close();
    },
  };
}
