/*
 * Calls single requests of `pageObject` directly, with just the options they touch; the casts hide
 * the rest. `settings` and `cache` have to be objects even when empty, because `pageObject` reads
 * members of both while it builds its tables.
 */
import { expect, test, vi } from 'vitest';
import { t } from '#core/language/i18n.ts';
import type { Asker } from '../host/host.ts';
import { type PageRequestsOptions, pageObject } from './page-requests.ts';

test.each([
  ['/films/Trip.vbrv', 'openFile', '/archive/Trip.vbrv'],
  ['/films/Trip', 'openFolder', '/archive/Trip'],
] as const)('%s is found again by its place, and stays listed until then', async (root, dialog, found) => {
  // The person first cancels the dialog, then picks something. After the cancelling, `forget` must
  // not have been called.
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
  // The old place is forgotten and the new one opened, once each over both attempts.
  expect([forget.mock.calls, open.mock.calls]).toEqual([[[root]], [[found]]]);
});

test('a page hears in words for people that a disk is full', async () => {
  const fail = () => Promise.reject(new Error('ENOSPC: no space left on device, write'));
  // `activeEditor` only asks whether the window has an editor, so an empty object is enough for
  // `exportProject` to reach the failing copy.
  const { open, exportProject } = pageObject({
    projects: { open: fail, editorOf: () => ({}) },
    moves: { exportCopy: fail },
    settings: {},
    cache: {},
  } as unknown as PageRequestsOptions).requests as Record<string, (asker: Asker) => Promise<unknown>>;
  for (const request of [open!, exportProject!]) {
    await expect(request({} as Asker)).rejects.toThrow(t('디스크에 남은 공간이 없습니다.'));
  }
});
