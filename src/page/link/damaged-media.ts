/**
 * Media that nobody can show keep nobody from their project. Something else shows in their places, and every save goes on naming
 * the files themselves: none is lost, and each is tried again whenever the project is opened.
 */
import { describedMedium } from '#core/files/described-medium.ts';
import { mediaKindOf, mediaTypeOf } from '#core/files/media-index.ts';
import type { MediaProject } from '#core/files/media-items.ts';
import { fileSource, onMediaRelease, registerMedia } from '#core/media/media-store.ts';
import { makeStandIn, standInPlayback } from '../files/stand-ins.ts';
import { isNotFound, isUnanswered } from './client.ts';
import type { MediaRecord } from './media-cache.ts';
import { isDamageReason } from './refusals.ts';

/** Whether the file is to blame. What the service, the network or a download failed at may work the next time. */
export function isDamagedFile(error: unknown): boolean {
  const { name, reason } = error as Error & { reason?: string };
  if (reason !== undefined) return isDamageReason(reason);
  return !isNotFound(error) && !isUnanswered(error) && name !== 'AbortError' && name !== 'TypeError';
}

const standIns = new Set<string>();
onMediaRelease((source) => standIns.delete(source));

export const everyStandIn = (): Iterable<string> => standIns;

/** Whether a source, or that of its sound, only takes a damaged file's place. The desktop can read nothing behind it. */
export const isStandIn = (source: string): boolean => standIns.has(fileSource(source));

/** As large and as long as the documents say that the file is. */
export async function damagedMedium(path: string, documents: readonly MediaProject[]): Promise<MediaRecord> {
  const { dimensions, duration, isPlayed } = describedMedium(path, documents);
  const isMovingPicture = mediaKindOf(path) === 'image' && isPlayed;
  const type = isMovingPicture ? 'video/mp4' : mediaTypeOf(path);
  const standIn = await makeStandIn({ type }, { dimensions, video: { duration } });
  const src = registerMedia(standIn);
  standIns.add(src);
  const record = { src, sourcePath: path, ...(dimensions && { dimensions }) };
  if (standIn.type.startsWith('image/')) return record;
  return { ...record, video: standInPlayback(standIn.type, duration) };
}
