/**
 * One side may trim what the other one moves. What comes of both is given to all copies, so that a clip's effects and what a group
 * holds lie at the same times in them.
 */
import { type ClipTimes, TIMES, timesOf } from '../clips/clip-times.ts';
import { contentRate } from '../clips/content.ts';
import { timeRange } from '../clips/time-span.ts';
import { groupDepth, groupDescendants, isGroup } from '../document/group-model.ts';
import { projectEqual } from '../document/project-merge.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Conflict, Layer, Project } from '../records/project.ts';
import { giveTimes, limitSpeed } from './given-times.ts';
import { dropGrowth, type FittingEdges } from './group-lengths.ts';
import { isOnlyMoved, joinTimes, type Times, timesIn, wayOf } from './joined-times.ts';
import { changesOf, type Ripples, ripplesOf, wayOfAll } from './ripples.ts';
import { byId, type Sides, timedCopy } from './sides.ts';

/**
 * `own` are the clips that each side had before cuts were shared. Returns those of the base as they lay before anybody changed their own
 * times.
 */
export function shareTimes(
  sides: Sides,
  own: readonly ReadonlySet<string>[],
  fitting: FittingEdges,
  conflicts: Conflict[],
): Layer[] {
  const [base] = sides;
  const clips = sides.map(({ layers }) => byId(layers));
  const changes = own.map((ids) => changesOf(own[0]!, ids));
  const ripples = sides.map((side, index) => ripplesOf(base, side, own[index]!, changes[index]!));
  const ways = [0, 1, 2].map((at) => (at ? wayOfAll(base, sides[at]!, changes[at]!, changes[3 - at]!) : 0));
  const added = sides.map(({ layers }) => layers.filter(({ id, groupId }) => !clips[0]!.has(id) && !groupId));

  const levels: Layer[][] = [];
  for (const clip of base.layers) {
    const depth = clip.groupId ? groupDepth(base, clip) : 0;
    levels[depth] ??= [];
    levels[depth].push(clip);
  }
  // Each half of a cut group shows less than its members hold.
  const halves = new Set(
    base.layers.flatMap(({ id, group, partOf }) =>
      group && partOf && !own[0]!.has(id) ? [id, partOf.clip] : [],
    ),
  );
  for (const side of sides.slice(1)) dropGrowth(base, side, { except: halves, fitting });
  const regrouped = clipsElsewhere(clips);
  for (const { clip } of regrouped) delete clip.groupId;
  const before = new Map<string, Layer>();
  /** The side that has given a clip another speed. */
  const retimed = new Map<string, 1 | 2>();
  for (const level of levels) {
    const wanted = new Map<string, Layer>();
    for (const clip of level ?? []) {
      const like = wantedTimes(clip.id);
      if (!like) continue;
      limitSpeed(sides, like);
      wanted.set(clip.id, like);
      if (!isGroup(clip)) before.set(clip.id, { ...clip });
    }
    if (!wanted.size) continue;
    for (const side of sides) giveTimes(side, wanted);
    for (const id of wanted.keys())
      settleRanges(
        clips.map((known) => known.get(id)),
        retimed.get(id),
      );
  }
  for (const { clip, groupId } of regrouped) if (groupId) clip.groupId = groupId;
  // What one side has added goes along when the other one puts something before everything.
  if (ways[2]) moveAll(sides[1], added[1]!, clips, ways[2]);
  else if (ways[1]) moveAll(sides[2], added[2]!, clips, ways[1]);
  return base.layers.flatMap((clip) => (halves.has(clip.id) ? [] : [before.get(clip.id) ?? { ...clip }]));

  function wantedTimes(id: string): Layer | null {
    const [b, l, r] = clips.map((known) => known.get(id));
    if (!b || !l || !r) return l || r ? movedAlong(b!, l ? 1 : 2) : null;
    const records = [b, l, r].map(timesOf);
    const [rate, mineRate, theirRate] = [b, l, r].map(speedOf);
    if (mineRate !== rate && theirRate === rate) retimed.set(id, 1);
    if (mineRate === rate && theirRate !== rate) retimed.set(id, 2);
    const [mine, theirs] = [1, 2].map((index) => projectEqual(records[0], records[index]));
    if (mine && theirs) return null;
    if (mine) return timedCopy(r);
    const isOneEdit = projectEqual(records[1], records[2]) && !areApart(id);
    return theirs || isOneEdit ? timedCopy(l) : both(id, [b, l, r], records);
  }

  /** Whether both have moved a clip, each for something of its own. */
  function areApart(id: string): boolean {
    const [mine, theirs] = [ripples[1]!.clips.get(id), ripples[2]!.clips.get(id)];
    const areCaused = mine !== undefined && theirs !== undefined && mine !== theirs;
    return areCaused && !changes[2]!.has(mine) && !changes[1]!.has(theirs);
  }

  /** Of a clip that one side has deleted, the other one has changed nothing when it only made room. */
  function movedAlong(clip: Layer, index: 1 | 2): Layer | null {
    const side = clips[index]!.get(clip.id)!;
    const isMoved =
      ripples[index]!.clips.has(clip.id) && isOnlyMoved(timesIn(clip, base), timesIn(side, sides[index]));
    return isMoved ? timedCopy(side) : null;
  }

  function both(id: string, three: readonly Layer[], records: readonly (ClipTimes | undefined)[]): Layer {
    const times = three.map((clip, index) => timesIn(clip, sides[index]!)) as [Times, Times, Times];
    const isElsewhere = regrouped.some(({ clip }) => clip.id === id);
    const isRipple = ripples[1]!.clips.has(id) || ripples[2]!.clips.has(id);
    const addsUp = (isRipple || isElsewhere) && (areApart(id) || !projectEqual(records[1], records[2]));
    // A save that comes twice, as its answer was lost, meets what it did itself. Behind a clip that both made longer is the person's place.
    const causes = [1, 2].map((index) => ripples[index]!.clips.get(id));
    const isOneCause = causes[0] !== undefined && causes[0] === causes[1];
    const isMet = (index: 1 | 2) =>
      changes[3 - index]!.has(causes[index - 1] ?? '') || (index === 2 && isOneCause);
    const [mineWay, theirWay] = [wayOf(times[0], times[1]), wayOf(times[0], times[2])];
    const isWithin = (way: number, whole: number, { ways: others }: Ripples) =>
      others.some((other) => Math.abs(whole - way - other) < 1e-3);
    const isSame = isElsewhere && Math.abs(mineWay - theirWay) < 1e-3;
    const isMine = isSame || isMet(1) || isWithin(mineWay, theirWay, ripples[2]!);
    const isTheirs = !isMine && (isMet(2) || isWithin(theirWay, mineWay, ripples[1]!));
    const left = [isMine ? 0 : mineWay, isTheirs ? 0 : theirWay] as const;
    const join = (winner: 1 | 2) => joinTimes(times, { winner, ways: left, addsUp, frame: 1 / base.fps });
    const mine = join(1);
    if (mine.isDisputed) {
      const path = ['layers', id, TIMES];
      const values = { base: records[0], local: timesOf(mine.clip), remote: timesOf(join(2).clip) };
      conflicts.push({ key: JSON.stringify(path), path, ...values });
    }
    return mine.clip;
  }
}

