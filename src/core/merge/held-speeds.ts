/**
 * Another speed of a group is one of all that it holds. So while sides are merged all groups play as fast as in the base, and get their new
 * speeds last: until then what both sides have done in them lies in the same seconds.
 */
import { isRecord } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { type ClipTimes, setTimes, TIMES, timesOf } from '../clips/clip-times.ts';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { contentRate, contentStart } from '../clips/content.ts';
import { type Span, timeRange } from '../clips/time-span.ts';
import { clipsByGroup, groupAncestors, groupDescendants, isGroup } from '../document/group-model.ts';
import { conflictAt, projectEqual } from '../document/project-merge.ts';
import { isPossibleRate, retimeGroups } from '../edits/groups/group-timing.ts';
import { nameBefore } from '../edits/part-names.ts';
import { shiftClips } from '../edits/ripple.ts';
import type { Conflict, Layer, Project } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { SLACK } from './film-places.ts';
import { groupedCopy, levelsOf } from './given-times.ts';
import { keepReach } from './group-reaches.ts';
import { isSameDelta, speedOf } from './joined-times.ts';
import { cutFrom } from './new-groups.ts';
import { byId, rangesIn, type Sides } from './sides.ts';

/** A speed that waits. */
interface HeldSpeed {
  /** How much faster the group gets. */
  factor: number;
  /** The second of its content that plays when it did, if that isn't the one with which it begins: it was trimmed since. */
  second: number | undefined;
  /** What it shows of its content since, and what it holds. */
  shown: Span;
  members: ReadonlySet<string>;
  /** Whether the group around it hasn't grown over it. */
  isCutAway: boolean;
}

/** What one side has made faster, and all of its groups. */
export interface SideSpeeds {
  speeds: ReadonlyMap<string, HeldSpeed>;
  known: ReadonlySet<string>;
}

export type HeldSpeeds = readonly [local: SideSpeeds, remote: SideSpeeds];

const originOf = (group: Layer) => group.groupOrigin ?? clipStart(group);

export function holdSpeeds([base, local, remote]: Sides): HeldSpeeds {
  const mine = holdIn(local, base);
  return [mine, holdIn(remote, base, mine.speeds)];
}

/** `others` are those of the person, which come after the other side's. */
function holdIn(
  side: Project,
  base: Project,
  others: ReadonlyMap<string, HeldSpeed> = new Map(),
): SideSpeeds {
  const before = byId(base.layers);
  const groups = levelsOf(side, side.layers.filter(isGroup)).flat();
  const speeds = new Map<string, HeldSpeed>();
  for (const group of groups) {
    if (speeds.has(group.id)) continue;
    const old = before.get(group.id) ?? before.get(familyOf(group));
    const around = side.layers.find(({ id }) => id === group.groupId);
    const [was, rate] = [old ? contentRate(old) : around ? contentRate(around) : 1, contentRate(group)];
    if (isSameDelta(was, rate) || !(old || hasPaced(group, rate / was, [base, side]))) continue;
    const isPart = (one: Layer) =>
      one === group ||
      (familyOf(one) === familyOf(group) && !before.has(one.id) && contentRate(one) === rate);
    const parts = groups.filter(isPart).sort((a, b) => contentStart(a) - contentStart(b));
    const inside = parts.flatMap((part) => groupDescendants(side, part.id));
    // What couldn't play so fast or slow would get another speed in the end.
    if (!inside.every((clip) => isPossibleRate((speedOf(clip) * was) / rate))) continue;
    const second = old && !others.has(group.id) ? pivotOf(old, parts[0]!) : undefined;
    const held = {
      ...{ factor: rate / was, second, shown: shownBy(parts) },
      members: new Set(membersOf(side, parts).map(({ id }) => nameBefore(id))),
      isCutAway: around !== undefined && clipEnd(group) > clipEnd(around) + SLACK,
    };
    for (const { id } of parts) speeds.set(id, held);
    playAsBefore(side, parts, base, was, second ?? contentStart(parts[0]!));
  }
  return { speeds, known: new Set(groups.map(({ id }) => id)) };
}

/** Whether what a new group holds has got faster with it. It may have been made in one that was so already. */
function hasPaced(group: Layer, factor: number, [base, side]: readonly [Project, Project]): boolean {
  const before = byId(base.layers);
  return membersOf(side, [group]).some((clip) => {
    const old = before.get(clip.id);
    if (!old) return false;
    if (old.video || isGroup(old)) return isSameDelta(contentRate(clip) / contentRate(old), factor);
    const [length, now] = [old, clip].map((one) => clipEnd(one) - clipStart(one)) as [number, number];
    return Math.abs(length / factor - now) < 1 / base.fps;
  });
}

