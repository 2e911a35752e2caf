/** Files that are replaced as a whole, and read when they are there. */
import { lstat, open, readdir, readFile, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { fileNameStart } from '#core/base/text-start.ts';
import { randomHex } from './digest.ts';
import { isMissing } from './request-error.ts';

/** Systems refuse longer names, in bytes. Something that is written beside a file adds up to 21. */
const LONGEST_STEM = 255 - 21;

/** What the names of unfinished files beside this one begin with. */
export function besideName(file: string): string {
  return `${fileNameStart(basename(file), LONGEST_STEM)}.`;
}

/** Where a file is written before it gets its place. */
export function unfinishedPath(file: string, randomBytes = 4): string {
  return join(dirname(file), `${besideName(file)}${randomHex(randomBytes)}.tmp`);
}

/**
 * Replaces a file in one step. A durable file's bytes are on the disk before the old ones are gone, so that it also
 * survives a power cut; what can be made again does without that wait.
 */
export async function writeAtomic(
  file: string,
  data: string | Uint8Array,
  { durable = false, mode }: { durable?: boolean; mode?: number } = {},
): Promise<void> {
  const temporary = unfinishedPath(file);
  try {
    const output = await open(temporary, 'wx');
    try {
      await output.writeFile(data);
      if (mode !== undefined) await output.chmod(mode);
      if (durable) await output.datasync();
    } finally {
      await output.close();
    }
    await rename(temporary, file);
    if (durable) await syncFolder(dirname(file));
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

/**
 * Gives a file another path on its disk, in one step, and replaces no other file. A second name that is added first would
 * do that too, but the file systems of memory cards and many shared folders have no hard links.
 */
export async function moveFile(from: string, to: string): Promise<void> {
  if (await isTaken(to, from)) throw new Error(`A file with that name already exists: ${to}`);
  await rename(from, to);
}

/** Whether a file can't have this path. Some disks show the file itself under other spellings of its name. */
export async function isTaken(path: string, file: string): Promise<boolean> {
  const found = await ifThere(lstat(path));
  if (!found) return false;
  const folded = (text: string) => text.normalize('NFC').toLowerCase();
  return folded(path) !== folded(file) || (await readdir(dirname(path))).includes(basename(path));
}

/** What a look at a file gives, or null when there is no such file. */
export async function ifThere<T>(look: Promise<T>): Promise<T | null> {
  try {
    return await look;
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

export const readIfThere = (file: string): Promise<Buffer | null> => ifThere(readFile(file));

/** The parsed file, or null when it is missing or can't be read. */
export async function readJson<T>(file: string): Promise<T | null> {
  try {
    return JSON.parse(await readFile(file, 'utf8')) as T;
  } catch {
    return null;
  }
}

/** Puts a file, or the names in a folder, on the disk. Some systems can't do that for folders, and need not. */
export async function syncFolder(folder: string): Promise<void> {
  const handle = await open(folder).catch(() => null);
  await handle?.sync().catch(() => {});
  await handle?.close();
}
