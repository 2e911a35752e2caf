/**
 * Edits round to whole frames. So all copies have the old frame rate until they are merged: then what is done in all of them again comes
 * out the same, and the film gets its new frame rate last.
 */
import { inFrames, projectSeconds } from '../clips/time-span.ts';
import { conflictAt } from '../document/project-merge.ts';
import type { Conflict, Project } from '../records/project.ts';
import type { Sides } from './sides.ts';

type FrameRates = readonly [base: number, local: number, remote: number];

export function holdFrameRate(sides: Sides): FrameRates {
  const rates = sides.map(({ fps }) => fps) as unknown as FrameRates;
  for (const side of sides) {
    // No length is rounded twice.
    if (side.fps !== rates[0])
      Object.assign(side, { fps: rates[0], durationInFrames: projectSeconds(side) * rates[0] });
  }
  return rates;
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
