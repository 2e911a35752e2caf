/** Shows the application's windows with the Chromium that is installed on this machine. */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import { isIntegerIn, isRecord } from '#core/base/checks.ts';
import { errorCode, errorMessage } from '../system/request-error.ts';
import { type ScreenArea, USUAL_SCREEN, writePreferences } from './browser-preferences.ts';
import { type ChromiumProcess, type Ending, startChromium } from './chromium-process.ts';
import { type ChromiumWindow, createWindow, type PageMessage } from './chromium-window.ts';
import { createDialogs, dialogWindows } from './dialogs.ts';
import type { Asker, Dialogs, Host, HostApplication, PageObject, WindowOptions } from './host.ts';
import { type LoopbackServer, serveLoopback } from './loopback-server.ts';
import { pageAddresses } from './page-addresses.ts';
import { respondToPage } from './page-responses.ts';
import { pageScript } from './page-script.ts';
import { createPageStorage, isStored, type StoredItems } from './page-storage.ts';
import { createProcessMeter } from './process-usage.ts';
import { createSavedFiles } from './saved-files.ts';
import { openFolder, openInBrowser, showFile, systemLanguages } from './system.ts';
import { createTracing } from './tracing.ts';

export interface ChromiumHostOptions {
  program: string;
  /** Where the browser's profile lies, and what the host remembers between runs. */
  folder: string;
  /** Who answers questions; by default the person. */
  dialogs?: Dialogs;
  headless?: boolean;
  switches?: readonly string[];
}

/** Tried first where none is remembered. */
const USUAL_PORT = 4824;
const SCREEN =
  '({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })';

/** A browser that has lost its main process takes a moment to end, and holds the profile until then. */
const START_ATTEMPTS = 20;
const START_PAUSE_MS = 250;

interface AwaitedWindow {
  readonly hidden: boolean;
  resolve(window: ChromiumWindow): void;
  reject(reason: unknown): void;
}

interface PageRequest {
  id: number;
  name: string;
  values: never[];
}

