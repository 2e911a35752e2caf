/** The one way from a project-relative path, which a request or a document names, to a file inside the project. */
import type { Stats } from 'node:fs';
import { lstat, readdir, realpath } from 'node:fs/promises';
import path from 'node:path';
import { isMissing, RequestError } from '../system/request-error.ts';

export interface PathFilesystem {
  lstat(path: string): Promise<unknown>;
  realpath(path: string): Promise<string>;
  readdir(path: string): Promise<string[]>;
}

type PathRules = Pick<typeof path, 'sep' | 'isAbsolute' | 'resolve' | 'dirname' | 'join'>;

export interface PathOptions {
  filesystem?: PathFilesystem;
  paths?: PathRules;
}

/**
 * `root` is the project folder's real path. A file is found whichever Unicode form its name is stored in;
 * one that doesn't exist resolves to the place where it would be.
 */
export async function resolveProjectPath(
  root: string,
  relative: string,
  { filesystem = { lstat, realpath, readdir }, paths = path }: PathOptions = {},
): Promise<string> {
  if (typeof relative !== 'string' || !relative || relative.includes('\0') || paths.isAbsolute(relative)) {
    throw new RequestError(400, 'Bad path');
  }
  const isInside = (file: string) => file === root || file.startsWith(withSeparator(root, paths.sep));
  const outside = () => new RequestError(403, 'Outside the project folder');

  async function exists(file: string): Promise<boolean> {
    try {
      await filesystem.lstat(file);
      return true;
    } catch (error) {
      if (isMissing(error) || isFolderMissing(error)) return false;
      throw error;
    }
  }

  /** Follows links in the part that exists. One that leads nowhere could lead anywhere later. */
  async function contain(file: string): Promise<void> {
    let part = file;
    while (!(await exists(part))) part = paths.dirname(part);
    const real = await filesystem.realpath(part).catch((error) => {
      throw isMissing(error) ? outside() : error;
    });
    if (!isInside(real)) throw outside();
  }

  const target = paths.resolve(root, relative);
  if (!isInside(target)) throw outside();
  // Nearly every path that is asked for leads straight to a file.
  const direct = await filesystem.realpath(target).catch(() => null);
  if (direct !== null && isInside(direct)) {
    // Whoever reads a pipe or a device may wait for ever.
    const found = (await filesystem.lstat(direct)) as Partial<Stats> | undefined;
    if (found?.isFile?.() === false && !found.isDirectory?.())
      throw new RequestError(403, 'Not a regular file');
    return target;
  }
  await contain(target);

  let found = root;
  for (const segment of target.slice(root.length).split(paths.sep).filter(Boolean)) {
    const literal = paths.join(found, segment);
    if (await exists(literal)) {
      found = literal;
      await contain(found);
      continue;
    }
    const names = await filesystem.readdir(found).catch(() => []);
    const matches = names.filter((name) => name.normalize('NFC') === segment.normalize('NFC'));
    if (matches.length > 1) throw new RequestError(409, `Ambiguous Unicode file name: ${relative}`);
    found = paths.join(found, matches[0] ?? segment);
  }
  await contain(found);
  return found;
}

const withSeparator = (folder: string, separator: string) =>
  folder.endsWith(separator) ? folder : folder + separator;

/** A path below something that is no folder. */
const isFolderMissing = (error: unknown) => (error as NodeJS.ErrnoException)?.code === 'ENOTDIR';