/** Who has put a clip into a group, or taken it out of one, means where it lies then: in no copy it follows a group. */
function clipsElsewhere(
  clips: readonly ReadonlyMap<string, Layer>[],
): { clip: Layer; groupId: string | undefined }[] {
  const [before] = clips;
  const elsewhere = new Set<string>();
  for (const now of clips.slice(1)) {
    /** Who puts a new group around clips leaves them in the group that they were in. */
    const homeOf = ({ groupId }: Layer): string | undefined => {
      const group = now.get(groupId!);
      return group && !before!.has(group.id) ? homeOf(group) : groupId;
    };
    for (const [id, { groupId }] of before!) {
      const clip = now.get(id);
      if (clip && clip.groupId !== groupId && homeOf(clip) !== groupId) elsewhere.add(id);
    }
  }
  return clips.flatMap((known) =>
    [...elsewhere].flatMap((id) => {
      const clip = known.get(id);
      return clip ? [{ clip, groupId: clip.groupId }] : [];
    }),
  );
}

/** A still has the speed of the film that it was taken from. */
function speedOf(clip: Layer): number {
  return clip.video?.speed ?? contentRate(clip);
}

function moveAll(
  project: Project,
  added: readonly Layer[],
  clips: readonly ReadonlyMap<string, Layer>[],
  way: number,
): void {
  const goesAlong = ({ id, group, timing }: Layer) => {
    // Where the other side has it too, it met this one's save, and has moved it already.
    const both = clips.slice(1).flatMap((known) => known.get(id) ?? []);
    const isMet = both.some(
      (clip) => Math.abs((clip.timing?.start ?? 0) - (timing?.start ?? 0) - way) < 1e-3,
    );
    if (both.length > 1 && !isMet) return false;
    // A new group around other clips has gone with them.
    return !group || groupDescendants(project, id).every((clip) => !clips[0]!.has(clip.id));
  };
  const moved = added.filter(goesAlong).map((clip): [string, Layer] => {
    const { start, end } = clip.timing ?? { start: 0, end: null };
    const next: Layer = { ...clip, timing: timeRange(start + way, end && end + way) };
    if (clip.groupOrigin !== undefined) next.groupOrigin = clip.groupOrigin + way;
    return [clip.id, next];
  });
  giveTimes(project, new Map(moved));
}

/**
 * What became of an effect's time with that of its clip is nobody's wish: only who has changed it apart from that has changed it.
 * Sums have rounding errors, and not every program takes effects along when it changes a speed.
 */
function settleRanges(
  [base, local, remote]: readonly (Layer | undefined)[],
  retimed: 1 | 2 | undefined,
): void {
  const [mine, theirs] = [local, remote].map((clip) => byId(clip?.effects));
  for (const range of base?.effects ?? []) {
    const [l, r] = [mine!.get(range.id), theirs!.get(range.id)];
    if (l && isSameTime(range, l)) takeTime(l, range);
    if (r && isSameTime(range, r)) takeTime(r, range);
    const [own, other] = retimed === 1 ? [l, r] : [r, l];
    if (!retimed || !own) continue;
    if (other && isSameTime(range, other)) takeTime(other, own);
    takeTime(range, own);
  }
}

function isSameTime(a: EffectSegment, b: EffectSegment): boolean {
  const near = (one: number | null | undefined, other: number | null | undefined) =>
    one === other || Math.abs((one ?? Infinity) - (other ?? Infinity)) < 1e-4;
  const [m, n] = [a.motion, b.motion];
  return (
    near(a.start, b.start) &&
    near(a.end, b.end) &&
    near(m?.before ?? 0, n?.before ?? 0) &&
    near(m?.after ?? 0, n?.after ?? 0) &&
    near(m?.until, n?.until)
  );
}

function takeTime(range: EffectSegment, { start, end, preRoll, motion }: EffectSegment): void {
  Object.assign(range, { start, end });
  if (preRoll) range.preRoll = preRoll;
  else delete range.preRoll;
  if (motion) range.motion = motion;
  else delete range.motion;
}
