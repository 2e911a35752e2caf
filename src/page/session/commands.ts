/** The steps that the page's commands share. */
import { commit } from './history.ts';
import { panels, type TabName } from './panels.ts';
import { draw, rebuild, syncControls } from './refresh.ts';
import { selectionSet } from './selection.ts';
import { session } from './session.ts';
import { showError, status } from './status.ts';

/** The common end of an edit: records the undo step, then shows what changed everywhere. */
export function finishEdit(message?: string | null, { tab }: { tab?: TabName } = {}): void {
  commit();
  rebuild();
  syncControls();
  if (tab) panels.inspector?.showTab(tab);
  draw();
  if (message) status(message);
}

/** Runs an edit that may refuse. A refusal shows its reason and records nothing. */
export function markerEdit(edit: () => void, message?: string): void {
  try {
    edit();
  } catch (error) {
    showError(error);
    return;
  }
  finishEdit(message);
}

/** The clips that a command acts on: all picked ones, else the selected one. */
export function selectedClipIds(): string[] {
  const picked = selectionSet();
  if (picked.length > 1) return picked;
  return session.selectedId ? [session.selectedId] : [];
}
