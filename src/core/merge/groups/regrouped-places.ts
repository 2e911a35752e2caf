/** Where clips stand that one side has put into another group, or taken out of one, while the other side has moved them on the canvas. */
import { canvasConfig } from '../../clips/canvas.ts';
import { isAudioSource } from '../../clips/playback.ts';
import { isGroup } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import { keptPlace, withStages } from '../../edits/groups/kept-places.ts';
import { completePlacement } from '../../edits/reframe.ts';
import type { Layer, Placement, Project } from '../../records/project.ts';
import { bothWays, byId, clipsById, type Sides } from '../sides.ts';

/** Rounded, places differ by less. */
const SAME_PLACE = 1e-6;

const isNear = (a: unknown, b: unknown) => a === b || Math.abs(Number(a) - Number(b)) < SAME_PLACE;

/** A clip keeps its place on the canvas in its new group. So it does in the other copies, which then differ by what was done besides. */
export function restageClips([base, local, remote]: Sides): void {
  const before = byId(base.layers);
  for (const [side, other] of bothWays([local, remote])) {
    const [now, theirs] = clipsById([side, other]);
    const moved = side.layers.filter((clip) => {
      const [old, also] = [before.get(clip.id), theirs.get(clip.id)];
      const isRegrouped = old && also && clip.groupId !== old.groupId && also.groupId === old.groupId;
      return isRegrouped && !isAudioSource(clip.src) && !projectEqual(also.placement, old.placement);
    });
    if (!moved.length) continue;
    const [was, is, there] = [base, side, withGroupsOf(side, base, other)].map(withStages) as [
      Project,
      Project,
      Project,
    ];
    for (const { id } of moved) {
      const [old, clip, also] = [before, now, theirs].map((clips) => clips.get(id)) as [Layer, Layer, Layer];
      const kept = keptPlace([was, is], [old, clip])?.placement;
      const wanted = keptPlace([was, there], [old, clip], also)?.placement;
      // Otherwise it was moved after that, in the group.
      if (!kept || !wanted || !isSamePlace(kept, completePlacement(clip, canvasConfig(is)))) continue;
      const changed = Object.entries(wanted).filter(([key, value]) => !isNear(value, Reflect.get(kept, key)));
      old.placement = clip.placement;
      also.placement = { ...clip.placement, ...Object.fromEntries(changed) };
    }
  }
}

/** A copy whose groups stand where the other side has moved them: a clip that it has moved as well isn't to go along with them, too. */
function withGroupsOf(side: Project, base: Project, other: Project): Project {
  const [before, theirs] = clipsById([base, other]);
  const layers = side.layers.map((clip) => {
    const [old, also] = [before.get(clip.id), theirs.get(clip.id)];
    const isMoved = isGroup(clip) && old && also && !projectEqual(old.placement, also.placement);
    return isMoved ? { ...clip, placement: also.placement } : clip;
  });
  return { ...side, layers };
}

/** Scales may be written in one value or by side. */
function isSamePlace(a: Placement, b: Placement): boolean {
  const numbersOf = ({ x, y, scale, scaleX = 1, scaleY = 1, rotation = 0 }: Placement) => [
    ...[x, y, rotation],
    ...[scale * scaleX, scale * scaleY],
  ];
  const others = numbersOf(b);
  return numbersOf(a).every((value, index) => isNear(value, others[index]));
}
