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

const lost = new WeakMap<Blob, KnownFile>();

/** What takes a lost file's place is known by that file. */
export function standFor(standIn: Blob, file: KnownFile): void {
  lost.set(standIn, file);
}

export async function knownFile(file: Blob): Promise<KnownFile> {
  const { type, size } = file;
  return lost.get(file) ?? { type, size, crc: await knownChecksum(file), place: diskPlace(file) };
}
