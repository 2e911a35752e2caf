/**
 * What a trimmed group has cut away of a clip is gone once that leaves it, or the group grows. But it was the group that somebody has trimmed:
 * where the other side draws that out again, or undoes the trim, the clip is whole again, too, or there at all.
 */
import { clone } from '../../base/clone.ts';
import { withProjectIndex } from '../../clips/project-index.ts';
import { SAME_TIME, spansOverlap } from '../../clips/time-span.ts';
import { groupWindow } from '../../document/group-model.ts';
import { cutToSpan, playedPart } from '../../edits/groups/cut-away.ts';
import type { Layer } from '../../records/project.ts';
import { giveTimes } from '../given-times.ts';
import { deltaOf, isOnlyMoved, isSameDelta, isUnmoved, timeIn, timesIn, withTimes } from '../joined-times.ts';
import { bothWays, clipsById, type Sides } from '../sides.ts';

/**
 * A group that grows, or lets a clip go, takes from its clips what it had cut away. Then it has done so in all copies, and what the other side
 * has done to a clip lies in what is left.
 */
export function dropCovered([base, ...sides]: Sides): void {
  for (const [side, other] of bothWays(sides)) {
    const [before, own, theirs] = clipsById([base, side, other]);
    const hasGrown = (id: string | undefined) => {
      const [was, is] = [before.get(id!)?.timing, own.get(id!)?.timing];
      return was && is && (is.start < was.start - SAME_TIME || (is.end ?? 0) > (was.end ?? 0) + SAME_TIME);
    };
    // What the other side has put into a group lies in both halves of that.
    for (const clip of other.layers)
      if (!before.has(clip.id) && !own.has(clip.id) && hasGrown(clip.groupId))
        cutToSpan(other, clip, groupWindow(other, clip), true);
    /** What both show of a clip where the group has dropped the rest. */
    const leftOf = (clip: Layer) => {
      const [cut, same] = [own.get(clip.id), theirs.get(clip.id)];
      if (!cut || !same || isUnmoved(clip, cut) || !isUnmoved(clip, same)) return [];
      // Most of a long film has only moved.
      if (isOnlyMoved(timesIn(clip, base), timesIn(cut, side))) return [];
      const [shown, now] = [groupWindow(base, clip), groupWindow(other, same)];
      const [left, is] = [timesIn(playedPart(base, clip), base), timesIn(cut, side)];
      const isDropped =
        left.clip !== clip && isOnlyMoved(left, is) && isSameDelta(left.span.start, is.span.start);
      const isSame = isSameDelta(shown.start, now.start) && isSameDelta(shown.end, now.end);
      return isDropped && isSame ? [{ clip, same, shown }] : [];
    };
    const held = base.layers.filter(({ groupId }) => groupId);
    for (const { clip, same, shown } of withProjectIndex(() => held.flatMap(leftOf))) {
      cutToSpan(base, clip, shown, true);
      cutToSpan(other, same, shown, true);
    }
  }
}

/** To be called while clips hold their effects. */
export function showUncovered([base, ...sides]: Sides): void {
  for (const [side, other] of bothWays(sides)) {
    const [before, own, theirs] = clipsById([base, side, other]);
    const whole = new Map<string, Layer>();
    const back: Layer[] = [];
    /** The innermost group around a clip to which the other side has given other times. */
    const changedAround = ({ groupId }: Layer): [Layer, Layer] | undefined => {
      const [group, now] = [before.get(groupId!), theirs.get(groupId!)];
      if (!group) return undefined;
      return now && !isUnmoved(group, now) ? [group, now] : changedAround(group);
    };
    for (const clip of base.layers) {
      const [group, now] = (clip.groupId && changedAround(clip)) || [];
      const cut = own.get(clip.id);
      if (!group || !now || (cut && isUnmoved(clip, cut))) continue;
      const [was, is] = [timesIn(group, base), timesIn(now, other)];
      if (was.rate !== is.rate || deltaOf(was, is)) continue;
      const old = timesIn(clip, base);
      if (!cut) {
        const home = own.get(group.id);
        const isDropped = home && !isUnmoved(group, home) && !spansOverlap(old.span, was.span);
        if (isDropped && theirs.has(clip.id) && spansOverlap(old.span, is.span)) back.push(clone(clip));
        continue;
      }
      const left = timesIn(cut, side);
      // Where both have put something there, the group has grown over that on both sides.
      const same = theirs.get(clip.id);
      if (same && isUnmoved(cut, same)) continue;
      /** Whether the group had cut away what lies behind an edge of the clip, and shows all of it again. */
      const isBack = (edge: 'start' | 'end', second: number) => {
        const outward = edge === 'start' ? -1 : 1;
        const isOut = (time: number) => (time - was.span[edge]) * outward > SAME_TIME;
        const isShown = (is.span[edge] - old.span[edge]) * outward > -SAME_TIME;
        return isOut(old.span[edge]) && isShown && isSameDelta(timeIn(old, second), was.span[edge]);
      };
      const [from, to] = [isBack('start', left.from) ? old : left, isBack('end', left.to) ? old : left];
      if (from === left && to === left) continue;
      const start = timeIn(left, from.from);
      whole.set(clip.id, withTimes(cut, { from, to, rate: left }, start, timeIn(left, to.to) - start));
    }
    giveTimes(side, whole);
    if (back.length) side.layers = [...side.layers, ...back];
  }
}
