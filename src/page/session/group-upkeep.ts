/** What every edit does for groups: members follow a group that moved, and a group grows over members that moved. */
import { clipTrackId } from '#core/clips/clips.ts';
import { clipSpan, growProject, SAME_TIME, type Span, setSpan } from '#core/clips/time-span.ts';
import { groupDepth, isGroup } from '#core/document/group-model.ts';
import { moveClipToTrack, trackIsFree } from '#core/edits/clipboard.ts';
import { dropCutAway } from '#core/edits/groups/cut-away.ts';
import { retimeGroups } from '#core/edits/groups/group-timing.ts';
import type { Layer } from '#core/records/project.ts';
import { currentEntry } from './history/history-list.ts';
import { sceneSeconds, session } from './session.ts';
import { rememberClipTimes } from './track-upkeep.ts';

/** Lets the members of groups follow what their group did since the current undo step. Throws when one can't. */
export function retimeGroupEdit(): void {
  const { state, sceneTimingResolved } = session;
  if (sceneTimingResolved || !retimeGroups(state, currentEntry())) return;
  // What lies past the timeline's end would lose its effects.
  growProject(state, Math.max(...state.layers.map((clip) => clip.timing?.end ?? 0)));
  rememberClipTimes();
}

/** Widens groups over members that are new, came in or were given another time since the current undo step. */
export function fitGroupRanges(): void {
  const { state } = session;
  const groups = state.layers.filter(isGroup);
  if (!groups.length) return;
  const layers = currentEntry()?.layers ?? [];
  const before = new Map(layers.map((clip) => [clip.id, clip]));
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
    const shown = clipSpan(group, seconds);
    const spans = members.map((clip) => {
      const now = clipSpan(clip, seconds);
      const record = before.get(clip.id) ?? cutRecord(layers, clip, seconds);
      const stayed = record && record.groupId === clip.groupId;
      return stayed ? withoutCuts(now, clipSpan(record, seconds), shown) : now;
    });
    const start = Math.max(0, Math.min(shown.start, ...spans.map((span) => span.start)));
    const end = Math.max(shown.end, ...spans.map((span) => span.end));
    // A group inside of another one may lie before the timeline.
    if (end <= start) continue;
    if (group.groupTrimmed) keepCutAway(group, new Set(members), shown, { start, end });
    group.timing ??= { start, end };
    setSpan(group.timing, start, end);
  }
  for (const group of groups) {
    const old = before.get(group.id);
    if (old && !sameTiming(old, group)) leaveNeighbours(group);
  }
}

/** What a group had cut away of its other members stays away where it grows. */
function keepCutAway(group: Layer, grown: ReadonlySet<Layer>, shown: Span, next: Span): void {
  const { state, effectClipTimes } = session;
  const others = state.layers.filter((clip) => clip.groupId === group.id && !grown.has(clip));
  dropCutAway(state, others, {
    start: next.start < shown.start ? shown.start : -Infinity,
    end: next.end > shown.end ? shown.end : Infinity,
  });
  // Their effects have been cut with them.
  for (const { id } of others) effectClipTimes.delete(id);
}

/** A group that has grown into another clip gets a track of its own, right in front of the one that they shared. */
function leaveNeighbours(group: Layer): void {
  const { state } = session;
  const shared = clipTrackId(group);
  if (trackIsFree(state, shared, clipSpan(group, sceneSeconds()), [group.id])) return;
  const own = moveClipToTrack(state, group.id);
  const tracks = state.tracks!.filter(({ id }) => id !== own);
  const place = tracks.findIndex(({ id }) => id === shared) + 1;
  state.tracks = tracks.toSpliced(place, 0, state.tracks!.find(({ id }) => id === own)!);
}

/** The member that a new clip was cut from. */
function cutRecord(before: readonly Layer[], clip: Layer, seconds: number): Layer | undefined {
  const { start, end } = clipSpan(clip, seconds);
  return before.find((old) => {
    if (old.trackId !== clip.trackId || old.groupId !== clip.groupId || old.src !== clip.src) return false;
    const span = clipSpan(old, seconds);
    return span.start <= start + SAME_TIME && span.end >= end - SAME_TIME;
  });
}

/** A member's time where it may widen its group: what the group cut off of it before stays cut off. */
function withoutCuts(now: Span, old: Span, group: Span): Span {
  return {
    start: old.start < group.start - SAME_TIME ? group.start : now.start,
    end: old.end > group.end + SAME_TIME ? group.end : now.end,
  };
}

function sameTiming(a: Layer, b: Layer): boolean {
  return JSON.stringify(a.timing) === JSON.stringify(b.timing);
}
