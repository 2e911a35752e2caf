/**
 * The person's work comes first. So where they have given a group another speed, what the other side has done in it comes after that: its
 * clips have moved as far, and play as fast, as it wanted. What the person has done in a group follows the other side's speed by itself.
 */
import { clipStart, clipTrackId } from '../clips/clips.ts';
import { contentRate } from '../clips/content.ts';
import { SAME_TIME, timeRange } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import type { Layer, Project } from '../records/project.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { deltaOf, isSameDelta, timesIn } from './joined-times.ts';
import { byId, clipsById, type Sides, timedCopy } from './sides.ts';

/** What the side has done to a clip in a group, in seconds that don't get longer or shorter with that. */
interface Own {
  delta: number;
  /** The speed that it has given the clip, and how long that lasts since. */
  faster: Faster | undefined;
}

interface Faster {
  speed: number;
  length: number;
}

/** To be called before times are given; what it returns, for each group that may have got some. */
export function ownTimes(sides: Sides): (group: Layer) => void {
  const [base, , side] = sides;
  const clips = clipsById(sides);
  const rates = sides.map(
    ({ layers }) => new Map(layers.filter(isGroup).map((group) => [group.id, contentRate(group)])),
  );
  const isAlike = ([id, rate]: [string, number]) => rates.every((known) => (known.get(id) ?? rate) === rate);
  if ([...rates[0]!].every(isAlike)) return () => {};
  const own = findOwn();
  return ({ id: group }) => {
    const [was, rate] = [rates[0]!.get(group), rates[2]!.get(group)];
    // One that the person has deleted keeps its speed.
    const now = rate && contentRate(clips[2].get(group)!);
    if (!was || !now || rate === now) return;
    const kept = side.layers.flatMap((clip): [string, Layer][] => {
      const one = clip.groupId === group ? own.get(clip.id) : undefined;
      if (!one) return [];
      const delta = one.delta * (1 - rate / now);
      // Nothing can be put before the beginning: it was moved first.
      const isMovedFirst = clipStart(clip) + delta < -SAME_TIME;
      return [[clip.id, withOwn(clip, isMovedFirst ? 0 : delta, one.faster)]];
    });
    giveTimes(side, new Map(kept));
  };

  function findOwn(): Map<string, Own> {
    const before = withGroupsOf(base, side);
    const old = byId(before.layers);
    const held = side.layers.filter(({ id, groupId }) => groupId && old.get(id)?.groupId === groupId);
    const faster = new Map(
      held.flatMap((clip): [string, Faster][] => {
        const [was, is] = [timesIn(old.get(clip.id)!, before), timesIn(clip, side)];
        if (!clip.video || isSameDelta(was.rate, is.rate)) return [];
        // Whatever the group does to it.
        const rate = rateOf(clip);
        const length = (is.span.end - is.span.start) * rate;
        return [[clip.id, { speed: (clip.video.speed ?? 1) / rate, length }]];
      }),
    );
    const deltaIn = (clip: Layer): number => {
      const [was, is] = [timesIn(old.get(clip.id)!, before), timesIn(clip, side)];
      // What was cut off a picture in a faster group is shorter, too.
      const rate = clip.video ? is.rate : is.rate * rateOf(clip);
      const delta = deltaOf(was, { ...is, rate });
      const cut = (is.from - was.from) / is.rate;
      if (delta && !faster.has(clip.id)) {
        // Trimmed at its start and drawn back, it begins where it did, and what followed it still does.
        if (isSameDelta(is.span.start, was.span.start)) return 0;
        const earlier = followedBy(clip);
        if (earlier) return deltaIn(earlier);
      }
      const isCutLast = faster.has(clip.id) && isSameDelta(is.span.start - was.span.start - delta, cut);
      return delta + (isCutLast ? cut : 0);
    };
    return new Map(
      held.flatMap((clip): [string, Own][] => {
        const one = { delta: deltaIn(clip), faster: faster.get(clip.id) };
        return one.delta || one.faster ? [[clip.id, one]] : [];
      }),
    );
  }

  /** How much faster the side has made the group around a clip. */
  function rateOf({ groupId }: Layer): number {
    const [was, rate] = [0, 2].map((at) => rates[at]!.get(groupId!) ?? 1) as [number, number];
    return rate / was;
  }

  /** The clip that ends where this one begins, on the side as before. */
  function followedBy(clip: Layer): Layer | undefined {
    const isBefore = (other: Layer, at: 0 | 2) => {
      const [first, next] = [other, clip].map(({ id }) => clips[at].get(id));
      return (
        first !== undefined &&
        clipTrackId(first) === clipTrackId(next!) &&
        isSameDelta(timesIn(first, sides[at]).span.end, clipStart(next!))
      );
    };
    return side.layers.find(
      (other) => other.groupId === clip.groupId && other !== clip && isBefore(other, 2) && isBefore(other, 0),
    );
  }
}

/** A project whose groups play when and as fast as they do on a side, without effects. */
function withGroupsOf(project: Project, side: Project): Project {
  const layers = project.layers.map((clip): Layer => ({ ...timedCopy(clip), effects: [] }));
  const copy = { ...project, layers, tracks: [] };
  const now = byId(side.layers);
  const groups = layers.filter(isGroup).flatMap(({ id }) => now.get(id) ?? []);
  giveTimes(copy, new Map(groups.map((group) => [group.id, group])));
  return copy;
}

function withOwn(clip: Layer, delta: number, faster: Faster | undefined): Layer {
  const next = movedTo(clip, clipStart(clip) + delta);
  if (!faster) return next;
  next.timing = timeRange(next.timing!.start, next.timing!.start + faster.length);
  next.video!.speed = faster.speed;
  return next;
}
