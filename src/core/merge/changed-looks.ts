/**
 * Who has only given clips another look has moved, cut and grouped nothing. So nothing else follows from that, and long films are merged
 * quickly, as long as the other side has at most moved those clips.
 */
import { clipEnd, clipStart } from '../clips/clips.ts';
import { isGroup } from '../document/group-model.ts';
import { type Merged, mergeProject, projectEqual } from '../document/project-merge.ts';
import { nameBefore } from '../edits/part-names.ts';
import type { Layer, Project } from '../records/project.ts';
import { holdWordNames, nameByWords } from './forms/word-names.ts';
import { isSameDelta } from './joined-times.ts';
import { unplaced } from './shared-deletions.ts';
import { bothWays, byId, type Sides } from './sides.ts';

const LOOKS: ReadonlySet<string> = new Set([
  ...['placement', 'dimensions', 'poster', 'visible', 'shadow', 'blend', 'mask', 'corners', 'light'],
  ...['text', 'shape', 'name', 'nameCustom', 'autoName'],
]);

/** What looks need besides. */
const STAGE = ['width', 'height', 'fonts'] as const;

/** Joins values as they are, if one side has only changed looks, and the other one none of those. */
export function mergeLooks([base, ...sides]: Sides): Merged<Project> | undefined {
  const areApart = bothWays(sides).some(([side, other]) => {
    const changed = restyledClips(base, side);
    return changed !== undefined && areLeft(changed, base, other);
  });
  if (!areApart) return undefined;
  const merged = mergeProject(base, ...sides);
  const { project } = merged;
  nameByWords(project.layers, holdWordNames([base, project, project]));
  return merged;
}

/** The clips to which one side has given another look, if it has done nothing else. */
function restyledClips(base: Project, side: Project): Layer[] | undefined {
  if (base.layers.length !== side.layers.length) return undefined;
  const changed: Layer[] = [];
  for (const [place, clip] of side.layers.entries()) {
    const old = base.layers[place]!;
    if (projectEqual(old, clip)) continue;
    if (!isAlike(old, clip, LOOKS)) return undefined;
    changed.push(old);
  }
  return isAlike(base, side, new Set(['layers'])) ? changed : undefined;
}

/** Whether two records have the same values but for some fields. */
const isAlike = (a: object, b: object, but: ReadonlySet<string>): boolean =>
  Object.keys({ ...a, ...b }).every(
    (key) => but.has(key) || projectEqual(Reflect.get(a, key), Reflect.get(b, key)),
  );

/** Whether one side has at most moved clips. The halves of a cut group hold copies. */
function areLeft(clips: readonly Layer[], base: Project, side: Project): boolean {
  const [before, now] = [byId(base.layers), byId(side.layers)];
  const ids = new Set(clips.map(({ id }) => id));
  const lengthOf = (clip: Layer) => clipEnd(clip) - clipStart(clip);
  const isLeft = (clip: Layer) => {
    const next = now.get(clip.id);
    return (
      next !== undefined &&
      isSameDelta(lengthOf(clip), lengthOf(next)) &&
      projectEqual(unplaced(clip), unplaced(next))
    );
  };
  // What lies in a group stands where that does.
  const isHome = ({ id, groupId }: Layer) => before.get(id)?.groupId === groupId;
  return (
    (!clips.some(isGroup) || side.layers.every(isHome)) &&
    STAGE.every((key) => projectEqual(base[key], side[key])) &&
    clips.every(isLeft) &&
    side.layers.every(({ id }) => before.has(id) || !ids.has(nameBefore(id)))
  );
}
