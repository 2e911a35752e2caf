/**
 * A browser as a person has it: on a screen, with tabs of which one is in front, and asleep at times. What a page does in a tab
 * behind is put off: its timers run once a second and later once a minute, it gets no animation frames, and films don't load
 * until something was played in it.
 */
import { fileURLToPath } from 'node:url';
import type { LaunchOptions, Page } from 'playwright';
import { browserArguments } from '../../tools/chromium.mjs';

/** How to launch it. */
export const onScreen: LaunchOptions = {
  executablePath: fileURLToPath(new URL('browser-on-screen.mjs', import.meta.url)),
  headless: false,
  args: browserArguments.filter((name) => !name.startsWith('--autoplay-policy')),
  // With these no tab ever waits.
  ignoreDefaultArgs: [
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
  ],
};

/** As a person who reads something else. `page.bringToFront()` comes back. */
export async function showAnotherTab(page: Page): Promise<Page> {
  const other = await page.context().newPage();
  await other.bringToFront();
  return other;
}

/** Stops all of a browser's processes for a while, as a closed laptop does: afterwards all of their times are over at once. */
export async function sleep(page: Page, seconds: number): Promise<void> {
  const client = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await client.send('SystemInfo.getProcessInfo');
  const signal = (name: NodeJS.Signals) => {
    for (const { id } of processInfo) process.kill(id, name);
  };
  signal('SIGSTOP');
  await new Promise((wake) => setTimeout(wake, seconds * 1000));
  signal('SIGCONT');
  await client.detach();
}
