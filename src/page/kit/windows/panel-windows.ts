/**
 * Moves a panel into a window of its own and back. The element itself moves, so its contents and the handlers of
 * its elements go with it.
 */
import { onLocaleChange, t } from '#core/language/i18n.ts';
import { type DesktopBridge, desktop } from '../desktop.ts';
import { focusedWindow, popups, registerListeners, windowOf } from '../elements.ts';
import { icon } from '../icons.ts';
import { trackDom } from '../live-locale.ts';
import { observeWindowResize } from './window-resize.ts';

export interface DetachOptions {
  /** In the present language. */
  title: () => string;
  width?: number;
  height?: number;
  onChange?: (key: string, detached: boolean) => void;
  onResize?: (key: string, phase: 'frame' | 'end') => void;
}

export interface PlaybackRecord {
  readonly el: HTMLMediaElement;
  readonly src: string | null;
  readonly time: number;
  readonly paused: boolean;
  readonly rate: number;
  readonly volume: number;
  readonly muted: boolean;
}

const windowName = (key: string) => `vimbrel-${key}`;

/**
 * Brings the main page to the front, and the keys with it. Browsers let no page do that for itself, but the window that has the
 * focus may go to another one by its name.
 */
export function showMainWindow(): void {
  const front = focusedWindow();
  if (front === window) return;
  window.name ||= windowName(crypto.randomUUID());
  front.open('', window.name);
}

/**
 * Lets the main page fill the screen, as browsers allow only to the window in which something was pressed. A panel's own passes that
 * right on, by a script that runs there.
 */
export async function passFullScreen(pressed: Window): Promise<void> {
  const { Function: Script } = pressed as Window & typeof globalThis;
  new Script(`opener.postMessage('', { delegate: 'fullscreen', targetOrigin: origin })`)();
  await new Promise((resolve) => window.addEventListener('message', resolve, { once: true }));
}

/** Moves a panel into its window, or brings that window forward; false when the browser refused to open one. */
export function detach(
  key: string,
  panel: HTMLElement,
  { title, width = 900, height = 420, onChange, onResize }: DetachOptions,
): boolean {
  const open = popups.get(key);
  if (open) {
    open.win.focus();
    return true;
  }
  const size = `popup,width=${Math.round(width)},height=${Math.round(height)}`;
  const win = window.open('', windowName(key), size);
  if (!win) return false;

  const page = win.document;
  const themeMirror = copyChrome(win);
  const playback = capturePanelPlayback(panel);
  const placeholder = document.createElement('div');
  placeholder.className = 'detached-placeholder';
  placeholder.dataset.panel = key;
  panel.replaceWith(placeholder);
  page.body.classList.add('detached-window');
  panel.classList.add('detached-panel');
  page.body.append(page.adoptNode(panel));

  const action = panel.querySelector<HTMLElement>(':scope > .panel-window-action');
  const actionHome = action && page.createComment('panel window action');
  const disposeChrome = desktop ? addTitleBar(key, win, desktop, action, actionHome) : () => {};
  const showTexts = () => {
    page.documentElement.lang = document.documentElement.lang;
    page.title = title();
    const name = page.querySelector('.detached-window-title');
    if (name) name.textContent = page.title.split(' · ')[0]!;
    if (action) setPanelWindowAction(action, true);
  };
  showTexts();
  const stopFollowing = onLocaleChange(showTexts);
  const resize = observeWindowResize(win, {
    onFrame: () => onResize?.(key, 'frame'),
    onEnd: () => onResize?.(key, 'end'),
  });

  const entry = {
    win,
    panel,
    placeholder,
    action,
    actionHome,
    dispose() {
      stopFollowing();
      resize.dispose();
      themeMirror.disconnect();
      disposeChrome();
    },
  };
  popups.set(key, entry);
  registerListeners(page);
  win.addEventListener('pagehide', () => {
    if (popups.get(key) === entry) dock(key, onChange);
  });
  onChange?.(key, true);
  restorePanelPlayback(playback);
  return true;
}

