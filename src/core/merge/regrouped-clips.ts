/**
 * Who has put a clip into a group, or taken it out of one, means where it lies then: in no copy it follows a group while sides share
 * their times. The person's work comes first: what they have taken out of a group hasn't gone along with that.
 */
import { groupDescendants, isGroup } from '../document/group-model.ts';
import type { Layer, Project } from '../records/project.ts';
import { giveTimes } from './given-times.ts';
import { deltaOf, isOnlyMoved, isUnmoved, timesIn } from './joined-times.ts';
import { byId, clipsById, type Sides, timedCopy } from './sides.ts';

/** In the base and on both sides. */
interface Regrouped {
  copies: readonly (Layer | undefined)[];
  groups: readonly (string | undefined)[];
  /** The groups that were there already, also around new ones. */
  homes: readonly (string | undefined)[];
}

/** What the other side has done to a group. */
interface GroupChange {
  was: Layer;
  is: Layer;
}

/**
 * The groups that the other side has moved, or made faster. Those that have only followed what was done to their clips are none, as the
 * `shared` ones are, which are new.
 */
export function changedGroups(
  [base, , remote]: Sides,
  shared: ReadonlySet<string>,
): Map<string | undefined, GroupChange> {
  const theirs = byId(remote.layers);
  const changes = base.layers.filter(isGroup).flatMap((group): [string, GroupChange][] => {
    const next = theirs.get(group.id);
    if (!next || shared.has(group.id) || isUnmoved(group, next)) return [];
    const [was, is] = [timesIn(group, base), timesIn(next, remote)];
    const isWhole = [was.from - is.from, was.to - is.to].every(
      (trim) => Math.abs(trim) < was.rate / base.fps,
    );
    return isWhole || !deltaOf(was, is) || next.groupTrimmed
      ? [[group.id, { was: timedCopy(group), is: timedCopy(next) }]]
      : [];
  });
  return new Map(changes);
}

/** Takes them out of their groups, and returns what puts them back. */
export function partFromGroups(sides: Sides, changes: ReturnType<typeof changedGroups>): () => void {
  const clips = clipsById(sides);
  const regrouped = regroupedIn(clips);
  for (const { copies } of regrouped) for (const clip of copies) delete clip?.groupId;
  for (const one of regrouped) {
    followDisputed(one, sides);
    followGroups(one, sides[2], changes);
  }
  return () => {
    for (const { copies, groups } of regrouped) {
      for (const [index, clip] of copies.entries()) {
        if (clip && groups[index]) clip.groupId = groups[index];
        else delete clip?.groupId;
      }
    }
  };
}

function regroupedIn(clips: readonly ReadonlyMap<string, Layer>[]): Regrouped[] {
  const [before] = clips;
  /** Who puts a new group around clips leaves them in the group that they were in. */
  const homeOf = (known: ReadonlyMap<string, Layer>, { groupId }: Layer): string | undefined => {
    const group = known.get(groupId!);
    return group && !before!.has(group.id) ? homeOf(known, group) : groupId;
  };
  const isElsewhere = ({ id, groupId }: Layer) =>
    clips.some((known) => known.has(id) && known.get(id)!.groupId !== groupId);
  return [...before!.values()].filter(isElsewhere).flatMap(({ id, groupId }): Regrouped[] => {
    const copies = clips.map((known) => known.get(id));
    const homes = copies.map((clip, index) => clip && homeOf(clips[index]!, clip));
    const isRegrouped = copies.some(
      (clip, index) => clip && clip.groupId !== groupId && homes[index] !== groupId,
    );
    return isRegrouped ? [{ copies, groups: copies.map((clip) => clip?.groupId), homes }] : [];
  });
}

/** What the other side has put into a group that both have moved goes along to where the person has that. */
function followDisputed({ copies, homes }: Regrouped, sides: Sides): void {
  const clip = copies[2];
  if (!clip || homes[2] === homes[0]) return;
  const groups = sides.flatMap((side) => {
    const group = byId(side.layers).get(homes[2]!);
    return group ? timesIn(group, side) : [];
  });
  const [was, mine, theirs] = groups;
  if (!theirs || [mine!, theirs].some((now) => !isOnlyMoved(was!, now) || !deltaOf(was!, now))) return;
  retimeWith(sides[2], clip, theirs.clip, mine!.clip);
}

/** A clip has not gone along with a group that the person has taken it out of. */
function followGroups(
  { copies, homes }: Regrouped,
  remote: Project,
  changes: ReadonlyMap<string | undefined, GroupChange>,
): void {
  const [, own, clip] = copies;
  if (!own || !clip || homes[1] === homes[0] || homes[2] !== homes[0]) return;
  const left = changes.get(homes[0]);
  if (left) retimeWith(remote, clip, left.is, left.was);
}

/** Moves a clip of the project, and makes it faster, as a group that gets other times does to what it holds. */
function retimeWith(project: Project, clip: Layer, was: Layer, is: Layer): void {
  const group = { ...timedCopy(was), effects: [] };
  clip.groupId = group.id;
  const layers = [group, clip, ...groupDescendants(project, clip.id)];
  giveTimes({ ...project, layers, tracks: [] }, new Map([[group.id, is]]));
  delete clip.groupId;
}
