/*
 * Runs createSavedFiles on real files in a temporary folder, with a dialog that answers the path
 * given to start. Each start builds a fresh instance, like a new run of the application, and the
 * shared list of unfinished files carries over between them.
 */
import { mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { access } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { Dialogs, HostWindow } from './host.ts';
import type { ChosenFile } from './save-picker.ts';
import { createSavedFiles } from './saved-files.ts';

const folder = mkdtempSync(join(tmpdir(), 'saved-'));
afterAll(() => rmSync(folder, { recursive: true }));

let unfinished: readonly string[] = [];
const window = { isClosed: false } as HostWindow;

/** One run of the application, whose person saves here. */
function start(place: string, name = 'film.mp4') {
  const dialogs: Partial<Dialogs> = { saveFile: async () => join(place, name) };
  const files = createSavedFiles({
    ...{ dialogs: dialogs as Dialogs, folder: () => folder, remember() {}, unfinished },
    noteUnfinished(files) {
      unfinished = files;
    },
  });
  const ask = (name: string, ...values: unknown[]) =>
    files.requests[name]!({ window, address: '' }, ...(values as never[]));
  return { files, ask };
}

test('a file that is just being created leaves with its page', async () => {
  const { files, ask } = start(folder);
  const { id } = (await ask('choose', {})) as ChosenFile;
  // Not awaited, so forget drops the chosen id while the temporary file is still opening. It finds
  // no draft yet, and create must discard its own.
  const created = ask('create', id);
  await files.forget(window);
  await created;
  expect([readdirSync(folder), unfinished]).toEqual([[], []]);
});

test('a name that just fits the disk is no hindrance', async () => {
  const place = join(folder, 'long');
  mkdirSync(place);
  // In UTF-8 this is 83 × 3 + 4 = 253 bytes, and many file systems stop at 255.
  const name = `${'가'.repeat(83)}.mp4`;
  const { ask } = start(place, name);
  const { id } = (await ask('choose', {})) as ChosenFile;
  await ask('close', await ask('create', id));
  expect(readdirSync(place)).toEqual([name]);
});

test('what a killed run has left unfinished goes with the next one that has its disk', async () => {
  const disk = join(folder, 'disk');
  mkdirSync(disk);
  const killed = start(disk);
  const { id } = (await killed.ask('choose', {})) as ChosenFile;
  await killed.ask('close', await killed.ask('create', id));
  // The chosen id outlives the close. This second draft stays open beside the finished film.mp4.
  await killed.ask('create', id);
  expect(readdirSync(disk)).toHaveLength(2);

  // Without its folder the file cannot be reached, so it stays listed for a later start.
  renameSync(disk, `${disk} away`);
  start(folder);
  await expect(access(disk)).rejects.toThrow();
  renameSync(`${disk} away`, disk);
  start(folder);
  // Clean-up runs on after start returns, hence the polling.
  await expect.poll(() => readdirSync(disk)).toEqual(['film.mp4']);
  await expect.poll(() => unfinished).toEqual([]);
});
