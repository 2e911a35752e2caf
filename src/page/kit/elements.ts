/**
 * How page code reaches its elements. Panels can live in windows of their own, so every lookup, every listener
 * of a document or window, the focus and computed styles go through here and work whichever window a panel is in.
 */

/** What is known of a panel that has a window of its own. Made and removed by panel-windows.ts. */
export interface PanelWindow {
  readonly win: Window;
  readonly panel: HTMLElement;
  /** Stands in the main page where the panel was. */
  readonly placeholder: HTMLElement;
  /** The panel's corner button. */
  readonly action: HTMLElement | null;
  /** Marks the corner button's place in the panel while the button sits in the window's title bar. */
  readonly actionHome: Comment | null;
  dispose(): void;
}

type ListenTarget = 'document' | 'window';
interface Registration {
  readonly target: ListenTarget;
  readonly type: string;
  readonly handler: EventListener;
  readonly options: AddEventListenerOptions | boolean | undefined;
}

/** Panel windows by panel key, in the order in which they were detached. */
export const popups = new Map<string, PanelWindow>();
const registrations: Registration[] = [];
let unloading = false;
let tabStrip: HTMLElement | null = null;

function documents(): Document[] {
  return [document, ...Array.from(popups.values(), ({ win }) => win.document)];
}

/** Whether a value is an element, of whichever window: `instanceof` knows those of its own window only. */
export function isElement(value: unknown): value is HTMLElement {
  return typeof value === 'object' && value !== null && (value as Partial<Node>).nodeType === 1;
}

/** The window that shows an element now. Ask it for frames, timers and observers. */
export function windowOf(element: Node): Window & typeof globalThis {
  return element.ownerDocument?.defaultView ?? window;
}

export function byId<T extends HTMLElement = HTMLElement>(id: string): T | null {
  let found = document.getElementById(id);
  if (!found) {
    for (const { win } of popups.values()) {
      found = win.document.getElementById(id);
      if (found) break;
    }
  }
  return found as T | null;
}

/** An element that the page's markup always has. */
export function control<T extends HTMLElement = HTMLElement>(id: string): T {
  const element = byId<T>(id);
  if (!element) throw new Error(`The page has no element "${id}"`);
  return element;
}

export function qs<T extends Element = HTMLElement>(selector: string): T | null {
  for (const page of documents()) {
    const found = page.querySelector<T>(selector);
    if (found) return found;
  }
  return null;
}

export function qsa<T extends Element = HTMLElement>(selector: string): T[] {
  return documents().flatMap((page) => Array.from(page.querySelectorAll<T>(selector)));
}

/** The window that has the keys: a panel's own, or else the page's. */
export function focusedWindow(): Window {
  for (const { win } of popups.values()) if (win.document.hasFocus()) return win;
  return window;
}

/** One that the person can see, where there is one: the browser puts off the timers of the others. */
export function seenWindow(): Window {
  return documents().find(({ hidden }) => !hidden)?.defaultView ?? window;
}

export function activeElement(): Element | null {
  return focusedWindow().document.activeElement;
}

/** What has the key that was pressed. In a panel's own window the panel has those that none of its controls takes. */
export function keyTarget({ target }: KeyboardEvent): HTMLElement | null {
  if (!isElement(target)) return null;
  for (const { win, panel } of popups.values()) if (target === win.document.body) return panel;
  return target;
}

export function styleOf(element: Element): CSSStyleDeclaration {
  return windowOf(element).getComputedStyle(element);
}

export function forEachDocument(run: (page: Document) => void): void {
  for (const page of documents()) run(page);
}

/**
 * Listens in the main page and in every panel window, present and future. For handlers that belong to a document
 * or a window; those of an element stay with it when it moves. Registrations last as long as the page.
 */
export function listen<K extends keyof DocumentEventMap>(
  target: Document,
  type: K,
  handler: (event: DocumentEventMap[K]) => void,
  options?: AddEventListenerOptions | boolean,
): void;
export function listen<K extends keyof WindowEventMap>(
  target: Window,
  type: K,
  handler: (event: WindowEventMap[K]) => void,
  options?: AddEventListenerOptions | boolean,
): void;
export function listen(
  target: Document | Window,
  type: string,
  handler: (event: never) => void,
  options?: AddEventListenerOptions | boolean,
): void {
  const registration: Registration = {
    target: target === window ? 'window' : 'document',
    type,
    handler: handler as EventListener,
    options,
  };
  registrations.push(registration);
  for (const page of documents()) register(page, registration);
}

function register(page: Document, { target, type, handler, options }: Registration): void {
  (target === 'window' ? page.defaultView : page)?.addEventListener(type, handler, options);
}

/** Gives a new panel window everything that was registered through `listen`, in its order. */
export function registerListeners(page: Document): void {
  for (const registration of registrations) register(page, registration);
}

/** The inspector tab that is shown. Asked on every drawn frame, so only the strip is searched. */
export function selectedTab(): string | undefined {
  if (!tabStrip?.isConnected) tabStrip = qs('nav.tabs');
  return tabStrip?.querySelector<HTMLElement>('.tab[aria-selected="true"]')?.dataset.tab;
}

export function isDetached(key: string): boolean {
  return popups.has(key);
}

/** Whether the editor is being closed or reloaded, so that its windows close with it. */
export function isUnloading(): boolean {
  return unloading;
}

/** Closes the panel windows with the editor. The page's entry installs this before everything else. */
export function installWindows(): void {
  window.addEventListener('pagehide', () => {
    unloading = true;
    for (const { win } of [...popups.values()]) {
      try {
        win.close();
      } catch {
        // It is gone already.
      }
    }
  });
  // Who goes back in the browser may find the same page again.
  window.addEventListener('pageshow', () => {
    unloading = false;
  });
}
