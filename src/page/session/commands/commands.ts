/** The steps that the page's commands share. */
import { removeClips as takeOut } from '#core/edits/remove-clips.ts';
import { commit, editWhole } from '../history/history.ts';
import { panels, type TabName } from '../panels.ts';
import { draw, rebuild, syncControls } from '../refresh.ts';
import { selectOnTrack } from '../selection.ts';
import { selectionSet } from '../selection-sets.ts';
import { session } from '../session.ts';
import { clearRefusal, showRefusal, status } from '../status.ts';

/** The common end of an edit: records the undo step, then shows what changed everywhere. Tells whether it stands. */
export function finishEdit(message?: string | null, { tab }: { tab?: TabName } = {}): boolean {
  const stands = commit();
  rebuild();
  syncControls();
  if (tab) panels.inspector?.showTab(tab);
  draw();
  // The reason for an edit that was taken back must stay readable.
  if (stands) clearRefusal();
  if (message && stands) status(message);
  return stands;
}

/** The end of an edit that leaves every clip on its track and its source. Tells whether it stands. */
export function recordEdit(): boolean {
  const stands = commit();
  panels.stage?.followPitches();
  syncControls();
  draw();
  if (stands) clearRefusal();
  return stands;
}

/** The same for a value that the effect tab has waited for: it reaches all picked effects, too. */
export function recordLateEffect(): boolean {
  session.bulkEdit = 'effect';
  try {
    return recordEdit();
  } finally {
    session.bulkEdit = null;
  }
}

/**
 * Runs an edit that may refuse. A refusal shows its reason and changes nothing. The edit sees to all clips that it concerns:
 * what it does to the selected one isn't copied to those picked with it, though its key may have been pressed in the
 * inspector. Tells whether it stands.
 */
export function markerEdit(edit: () => void, message?: string): boolean {
  session.bulkEdit = null;
  try {
    editWhole(edit);
  } catch (error) {
    showRefusal(error);
    return false;
  }
  return finishEdit(message);
}

/** The clips that a command acts on: all picked ones, else the selected one. */
export function selectedClipIds(): string[] {
  const picked = selectionSet();
  if (picked.length > 1) return picked;
  return session.selectedId ? [session.selectedId] : [];
}

/**
 * Takes clips out of the live document, with the members and inner tracks of groups and with their effect ranges, and
 * selects what is left on the selected track. The caller finishes the edit.
 */
export function removeClips(ids: readonly string[]): void {
  takeOut(session.state, ids);
  session.multiSelection = new Set();
  selectOnTrack(session.selectedTrackId);
  session.demo = false;
}
