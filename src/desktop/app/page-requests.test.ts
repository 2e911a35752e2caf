import { expect, test, vi } from 'vitest';
import type { Asker } from '../host/host.ts';
import { type PageRequestsOptions, pageObject } from './page-requests.ts';

test.each([
  ['/films/Trip.vbrv', 'openFile', '/archive/Trip.vbrv'],
  ['/films/Trip', 'openFolder', '/archive/Trip'],
] as const)('%s is found again by its place, and stays listed until then', async (root, dialog, found) => {
  const choose = vi.fn().mockResolvedValueOnce(null).mockResolvedValueOnce(found);
  const [forget, open] = [vi.fn(), vi.fn().mockResolvedValue({})];
  const { locate } = pageObject({
    host: { dialogs: { [dialog]: choose } },
    recent: { forget },
    projects: { open },
    settings: {},
    cache: {},
  } as unknown as PageRequestsOptions).requests as Record<string, (asker: Asker, root: string) => unknown>;
  const asker = {} as Asker;
  expect(await locate!(asker, root)).toBeNull();
  expect(forget).not.toHaveBeenCalled();
  expect(await locate!(asker, root)).toBe(found);
  expect(choose).toHaveBeenCalledWith(expect.objectContaining({ start: '/films' }));
  expect([forget.mock.calls, open.mock.calls]).toEqual([[[root]], [[found]]]);
});
