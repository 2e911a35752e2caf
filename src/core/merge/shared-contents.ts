/** What a clip shows, where both sides have given it something else. */
import { clone } from '../base/clone.ts';
import { conflictAt } from '../document/project-merge.ts';
import type { Conflict, Layer, VideoSettings } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { bothWays, byId, clipsById, type Sides } from './sides.ts';

/** A file with its size and its stretch, words, or a shape: halves of two of them make no clip. */
const CONTENT = [
  ...(['src', 'originalSrc', 'dimensions', 'poster', 'alphaSelection', 'sprite'] as const),
  ...(['video', 'text', 'shape'] as const),
];

/** Texts and shapes have pictures that follow from them. */
const contentOf = ({ text, shape, src }: Layer) => (text && 'text') || (shape && 'shape') || src;

/**
 * Another file plays from its beginning unless somebody says otherwise, which looks like a trim. So the clip begins there in all copies,
 * and what the other side has trimmed besides counts from that.
 */
export function shareStretches([base, local, remote]: Sides): void {
  for (const [own, other] of bothWays([local, remote])) {
    const now = byId(own.layers);
    for (const film of base.layers) {
      const next = now.get(film.id);
      if (!film.video || !next?.video || next.src === film.src || next.video.freeze !== undefined) continue;
      const parts = other.layers.filter((clip) => familyOf(clip) === film.id);
      const clips = [film, ...parts.filter(({ src, video }) => video && src === film.src)];
      const shift = (next.video.start ?? 0) - (film.video.start ?? 0);
      const isWhole = next.video.end === undefined;
      if (clips.some(({ video }) => (video!.start ?? 0) + shift < 0)) continue;
      for (const clip of clips) {
        const { start = 0, end, ...video } = clip.video!;
        clip.video = {
          ...video,
          start: start + shift,
          ...(!isWhole && end && { end: end + shift }),
        } as VideoSettings;
        if (clip.partOf) clip.partOf = { ...clip.partOf, from: clip.partOf.from + shift };
      }
      next.video = { ...next.video, start: next.video.start ?? 0 };
    }
  }
}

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
