/**
 * What the editor holds while its package takes no save: the file is gone, or its disk is full or read-only. It lies beside the
 * work copy's own document, so that the next opening can offer it after a crash.
 */
import { rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { UnsavedWork } from '#core/agent/types.ts';
import { HISTORY_FILE, type SavedHistory, type StoredProject } from '#core/files/package.ts';
import { ifThere, readIfThere, writeAtomic } from '../../system/stored-file.ts';
import { copyAside } from './put-aside.ts';

const DOCUMENT = '.vimbrel-refused.json';
const HISTORY = '.vimbrel-refused-history.json';

export interface RefusedWork {
  project: StoredProject;
  history?: SavedHistory | null;
}

export async function keepRefused(copy: string, { project, history }: RefusedWork): Promise<void> {
  await writeAtomic(join(copy, DOCUMENT), JSON.stringify(project), { durable: true });
  if (history) await writeAtomic(join(copy, HISTORY), JSON.stringify(history));
  else if (history === null) await rm(join(copy, HISTORY), { force: true });
}

export async function dropRefused(copy: string): Promise<void> {
  for (const name of [DOCUMENT, HISTORY]) await rm(join(copy, name), { force: true });
}

export async function readRefused(copy: string): Promise<UnsavedWork | null> {
  const [document, history] = await Promise.all(
    [DOCUMENT, HISTORY].map(async (name) => (await readIfThere(join(copy, name)))?.toString() ?? null),
  );
  return document ? { document, history: history! } : null;
}

const holdsRefused = async (copy: string): Promise<boolean> =>
  (await ifThere(stat(join(copy, DOCUMENT)))) !== null;

/** Puts it aside as a copy of its own, and gives its place, or null when there is nothing. */
export async function setRefusedAside(copy: string, successor = copy): Promise<string | null> {
  if (!(await holdsRefused(copy))) return null;
  // A long undo history comes along with few saves. The last one that did fits nearly as well.
  const place = await copyAside(copy, successor, { document: DOCUMENT, histories: [HISTORY, HISTORY_FILE] });
  await dropRefused(copy);
  return place;
}
