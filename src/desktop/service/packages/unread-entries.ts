/**
 * Media that a failing disk doesn't give. Something else stands for them in the work copy, as for missing ones. The package goes
 * on holding them as they are, and each opening tries to read them again.
 */
import { stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { missingMedium } from '#core/files/missing-medium.ts';
import { extensionOf, isPackable } from '#core/files/package.ts';
import type { ZipEntry } from '#core/formats/zip-reader.ts';
import { sha } from '../../system/digest.ts';
import { ifThere } from '../../system/stored-file.ts';
import { existingPackage } from './package-writer.ts';

/** What a work copy calls that which stands for a missing file. */
export const missingSource = (path: string) =>
  `media/${sha(Buffer.from(missingMedium(path)))}.${extensionOf(path)}`;

/** Whether a package can keep an entry that nobody reads. */
export const canKeepUnread = (name: string, { method }: ZipEntry) =>
  method === 0 && isPackable(extensionOf(name));

/** Lies in a work copy that lacks some. */
const MARK = '.vimbrel-unread';

export const markUnread = (folder: string) => writeFile(join(folder, MARK), '');

export const lacksUnread = async (folder: string) => (await ifThere(stat(join(folder, MARK)))) !== null;

/**
 * Which entry of its package each of them is, by the source that stands for it in the work copy. Nothing may name it just now: an undo
 * brings it back.
 */
export async function unreadSources(folder: string, archive: string): Promise<ReadonlyMap<string, string>> {
  const unread = new Map<string, string>();
  if (!(await lacksUnread(folder))) return unread;
  for (const [name, entry] of (await existingPackage(archive)) ?? []) {
    const source = missingSource(name);
    if (canKeepUnread(name, entry) && (await ifThere(stat(join(folder, source))))) unread.set(source, name);
  }
  return unread;
}
