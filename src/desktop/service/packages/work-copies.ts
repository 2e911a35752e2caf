/**
 * Work copies are named after the path of their source. When that gets another path, its copy goes along, with what lies
 * beside it and with what only the copy has.
 */
import type { Stats } from 'node:fs';
import { mkdir, readdir, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { sha } from '../../system/digest.ts';
import { withoutDisk } from '../../system/media-tasks.ts';
import { ensurePrivateFolder } from '../../system/secrets.ts';
import { ifThere } from '../../system/stored-file.ts';
import { bringRenders, copiesAside, copyAside, placeAside, RENDERS } from './put-aside.ts';
import { setRefusedAside } from './refused-work.ts';
import { isDeleted, mayHoldEdits, readMarker, type SourceMarker } from './source-marker.ts';

/** The folders of the cache that hold them: of packages, and of older projects, which nothing is ever written into. */
export const PACKAGE_COPIES = 'projects';
export const LEGACY_COPIES = 'legacy-projects';

/** A service that works in a copy, and where the source of that was when somebody last looked. */
export interface Occupant {
  readonly sourceFile: string;
}

const occupied = new Map<string, Occupant>();

/** Copies that an opening has found. One that fails leaves its copy here, which then only stays for longer than it has to. */
const opened = new Set<string>();

/** Keeps a copy in its place until the answer is called. */
export function occupy(root: string, occupant: Occupant): () => void {
  occupied.set(root, occupant);
  return () => {
    occupied.delete(root);
    opened.delete(root);
  };
}

export const isOccupied = (copy: string): boolean => occupied.has(copy);

export const isInUse = (copy: string): boolean => opened.has(copy) || occupied.has(copy);

/** Whether a service that was started after that of this copy works with the same source: two must never write it. */
export function isTaken(source: string, copy: string): boolean {
  const later = [...occupied.keys()].indexOf(copy) + 1;
  return [...occupied.values()].slice(later).some(({ sourceFile }) => sourceFile === source);
}

/**
 * Takes a copy away. What may hold edits is put aside beside `successor`, and the answer is its new place; of any other
 * one only what agents have exported, which is nowhere else.
 */
export async function retire(
  copy: string,
  { successor = copy, keep }: { successor?: string; keep: boolean },
): Promise<string | null> {
  if (keep) {
    const place = await placeAside(successor);
    await rename(copy, place);
    return (await setRefusedAside(place, successor)) ?? place;
  }
  const refused = await setRefusedAside(copy, successor);
  if (await ifThere(stat(join(copy, RENDERS)))) {
    const place = await placeAside(successor);
    await mkdir(place, { mode: 0o700 });
    await rename(join(copy, RENDERS), join(place, RENDERS));
  }
  await rm(copy, { recursive: true, force: true });
  return refused;
}

/** Of a package that has moved: hands what its former copy has to the one that serves it now. */
export async function passOn(copy: string, { cache, successor }: { cache: string; successor: string }) {
  if (dirname(copy) !== (await realpath(join(cache, PACKAGE_COPIES)))) return;
  await moveAside(copy, successor);
  const marker = await readMarker(copy);
  if (marker !== undefined) await retire(copy, { successor, keep: await mayHoldEdits(copy, marker) });
  await bringRenders(successor);
}

export interface WorkCopy {
  folder: string;
  /** Where the copy was, if another program has renamed or moved its source since the last opening. */
  former: string | null;
}

/** The copy that belongs to a source, whether it is there already or not. */
export async function workCopyOf(copies: string, source: string, signature: string): Promise<WorkCopy> {
  const folder = await placeForCopy(copies, source);
  opened.add(folder);
  let former: string | null = null;
  // Whoever opened it again each time that others had replaced it has left several.
  for (;;) {
    const next = await findFormer(folder, source, signature);
    if (!next) return { folder, former };
    if (await takeOver(next, { folder, signature })) former = next;
  }
}

/** False where the former copy has only left what it has, or is gone. */
async function takeOver(
  former: string,
  { folder, signature }: { folder: string; signature: string },
): Promise<boolean> {
  await moveAside(former, folder);
  const marker = await readMarker(folder);
  if (isSameFile(marker?.signature, signature)) {
    // It was opened in its new place while its former copy was still at work, or before that could hand over.
    await retire(former, { successor: folder, keep: await mayHoldEdits(former, await readMarker(former)) });
    return false;
  }
  // Another project had this path.
  if (await ifThere(stat(folder))) await retire(folder, { keep: await mayHoldEdits(folder, marker) });
  // Another project may just have taken its room.
  return (await ifThere(rename(former, folder).then(() => true))) !== null;
}

/** Named after the source's path, unless what had that before, and has moved, is still in the copy of that name. */
export async function placeForCopy(copies: string, source: string): Promise<string> {
  // The cache may be a folder that others can look into.
  await ensurePrivateFolder(copies);
  const parent = await realpath(copies);
  for (let name = sha(source); ; name = sha(name)) {
    const folder = join(parent, name);
    if (occupied.has(folder)) continue;
    const owner = (await readMarker(folder))?.file;
    if (!owner || owner === source) return folder;
  }
}

async function findFormer(folder: string, source: string, signature: string): Promise<string | null> {
  for (const name of await readdir(dirname(folder))) {
    const copy = join(dirname(folder), name);
    if (!isCopyName(name) || copy === folder || occupied.has(copy)) continue;
    const marker = await readMarker(copy).catch(() => null);
    if (!marker?.file) continue;
    if (marker.file === source) return copy;
    // A second name of the same file has a copy of its own.
    if (isSameFile(marker.signature, signature) && !(await leadsTo(marker.file, signature))) return copy;
  }
  return null;
}

/**
 * An older project that was copied to another disk and deleted on the first is another file there, without the edits that only its
 * former work copy has. That stays while the first disk is only away.
 */
export async function bringEdits(folder: string, present: SourceMarker): Promise<void> {
  for (const name of await readdir(dirname(folder))) {
    const copy = join(dirname(folder), name);
    const marker = isCopyName(name) && copy !== folder ? await readMarker(copy).catch(() => null) : null;
    if (!marker?.file || !isSameProject(marker, present) || (await ifThere(stat(marker.file)))) continue;
    if (!(await mayHoldEdits(copy, marker))) continue;
    if (await isDeleted(marker)) await retire(copy, { successor: folder, keep: true });
    else await copyAside(copy, folder);
  }
}

/** Many folders begin with the same document. Another film has a name or media of its own. */
function isSameProject(former: SourceMarker, { file, hash, media }: SourceMarker): boolean {
  if (former.hash !== hash) return false;
  // That of a package covers all that is in it.
  if (!media) return true;
  const isNamesake = basename(dirname(former.file!)) === basename(dirname(file!));
  const taken = Object.values(former.media ?? {}).map(({ src }) => src);
  return isNamesake && Object.values(media).some(({ src }) => taken.includes(src));
}

export const isCopyName = (name: string) => /^[0-9a-f]{64}$/.test(name);

/** The copy of a whole disk has files of the same numbers: there nothing has moved. */
async function leadsTo(path: string, signature: string): Promise<boolean> {
  const info = (await isAt(path)) && (await ifThere(stat(path)));
  return info ? signature.split(':')[1] === `${info.ino}` : false;
}

/** Whether a file still has this path. Where only the case of its name has changed, the old one leads to it too. */
const isAt = async (path: string): Promise<boolean> => (await ifThere(realpath(path))) === path;

/** Whether this is the same file, also when it was written since. */
export const isSameNode = (known: string | undefined, info: Stats | null): boolean =>
  info !== null && known?.split(':', 2).join(':') === `${info.dev}:${info.ino}`;

/** Leaves out when a file got its present name, and the number of its disk. */
export function isSameFile(known: string | undefined, signature: string): boolean {
  const identity = (text = '') => withoutDisk(text).split(':').slice(0, 3).join(':');
  return identity(known) === identity(signature);
}

/**
 * Whether a package at the same path has the size and the time that it had. Memory sticks number their files anew each time that they
 * are plugged in, and count times in steps of two seconds.
 */
export function isUnwritten(known: string | undefined, signature: string): boolean {
  const version = (text = '') => text.split(':').slice(2, 4).join(':');
  return version(known) === version(signature);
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
