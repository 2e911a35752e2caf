/** A group grows over members that are new, came in or were given another time. */

import { withProjectIndex } from '../../clips/project-index.ts';
import { clipSpan, covers, projectSeconds, SAME_TIME, type Span, setSpan } from '../../clips/time-span.ts';
import {
  clipsByGroup,
  groupAncestors,
  groupDepth,
  groupDescendants,
  isGroup,
} from '../../document/group-model.ts';
import type { Layer, Project } from '../../records/project.ts';
import { dropCutAway } from './cut-away.ts';

/**
 * Widens groups over what changed in them since `layers`. What a group had cut away of its other members stays away where it
 * grows: returns those, since their effects have been cut with them. Changes the project, which lasts `seconds`. The groups in
 * `fixed` stay as they are.
 */
export function fitGroups(
  project: Project,
  layers: readonly Layer[],
  seconds: number,
  fixed?: { has(id: string): boolean },
): Layer[] {
  const groups = project.layers.filter(isGroup);
  if (!groups.length) return [];
  const earlier = { layers: [...layers] };
  const before = new Map(layers.map((clip) => [clip.id, clip]));
  const depths = withProjectIndex(() => new Map(groups.map((group) => [group, groupDepth(project, group)])));
  const changed = (clip: Layer) => {
    const old = before.get(clip.id);
    return !old || old.groupId !== clip.groupId || !sameTiming(old, clip);
  };
  const wasIn = (group: Layer, clip: Layer | undefined): clip is Layer =>
    clip !== undefined &&
    (clip.groupId === group.id || groupAncestors(earlier, clip).some(({ id }) => id === group.id));
  /** A member as it was in the group, with what it has taken in since of the group's other members. */
  const recordsOf = (group: Layer, clip: Layer) => {
    const taken = isGroup(clip) ? groupDescendants(project, clip.id).map(({ id }) => before.get(id)) : [];
    // A line around a film shows no more than is seen of that.
    const outlined = clip.followContour && before.get(clip.followContour.sourceId);
    const own = before.get(clip.id) ?? outlined ?? cutRecord(layers, clip, seconds);
    const held = [own, ...taken.filter((record) => !wasIn(clip, record))];
    return held.filter((record) => wasIn(group, record));
  };
  const spansBefore = (group: Layer, clip: Layer) =>
    recordsOf(group, clip).map((record) => clipSpan(record, seconds));
  const isFixed = (group: Layer) => {
    const old = before.get(group.id);
    // Its members have followed a group that was moved itself.
    const moved = old && !sameTiming(old, group);
    // Half of a group that was cut shows less than its members hold.
    const isCut = !old && group.groupTrimmed;
    return moved || isCut || fixed?.has(group.id);
  };
  /** What was seen of a group, up to the edges at which outer ones have to grow for what changed in it. */
  const seenBefore = (group: Layer, members: readonly Layer[]): Span => {
    const seen = clipSpan(group, seconds);
    const old = before.get(group.id);
    for (const outer of groupAncestors(project, group)) {
      if (isFixed(outer) || !old || !wasIn(outer, old)) break;
      const shown = clipSpan(outer, seconds);
      for (const clip of members) {
        const { start, end } = withoutCuts(clipSpan(clip, seconds), spansBefore(outer, clip), shown);
        if (start < shown.start - SAME_TIME) seen.start = Math.max(seen.start, shown.start);
        if (end > shown.end + SAME_TIME) seen.end = Math.min(seen.end, shown.end);
      }
    }
    return seen;
  };
  const cut: Layer[] = [];
  let byGroup = clipsByGroup(project.layers);
  for (const group of groups.toSorted((a, b) => depths.get(b)! - depths.get(a)!)) {
    const members = byGroup.get(group.id)?.filter(changed) ?? [];
    if (!members.length || isFixed(group)) continue;
    const shown = seenBefore(group, members);
    const isHidden = !covers(shown, clipSpan(group, seconds));
    const records = new Map(members.map((clip) => [clip, spansBefore(group, clip)]));
    const spans = members.map((clip) => withoutCuts(clipSpan(clip, seconds), records.get(clip)!, shown));
    // A group inside of another one may lie before the timeline already.
    const start = Math.min(shown.start, Math.max(0, Math.min(...spans.map((span) => span.start))));
    const end = Math.max(shown.end, ...spans.map((span) => span.end));
    if (end <= start || (shown.start - start < SAME_TIME && end - shown.end < SAME_TIME)) continue;
    if (isHidden) {
      before.set(group.id, { ...before.get(group.id)!, timing: shown });
      group.groupTrimmed = true;
    }
    if (group.groupTrimmed) {
      cut.push(...keepCutAway(project, group, records, shown, { start, end }));
      byGroup = clipsByGroup(project.layers);
    }
    group.timing ??= { start, end };
    setSpan(group.timing, start, end);
  }
  return cut;
}

/** `records` tells when the members played before that have changed: only what was cut away of them then stays away. */
function keepCutAway(
  project: Project,
  group: Layer,
  records: ReadonlyMap<Layer, readonly Span[]>,
  shown: Span,
  next: Span,
): Layer[] {
  /** What lies where the group still doesn't show it can stay as it is. */
  const isRevealed = ({ start, end }: Span) =>
    (next.start < shown.start && start < shown.start - SAME_TIME && end > next.start + SAME_TIME) ||
    (next.end > shown.end && end > shown.end + SAME_TIME && start < next.end - SAME_TIME);
  const seconds = projectSeconds(project);
  const members = project.layers.filter(
    (clip) => clip.groupId === group.id && isRevealed(clipSpan(clip, seconds)),
  );
  return members.filter((clip) => {
    const old = records.get(clip);
    const left = old ? withoutCuts({ start: -Infinity, end: Infinity }, old, shown) : shown;
    const start = next.start < shown.start ? left.start : -Infinity;
    const end = next.end > shown.end ? left.end : Infinity;
    const isCut = start > -Infinity || end < Infinity;
    if (isCut) dropCutAway(project, [clip], { start, end });
    return isCut;
  });
}

/** The member that a new clip was cut from. */
function cutRecord(before: readonly Layer[], clip: Layer, seconds: number): Layer | undefined {
  return before.find(
    (old) =>
      old.trackId === clip.trackId &&
      old.groupId === clip.groupId &&
      old.src === clip.src &&
      covers(clipSpan(old, seconds), clipSpan(clip, seconds)),
  );
}

/** A member's time where it may widen its group: what the group cut off of it before stays cut off. */
function withoutCuts(now: Span, old: readonly Span[], group: Span): Span {
  return {
    start: old.some(({ start }) => start < group.start - SAME_TIME) ? group.start : now.start,
    end: old.some(({ end }) => end > group.end + SAME_TIME) ? group.end : now.end,
  };
}

export function sameTiming(a: Layer, b: Layer): boolean {
  return JSON.stringify(a.timing) === JSON.stringify(b.timing);
}
