import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { Dialogs, HostWindow } from './host.ts';
import type { ChosenFile } from './save-picker.ts';
import { createSavedFiles } from './saved-files.ts';

const folder = mkdtempSync(join(tmpdir(), 'saved-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('a file that is just being created leaves with its page', async () => {
  const dialogs: Partial<Dialogs> = { saveFile: async () => join(folder, 'film.mp4') };
  const files = createSavedFiles({ dialogs: dialogs as Dialogs, folder: () => folder, remember() {} });
  const window = { isClosed: false } as HostWindow;
  const ask = (name: string, ...values: unknown[]) =>
    files.requests[name]!({ window, address: '' }, ...(values as never[]));
  const { id } = (await ask('choose', {})) as ChosenFile;
  const created = ask('create', id);
  await files.forget(window);
  await created;
  expect(readdirSync(folder)).toEqual([]);
});
