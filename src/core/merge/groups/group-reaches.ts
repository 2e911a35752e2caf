/** How far groups reach over what they hold: less far than their clips, just as far, or further. */
import { clipSpan, projectSeconds, SAME_TIME, type Span, timeRange } from '../../clips/time-span.ts';
import { clipsByGroup, isGroup } from '../../document/group-model.ts';
import { dealEffects, partsInPlace } from '../../edits/deal-effects.ts';
import { shiftClip } from '../../edits/ripple.ts';
import type { Layer, Project } from '../../records/project.ts';

/** Of one edge: less far, just as far, or further. */
type Reach = -1 | 0 | 1;
export type Reaches = readonly [start: Reach, end: Reach];

/** Nobody knows how long such a film is. It lasts no longer than its group does. */
export const isEndless = ({ video, timing }: Layer) => video !== undefined && timing?.end == null;

export function reachesIn({ layers }: Project, groups = layers.filter(isGroup)): Map<string, Reaches> {
  const members = groups.length ? clipsByGroup(layers) : new Map<string, Layer[]>();
  const reachesOf = (group: Layer) =>
    reachesOver(group, spanOf(members.get(group.id) ?? [], group.groupTrimmed ? -Infinity : 0));
  return new Map(groups.map((group) => [group.id, reachesOf(group)]));
}

/** How far a group reaches in all of some copies. Who has deleted it has no say. */
export function keptReaches([base, ...others]: readonly ReadonlyMap<string, Reaches>[], id: string): Reaches {
  const reach = (edge: 0 | 1) => {
    const all = [base!.get(id)?.[edge] ?? -1, ...others.flatMap((known) => known.get(id)?.[edge] ?? [])];
    return all.includes(-1) ? -1 : all.includes(1) ? 1 : 0;
  };
  return [reach(0), reach(1)];
}

/** Makes a group just as long as what it holds. Halves of cut groups show less. */
export function fitToContent(project: Project, group: Layer): void {
  const span = group.groupTrimmed ? null : contentSpan(project, group);
  if (span) group.timing = timeRange(span.start, span.end);
}

/**
 * Nothing begins before the film: a group that would do so begins with its clips, which may have been trimmed, or is moved if nothing would be
 * left of it.
 */
export function beginInFilm(project: Project, group: Layer): void {
  const { start, end = null } = group.timing ?? {};
  if (group.groupId || start === undefined || start >= 0) return;
  if (end !== null && end < SAME_TIME) {
    shiftClip(project, group, -start);
    return;
  }
  const was = clipSpan(group, projectSeconds(project));
  group.timing = timeRange(contentSpan(project, group)?.start ?? 0, end);
  const alone = { ...project, tracks: [] };
  if (group.effects?.length || group.trimmedEffects)
    dealEffects(alone, group, partsInPlace(project, group), { was });
}

/** Makes a group longer where something in it lies outside. */
export function growOverContent(project: Project, group: Layer): void {
  const span = group.groupTrimmed ? null : contentSpan(project, group);
  const { start, end } = group.timing ?? {};
  if (span && start !== undefined && end != null)
    group.timing = timeRange(Math.min(start, span.start), Math.max(end, span.end));
}

export function fits(project: Project, group: Layer): boolean {
  return isAsLong(group, contentSpan(project, group));
}

const isAsLong = (group: Layer, span: Span | null) => reachesOver(group, span).every((far) => !far);

function reachesOver({ timing }: Layer, span: Span | null): Reaches {
  const { start, end } = timing ?? {};
  const reach = (past: number) => (Math.abs(past) < SAME_TIME ? 0 : past > 0 ? 1 : -1);
  return span ? [reach(span.start - (start ?? 0)), reach((end ?? Infinity) - span.end)] : [1, 1];
}

/** When a group plays that goes on reaching as far over its clips, which have moved. */
export function reaching([first, last]: Reaches, now: Span, held: Span): Span {
  return {
    start: first > 0 ? Math.min(now.start, held.start) : first ? now.start : held.start,
    end: last > 0 ? Math.max(now.end, held.end) : last ? now.end : held.end,
  };
}

/** Returns what has a group reach as far over its `members` again once they have moved. Its content begins when it did. */
export function keepReach(group: Layer, members: readonly Layer[] = []): () => void {
  const reaches = reachesOver(group, spanOf(members));
  return () => {
    const { start, end } = group.timing ?? {};
    // It may lie before the film for a while.
    const held = spanOf(members, Math.min(0, start ?? 0));
    if (!held || start === undefined || end == null) return;
    const span = reaching(reaches, { start, end }, held);
    // It may have been trimmed to what its clips no longer show.
    if (span.end < span.start + SAME_TIME) return;
    if (span.start !== start) group.groupOrigin ??= start;
    group.timing = timeRange(span.start, span.end);
  };
}

export function contentSpan({ layers }: Project, group: Layer): Span | null {
  return spanOf(layers.filter(({ groupId }) => groupId === group.id));
}

/** Nothing is seen before the film begins, but a group that was trimmed there may hold something. */
export function spanOf(members: readonly Layer[], earliest = 0): Span | null {
  const span = { start: Infinity, end: -Infinity };
  for (const { timing } of members) {
    if (timing?.end == null) return null;
    span.start = Math.min(span.start, timing.start);
    span.end = Math.max(span.end, timing.end);
  }
  return members.length ? { start: Math.max(earliest, span.start), end: span.end } : null;
}
