/*
 * Checks that one film under two paths is hashed once, and that changed contents get another id.
 */
import { appendFileSync, linkSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { hashFile } from '../system/media-work.ts';
import { contentId } from './content-id.ts';

// With spy the real functions still run, and their calls are counted.
vi.mock('../system/media-work.ts', { spy: true });

test('the tool does not read a large film that the application has read in its work copy', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'contents-'));
  const [film, copy] = [join(folder, 'film.webm'), join(folder, 'copy.webm')] as const;
  writeFileSync(film, Buffer.alloc(2 ** 20));
  // A hard link: both names lead to the same file, so the append below changes both.
  linkSync(film, copy);
  const id = await contentId(copy, folder);
  expect(await contentId(film, folder)).toBe(id);
  expect(hashFile).toHaveBeenCalledTimes(1);
  appendFileSync(film, 'more');
  expect(await contentId(film, folder)).not.toBe(id);
  rmSync(folder, { recursive: true });
});
