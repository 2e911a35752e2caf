/** The built application in a process of its own, which can be killed, over a browser without a screen that tests look into. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, afterEach, beforeAll, vi } from 'vitest';
import { installHeadless } from '../../tools/headless-application.mjs';

export interface MainProcess {
  /** The editor, with its project on screen. */
  readonly page: Page;
  /** Settles when the process has ended. */
  signal(name: NodeJS.Signals): Promise<void>;
  /** Throws what nothing catches, inside the main process. */
  fail(): void;
  /** Ends the processes of all pages at once. */
  killPages(): Promise<void>;
}

const PATIENCE = { timeout: 90_000, interval: 100 };

const FAULTS = `process.on('SIGUSR2', () => {
  Promise.reject(new Error('lost'));
  setTimeout(() => { throw new Error('thrown'); });
})`;

export function builtApplication() {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'main-')));
  let installed: ReturnType<typeof installHeadless>;
  const running = new Set<() => Promise<void>>();

  beforeAll(() => {
    installed = installHeadless(folder);
  });
  afterEach(() => Promise.all([...running].map((kill) => kill())));
  afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }));

  async function start(target: string): Promise<MainProcess> {
    const { env, main, portFile } = installed;
    rmSync(portFile, { force: true });
    const child = spawn(
      process.execPath,
      ['--import', `data:text/javascript,${encodeURIComponent(FAULTS)}`, main, target],
      { env, stdio: 'inherit' },
    );
    const exited = once(child, 'exit');
    let browser: Browser | undefined;
    async function signal(name: NodeJS.Signals): Promise<void> {
      child.kill(name);
      await exited;
      running.delete(kill);
      // The browser ends by itself once its main process is gone.
      await vi.waitUntil(() => !browser?.isConnected(), PATIENCE);
    }
    const kill = () => signal('SIGKILL');
    running.add(kill);

    const port = await vi.waitFor(() => readFileSync(portFile, 'utf8').split('\n')[0], PATIENCE);
    const recent = join(folder, 'user/recent.json');
    const opened = Date.now();
    await vi.waitFor(() => {
      const [{ openedAt }] = JSON.parse(readFileSync(recent, 'utf8'));
      if (openedAt < opened) throw new Error('The project has not opened yet');
    }, PATIENCE);
    const connected = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    browser = connected;
    const page = connected
      .contexts()[0]!
      .pages()
      .find((other) => other.url().includes('/edit/'))!;
    // The application answers them.
    page.on('dialog', () => {});
    return {
      page,
      signal,
      fail: () => void child.kill('SIGUSR2'),
      async killPages() {
        const session = await connected.newBrowserCDPSession();
        const { processInfo } = await session.send('SystemInfo.getProcessInfo');
        for (const { type, id } of processInfo) if (type === 'renderer') process.kill(id, 'SIGKILL');
      },
    };
  }

  return { folder, start };
}
