/** The application's own windows, and the rules that all of them are under. */
import type { DesktopNotices } from '#core/desktop/bridge.ts';
import { t } from '#core/language/i18n.ts';
import type { Host, HostWindow } from '../host/host.ts';
import { errorMessage } from '../system/request-error.ts';
import type { Diagnostics } from './diagnostics.ts';
import type { EditorChrome } from './editor-chrome.ts';
import type { Log } from './main-log.ts';
import { background, type windowKinds } from './window-kinds.ts';

export type WindowKindName = keyof typeof windowKinds;

export interface WindowsOptions {
  host: Host;
  chrome: EditorChrome;
  diagnostics: Diagnostics;
  log: Log;
  /** No window is left, and none is about to open. */
  onLastClosed(): void;
}

export interface Windows {
  open(kind: WindowKindName, title: string, hidden?: boolean): Promise<HostWindow>;
  showLauncher(): Promise<void>;
  showSettings(): Promise<void>;
  closeLauncher(): void;
  /** Tells every window. */
  announce<Name extends keyof DesktopNotices>(name: Name, value: DesktopNotices[Name]): void;
  /** The windows that don't look like editors take the colours of a new theme. */
  repaint(): void;
  closeAll(): void;
}

/**
 * All returned methods work on the same four variables. `windows` holds each guarded window until
 * it closes, popups included; `single` holds the launcher and settings; `openingCount` and
 * `isClosing` decide when `onLastClosed` may run.
 */
export function createWindows({ host, chrome, diagnostics, log, onLastClosed }: WindowsOptions): Windows {
  const windows = new Set<HostWindow>();
  // Holds the promise and not the window, so that a second call made while the first is still
  // opening waits for that one window.
  const single = new Map<WindowKindName, Promise<HostWindow>>();
  let openingCount = 0;
  let isClosing = false;

  // Each window has to pass through here once: only members of `windows` get announcements and new
  // colours, are destroyed by `closeAll` and keep the application from ending. Popups come back
  // through it, so a popup of a popup is covered too.
  function guard(window: HostWindow): void {
    windows.add(window);
    const windowId = window.id;
    window.on('gone', (details) =>
      diagnostics.record('renderer.process-gone', 'error', { windowId, details }),
    );
    window.on('unresponsive', () => diagnostics.record('renderer.unresponsive', 'error', { windowId }));
    window.on('popup', ({ window: popup, name }) => {
      guard(popup);
      void popup.setBackground(background);
      // A popup of an editor-styled window is handed to `chrome` together with its owner. Any
      // other popup is destroyed when its opener closes.
      if (chrome.isEditorStyled(window)) chrome.watch(popup, { owner: window, name });
      else window.on('closed', () => popup.destroy());
    });
    window.on('closed', () => {
      windows.delete(window);
      endIfNoneIsLeft();
    });
  }

  function endIfNoneIsLeft(): void {
    // Whoever else hears of this may open another one.
    setImmediate(() => {
      // Both are read when the callback runs, so a window opened in the meantime, or still
      // opening, holds the end back.
      if (windows.size === 0 && openingCount === 0) onLastClosed();
    });
  }

  async function open(kind: WindowKindName, title: string, hidden = false): Promise<HostWindow> {
    if (isClosing) throw new Error('The application is ending');
    openingCount++;
    try {
      const window = await host.openWindow(kind, { title, hidden });
      guard(window);
      // `closeAll` may have run during the await, when this window wasn't in the set yet. It is
      // guarded first so that its closing still leads to the check for the last window.
      if (isClosing) window.destroy();
      return window;
    } finally {
      openingCount--;
    }
  }

  /** There is one of it at most. */
  async function showSingle(kind: 'launcher' | 'settings', title: string): Promise<void> {
    try {
      const known = single.get(kind);
      // The `await` before `show()` keeps a failure inside this `try`; returned bare, the promise
      // would reject past the `catch`.
      if (known) return await (await known).show();
      const opened = open(kind, title);
      single.set(kind, opened);
      const window = await opened;
      window.on('closed', () => single.delete(kind));
      await window.load(`app://desktop/${kind}/index.html`);
    } catch (error) {
      // It may be closing at this very moment.
      log(`${kind} window: ${errorMessage(error)}`);
      single.delete(kind);
      // An opening that failed has no window to send `closed`, so the check has to be started
      // here.
      endIfNoneIsLeft();
    }
  }

  return {
    open,
    showLauncher: () => showSingle('launcher', 'VIMBREL'),
    showSettings: () => showSingle('settings', t('설정')),
    closeLauncher() {
      // The empty handler is for an opening that failed: `showSingle` has already logged it, and
      // here it would be an unhandled rejection.
      single.get('launcher')?.then(
        (window) => window.destroy(),
        () => {},
      );
    },
    announce(name, value) {
      for (const window of windows) window.notify(name, value);
    },
    repaint() {
      for (const window of windows) if (!chrome.isEditorStyled(window)) void window.setBackground(background);
    },
    closeAll() {
      isClosing = true;
      for (const window of windows) window.destroy();
      // With no window to destroy, no `closed` event would follow, so the end is told directly. If
      // one is still opening, `open` destroys it and its closing brings the end.
      if (windows.size === 0 && openingCount === 0) onLastClosed();
    },
  };
}
