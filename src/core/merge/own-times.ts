/**
 * Where a group gets another speed than one side has given it, what that side has done in it comes after that: its clips have moved as far,
 * and play as fast, as it wanted.
 */
import { clipStart, clipTrackId } from '../clips/clips.ts';
import { contentRate } from '../clips/content.ts';
import { timeRange } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import type { Layer } from '../records/project.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { deltaOf, isSameDelta, timeIn, timesIn } from './joined-times.ts';
import { sumOf } from './pushes.ts';
import type { Ripples } from './ripples.ts';
import { clipsById, type Sides } from './sides.ts';

/** What one side has done to a clip in a group, in seconds that don't get longer or shorter with that. */
interface Own {
  delta: number;
  /** The speed that it has given the clip, and how long that lasts since. */
  faster: Faster | undefined;
}

interface Faster {
  speed: number;
  length: number;
}

/** `ripples` are those of both sides. To be called before times are given; what it returns, for each group that may have got some. */
export function ownTimes(sides: Sides, ripples: readonly Ripples[]): (group: Layer) => void {
  const clips = clipsById(sides);
  const rates = sides.map(
    ({ layers }) => new Map(layers.filter(isGroup).map((group) => [group.id, contentRate(group)])),
  );
  const own = ([1, 2] as const).map(ownIn);
  return ({ id: group }) => {
    for (const index of [1, 2] as const) {
      const rate = rates[index]!.get(group);
      // One that the other side has deleted keeps its speed.
      const now = rate && contentRate(clips[index].get(group)!);
      if (!now || rate === now) continue;
      const kept = sides[index].layers.flatMap((clip): [string, Layer][] => {
        const one = clip.groupId === group ? own[index - 1]!.get(clip.id) : undefined;
        return one ? [[clip.id, withOwn(clip, one, 1 - rate / now)]] : [];
      });
      giveTimes(sides[index], new Map(kept));
    }
  };

  function ownIn(index: 1 | 2): Map<string, Own> {
    const held = sides[index].layers.filter(
      ({ id, groupId }) => groupId && clips[0].get(id)?.groupId === groupId,
    );
    const faster = new Map(
      held.flatMap((clip): [string, Faster][] => {
        const { start, end } = timesIn(clip, sides[index]).span;
        const [was, rate] = [0, index].map((at) => rates[at]!.get(clip.groupId!) ?? 1) as [number, number];
        // Whatever the group does to it.
        const speed = ((clip.video?.speed ?? 1) * was) / rate;
        const isFaster = clip.video && !isSameDelta(speed, clips[0].get(clip.id)!.video?.speed ?? 1);
        return isFaster ? [[clip.id, { speed, length: ((end - start) * rate) / was }]] : [];
      }),
    );
    return new Map(
      held.flatMap((clip): [string, Own][] => {
        const one = { delta: deltaIn(clip, index, faster), faster: faster.get(clip.id) };
        return one.delta || one.faster ? [[clip.id, one]] : [];
      }),
    );
  }

  /** The clip that ends where this one begins, on one side as before. */
  function followedBy(clip: Layer, index: 1 | 2): Layer | undefined {
    const isBefore = (other: Layer, at: 0 | 1 | 2) => {
      const [first, next] = [other, clip].map(({ id }) => clips[at].get(id));
      return (
        first !== undefined &&
        clipTrackId(first) === clipTrackId(next!) &&
        isSameDelta(timesIn(first, sides[at]).span.end, clipStart(next!))
      );
    };
    return sides[index].layers.find(
      (other) =>
        other.groupId === clip.groupId && other !== clip && isBefore(other, index) && isBefore(other, 0),
    );
  }

  /** How far one side has moved a clip in its group, by itself or with what it has given another speed. */
  function deltaIn(clip: Layer, index: 1 | 2, faster: ReadonlyMap<string, Faster>): number {
    const old = clips[0].get(clip.id)!;
    const [group, home] = [0, index].map((at) => clips[at]!.get(clip.groupId!));
    if (!group || !home) return 0;
    const [outer, now] = [timesIn(group, sides[0]), timesIn(home, sides[index])];
    const [was, is] = [timesIn(old, sides[0]), timesIn(clip, sides[index])];
    const start = timeIn(now, outer.from + (was.span.start - outer.span.start) * outer.rate);
    // What was cut off a picture in a faster group is shorter, too.
    const rate = faster.has(clip.id) ? is.rate : (was.rate * now.rate) / outer.rate;
    const delta = deltaOf({ ...was, span: { ...was.span, start } }, { ...is, rate });
    const cut = (is.from - was.from) / is.rate;
    const isCutLast = faster.has(clip.id) && isSameDelta(is.span.start - start - delta, cut);
    const pushes = delta
      ? ripples[index - 1]!.pushesOf(old).find((some) => isSameDelta(sumOf(some), delta))
      : [];
    if (!pushes && !faster.has(clip.id)) {
      // Trimmed at its start and drawn back, it begins where it did, and what followed it still does.
      if (isSameDelta(is.span.start, start)) return 0;
      const earlier = followedBy(clip, index);
      if (earlier) return deltaIn(earlier, index, faster);
    }
    const moved = pushes ? pushes.reduce((sum, { id }) => sum + (faster.get(id)?.length ?? 0), 0) : delta;
    return moved + (isCutLast ? cut : 0);
  }
}

/** `part` says how much of a second in the group gets lost with its speed. */
function withOwn(clip: Layer, { delta, faster }: Own, part: number): Layer {
  const next = movedTo(clip, clipStart(clip) + delta * part);
  if (!faster) return next;
  next.timing = timeRange(next.timing!.start, next.timing!.start + faster.length);
  next.video!.speed = faster.speed;
  return next;
}