const membersOf = ({ layers }: Project, groups: readonly Layer[]) =>
  layers.filter(({ groupId }) => groups.some(({ id }) => id === groupId));

/** The seconds of its content that a group shows with what was cut off it. */
function shownBy(parts: readonly Layer[]): Span {
  const last = parts.at(-1)!;
  const end = contentStart(last) + (clipEnd(last) - clipStart(last)) * contentRate(last);
  return { start: contentStart(parts[0]!), end };
}

/** The second of its content that a group went on playing when it got faster, if that isn't the one with which it begins by now. */
function pivotOf(old: Layer, group: Layer): number | undefined {
  const [was, rate] = [old, group].map(contentRate) as [number, number];
  const moved = (pivot: number) => Math.abs(originOf(group) - originOf(old) - pivot / was + pivot / rate);
  const [first, own] = [old, group].map(contentStart) as [number, number];
  const isOwn = isSameDelta(own, first) || moved(own) < Math.min(moved(first), 0.02);
  return isOwn ? undefined : first;
}

/** Lets the parts of a group play at another speed, with all that they hold. `second` is the one that plays when it did. */
function play(project: Project, parts: readonly Layer[], rate: number, second: number): void {
  const before = { ...project, layers: project.layers.map(groupedCopy), tracks: clone(project.tracks ?? []) };
  let last: Record<'was' | 'is', number> | undefined;
  for (const group of parts) {
    const [begin, end, pace] = [clipStart(group), clipEnd(group), contentRate(group)];
    // What was cut off it goes on right behind it.
    const isNext = last && isSameDelta(begin, last.was);
    const start = isNext ? last!.is : originOf(group) + second / pace + (contentStart(group) - second) / rate;
    last = { was: end, is: start + ((end - begin) * pace) / rate };
    group.timing = timeRange(start, last.is);
    group.groupSpeed = rate;
  }
  retimeGroups(project, before, { keepsRates: true });
}

/** Frames so short that nothing is rounded which gets its speed again. */
const FINE = 1e4;

/** What has only followed the speed is as it was in the base, and the rest lies as far from that as it would. */
function playAsBefore(
  side: Project,
  parts: readonly Layer[],
  base: Project,
  was: number,
  second: number,
): void {
  const [group] = parts as [Layer];
  const rate = contentRate(group);
  const held = parts.flatMap((part) => [part, ...groupDescendants(side, part.id)]);
  const seen = new Map(clone([...recordsOf(side, held)]));
  play({ ...side, fps: side.fps * FINE, durationInFrames: side.durationInFrames * FINE }, parts, was, second);
  const inside = byId(held);
  const before: Project = clone(base);
  // What lies in a new group followed the one around that.
  for (const clip of before.layers)
    if (clip.id !== group.id && inside.has(clip.id) && !inside.has(clip.groupId!)) clip.groupId = group.id;
  const old = before.layers.find(({ id }) => id === group.id);
  if (!old) return;
  shiftClips(before, [{ clip: old, delta: originOf(group) - originOf(old) }]);
  const expected = clone(before);
  play(expected, [expected.layers.find(({ id }) => id === group.id)!], rate, second);
  const [like, then, now] = [expected, before, side].map((project) => recordsOf(project, held));
  for (const [key, record] of now!) {
    const others = [seen, like!, then!].map((records) => records.get(key));
    if (others.every(Boolean))
      Object.assign(record, settled(record, ...(others as [object, object, object])));
  }
}

/** The clips and their effects. */
function recordsOf(project: Project, clips: readonly Layer[]): Map<string, object> {
  const ids = byId(clips);
  const ranges = rangesIn(project).filter(({ owner }) => ids.has(owner));
  return new Map<string, object>([
    ...project.layers.filter(({ id }) => ids.has(id)).map((clip) => [clip.id, clip] as const),
    ...ranges.map(({ owner, range }) => [`${owner} ${range.id}`, range] as const),
  ]);
}

/** A value as it was wherever one side has what the speed alone makes of that. */
function settled<T>(now: T, seen: unknown, like: unknown, was: unknown): T {
  if (isAlike(seen, like)) return was as T;
  if (!isRecord(now) || !isRecord(seen) || !isRecord(like) || !isRecord(was)) return now;
  const entries = Object.entries(now).map(([key, value]) => [
    key,
    settled(value, seen[key], like[key], was[key]),
  ]);
  return Object.fromEntries(entries) as T;
}

