/**
 * Edits round to whole frames. So all copies have the old frame rate until they are merged: then what is done in all of them again comes
 * out the same, and the film gets its new frame rate last.
 */
import { inFrames, projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import { conflictAt } from '../document/project-merge.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Conflict, Project } from '../records/project.ts';
import { isUnmoved } from './joined-times.ts';
import { clipsById, lanesOf, type Sides } from './sides.ts';

type FrameRates = readonly [base: number, local: number, remote: number];

export function holdFrameRate(sides: Sides): FrameRates {
  const [base] = sides;
  const rates = sides.map(({ fps }) => fps) as unknown as FrameRates;
  for (const side of sides) {
    if (side.fps === base.fps) continue;
    leaveEffects(side, base);
    // No length is rounded twice.
    Object.assign(side, { fps: base.fps, durationInFrames: projectSeconds(side) * base.fps });
  }
  return rates;
}

/** The editor rounds the times of effects to the frames of a project that it opens: nobody has moved them with that. */
function leaveEffects(side: Project, base: Project): void {
  const rangesIn = (project: Project) => lanesOf(project).flatMap(({ effects }) => effects);
  const nameOf = ({ clipId, id }: EffectSegment) => `${clipId} ${id}`;
  const before = new Map(rangesIn(base).map((range) => [nameOf(range), range]));
  const isRounded = (time: number | null, was: number | null) =>
    time === was || Math.abs((time ?? Infinity) - (was ?? Infinity)) < 0.5 / side.fps + SAME_TIME;
  const [clips, now] = clipsById([base, side]);
  const isThere = ({ clipId }: EffectSegment) => {
    const [was, is] = [clips, now].map((known) => known.get(clipId!));
    return was && is && isUnmoved(was, is);
  };
  for (const range of rangesIn(side)) {
    const old = before.get(nameOf(range));
    if (old && isThere(old) && isRounded(range.start, old.start) && isRounded(range.end, old.end))
      Object.assign(range, { start: old.start, end: old.end });
  }
}

export function giveFrameRate(
  project: Project,
  [base, local, remote]: FrameRates,
  conflicts: Conflict[],
): void {
  setFrameRate(project, local === base ? remote : local);
  if (local !== base && remote !== base && local !== remote)
    conflicts.push(conflictAt(['fps'], { base, local, remote }));
}

/** The project stays as long. */
export function setFrameRate(project: Project, fps: number): void {
  Object.assign(project, { fps, durationInFrames: Math.ceil(inFrames(projectSeconds(project), fps)) });
}
