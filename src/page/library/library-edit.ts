/** How edits of the library end. */
import { commit } from '../session/history/history.ts';
import { panels } from '../session/panels.ts';
import { status } from '../session/status.ts';

/** Records the undo step and shows it. Tells whether the edit stands; if not, the reason is in the status line. */
export function finishLibraryEdit(message?: string): boolean {
  const stands = commit();
  panels.library?.render();
  if (message && stands) status(message);
  return stands;
}
