/**
 * An agent may write another speed into a film, and leave its length: then the film shows more or less, but nobody has trimmed it. Where the
 * person has given it a speed of their own, all of it plays at that, and the agent's can be chosen.
 */
import { TIMES, timesOf } from '../../clips/clip-times.ts';
import { clipStart } from '../../clips/clips.ts';
import { conflictAt } from '../../document/project-merge.ts';
import type { Conflict, Layer, Project } from '../../records/project.ts';
import { movedTo } from '../given-times.ts';
import { isSameDelta, isUnmoved, speedOf } from '../joined-times.ts';
import { clipsById, type Sides, timedCopy } from '../sides.ts';

/** Takes such speeds back, and gives the clips as they were written. */
export function leaveWrittenSpeeds([base, local, remote]: Sides): Layer[] {
  const [mine, theirs] = clipsById([local, remote]);
  return base.layers.flatMap((clip) => {
    const [own, other] = [mine.get(clip.id), theirs.get(clip.id)];
    if (!clip.video || !own?.video || !other?.video || isUnmoved(clip, other)) return [];
    const [was, pace, written] = [clip, own, other].map(speedOf) as [number, number, number];
    const areApart = ![pace - was, written - was, written - pace].some((by) => isSameDelta(by, 0));
    const unpaced = { ...other, video: { ...other.video, speed: was } };
    const isAlone = isUnmoved(movedTo(clip, clipStart(other)), unpaced);
    if (!areApart || !isAlone) return [];
    const asWritten = timedCopy(other);
    other.video = unpaced.video;
    return [asWritten];
  });
}

export function disputeWrittenSpeeds(
  { layers }: Project,
  written: readonly Layer[],
  conflicts: Conflict[],
): void {
  for (const clip of written) {
    const now = layers.find(({ id }) => id === clip.id);
    if (!now) continue;
    const values = { base: undefined, local: timesOf(now), remote: timesOf(movedTo(clip, clipStart(now))) };
    const conflict = conflictAt(['layers', clip.id, TIMES], values);
    // Where both have moved it, too, there is one choice of its times.
    if (conflicts.every(({ key }) => key !== conflict.key)) conflicts.push(conflict);
  }
}
