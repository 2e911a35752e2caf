/**
 * Who has put a clip into a group, or taken it out of one, means where it lies then. So it goes along only with what the other side
 * does to the group that it was in before, and lies in that while times are shared.
 */
import { isFiniteNumber } from '../base/checks.ts';
import { contentRate } from '../clips/content.ts';
import { timeRange } from '../clips/time-span.ts';
import type { Layer, Project } from '../records/project.ts';
import { byId, timedCopy } from './sides.ts';

type Clips = Map<string, Layer>;

export interface OldGroups {
  /** The clips as they lie in other groups now. */
  moved: ReadonlyMap<string, Layer>;
  /** Groups that are only there as long as this lasts. */
  dissolved: ReadonlySet<Layer>;
}

/** Changes the side. */
export function intoOldGroups(base: Project, side: Project, other: Project): OldGroups {
  const [before, now, others] = [base, side, other].map(({ layers }) => byId(layers)) as [
    Clips,
    Clips,
    Clips,
  ];
  const moved = new Map<string, Layer>();
  const dissolved = new Set<Layer>();
  /** Nobody leaves a group with the new ones in it. */
  const homeOf = ({ groupId }: Layer): string | undefined => {
    const group = now.get(groupId!);
    return group && !before.has(group.id) ? homeOf(group) : groupId;
  };
  /** A save that comes twice, as its answer was lost, meets what it did itself. */
  const hasGoneAlong = (group: string) =>
    base.layers.some(({ id, groupId, timing }) => {
      const start = groupId === group && now.get(id)?.timing?.start;
      return isFiniteNumber(start) && start !== timing?.start && start === others.get(id)?.timing?.start;
    });
  for (const clip of side.layers) {
    const old = before.get(clip.id);
    if (!old || old.groupId === homeOf(clip)) continue;
    moved.set(clip.id, timedCopy(clip));
    setGroup(clip, old.groupId);
    for (let id = old.groupId; id && !now.has(id); id = before.get(id)?.groupId) {
      const group = timedCopy((hasGoneAlong(id) && others.get(id)) || before.get(id)!);
      now.set(id, group);
      dissolved.add(group);
    }
  }
  side.layers.push(...dissolved);
  return { moved, dissolved };
}

export function outOfOldGroups(side: Project, { moved, dissolved }: OldGroups): void {
  side.layers = side.layers.filter((clip) => !dissolved.has(clip));
  for (const clip of side.layers) {
    const now = moved.get(clip.id);
    if (now) setGroup(clip, now.groupId);
  }
}

function setGroup(clip: Layer, groupId: string | undefined): void {
  if (groupId) clip.groupId = groupId;
  else delete clip.groupId;
}

/** Outside of its old group, a clip that has got another speed has just that. */
export function atOwnSpeed(base: Layer, clip: Layer, { moved }: OldGroups): Layer {
  const now = moved.get(clip.id);
  if (!now?.timing || contentRate(now) === contentRate(clip) || contentRate(clip) === contentRate(base))
    return clip;
  const way = (clip.timing?.start ?? 0) - now.timing.start;
  const next = timedCopy(now);
  next.timing = timeRange(now.timing.start + way, now.timing.end && now.timing.end + way);
  if (next.groupOrigin !== undefined) next.groupOrigin += way;
  return next;
}
