/**
 * Brings a save onto a disk where others may have written. The service merges by itself from a document that the page has
 * saved. One that the page has only loaded may be in an agent's short form: beside that, all that the page fills in would
 * pass for the person's edits and win against what the agent did next. So the page gives it both sides in its own form.
 */

import { type Bridge, type PreparedSave, revisionOf } from './bridge.ts';
import { isOutdated, outdated, type SaveAnswer } from './client.ts';
import { loadIncoming, readDisk } from './open-project.ts';
import { documentText } from './prepared-save.ts';

/** How often others may be quicker than the page. */
const ATTEMPTS = 3;

function unlessOutdated(error: unknown): null {
  if (isOutdated(error)) return null;
  throw error;
}

/** Fails as outdated when nothing is left but a reload. */
export async function sendSave(b: Bridge, save: PreparedSave): Promise<SaveAnswer> {
  const { client, version, behind } = b;
  const { id, text, history } = save;
  // The version of a link that is behind may name changes that the page lacks, and would write over.
  if (!behind) {
    const isLoaded = revisionOf(version) === b.appliedRevision;
    const options = { id, version, history, ...(isLoaded && { sides: null }) };
    const answer = await client.saveProject(text, options).catch(unlessOutdated);
    if (answer) return answer;
  }
  const answer = await sendWithSides(b, save);
  if (answer) return answer;
  return behind ? sendBeside(b, save) : client.saveProject(text, { id, version, history });
}

/**
 * What a link that is behind saves beside a document that never loads. The service takes over what is sound in that, or keeps the
 * save when nobody can read it.
 */
async function sendBeside(b: Bridge, { id, text, history }: PreparedSave): Promise<SaveAnswer> {
  const disk = await readDisk(b).catch(() => null);
  if (!b.base || !b.awaited?.isGivenUp || b.awaited.revision !== b.diskRevision) throw outdated();
  // Only this revision's changes are surely in the page, should it be there again.
  if (!disk) return b.client.saveProject(text, { id, version: b.appliedRevision, history, sides: null });
  const theirs = new Blob([JSON.stringify(disk.document)]);
  const sides = { base: await documentText(b, b.base), theirs };
  return b.client.saveProject(text, { id, version: disk.version, history, sides });
}

/** Null when the page can't load what is on the disk, or that keeps changing. */
async function sendWithSides(b: Bridge, { id, document, history }: PreparedSave): Promise<SaveAnswer | null> {
  for (let attempt = 0; b.base && attempt < ATTEMPTS; attempt++) {
    const disk = await theirSide(b).catch(() => null);
    if (!disk) break;
    const sides = { base: await documentText(b, b.base), theirs: disk.text };
    const answer = await b.client
      .saveProject(await documentText(b, document), { id, version: disk.version, history, sides })
      .catch(unlessOutdated);
    if (answer) return answer;
  }
  return null;
}

async function theirSide(b: Bridge): Promise<{ version: string; text: Blob }> {
  const { document, version } = await readDisk(b);
  return { version, text: await documentText(b, await loadIncoming(b, document, { unconverted: true })) };
}
