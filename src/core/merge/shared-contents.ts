/** What a clip shows, where both sides have given it something else. */
import { clone } from '../base/clone.ts';
import { conflictAt } from '../document/project-merge.ts';
import type { TimeRange } from '../records/effects.ts';
import type { Conflict, Layer, Project } from '../records/project.ts';
import type { Film } from './forms/played-files.ts';
import type { Still } from './forms/replaced-stills.ts';
import { giveTimes } from './given-times.ts';
import { byId, clipsById, type Sides } from './sides.ts';

/** A file with its size and its stretch, words, or a shape: halves of two of them make no clip. */
const CONTENT = [
  ...([
    'name',
    'autoName',
    'src',
    'originalSrc',
    'dimensions',
    'poster',
    'alphaSelection',
    'sprite',
  ] as const),
  ...(['video', 'plays', 'shows', 'text', 'shape'] as const),
];

/** Texts and shapes have pictures that follow from them. */
const contentOf = ({ text, shape, shows, src }: Still) =>
  (text && 'text') || (shape && 'shape') || (shows?.src ?? src);

function areApart(...clips: readonly [Layer, Layer, Layer]): boolean {
  const [old, own, other] = clips.map(contentOf);
  return old !== own && old !== other && own !== other;
}

/** The person's side is in both copies where each has given a clip something else to show, and the other one is named. */
export function shareContents([base, local, remote]: Sides): Conflict[] {
  const [before, theirs] = clipsById([base, remote]);
  return local.layers.flatMap((clip) => {
    const [old, other] = [before.get(clip.id), theirs.get(clip.id)];
    if (!old || !other || !areApart(old, clip, other)) return [];
    const conflict = conflictAt(['layers', clip.id], clone({ base: old, local: clip, remote: other }));
    showLike(other, clip);
    if (clip.video) other.timing = lengthLike(other, clip);
    return [conflict];
  });
}

function showLike(clip: Partial<Film & Still>, other: Partial<Film & Still>): void {
  for (const field of CONTENT) {
    if (other[field] === undefined) delete clip[field];
    else Object.assign(clip, { [field]: clone(other[field]) });
  }
}

/** Films last as long as their files. */
function lengthLike({ timing }: Layer, other: Layer): TimeRange {
  const { start, end } = other.timing!;
  return { ...timing!, end: end === null ? null : timing!.start + end - start };
}

/** Whoever chooses what the other side shows keeps all else that was done to the clip. To be called while clips hold their effects. */
export function keepAllElse(project: Project, contents: readonly Conflict[]): void {
  const merged = byId(contents.length ? project.layers : []);
  for (const conflict of contents) {
    const [clip, other] = [merged.get(conflict.path[1]!), conflict.remote as Layer];
    if (!clip) continue;
    const chosen = clone(clip);
    showLike(chosen, other);
    if (other.video) {
      const layers = project.layers.map((layer) => (layer === clip ? chosen : layer));
      const like = { ...chosen, timing: lengthLike(chosen, other) };
      giveTimes({ ...project, layers }, new Map([[chosen.id, like]]));
    }
    conflict.remote = chosen;
  }
}
