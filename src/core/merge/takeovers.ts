/** A clip that takes over from another one begins where that is about to end, also when the other side has made it end elsewhere. */
import { clipStart } from '../clips/clips.ts';
import { SAME_TIME, timeRange } from '../clips/time-span.ts';
import { projectEqual } from '../document/project-merge.ts';
import { joinedSpan } from '../effects/transition.ts';
import type { Layer, Project } from '../records/project.ts';
import { giveTimes } from './given-times.ts';
import { timesIn, wayOf } from './joined-times.ts';
import { byId } from './sides.ts';

/** How long clips overlap those from which they take over since one side has set that, in seconds. */
export function takeoversSince(base: Project, side: Project): Map<string, number> {
  const [before, clips] = [byId(base.layers), byId(side.layers)];
  const overlaps = new Map<string, number>();
  for (const clip of side.layers) {
    const { id, transitionIn } = clip;
    const from = clips.get(transitionIn?.from ?? '');
    if (!from || projectEqual(before.get(id)?.transitionIn, transitionIn)) continue;
    overlaps.set(id, joinedSpan(side, from).end - clipStart(clip));
  }
  return overlaps;
}

/** Takes back that clips have moved for this: they will do so again. Clips hold their effects here. */
export function dropTakeovers(base: Project, side: Project, overlaps: ReadonlyMap<string, number>): void {
  const before = byId(base.layers);
  const moved = side.layers.flatMap((clip): [string, Layer][] => {
    const old = overlaps.has(clip.id) ? before.get(clip.id) : undefined;
    const way = old ? wayOf(timesIn(old, base), timesIn(clip, side)) : 0;
    return way ? [[clip.id, movedBy(clip, -way)]] : [];
  });
  if (moved.length) giveTimes(side, new Map(moved));
}

function movedBy(clip: Layer, way: number): Layer {
  const { start, end } = clip.timing!;
  return { ...clip, timing: timeRange(start + way, end && end + way) };
}

/** Changes the merged project, in which clips hold their effects. */
export function keepTakeovers(project: Project, overlaps: ReadonlyMap<string, number>): void {
  const clips = byId(project.layers);
  const wanted = new Map<string, Layer>();
  for (const [id, overlap] of overlaps) {
    const clip = clips.get(id);
    const from = clips.get(clip?.transitionIn?.from ?? '');
    if (!clip || !from) continue;
    const way = joinedSpan(project, from).end - overlap - clipStart(clip);
    if (Math.abs(way) <= SAME_TIME) continue;
    for (const part of project.layers) {
      if (part === clip || part.partOf?.clip === id) wanted.set(part.id, movedBy(part, way));
    }
  }
  if (wanted.size) giveTimes(project, wanted);
}
