/**
 * `npm run try-models` tries what the other tests can't: the real downloads and the real models, two gigabytes of them.
 * They stay in node_modules/.cache/ai, so that the next run needs no network.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { browserArguments, findChromium } from '../../tools/chromium.mjs';
import { serveModels } from '../support/made-models/vite-plugin.ts';
import { installed } from './install.ts';

export default defineConfig({
  root: join(import.meta.dirname, '../..'),
  plugins: [serveModels((path) => readFile(join(installed, path)).catch(() => undefined))],
  test: {
    include: ['tests/real-models/models.browser.ts'],
    globalSetup: 'tests/real-models/install.ts',
    testTimeout: 1_800_000,
    browser: {
      enabled: true,
      headless: true,
      screenshotFailures: false,
      provider: playwright({ launchOptions: { executablePath: findChromium(), args: browserArguments } }),
      instances: [{ browser: 'chromium' }],
    },
  },
});
