/** What a clip shows, where both sides have given it something else. */
import { clone } from '../base/clone.ts';
import { conflictAt } from '../document/project-merge.ts';
import type { Conflict, Layer } from '../records/project.ts';
import { clipsById, type Sides } from './sides.ts';

/** A file with its size and its stretch, words, or a shape: halves of two of them make no clip. */
const CONTENT = [
  ...(['src', 'originalSrc', 'dimensions', 'poster', 'alphaSelection', 'sprite'] as const),
  ...(['video', 'text', 'shape'] as const),
];

/** Texts and shapes have pictures that follow from them. */
const contentOf = ({ text, shape, src }: Layer) => (text && 'text') || (shape && 'shape') || src;

/** The person's side is in both copies where each has given a clip something else to show, and the other one is named. */
export function shareContents([base, local, remote]: Sides, conflicts: Conflict[]): void {
  const [before, theirs] = clipsById([base, remote]);
  for (const clip of local.layers) {
    const [old, other] = [before.get(clip.id), theirs.get(clip.id)];
    if (!old || !other || new Set([old, clip, other].map(contentOf)).size < 3) continue;
    conflicts.push(conflictAt(['layers', clip.id], clone({ base: old, local: clip, remote: other })));
    for (const field of CONTENT) {
      if (clip[field] === undefined) delete other[field];
      else Object.assign(other, { [field]: clone(clip[field]) });
    }
  }
}