/** Puts a panel back in its place and closes its window. */
export function dock(key: string, onChange?: DetachOptions['onChange']): void {
  const entry = popups.get(key);
  if (!entry) return;
  const { win, panel, placeholder, action, actionHome } = entry;
  // What was typed is taken as long as the page can find the panel.
  (win.document.activeElement as HTMLElement | null)?.blur();
  const playback = capturePanelPlayback(panel);
  popups.delete(key);
  entry.dispose();
  for (const floating of Array.from(win.document.querySelectorAll<HTMLElement>('[data-floating]'))) {
    bringHome(floating);
  }
  if (action && actionHome?.isConnected) {
    actionHome.replaceWith(action);
    setPanelWindowAction(action, false);
  }
  panel.classList.remove('detached-panel');
  placeholder.replaceWith(document.adoptNode(panel));
  try {
    if (!win.closed) win.close();
  } catch {
    // It is gone already.
  }
  onChange?.(key, false);
  restorePanelPlayback(playback);
}

/** Menus and pop-overs that were opened in a panel's window belong to the main page again, closed. */
function bringHome(floating: HTMLElement): void {
  if (floating.tagName === 'DIALOG') {
    (floating as HTMLDialogElement).close();
    floating.hidden = false;
  } else {
    floating.hidden = true;
  }
  document.body.append(document.adoptNode(floating));
}

/** The title bar that a desktop window shows in place of the system's; returns how to stop what it watches. */
function addTitleBar(
  key: string,
  win: Window,
  bridge: DesktopBridge,
  action: HTMLElement | null,
  actionHome: Comment | null,
): () => void {
  const page = win.document;
  const { body, documentElement: root } = page;
  body.classList.add('desktop-editor');
  body.dataset.desktopOs = bridge.platform ?? '';

  const bar = page.createElement('header');
  bar.className = 'topbar detached-titlebar';
  const brand = document.querySelector('.topbar .brand')?.cloneNode(true) as HTMLElement | undefined;
  if (brand) {
    brand.addEventListener('click', (event) => {
      event.preventDefault();
      showMainWindow();
    });
    bar.append(page.adoptNode(trackDom(brand)));
  }
  const name = page.createElement('span');
  name.className = 'detached-window-title';
  bar.append(name);
  if (action && actionHome) {
    action.replaceWith(actionHome);
    bar.append(action);
  }
  body.prepend(bar);

  const systemIsDark = win.matchMedia('(prefers-color-scheme: dark)');
  const showFullscreen = (full: boolean) => body.classList.toggle('desktop-fullscreen', full);
  const sendTheme = () => {
    const chosen = root.dataset.theme ?? (systemIsDark.matches ? 'dark' : 'light');
    bridge.panelWindowTheme?.(windowName(key), chosen === 'dark' ? 'dark' : 'light').then(
      ({ fullscreen }) => showFullscreen(fullscreen),
      // The window keeps its frame's look.
      () => {},
    );
  };
  const observer = new MutationObserver(sendTheme);
  observer.observe(root, { attributeFilter: ['data-theme'] });
  systemIsDark.addEventListener('change', sendTheme);
  const stopListening = bridge.on?.('panel-fullscreen', (change) => {
    const { name, full } = change as { name: string; full: boolean };
    if (name === windowName(key)) showFullscreen(full);
  });
  sendTheme();
  return () => {
    observer.disconnect();
    systemIsDark.removeEventListener('change', sendTheme);
    stopListening?.();
  };
}

/** Gives a new window the page's styles, icons and theme; the observer keeps the theme alike. */
export function copyChrome(win: Window): MutationObserver {
  const page = win.document;
  const root = document.documentElement;
  // A link's address is relative to the main page; the new document has no address of its own.
  const parts = 'meta[charset], style, link[rel="stylesheet"], link[rel="icon"]';
  for (const part of document.head.querySelectorAll(parts)) {
    const copy = page.importNode(part, true);
    if (part.tagName === 'LINK') copy.setAttribute('href', (part as HTMLLinkElement).href);
    page.head.append(copy);
  }
  const icons = document.querySelector('symbol')?.closest('svg');
  if (icons) page.body.append(page.importNode(icons, true));
  const mirror = () => {
    for (const name of ['data-theme', 'data-palette']) {
      const value = root.getAttribute(name);
      if (value === null) page.documentElement.removeAttribute(name);
      else page.documentElement.setAttribute(name, value);
    }
  };
  mirror();
  const observer = new MutationObserver(mirror);
  observer.observe(root, { attributeFilter: ['data-theme', 'data-palette'] });
  return observer;
}

