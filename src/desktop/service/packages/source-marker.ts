/** What a work folder was made from, kept inside it, so that the next start knows whether it can be used again. */
import { readFile, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { PROJECT_FILE } from '#core/files/package.ts';
import { sha } from '../../system/digest.ts';
import { ifThere, readIfThere, writeAtomic } from '../../system/stored-file.ts';

export const MARKER = '.vimbrel-source.json';

export interface TakenMedium {
  /** Its name in the copy. */
  src: string;
  /** The identity of the folder's file when it was taken in. */
  signature: string;
}

export interface SourceMarker {
  /** The identity of the project file at the last extraction or write. */
  signature?: string;
  /** Of a package: what `archiveIdentity` calls its content. */
  content?: string;
  /** The project file that the folder is a copy of. */
  file?: string;
  /** A write back into the project file was under way. */
  dirty?: boolean;
  /** Of a package that was unpacked beside itself: its file name. */
  source?: string;
  /** The SHA-256 of the source, which stays when only its times or permissions change. */
  hash?: string;
  /**
   * The SHA-256 of the document that a copy began with, or that went into a package since. Another one is there once the person has
   * edited it.
   */
  document?: string;
  /** Of a project folder: what its media are in the copy, by their paths in the folder. */
  media?: Record<string, TakenMedium>;
  mode?: 'folder';
}

/** Undefined without a marker, null when there is one that can't be read. */
export async function readMarker(folder: string): Promise<SourceMarker | null | undefined> {
  const bytes = await readIfThere(join(folder, MARKER));
  if (!bytes) return undefined;
  try {
    return JSON.parse(bytes.toString()) as SourceMarker;
  } catch {
    return null;
  }
}

export const writeMarker = (folder: string, marker: SourceMarker, options: { durable?: boolean } = {}) =>
  writeAtomic(join(folder, MARKER), JSON.stringify(marker), options);

export const documentHash = (folder: string): Promise<string | undefined> =>
  readFile(join(folder, PROJECT_FILE)).then(sha, () => undefined);

/** Whether a copy's document may have what its source lacks. Each save reaches a package, and never an older project. */
export async function mayHoldEdits(
  folder: string,
  marker: SourceMarker | null | undefined,
): Promise<boolean> {
  if (!marker) return marker === null;
  return marker.dirty !== false && marker.document !== (await documentHash(folder));
}

/** The person has a copy's edits in another file, or doesn't want them. */
export async function forgetEdits(folder: string): Promise<void> {
  await writeMarker(folder, { ...(await readMarker(folder)), document: await documentHash(folder) });
}

/** Whether a missing file's disk is there, so that it won't come back by itself. */
export async function isDeleted({ file, signature }: SourceMarker): Promise<boolean> {
  const around = dirname(dirname(file!));
  let place = around;
  while (!(await ifThere(stat(place))) && dirname(place) !== place) place = dirname(place);
  // Disks may get another number with each start of the system.
  if (place === around) return true;
  const info = await ifThere(stat(place));
  return info !== null && signature?.split(':')[0] === `${info.dev}`;
}
