/**
 * Both may have put the same clips before the film. Then those are there in the film that both have begun with, too: what is left to be merged is
 * what else was done.
 */
import { clone } from '../base/clone.ts';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { SAME_TIME, timeRange } from '../clips/time-span.ts';
import { projectEqual } from '../document/project-merge.ts';
import { shiftClips } from '../edits/ripple.ts';
import type { Layer } from '../records/project.ts';
import { isSameDelta } from './joined-times.ts';
import { clipsById, type Sides } from './sides.ts';

const lengthOf = (clip: Layer) => clipEnd(clip) - clipStart(clip);
const startOf = (clips: readonly Layer[]) => Math.min(...clips.map(clipStart));

/** Whether a clip shows the same for as long, whenever that is. */
const isSame = (clip: Layer, twin: Layer | undefined) =>
  twin !== undefined &&
  isSameDelta(lengthOf(clip), lengthOf(twin)) &&
  projectEqual({ ...clip, timing: null }, { ...twin, timing: null });

export function shareBeginnings([base, ...sides]: Sides): void {
  const [before, mine, theirs] = clipsById([base, ...sides]);
  const added = sides[0].layers.filter(
    (clip) => !before.has(clip.id) && !clip.groupId && isSame(clip, theirs.get(clip.id)),
  );
  if (!added.length) return;
  const length = Math.max(...added.map(clipEnd)) - startOf(added);
  const begin = startOf(base.layers);
  const isBefore = [mine, theirs].every((clips, index) => {
    const own = added.map(({ id }) => clips.get(id)!);
    const rest = startOf(sides[index]!.layers.filter(({ id, groupId }) => !groupId && before.has(id)));
    return rest > Math.max(...own.map(clipEnd)) - SAME_TIME && rest - begin > length - SAME_TIME;
  });
  if (!isBefore) return;
  const hasMoved = (clip: Layer) =>
    [mine, theirs].some((clips) => !isSameDelta(clipStart(clips.get(clip.id) ?? clip), clipStart(clip)));
  const later = base.layers.filter((clip) => !clip.groupId && hasMoved(clip));
  shiftClips(
    base,
    later.map((clip) => ({ clip, delta: length })),
  );
  const delta = startOf(added) - begin;
  for (const clip of added) {
    const start = clipStart(clip) - delta;
    base.layers.push({ ...clone(clip), timing: timeRange(start, start + lengthOf(clip)) });
  }
}
