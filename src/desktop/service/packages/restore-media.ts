/** Brings media back into a work copy that programs have cleaned up: the package still has them all. */
import { mkdir, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { randomHex } from '../../system/digest.ts';
import { extractMedia, fingerprintFile, mapMedia } from '../../system/media-tasks.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { readPackage } from './package-reader.ts';
import { contentHashOf } from './packing.ts';

/** How many files were missing or damaged in the work copy and are whole again. */
export async function restoreMedia(root: string, archive: string): Promise<number> {
  const entries = await readPackage(archive).catch(() => null);
  if (!entries) return 0;
  let restored = 0;
  await mapMedia(entries, async ([name, entry]) => {
    const hash = contentHashOf(name);
    if (!hash) return;
    const file = await resolveProjectPath(root, name);
    const found = await fingerprintFile(file).catch(() => null);
    if (found?.hash === hash) return;
    const copy = `${file}.${randomHex(8)}.tmp`;
    try {
      await mkdir(dirname(file), { recursive: true });
      const digest = await extractMedia(archive, entry, copy);
      if (digest.hash !== hash) return;
      await rename(copy, file);
      restored += 1;
    } catch {
      // What the package can't give back stays missing.
    } finally {
      await rm(copy, { force: true });
    }
  });
  return restored;
}
