/** What every edit does for groups: members follow a group that moved, and a group grows over members that moved. */
import { clipTrackId } from '#core/clips/clips.ts';
import { clipSpan, growProject } from '#core/clips/time-span.ts';
import { isGroup } from '#core/document/group-model.ts';
import { fitGroups, sameTiming } from '#core/edits/groups/fit-groups.ts';
import { retimeGroups } from '#core/edits/groups/group-timing.ts';
import { moveClipToTrack } from '#core/edits/move-to-track.ts';
import { trackIsFree } from '#core/edits/track-room.ts';
import { currentEntry } from './history/history-list.ts';
import { sceneSeconds, session } from './session.ts';

/** Lets the members of groups follow what their group did since the current undo step. Throws when one can't. */
export function retimeGroupEdit(): void {
  const { state, sceneTimingResolved, effectClipTimes } = session;
  if (sceneTimingResolved) return;
  const followed = retimeGroups(state, currentEntry());
  if (!followed.size) return;
  // What lies past the timeline's end would lose its effects.
  growProject(state, Math.max(...state.layers.map((clip) => clip.timing?.end ?? 0)));
  // Their effects have followed, too. Those of other clips that the edit has moved still have to.
  const times = Array.from(followed, ({ id, timing }) => [id, timing && { ...timing }] as const);
  session.effectClipTimes = new Map([...effectClipTimes, ...times]);
}

/** Widens groups over members that are new, came in or were given another time since the current undo step. */
export function fitGroupRanges(): void {
  const { state, effectClipTimes, fittedGroups } = session;
  for (const { id } of fitGroups(state, currentEntry()?.layers ?? [], sceneSeconds(), fittedGroups))
    effectClipTimes.delete(id);
}

/**
 * Groups that have grown into another clip since the current undo step get a track of their own, right in front of the shared one.
 * Their effects must fit them already. Tells whether there were any.
 */
export function leaveNeighbours(): boolean {
  const { state } = session;
  const before = new Map(currentEntry()?.layers.map((clip) => [clip.id, clip]));
  let isAnyMoved = false;
  for (const group of state.layers.filter(isGroup)) {
    const old = before.get(group.id);
    if (!old || sameTiming(old, group)) continue;
    const shared = clipTrackId(group);
    if (trackIsFree(state, shared, clipSpan(group, sceneSeconds()), [group.id])) continue;
    const own = moveClipToTrack(state, group.id);
    const tracks = state.tracks!.filter(({ id }) => id !== own);
    const place = tracks.findIndex(({ id }) => id === shared) + 1;
    state.tracks = tracks.toSpliced(place, 0, state.tracks!.find(({ id }) => id === own)!);
    isAnyMoved = true;
  }
  return isAnyMoved;
}
