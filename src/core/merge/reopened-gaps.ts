/**
 * One side has deleted a clip and closed the gap, while the person has worked on that clip and keeps it: then what follows stays behind
 * it.
 */
import { clipStart } from '../clips/clips.ts';
import { projectEqual } from '../document/project-merge.ts';
import type { Layer } from '../records/project.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { deltaOf, isSameDelta, timesIn } from './joined-times.ts';
import { sumOf } from './pushes.ts';
import type { Ripples } from './ripples.ts';
import { byId, type Sides } from './sides.ts';

/** Changes the other side, whose `ripples` these are. */
export function reopenGaps([base, local, remote]: Sides, { pushesOf }: Ripples): void {
  const [mine, theirs] = [byId(local.layers), byId(remote.layers)];
  const kept = new Set<string>();
  for (const clip of base.layers) {
    const own = theirs.has(clip.id) ? undefined : mine.get(clip.id);
    if (own && !projectEqual(unplaced(clip), unplaced(own))) kept.add(clip.id);
  }
  if (!kept.size) return;
  const moved = new Map<string, Layer>();
  for (const clip of base.layers) {
    const next = clip.groupId ? undefined : theirs.get(clip.id);
    const delta = next ? deltaOf(timesIn(clip, base), timesIn(next, remote)) : 0;
    const pushes = delta ? pushesOf(clip).find((some) => isSameDelta(sumOf(some), delta)) : undefined;
    const back = sumOf(pushes?.filter(({ id }) => kept.has(id)) ?? []);
    if (!next || !back) continue;
    moved.set(clip.id, movedTo(next, clipStart(next) - back));
  }
  giveTimes(remote, moved);
}

/** All of a clip but when it plays: who has only made room for others has not worked on it. */
export function unplaced({ timing: _, groupOrigin: __, effects = [], ...clip }: Layer): object {
  return { ...clip, effects: effects.map(({ start: ___, end: ____, ...range }) => range) };
}
