import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { LongestFirst } from './tests/support/longest-first.ts';
import { serveMadeInstalls } from './tests/support/made-models/vite-plugin.ts';
import { serveRecordedFilms } from './tests/support/recorded-films.ts';
import { browserArguments, findChromium } from './tools/chromium.mjs';
import { serveEngine } from './tools/engine.mjs';

/**
 * `*.browser.test.ts` runs in a real browser, every other test beside the code in Node.
 * `tests/` holds those that drive the built editor as a person would.
 */
export default defineConfig({
  test: {
    // Generous, since they only end what hangs: a busy machine must not fail a sound test.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    sequence: { sequencer: LongestFirst },
    expect: { poll: { timeout: 30_000 } },
    // Read from here alone, not from the project that has the browser.
    browser: { connectTimeout: 240_000 },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          // What the sound code allocates depends on when it is compiled, which must not depend on the machine's load.
          execArgv: ['--no-concurrent-recompilation'],
          include: ['src/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts', '**/node_modules/**'],
        },
      },
      {
        extends: true,
        plugins: [serveEngine(), serveMadeInstalls(), serveRecordedFilms()],
        test: {
          name: 'browser',
          include: ['src/**/*.browser.test.ts'],
          // Each page draws in software, on several cores.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { executablePath: findChromium(), args: browserArguments },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        extends: true,
        test: {
          name: 'app',
          include: ['tests/**/*.test.ts'],
          testTimeout: 240_000,
          hookTimeout: 240_000,
          globalSetup: 'tests/support/build-first.ts',
          // Each one has a browser of its own.
          sequence: { groupOrder: 2 },
          maxWorkers: 4,
        },
      },
    ],
  },
});
