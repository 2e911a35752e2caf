/*
 * Checks the documents folder on Linux against a temporary configuration folder, which is removed
 * afterwards.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { applicationFolders } from './folders.ts';

const config = mkdtempSync(join(tmpdir(), 'config-'));
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(config, { recursive: true, force: true });
});

test.runIf(process.platform === 'linux')('new projects go where the desktop keeps documents', () => {
  vi.stubEnv('XDG_CONFIG_HOME', config);
  const documents = () => applicationFolders().documents;
  // No user-dirs.dirs has been written yet, so the read fails and the usual folder is returned.
  expect(documents()).toBe(join(homedir(), 'Documents'));
  for (const [noted, folder] of [
    ['$HOME/문서', join(homedir(), '문서')],
    ['/data/papers', '/data/papers'],
  ]) {
    // Rewritten each round, which works because the file is read on every call.
    writeFileSync(join(config, 'user-dirs.dirs'), `# A comment\nXDG_DOCUMENTS_DIR="${noted}"\n`);
    expect(documents()).toBe(folder);
  }
});
