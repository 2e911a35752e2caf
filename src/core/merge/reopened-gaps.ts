/**
 * One side has deleted a clip and closed the gap, while the person has worked on that clip and keeps it: then what follows stays behind
 * it.
 */
import { clipStart } from '../clips/clips.ts';
import { projectEqual } from '../document/project-merge.ts';
import type { Layer } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { isSameWay, timesIn, wayOf } from './joined-times.ts';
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
  const closed = new Set<string>();
  for (const clip of base.layers) {
    const next = clip.groupId ? undefined : theirs.get(clip.id);
    const way = next ? wayOf(timesIn(clip, base), timesIn(next, remote)) : 0;
    const pushes = way ? pushesOf(clip).find((some) => isSameWay(sumOf(some), way)) : undefined;
    const back = sumOf(pushes?.filter(({ id }) => kept.has(id)) ?? []);
    if (!next || !back) continue;
    moved.set(clip.id, movedTo(next, clipStart(next) - back));
    for (const { id } of pushes!) closed.add(id);
  }
  giveTimes(remote, moved);
  // Of a clip that was cut, only one part may be kept: that moves on to where the others have been.
  const families = new Set(base.layers.filter(({ id }) => closed.has(id)).map(familyOf));
  const gone = base.layers.filter(
    (clip) => families.has(familyOf(clip)) && !theirs.has(clip.id) && !kept.has(clip.id),
  );
  const wayFor = (clip: Layer) =>
    gone.reduce((way, other) => {
      const { start, end } = timesIn(other, base).span;
      return start < clipStart(clip) ? way + start - end : way;
    }, 0);
  const ways = new Map(
    base.layers.filter(({ id }) => closed.has(id) && kept.has(id)).map((clip) => [clip.id, wayFor(clip)]),
  );
  for (const side of [base, local]) {
    const along = side.layers.filter(({ id }) => ways.get(id));
    giveTimes(
      side,
      new Map(along.map((clip) => [clip.id, movedTo(clip, clipStart(clip) + ways.get(clip.id)!)])),
    );
  }
}

/** All of a clip but when it plays: who has only made room for others has not worked on it. */
export function unplaced({ timing: _, groupOrigin: __, effects = [], ...clip }: Layer): object {
  return { ...clip, effects: effects.map(({ start: ___, end: ____, ...range }) => range) };
}
