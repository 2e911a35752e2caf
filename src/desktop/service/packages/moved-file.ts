/** Finds a file that another program has renamed, or whose folder it has, while the project is open. */
import type { Stats } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { dirname, extname, join, relative } from 'node:path';
import { statSignature } from '../../system/media-tasks.ts';
import { isSameFile, isServed } from './work-copies.ts';

const look = (path: string) => stat(path).catch(() => null);

/**
 * Finds the file that a work copy was made from, by its signature. Null when it is there as ever, nowhere near, or served from another
 * copy by now.
 */
export async function findMoved(
  { file, signature }: { file: string; signature?: string | undefined },
  copy: string,
): Promise<string | null> {
  const moved = await lookAround(file, (info) => isSameFile(signature, statSignature(info)));
  return moved && !isServed(moved, copy) ? moved : null;
}

/** Looks where the name is that changed. */
async function lookAround(file: string, isIt: (info: Stats) => boolean): Promise<string | null> {
  if (await look(file)) return null;
  let gone = file;
  while (dirname(gone) !== gone && !(await look(dirname(gone)))) gone = dirname(gone);
  for (const name of await readdir(dirname(gone)).catch(() => [])) {
    const place = join(dirname(gone), name, relative(gone, file));
    // Programs that write a file anew may keep the old one beside it as "Film.vbrv.bak".
    const info = extname(place) === extname(file) ? await look(place) : null;
    if (info?.isFile() && isIt(info)) return place;
  }
  return null;
}
