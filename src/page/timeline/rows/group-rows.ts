/** Opening and closing groups on the timeline, and the height of the rows inside them. */
import { isGroup } from '#core/document/group-model.ts';
import { curveView } from '../../inspector/video/sound-curves.ts';
import { operationPerformance } from '../../kit/diagnostics/performance-overlay.ts';
import { draw, renderTimeline, syncControls } from '../../session/refresh.ts';
import { keepSelectionInSight } from '../../session/selection.ts';
import { clipById } from '../../session/selection-sets.ts';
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

export function toggleGroupOpen(id: string): void {
  if (!isGroupClip(id) || curveView.dragging || session.keyframeDrag) return;
  const began = performance.now();
  const { expandedGroups } = session;
  if (!expandedGroups.delete(id)) expandedGroups.add(id);
  clearOutdatedStatus();
  if (keepSelectionInSight()) syncControls();
  else renderTimeline();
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
