/**
 * Work copies are named after the path of their source. When that gets another path, its copy goes along, with what lies
 * beside it and with what only the copy has.
 */
import type { Stats } from 'node:fs';
import { mkdir, readdir, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { sha } from '../../system/digest.ts';
import { ensurePrivateFolder } from '../../system/secrets.ts';
import { ifThere } from '../../system/stored-file.ts';
import { bringRenders, copiesAside, placeAside, RENDERS } from './put-aside.ts';
import { mayHoldEdits, readMarker } from './source-marker.ts';

/** The copies that services work in. */
const occupied = new Set<string>();

/** Keeps a copy in its place until the answer is called. */
export function occupy(root: string): () => void {
  occupied.add(root);
  return () => occupied.delete(root);
}

/** Whether a service works in the copy that belongs to a source. `copy` is any other one. */
export const isServed = (source: string, copy: string): boolean =>
  occupied.has(join(dirname(copy), sha(source)));

/**
 * Takes a copy away. What may hold edits is put aside beside `successor`, and the answer is its new place; of any other
 * one only what agents have exported, which is nowhere else.
 */
export async function retire(
  copy: string,
  { successor = copy, keep }: { successor?: string; keep: boolean },
): Promise<string | null> {
  const place = placeAside(successor);
  if (keep) {
    await rename(copy, place);
    return place;
  }
  if (await ifThere(stat(join(copy, RENDERS)))) {
    await mkdir(place, { mode: 0o700 });
    await rename(join(copy, RENDERS), join(place, RENDERS));
  }
  await rm(copy, { recursive: true, force: true });
  return null;
}

/** Of a package that has moved: hands what its former copy has to the one that serves it now. */
export async function passOn(copy: string, { cache, successor }: { cache: string; successor: string }) {
  if (dirname(copy) !== (await realpath(join(cache, 'projects')))) return;
  await moveAside(copy, successor);
  const marker = await readMarker(copy);
  if (marker !== undefined) await retire(copy, { successor, keep: await mayHoldEdits(copy, marker) });
  await bringRenders(successor);
}

export interface WorkCopy {
  folder: string;
  /** Where its source and the copy were, if another program has renamed or moved the source since the last opening. */
  former: { source: string; copy: string } | null;
}

/** The copy that belongs to a source, whether it is there already or not. */
export async function workCopyOf(copies: string, source: string, signature: string): Promise<WorkCopy> {
  // The cache may be a folder that others can look into.
  await ensurePrivateFolder(copies);
  const folder = join(await realpath(copies), sha(source));
  const former = await findFormer(dirname(folder), signature);
  if (!former) return { folder, former };
  await moveAside(former.copy, folder);
  const marker = await readMarker(folder);
  if (isSameFile(marker?.signature, signature)) {
    // It was opened in its new place while its former copy was still at work, or before that could hand over.
    const keep = await mayHoldEdits(former.copy, await readMarker(former.copy));
    await retire(former.copy, { successor: folder, keep });
    return { folder, former: null };
  }
  // Another project had this path.
  if (await ifThere(stat(folder))) await retire(folder, { keep: await mayHoldEdits(folder, marker) });
  await rename(former.copy, folder);
  return { folder, former };
}

async function findFormer(copies: string, signature: string): Promise<WorkCopy['former']> {
  for (const name of await readdir(copies)) {
    const copy = join(copies, name);
    const marker = await readMarker(copy).catch(() => null);
    const source = marker?.file;
    if (!source || sha(source) !== name || occupied.has(copy)) continue;
    // A second name of the same file has a copy of its own.
    if (isSameFile(marker.signature, signature) && !(await isAt(source))) return { source, copy };
  }
  return null;
}

/** Whether a file still has this path. Where only the case of its name has changed, the old one leads to it too. */
export const isAt = async (path: string): Promise<boolean> => (await ifThere(realpath(path))) === path;

/** Leaves out when a file got its present name. */
export function isSameFile(known: string | undefined, signature: string): boolean {
  const identity = (text = '') => text.split(':').slice(0, 4).join(':');
  return identity(known) === identity(signature);
}

/** Whether a sync program has only made a place for a file that it fetches later: no medium is empty. */
export const isToCome = (info: Stats): boolean => info.isFile() && info.size === 0;

/** What was put aside beside one copy, from now on beside another. */
async function moveAside(copy: string, successor: string): Promise<void> {
  for (const place of await copiesAside(copy)) {
    const mark = basename(place).slice(basename(copy).length);
    await rename(place, successor + mark);
  }
}
