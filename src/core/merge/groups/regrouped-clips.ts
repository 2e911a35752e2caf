/**
 * Who has put a clip into a group, or taken it out of one, means where it lies then: in no copy it follows a group while sides share
 * their times. The person's work comes first: what they have put into a group follows what the other side has done to that, and what they
 * have taken out of one doesn't.
 */
import { clone } from '../../base/clone.ts';
import { clipStart } from '../../clips/clips.ts';
import { SAME_TIME } from '../../clips/time-span.ts';
import { groupDescendants, isGroup } from '../../document/group-model.ts';
import type { Layer, Project } from '../../records/project.ts';
import { giveTimes } from '../given-times.ts';
import { deltaOf, isOnlyMoved, isSameDelta, isUnmoved, type Times, timesIn } from '../joined-times.ts';
import { byId, clipsById, type Sides, timedCopy } from '../sides.ts';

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
  /** Whether it still shows all that it did. */
  isWhole: boolean;
  /** Whether it has only moved, and so have others, or something new lies in its place: then it has made room for those. */
  isPushed: boolean;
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
  const deltaIn = (clip: Layer) => {
    const next = theirs.get(clip.id);
    return next && !isUnmoved(clip, next) ? deltaOf(timesIn(clip, base), timesIn(next, remote)) : 0;
  };
  let found: Layer[] | undefined;
  const moved = () => {
    found ??= base.layers.filter((clip) => !clip.groupId && deltaIn(clip));
    return found;
  };
  const before = byId(base.layers);
  const isFilled = ({ span }: Times) =>
    remote.layers.some(
      (clip) => !clip.groupId && !before.has(clip.id) && isSameDelta(clipStart(clip), span.start),
    );
  const changes = base.layers.filter(isGroup).flatMap((group): [string, GroupChange][] => {
    const next = theirs.get(group.id);
    if (!next || shared.has(group.id) || isUnmoved(group, next)) return [];
    const [was, is] = [timesIn(group, base), timesIn(next, remote)];
    const isWhole = [was.from - is.from, was.to - is.to].every(
      (trim) => Math.abs(trim) < was.rate / base.fps,
    );
    const delta = deltaOf(was, is);
    const others = moved().filter((clip) => clip !== group);
    const isPushed = isOnlyMoved(was, is) && (others.length > 0 || isFilled(was));
    return isWhole || !delta || next.groupTrimmed
      ? [[group.id, { was: timedCopy(group), is: timedCopy(next), isWhole, isPushed }]]
      : [];
  });
  return new Map(changes);
}

/** Takes them out of their groups, and returns what puts them back. */
export function partFromGroups(sides: Sides, changes: ReturnType<typeof changedGroups>): () => void {
  const clips = clipsById(sides);
  const regrouped = regroupedIn(clips);
  for (const { copies } of regrouped) for (const clip of copies) delete clip?.groupId;
  for (const one of regrouped) followGroups(one, sides, changes);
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

/** A clip goes along with a group that the person has put it into, and has not with one that they have taken it out of. */
function followGroups(
  { copies, homes }: Regrouped,
  [base, , remote]: Sides,
  changes: ReadonlyMap<string | undefined, GroupChange>,
): void {
  const [old, own, clip] = copies;
  if (!own || !clip || homes[1] === homes[0] || homes[2] !== homes[0]) return;
  const [left, joined] = homes.map((id) => changes.get(id));
  // What the other side has worked on itself is as that wants it.
  if (left && hasOnlyFollowed(clip, old!, left, remote)) {
    retimeWith(remote, clip, left.is, left.was);
    return;
  }
  if (!joined?.isWhole || joined.isPushed || !isSameTimes(timesIn(old!, base), timesIn(clip, remote))) return;
  // Nothing goes along to before the film: then it came into the group after that.
  if (clipStart(clip) + clipStart(joined.is) - clipStart(joined.was) < -SAME_TIME) return;
  retimeWith(remote, clip, joined.was, joined.is);
  for (const copy of copies) copy!.groupId = joined.was.id;
}

const isSameTimes = (a: Times, b: Times) => isSameDelta(a.span.start, b.span.start) && isOnlyMoved(a, b);

function hasOnlyFollowed(clip: Layer, old: Layer, { was, is }: GroupChange, project: Project): boolean {
  const copy = clone(old);
  retimeWith({ ...project, layers: [] }, copy, was, is);
  return isSameTimes(timesIn(copy, project), timesIn(clip, project));
}

/** Moves a clip of the project, and makes it faster, as a group that gets other times does to what it holds. */
function retimeWith(project: Project, clip: Layer, was: Layer, is: Layer): void {
  const group = { ...timedCopy(was), effects: [] };
  clip.groupId = group.id;
  const layers = [group, clip, ...groupDescendants(project, clip.id)];
  giveTimes({ ...project, layers, tracks: [] }, new Map([[group.id, is]]));
  delete clip.groupId;
}
