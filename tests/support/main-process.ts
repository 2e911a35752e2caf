/** The built application in a process of its own, which can be killed, over a browser without a screen that tests look into. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, afterEach, beforeAll, vi } from 'vitest';
import { defaultOutput, projectRoot } from '../../tools/build.mjs';
import { browserArguments, findChromium } from '../../tools/chromium.mjs';

export interface MainProcess {
  /** The editor, with its project on screen. */
  readonly page: Page;
  /** Settles when the process has ended. */
  signal(name: NodeJS.Signals): Promise<void>;
  /** Ends the processes of all pages at once. */
  killPages(): Promise<void>;
}

const PATIENCE = { timeout: 90_000, interval: 100 };

/** Without a screen a second call of the browser can't hand over a window's address, so its debugging port takes it. */
const browserScript = (portFile: string) => `#!/bin/sh
for last; do :; done
case "$last" in --app=*)
  exec '${process.execPath}' -e 'fetch(process.argv[1] + encodeURIComponent(process.argv[2]), { method: "PUT" })' \\
    "http://127.0.0.1:$(head -1 '${portFile}')/json/new?" "\${last#--app=}"
esac
exec '${findChromium()}' --headless --window-size=1440,1000 --remote-debugging-port=0 ${browserArguments.join(' ')} "$@"
`;

export function builtApplication() {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'main-')));
  const portFile = join(folder, 'user/browser/DevToolsActivePort');
  const env = {
    ...process.env,
    ...{ HOME: folder, CHROMIUM: join(folder, 'browser.sh'), VIMBREL_USER_DATA: join(folder, 'user') },
    ...{ VIMBREL_CACHE: join(folder, 'cache'), VIMBREL_SOCKET: join(folder, 'control.sock') },
  };
  const running = new Set<() => Promise<void>>();

  beforeAll(async () => {
    // A copy, since somebody may build again meanwhile.
    cpSync(defaultOutput, join(folder, 'built'), { recursive: true });
    cpSync(join(projectRoot, 'package.json'), join(folder, 'package.json'));
    writeFileSync(env.CHROMIUM, browserScript(portFile), { mode: 0o755 });
  });
  afterEach(() => Promise.all([...running].map((kill) => kill())));
  afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }));

  async function start(target: string): Promise<MainProcess> {
    rmSync(portFile, { force: true });
    const child = spawn(process.execPath, [join(folder, 'built/desktop/main.js'), target], {
      env,
      stdio: 'inherit',
    });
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
      async killPages() {
        const session = await connected.newBrowserCDPSession();
        const { processInfo } = await session.send('SystemInfo.getProcessInfo');
        for (const { type, id } of processInfo) if (type === 'renderer') process.kill(id, 'SIGKILL');
      },
    };
  }

  return { folder, start };
}
