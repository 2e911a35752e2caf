/** When a clip plays that either side has moved, trimmed or made faster: one side's times, or what comes of both. */
import { TIMES, timesOf } from '../clips/clip-times.ts';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { contentRate, contentStart } from '../clips/content.ts';
import { isGroup } from '../document/group-model.ts';
import { conflictAt, projectEqual } from '../document/project-merge.ts';
import type { Conflict, Layer } from '../records/project.ts';
import { familyOf } from './cuts/cuts-since.ts';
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
import { soundOf, soundsByFile } from './returned-sounds.ts';
import { clipsById, type Sides, timedCopy } from './sides.ts';
import { beginOf } from './sounds-in-step.ts';

export interface Known {
  /** Those that take over from another clip since: that tells where they lie. */
  following: ReadonlySet<string>;
  /** Those that each side had before cuts were shared. */
  own: readonly ReadonlyMap<string, unknown>[];
  /** The new groups that all copies have now. */
  shared: ReadonlySet<string>;
}

/**
 * Finds the clip with the times that one gets in all copies: one side's own record, or one that joins both. None when it keeps them.
 */
export function createWantedTimes(
  sides: Sides,
  { following, own, shared }: Known,
  conflicts: Conflict[],
): (id: string) => Layer | null {
  const [base] = sides;
  const clips = clipsById(sides);
  const isRegrouped = ({ id, groupId }: Layer) => clips[2].has(id) && clips[2].get(id)!.groupId !== groupId;
  const regrouped = new Set(base.layers.filter(isRegrouped).map(({ id }) => id));
  const parts = base.layers.filter(({ id }) => !own[0]!.has(id));
  const grouped = new Set(parts.flatMap(({ id, groupId }) => (groupId ? id : [])));
  /** What the person has taken out of groups, which may have got another speed. */
  const isOut = ({ id, groupId }: Layer) => groupId && clips[1].has(id) && !clips[1].get(id)!.groupId;
  const released = new Set(base.layers.flatMap((clip) => (isOut(clip) ? clip.id : [])));
  /** How far both sides have moved the clips that were cut since, before those get their times. */
  const wholes = new Map(parts.map(familyOf).map((id) => [id, deltasOf(id)]));
  let sounds: ReturnType<typeof soundsByFile> | undefined;
  return wantedTimes;

  function wantedTimes(id: string): Layer | null {
    const [b, l, r] = [clips[0].get(id), clips[1].get(id), clips[2].get(id)];
    if (!b || !l || !r) return l || r ? roundedLike(b!, l ? 1 : 2) : null;
    if (haveSameTimes(b, l)) return haveSameTimes(b, r) ? null : r;
    return haveSameTimes(b, r) ? l : both(b, l, r);
  }

  /** Of a clip that one side has deleted, the other one has changed nothing when only sums have rounding errors. */
  function roundedLike(clip: Layer, index: 1 | 2): Layer | null {
    const side = clips[index].get(clip.id)!;
    const [was, is] = [timesIn(clip, base), timesIn(side, sides[index])];
    return isOnlyMoved(was, is) && !deltaOf(was, is) ? timedCopy(side) : null;
  }

  function both(old: Layer, local: Layer, remote: Layer): Layer {
    const times = [old, local, remote].map((clip, index) => timesIn(clip, sides[index]!)) as [
      Times,
      Times,
      Times,
    ];
    const [mine, theirs] = wishesFor(old);
    const isWished = Boolean(mine && theirs) && !isSameDelta(mine, theirs) && !following.has(old.id);
    const join = (winner: 1 | 2) => {
      const delta = isWished && winner === 2 ? theirs : mine || theirs;
      const joined = joinTimes(times, {
        ...{ winner, delta, frame: 1 / base.fps },
        isInGroup: old.groupId !== undefined && !shared.has(old.groupId),
        isSecond: regrouped.has(old.id) || !own[1]!.has(old.id) || isTrimmedAlone(old),
      });
      // Drawn out to where it began before the other side has moved it, it would begin before the film. A group may still get shorter.
      const isEarly = !old.groupId && clipStart(joined.clip) < 0 && (winner === 2 || !isGroup(old));
      return isEarly ? { ...joined, clip: movedTo(joined.clip, 0) } : joined;
    };
    const joined = join(1);
    const other = joined.isDisputed || isWished ? join(2).clip : undefined;
    // Nobody can choose times that leave nothing of a group.
    if (other && clipEnd(other) > clipStart(other)) {
      const values = { base: timesOf(old), local: timesOf(joined.clip), remote: timesOf(other) };
      conflicts.push(conflictAt(['layers', old.id, TIMES], values));
    }
    return joined.clip;
  }

  /**
   * Whether the person has begun a film later, and not its sound, to which the other side has given its speed: at that it begins when the sound gets
   * there.
   */
  function isTrimmedAlone(film: Layer): boolean {
    const [, mine, theirs] = clips.map((known) => known.get(film.id)!);
    if (!film.video || contentStart(mine!) <= contentStart(film)) return false;
    sounds ??= soundsByFile(base);
    const [was, own, other] = clips.map((known) => known.get(soundOf(film, sounds!)?.id ?? ''));
    if (!was || !own || !other) return false;
    const isInStep = isSameDelta(beginOf(own), beginOf(mine!)) && contentRate(other) === contentRate(theirs!);
    return isInStep && contentStart(own) === contentStart(was);
  }

  /** How far each side wants a clip to move. What was cut off one goes along with that. */
  function wishesFor(clip: Layer): [number, number] {
    const deltas = deltasOf(clip.id);
    const paceOn = (side: ReadonlyMap<string, Layer>) =>
      contentRate(side.get(clip.id) ?? clip) / contentRate(clip);
    // The other side has moved it in the group, which may have another speed.
    if (released.has(clip.id)) return [deltas[0], withoutRounding(deltas[1] / paceOn(clips[1]))];
    if (own[0]!.has(clip.id)) return deltas;
    const whole = wholes.get(familyOf(clip))!;
    // Wherever each wants the whole, both have this part in one place.
    if (whole[0] && whole[1] && isSameDelta(deltas[0], deltas[1])) return deltas;
    const mine = deltas[0];
    // Where both have moved the whole, it is where the person wants it.
    const theirs = deltas[1] - (whole[0] && whole[1]);
    if (grouped.has(clip.id) && mine && theirs) {
      // Who hasn't cut it, but has given it another speed, has moved it with that. The other side's move gets as much shorter.
      const paces = ([1, 2] as const).map((index) => (own[index]!.has(clip.id) ? 1 : paceOn(clips[index])));
      if (paces.some((pace) => !isSameDelta(pace, 1)))
        return [withoutRounding(mine / paces[1]! + theirs / paces[0]!), 0];
    }
    // Who hasn't cut it, and has moved all of it as far, has no other wish for the part. A speed moves that alone.
    const isAlong = deltas.some(
      (delta, index) => !own[index + 1]!.has(clip.id) && isSameDelta(delta, whole[index]!),
    );
    return isAlong ? [withoutRounding(mine + theirs), 0] : [mine, withoutRounding(theirs)];
  }

  function deltasOf(id: string): [number, number] {
    const [was, ...now] = clips.map(
      (known, index) => known.has(id) && timesIn(known.get(id)!, sides[index]!),
    );
    return now.map((side) => (was && side ? withoutRounding(deltaOf(was, side)) : 0)) as [number, number];
  }
}

const withoutRounding = (delta: number) => (isSameDelta(delta, 0) ? 0 : delta);

/** Most clips of a long film have them, and show it at the first look. */
function haveSameTimes(a: Layer, b: Layer): boolean {
  const isLeft =
    isUnmoved(a, b) &&
    a.timing?.preRoll === b.timing?.preRoll &&
    a.motion === b.motion &&
    a.groupTrimmed === b.groupTrimmed &&
    a.partOf?.clip === b.partOf?.clip;
  return isLeft || projectEqual(timesOf(a), timesOf(b));
}
