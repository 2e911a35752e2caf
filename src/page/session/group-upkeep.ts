/** What every edit does for groups: members follow a group that moved, and a group grows over members that moved. */
import { clipEnd, clipStart } from '#core/document/clips.ts';
import { groupDepth, isGroup } from '#core/document/groups/group-model.ts';
import { retimeGroups } from '#core/document/groups/group-timing.ts';
import { setSpan } from '#core/document/time-span.ts';
import type { Layer } from '#core/document/types.ts';
import { currentEntry } from './history/history-list.ts';
import { sceneSeconds, session } from './session.ts';
import { rememberClipTimes } from './track-upkeep.ts';

/** Lets the members of groups follow what their group did since the current undo step. Throws when one can't. */
export function retimeGroupEdit(): void {
  if (session.sceneTimingResolved) return;
  if (retimeGroups(session.state, currentEntry())) rememberClipTimes();
}

/** Widens groups over members that are new, came in or were given another time since the current undo step. */
export function fitGroupRanges(): void {
  const { state } = session;
  const groups = state.layers.filter(isGroup);
  if (!groups.length) return;
  const before = new Map(currentEntry()?.layers.map((clip) => [clip.id, clip]));
  const depths = new Map(groups.map((group) => [group, groupDepth(state, group)]));
  const changed = (clip: Layer) => {
    const old = before.get(clip.id);
    return !old || old.groupId !== clip.groupId || !sameTiming(old, clip);
  };
  const seconds = sceneSeconds();
  for (const group of groups.toSorted((a, b) => depths.get(b)! - depths.get(a)!)) {
    const old = before.get(group.id);
    // Its members have followed a group that was moved itself.
    const moved = old && !sameTiming(old, group);
    // Half of a group that was cut shows less than its members hold.
    const isCut = !old && group.groupTrimmed;
    const members = state.layers.filter((clip) => clip.groupId === group.id && changed(clip));
    if (!members.length || moved || isCut) continue;
    const start = Math.max(0, Math.min(clipStart(group), ...members.map(clipStart)));
    const end = Math.max(clipEnd(group, seconds), ...members.map((clip) => clipEnd(clip, seconds)));
    group.timing ??= { start, end };
    setSpan(group.timing, start, end);
  }
}

function sameTiming(a: Layer, b: Layer): boolean {
  return JSON.stringify(a.timing) === JSON.stringify(b.timing);
}