function capturePanelPlayback(panel: HTMLElement): PlaybackRecord[] {
  const media = panel.querySelectorAll<HTMLMediaElement>('video[src], audio[src]');
  return Array.from(media, (el) => {
    const src = el.getAttribute('src');
    const { record } = pendingRestores.get(el) ?? {};
    // One that still loads since its last move stands at its beginning.
    if (record?.src === src && !el.readyState) return record;
    const { currentTime: time, paused, playbackRate: rate, volume, muted } = el;
    return { el, src, time, paused, rate, volume, muted };
  });
}

const pendingRestores = new WeakMap<HTMLMediaElement, { record: PlaybackRecord; waiting: AbortController }>();

/** A media element loads anew when it moves to another document: gives it its time and state again. */
export function restorePanelPlayback(records: readonly PlaybackRecord[]): void {
  for (const record of records) {
    const { el, src, time, paused, rate, volume, muted } = record;
    pendingRestores.get(el)?.waiting.abort();
    const waiting = new AbortController();
    pendingRestores.set(el, { record, waiting });
    const restore = () => {
      if (el.getAttribute('src') !== src) return;
      el.playbackRate = rate;
      el.volume = volume;
      el.muted = muted;
      if (Number.isFinite(time)) {
        el.currentTime = Number.isFinite(el.duration) ? Math.min(time, el.duration) : time;
      }
      if (paused) el.pause();
      else el.play().catch(() => {});
    };
    const finish = () => {
      pendingRestores.delete(el);
      restore();
    };
    el.addEventListener('loadedmetadata', finish, { once: true, signal: waiting.signal });
    if (el.readyState >= 1) restore();
  }
}

/** Makes a button the panel's corner action, showing whether it sends the panel away or brings it back. */
export function setPanelWindowAction(button: HTMLElement, detached = false): void {
  button.classList.add('panel-window-action');
  button.classList.remove('text-btn');
  const label = detached ? t('원래 자리로 되돌리기') : t('이 패널을 별도 창으로 분리');
  button.title = label;
  button.ariaLabel = label;
  const state = detached ? 'dock' : 'detach';
  if (button.dataset.panelWindowState === state) return;
  button.dataset.panelWindowState = state;
  button.replaceChildren(icon(detached ? 'window-dock' : 'window-popout', button.ownerDocument));
}

/** Keeps the corner button centred on the first visible row of the panel's header. */
export function alignPanelWindowAction(
  panel: HTMLElement,
  button: HTMLElement,
  header: HTMLElement | null,
): void {
  if (!header) return;
  let pending: { readonly win: Window; readonly id: number } | null = null;
  let observed: Window | null = null;
  let observer: ResizeObserver | null = null;

  function align(): void {
    if (button.parentElement !== panel) return;
    const row = Array.from(header?.querySelectorAll<HTMLElement>('button, input, h2') ?? []).find(
      (element) => element.getBoundingClientRect().height > 0,
    );
    const reference = (row ?? header)?.getBoundingClientRect();
    const own = button.getBoundingClientRect();
    if (!reference?.height || !own.height) return;
    const top =
      reference.top -
      panel.getBoundingClientRect().top -
      panel.clientTop +
      (reference.height - own.height) / 2;
    const value = `${top}px`;
    if (panel.style.getPropertyValue('--panel-action-top') !== value) {
      panel.style.setProperty('--panel-action-top', value);
    }
  }

  function request(): void {
    const win = windowOf(panel);
    observe(win);
    if (pending?.win === win) return;
    if (pending) pending.win.cancelAnimationFrame(pending.id);
    const id = win.requestAnimationFrame(() => {
      pending = null;
      align();
    });
    pending = { win, id };
  }

  // An observer reports elements of its own window only, so each move of the panel needs a new one.
  function observe(win: Window & typeof globalThis): void {
    if (observed === win) return;
    observed = win;
    observer?.disconnect();
    observer = new win.ResizeObserver(request);
    for (const element of [panel, header, button]) if (element) observer.observe(element);
  }

  observe(windowOf(panel));
  // The panel's class changes with every move.
  new MutationObserver(request).observe(panel, { attributeFilter: ['class'] });
  align();
}
