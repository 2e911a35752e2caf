/**
 * Edits round to whole frames. So all copies have one frame rate until they are merged: then what is done in all of them again comes out the
 * same, and the film gets its new frame rate last. It is the highest one, at which no clip is shorter than a frame.
 */
import { frameTime, inFrames, projectSeconds, SAME_TIME } from '../../clips/time-span.ts';
import { conflictAt } from '../../document/project-merge.ts';
import { sameTiming } from '../../edits/groups/fit-groups.ts';
import { atOtherRate } from '../../edits/other-frame-rate.ts';
import type { Conflict, Project } from '../../records/project.ts';
import { isUnmoved, timeIn, timesIn } from '../joined-times.ts';
import { byId, clipsById, rangesIn, type Sides } from '../sides.ts';

type FrameRates = readonly [base: number, local: number, remote: number];

export function holdFrameRate(sides: Sides): FrameRates {
  const [base] = sides;
  const rates = sides.map(({ fps }) => fps) as unknown as FrameRates;
  const fps = Math.max(...rates);
  for (const side of sides.slice(1)) {
    if (side.fps === base.fps) continue;
    leaveEnds(side, base);
    leaveEffects(side, base);
  }
  for (const side of sides) {
    // No length is rounded twice.
    if (side.fps !== fps) Object.assign(side, { fps, durationInFrames: projectSeconds(side) * fps });
  }
  return rates;
}

/** Clips that only end with others at the new rate end as they did: nobody has trimmed them. */
function leaveEnds(side: Project, base: Project): void {
  const [before, fitted] = [byId(base.layers), byId(atOtherRate(base, base.fps).layers)];
  for (const clip of side.layers) {
    const old = before.get(clip.id);
    if (old?.timing && sameTiming(clip, fitted.get(clip.id)!)) clip.timing = { ...old.timing };
  }
}

/**
 * The editor rounds the times of effects to the frames of a project that it opens, or in which a clip gets another speed: nobody has moved them
 * with that. They lie as they would at the old frame rate.
 */
function leaveEffects(side: Project, base: Project): void {
  const before = new Map(rangesIn(base).map(({ owner, range }) => [`${owner} ${range.id}`, range]));
  const [clips, now] = clipsById([base, side]);
  /** When a moment plays at which the clip played something in the base. */
  const timesFor = (id: string): ((time: number) => number) | undefined => {
    const [was, is] = [clips.get(id), now.get(id)];
    if (!was || !is) return undefined;
    if (isUnmoved(was, is)) return (time) => time;
    const [old, own] = [timesIn(was, base), timesIn(is, side)];
    if (old.rate === own.rate) return undefined;
    const contentAt = (time: number) => old.from + (time - old.span.start) * old.rate;
    return (time) => frameTime(timeIn(own, contentAt(time)), base.fps);
  };
  for (const { owner, range } of rangesIn(side)) {
    const old = before.get(`${owner} ${range.id}`);
    const timeOf = old && timesFor(owner);
    if (!timeOf) continue;
    const [start, end] = [timeOf(old.start), old.end === null ? null : timeOf(old.end)];
    const slack = (start === old.start ? 0.5 : 1) / side.fps + SAME_TIME;
    const isRounded = (time: number | null, other: number | null) =>
      time === other || Math.abs((time ?? Infinity) - (other ?? Infinity)) < slack;
    if (isRounded(range.start, start) && isRounded(range.end, end)) Object.assign(range, { start, end });
  }
}

export function giveFrameRate(
  project: Project,
  [base, local, remote]: FrameRates,
  conflicts: Conflict[],
): void {
  setFrameRate(project, local === base ? remote : local, base);
  if (local !== base && remote !== base && local !== remote)
    conflicts.push(conflictAt(['fps'], { base, local, remote }));
}

/** The project stays as long, and what ended on the same frame at the rate `before` goes on doing so. */
export function setFrameRate(project: Project, fps: number, before = project.fps): void {
  Object.assign(project, { fps, durationInFrames: Math.ceil(inFrames(projectSeconds(project), fps)) });
  if (fps !== before) Object.assign(project, atOtherRate(project, before));
}
