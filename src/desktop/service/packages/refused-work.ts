/**
 * What a person has edited lies beside their work copy's own document until the package has taken it. It stays there while that takes no
 * save: the file is gone, its disk is full or read-only, or another program has written only half of the copy's document. The next
 * opening can then offer it after a crash.
 */
import { rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { UnsavedWork } from '#core/agent/types.ts';
import { HISTORY_FILE } from '#core/files/package.ts';
import { ifThere, readIfThere, syncFolder } from '../../system/stored-file.ts';
import { copiesAside, copyAside } from './put-aside.ts';

export const REFUSED_DOCUMENT = '.vimbrel-refused.json';
export const REFUSED_HISTORY = '.vimbrel-refused-history.json';

/** Now that it stays, it has to outlast a power cut too. */
export async function secureRefused(copy: string): Promise<void> {
  for (const place of [join(copy, REFUSED_DOCUMENT), copy]) await syncFolder(place);
}

export async function dropRefused(copy: string): Promise<void> {
  for (const name of [REFUSED_DOCUMENT, REFUSED_HISTORY]) await rm(join(copy, name), { force: true });
}

export async function readRefused(copy: string): Promise<UnsavedWork | null> {
  const [document, history] = await Promise.all(
    [REFUSED_DOCUMENT, REFUSED_HISTORY].map(
      async (name) => (await readIfThere(join(copy, name)))?.toString() ?? null,
    ),
  );
  return document ? { document, history: history! } : null;
}

export const holdsRefused = async (copy: string): Promise<boolean> =>
  (await ifThere(stat(join(copy, REFUSED_DOCUMENT)))) !== null;

/** Puts it aside as a copy of its own, and gives its place, or null when there is nothing. */
export async function setRefusedAside(copy: string, successor = copy): Promise<string | null> {
  let place: string | null = null;
  // A kill may have come once the copy itself was put aside, with what lies in it.
  for (const holder of [...(await copiesAside(successor)), copy]) {
    if (!(await holdsRefused(holder))) continue;
    // A long undo history comes along with few saves. The last one that did fits nearly as well.
    const histories = [REFUSED_HISTORY, HISTORY_FILE];
    place = await copyAside(holder, successor, { document: REFUSED_DOCUMENT, histories });
    await dropRefused(holder);
  }
  return place;
}
