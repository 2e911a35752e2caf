/** Lets groups play at another speed, with all that they hold, and other clips as if a group held them. */
import { clone } from '../../base/clone.ts';
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { contentRate, contentStart } from '../../clips/content.ts';
import { timeRange } from '../../clips/time-span.ts';
import { clipsByGroup, groupAncestors } from '../../document/group-model.ts';
import { retimeGroups } from '../../edits/groups/group-timing.ts';
import { shiftClips } from '../../edits/ripple.ts';
import type { Layer, Project } from '../../records/project.ts';
import { familyOf } from '../cuts/cuts-since.ts';
import { groupedCopy } from '../given-times.ts';
import { deltaOf, isSameDelta, timesIn } from '../joined-times.ts';
import { clipsById } from '../sides.ts';
import { keepReach } from './group-reaches.ts';

export type Clips = ReadonlyMap<string, Layer>;

export const originOf = (group: Layer) => group.groupOrigin ?? clipStart(group);

export const isOneOf = (clip: Layer, ids: ReadonlySet<string>, before: Clips) =>
  ids.has(clip.id) || (!before.has(clip.id) && ids.has(familyOf(clip)));

/** Lets some clips be in a group for a while, and others outside. */
export function regrouped(
  project: Project,
  groups: readonly Layer[],
  { ins, outs }: Record<'ins' | 'outs', readonly Layer[]>,
  act: () => void,
): void {
  const homes = [...ins, ...outs].map((clip) => [clip, clip.groupId] as const);
  const around = new Set([
    ...groups,
    ...[groups[0]!, ...ins].flatMap((clip) => groupAncestors(project, clip)),
  ]);
  const held = clipsByGroup(project.layers);
  const reaches = [...around].map((group) => keepReach(group, held.get(group.id)));
  for (const clip of ins) clip.groupId = groups[0]!.id;
  for (const clip of outs) clip.groupId = undefined;
  act();
  for (const [clip, home] of homes) clip.groupId = home;
  for (const reachAgain of reaches) reachAgain();
}

/** Makes clips faster where they lay in the base. Then they move as far as they had since, each with all its parts. */
export function playUnmoved(
  [base, side]: readonly [Project, Project],
  ids: ReadonlySet<string>,
  apart: { at: number; factor: number },
): void {
  const [before, now] = clipsById([base, side]);
  const shifts = side.layers.flatMap((clip) => {
    if (!isOneOf(clip, ids, before)) return [];
    const id = before.has(clip.id) ? clip.id : familyOf(clip);
    const first = now.get(id);
    return { clip, delta: first ? deltaOf(timesIn(before.get(id)!, base), timesIn(first, side)) : 0 };
  });
  shiftClips(
    side,
    shifts.map(({ clip, delta }) => ({ clip, delta: -delta })),
  );
  playApart(side, ids, before, apart);
  shiftClips(side, shifts);
}

/** Makes clips so much faster as a group around them would, which keeps a moment of the film. */
export function playApart(
  project: Project,
  ids: ReadonlySet<string>,
  before: Clips,
  { at, factor }: { at: number; factor: number },
): void {
  const ins = project.layers.filter((clip) => isOneOf(clip, ids, before));
  if (!ins.length) return;
  const timing = timeRange(at, Math.max(at + 1, ...ins.map((clip) => clipEnd(clip))));
  const group = { id: 'faster', group: true, timing, groupOrigin: at, groupSpeed: 1 } as Layer;
  project.layers.push(group);
  regrouped(project, [group], { ins, outs: [] }, () =>
    playFrom(project, [group], { rate: factor, second: 0, after: 0 }),
  );
  project.layers.pop();
}

interface Playing {
  rate: number;
  /** A second of the content, and how long after the origin it plays. */
  second: number;
  after: number;
}

/** Gives the parts of a group another speed. What was `added` begins with the same second of their content, and lasts as long. */
export function playAround(
  project: Project,
  parts: readonly Layer[],
  added: readonly Layer[],
  playing: Playing,
): void {
  const [group] = parts as [Layer];
  const [origin, pace] = [originOf(group), contentRate(group)];
  const begins = added.map((clip) => [clip, (clipStart(clip) - origin) * pace] as const);
  playFrom(project, parts, playing);
  shiftClips(
    project,
    begins.map(([clip, begin]) => ({
      clip,
      delta: originOf(group) + begin / playing.rate - clipStart(clip),
    })),
  );
}

/** Gives the parts of a group another speed, with all that they hold. */
function playFrom(project: Project, parts: readonly Layer[], { rate, second, after }: Playing): void {
  const layers = project.layers.map(groupedCopy);
  const before = { ...project, layers, tracks: clone(project.tracks ?? []) };
  let last: Record<'was' | 'is', number> | undefined;
  for (const group of parts) {
    const [begin, end] = [clipStart(group), clipEnd(group)];
    // What was cut off it goes on right behind it.
    const isNext = last && isSameDelta(begin, last.was);
    const start = isNext ? last!.is : originOf(group) + after + (contentStart(group) - second) / rate;
    last = { was: end, is: start + ((end - begin) * contentRate(group)) / rate };
    group.timing = timeRange(start, last.is);
    group.groupSpeed = rate;
  }
  retimeGroups(project, before, { keepsRates: true });
}
