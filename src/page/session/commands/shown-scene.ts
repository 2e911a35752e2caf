/** What becomes of new clips in a closed group, and while the timeline shows one scene alone. */
import { groupAncestors, groupParent } from '#core/document/group-model.ts';
import { registerSceneArea, sceneAreaCandidates } from '#core/edits/scenes/scene-area.ts';
import { currentEntry } from '../history/history-list.ts';
import { panels } from '../panels.ts';
import { session } from '../session.ts';

/**
 * Nobody should make a clip and not find it. Opens the groups that got clips since the last undo step. All other new clips join
 * the scene that the timeline shows alone, as their menu would; unless all of them lie in its time, the timeline shows
 * everything again. For commands that make clips, ahead of their undo step. Without `turnsToThem` the person is at something else by
 * now, and goes on seeing that.
 */
export function keepNewClipsInView(turnsToThem = true): void {
  // An asset's preview would lie over them.
  if (turnsToThem) panels.library?.takeStage();
  const { state, expandedGroups } = session;
  const known = new Set(currentEntry()?.layers.map(({ id }) => id));
  for (const clip of state.layers) {
    if (known.has(clip.id)) continue;
    for (const { id } of groupAncestors(state, clip)) if (known.has(id)) expandedGroups.add(id);
  }
  const { sceneLane } = panels;
  const shownId = sceneLane?.activeId;
  if (!shownId) return;
  const made = state.layers.filter((clip) => !known.has(clip.id) && !groupParent(state, clip));
  const ids = made.filter(({ sceneId }) => !sceneId).map(({ id }) => id);
  const isElsewhere = made.some(({ sceneId }) => sceneId && sceneId !== shownId);
  if (isElsewhere || sceneAreaCandidates(state, shownId, ids).length < ids.length) {
    if (turnsToThem) sceneLane.showAll();
    return;
  }
  if (ids.length) joinScene(shownId, ids);
  // Its box would lie over the handles of the new clip.
  if (turnsToThem) sceneLane.deselect();
}

/** The clips stay the same records: whoever made them goes on with them. */
function joinScene(sceneId: string, ids: readonly string[]): void {
  const { state } = session;
  const joined = { ...state };
  registerSceneArea(joined, sceneId, { ids });
  state.scenes = joined.scenes;
  for (const [index, clip] of state.layers.entries()) {
    const { sceneId: scene, sceneOverflow: overflow } = joined.layers[index]!;
    if (scene !== undefined) clip.sceneId = scene;
    if (overflow !== undefined) clip.sceneOverflow = overflow;
  }
}
