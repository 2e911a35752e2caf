/** On a full disk the cache lets go of what can be made again, before an opening, a save or an import fails. */
import { join } from 'node:path';
import { dropDecodedSound } from '../media/decoded-sound.ts';
import { hasRoomFor } from '../system/disk-space.ts';
import { isDiskFull } from '../system/request-error.ts';
import { dropSpareCopies } from './packages/spare-copies.ts';
import { PACKAGE_COPIES } from './packages/work-copies.ts';

/** What can go from the cache, first that which is made again the soonest. */
const DISPENSABLE = [dropDecodedSound, dropSpareCopies];

/** An opening or a save. On a full disk it is tried again as long as the cache can make room. */
export function withRoom<T>(cache: string, work: () => Promise<T>): Promise<T> {
  return DISPENSABLE.reduce(
    (result, drop) =>
      result.catch(async (error: Error) => {
        const isFull = isDiskFull(error) || isDiskFull(error.cause);
        if (isFull && (await drop(cache))) return work();
        throw error;
      }),
    work(),
  );
}

/** For so many bytes that are on their way, and come only once. */
export async function makeRoom(cache: string, size: number): Promise<void> {
  for (const drop of DISPENSABLE) {
    if (await hasRoomFor([{ size }], join(cache, PACKAGE_COPIES))) return;
    await drop(cache);
  }
}
