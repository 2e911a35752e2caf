/**
 * One side makes a group faster in which the other one has moved something. That comes after it: it has moved by as many seconds of the
 * timeline.
 */
import { clipStart } from '../clips/clips.ts';
import { contentRate } from '../clips/content.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import type { Layer, Project } from '../records/project.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { timesIn, wayOf } from './joined-times.ts';
import { byId } from './sides.ts';

/**
 * Gives groups of one side the `wanted` times, with what they hold. `before` is the project in which nobody has changed anything, and
 * `isPushed` tells of what others have moved. What has moved in one of the `shared` groups, which are new, did so before there was a group.
 */
export function giveGroupTimes(
  before: Project,
  side: Project,
  wanted: ReadonlyMap<string, Layer>,
  shared: ReadonlySet<string>,
  isPushed: (id: string) => boolean,
): void {
  const old = byId(before.layers);
  const after: (() => [string, Layer])[] = [];
  for (const group of side.layers) {
    const [was, next] = [old.get(group.id), wanted.get(group.id)];
    if (!isGroup(group) || !was || !next || contentRate(group) === contentRate(next)) continue;
    // Who has made it faster too comes first, and all that the group held then goes with it.
    if (contentRate(was) !== contentRate(group) || shared.has(group.id)) continue;
    const factor = contentRate(group) / contentRate(next);
    const wayIn = (clip: Layer, record: Layer) => wayOf(timesIn(record, before), timesIn(clip, side));
    for (const clip of side.layers) {
      const record = old.get(clip.id);
      if (clip.groupId !== group.id || record?.groupId !== group.id) continue;
      const way = wayIn(clip, record) - wayIn(group, was);
      if (Math.abs(way) > SAME_TIME && !isPushed(clip.id))
        after.push(() => [clip.id, movedTo(clip, clipStart(clip) - way * (factor - 1))]);
    }
  }
  giveTimes(side, wanted);
  if (after.length) giveTimes(side, new Map(after.map((times) => times())));
}