export async function createChromiumHost(options: ChromiumHostOptions): Promise<Host> {
  const memory = openMemory(options.folder);
  // The windows' places were made for a screen that nobody knew yet.
  const isFirstRun = !memory.isKnown;
  const windows = new Map<string, ChromiumWindow>();
  /** Windows that were asked for, by the address they open with. */
  const awaited = new Map<string, AwaitedWindow>();
  /** The names of empty windows that pages are just opening. */
  const popupNames: string[] = [];
  let application: HostApplication;
  let browser: Promise<ChromiumProcess> | null = null;
  let browserVersion = '';
  let isStopping = false;
  let lastWindow = 0;

  const server = await listen(memory.ports.length ? memory.ports : [USUAL_PORT], (request) =>
    respondToPage(application, addresses, files, request),
  );
  const addresses = pageAddresses(server.port);
  const origins = ['vimbrel', 'desktop'].map(addresses.originOf);
  memory.store({ ports: [...new Set([...memory.ports, server.port])] });
  const storage = createPageStorage({
    origin: addresses.originOf('vimbrel'),
    known: memory.pages,
    remember: (pages) => memory.store({ pages }),
  });

  /** A browser that has ended is started again for the next window. */
  function running(): Promise<ChromiumProcess> {
    if (isStopping) return Promise.reject(new Error('The application is ending'));
    browser ??= startBrowser();
    return browser;
  }

  async function startBrowser(): Promise<ChromiumProcess> {
    writePreferences(options.folder, memory.screen, application.windows);
    for (let attempt = 1; ; attempt++) {
      const started = startChromium({ ...options, profile: options.folder });
      const { devTools } = started;
      try {
        browserVersion = (await devTools.send('Browser.getVersion')).product;
      } catch {
        const { isClean, reason } = await started.ended;
        if (!isClean || attempt === START_ATTEMPTS) {
          browser = null;
          throw new Error(`The browser ${reason}`);
        }
        await wait(START_PAUSE_MS);
        continue;
      }
      void started.ended.then(onEnded);
      devTools.on(({ method, params }) => {
        if (method === 'Target.attachedToTarget') {
          addWindow(started, params).catch((error) => awaited.get(params.targetInfo.url)?.reject(error));
        } else if (method === 'Target.detachedFromTarget') {
          removeWindow(String(params.targetId));
        }
      });
      await devTools.send('Target.setAutoAttach', {
        ...{ autoAttach: true, waitForDebuggerOnStart: true, flatten: true },
        filter: [{ type: 'page' }],
      });
      return started;
    }
  }

  function onEnded({ reason }: Ending): void {
    browser = null;
    if (!isStopping) application.onGone({ reason });
    for (const id of [...windows.keys()]) removeWindow(id);
  }

  async function addWindow(
    { devTools }: ChromiumProcess,
    {
      sessionId,
      waitingForDebugger,
      targetInfo: { targetId, url, openerId },
    }: Protocol.Target.AttachedToTargetEvent,
  ): Promise<void> {
    const opener = openerId === undefined ? undefined : windows.get(openerId);
    const isWanted = opener ? !url || url === 'about:blank' : awaited.has(url) || url.startsWith('devtools:');
    if (!isWanted) {
      // The browser's own windows, and those of links. The page's side stops most before they open.
      application.onLink(addresses.toApplication(url));
      await devTools.send('Target.closeTarget', { targetId });
      return;
    }
    const script = pageScript({ origins, menu: application.menu, page: opener ? null : application.page });
    const window = createWindow({
      ...{ devTools, targetId, sessionId, origins, script, onMessage },
      theme: application.theme,
      hidden: awaited.get(url)?.hidden ?? false,
      centerOn: isFirstRun ? memory.screen : null,
      toBrowser: addresses.toBrowser,
      usage: meter.pageUsage,
    });
    windows.set(targetId, window);
    window.session.on(({ method, params }) => {
      if (method === 'Page.windowOpen') popupNames.push(params.windowName);
      else if (method === 'Page.frameNavigated' && !params.frame.parentId) void files.forget(window);
    });
    for (const end of ['gone', 'closed'] as const) window.on(end, () => void files.forget(window));
    await unlessClosed(window, async () => {
      await Promise.all([window.prepare(), storage.watch(window.session)]);
      // Its document exists already: the page that opened it may be filling it.
      if (opener) await window.session.send('Runtime.evaluate', { expression: script });
      if (waitingForDebugger) await window.session.send('Runtime.runIfWaitingForDebugger');
    });
    if (opener) opener.emit('popup', { window, name: popupNames.shift() ?? '' });
    else awaited.get(url)?.resolve(window);
  }

  /** What a window refuses because the person closes it is no failure: whoever opened it hears of its closing. */
  async function unlessClosed(window: ChromiumWindow, work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (await window.exists()) throw error;
      window.closed();
    }
  }

  function removeWindow(targetId: string): void {
    const window = windows.get(targetId);
    windows.delete(targetId);
    window?.closed();
  }

  function onMessage(window: ChromiumWindow, { kind, value, address }: PageMessage): void {
    if (kind === 'link') {
      application.onLink(String(value));
    } else if (kind === 'command') {
      const { menu, item } = value as { menu: number; item: number };
      application.menu[menu]?.items[item]?.run(window);
    } else if (kind === 'request' || kind === 'file') {
      const { requests } = kind === 'file' ? files : application.page;
      void answer(requests, { window, address: addresses.toApplication(address) }, value as PageRequest);
    }
  }

  async function answer(
    requests: PageObject['requests'],
    asker: Asker & { window: ChromiumWindow },
    { id, name, values }: PageRequest,
  ) {
    const { window } = asker;
    try {
      if (!Object.hasOwn(requests, name)) throw new Error(`Unknown request: ${name}`);
      window.tell('answer', { id, value: await requests[name]!(asker, ...values) });
    } catch (error) {
      window.tell('answer', { id, error: errorMessage(error), code: errorCode(error) });
    }
  }

  async function openWindow(kind: string, { title, hidden = false }: WindowOptions): Promise<ChromiumWindow> {
    // The browser remembers places by path, so the number that tells windows apart stands behind it.
    const address = `http://localhost:${server.port}/${kind}?${new URLSearchParams({ title, window: String(++lastWindow) })}`;
    const opened = new Promise<ChromiumWindow>((resolve, reject) => {
      awaited.set(address, { hidden, resolve, reject });
    });
    try {
      const { openWindow: open, ended } = await running();
      const failed = ended.then(({ reason }) => Promise.reject(new Error(`The browser ${reason}`)));
      const [window] = await Promise.race([Promise.all([opened, open(address)]), failed]);
      await unlessClosed(window, async () => {
        memory.store({ screen: (await window.evaluate(SCREEN)) as ScreenArea });
        if (isFirstRun) await window.centerOn(memory.screen);
        const look = application.windows[kind]!;
        const least = look.fixed ? look : look.least;
        if (least) window.keepAtLeast(least);
        await window.setBackground(look.background);
      });
      return window;
    } finally {
      awaited.delete(address);
    }
  }

  const dialogs = options.dialogs ?? createDialogs((kind, title) => openWindow(kind, { title }));
  const files = createSavedFiles({
    dialogs,
    folder: () => memory.saveFolder || application.documents,
    remember: (saveFolder) => memory.store({ saveFolder }),
    unfinished: memory.unfinished,
    noteUnfinished: (unfinished) => memory.store({ unfinished }),
  });
  const devTools = async () => (await running()).devTools;
  const meter = createProcessMeter(devTools);

  return {
    version: process.version,
    get browserVersion() {
      return browserVersion;
    },
    dialogs,
    originOf: addresses.originOf,
    languages: systemLanguages,
    ...{ openInBrowser, openFolder, showFile },
    tracing: createTracing(devTools),
    gpuUsage: meter.gpuUsage,
    async start(given) {
      application = { ...given, windows: { ...dialogWindows, ...given.windows } };
      await running();
    },
    openWindow,
    setTheme(theme) {
      application.theme = theme;
      for (const window of windows.values()) window.setTheme(theme);
    },
    async gpu() {
      const { gpu } = await (await devTools()).send('SystemInfo.getInfo');
      return { devices: gpu.devices, features: gpu.featureStatus ?? null };
    },
    async stop() {
      isStopping = true;
      const last = await browser?.catch(() => null);
      await last?.devTools.send('Browser.close').catch(() => {});
      await last?.ended;
      await server.close();
    },
  };
}

