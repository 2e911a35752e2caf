/**
 * Agents cut a film by ending it earlier, and adding its file again from behind that: the new clip is a part of it like those that the
 * editor cuts off, so that the other side's work reaches it. Returns those, for the time of the merge.
 */
import { clipContent, contentStart } from '../clips/content.ts';
import { projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import type { Layer } from '../records/project.ts';
import { familyOf, isHeld } from './cuts-since.ts';
import { byId, type Sides } from './sides.ts';

export function noteParts([base, ...others]: Sides): ReadonlySet<string> {
  const before = byId(base.layers);
  const noted = new Set<string>();
  for (const side of others) {
    const now = byId(side.layers);
    const isNew = (clip: Layer) => !before.has(clip.id) && !clip.partOf && isPlaying(clip);
    for (const part of side.layers.filter(isNew)) {
      const from = contentStart(part);
      const whole = base.layers.find((clip) => {
        const left = now.get(clip.id);
        if (!left || clip.src !== part.src || clip.groupId !== part.groupId || !isPlaying(clip)) return false;
        const { start, end } = clipContent(clip, projectSeconds(base));
        const isShown = start < from - SAME_TIME && end > from + SAME_TIME;
        return isShown && clipContent(left, projectSeconds(side)).end < from + SAME_TIME;
      });
      if (!whole) continue;
      part.partOf = { clip: familyOf(whole), from };
      noted.add(part.id);
    }
  }
  return noted;
}

/** No film can be cut of which the document doesn't say how long it is. */
const isPlaying = (clip: Layer) => Boolean(clip.video?.duration) && !clip.video!.loop && !isHeld(clip);
