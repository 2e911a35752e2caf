/*
 * Stands in for a drive that has gone, with a `stat` whose promise stays pending, and lists three
 * projects twice at the same time.
 */
import { expect, test, vi } from 'vitest';
import { openRecentProjects } from './recent-projects.ts';

const waiting = vi.hoisted(() => [] as string[]);
vi.mock('./stored-record.ts', () => ({
  readRecord: () => ['/gone/a', '/gone/b', '/gone/c'].map((root) => ({ root, name: 'Trip' })),
}));
vi.mock('node:fs/promises', async (original) => ({
  ...(await original<object>()),
  stat(path: string) {
    waiting.push(path);
    return new Promise(() => {});
  },
}));

test('a drive that has gone keeps one look waiting, and no list', async () => {
  const recent = openRecentProjects({ folder: '/gone', thumbnails: '/gone', onChange() {} });
  const lists = await Promise.all([recent.list(), recent.list()]);
  // Each wait runs out after a second, and `?? true` then counts the project as existing.
  expect(lists.flat().map(({ exists }) => exists)).toEqual(Array(6).fill(true));
  // The serial queue holds the other two roots back, and the second listing joins the looks
  // already under way.
  expect(waiting).toEqual(['/gone/a']);
});
