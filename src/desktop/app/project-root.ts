/** The one path under which a project is known, however somebody wrote it. */
import { readdir, realpath } from 'node:fs/promises';
import { join, parse, resolve, sep } from 'node:path';
import { resolveTarget } from '../service/targets.ts';

export async function projectRootFor(target: string): Promise<string> {
  const found = await resolveTarget(target);
  const path = found.package ?? found.folder;
  return storedSpelling(await realpath(path).catch(() => resolve(path)));
}

/**
 * The path as the disk spells it. Some disks store names in decomposed letters while people type them composed, and both
 * lead to the same file.
 */
export async function storedSpelling(path: string): Promise<string> {
  const { root } = parse(path);
  let known = root;
  for (const name of path.slice(root.length).split(sep).filter(Boolean)) {
    const names = await readdir(known).catch((): string[] => []);
    const composed = name.normalize('NFC');
    const stored = names.includes(name) ? name : names.find((other) => other.normalize('NFC') === composed);
    known = join(known, stored ?? name);
  }
  return known;
}
