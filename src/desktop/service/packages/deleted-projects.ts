/** Edits that are only in the cache, since their project was deleted or taken away: no opening can offer them any more. */
import { readdir, readFile, realpath, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { PROJECT_FILE } from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { errorMessage } from '../../system/request-error.ts';
import { ifThere } from '../../system/stored-file.ts';
import { copiesAside, tidyPutAside } from './put-aside.ts';
import { setRefusedAside } from './refused-work.ts';
import { findNear } from './source-file.ts';
import { forgetEdits, isDeleted, mayHoldEdits, readMarker } from './source-marker.ts';
import { isCopyName, isOccupied, LEGACY_COPIES, PACKAGE_COPIES, placeForCopy } from './work-copies.ts';

export interface LeftEdits {
  /** What the project was called. */
  name: string;
  /** Opens as an older project, which nothing is ever written into. */
  place: string;
}

/** The newest of each project. */
export async function editsOfDeleted(cache: string, log: (line: string) => void): Promise<LeftEdits[]> {
  const found: LeftEdits[] = [];
  for (const kind of [PACKAGE_COPIES, LEGACY_COPIES]) {
    const copies = await ifThere(realpath(join(cache, kind)));
    for (const name of copies ? (await readdir(copies)).filter(isCopyName) : []) {
      const copy = join(copies!, name);
      const edits = await newestEdits(copy).catch((error) => log(`${copy}: ${errorMessage(error)}`));
      if (edits) found.push(edits);
    }
  }
  return found;
}

async function newestEdits(copy: string): Promise<LeftEdits | undefined> {
  const marker = await readMarker(copy);
  if (!marker?.file || isOccupied(copy) || (await ifThere(stat(marker.file)))) return;
  // Under its new name it opens with them.
  if (await findNear(marker.file, marker.signature)) return;
  await setRefusedAside(copy);
  // Older projects are never written: all edits are in the copy, also while a disk is only away.
  const isOnlyHere = marker.hash !== undefined && (await mayHoldEdits(copy, marker));
  if (isOnlyHere && !(await isDeleted(marker))) return;
  const place = isOnlyHere ? copy : (await tidyPutAside(copy, { canOpen: false })).at(-1);
  if (!place) return;
  const { name } = parseSavedDocument(await readFile(join(place, PROJECT_FILE)), PROJECT_FILE);
  // The editor gives each project a name, and agents may not.
  return { name: `${name ?? basename(dirname(marker.file))}`, place };
}

/** Throws away what was offered, with what the person has made of it since. */
export async function discardEdits(place: string): Promise<void> {
  const copies = join(dirname(dirname(place)), LEGACY_COPIES);
  await rm(await placeForCopy(copies, join(place, PROJECT_FILE)), { recursive: true, force: true });
  // Earlier ones are found by the copy that they lie beside.
  if ((await copiesAside(place)).length) await forgetEdits(place);
  else await rm(place, { recursive: true, force: true });
}
