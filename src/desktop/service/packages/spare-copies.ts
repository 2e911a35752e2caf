/**
 * Work copies of closed packages that have nothing but what these have. They only make the next opening quicker, and take as much room
 * as their films: on a full disk they go before an opening, a save or an import fails.
 */
import { readdir, realpath, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { randomHex } from '../../system/digest.ts';
import { ifThere } from '../../system/stored-file.ts';
import { archiveStatSignature } from './package-reader.ts';
import { copiesAside, RENDERS } from './put-aside.ts';
import { holdsRefused } from './refused-work.ts';
import { documentHash, readMarker } from './source-marker.ts';
import { isCopyName, isInUse, isUnwritten, PACKAGE_COPIES } from './work-copies.ts';

/** Tells whether there was anything to let go. */
export async function dropSpareCopies(cache: string): Promise<boolean> {
  const copies = await ifThere(realpath(join(cache, PACKAGE_COPIES)));
  let isAnyGone = false;
  for (const name of copies ? (await readdir(copies)).filter(isCopyName) : []) {
    const copy = join(copies!, name);
    if (!(await isSpare(copy).catch(() => false)) || isInUse(copy)) continue;
    // In one step: whoever opens its package now finds all of it, or nothing.
    const gone = `${copy}.${randomHex(6)}.tmp`;
    // Where another program has a file of it open, Windows keeps it.
    const isGone = await rename(copy, gone).then(
      () => true,
      () => false,
    );
    await rm(gone, { recursive: true, force: true }).catch(() => {});
    isAnyGone ||= isGone;
  }
  return isAnyGone;
}

async function isSpare(copy: string): Promise<boolean> {
  const { file, signature, dirty, document } = (await readMarker(copy)) ?? {};
  if (!file || dirty !== false) return false;
  const hasRenders = (await ifThere(stat(join(copy, RENDERS)))) !== null;
  // What was put aside is only found by the copy that it lies beside, once the package has another name or is deleted.
  const hasMore = hasRenders || (await holdsRefused(copy)) || (await copiesAside(copy)).length > 0;
  const isWritten = document !== undefined && document !== (await documentHash(copy));
  const info = await ifThere(stat(file));
  return !hasMore && !isWritten && info !== null && isUnwritten(signature, archiveStatSignature(info));
}
