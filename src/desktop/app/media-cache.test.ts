/*
 * Runs the media cache on a real temporary folder, with a plain counter in place of the project
 * windows. The one test goes through an empty cache, a refusal while a project is open, and a
 * clearing during which a new file appears.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createMediaCache } from './media-cache.ts';

let root: string;
const projects = { count: 0 };
const file = (name: string) => join(root, 'media', name);
const write = (name: string) => {
  mkdirSync(join(file(name), '..'), { recursive: true });
  // Five bytes, from which the sizes below come.
  writeFileSync(file(name), 'proxy');
};

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'cache-'));
  projects.count = 0;
});
afterEach(() => rmSync(root, { recursive: true }));

test('the cache is cleared while nothing plays from it', async () => {
  const cache = createMediaCache(projects, () => {}, root);
  expect(await cache.clear()).toEqual({ cleared: true, bytes: 0 });
  write('old/copy.mp4');
  projects.count = 1;
  expect(await cache.clear()).toEqual({ cleared: false, openProjects: 1 });
  expect(await cache.info()).toEqual({ bytes: 5, openProjects: 1 });

  projects.count = 0;
  // Not awaited yet: the new file must be written after `old` has gone from its place but may come
  // before the clearing ends. It has to survive and stay out of the count, so 5 bytes and not 10.
  const clearing = cache.clear();
  // A project opens meanwhile.
  await expect.poll(() => existsSync(file('old')), { interval: 0 }).toBe(false);
  write('new.mp4');
  expect(await clearing).toEqual({ cleared: true, bytes: 5 });
  expect(readdirSync(root, { recursive: true }).sort()).toEqual(['media', join('media', 'new.mp4')]);
});
