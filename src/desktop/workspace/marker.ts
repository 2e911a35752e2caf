/** The marker of an agent workspace. It says which of a folder's projects the instructions there are about. */
import { lstat, readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { isRecord } from '#core/base/checks.ts';
import { ifThere } from '../system/stored-file.ts';

export const MARKER = '.vimbrel-agent.json';

/** The file names that were written. People may have changed them. */
export interface Marker {
  project?: unknown;
  guide?: unknown;
  /** The name of the project that has the workspace, or null when that can't be told. */
  owner: string | null;
}

/** On memory cards macOS keeps its notes about a file in another one, whose name begins with `._`. */
export const isSingleFile = (path: string) => /\.vbrv$/i.test(path) && !basename(path).startsWith('._');

/** Fails when the marker can't be read. */
export async function readMarker(folder: string): Promise<Marker | null> {
  const file = join(folder, MARKER);
  const info = await ifThere(lstat(file));
  if (!info) return null;
  if (!info.isFile()) throw new Error('Agent workspace marker is not a regular file');
  const read: unknown = JSON.parse(await readFile(file, 'utf8'));
  const { project, guide } = isRecord(read) ? read : {};
  const projects = (await readdir(folder)).filter(isSingleFile);
  // One that is gone was renamed or taken away. Only when it is alone in the folder, another name can be its new one.
  const owner = projects.find((name) => name === project) ?? (projects.length === 1 ? projects[0]! : null);
  return { project, guide, owner };
}
