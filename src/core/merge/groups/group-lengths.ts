/** A group grows by itself over what is put into it. So its length follows from what both sides have put there. */
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { contentStart } from '../../clips/content.ts';
import { withProjectIndex } from '../../clips/project-index.ts';
import { clipSpan, SAME_TIME, type Span, timeRange } from '../../clips/time-span.ts';
import { clipsByGroup, groupAncestors, groupDepth, isGroup } from '../../document/group-model.ts';
import { coverWhole, dealEffects, partsInPlace } from '../../edits/deal-effects.ts';
import { fitGroups, sameTiming } from '../../edits/groups/fit-groups.ts';
import type { EffectSegment } from '../../records/effects.ts';
import type { Layer, Project } from '../../records/project.ts';
import { giveTimes, movedTo } from '../given-times.ts';
import { timeIn, timesIn } from '../joined-times.ts';
import { byId, type Sides } from '../sides.ts';
import {
  beginInFilm,
  fits,
  isEndless,
  keptReaches,
  type Reaches,
  reachesIn,
  reaching,
  spanOf,
} from './group-reaches.ts';

const projectTime = ({ durationInFrames, fps }: Project) => durationInFrames / fps;

export interface GroupEdges {
  /** Of the groups of each copy. Agents' groups also get shorter with what they hold. */
  reaches: readonly ReadonlyMap<string, Reaches>[];
  /** Those at which a group was cut. No half grows over the other one. */
  seams: ReadonlyMap<string, readonly (keyof Span)[]>;
  /** The groups of which something lies before the film in one of the copies. */
  early: ReadonlySet<string>;
  /** With which second of its content each clip of the base has begun. */
  firsts: ReadonlyMap<string, number>;
  /** Clips of which their group shows only a part in one of the copies, or nothing: it doesn't grow over them. */
  cutAway: ReadonlySet<string>;
  /** Those that one side has made longer than their group. */
  outgrown: ReadonlySet<string>;
}

/**
 * `own` are the clips that each copy had before cuts were shared, and `known` are the groups in it whose clips have moved back for the
 * merge.
 */
export function groupEdges(
  sides: Sides,
  own: readonly ReadonlyMap<string, string>[],
  known: readonly ReadonlyMap<string, Reaches>[],
): Omit<GroupEdges, 'early' | 'firsts'> {
  const seams = seamsOf(sides[0], own[0]!);
  const [before, ...others] = sides.map(cutAwayIn) as [string[], string[], string[]];
  const outgrown = others.flatMap((ids, index) =>
    ids.filter((id) => own[index + 1]!.has(id) && !before.includes(id)),
  );
  const cutAway = new Set([...before, ...others.flat()]);
  const reaches = sides.map((side, index) => new Map([...reachesIn(side), ...known[index]!]));
  return { reaches, seams, cutAway, outgrown: new Set(outgrown) };
}

/** To be called before clips move in other copies. */
export function groupBeginnings(sides: Sides): Pick<GroupEdges, 'early' | 'firsts'> {
  const isEarly = (clip: Layer) => clip.groupId && clipStart(clip) < 0;
  return {
    early: new Set(sides.flatMap(({ layers }) => layers.filter(isEarly).map(({ groupId }) => groupId!))),
    firsts: new Map(sides[0].layers.map((clip) => [clip.id, contentStart(clip)])),
  };
}

function cutAwayIn({ layers }: Project): string[] {
  const groups = byId(layers.filter(isGroup));
  if (!groups.size) return [];
  const groupOf = ({ groupId }: Layer) => groups.get(groupId ?? '');
  /** Whether a group, and all that hold it, show a clip as a whole. */
  const isShown = (clip: Layer, group: Layer | undefined): boolean =>
    !group ||
    (clipStart(clip) > clipStart(group) - SAME_TIME &&
      (clip.timing?.end ?? Infinity) < (group.timing?.end ?? Infinity) + SAME_TIME &&
      isShown(clip, groupOf(group)));
  return layers.flatMap((clip) => (isShown(clip, groupOf(clip)) ? [] : [clip.id]));
}

/**
 * Takes back where groups have followed what one side did to their clips: they will do so again. `shared` are those that are new, and
 * lie where their clips do on each side.
 */
