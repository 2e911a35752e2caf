/**
 * When a clip plays that either side has moved, trimmed or made faster: where both have, what others have pushed it adds up to what each
 * side wanted.
 */
import { TIMES, timesOf } from '../clips/clip-times.ts';
import { clipStart } from '../clips/clips.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import { conflictAt, projectEqual } from '../document/project-merge.ts';
import type { Conflict, Layer } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { movedTo } from './given-times.ts';
import {
  deltaOf,
  isOnlyMoved,
  isSameDelta,
  isUnmoved,
  joinTimes,
  type Times,
  timesIn,
} from './joined-times.ts';
import { isSure, type Push, sumOf } from './pushes.ts';
import type { Ripples } from './ripples.ts';
import { isRoom } from './rooms.ts';
import { byId, clipsById, type Sides, timedCopy } from './sides.ts';

export interface Known {
  /** Those of both sides. */
  ripples: readonly Ripples[];
  /** How far groups seem to have moved on each side since they have kept their start at another speed. */
  drifts: readonly ReadonlyMap<string, number>[];
  /** The clips that are left though the other side has deleted them. */
  kept: ReadonlySet<string>;
  /** Those that take over from another clip since: that tells where they lie. */
  following: ReadonlySet<string>;
  /** Those that were there before either side has cut any. */
  old: ReadonlyMap<string, unknown>;
}

/**
 * Finds the clip with the times that one gets in all copies: one side's own record, or one that joins both. None when it keeps them.
 */
