/** Finds a file that another program has renamed, or whose folder it has, while the project is open. */
import type { Stats } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { dirname, extname, join, relative } from 'node:path';

const look = (path: string) => stat(path).catch(() => null);

/** Looks where the name is that changed. Null when the file is there as ever, or nowhere near. */
export async function findMoved(file: string, isIt: (info: Stats) => boolean): Promise<string | null> {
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
