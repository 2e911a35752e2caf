/**
 * Who moves clips back to the one before them closes the gap there: then none is left, also where the other side has put something into
 * the film and the gap has got longer.
 */
import { clipEnd, clipStart, clipsByTrack } from '../clips/clips.ts';
import { projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import type { Layer, Project } from '../records/project.ts';
import { byId } from './sides.ts';

/** How far what follows has moved, and how far it would have in the other side's film. Seconds. */
export interface Closed {
  way: number;
  others: number;
}

/** By the clips of the base that one side has moved so. */
export function closedGaps(base: Project, side: Project, other: Project): Map<string, Closed> {
  const [before, now, theirs] = [base, side, other].map(gapsIn);
  const moved = byId(side.layers);
  const closed = new Map<string, Closed>();
  for (const clips of tracksOf(base)) {
    let sum: Closed = { way: 0, others: 0 };
    for (const clip of clips) {
      const [was, is] = [before!.get(clip.id)!, now!.get(clip.id)];
      const isClosed = is !== undefined && Math.abs(is) < SAME_TIME && was > SAME_TIME;
      if (isClosed && clipStart(moved.get(clip.id)!) < clipStart(clip))
        sum = { way: sum.way - was, others: sum.others - (theirs!.get(clip.id) ?? was) };
      if (sum.way) closed.set(clip.id, sum);
    }
  }
  return closed;
}

/** What lies on each track outside of groups, in the order of time. */
const tracksOf = ({ layers }: Project): Layer[][] =>
  [...clipsByTrack(layers.filter(({ groupId }) => !groupId)).values()].map((clips) =>
    clips.sort((a, b) => clipStart(a) - clipStart(b)),
  );

/** How much time is free before each clip. */
function gapsIn(project: Project): Map<string, number> {
  const gaps = new Map<string, number>();
  for (const clips of tracksOf(project)) {
    let end = 0;
    for (const clip of clips) {
      gaps.set(clip.id, clipStart(clip) - end);
      end = Math.max(end, clipEnd(clip, projectSeconds(project)));
    }
  }
  return gaps;
}
