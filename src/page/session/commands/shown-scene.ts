/** What becomes of new clips while the timeline shows one scene alone. */
import { groupParent } from '#core/document/groups/group-model.ts';
import { registerSceneArea, sceneAreaCandidates } from '#core/document/scenes/scene-area.ts';
import { currentEntry } from '../history/history-list.ts';
import { panels } from '../panels.ts';
import { session } from '../session.ts';

/**
 * Lets the clips that were made since the last undo step join the scene that the timeline shows alone, as their menu would:
 * nobody should make a clip and not find it. Unless all of them lie in its time, the timeline shows everything again. For
 * commands that make clips, ahead of their undo step.
 */
export function keepNewClipsInView(): void {
  const { state } = session;
  const { sceneLane } = panels;
  const shownId = sceneLane?.activeId;
  if (!shownId) return;
  const known = new Set(currentEntry()?.layers.map(({ id }) => id));
  const made = state.layers.filter((clip) => !known.has(clip.id) && !groupParent(state, clip));
  const ids = made.filter(({ sceneId }) => !sceneId).map(({ id }) => id);
  const isElsewhere = made.some(({ sceneId }) => sceneId && sceneId !== shownId);
  if (isElsewhere || sceneAreaCandidates(state, shownId, ids).length < ids.length) {
    sceneLane.showAll();
    return;
  }
  if (ids.length) registerSceneArea(state, shownId, { ids });
  // Its box would lie over the handles of the new clip.
  sceneLane.deselect();
}
