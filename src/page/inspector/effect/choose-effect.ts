/** Picks an effect range by its id, from the clip's list or the range chooser. */
import { panels } from '../../session/panels.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { pickEffect } from '../../session/selection.ts';
import { clipById, findSegment } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';

/** Of a range that is gone meanwhile, the clip is shown, with what its lane has now. */
export function chooseEffect(id: string, clipId: string | null = session.selectedId): void {
  if (findSegment(id)) {
    pickEffect(id);
    return;
  }
  if (clipId !== session.selectedId) {
    session.selectedId = clipId;
    session.selectedTrackId = clipById(clipId)?.trackId ?? null;
    session.guides = [];
  }
  session.selectedEffectId = id;
  panels.inspector?.showTab('effect');
  syncControls();
  draw();
}
