/** The built editor in a real browser, driven as a person would. */
import { cp, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, type BrowserContextOptions, chromium, type Page } from 'playwright';
import { afterAll, afterEach, beforeAll, expect } from 'vitest';
import { type PageServer, servePages } from '#desktop/app/page-server.ts';
import { defaultOutput } from '../../tools/build.mjs';
import { browserArguments, findChromium } from '../../tools/chromium.mjs';
import { onScreen, showAnotherTab } from './real-tabs.ts';

export interface EditorOptions {
  /** What follows the page's path: "?new", "#json=…". */
  address?: string;
  /** A script that runs before the page's own, such as one that puts a desktop's bridge there. */
  before?: string;
  /** Waits until the page has started. */
  started?: (page: Page) => Promise<unknown>;
  /** Another tab is in front of the page from the beginning. Takes a browser with real tabs. */
  isBehind?: boolean;
}

/** By the last thing that the start says. */
const hasStarted = (page: Page) => page.getByText('에셋을 가져온 뒤 타임라인으로 끌어 놓으세요.').waitFor();

/** Waits until the status line says this, or something with this in it. */
export const says = (page: Page, text: string) =>
  page.locator('#status', { hasText: text }).waitFor({ timeout: 100_000 });

/** Presses a button of the question that the editor asks. */
export const answer = (page: Page, button: string) =>
  page.locator('dialog[open]').last().getByRole('button', { name: button, exact: true }).click();

/** Brings files into the library, chosen in the browser's dialog. */
export async function importFiles(page: Page, ...paths: string[]): Promise<void> {
  await page.click('#importAssets');
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('menuitem', { name: '파일' }).click(),
  ]);
  await chooser.setFiles(paths);
}

/** Presses what closes a window, which may be gone before the press is confirmed. */
export async function closeBy(popup: Page, press: () => Promise<void>): Promise<void> {
  const closed = popup.waitForEvent('close');
  await press().catch(() => {});
  await closed;
}

/** Brings a panel back from its window. */
export const dockPanel = (popup: Page) => closeBy(popup, () => popup.click('.panel-window-action'));

export interface EditorSite {
  readonly address: string;
  /** A page with the editor started, in a browser of its own unless one is given. */
  open(options?: EditorOptions, context?: BrowserContext): Promise<Page>;
  /** A browser without any stored work. */
  newContext(options?: BrowserContextOptions): Promise<BrowserContext>;
}

export interface ServedEditor extends EditorSite {
  /** A browser with a folder on the disk, as a person's has: the others keep all in memory. */
  newProfile(): Promise<BrowserContext>;
}

const LOOKS: BrowserContextOptions = {
  viewport: { width: 1440, height: 900 },
  // The Korean page brings others to the page of their language.
  locale: 'ko-KR',
  // Its offline copy would load the whole build for each test.
  serviceWorkers: 'block',
};

export interface BrowserOptions {
  /** Only the tab in front counts as seen, as it does for a person. Every page does otherwise. */
  hasRealTabs?: boolean;
}

/**
 * Builds and serves the editor for the tests of a file. Every error of a page fails the test that opened it.
 */
export function serveEditor({ hasRealTabs = false }: BrowserOptions = {}): ServedEditor {
  let folder = '';
  let server: PageServer;
  let browser: Awaited<ReturnType<typeof chromium.launch>>;
  const errors: string[] = [];
  const contexts: BrowserContext[] = [];
  const launch = { executablePath: findChromium(), args: browserArguments };
  const prepared = (context: BrowserContext) => {
    context.setDefaultTimeout(100_000);
    contexts.push(context);
    return context;
  };

  beforeAll(async () => {
    // A copy, since somebody may build again meanwhile.
    folder = await mkdtemp(join(tmpdir(), 'editor-'));
    await cp(join(defaultOutput, 'site'), folder, { recursive: true });
    server = await servePages(folder);
    browser = await chromium.launch(hasRealTabs ? onScreen : launch);
  });
  afterEach(async () => {
    await Promise.all(contexts.splice(0).map((context) => context.close()));
    expect(errors.splice(0)).toEqual([]);
  });
  afterAll(async () => {
    await browser?.close();
    await server?.close();
    await rm(folder, { recursive: true, force: true });
  });

  const site: ServedEditor = {
    get address() {
      return server.address;
    },
    newContext: async (options) => prepared(await browser.newContext({ ...LOOKS, ...options })),
    async newProfile() {
      const profile = await mkdtemp(join(folder, 'profile-'));
      return prepared(await chromium.launchPersistentContext(profile, { ...launch, ...LOOKS }));
    },
    async open({ address = '', before, started = hasStarted, isBehind = false } = {}, context) {
      const page = await (context ?? (await site.newContext())).newPage();
      page.on('pageerror', (error) => errors.push(error.stack ?? error.message));
      if (before) await page.addInitScript(before);
      if (isBehind) await showAnotherTab(page);
      await page.goto(`${server.address}/edit/${address}`);
      await started(page);
      return page;
    },
  };
  return site;
}
