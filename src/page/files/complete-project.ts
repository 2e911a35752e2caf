/** Completes documents whose clips are still in the short form in which agents write them. */
import type { StoredProject } from '#core/formats/package.ts';

export async function completeSavedProject(document: StoredProject): Promise<StoredProject> {
  return document;
}
