/** Brings media and the undo history back into a work copy that programs have cleaned up: the package still has them all. */
import { mkdir, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import {
  extensionOf,
  HISTORY_FILE,
  isForeignSource,
  isPackable,
  localSources,
  mapSources,
  soundHistory,
} from '#core/files/package.ts';
import { projectZipEntries, type ZipEntry } from '#core/formats/zip-reader.ts';
import { extractMedia, fingerprintFile, mapMedia } from '../../system/media-tasks.ts';
import { errorMessage } from '../../system/request-error.ts';
import { ifThere, unfinishedPath, writeAtomic } from '../../system/stored-file.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { readPackage } from './package-reader.ts';
import { contentHashOf, mediaThere } from './packing.ts';
import { readPackedProject } from './unpacking.ts';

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
    const hash = hashOf(name, entry);
    if (!hash || !isPackable(extensionOf(name))) return;
    const file = await resolveProjectPath(root, nameInCopy(name, hash));
    const found = await fingerprintFile(file).catch(() => null);
    if (found?.hash === hash) return;
    await extractInPlace(archive, entry, file);
  }
}

/**
 * Without it the next save would take the undo steps out of the package, too. One that can't be read keeps nobody from saving, nor
 * do steps with damaged media.
 */
export async function restoreHistory(
  root: string,
  archive: string,
  log: (line: string) => void,
): Promise<void> {
  const file = join(root, HISTORY_FILE);
  try {
    if (await ifThere(stat(file))) return;
    // Most projects without it never had one, and this runs with each of their saves.
    if (!projectZipEntries(await readPackage(archive)).has(HISTORY_FILE)) return;
    const { history, media } = await readPackedProject(archive);
    if (!history) return;
    const named = (source: string) => {
      const hash = hashOf(source, media.get(source));
      return hash ? nameInCopy(source, hash) : source;
    };
    const saved = { ...history, entries: history.entries.map((state) => mapSources(state, named)) };
    await restoreMedia(root, archive).catch((error) => log(`undo history: ${errorMessage(error)}`));
    const there = await mediaThere(root, localSources({}, saved), false);
    const whole = soundHistory(saved, (source) => isForeignSource(source) || there.has(source));
    if (whole) await writeAtomic(file, JSON.stringify(whole));
  } catch (error) {
    log(`undo history: ${errorMessage(error)}`);
  }
}

const hashOf = (name: string, entry?: ZipEntry) => entry?.hash ?? contentHashOf(name);

/** The copy names all media so, and the package those that it has had since it was written as a whole. */
const nameInCopy = (name: string, hash: string) => `media/${hash}.${extensionOf(name)}`;

/** Nobody finds half of it there. */
export async function extractInPlace(archive: string, entry: ZipEntry, file: string): Promise<void> {
  const copy = unfinishedPath(file, 8);
  try {
    await mkdir(dirname(file), { recursive: true });
    await extractMedia(archive, entry, copy);
    await rename(copy, file);
  } finally {
    await rm(copy, { force: true });
  }
}
