/** One side has deleted what the other one still works on. */
import { microseconds } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { clipStart, clipTrackId } from '../clips/clips.ts';
import { contentStart } from '../clips/content.ts';
import { groupDescendants, isGroup, withDescendants } from '../document/group-model.ts';
import { differences } from '../document/project-differences.ts';
import { conflictAt, projectEqual } from '../document/project-merge.ts';
import { nameBefore } from '../edits/part-names.ts';
import { removeClips } from '../edits/remove-clips.ts';
import { SOUND } from '../media/media-store.ts';
import type { Conflict, Layer, Project } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { isSameDelta, speedOf } from './joined-times.ts';
import { keptClip } from './kept-clips.ts';
import type { SharedCuts } from './shared-cuts.ts';
import { bothWays, byId, clipsById, type Sides } from './sides.ts';

/** The person's side is done in both copies, and the other one is named. */
export function shareDeletions(
  [base, local, remote]: Sides,
  cuts: Pick<SharedCuts, 'own' | 'trimmed'>,
  conflicts: Conflict[],
): void {
  const before = byId(base.layers);
  const [mine, theirs] = clipsById([local, remote]);
  const isUpmost = (clip: Layer, left: ReadonlyMap<string, Layer>) =>
    !left.has(clip.id) && !(clip.groupId && before.has(clip.groupId) && !left.has(clip.groupId));
  const isNew = ({ id }: Layer) => !cuts.own[0]!.has(id);
  const relatives = relativesIn(base.layers);
  const dropped = new Set<string>();
  const edited = new Map<Project, Map<string, boolean>>([local, remote].map((side) => [side, new Map()]));
  const isEdited = (part: Layer, side: Project, left: ReadonlyMap<string, Layer>) => {
    const known = edited.get(side)!;
    if (!known.has(part.id)) known.set(part.id, hasWork(part, [base, side], left));
    return known.get(part.id)!;
  };
  /** Who has worked on one part of a clip that the other side has deleted as a whole needs all of them, with the sound. */
  const isWorkedOn = (clip: Layer, side: Project, left: ReadonlyMap<string, Layer>) =>
    relatives(clip).some((part) => {
      const isPart = () => familyOf(part) === familyOf(clip) && (isNew(part) || isNew(clip));
      const isHeard = () =>
        (side === local ? mine : theirs).has(part.id) && (isSoundOf(part, clip) || isSoundOf(clip, part));
      const isNeeded = part === clip || (!left.has(part.id) && (isPart() || isHeard()));
      return isNeeded && !dropped.has(part.id) && isEdited(part, side, left);
    });
  for (const clip of base.layers) {
    const isLeft = mine.has(clip.id) && theirs.has(clip.id);
    if (isLeft || (!mine.has(clip.id) && !theirs.has(clip.id))) continue;
    if (mine.has(clip.id) ? isInOthers(clip, 1, cuts, theirs) : isInOthers(clip, 2, cuts, mine)) {
      for (const id of isGroup(clip) ? withDescendants(base, [clip.id]) : [clip.id]) dropped.add(id);
      continue;
    }
    const path = ['layers', clip.id];
    if (mine.has(clip.id) && isUpmost(clip, theirs) && isWorkedOn(clip, local, theirs)) {
      conflicts.push(conflictAt(path, { base: clip, local: mine.get(clip.id), remote: undefined }));
      putBack(base, local, remote, clip.id);
    } else if (theirs.has(clip.id) && isUpmost(clip, mine) && isWorkedOn(clip, remote, mine)) {
      conflicts.push(conflictAt(path, { base: clip, local: undefined, remote: keptClip(remote, clip.id) }));
      const held = groupDescendants(base, clip.id);
      const gone = held.filter(({ id }) => !mine.has(id));
      if (gone.length === held.length) gone.push(clip);
      // What is left of a dissolved group goes on as the other side has it.
      else remote.layers = remote.layers.map((other) => (other.id === clip.id ? clone(clip) : other));
      const ids = gone.map(({ id }) => id);
      takeOut(remote, base, (held) => mine.has(held.id) && ids.includes(held.groupId!));
      removeClips(remote, ids);
    }
  }
  if (dropped.size) for (const copy of [base, local, remote]) removeClips(copy, dropped);
}

/** Finds a clip with its parts, and with what may play its sound or the film of that. */
function relativesIn(clips: readonly Layer[]): (clip: Layer) => Layer[] {
  const families = listsBy(clips, familyOf);
  const sources = listsBy(clips, ({ src }) => src);
  const films = listsBy(clips, ({ src }) => src + SOUND);
  return (clip) => [
    ...families.get(familyOf(clip))!,
    ...(sources.get(clip.src + SOUND) ?? []),
    ...(films.get(clip.src) ?? []),
  ];
}

function listsBy(clips: readonly Layer[], keyOf: (clip: Layer) => string): Map<string, Layer[]> {
  const lists = new Map<string, Layer[]>();
  for (const clip of clips) {
    const list = lists.get(keyOf(clip));
    if (list) list.push(clip);
    else lists.set(keyOf(clip), [clip]);
  }
  return lists;
}

/** Whether a clip plays the sound of another one. Either may have been moved or trimmed alone. */
const isSoundOf = (clip: Layer, film: Layer) =>
  clip.src === film.src + SOUND &&
  (isSameDelta(clipStart(clip), clipStart(film)) || isSameDelta(contentStart(clip), contentStart(film)));

/** Puts clips back to where they were outside of the groups that are about to go. */
function takeOut(side: Project, base: Project, isLeaving: (clip: Layer) => boolean): void {
  const before = byId(base.layers);
  for (const clip of side.layers.filter(isLeaving)) {
    const { groupId, trackId } = before.get(clip.id) ?? clip;
    Object.assign(clip, { groupId, trackId });
    const [track, old] = [side, base].map(({ tracks }) => tracks?.find(({ id }) => id === trackId));
    if (track) Object.assign(track, { groupId: old?.groupId });
  }
}

