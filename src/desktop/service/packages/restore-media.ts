/** Brings media back into a work copy that programs have cleaned up: the package still has them all. */
import { mkdir, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { extensionOf, isPackable } from '#core/files/package.ts';
import type { ZipEntry } from '#core/formats/zip-reader.ts';
import { randomHex } from '../../system/digest.ts';
import { extractMedia, fingerprintFile, mapMedia } from '../../system/media-tasks.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { readPackage } from './package-reader.ts';
import { contentHashOf } from './packing.ts';

/**
 * Fails where the package still has a medium that can't be brought back: that must not be taken for lost. All others are
 * back by then.
 */
export async function restoreMedia(root: string, archive: string): Promise<void> {
  const entries = await readPackage(archive);
  // The whole copy may be gone. It is the person's alone.
  await mkdir(root, { recursive: true, mode: 0o700 });
  const failures: unknown[] = [];
  await mapMedia(entries, (entry) => restore(entry).catch((error) => failures.push(error)));
  if (failures.length) throw failures[0];

  async function restore([name, entry]: [string, ZipEntry]): Promise<void> {
    const extension = extensionOf(name);
    const hash = entry.hash ?? contentHashOf(name);
    if (!hash || !isPackable(extension)) return;
    // The copy names all media so, and the package those that it has had since it was written as a whole.
    const file = await resolveProjectPath(root, `media/${hash}.${extension}`);
    const found = await fingerprintFile(file).catch(() => null);
    if (found?.hash === hash) return;
    await extractInPlace(archive, entry, file);
  }
}

/** Nobody finds half of it there. */
export async function extractInPlace(archive: string, entry: ZipEntry, file: string): Promise<void> {
  const copy = `${file}.${randomHex(8)}.tmp`;
  try {
    await mkdir(dirname(file), { recursive: true });
    await extractMedia(archive, entry, copy);
    await rename(copy, file);
  } finally {
    await rm(copy, { force: true });
  }
}
