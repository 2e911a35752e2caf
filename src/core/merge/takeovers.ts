/** A clip that takes over from another one begins where that is about to end, also when the other side has made it end elsewhere. */
import { clipStart } from '../clips/clips.ts';
import { SAME_TIME, timeRange } from '../clips/time-span.ts';
import { projectEqual } from '../document/project-merge.ts';
import { joinedSpan } from '../effects/transition.ts';
import type { Layer, Project } from '../records/project.ts';
import { giveTimes } from './given-times.ts';
import { timesIn, wayOf } from './joined-times.ts';
import { byId } from './sides.ts';

interface Takeover {
  id: string;
  /** How long the two clips overlap, in seconds. */
  overlap: number;
  /** How far the clip has moved for this, with what the other side has cut off it since. */
  way: number;
  parts: ReadonlySet<string>;
}

/** Those that one side has set. */
export function takeoversSince(base: Project, side: Project): Takeover[] {
  const [before, clips] = [byId(base.layers), byId(side.layers)];
  return side.layers.flatMap((clip) => {
    const { id, transitionIn } = clip;
    const from = clips.get(transitionIn?.from ?? '');
    const old = before.get(id);
    if (!from || projectEqual(old?.transitionIn, transitionIn)) return [];
    const way = old ? wayOf(timesIn(old, base), timesIn(clip, side)) : 0;
    return [{ id, overlap: joinedSpan(side, from).end - clipStart(clip), way, parts: new Set<string>() }];
  });
}

/** Takes back that clips have moved for this: they will do so again. `own` are the clips that the side had before cuts were shared. */
export function dropTakeovers(
  side: Project,
  takeovers: readonly Takeover[],
  own: ReadonlySet<string>,
): Takeover[] {
  return takeovers.map((takeover) => {
    const isPart = ({ id, partOf }: Layer) =>
      id === takeover.id || (partOf?.clip === takeover.id && !own.has(id));
    const parts = new Set(side.layers.filter(isPart).map(({ id }) => id));
    move(side, parts, -takeover.way);
    return { ...takeover, parts };
  });
}

/** Changes the merged project, in which clips hold their effects. */
export function keepTakeovers(project: Project, takeovers: readonly Takeover[]): void {
  for (const { id, overlap, way, parts } of takeovers) {
    const clips = byId(project.layers);
    const clip = clips.get(id);
    const from = clips.get(clip?.transitionIn?.from ?? '');
    if (!clip) continue;
    const start = clipStart(clip);
    // Without the earlier clip it may lie at the beginning, where only groups hold clips that begin sooner.
    const back = clip.groupId ? way : Math.max(way, -start);
    const next = from && joinedSpan(project, from).end - overlap;
    const isGone = next === undefined || (next < 0 && !clip.groupId);
    move(project, parts, isGone ? back : next - start);
  }
}

function move(project: Project, ids: ReadonlySet<string>, way: number): void {
  if (Math.abs(way) <= SAME_TIME) return;
  const moved = project.layers.flatMap((clip): [string, Layer][] => {
    if (!ids.has(clip.id) || !clip.timing) return [];
    const { start, end } = clip.timing;
    return [[clip.id, { ...clip, timing: timeRange(start + way, end && end + way) }]];
  });
  giveTimes(project, new Map(moved));
}
