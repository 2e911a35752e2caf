/** Puts the page's side together as the text that the browser runs at the start of each document. */
import { letterKey } from '#core/base/letter-key.ts';
import type { Menu, PageObject } from './host.ts';
import { showMenu } from './page-menu.ts';
import { connectWire, offerBridge, silenceBrowser, watchTitle, watchWindow } from './page-side.ts';
import { offerSavePicker } from './save-picker.ts';

/** The name under which the browser lends a page its way to the host, for a moment. */
export const BINDING = 'vimbrelHostBinding';
/** Below this path of its own origin a page finds what the host itself answers. */
export const HOST_PATH = '/.host/';
/** Below this one it sends the bytes of files that it saves. */
export const FILES_PATH = `${HOST_PATH}files/`;

export interface ScriptOptions {
  /** The origins of the application's own pages. */
  origins: readonly string[];
  menu: readonly Menu[];
  /** Null for an empty window that a page opened: it is that page's. */
  page: PageObject | null;
}

export function pageScript({ origins, menu, page }: ScriptOptions): string {
  const entries = menu.map(({ label, items }) => ({
    label,
    items: items.map((item) => item && { label: item.label, key: item.key }),
  }));
  const text = (value: unknown) => (typeof value === 'function' ? String(value) : JSON.stringify(value));
  const call = (run: (...values: never[]) => unknown, ...values: unknown[]) =>
    `(${run})(${['wire', ...values.map(text)].join(', ')});`;
  const names = page && {
    name: page.name,
    values: page.values,
    answers: Object.keys(page.answers),
    requests: Object.keys(page.requests),
    answerPath: HOST_PATH,
  };
  // Other origins' pages get nothing, nor do embedded ones.
  return `if (window === top && ${JSON.stringify(origins)}.includes(origin)
    && !globalThis[Symbol.for('vimbrel.host')]) {
  const wire = (${connectWire})(${JSON.stringify(BINDING)});
  ${names ? call(offerBridge, names) + call(offerSavePicker, FILES_PATH) : ''}
  ${call(watchTitle)}
  ${call(watchWindow, origins)}
  ${call(silenceBrowser, letterKey)}
  ${call(showMenu, entries, letterKey)}
} else delete globalThis[${JSON.stringify(BINDING)}];`;
}
