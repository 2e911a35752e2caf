/**
 * Which part of its file plays in the time of a film is a value of its own. So where one side has slipped a film, and the other one has cut it, it plays
 * the same in all copies until the end. Then all that is left of it shows a part that lies as much later in the file.
 */
import type { Conflict, Layer, Project } from '../../records/project.ts';
import { familyOf, isHeld, partsSince } from '../cuts/cuts-since.ts';
import { exactly } from '../given-times.ts';
import { slipOf, timesIn } from '../joined-times.ts';
import { forEachClip } from '../kept-clips.ts';
import { bothWays, clipsById, type Sides } from '../sides.ts';

/** How many seconds of its file later each clip plays. */
type Slips = ReadonlyMap<string, number>;

/** To be called once films play forwards, and all parts tell what they were cut from. */
export function holdSlips([base, ...edited]: Sides): Slips {
  const slips = new Map<string, number>();
  for (const [side, other] of bothWays(edited)) {
    const parts = partsSince(base, other);
    const cut = new Set(parts.map(familyOf));
    const [now, there] = clipsById([side, other]);
    for (const clip of cut.size ? base.layers : []) {
      const slipped = cut.has(familyOf(clip)) ? now.get(clip.id) : undefined;
      const by = slipped && !isHeld(clip) ? slipOf(timesIn(clip, base), timesIn(slipped, side)) : 0;
      if (!by) continue;
      const { start, end } = clip.video!;
      const isOf = (part: Layer) =>
        familyOf(part) === familyOf(clip) && part.partOf!.from > start && part.partOf!.from < end;
      const pieces = [there.get(clip.id) ?? clip, ...parts.filter(isOf)];
      // Drawn out since, it may have no such part in its file.
      const isInFile = ({ video }: Layer) => video!.start + by >= 0 && video!.end + by <= video!.duration;
      if (!pieces.every(isInFile)) continue;
      Object.assign(slipped!.video!, { start, end });
      for (const { id } of pieces) slips.set(id, by);
    }
  }
  return slips;
}

/** To be called when all is merged. Changes the project, and what somebody chooses. */
export function playSlipped(project: Project, slips: Slips, conflicts: readonly Conflict[]): void {
  if (!slips.size) return;
  const done = new Set<object>();
  forEachClip(project, conflicts, (clip, video = clip?.video) => {
    const by = slips.get(clip?.id ?? '');
    if (!by || !video || done.has(video)) return;
    done.add(video);
    for (const field of ['start', 'end', 'freeze'] as const)
      if (video[field] !== undefined) video[field] = exactly(video[field] + by);
    const { partOf } = clip!;
    if (partOf && video === clip!.video) clip!.partOf = { ...partOf, from: exactly(partOf.from + by) };
  });
}
