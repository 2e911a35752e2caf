/** One window of the browser, steered through the debugging session of its page. */
import { withinAwakeTime } from '#core/base/awake-time.ts';
import type { ThemeChoice } from '#core/desktop/bridge.ts';
import type { ScreenArea } from './browser-preferences.ts';
import type { DevTools, DevToolsSession } from './devtools.ts';
import { resolveDroppedFiles } from './dropped-files.ts';
import type { HostWindow, ProcessUsage, ThemeColors, WindowEvents } from './host.ts';
import { BINDING } from './page-script.ts';
import { scalePicture } from './page-side.ts';
import { windowBounds } from './window-bounds.ts';

/** How long a page may stay silent before it counts as hung. */
const SILENCE_MS = 15_000;
const HEARTBEAT_MS = 10_000;

export interface WindowSetup {
  devTools: DevTools;
  targetId: string;
  sessionId: string;
  theme: ThemeChoice;
  /** Out of sight until it is shown. */
  hidden: boolean;
  /** Null where its place is known. */
  centerOn: ScreenArea | null;
  /** Those of the application's own pages. */
  origins: readonly string[];
  /** What runs at the start of each document. */
  script: string;
  /** Translates an `app://` address. */
  toBrowser(address: string): string;
  onMessage(window: ChromiumWindow, message: PageMessage): void;
  usage(page: DevToolsSession): Promise<ProcessUsage | null>;
}

export interface PageMessage {
  kind: string;
  value: unknown;
  /** The page's own address, as the browser has it. */
  address: string;
}

export interface ChromiumWindow extends HostWindow {
  readonly session: DevToolsSession;
  /** The browser halts the new page until this has prepared it. */
  prepare(): Promise<void>;
  /** Asks the browser, which may be late in telling that it has closed the window. */
  exists(): Promise<boolean>;
  setTheme(theme: ThemeChoice): void;
  /** Says something to the page's side of the host. */
  tell(kind: string, value: unknown): void;
  emit<Name extends keyof WindowEvents>(name: Name, value: WindowEvents[Name]): void;
  centerOn(screen: ScreenArea): Promise<void>;
  /** The browser has closed it. */
  closed(): void;
}

let lastId = 0;