export function dropGrowth(
  sides: Sides,
  index: 1 | 2,
  shared: ReadonlySet<string>,
  { reaches: all, seams }: Pick<GroupEdges, 'reaches' | 'seams'>,
): void {
  const [base, side] = [sides[0], sides[index]];
  const before = byId(base.layers);
  const alone = { ...side, tracks: [] };
  for (const group of side.layers) {
    const old = before.get(group.id);
    if (!isGroup(group) || !old || !group.timing) continue;
    const [was, now] = [timesIn(old, base), timesIn(group, side)];
    const own = keptReaches([all[0]!, all[index]!], group.id);
    // A new one stays as much longer than its clips as its maker has left it.
    const made = shared.has(group.id) ? keptReaches(all, group.id) : own;
    const [first, last] = own.map((reach, edge) => Math.max(reach, made[edge]!));
    // What has grown over the other half won't do so again.
    const isSeam = (edge: keyof Span) => seams.get(group.id)?.includes(edge);
    const from = first || isSeam('start') ? now.from : was.from;
    const to = last || isSeam('end') ? now.to : was.to;
    if ((first && last) || to <= from) continue;
    const [start, end] = [timeIn(now, from), timeIn(now, to)];
    const longest = timeRange(Math.min(start, now.span.start), Math.max(end, now.span.end));
    if (group.effects?.length && longest.end! - longest.start > now.span.end - now.span.start + SAME_TIME) {
      // Its effects show again what they have lost with it, and lose nothing yet where it gets shorter.
      group.timing = longest;
      dealEffects(alone, group, partsInPlace(side, group), { was: now.span });
    }
    group.timing = timeRange(start, end);
  }
}

/**
 * One side has moved a group to the beginning, and the other one a clip in it to an earlier place: nothing can be put before the film. Of a clip
 * that was only drawn out, or is new, what lies there isn't seen.
 */
function keepInFilm(
  project: Project,
  { early, firsts, cutAway }: Pick<GroupEdges, 'early' | 'firsts' | 'cutAway'>,
): void {
  const clips = byId(project.layers);
  const moved = project.layers.flatMap((clip): [string, Layer][] => {
    const group = clipStart(clip) < -SAME_TIME && clips.get(clip.groupId ?? '');
    if (!group || group.groupId || early.has(group.id) || (group.groupTrimmed && cutAway.has(clip.id)))
      return [];
    if (!firsts.has(clip.id) && clipEnd(clip) > SAME_TIME) return [];
    const start = timeIn(timesIn(clip, project), firsts.get(clip.id) ?? contentStart(clip));
    return start < -SAME_TIME ? [[clip.id, movedTo(clip, clipStart(clip) - start)]] : [];
  });
  giveTimes(project, new Map(moved));
}

/** What each group holds, as a text to compare. */
function membersOf({ layers }: Project): Map<string, string> {
  const members = new Map<string, string>();
  const held = layers.filter(({ groupId }) => groupId).sort((a, b) => (a.id < b.id ? -1 : 1));
  for (const { id, groupId } of held) members.set(groupId!, `${members.get(groupId!) ?? ''} ${id}`);
  return members;
}

/** Only what a group holds may begin before the film. */
export function beginWithFilm(project: Project): void {
  const early = project.layers.filter((clip) => !clip.groupId && clipStart(clip) < 0);
  for (const group of early.filter(isGroup)) beginInFilm(project, group);
  const others = early.filter((clip) => !isGroup(clip));
  giveTimes(project, new Map(others.map((clip) => [clip.id, movedTo(clip, 0)])));
}

/** The groups that one side has made just as long as what they hold, with that. */
export function fittingGroups(base: Project, side: Project): Map<string, string> {
  const before = byId(base.layers);
  const isNew = (clip: Layer) => isGroup(clip) && !before.has(clip.id) && !clip.groupTrimmed;
  const fitting = side.layers.filter((clip) => isNew(clip) && fits(side, clip));
  const members = fitting.length ? membersOf(side) : new Map<string, string>();
  return new Map(fitting.map(({ id }) => [id, members.get(id)!]));
}

/** Where groups were cut, but for the parts that were `known` before. */
export function seamsOf({ layers }: Project, known?: ReadonlyMap<string, string>): GroupEdges['seams'] {
  const seams = new Map<string, (keyof Span)[]>();
  const earlier = new Map<string, string>();
  for (const { id, partOf } of layers.filter(isGroup).sort((a, b) => contentStart(a) - contentStart(b))) {
    const whole = partOf?.clip ?? id;
    const last = earlier.get(whole);
    earlier.set(whole, id);
    if (!last || known?.has(id)) continue;
    seams.set(last, [...(seams.get(last) ?? []), 'end']);
    seams.set(id, ['start']);
  }
  return seams;
}

interface Fitting {
  /** The groups, and what they had cut away, as all copies had them once times were shared. */
  before: readonly Layer[];
  /** The groups that each side has made around clips, with what they held then. */
  made: readonly ReadonlyMap<string, string>[];
  edges: GroupEdges;
}

/**
 * A group that ends with its clips in all copies has cut off nothing there, and ends with them when they have got longer. Returns the groups as
 * they were.
 */
