/*
 * Announces an installation to the page and waits until the engine's files are cached.
 */
import { expect, test } from 'vitest';
import { isEngineCached } from '../media/engine-files.ts';
import { installWebApp } from './web-app.ts';

test('what converts films is there for an installed application before it is first needed', async () => {
  installWebApp();
  // Emptied first, or a copy cached earlier would satisfy the poll.
  for (const name of await caches.keys()) await caches.delete(name);
  window.dispatchEvent(new Event('appinstalled'));
  await expect.poll(isEngineCached, { timeout: 60_000 }).toBe(true);
});
