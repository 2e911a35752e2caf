/*
 * Plays the browser's side of one window with a scripted session, to check which load event lets
 * `load` settle.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createWindow, type WindowSetup } from './chromium-window.ts';
import type { DevTools, DevToolsEvent } from './devtools.ts';

test('a window has loaded once its own page is complete, however late the one is that it began with', async () => {
  const listeners: ((event: DevToolsEvent) => void)[] = [];
  const tell = (method: string, params: object = {}) => {
    for (const listener of listeners) listener({ method, params } as DevToolsEvent);
  };
  // The frame's id must equal `targetId`, or the window doesn't count the document.
  const shows = (loaderId: string) => tell('Page.frameNavigated', { frame: { id: 'page', loaderId } });
  const session = {
    on: (listener: (event: DevToolsEvent) => void) => listeners.push(listener),
    async send(method: string) {
      if (method !== 'Page.navigate') return {};
      // One document is complete when "wanted" arrives at index 1, and 1 > 1 fails, so `load`
      // keeps waiting.
      shows('first');
      tell('Page.loadEventFired');
      shows('wanted');
      return { loaderId: 'wanted' };
    },
  };
  const window = createWindow({
    devTools: { ...session, session: () => session } as unknown as DevTools,
    targetId: 'page',
    toBrowser: (address: string) => address,
  } as WindowSetup);
  let hasLoaded = false;
  const loading = window.load('app://desktop/dialog/').then(() => {
    hasLoaded = true;
  });
  // Gives a wrongly settled `load` time to set the flag.
  await wait(20);
  expect(hasLoaded).toBe(false);
  // Now two documents are complete, and 2 > 1 settles it.
  tell('Page.loadEventFired');
  await loading;
  // Also clears the heartbeat's interval.
  window.closed();
});
