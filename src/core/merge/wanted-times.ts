/** When a clip plays that either side has moved, trimmed or made faster: one side's times, or what comes of both. */
import { TIMES, timesOf } from '../clips/clip-times.ts';
import { clipStart } from '../clips/clips.ts';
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
import { clipsById, type Sides, timedCopy } from './sides.ts';

export interface Known {
  /** Those that take over from another clip since: that tells where they lie. */
  following: ReadonlySet<string>;
  /** Those that each side had before cuts were shared. */
  own: readonly ReadonlyMap<string, unknown>[];
}

/**
 * Finds the clip with the times that one gets in all copies: one side's own record, or one that joins both. None when it keeps them.
 */
export function createWantedTimes(
  sides: Sides,
  { following, own }: Known,
  conflicts: Conflict[],
): (id: string) => Layer | null {
  const [base] = sides;
  const clips = clipsById(sides);
  const isRegrouped = ([id, { groupId }]: [string, Layer]) =>
    clips[2].has(id) && clips[2].get(id)!.groupId !== groupId;
  const regrouped = new Map([...clips[0]].filter(isRegrouped));
  /** How far the other side has moved clips that the person has put elsewhere: what was cut off those since goes along with them. */
  const passed = new Map<string, number>();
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
    const [mine, theirs] = deltasOf(times);
    const isWished = Boolean(mine && theirs) && !isSameDelta(mine, theirs) && !following.has(old.id);
    if (isWished) passed.set(old.id, theirs);
    const join = (winner: 1 | 2) => {
      const delta = isWished && winner === 2 ? theirs : mine || theirs;
      const joined = joinTimes(times, {
        ...{ winner, delta, frame: 1 / base.fps },
        isSecond: regrouped.has(old.id) || !own[1]!.has(old.id),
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

  /** How far each side has moved a clip. */
  function deltasOf([was, ...times]: readonly [Times, Times, Times]): [number, number] {
    const { clip } = was;
    const deltas = times.map((side) => deltaOf(was, side));
    if (deltas[0] && !own[0]!.has(clip.id)) deltas[1]! -= passed.get(familyOf(clip)) ?? 0;
    return deltas.map((delta) => (isSameDelta(delta, 0) ? 0 : delta)) as [number, number];
  }
}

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
