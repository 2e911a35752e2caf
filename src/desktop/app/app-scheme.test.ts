/*
 * Writes three small files below a temporary folder and asks respondToApp for addresses on both
 * hosts and on an unknown one. Each file holds its own name as its text, so the compared body
 * tells which folder an address led to, not only that something was found.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { respondToApp } from './app-scheme.ts';
import { applicationFolders } from './folders.ts';

const folder = mkdtempSync(join(tmpdir(), 'scheme-'));
afterAll(() => rmSync(folder, { recursive: true }));
const folders = applicationFolders({ userData: join(folder, 'user'), built: join(folder, 'built') });
for (const [place, name] of [
  [folders.site, 'edit/index.html'],
  [folders.windows, 'launcher/index.html'],
  [folders.ai, 'model.json'],
] as const) {
  // `..` takes off the file's name, which leaves its parent folder, and that must exist before the
  // write.
  mkdirSync(join(place, name, '..'), { recursive: true });
  writeFileSync(join(place, name), name);
}

test.each([
  ['app://vimbrel/edit/#bridge=x', 200, 'edit/index.html'],
  ['app://desktop/launcher/index.html?a', 200, 'launcher/index.html'],
  ['app://vimbrel/ai/model.json', 200, 'model.json'],
  ['app://vimbrel/model.json', 404, 'Not found'],
  ['app://desktop/edit/', 404, 'Not found'],
  ['app://other/edit/', 404, 'Not found'],
])('%s', async (address, status, text) => {
  const answer = await respondToApp(folders, new Request(address));
  expect([answer.status, await answer.text()]).toEqual([status, text]);
});