/** On the first of these ports that is free, else on another one. */
async function listen(
  [port = 0, ...others]: readonly number[],
  respond: (request: Request) => Promise<Response>,
): Promise<LoopbackServer> {
  try {
    return await serveLoopback(respond, port);
  } catch (error) {
    if (!port || errorCode(error) !== 'EADDRINUSE') throw error;
    return listen(others, respond);
  }
}

interface Memory {
  /** An earlier run has left it. */
  readonly isKnown: boolean;
  /**
   * What pages store belongs to their origin, and so to the port. Another one only stands in while somebody else has the first.
   */
  ports: readonly number[];
  screen: ScreenArea;
  /** The folder that the person saved into last; empty before the first time. */
  saveFolder: string;
  /** Files that pages were still saving. */
  unfinished: readonly string[];
  /** What pages have stored in the browser. */
  pages: StoredItems | null;
  store(news: Partial<Omit<Memory, 'isKnown' | 'store'>>): void;
}

function openMemory(folder: string): Memory {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = join(folder, 'host.json');
  // Earlier versions knew one port.
  const { port, ports = [port], screen, saveFolder, unfinished, pages } = readMemory(file);
  const isArea =
    isRecord(screen) && ['left', 'top', 'width', 'height'].every((key) => Number.isInteger(screen[key]));
  const memory: Memory = {
    isKnown: isArea,
    ports: Array.isArray(ports) ? ports.filter((known) => isIntegerIn(known, 1024, 65_535)) : [],
    screen: isArea ? (screen as unknown as ScreenArea) : USUAL_SCREEN,
    saveFolder: typeof saveFolder === 'string' ? saveFolder : '',
    unfinished: Array.isArray(unfinished) ? unfinished.filter((known) => typeof known === 'string') : [],
    pages: isStored(pages) ? pages : null,
    store(news) {
      Object.assign(memory, news);
      try {
        writeFileSync(`${file}.tmp`, JSON.stringify(memory));
        renameSync(`${file}.tmp`, file);
      } catch {
        // On a full disk the former file stays, and people can still save elsewhere.
      }
    },
  };
  return memory;
}

function readMemory(file: string): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}
