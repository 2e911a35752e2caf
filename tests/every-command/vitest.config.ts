/**
 * `npm run try-commands` uses command after command for as long as you like, and tells the shortest way to each fault:
 * `SEED=7 MINUTES=60 npm run try-commands`. `KEEP=folder` keeps the projects before and after a fault, and
 * notes what was tried for other runs. `REPEAT=folder/7-12` looks again for the shortest way to the fault of seed 7 in round 12.
 * `MOSTLY=settings` tries most often what is in that part of the page. `WEB=1` uses the web editor, whose tab crashes each time.
 * `TABS=1` is the same, with another tab in front for a while after each command.
 * `ENDING=undone` undoes each command right after it: `round.ts` has the other endings, which take turns otherwise.
 * `CHAPTERS=12` begins with a long film of some 200 clips.
 */
import { join } from 'node:path';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  root: join(import.meta.dirname, '../..'),
  test: {
    include: ['tests/every-command/long-run.ts'],
    globalSetup: 'tests/support/build-first.ts',
    testTimeout: 0,
    hookTimeout: 240_000,
    expect: { poll: { timeout: 60_000 } },
    disableConsoleIntercept: true,
  },
});
