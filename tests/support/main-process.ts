/** The built application in a process of its own, which can be killed, over a browser without a screen that tests look into. */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, realpathSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, afterEach, beforeAll, vi } from 'vitest';
import { PROJECT_FILE } from '#core/files/package.ts';
import { installHeadless } from '../../tools/headless-application.mjs';
import type { ToolAnswer } from './built-tool.ts';

export interface MainProcess {
  /** The editor, with its project on screen. */
  readonly page: Page;
  /** Every open window of the application. */
  pages(): Page[];
  /** The editor of a second window, with its project on screen. */
  secondPage(): Promise<Page>;
  /** Ends the application as a person does. Fails with what it asks when it stays. */
  quit(): Promise<void>;
  /** Settles when the process has ended. */
  signal(name: NodeJS.Signals): Promise<void>;
  /** Throws what nothing catches, inside the main process. */
  fail(): void;
  /** Ends the processes of all pages at once. */
  killPages(): Promise<void>;
}

/** A machine with other work opens a project with many effects in minutes. */
const PATIENCE = { timeout: 180_000, interval: 100 };

const FAULTS = `process.on('SIGUSR2', () => {
  Promise.reject(new Error('lost'));
  setTimeout(() => { throw new Error('thrown'); });
})`;

export interface ApplicationOptions {
  /** What the system tells of the person's language, as "en". */
  language?: string;
  /** The tool means what was started last, whatever lies where it runs. */
  isToolBound?: boolean;
}

export function builtApplication({ language, isToolBound = false }: ApplicationOptions = {}) {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'main-')));
  let installed: ReturnType<typeof installHeadless>;
  const running = new Set<() => Promise<void>>();

  beforeAll(() => {
    installed = installHeadless(folder);
    if (language) Object.assign(installed.env, { LANGUAGE: language });
  });
  afterEach(() => Promise.all([...running].map((kill) => kill())));
  afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }));

  let started = '';

  async function start(target: string): Promise<MainProcess> {
    const { env, main, portFile } = installed;
    started = statSync(target, { throwIfNoEntry: false })?.isDirectory()
      ? join(target, PROJECT_FILE)
      : target;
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

    // The browser makes the file before it writes into it.
    const port = await vi.waitUntil(
      () => existsSync(portFile) && readFileSync(portFile, 'utf8').split('\n')[0],
      PATIENCE,
    );
    const connected = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
    browser = connected;
    const pages = () => connected.contexts()[0]!.pages();
    const page = await vi
      .waitUntil(() => openedEditor(pages()), PATIENCE)
      .catch(async (error) => {
        await kill();
        throw error;
      });
    // The application answers them.
    page.on('dialog', () => {});
    return {
      page,
      pages,
      secondPage: () => vi.waitUntil(() => openedEditor(pages().filter((other) => other !== page)), PATIENCE),
      async quit() {
        // A project that was renamed shows in another window.
        const editor = page.isClosed() ? await vi.waitUntil(() => openedEditor(pages()), PATIENCE) : page;
        await editor.keyboard.press('Control+q');
        if (await Promise.race([exited, wait(PATIENCE.timeout, null, { ref: false })])) {
          running.delete(kill);
          return;
        }
        const asked = pages().filter((other) => other.url().includes('/dialog/'));
        const words = await Promise.all(asked.map((other) => other.innerText('body').catch(() => '')));
        const open = pages().map((other) => new URL(other.url()).pathname);
        throw new Error(`The application does not end: ${words.join(' ')} (${open.join(', ')})`);
      },
      signal,
      fail: () => void child.kill('SIGUSR2'),
      async killPages() {
        const session = await connected.newBrowserCDPSession();
        const { processInfo } = await session.send('SystemInfo.getProcessInfo');
        for (const { type, id } of processInfo) if (type === 'renderer') process.kill(id, 'SIGKILL');
      },
    };
  }

  /** Runs the tool as an agent does, and gives what it prints, failures too. */
  const tool = (...args: string[]) =>
    new Promise<ToolAnswer>((resolve, reject) => {
      const { env, tool: program } = installed;
      const bound = isToolBound && { VIMBREL_PROJECT: started };
      const options = { env: { ...env, ...bound }, cwd: folder, maxBuffer: 2 ** 28 };
      execFile(process.execPath, [program, ...args], options, (_error, printed) => {
        try {
          resolve(JSON.parse(printed));
        } catch (error) {
          reject(new Error(`vimbrel ${args.join(' ')} printed: ${printed.slice(0, 200)}`, { cause: error }));
        }
      });
    });

  return { folder, start, tool };
}

/** The editor once its project is on screen. Fails with what the loading window says. */
async function openedEditor(pages: readonly Page[]): Promise<Page | undefined> {
  const loading = pages.find((page) => page.url().includes('/loading/'));
  const failure = await loading
    ?.evaluate(() => document.body?.matches('.failed') && document.getElementById('status')?.textContent)
    // It closes once the project is open.
    .catch(() => null);
  if (failure) throw new Error(`The project does not open: ${failure}`);
  return loading ? undefined : pages.find((page) => page.url().includes('/edit/'));
}