function growWithClips(
  project: Project,
  groups: readonly Layer[],
  reaches: GroupEdges['reaches'],
): ReadonlyMap<string, Layer> {
  const members = clipsByGroup(project.layers);
  const before = new Map(groups.map((group) => [group.id, { ...group }]));
  for (const group of groups) {
    const [first, last] = keptReaches(reaches, group.id);
    const held = (!first || !last) && reaches[0]!.has(group.id) && spanOf(members.get(group.id) ?? []);
    if (!held) continue;
    const { start, end } = clipSpan(group, projectTime(project));
    giveSpan(group, {
      start: first ? start : Math.min(start, held.start),
      end: last ? end : Math.max(end, held.end),
    });
  }
  return before;
}

/** Makes a group longer or shorter. Its content begins when it did. */
function giveSpan(group: Layer, { start, end }: Span): void {
  if (group.timing && Math.abs(start - group.timing.start) > SAME_TIME)
    group.groupOrigin ??= group.timing.start;
  group.timing = timeRange(start, end);
}

export function growGroups(project: Project, { before, made, edges }: Fitting): void {
  const { reaches, seams, outgrown } = edges;
  keepInFilm(project, edges);
  const spanNow = (group: Layer) => clipSpan(group, projectTime(project));
  const groups = withProjectIndex(() =>
    project.layers
      .filter(isGroup)
      .map((group) => ({ group, was: spanNow(group), depth: groupDepth(project, group) }))
      .sort((a, b) => b.depth - a.depth),
  );
  if (!groups.length) return;
  const shorter = growWithClips(
    project,
    groups.map(({ group }) => group),
    reaches,
  );
  const trimmed = new Set(groups.flatMap(({ group }) => (group.groupTrimmed ? group.id : [])));
  /** A new group around clips that a trimmed one held shows no more of them. */
  const isWithin = (clip: Layer) => isGroup(clip) && trimmed.has(clip.groupId!) && !reaches[0]!.has(clip.id);
  const isLeftOut = (clip: Layer) => outgrown.has(clip.id) || isWithin(clip);
  const left = project.layers.filter(
    (clip) => isEndless(clip) || isLeftOut(clip) || groupAncestors(project, clip).some(isLeftOut),
  );
  const isLeft = byId(left);
  const clips = byId(project.layers);
  // What has only got longer with its clips hasn't moved.
  const withGrowth = (clip: Layer) => {
    const was = shorter.get(clip.id);
    return was && sameTiming(was, clip) ? { ...clip, timing: clips.get(clip.id)!.timing } : clip;
  };
  const old = before.filter(({ id }) => !isLeft.has(id)).map(withGrowth);
  fitGroups(project, [...old, ...left], projectTime(project), seams);
  const members = made.some(({ size }) => size) ? membersOf(project) : new Map<string, string>();
  const held = clipsByGroup(project.layers);
  const alone = { ...project, tracks: [] };
  const known = byId(before);
  for (const { group, was } of groups) {
    const isMade = made.some((side) => side.has(group.id) && side.get(group.id) === members.get(group.id));
    // Made around clips, it is as long as they are, also where the other side has moved them meanwhile.
    const [first, last]: Reaches = isMade ? [0, 0] : keptReaches(reaches, group.id);
    const now = spanNow(group);
    // The group around it has cut off some of it.
    if (now.start > was.start + SAME_TIME || now.end < was.end - SAME_TIME) continue;
    const span = spanOf(held.get(group.id) ?? [], Math.min(0, now.start));
    if (!span) continue;
    const { start, end: reached } = reaching([first, last], now, span);
    // Trimmed by one side, it would lie over what follows once the other one has made its clips shorter than that.
    const end = last < 0 && reaches[0]!.has(group.id) ? Math.min(reached, span.end) : reached;
    // One side has cut off all that the other one has left of it.
    if (end < start + SAME_TIME) continue;
    // What was cut off at the beginning may have got longer than there is room for.
    giveSpan(group, { start: group.groupId ? start : Math.max(0, start), end });
    const next = spanNow(group);
    if (!group.effects?.length) continue;
    const isShorter = next.start > was.start + SAME_TIME || next.end < was.end - SAME_TIME;
    if (isShorter) dealEffects(alone, group, partsInPlace(project, group), { was });
    else coverGrown(alone, group, known.get(group.id), was);
  }
}

/**
 * A group that grows with its clips leaves its effects where they are. What one side has put on all of it since lies on all that the other one
 * has made of it.
 */
function coverGrown(project: Project, group: Layer, old: Layer | undefined, was: Span): void {
  const known = byId(old?.effects);
  const isKnown = ({ id }: EffectSegment) => known.has(id);
  const added = { ...group, effects: group.effects!.filter((range) => !isKnown(range)) };
  if (!added.effects.length) return;
  coverWhole(project, added, was);
  dealEffects(project, added, partsInPlace(project, added), { was });
  group.effects = [...group.effects!.filter(isKnown), ...added.effects];
}