const isAlike = (a: unknown, b: unknown): boolean =>
  typeof a === 'number' && typeof b === 'number' ? Math.abs(a - b) < 1e-5 : projectEqual(a, b);

/** The person's speed counts where both have given a group one, and the other one can be chosen. Clips hold their effects here. */
export function giveSpeeds(project: Project, sides: readonly SideSpeeds[], conflicts: Conflict[]): void {
  if (sides.every(({ speeds }) => !speeds.size)) return;
  const heldFor = (group: Layer) =>
    sides.map(({ speeds, known }) =>
      speeds.get(known.has(group.id) ? group.id : cutFrom(group, project.layers, known)),
    );
  const takeOut = putDisputed(project, conflicts);
  const groups = levelsOf(project, project.layers.filter(isGroup)).flat();
  const done = new Set<Layer>();
  for (const group of groups) {
    const [own, other] = heldFor(group);
    const held = own ?? other;
    if (!held || done.has(group)) continue;
    const isPart = (one: Layer) => familyOf(one) === familyOf(group) && heldFor(one).includes(held);
    const parts = groups.filter(isPart).sort((a, b) => contentStart(a) - contentStart(b));
    for (const part of parts) done.add(part);
    const was = contentRate(group);
    giveSpeed(project, parts, held);
    if (own && other && !isSameDelta(own.factor, other.factor)) dispute(group, was * other.factor, conflicts);
  }
  takeOut();
}

function giveSpeed(project: Project, parts: readonly Layer[], held: HeldSpeed): void {
  const { factor, second, shown, members, isCutAway } = held;
  const [first] = parts as [Layer];
  const [origin, rate] = [originOf(first), contentRate(first)];
  const inside = clipsByGroup(project.layers);
  const around = isCutAway ? [] : groupAncestors(project, first);
  const reaches = [...parts, ...around].map((group) => keepReach(group, inside.get(group.id)));
  const secondOf = (time: number) => (time - origin) * rate;
  // Where the group has grown again over what it had been trimmed to, that came after both.
  const isLate = (clip: Layer) =>
    second !== undefined &&
    ![clip, ...groupDescendants(project, clip.id)].some(({ id }) => members.has(nameBefore(id))) &&
    (secondOf(clipStart(clip)) < shown.start - SLACK || secondOf(clipEnd(clip)) > shown.end + SLACK);
  const own = membersOf(project, parts);
  const late = own.filter(isLate).map((clip) => [clip, clip.groupId] as const);
  for (const [clip] of late) clip.groupId = undefined;
  // What was cut begins with what it still shows.
  const starts = parts.length > 1 ? own.map((clip) => secondOf(clipStart(clip))) : [];
  const seen = starts.length ? Math.min(...starts) : -Infinity;
  play(project, parts, rate * factor, second ?? Math.max(seen, contentStart(first)));
  for (const [clip, home] of late) clip.groupId = home;
  for (const reachAgain of reaches) reachAgain();
}

/** Lets the clips that somebody can choose be there for a while, so that they get faster with their groups. Returns what ends that. */
function putDisputed(project: Project, conflicts: readonly Conflict[]): () => void {
  const { layers } = project;
  const clips = byId(layers);
  const chosen = conflicts.flatMap((conflict, place) => {
    const { path } = conflict;
    const clip = path[0] === 'layers' && path[2] === TIMES ? clips.get(path[1]!) : undefined;
    return (clip?.groupId ? (['local', 'remote'] as const) : []).map((side) => {
      const like = { ...clone(clip!), id: `${clip!.id} ${place} ${side}` };
      setTimes(like as never, clone(conflict[side]) as ClipTimes);
      return { conflict, side, like };
    });
  });
  project.layers = [...layers, ...chosen.map(({ like }) => like)];
  return () => {
    project.layers = layers;
    for (const { conflict, side, like } of chosen)
      conflict[side] = { ...(conflict[side] as object), ...timesOf(like) };
  };
}

function dispute(group: Layer, rate: number, conflicts: Conflict[]): void {
  const [start, factor] = [clipStart(group), contentRate(group) / rate];
  const timing = timeRange(start, start + (clipEnd(group) - start) * factor);
  const groupOrigin = start - (start - originOf(group)) * factor;
  const [local, remote] = [group, { ...group, timing, groupSpeed: rate, groupOrigin }].map(timesOf);
  conflicts.push(conflictAt(['layers', group.id, TIMES], { base: undefined, local, remote }));
}
