/**
 * Who writes a document anew may give its clips other ids. What one side has deleted, and has put there again, is one clip, on which the other side
 * may have worked: all copies call it as that side does.
 */
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { isGroup } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import type { Layer } from '../../records/project.ts';
import { renameClip } from '../cuts/make-cut.ts';
import { isSameDelta } from '../joined-times.ts';
import { bothWays, clipsById, type Sides } from '../sides.ts';

export function shareNames([base, ...sides]: Sides): void {
  for (const [side, other] of bothWays(sides)) {
    const [before, now, theirs] = clipsById([base, side, other]);
    const isGone = (clip: Layer) => isWhole(clip) && !now.has(clip.id) && theirs.has(clip.id);
    const gone = new Set(base.layers.filter(isGone));
    const isNew = (clip: Layer) => isWhole(clip) && !before.has(clip.id) && !theirs.has(clip.id);
    const added = gone.size ? side.layers.filter(isNew) : [];
    for (const clip of added) {
      const alike = [...gone].filter((one) => isLike(one, clip));
      // It may have moved since, if nothing else shows the same for as long. A copy lies right behind its clip.
      const isOnly =
        alike.length === 1 &&
        added.filter((one) => isLike(one, clip)).length === 1 &&
        !isSameDelta(clipStart(clip), clipEnd(alike[0]!));
      const old = isOnly ? alike[0] : alike.find((one) => projectEqual(one.timing, clip.timing));
      if (!old) continue;
      gone.delete(old);
      const { id } = old;
      for (const copy of [base, other]) renameClip(copy, id, clip.id);
    }
  }
}

const isWhole = (clip: Layer) => !clip.partOf && !isGroup(clip);

/** Whether two clips show the same for as long, on whichever track. */
const isLike = (a: Layer, b: Layer) =>
  isSameDelta(clipEnd(a) - clipStart(a), clipEnd(b) - clipStart(b)) && projectEqual(shownBy(a), shownBy(b));

/** On another canvas letters have another size. */
const shownBy = ({ src, text, shape, video, groupId }: Layer): object => ({
  ...{ src: text ? undefined : src, words: text?.content },
  ...{ shape, video, groupId },
});