export function createWindow(setup: WindowSetup): ChromiumWindow {
  const { devTools, targetId, sessionId } = setup;
  const session = devTools.session(sessionId);
  const bounds = windowBounds(devTools, targetId);
  const id = ++lastId;
  const listeners = new Map<string, ((value: never) => void)[]>();
  let { theme } = setup;
  let title = '';
  let isClosed = false;
  let isFullscreen = false;
  let hasDialog = false;
  /** The page is about to make room for another one, or for itself. */
  let isNavigating = false;
  let mayReload = false;
  /** The application itself puts another page here, which nobody may hold up. */
  let isLoading = false;
  let onLeave: ((wish: 'close' | 'reload') => void) | null = null;
  /** Where the window's own document runs, while that is a page of the application. Nobody else is heard. */
  let ownContext: number | null = null;
  /** The documents that the window has shown, by the browser's ids, and how many had come when one was last complete. */
  const documents: string[] = [];
  let completed = 0;
  let onCompleted = () => {};

  /** What the page no longer needs to hear when it is gone. */
  const send: DevToolsSession['send'] = (...request) => session.send(...request).catch(() => {});
  const run = (expression: string) => send('Runtime.evaluate', { expression });

  function emit<Name extends keyof WindowEvents>(name: Name, value: WindowEvents[Name]): void {
    if (name === 'fullscreen') isFullscreen = value === true;
    for (const listener of listeners.get(name) ?? []) listener(value as never);
  }

  function setTitle(next: string): void {
    title = next;
    emit('title', next);
  }

  /** A dialog that asks whether to leave the page never reaches the person: either we hold the window, or it goes. */
  function answerUnload(): void {
    const isHeld = onLeave !== null && !mayReload && !isLoading;
    void send('Page.handleJavaScriptDialog', { accept: !isHeld });
    if (isHeld) onLeave!(isNavigating ? 'reload' : 'close');
    isNavigating = false;
  }

  session.on(({ method, params }) => {
    if (method === 'Runtime.executionContextCreated') {
      const { id: context, origin, auxData } = params.context;
      if (auxData.frameId !== targetId || !auxData.isDefault) return;
      ownContext = setup.origins.includes(origin) ? context : null;
    } else if (method === 'Runtime.bindingCalled') {
      if (params.name !== BINDING || params.executionContextId !== ownContext) return;
      const message = JSON.parse(params.payload) as PageMessage;
      if (message.kind === 'files') droppedFiles.expect();
      else if (message.kind === 'close') window.destroy();
      else if (message.kind === 'title') setTitle(String(message.value));
      else if (message.kind === 'fullscreen') emit('fullscreen', message.value === true);
      else setup.onMessage(window, message);
    } else if (method === 'Page.javascriptDialogOpening') {
      hasDialog = true;
      if (params.type === 'beforeunload') answerUnload();
    } else if (method === 'Page.javascriptDialogClosed') {
      hasDialog = false;
    } else if (method === 'Page.frameStartedNavigating') {
      if (params.frameId === targetId) isNavigating = true;
    } else if (method === 'Page.frameNavigated') {
      if (params.frame.id === targetId) documents.push(params.frame.loaderId);
    } else if (method === 'Page.loadEventFired') {
      isNavigating = false;
      mayReload = false;
      completed = documents.length;
      onCompleted();
      // Without a sign of a person in the page the browser closes it without asking.
      if (onLeave) void send('Runtime.evaluate', { expression: '0', userGesture: true });
    } else if (method === 'Page.frameResized') {
      bounds.resized();
    } else if (method === 'Inspector.targetCrashed') {
      emit('gone', { reason: 'crashed' });
    }
  });
  const droppedFiles = resolveDroppedFiles(session);

  async function prepare(): Promise<void> {
    if (setup.centerOn) await bounds.centerOn(setup.centerOn);
    if (setup.hidden) {
      await bounds.setState('minimized');
      // The page believes it is seen: it draws frames and seeks in films as if it were.
      await send('Emulation.setFocusEmulationEnabled', { enabled: true });
    }
    await Promise.all([
      send('Page.enable'),
      // Bindings reach no document without it.
      send('Runtime.enable'),
      send('Runtime.addBinding', { name: BINDING }),
      send('Page.addScriptToEvaluateOnNewDocument', { source: setup.script }),
      emulateTheme(),
    ]);
  }

  /** Settles when the window is closed, or a document is complete that came in this place or a later one. */
  function untilCompleted(place: () => number): Promise<void> {
    return new Promise((resolve) => {
      onCompleted = () => {
        const first = place();
        if (isClosed || (first >= 0 && completed > first)) resolve();
      };
      onCompleted();
    });
  }

  const window: ChromiumWindow = {
    ...{ id, session, prepare, emit },
    exists: () =>
      devTools.send('Target.getTargetInfo', { targetId }).then(
        () => true,
        () => false,
      ),
    get isClosed() {
      return isClosed;
    },
    get isFullscreen() {
      return isFullscreen;
    },
    get title() {
      return title;
    },
    on(name, listener) {
      listeners.set(name, [...(listeners.get(name) ?? []), listener]);
      // A person can close a window before whoever opened it listens.
      if (name === 'closed' && isClosed) queueMicrotask(() => listener(undefined as never));
    },
    async load(address) {
      // Until the page has a title the browser shows its address, and what follows the "#" may be a secret.
      const [page = '', secret] = setup.toBrowser(address).split(/(?=#)/, 2);
      const addition = secret && (await addFragment(page, secret));
      const known = documents.length;
      isLoading = true;
      const { errorText, loaderId } = await session.send('Page.navigate', { url: page }).finally(() => {
        isLoading = false;
      });
      // Another navigation that the page began itself is none of our business.
      if (errorText && errorText !== 'net::ERR_ABORTED')
        throw new Error(`The page did not load: ${errorText}`);
      // The page that the window began with may be complete only now.
      await untilCompleted(() => (errorText ? known : documents.indexOf(loaderId!)));
      if (addition) await send('Page.removeScriptToEvaluateOnNewDocument', addition);
      // Nobody should get back to the empty page that the window began with.
      await send('Page.resetNavigationHistory');
    },
    reload() {
      mayReload = true;
      void send('Page.reload');
    },
    centerOn: bounds.centerOn,
    keepAtLeast: bounds.keepAtLeast,
    async show() {
      if ((await bounds.state()) === 'minimized') await bounds.setState('normal');
      await send('Emulation.setFocusEmulationEnabled', { enabled: false });
      await session.send('Page.bringToFront');
      // It opened in the size that the last one of its kind was left in.
      bounds.resized();
    },
    destroy() {
      if (!isClosed) devTools.send('Target.closeTarget', { targetId }).catch(() => {});
    },
    holdOpen(listener) {
      const source = "addEventListener('beforeunload', (event) => event.preventDefault());";
      if (!onLeave) {
        void send('Page.addScriptToEvaluateOnNewDocument', { source });
        void run(source);
      }
      onLeave = listener;
    },
    async setEnabled(isEnabled) {
      await send('Input.setIgnoreInputEvents', { ignore: !isEnabled });
    },
    tell: (kind, value) =>
      void run(`globalThis[Symbol.for('vimbrel.host')]?.(${JSON.stringify(kind)}, ${JSON.stringify(value)})`),
    notify: (name, value) => window.tell('notice', { name, value }),
    async evaluate(expression) {
      const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
        expression,
        awaitPromise: true,
        returnByValue: true,
      });
      if (exceptionDetails) throw new Error(exceptionDetails.text);
      return result.value;
    },
    async capture(width, area) {
      const { data } = await session.send('Page.captureScreenshot', { format: 'png' });
      const part = await window.evaluate(`(${scalePicture})(${JSON.stringify({ data, width, area })})`);
      return Buffer.from(String(part), 'base64');
    },
    setBackground: paintBackground,
    toggleFullscreen() {
      bounds.setState(isFullscreen ? 'normal' : 'fullscreen').catch(() => {});
    },
    openDevTools() {
      devTools.send('Target.openDevTools', { targetId }).catch(() => {});
    },
    setTheme(next) {
      theme = next;
      void emulateTheme();
    },
    processUsage: () => setup.usage(session),
    closed() {
      if (isClosed) return;
      isClosed = true;
      clearInterval(heartbeat);
      onCompleted();
      emit('closed', undefined);
    },
  };

  /** Completes the page's address when all of it, its title included, is there and before its modules run. */
  function addFragment(page: string, fragment: string): Promise<{ identifier: string }> {
    const complete = `history.replaceState(null, '', ${JSON.stringify(fragment)})`;
    const source = `if (location.href === ${JSON.stringify(page)}) {
      document.addEventListener('readystatechange', () => ${complete}, { once: true });
    }`;
    return session.send('Page.addScriptToEvaluateOnNewDocument', { source });
  }

  function emulateTheme() {
    const value = theme === 'system' ? '' : theme;
    return send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] });
  }

  async function paintBackground({ light, dark }: ThemeColors): Promise<void> {
    const isDark = await window
      .evaluate("matchMedia('(prefers-color-scheme: dark)').matches")
      .catch(() => false);
    const [r = 0, g = 0, b = 0] = [...Buffer.from((isDark ? dark : light).slice(1), 'hex')];
    await send('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } });
  }

  let isHung = false;
  const heartbeat = setInterval(async () => {
    if (hasDialog || isHung) return;
    const answer = session.send('Runtime.evaluate', { expression: '0' }).then(
      () => true,
      () => true,
    );
    if (await withinAwakeTime(SILENCE_MS, answer, false)) return;
    if (isClosed || hasDialog) return;
    isHung = true;
    emit('unresponsive', undefined);
    await answer;
    isHung = false;
  }, HEARTBEAT_MS);
  heartbeat.unref();
  return window;
}
