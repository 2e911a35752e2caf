/**
 * Both may have deleted the same clips, and closed their gaps. Then those are gone from the film that both have begun with: what is left to be
 * merged is what else was done.
 */
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import { removeClips } from '../edits/remove-clips.ts';
import { rippleShifts, shiftClips } from '../edits/ripple.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { contentEdges } from './followed-ends.ts';
import { isSameDelta } from './joined-times.ts';
import { clipsById, type Sides } from './sides.ts';

export function shareGaps([base, ...sides]: Sides): void {
  const [before, mine, theirs] = clipsById([base, ...sides]);
  const isGone = (clip: Layer) =>
    !clip.groupId &&
    !mine.has(clip.id) &&
    !theirs.has(clip.id) &&
    !sides.some((side) => isPartLeft(clip, before, side));
  // What was deleted before a clip is no longer between that and the one before.
  for (const clip of base.layers.filter(isGone).sort((a, b) => clipStart(b) - clipStart(a))) {
    const next = nextOf(clip, base);
    const open = next && openBefore(next, base);
    const isClosed = [mine, theirs].every((clips, index) =>
      isSameDelta(openBefore(clips.get(next?.id ?? ''), sides[index]!), open ?? 0),
    );
    if (!isClosed) continue;
    shiftClips(base, rippleShifts(base, [clip.id]));
    removeClips(base, [clip.id]);
  }
}

/**
 * Whether one side still shows something of a clip that it has deleted: it may have undone a cut, and of what it has cut since it may have left a
 * part. `before` are the clips from which it began.
 */
export function isPartLeft(clip: Layer, before: ReadonlyMap<string, Layer>, { layers }: Project): boolean {
  const [start, end] = contentEdges(clip);
  return layers.some((other) => {
    if (other.id === clip.id) return false;
    const isNew = !before.has(other.id);
    // Agents go on with a film in a clip that names nothing but its file.
    const isOfFilm = isNew && clip.video !== undefined && other.src === clip.src;
    if (familyOf(other) !== familyOf(clip) && !isOfFilm) return false;
    const [from, to] = contentEdges(other);
    return from < (isNew ? end - SAME_TIME : start + SAME_TIME) && to > start + SAME_TIME;
  });
}

const isBeside = (clip: Layer, other: Layer) =>
  other !== clip && !other.groupId && clipTrackId(other) === clipTrackId(clip);

function nextOf(clip: Layer, { layers }: Project): Layer | undefined {
  const later = layers.filter((other) => isBeside(clip, other) && clipStart(other) >= clipStart(clip));
  return later.sort((a, b) => clipStart(a) - clipStart(b))[0];
}

/** How many seconds are free before a clip on its track. */
function openBefore(clip: Layer | undefined, project: Project): number {
  if (!clip || clip.groupId) return Number.NaN;
  const earlier = project.layers.filter(
    (other) => isBeside(clip, other) && clipStart(other) < clipStart(clip) - SAME_TIME,
  );
  return clipStart(clip) - Math.max(0, ...earlier.map((other) => clipEnd(other, projectSeconds(project))));
}
