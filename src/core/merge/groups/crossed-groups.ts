/** Groups that both sides have put into one another, so that each would hold itself. */
import { isGroup } from '../../document/group-model.ts';
import { conflictAt } from '../../document/project-merge.ts';
import { moveGroupMembers } from '../../edits/groups/group-levels.ts';
import type { Conflict, Layer, Project } from '../../records/project.ts';
import { byId, clipsById, type Sides } from '../sides.ts';
import { fits, fitToContent } from './group-reaches.ts';

/** One holds the other where the person has put it. The other side's group stays where it was, and can be chosen. */
export function partCrossedGroups(sides: Sides, conflicts: Conflict[]): void {
  const [base, , remote] = sides;
  for (let group = crossedGroup(sides); group; group = crossedGroup(sides)) {
    const [old, own, home] = clipsById(sides).map((clips, side) =>
      clips.get(side === 2 ? group!.groupId! : group!.id),
    );
    const values = { base: old?.groupId, local: own?.groupId, remote: group.groupId };
    conflicts.push(conflictAt(['layers', group.id, 'groupId'], values));
    takeOut(remote, group.id, old?.groupId);
    const before = byId(base.layers).get(home!.id);
    if (before && fits(base, before)) fitToContent(remote, byId(remote.layers).get(home!.id)!);
  }
}

/** A group that the other side has put into one that is in it on the person's side, or further up. */
function crossedGroup(sides: Sides): Layer | undefined {
  const [before, mine, theirs] = clipsById(sides);
  const isPut = ({ id, groupId }: Layer) => groupId !== undefined && before.get(id)?.groupId !== groupId;
  const homeOf = (id: string) => {
    const own = mine.get(id);
    return (own && (isPut(own) || !theirs.has(id)) ? own : theirs.get(id))?.groupId;
  };
  const holdsItself = ({ id }: Layer) => {
    const above = new Set<string>();
    for (let home = homeOf(id); home && !above.has(home); home = homeOf(home)) above.add(home);
    return above.has(id);
  };
  return sides[2].layers.find((clip) => isGroup(clip) && isPut(clip) && holdsItself(clip));
}

function takeOut(project: Project, id: string, home: string | undefined): void {
  const isThere = byId(project.layers).has(home ?? '');
  try {
    moveGroupMembers(project, [id], isThere ? home! : null);
  } catch {
    // It would lie too far outside, or leave its scene.
    const group = project.layers.find((clip) => clip.id === id)!;
    if (isThere) group.groupId = home!;
    else delete group.groupId;
  }
}
