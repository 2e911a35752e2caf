/** The one path under which a project is known, however somebody wrote it. */
import { readdir, realpath } from 'node:fs/promises';
import { join, parse, resolve, sep } from 'node:path';
import { resolveTarget } from '../service/targets.ts';

export interface ProjectPlace {
  root: string;
  /** The project is one file, which lies at `root`. */
  isPackage: boolean;
}

export async function projectPlace(target: string): Promise<ProjectPlace> {
  const found = await resolveTarget(target);
  const path = found.package ?? found.folder;
  const real = await realpath(path).catch(() => resolve(path));
  return { root: await storedSpelling(real), isPackage: found.package !== undefined };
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