/**
 * Whether nothing of one side's work is lost with a part that is gone from the other one, where only `left` is left: who never cut it off
 * has worked on the whole, and finds that in the other parts.
 */
export function isInOthers(
  { id, partOf }: Layer,
  editor: 1 | 2,
  { own, trimmed }: Pick<SharedCuts, 'own' | 'trimmed'>,
  left: ReadonlyMap<string, Layer>,
): boolean {
  const isPart = !own[0]!.has(id) && !own[editor]!.has(id);
  return trimmed.has(id) || (isPart && (!partOf || left.has(partOf.clip)));
}

/** All of a clip but when it plays: who has only made room for others has not worked on it. */
export function unplaced({ timing: _, groupOrigin: __, motion: ___, effects = [], ...clip }: Layer): object {
  return { ...clip, effects: effects.map(({ start: ____, end: _____, ...range }) => range) };
}

/** What a dissolved group has held is `left`, and no part of it any more. Who only takes something out of a group loses nothing with it. */
function hasWork(
  { id }: Layer,
  projects: readonly [base: Project, side: Project],
  left: ReadonlyMap<string, Layer>,
): boolean {
  const clips = clipsById(projects);
  const isDissolved = heldBy(id, projects[0]).some((clip) => left.has(clip.id));
  const [was, is] = projects.map((project, index) => [
    clips[index]!.get(id),
    ...(isDissolved ? [] : heldBy(id, project)),
  ]);
  return !projectEqual(
    was!.filter((clip) => clip && clips[1].has(clip.id)),
    is,
  );
}

/** All that lies in a group. Of other clips, nothing does. */
function heldBy(id: string, project: Project): Layer[] {
  const clip = byId(project.layers).get(id);
  return clip && isGroup(clip) ? groupDescendants(project, id) : [];
}

/**
 * The parts that one side has deleted, where all that the other one has done to them is on a part that is left, too: it was done to the
 * whole, and only cut with that. To be called before the sides share their times.
 */
export function partsInTwins([base, ...sides]: Sides): string[] {
  return bothWays(sides).flatMap(([side, other]) => {
    const [own, left] = clipsById([side, other]);
    const gone = base.layers.flatMap(({ id }) => (left.has(id) ? [] : (own.get(id) ?? [])));
    const families = listsBy(gone.length ? side.layers : [], familyOf);
    return gone.flatMap((part) => {
      const twins = families.get(familyOf(part))!.filter((clip) => clip !== part && left.has(clip.id));
      const work = twins.length ? workOn(part, base, side) : [];
      if (twins.length && !work.length) return [part.id];
      const isInTwin = twins.some((twin) => {
        const same = new Set(workOn(twin, base, side));
        return work.every((one) => same.has(one));
      });
      return isInTwin ? [part.id] : [];
    });
  });
}

/** What one side has changed in a part and in all that it holds, as texts to compare with what it has changed in another part. */
function workOn(part: Layer, base: Project, side: Project): string[] {
  const before = byId(base.layers);
  const was = before.get(part.id);
  // At another speed each part gets shorter by another time, and moves with those before it.
  const isFaster = was !== undefined && speedOf(was) !== speedOf(part);
  const lookIn = (project: Project) => {
    const whole = byId(project.layers).get(part.id);
    return Object.fromEntries(
      [...(whole ? [whole] : []), ...heldBy(part.id, project)].map((clip) => {
        const { id: _, trackId: __, groupId: ___, partOf: ____, effects = [], ...look } = clip;
        const { timing: _____, groupOrigin: ______, ...rest } = look;
        const old = before.get(clip.id);
        const moved =
          old && !isFaster && [old, clip].map(({ timing }) => [timing?.start ?? 0, timing?.end ?? 0]);
        const deltas = moved && moved[0]!.map((time, edge) => microseconds(moved[1]![edge]! - time));
        const ranges = effects.map(({ id, effect, enabled }) => [nameBefore(id), { effect, enabled }]);
        const name = clip === whole ? '' : nameBefore(clip.id);
        return [name, { ...rest, deltas, effects: Object.fromEntries(ranges) }];
      }),
    );
  };
  return differences(lookIn(base), lookIn(side)).map((difference) => JSON.stringify(difference));
}

/** Gives a clip back to the side that deleted it, as it was, with what it held and its tracks. */
function putBack(base: Project, local: Project, remote: Project, id: string): void {
  const kept = new Set([id, ...groupDescendants(base, id).map((clip) => clip.id)]);
  const there = new Set(remote.layers.map((clip) => clip.id));
  const back = base.layers.filter((clip) => kept.has(clip.id) && !there.has(clip.id));
  for (const clip of back) insertAfter(remote.layers, base.layers, clone(clip));
  const used = new Set([...back, ...local.layers.filter((clip) => kept.has(clip.id))].map(clipTrackId));
  for (const track of base.tracks ?? []) {
    if (!used.has(track.id) && !kept.has(track.groupId!)) continue;
    remote.tracks ??= [];
    if (remote.tracks.some((other) => other.id === track.id)) continue;
    insertAfter(remote.tracks, base.tracks!, clone(track));
  }
}

/** Puts a record behind the one that it followed before. */
function insertAfter<Item extends { id: string }>(list: Item[], before: readonly Item[], item: Item): void {
  const earlier = new Set(
    before
      .slice(
        0,
        before.findIndex(({ id }) => id === item.id),
      )
      .map(({ id }) => id),
  );
  list.splice(list.findLastIndex(({ id }) => earlier.has(id)) + 1, 0, item);
}
