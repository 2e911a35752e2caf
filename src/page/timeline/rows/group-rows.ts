/** Opening and closing groups on the timeline, and the height of the rows inside them. */
import { isGroup } from '#core/document/group-model.ts';
import { curveView } from '../../inspector/video/sound-curves.ts';
import { operationPerformance } from '../../kit/diagnostics/performance-overlay.ts';
import { draw, renderTimeline, syncControls } from '../../session/refresh.ts';
import { selectAlone } from '../../session/selection.ts';
import { clipById, isTrackInSight } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { clearOutdatedStatus } from '../../session/status.ts';

/** Groups that have been open: their rows stay, hidden, once they are closed. */
const built = new Set<string>();

export function builtGroups(): ReadonlySet<string> {
  for (const id of session.expandedGroups) built.add(id);
  return built;
}

function isGroupClip(id: string): boolean {
  const clip = clipById(id);
  return clip !== undefined && isGroup(clip);
}

/** Delete and paste act on the selected track, so nobody may be left on one that closes with its group. */
function isSelectionInSight(): boolean {
  const track = session.state.tracks?.find(({ id }) => id === session.selectedTrackId);
  return !track || isTrackInSight(track);
}

export function toggleGroupOpen(id: string): void {
  if (!isGroupClip(id) || curveView.dragging || session.keyframeDrag) return;
  const began = performance.now();
  const { expandedGroups } = session;
  const wasInSight = isSelectionInSight();
  if (!expandedGroups.delete(id)) expandedGroups.add(id);
  clearOutdatedStatus();
  if (wasInSight && !isSelectionInSight()) {
    selectAlone(clipById(id)!);
    syncControls();
  } else renderTimeline();
  const drawn = performance.now();
  operationPerformance.record('groupToggleTimeline', drawn - began);
  // The box of an open group lets presses through to its members.
  draw();
  operationPerformance.record('groupToggleDraw', performance.now() - drawn);
  operationPerformance.record('groupToggle', performance.now() - began);
}

export function toggleGroupMemberCompact(id: string): void {
  if (!isGroupClip(id)) return;
  const { tallGroups } = session;
  if (!tallGroups.delete(id)) tallGroups.add(id);
  renderTimeline();
}