export function createWantedTimes(
  sides: Sides,
  { ripples, drifts, kept, following, old: before }: Known,
  conflicts: Conflict[],
): (id: string) => Layer | null {
  const [base] = sides;
  const clips = clipsById(sides);
  const isRegrouped = ([id, { groupId }]: [string, Layer]) =>
    clips[2].has(id) && clips[2].get(id)!.groupId !== groupId;
  const regrouped = new Map([...clips[0]].filter(isRegrouped));
  /** How far the other side has moved clips that the person has put elsewhere, with what was cut off those since. */
  const passed = new Map<string, number>();
  return wantedTimes;

  function wantedTimes(id: string): Layer | null {
    const [b, l, r] = clips.map((known) => known.get(id));
    if (!b || !l || !r) return l || r ? movedAlong(b!, l ? 1 : 2) : null;
    const [mine, theirs] = [l, r].map((clip) => haveSameTimes(b, clip));
    if (mine && theirs) return null;
    if (mine && !isPushed(b, 1)) return r;
    return theirs && !isPushed(b, 2) ? l : both(b, l, r);
  }

  /** Whether a clip lies where it did on one side though others have pushed it, or is to do so as it stays behind one that is kept. */
  function isPushed(clip: Layer, index: 1 | 2): boolean {
    if (pushedBy(clip, index, 0)) return true;
    if (index === 2 || !kept.size) return false;
    const delta = deltaOf(timesIn(clip, base), timesIn(clips[2].get(clip.id)!, sides[2]));
    return pushedBy(clip, 2, delta)?.some(({ id }) => kept.has(id)) ?? false;
  }

  /** Of a clip that one side has deleted, the other one has changed nothing when it only made room, or when sums have rounding errors. */
  function movedAlong(clip: Layer, index: 1 | 2): Layer | null {
    const side = clips[index].get(clip.id)!;
    const [was, is] = [timesIn(clip, base), timesIn(side, sides[index])];
    const delta = deltaOf(was, is);
    const hasGoneAlong = !delta || pushedBy(clip, index, delta) || ripples[index - 1]!.isCarried(clip, delta);
    return isOnlyMoved(was, is) && hasGoneAlong ? timedCopy(side) : null;
  }

  function both(old: Layer, local: Layer, remote: Layer): Layer {
    const times = [old, local, remote].map((clip, index) => timesIn(clip, sides[index]!)) as [
      Times,
      Times,
      Times,
    ];
    const { pushed, wishes } = deltasOf(times);
    const [mine, theirs] = wishes;
    const isWished = Boolean(mine && theirs) && !isSameDelta(mine, theirs) && !following.has(old.id);
    if (isWished) passed.set(old.id, theirs);
    const join = (winner: 1 | 2) => {
      const delta = pushed + driftOf(times, winner) + (isWished ? wishes[winner - 1]! : mine || theirs);
      const joined = joinTimes(times, {
        ...{ winner, delta, frame: 1 / base.fps },
        isRegrouped: regrouped.has(old.id),
      });
      // Drawn out to where it began before the other side has moved it, it would begin before the film.
      const isEarly = !old.groupId && clipStart(joined.clip) < 0 && clipStart(old) >= 0;
      return isEarly ? { ...joined, clip: movedTo(joined.clip, 0) } : joined;
    };
    const joined = join(1);
    if (joined.isDisputed || isWished) {
      const values = { base: timesOf(old), local: timesOf(joined.clip), remote: timesOf(join(2).clip) };
      conflicts.push(conflictAt(['layers', old.id, TIMES], values));
    }
    return joined.clip;
  }

  /** How far a group has moved because it has kept its start with the speed that it gets. */
  function driftOf([was, ...times]: readonly [Times, Times, Times], winner: 1 | 2): number {
    const { rate } = times[winner - 1]!.rate === was.rate ? times[2 - winner]! : times[winner - 1]!;
    const deltas = drifts.map((known, index) => (times[index]!.rate === rate && known.get(was.clip.id)) || 0);
    return deltas[winner - 1] || deltas[2 - winner]!;
  }

  /** Whether a still is gone since it was put where the other side has taken something out of the film, and closed the gap. */
  function isClosed(still: Push, index: 1 | 2, pushes: readonly Push[]): boolean {
    const familyIn = ({ id }: Push) => clips.flatMap((known) => known.get(id) ?? []).map(familyOf)[0];
    const isGone = clips[0].has(still.id) && !clips[index].has(still.id);
    const family = still.delta > 0 && isGone ? familyIn(still) : undefined;
    return family !== undefined && pushes.some((push) => push.delta < 0 && familyIn(push) === family);
  }

  /** Whether a clip lies before the one that has pushed it, since the other side has put it there: it wanted to move it by `wish`. */
  function isPassed(push: Push, clip: Layer, { other, wish }: { other: 1 | 2; wish: number }): boolean {
    if (isRoom(push)) {
      const [ahead, now] = [clipStart(clip) - push.at, clipStart(clip) + wish];
      if (ahead < -SAME_TIME || now > push.at - SAME_TIME) return false;
      // Before what it was put goes on being pushed, unless that was drawn to the beginning.
      return ahead > SAME_TIME || now < SAME_TIME;
    }
    const [was, is] = [0, other].map((index) => {
      const [pusher, pushed] = [push.id, clip.id].map((one) => clips[index]!.get(one));
      return pusher && pushed ? clipStart(pushed) - clipStart(pusher) : 0;
    }) as [number, number];
    return was > 0 && is < 0;
  }

  /** What one side has cut off a clip is shorter where the other one has made that faster. */
  function joinedPush(push: Push, other: Push | undefined): Push {
    const copies = clips.map((known) => known.get(push.id));
    // A new still pushes as far as it lasts.
    if (!other || !before.has(push.id) || copies.includes(undefined)) return push;
    const [was, ...times] = copies.map((clip, index) => timesIn(clip!, sides[index]!)) as [
      Times,
      Times,
      Times,
    ];
    const areFaster = times.map(({ rate }) => !isSameDelta(rate, was.rate));
    if (areFaster[0] === areFaster[1]) return push;
    const length = was.span.end - was.span.start;
    return { ...push, delta: ((length + push.delta) * (length + other.delta)) / length - length };
  }

  function pushedBy(clip: Layer, index: 1 | 2, delta: number): readonly Push[] | undefined {
    const { pushesOf, drawnBy } = ripples[index - 1]!;
    return pushesOf(clip).find((pushes) => isSameDelta(sumOf(pushes), delta)) ?? drawnBy(clip, delta);
  }

  /** How far others have pushed a clip that both sides have moved, and how far each side wanted it to go itself. */
  function deltasOf([was, ...times]: readonly [Times, Times, Times]): {
    pushed: number;
    wishes: [number, number];
  } {
    const { clip } = was;
    const deltas = times.map((side, index) => deltaOf(was, side) - (drifts[index]!.get(clip.id) ?? 0)) as [
      number,
      number,
    ];
    if (deltas[0] && !before.has(clip.id)) deltas[1] -= passed.get(familyOf(clip)) ?? 0;
    const found = deltas.map(
      (delta, index) => pushedBy(clip, (index + 1) as 1 | 2, delta) ?? (delta ? undefined : []),
    );
    if (isSameDelta(...deltas) && !found[0] && !found[1]) return { pushed: 0, wishes: deltas };
    const all = found.map((pushes, index) => {
      if (pushes) return pushes;
      const [delta, { isCarried, pushesOf }] = [deltas[index]!, ripples[index]!];
      // Moved by itself too, it has still met what also pushed it on the other side, or what that side did to it.
      const met = mostAlike(pushesOf(clip), found[1 - index] ?? [], delta - deltas[1 - index]!);
      return isCarried(clip, delta)
        ? [...met, { id: `${index}`, delta: delta - sumOf(met), reading: 0 }]
        : met;
    }) as [readonly Push[], readonly Push[]];
    const wishes = all.map((pushes, index) => {
      const rest = deltas[index]! - sumOf(pushes);
      return isSameDelta(rest, 0) ? 0 : rest;
    });
    const left = all.map((pushes, index) => {
      const other = (2 - index) as 1 | 2;
      return pushes.filter((push) => {
        if (isPassed(push, clip, { other, wish: wishes[other - 1]! })) return false;
        return kept.has(push.id) ? !index : !isClosed(push, other, all[1 - index]!);
      });
    });
    // What one side has taken out pushes nothing any more, however fast the other one plays it.
    const gone = left[1]!.filter(({ id }) => !clips[2].has(id));
    const theirs = byId(left[1]);
    const mine = left[0]!.map((push) => joinedPush(push, theirs.get(push.id)));
    const pushes = [...byId([...left[1]!, ...mine, ...gone]).values()];
    const pushed = sumOf(pushes);
    // Nothing can be put before the beginning: it was moved first, to where no gap that closes takes it along.
    const mover = wishes[0] ? 0 : 1;
    const trimmed = times[mover]!.span.start - was.span.start - deltas[mover]!;
    const start = was.span.start + trimmed + pushed + wishes[mover]!;
    const isMovedFirst = start < 0 && !isSameDelta(start, 0);
    // What has pushed it on that side has done so there, too.
    const own = byId(left[mover]!.filter(({ isTold }) => isTold));
    return {
      pushed: isMovedFirst ? sumOf(pushes.filter(({ id, delta }) => delta > 0 || own.has(id))) : pushed,
      wishes: wishes as [number, number],
    };
  }
}

