/** Brings an open work copy to what another program, such as a colleague's run of the application, has written into its package. */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { HISTORY_FILE } from '#core/files/package.ts';
import { fingerprintFile, mapMedia } from '../../system/media-tasks.ts';
import { writeAtomic } from '../../system/stored-file.ts';
import { manageMedia } from '../content-media.ts';
import { resolveProjectPath } from '../project-paths.ts';
import { type ArchiveIdentity, archiveIdentity } from './package-reader.ts';
import { extractInPlace } from './restore-media.ts';
import { readPackedProject } from './unpacking.ts';

/** Leaves the media that undo steps still need. Fails, and changes no document, while the package is being written. */
export async function renewCopy(root: string, projectPath: string, file: string): Promise<ArchiveIdentity> {
  const identity = await archiveIdentity(file);
  const packed = await readPackedProject(file);
  await mapMedia(packed.media, async ([name, entry]) => {
    const place = await resolveProjectPath(root, name);
    const found = await fingerprintFile(place).catch(() => null);
    const isThere = found?.crc === entry.crc && found.size === entry.size;
    if (!isThere) await extractInPlace(file, entry, place);
  });
  const { project, history } = await manageMedia(root, packed.document, packed.history, resolveProjectPath);
  if ((await archiveIdentity(file)).signature !== identity.signature) throw new Error('Still being written');
  const historyPath = join(root, HISTORY_FILE);
  if (history) await writeAtomic(historyPath, JSON.stringify(history));
  else await rm(historyPath, { force: true });
  await writeAtomic(projectPath, `${JSON.stringify(project, null, 1)}\n`);
  return identity;
}
