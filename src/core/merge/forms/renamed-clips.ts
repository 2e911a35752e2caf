/**
 * Who writes a document anew may give its clips other ids. What one side has deleted, and has put there again, is one clip, on which the other side
 * may have worked: all copies call it as that side does.
 */
import { isGroup } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import type { Layer } from '../../records/project.ts';
import { renameClip } from '../cuts/make-cut.ts';
import { bothWays, clipsById, type Sides } from '../sides.ts';

export function shareNames([base, ...sides]: Sides): void {
  for (const [side, other] of bothWays(sides)) {
    const [before, now, theirs] = clipsById([base, side, other]);
    const isGone = (clip: Layer) => isWhole(clip) && !now.has(clip.id) && theirs.has(clip.id);
    const gone = new Set(base.layers.filter(isGone));
    const isNew = (clip: Layer) => isWhole(clip) && !before.has(clip.id) && !theirs.has(clip.id);
    for (const clip of gone.size ? side.layers.filter(isNew) : []) {
      const old = [...gone].find((one) => projectEqual(shownBy(one), shownBy(clip)));
      if (!old) continue;
      gone.delete(old);
      const { id } = old;
      for (const copy of [base, other]) renameClip(copy, id, clip.id);
    }
  }
}

const isWhole = (clip: Layer) => !clip.partOf && !isGroup(clip);

/** What a clip shows, and when, on whichever track. On another canvas letters have another size. */
const shownBy = ({ src, text, shape, video, timing, groupId }: Layer): object => ({
  ...{ src: text ? undefined : src, words: text?.content },
  ...{ shape, video, timing, groupId },
});
