/** A group grows by itself over what is put into it. So its length follows from what both sides have put there. */
import { clipEnd, clipStart } from '../clips/clips.ts';
import { contentStart } from '../clips/content.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import { clipSpan, SAME_TIME, type Span, timeRange } from '../clips/time-span.ts';
import { clipsByGroup, groupDepth, isGroup } from '../document/group-model.ts';
import { dealEffects, partsInPlace } from '../edits/deal-effects.ts';
import { fitGroups, sameTiming } from '../edits/groups/fit-groups.ts';
import type { Layer, Project } from '../records/project.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { deltaOf, timeIn, timesIn } from './joined-times.ts';
import { byId, type Sides } from './sides.ts';

const projectTime = ({ durationInFrames, fps }: Project) => durationInFrames / fps;

/** How far a group reaches: less far than its clips, just as far, or further. */
type Reach = -1 | 0 | 1;
export type Reaches = readonly [start: Reach, end: Reach];

export interface GroupEdges {
  /** Of the groups of each copy. Agents' groups also get shorter with what they hold. */
  reaches: readonly ReadonlyMap<string, Reaches>[];
  /** Those at which a group was cut. No half grows over the other one. */
  seams: ReadonlyMap<string, readonly (keyof Span)[]>;
  /** The groups of which something lies before the film in one of the copies. */
  early: ReadonlySet<string>;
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
): Omit<GroupEdges, 'early'> {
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
export function earlyGroups(sides: Sides): GroupEdges['early'] {
  const members = sides.flatMap(({ layers }) => layers).filter(({ groupId }) => groupId);
  return new Set(members.filter((clip) => clipStart(clip) < 0).map(({ groupId }) => groupId!));
}

/** Nobody knows how long such a film is. It lasts no longer than its group does. */
export const isEndless = ({ video, timing }: Layer) => video !== undefined && timing?.end == null;

function cutAwayIn({ layers }: Project): string[] {
  const groups = byId(layers.filter(isGroup));
  return layers.flatMap((clip) => {
    const group = groups.get(clip.groupId!);
    const isShown =
      !group ||
      (clipStart(clip) > clipStart(group) - SAME_TIME &&
        (clip.timing?.end ?? Infinity) < (group.timing?.end ?? Infinity) + SAME_TIME);
    return isShown ? [] : [clip.id];
  });
}

/**
 * Takes back where groups have followed what one side did to their clips: they will do so again. `shared` are those that are new, and
 * lie where their clips do on each side.
 */
export function dropGrowth(
  sides: Sides,
  index: 1 | 2,
  shared: ReadonlySet<string>,
  { reaches: all }: Pick<GroupEdges, 'reaches'>,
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
    const [from, to] = [first ? now.from : was.from, last ? now.to : was.to];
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

/** Gives groups the times at which their content begins. `shared` are the new ones. */
export function keepOrigins(sides: Sides, shared: ReadonlySet<string> = new Set()): void {
  const before = byId(sides[0].layers.filter(isGroup));
  for (const side of sides.slice(1)) {
    const members = clipsByGroup(side.layers);
    for (const group of side.layers) {
      const old = before.get(group.id);
      const held = members.get(group.id) ?? [];
      if (old && group.timing) keepOrigin([sides[0], side], [old, group, held], shared);
    }
  }
}

/**
 * Who draws out a group at its start, or trims it, may leave out when its content begins: it still does so where it did. An agent has
 * that move with all that a group holds, also when the group only gets longer.
 */
function keepOrigin(
  [base, side]: readonly [Project, Project],
  [old, group, held]: readonly [old: Layer, group: Layer, held: readonly Layer[]],
  shared: ReadonlySet<string>,
): void {
  const [was, now] = [old, group].map(({ groupOrigin, timing }) => groupOrigin ?? timing?.start ?? 0);
  if (was === now) return;
  const before = byId(base.layers);
  const factor = (group.groupSpeed ?? 1) / (old.groupSpeed ?? 1);
  if (factor !== 1) {
    // Trimmed, and faster since, it begins where its clips tell.
    const origins = held.flatMap((clip) => {
      const own = before.get(clip.id);
      if (own?.groupId !== group.id) return [];
      return [timeIn(timesIn(clip, side), 0) - (timeIn(timesIn(own, base), 0) - was!) / factor];
    });
    const [origin] = origins;
    const isTold = origins.every((other) => Math.abs(other - origin!) < 1 / base.fps);
    if (group.groupTrimmed && origin !== undefined && isTold) group.groupOrigin = origin;
    return;
  }
  const deltas = held.flatMap((clip) => {
    // A new group begins where its clips do on each side.
    const own = shared.has(clip.id) ? undefined : before.get(clip.id);
    return own?.groupId === group.id ? [deltaOf(timesIn(own, base), timesIn(clip, side))] : [];
  });
  const isOrigins = (delta: number) => Math.abs(now! - was! - delta) < SAME_TIME;
  const edges = (['start', 'end'] as const).map((edge) => group.timing![edge]! - old.timing![edge]!);
  // Clips that already lay elsewhere have not moved with a new group. Any other has only got longer unless both its ends have moved.
  const isLonger =
    deltas.length === 1 && edges.some((edge) => Math.abs(edge) < SAME_TIME) && edges.some(isOrigins);
  const isEmpty = !deltas.length && edges.some((edge) => Math.abs(edge) < SAME_TIME);
  const isLeft =
    isLonger ||
    isEmpty ||
    (deltas.includes(0) &&
      (shared.has(group.id) || deltas.every((delta) => delta === 0) || !edges.every(isOrigins)));
  // All of it has moved, and either end may have been trimmed.
  const [delta = 0] = deltas;
  const isMoved =
    now === group.timing!.start &&
    delta !== 0 &&
    deltas.every((other) => Math.abs(other - delta) < SAME_TIME) &&
    edges[0]! > delta - SAME_TIME &&
    edges[1]! < delta + SAME_TIME &&
    !edges.some((edge) => Math.abs(edge) < SAME_TIME);
  if (isLeft) group.groupOrigin = was!;
  else if (isMoved) group.groupOrigin = was! + delta;
  else if (deltas.length === 1 && isOrigins(deltas[0]!) && !edges.some(isOrigins) && !group.groupTrimmed)
    group.groupOrigin = was! + edges.reduce((a, b) => (Math.abs(a) < Math.abs(b) ? a : b));
}

/** One side has moved a group to the beginning, and the other one a clip in it to an earlier place: nothing can be put before the film. */
function keepInFilm(project: Project, { early, cutAway }: Pick<GroupEdges, 'early' | 'cutAway'>): void {
  const ahead = project.layers.filter((clip) => clipStart(clip) < -SAME_TIME);
  const moved = project.layers.flatMap((group): [string, Layer][] => {
    // Of one that ends there, too, nothing would be left.
    const isOut = ({ id, groupId }: Layer) =>
      groupId === group.id
        ? !early.has(groupId) && !(group.groupTrimmed && cutAway.has(id))
        : id === group.id && clipEnd(group) < SAME_TIME;
    // A group in it begins with its clips, which may have been trimmed.
    const startOf = (clip: Layer) =>
      Math.max(
        clipStart(clip),
        clip === group ? -Infinity : (contentSpan(project, clip, -Infinity)?.start ?? -Infinity),
      );
    const starts = (group.groupId ? [] : ahead.filter(isOut))
      .map(startOf)
      .filter((start) => start < -SAME_TIME);
    return starts.length ? [[group.id, movedTo(group, clipStart(group) - Math.min(...starts))]] : [];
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

export function reachesIn({ layers }: Project, groups = layers.filter(isGroup)): Map<string, Reaches> {
  const members = groups.length ? clipsByGroup(layers) : new Map<string, Layer[]>();
  const reachesOf = (group: Layer) =>
    reachesOver(group, spanOf(members.get(group.id) ?? [], group.groupTrimmed ? -Infinity : 0));
  return new Map(groups.map((group) => [group.id, reachesOf(group)]));
}

/** How far a group reaches in all of some copies. Who has deleted it has no say. */
function keptReaches([base, ...others]: GroupEdges['reaches'], id: string): Reaches {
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

/** Nothing begins before the film: a group that would do so begins with its clips, which may have been trimmed. */
export function beginInFilm(project: Project, group: Layer): void {
  const { start, end = null } = group.timing ?? {};
  if (group.groupId || start === undefined || start >= 0) return;
  group.timing = timeRange(contentSpan(project, group)?.start ?? 0, end);
}

/** Only what a group holds may begin before the film. */
export function beginWithFilm(project: Project): void {
  const early = project.layers.filter((clip) => !clip.groupId && clipStart(clip) < 0);
  for (const group of early.filter(isGroup)) beginInFilm(project, group);
  const others = early.filter((clip) => !isGroup(clip));
  giveTimes(project, new Map(others.map((clip) => [clip.id, movedTo(clip, 0)])));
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
function reaching([first, last]: Reaches, now: Span, held: Span): Span {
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

function contentSpan({ layers }: Project, group: Layer, earliest?: number): Span | null {
  return spanOf(
    layers.filter(({ groupId }) => groupId === group.id),
    earliest,
  );
}

/** Nothing is seen before the film begins, but a group that was trimmed there may hold something. */
function spanOf(members: readonly Layer[], earliest = 0): Span | null {
  const span = { start: Infinity, end: -Infinity };
  for (const { timing } of members) {
    if (timing?.end == null) return null;
    span.start = Math.min(span.start, timing.start);
    span.end = Math.max(span.end, timing.end);
  }
  return members.length ? { start: Math.max(earliest, span.start), end: span.end } : null;
}

/** The groups that one side has made just as long as what they hold, with that. */
export function fittingGroups(base: Project, side: Project): Map<string, string> {
  const [before, members] = [byId(base.layers), membersOf(side)];
  const fitting = new Map<string, string>();
  for (const group of side.layers) {
    if (!isGroup(group) || before.has(group.id) || group.groupTrimmed) continue;
    if (fits(side, group)) fitting.set(group.id, members.get(group.id)!);
  }
  return fitting;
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
  /** The groups, and what they had cut away, as that lay before both sides changed its own times. */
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
  const { reaches, seams, cutAway, outgrown } = edges;
  keepInFilm(project, edges);
  const spanNow = (group: Layer) => clipSpan(group, projectTime(project));
  const groups = withProjectIndex(() =>
    project.layers
      .filter(isGroup)
      .map((group) => ({ group, was: spanNow(group), depth: groupDepth(project, group) }))
      .sort((a, b) => b.depth - a.depth),
  );
  const shorter = growWithClips(
    project,
    groups.map(({ group }) => group),
    reaches,
  );
  const known = byId(before);
  const trimmed = new Set(groups.flatMap(({ group }) => (group.groupTrimmed ? group.id : [])));
  /** A new group around clips that a trimmed one held shows no more of them. */
  const isWithin = (clip: Layer) => isGroup(clip) && trimmed.has(clip.groupId!) && !reaches[0]!.has(clip.id);
  const left = project.layers.filter(
    (clip) =>
      (cutAway.has(clip.id) && !known.has(clip.id)) ||
      outgrown.has(clip.id) ||
      isEndless(clip) ||
      isWithin(clip),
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
  const [members, held] = [membersOf(project), clipsByGroup(project.layers)];
  const alone = { ...project, tracks: [] };
  for (const { group, was } of groups) {
    const isMade = made.some((side) => side.has(group.id) && side.get(group.id) === members.get(group.id));
    // Made around clips, it is as long as they are, also where the other side has moved them meanwhile.
    const [first, last]: Reaches = isMade ? [0, 0] : keptReaches(reaches, group.id);
    const now = spanNow(group);
    // The group around it has cut off some of it.
    if (now.start > was.start + SAME_TIME || now.end < was.end - SAME_TIME) continue;
    const span = (first >= 0 || last >= 0) && spanOf(held.get(group.id) ?? []);
    if (!span && (now.start >= 0 || group.groupId)) continue;
    const { start, end } = reaching([first, last], now, span || now);
    // One side has cut off all that the other one has left of it.
    if (end < start + SAME_TIME) continue;
    // What was cut off at the beginning may have got longer than there is room for.
    giveSpan(group, { start: group.groupId ? start : Math.max(0, start), end });
    if (group.effects?.length) dealEffects(alone, group, partsInPlace(project, group), { was });
  }
}
