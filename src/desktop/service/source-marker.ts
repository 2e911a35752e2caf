/** What a work folder was made from, kept inside it, so that the next start knows whether it can be used again. */
import { join } from 'node:path';
import { readJson, writeAtomic } from './files.ts';

export const MARKER = '.vimbrel-source.json';

export interface SourceMarker {
  /** The identity of the project file at the last extraction or write. */
  signature?: string;
  /** A write back into the project file was under way. */
  dirty?: boolean;
  /** Of a package that was unpacked beside itself: its file name and its SHA-256. */
  source?: string;
  hash?: string;
  mode?: 'folder';
}

export const readMarker = (folder: string) => readJson<SourceMarker>(join(folder, MARKER));

export const writeMarker = (folder: string, marker: SourceMarker) =>
  writeAtomic(join(folder, MARKER), JSON.stringify(marker));
