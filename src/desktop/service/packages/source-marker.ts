/** What a work folder was made from, kept inside it, so that the next start knows whether it can be used again. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { PROJECT_FILE } from '#core/files/package.ts';
import { sha } from '../../system/digest.ts';
import { readIfThere, writeAtomic } from '../../system/stored-file.ts';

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
  /** The project file that the folder is a copy of. */
  file?: string;
  /** A write back into the project file was under way. */
  dirty?: boolean;
  /** Of a package that was unpacked beside itself: its file name. */
  source?: string;
  /** The SHA-256 of the source, which stays when only its times or permissions change. */
  hash?: string;
  /** The SHA-256 of the document that a copy began with. Another one is there once the person has edited it. */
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

/** Whether a copy may have what its source lacks. Each save reaches a package, and never an older project. */
export async function mayHoldEdits(
  folder: string,
  marker: SourceMarker | null | undefined,
): Promise<boolean> {
  if (!marker) return marker === null;
  return marker.dirty ?? marker.document !== (await documentHash(folder));
}
