/** Brings an open work copy to what another program, such as a colleague's run of the application, has written into its package. */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { HISTORY_FILE } from '#core/files/package.ts';
import { writeAtomic } from '../../system/stored-file.ts';
import { manageMedia } from '../content-media.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { type ArchiveIdentity, archiveIdentity } from './package-reader.ts';
import { restoreMedia } from './restore-media.ts';
import { packedDocuments } from './unpacking.ts';

/**
 * Leaves the media that undo steps still need. Fails, and changes no document, where the package is being written or has a medium in a
 * way of its own: then only the next opening unpacks it.
 */
export async function renewCopy(root: string, projectPath: string, file: string): Promise<ArchiveIdentity> {
  const identity = await archiveIdentity(file);
  const { document, history: saved } = await packedDocuments(file);
  await restoreMedia(root, file);
  const { project, history } = await manageMedia(root, document, saved, resolveProjectPath);
  if ((await archiveIdentity(file)).signature !== identity.signature) throw new Error('Still being written');
  const historyPath = join(root, HISTORY_FILE);
  if (history) await writeAtomic(historyPath, JSON.stringify(history));
  else await rm(historyPath, { force: true });
  await writeAtomic(projectPath, `${JSON.stringify(project, null, 1)}\n`);
  return identity;
}
