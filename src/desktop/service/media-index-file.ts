/** Writes the list of a project's media beside its document. */
import { mkdir, readFile, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import {
  buildMediaIndex,
  MEDIA_INDEX_FILE,
  type MediaIndex,
  mediaIndexSources,
  type StoredFile,
} from '#core/files/media-index.ts';
import type { SavedHistory, StoredProject } from '#core/files/package.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { writeAtomic } from '../system/stored-file.ts';
import { resolveProjectPath } from './project-paths.ts';
import { readHistory } from './saved-history.ts';

/**
 * Reads the document and the undo history from disk and hands both to `writeIndexOf`. A document
 * that can't be read or parsed rejects here, before anything is written.
 */
export async function writeMediaIndex(root: string, projectPath: string): Promise<MediaIndex> {
  const project = parseSavedDocument(await readFile(projectPath), basename(projectPath));
  return writeIndexOf(root, project, await readHistory(root));
}

/** The same for a document and a history that are at hand. */
export async function writeIndexOf(
  root: string,
  project: StoredProject,
  history: SavedHistory | null,
): Promise<MediaIndex> {
  const facts = new Map<string, StoredFile>();
  const look = async (path: string) => {
    try {
      const { size, mtimeMs } = await stat(await resolveProjectPath(root, path));
      // Paths that don't resolve or have no file never get an entry, and one such path doesn't
      // stop the others.
      facts.set(path, { size, modified: Math.round(mtimeMs) });
    } catch {
      // The index marks it as missing.
    }
  };
  // All lookups have to end before the index is built: its `stat` callback answers at once, from
  // the map alone, and gives undefined for a path without an entry.
  await Promise.all(mediaIndexSources(project, history).map((entry) => look(entry.path)));
  const index = buildMediaIndex(project, {
    history,
    stat: (path) => facts.get(path),
    projectName: project.name || basename(root),
  });
  // With `recursive`, a folder that exists already is no error.
  await mkdir(root, { recursive: true });
  await writeAtomic(join(root, MEDIA_INDEX_FILE), `${JSON.stringify(index, null, 1)}\n`);
  return index;
}
