/** What happened to the files of a folder between two looks at it. */
import type { ListedFile } from '#core/desktop/project-service.ts';

export type MissingFile = ListedFile & { since: number };

export interface FolderChanges {
  added: ListedFile[];
  /** Files with other bytes under their old name. */
  replaced: ListedFile[];
  /** For each added file the missing ones of its size: it may be one of them under a new name. */
  candidates: Map<string, string[]>;
  deleted: string[];
}

/** So long, in milliseconds, a file may be missing before it counts as deleted: some programs rename in two steps. */
const GRACE = 2500;

/** For so long, in milliseconds, nobody has written to a file that is finished. */
export const WRITING = 1500;

/** Half a film can't be played. Clocks may differ: what comes from the future is finished. */
export const isBeingWritten = ({ modified }: ListedFile, now: number): boolean =>
  modified <= now && now - modified < WRITING;

/** The list without what is still being written: a new file is not there yet, and an old one is as it was. */
export function finishedFiles(
  known: ReadonlyMap<string, ListedFile>,
  list: readonly ListedFile[],
  now: number,
): ListedFile[] {
  return list.flatMap((file) => (isBeingWritten(file, now) ? (known.get(file.path) ?? []) : file));
}

/** Keeps `pending` up to date, but for the files that the caller then finds to be renamed or deleted. */
export function folderChanges(
  known: ReadonlyMap<string, ListedFile>,
  list: readonly ListedFile[],
  pending: Map<string, MissingFile>,
  now: number,
  { grace = GRACE } = {},
): FolderChanges {
  const listed = new Set(list.map(({ path }) => path));
  for (const [path, file] of known) {
    if (!listed.has(path) && !pending.has(path)) pending.set(path, { ...file, since: now });
  }
  for (const path of listed) pending.delete(path);
  const added = list.filter(({ path }) => !known.has(path));
  const replaced = list.filter(({ path, size, modified }) => {
    const before = known.get(path);
    return before && (before.size !== size || before.modified !== modified);
  });
  const missing = [...pending];
  const sameSize = (size: number) => missing.filter(([, file]) => file.size === size).map(([path]) => path);
  return {
    added,
    replaced,
    candidates: new Map(added.map(({ path, size }) => [path, sameSize(size)])),
    deleted: missing.filter(([, file]) => now - file.since >= grace).map(([path]) => path),
  };
}
