/**
 * Who moves clips back to the one before them closes the gap there: then none is left, also where the other side has put something into
 * the film and the gap has got longer.
 */
import { clipEnd, clipStart, clipsByTrack } from '../clips/clips.ts';
import { projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import type { Layer, Project } from '../records/project.ts';
import { isUnmoved } from './joined-times.ts';
import { sumOf } from './pushes.ts';
import type { Room } from './rooms.ts';
import { byId } from './sides.ts';

/** How far what follows has moved, and how far it would have in the other side's film. Seconds. */
export interface Closed {
  delta: number;
  others: number;
}

/** By the clips of the base that one side has moved so, before or after it has put something into the film. */
export function closedGaps(
  base: Project,
  [side, rooms]: readonly [Project, readonly Room[]],
  other: Project,
): Map<string, Closed> {
  const closed = new Map<string, Closed>();
  if (isLeft(base, side)) return closed;
  const [before, now, theirs] = [gapsIn(base), gapsIn(side, rooms), gapsIn(other)];
  for (const clips of tracksOf(base)) {
    let sum: Closed = { delta: 0, others: 0 };
    for (const clip of clips) {
      const [was, is] = [before.get(clip.id)!, now.get(clip.id)];
      if (is !== undefined && Math.abs(is) < SAME_TIME && was > SAME_TIME)
        sum = { delta: sum.delta - was, others: sum.others - (theirs.get(clip.id) ?? was) };
      if (sum.delta) closed.set(clip.id, sum);
    }
  }
  return closed;
}

/** Whether all clips lie where they did. */
function isLeft(base: Project, side: Project): boolean {
  const now = byId(side.layers);
  const isSame = (clip: Layer) => {
    const next = now.get(clip.id);
    return (
      next?.id === clip.id &&
      next.trackId === clip.trackId &&
      next.groupId === clip.groupId &&
      isUnmoved(clip, next)
    );
  };
  return base.layers.length === side.layers.length && base.layers.every(isSame);
}

/** What lies on each track outside of groups, in the order of time. */
const tracksOf = ({ layers }: Project): Layer[][] =>
  [...clipsByTrack(layers.filter(({ groupId }) => !groupId)).values()].map((clips) =>
    clips.sort((a, b) => clipStart(a) - clipStart(b)),
  );

/** How much time is free before each clip, apart from what new ones have needed. */
function gapsIn(project: Project, rooms: readonly Room[] = []): Map<string, number> {
  const gaps = new Map<string, number>();
  const brought = new Set(rooms.map(({ id }) => id));
  for (const clips of tracksOf(project)) {
    let end = 0;
    for (const clip of clips) {
      if (brought.has(clip.id)) continue;
      const moved = rooms.length ? sumOf(rooms.filter((room) => room.start < clipStart(clip))) : 0;
      gaps.set(clip.id, clipStart(clip) - moved - end);
      end = Math.max(end, clipEnd(clip, projectSeconds(project)) - moved);
    }
  }
  return gaps;
}
