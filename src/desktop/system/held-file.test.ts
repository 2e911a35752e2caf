/*
 * Moves a file while it is open and checks that the Linux and the macOS way of asking for its path
 * both give the new place.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { pathOfOpen } from './held-file.ts';

const hasLsof = () => {
  try {
    // With its output ignored the call returns null, which counts as present; a missing program
    // throws.
    return execFileSync('lsof', ['-v'], { stdio: 'ignore' }) !== undefined;
  } catch {
    return false;
  }
};

test.skipIf(!hasLsof())('a file that was moved is found, also by what macOS tells of it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'held-'));
  writeFileSync(join(folder, 'Film.vbrv'), '');
  const file = await open(join(folder, 'Film.vbrv'));
  // The folder's name holds a real backslash, so `\x41` must come back as written and not as the
  // letter A.
  const moved = join(folder, '여름 \\x41', '영화.vbrv');
  mkdirSync(join(folder, '여름 \\x41'));
  renameSync(join(folder, 'Film.vbrv'), moved);
  expect([await pathOfOpen(file.fd, 'linux'), await pathOfOpen(file.fd, 'darwin')]).toEqual([moved, moved]);
  await file.close();
  rmSync(folder, { recursive: true });
});
