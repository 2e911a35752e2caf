/**
 * What the host puts into each page before the page's own scripts run. The functions travel as text: each may use
 * nothing but the page's globals and what it is given.
 */
import type { PressedLetter } from '#core/base/letter-key.ts';

/** The way between a page and the host. */
export interface Wire {
  tell(kind: string, value?: unknown): void;
  /** Fails with the host's own message, and its `code` where it has one. */
  ask(kind: 'request' | 'file', name: string, ...values: unknown[]): Promise<unknown>;
  hear<Value>(kind: string, listener: (value: Value) => void): void;
}

/** Takes the binding out of the page's sight, so that only these functions can speak for the page. */
export function connectWire(binding: string): Wire {
  const page = globalThis as unknown as Record<string, (text: string) => void>;
  const send = page[binding]!;
  delete page[binding];
  const listeners = new Map<string, (value: never) => void>();
  Object.defineProperty(globalThis, Symbol.for('vimbrel.host'), {
    value: (kind: string, value: never) => listeners.get(kind)?.(value),
  });
  const tell: Wire['tell'] = (kind, value) => send(JSON.stringify({ kind, value, address: location.href }));
  const hear: Wire['hear'] = (kind, listener) => listeners.set(kind, listener);

  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  // An answer that comes after a reload was meant for the page before: its fraction tells them apart.
  let lastId = Math.random();
  hear<{ id: number; value?: unknown; error?: string; code?: string }>('answer', (answer) => {
    const asked = waiting.get(answer.id);
    waiting.delete(answer.id);
    if (answer.error === undefined) asked?.resolve(answer.value);
    else asked?.reject(Object.assign(new Error(answer.error), answer.code && { code: answer.code }));
  });
  return {
    ...{ tell, hear },
    ask: (kind, name, ...values) =>
      new Promise((resolve, reject) => {
        waiting.set(++lastId, { resolve, reject });
        tell(kind, { id: lastId, name, values });
      }),
  };
}

export interface BridgeNames {
  name: string;
  values: Record<string, unknown>;
  answers: string[];
  requests: string[];
  /** Where the page finds its answers. */
  answerPath: string;
}

/** Gives the page the object through which it asks the main process. */
export function offerBridge(wire: Wire, names: BridgeNames): void {
  const listeners = new Map<string, Set<(value: unknown) => void>>();
  wire.hear<{ name: string; value?: unknown }>('notice', ({ name, value }) => {
    for (const listener of listeners.get(name) ?? []) listener(value);
  });

  const bridge: Record<string, unknown> = { ...names.values };
  for (const name of names.answers) {
    bridge[name] = () => {
      const request = new XMLHttpRequest();
      request.open('GET', names.answerPath + name, false);
      request.send();
      return JSON.parse(request.responseText);
    };
  }
  for (const name of names.requests) {
    const [group = '', member] = name.split('.');
    const request = (...values: unknown[]) => wire.ask('request', name, ...values);
    if (member === undefined) bridge[group] = request;
    else bridge[group] = { ...(bridge[group] as object), [member]: request };
  }
  bridge.on = (name: string, listener: (value: unknown) => void) => {
    const own = (value: unknown) => listener(value);
    listeners.set(name, (listeners.get(name) ?? new Set()).add(own));
    return () => listeners.get(name)?.delete(own);
  };
  // biome-ignore lint/correctness/noUnusedFunctionParameters: the host reads it from the halted page.
  bridge.pathForFile = (file: Blob) => {
    const answer = { path: '' };
    // No script can learn a file's path. While files are dragged the host follows this page's steps, and fills it in here.
    // biome-ignore lint/suspicious/noDebugger: this is what halts the page.
    debugger;
    return answer.path;
  };
  Object.defineProperty(globalThis, names.name, { value: Object.freeze(bridge), enumerable: true });
}

/** Tells the host the window's title. The browser itself tells it only with the next navigation. */
export function watchTitle(wire: Wire): void {
  let told = '';
  const tell = () => {
    if (document.title !== told) wire.tell('title', document.title);
    told = document.title;
  };
  const watch = () => {
    tell();
    // A title's text lies in its element, and pages may also make that anew.
    const observer = new MutationObserver(() => {
      observer.disconnect();
      watch();
    });
    observer.observe(document.head, { childList: true });
    const title = document.querySelector('title');
    if (title) observer.observe(title, { childList: true, characterData: true, subtree: true });
  };
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', watch);
  else watch();
}