/** Most clips of a long film have them, and show it at the first look. */
function haveSameTimes(a: Layer, b: Layer): boolean {
  const isLeft =
    isUnmoved(a, b) &&
    a.timing?.preRoll === b.timing?.preRoll &&
    a.motion === b.motion &&
    a.groupTrimmed === b.groupTrimmed &&
    a.partOf === b.partOf;
  return isLeft || projectEqual(timesOf(a), timesOf(b));
}

/**
 * Of all that may have pushed a clip, what has also pushed it on the other side, or else what has moved it so much further, or at least the
 * next clip.
 */
function mostAlike(
  known: readonly (readonly Push[])[],
  others: readonly Push[],
  further: number,
): readonly Push[] {
  const likenessOf = (some: readonly Push[]) =>
    some.filter(isSure).reduce((sum, { id, reading }) => {
      const other = others.find((push) => push.id === id);
      return sum + (other ? 2 : 0) + (other?.reading === reading ? 1 : 0);
    }, 0);
  const most = Math.max(0, ...known.map(likenessOf));
  const isLikely = (some: readonly Push[]) =>
    most ? likenessOf(some) === most : some.some((push) => isSure(push) && isRoom(push));
  return (
    known.find(isLikely) ??
    known.find((some) => isSameDelta(sumOf(some), further)) ??
    known.find((some) => some.some(({ isTold }) => isTold)) ??
    []
  );
}
