/**
 * One side makes a group faster in which the other one has put or moved something. That comes after it: it lasts as long as it did, and
 * has moved by as many seconds of the timeline.
 */
import { clipStart } from '../clips/clips.ts';
import { contentRate } from '../clips/content.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import { groupDescendants, isGroup } from '../document/group-model.ts';
import type { Layer, Project } from '../records/project.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { type Times, timeIn, timesIn, wayOf } from './joined-times.ts';
import { byId } from './sides.ts';

/** Gives groups of one side the `wanted` times, with what they hold. `before` is the project in which nobody has changed anything. */
export function giveGroupTimes(before: Project, side: Project, wanted: ReadonlyMap<string, Layer>): void {
  const old = byId(before.layers);
  const after: (() => [string, Layer])[] = [];
  for (const group of side.layers) {
    const [was, next] = [old.get(group.id), wanted.get(group.id)];
    if (!isGroup(group) || !was || !next || contentRate(group) === contentRate(next)) continue;
    // Who has made it faster too comes first, and all that the group held then goes with it.
    if (contentRate(was) !== contentRate(group)) continue;
    const factor = contentRate(group) / contentRate(next);
    const wayIn = (clip: Layer, record: Layer) => wayOf(timesIn(record, before), timesIn(clip, side));
    for (const clip of side.layers) {
      if (clip.groupId !== group.id) continue;
      const record = old.get(clip.id);
      if (!record) {
        // A new group around other clips has gone with them.
        if (groupDescendants(side, clip.id).some(({ id }) => old.has(id))) continue;
        const [now, later] = [group, next].map((times) => timesIn(times, side)) as [Times, Times];
        const start = timeIn(later, now.from + (clipStart(clip) - now.span.start) * now.rate);
        delete clip.groupId;
        after.push(() => {
          clip.groupId = group.id;
          return [clip.id, movedTo(clip, start)];
        });
      } else if (record.groupId === group.id) {
        const way = wayIn(clip, record) - wayIn(group, was);
        if (Math.abs(way) > SAME_TIME)
          after.push(() => [clip.id, movedTo(clip, clip.timing!.start - way * (factor - 1))]);
      }
    }
  }
  giveTimes(side, wanted);
  if (after.length) giveTimes(side, new Map(after.map((times) => times())));
}
