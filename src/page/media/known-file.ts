/** What is known of a file's bytes, for when they can't be read any more. */
import { knownChecksum } from './media-tasks.ts';
import { type DiskPlace, diskPlace } from './private-disk.ts';

export interface KnownFile {
  type: string;
  /** Older backups lack it. */
  size?: number;
  crc?: number | undefined;
  /** Where the page has them on the private disk. */
  place?: DiskPlace | undefined;
}

const gone = new WeakMap<Blob, KnownFile>();

/** Stands in the registry for a file whose bytes are nowhere to be found. Nobody may read it. */
export function goneFile(known: KnownFile): Blob {
  const file = new Blob([], { type: known.type });
  gone.set(file, known);
  return file;
}

export const isGone = (file: Blob): boolean => gone.has(file);

export async function knownFile(file: Blob): Promise<KnownFile> {
  const { type, size } = file;
  const known = gone.get(file) ?? { type, size, place: diskPlace(file) };
  return { ...known, crc: known.crc ?? (await knownChecksum(file)) };
}
