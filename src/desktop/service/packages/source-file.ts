/** The file behind a work copy, wherever other programs rename or move it, or a folder around it, while its project is open. */
import type { Stats } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { dirname, extname, join, relative, sep } from 'node:path';
import { type HeldFile, holdFile } from '../../system/held-file.ts';
import { statSignature } from '../../system/media-tasks.ts';
import { isSameFile, isSameNode, isTaken } from './work-copies.ts';

export interface SourceFile {
  /** Where it was when somebody last looked. */
  readonly path: string;
  /** Looks where it is now. */
  find(): Promise<string>;
  /** The same, unless that may take long, as it does when a drive has gone. */
  glance(): Promise<string>;
  /** A service that was started later writes it. */
  readonly isTaken: boolean;
  /** Whether another program has moved it to this path. */
  hasMovedTo(path: string): Promise<boolean>;
  /** Keeps hold of it, or of a new file that is about to take its place. */
  hold(file?: string): Promise<void>;
  close(): Promise<void>;
}

export interface SourceOptions {
  /** The work copy that it belongs to. */
  copy: string;
  /** The identity that it had when it was last read or written. */
  signature(): Promise<string | undefined>;
}

const look = (path: string) => stat(path).catch(() => null);

export function followSource(file: string, { copy, signature }: SourceOptions): SourceFile {
  let path = file;
  let held: HeldFile | null = null;
  async function release(): Promise<void> {
    const last = held;
    held = null;
    await last?.close();
  }
  const leadsToIt = async (place: string) => isSameNode(await signature(), await look(place));

  async function findMoved(): Promise<string | null> {
    const asked = held;
    const place = await asked?.findPath();
    // Deleted, or replaced as a whole: there is nothing to follow, unless that was ourselves.
    if (place === null && held === asked) await release();
    return place && isPlaceForFilms(place, path) ? place : findNear(path, await signature());
  }

  async function find(): Promise<string> {
    const moved = (await leadsToIt(path)) ? null : await findMoved();
    if (moved && !isTaken(moved, copy)) path = moved;
    return path;
  }

  return {
    get path() {
      return path;
    },
    get isTaken() {
      return isTaken(path, copy);
    },
    find,
    // Only files of the person's own disk are held.
    glance: async () => (held ? find() : path),
    async hasMovedTo(place) {
      const info = await look(place);
      if (!info || !isSameFile(await signature(), statSignature(info))) return false;
      // Only now, as a drive that has gone takes its time to say so. A file can have two names.
      if (await leadsToIt(path)) return false;
      path = place;
      return true;
    },
    async hold(place = path) {
      const info = await look(place);
      if (info && held?.is(info)) return;
      await release();
      held = await holdFile(place).catch(() => null);
    },
    close: release,
  };
}

/**
 * Programs that write a file anew may keep the old one as "Film.vbrv.bak", or in a hidden folder of theirs. The trash is one
 * of those too.
 */
function isPlaceForFilms(place: string, before: string): boolean {
  const isHidden = (name: string) => name.startsWith('.') && name !== '..';
  return extname(place) === extname(before) && !relative(dirname(before), place).split(sep).some(isHidden);
}

/** Looks where the name is that changed: its own, or that of a folder around it. */
export async function findNear(file: string, signature: string | undefined): Promise<string | null> {
  const isIt = (info: Stats | null) => info?.isFile() && isSameFile(signature, statSignature(info));
  let gone = file;
  while (dirname(gone) !== gone && !(await look(dirname(gone)))) gone = dirname(gone);
  for (const name of await readdir(dirname(gone)).catch(() => [])) {
    const place = join(dirname(gone), name, relative(gone, file));
    if (isPlaceForFilms(place, file) && isIt(await look(place))) return place;
  }
  return null;
}