/** Tells the host what happens to the window, and lets no link lead out of the application. */
export function watchWindow(wire: Wire, origins: readonly string[]): void {
  const fullscreen = matchMedia('(display-mode: fullscreen)');
  fullscreen.addEventListener('change', () => wire.tell('fullscreen', fullscreen.matches));
  addEventListener('dragenter', (event) => {
    if (event.dataTransfer?.types.includes('Files')) wire.tell('files');
  });

  // A page may close only windows that it has opened. This one is the application's.
  if (!opener) window.close = () => wire.tell('close');

  const navigation = (globalThis as { navigation?: EventTarget }).navigation;
  navigation?.addEventListener('navigate', (event) => {
    const { destination, downloadRequest } = event as Event & {
      destination: { url: string };
      downloadRequest: string | null;
    };
    const { protocol, origin } = new URL(destination.url);
    if (!event.cancelable || downloadRequest !== null || !/^https?:$/.test(protocol)) return;
    if (origins.includes(origin)) return;
    event.preventDefault();
    wire.tell('link', destination.url);
  });

  const open = window.open.bind(window);
  window.open = (address, name, features) => {
    const asked = String(address ?? '');
    if (asked === '' || asked === 'about:blank') return open('', name, features);
    wire.tell('link', new URL(asked, location.href).href);
    return null;
  };
  const followLink = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => (node as Element).localName === 'a');
    const { href = '', target = '', download = '' } = (link ?? {}) as Partial<HTMLAnchorElement>;
    const { ctrlKey, metaKey, shiftKey, button } = event;
    const staysHere = !(ctrlKey || metaKey || shiftKey || button === 1) && (!target || target === '_self');
    if (!href || download || staysHere || event.defaultPrevented) return;
    event.preventDefault();
    wire.tell('link', href);
  };
  addEventListener('click', followLink);
  addEventListener('auxclick', followLink);
}

/**
 * Keeps the browser's own commands out of the window: tabs, history, bookmarks, printing, saving the page. It would also open or
 * download what is dropped where the page takes nothing.
 */
export function silenceBrowser(_: Wire, letterKey: (pressed: PressedLetter) => string): void {
  const silence = (event: Event) => {
    const { dataTransfer } = event as Partial<DragEvent>;
    if (dataTransfer && !event.defaultPrevented) dataTransfer.dropEffect = 'none';
    event.preventDefault();
  };
  const watch = (type: string, isBrowsers: (event: never) => boolean) => {
    const decide = (event: Event) => {
      removeEventListener(type, silence);
      // Added only now, it comes after the page's own listeners, to which a prevented event is one that was taken.
      if (isBrowsers(event as never)) addEventListener(type, silence);
    };
    addEventListener(type, decide, true);
  };
  watch('keydown', (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event;
    const isCommand = (navigator.platform.startsWith('Mac') ? metaKey : ctrlKey) && !altKey;
    return /^F[137]$/.test(key) || (isCommand && /^[dfghjnopstu]$/.test(letterKey(event)));
  });
  watch('dragover', ({ dataTransfer }: DragEvent) => dataTransfer!.types.includes('Files'));
  // Where there is text, its menu offers to copy and paste.
  watch('contextmenu', ({ target }: MouseEvent) => {
    return !(target as Element).matches?.('input, textarea, :read-write') && !String(getSelection());
  });
}

export interface PagePicture {
  /** A PNG of the whole page, in Base64. */
  data: string;
  width: number;
  /** In the page's own pixels; the whole page without it. */
  area?: { x: number; y: number; width: number; height: number };
}

/** Cuts a part out of a picture of the page. The browser itself would lay the page out anew for it, and be seen doing so. */
export async function scalePicture({ data, width, area }: PagePicture): Promise<string> {
  const bytes = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0));
  const page = await createImageBitmap(new Blob([bytes], { type: 'image/png' }));
  const density = page.width / innerWidth;
  const { x, y, ...size } = area ?? { x: 0, y: 0, width: innerWidth, height: innerHeight };
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = Math.max(1, Math.round((width * size.height) / size.width));
  const [left, top, wide, high] = [x, y, size.width, size.height].map((length) => length * density);
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(page, left!, top!, wide!, high!, 0, 0, canvas.width, canvas.height);
  page.close();
  return canvas.toDataURL('image/png').replace(/^.*,/, '');
}
