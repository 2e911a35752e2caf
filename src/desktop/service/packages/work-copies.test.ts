/*
 * Follows one project file through three openings, to show when a work copy counts as the former
 * one of a new path.
 */
import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { statSignature } from '../../system/media-tasks.ts';
import { writeMarker } from './source-marker.ts';
import { workCopyOf } from './work-copies.ts';

const folder = mkdtempSync(join(tmpdir(), 'vimbrel-copies-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('a project on the copy of a whole disk leaves that on the first disk its work copy', async () => {
  const file = join(folder, 'Film.vbrv');
  writeFileSync(file, 'film');
  const signature = statSignature(statSync(file));
  const copies = join(folder, 'copies');
  const first = await workCopyOf(copies, file, signature);
  mkdirSync(first.folder);
  await writeMarker(first.folder, { file, signature });

  // Only the disk number at the start of the signature differs, and the comparison ignores it. The
  // first path still leads to a file of that number, so its copy stays.
  const cloned = await workCopyOf(copies, join(folder, 'clone/Film.vbrv'), signature.replace(/^\d+/, '0'));
  expect(cloned.former).toBeNull();
  // With the old path gone, the same signature now means a move.
  rmSync(file);
  const moved = await workCopyOf(copies, join(folder, 'moved/Film.vbrv'), signature);
  expect(moved.former).toBe(first.folder);
});
