/** One side has deleted what the other one still works on. */
import { microseconds } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { listsBy } from '../base/lists-by.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { contentStart } from '../clips/content.ts';
import { groupAncestors, groupDescendants, isGroup, withDescendants } from '../document/group-model.ts';
import { differences } from '../document/project-differences.ts';
import { conflictAt, projectEqual } from '../document/project-merge.ts';
import { nameBefore } from '../edits/part-names.ts';
import { removeClips } from '../edits/remove-clips.ts';
import { SOUND } from '../media/media-store.ts';
import type { Conflict, Layer, Project, Track } from '../records/project.ts';
import { familyOf } from './cuts/cuts-since.ts';
import type { SharedCuts } from './cuts/shared-cuts.ts';
import { isSameDelta, speedOf } from './joined-times.ts';
import { type KeptClip, keptClip } from './kept-clips.ts';
import { bothWays, byId, clipsById, type Sides } from './sides.ts';

/**
 * The groups that the person has deleted or dissolved, as the other side has made them faster, or has drawn them out where they were trimmed.
 * To be called before the clips in them get their times.
 */
export function keptGroups([base, local, remote]: Sides): ReadonlyMap<string, KeptClip> {
  const [mine, theirs] = clipsById([local, remote]);
  const lengthOf = (clip: Layer) => clipEnd(clip) - clipStart(clip);
  const isReshaped = (old: Layer, next: Layer) =>
    (next.groupSpeed ?? 1) !== (old.groupSpeed ?? 1) ||
    (next.groupTrimmed === true && !isSameDelta(lengthOf(old), lengthOf(next)));
  const groups = base.layers.filter((clip) => {
    const next = isGroup(clip) && !mine.has(clip.id) ? theirs.get(clip.id) : undefined;
    return next && isReshaped(clip, next);
  });
  return new Map(groups.map(({ id }) => [id, keptClip(remote, id)]));
}

/**
 * The clips that one side has deleted and the other one has moved as far as others that are left: they have only gone along. To be called
 * before the sides share their times.
 */
export function movedAlong([base, ...sides]: Sides): ReadonlySet<string> {
  const before = byId(base.layers);
  const along = bothWays(sides).flatMap(([side, other]) => {
    const left = byId(other.layers);
    if (side.layers.every(({ id }) => left.has(id) || !before.has(id))) return [];
    const moved = side.layers.flatMap((clip) => {
      const was = before.get(clip.id);
      const delta = was && clipStart(clip) - clipStart(was);
      // Those that are left may have been trimmed, too.
      const isMoved = was && (left.has(was.id) || isSameDelta(clipEnd(clip) - clipEnd(was), delta!));
      return delta && isMoved ? [{ clip, was, delta }] : [];
    });
    const others = moved.filter(({ was }) => left.has(was.id));
    const isApart = (was: Layer, clip: Layer) =>
      familyOf(was) !== familyOf(clip) && !isSoundOf(was, clip) && !isSoundOf(clip, was);
    return moved
      .filter(
        ({ was, delta }) =>
          !left.has(was.id) && others.some((one) => isSameDelta(one.delta, delta) && isApart(one.was, was)),
      )
      .map(({ clip }) => clip.id);
  });
  return new Set(along);
}

export interface DeletionNotes {
  /** Groups that come back as they were. */
  groups: ReadonlyMap<string, KeptClip>;
  along: ReadonlySet<string>;
}

/** The person's side is done in both copies, and the other one is named. */
export function shareDeletions(
  [base, local, remote]: Sides,
  cuts: Pick<SharedCuts, 'own' | 'trimmed'>,
  { groups, along }: DeletionNotes,
  conflicts: Conflict[],
): void {
  const before = byId(base.layers);
  const [mine, theirs] = clipsById([local, remote]);
  const isUpmost = (clip: Layer, left: ReadonlyMap<string, Layer>) =>
    !left.has(clip.id) && !(clip.groupId && before.has(clip.groupId) && !left.has(clip.groupId));
  const isNew = ({ id }: Layer) => !cuts.own[0]!.has(id);
  const relatives = relativesIn(base.layers);
  /** The clips that go from all copies. */
  const leaving: string[] = [];
  /** Those, with all that they hold in the base. */
  const dropped = new Set<string>();
  const back: string[] = [];
  /** Those that only the person's copy has lost. They leave the other one last, since each is kept with all that it holds there. */
  const disputed = new Set<string>();
  const edited = new Map<Project, Map<string, boolean>>([local, remote].map((side) => [side, new Map()]));
  const isEdited = (part: Layer, side: Project, left: ReadonlyMap<string, Layer>) => {
    const known = edited.get(side)!;
    if (!known.has(part.id)) {
      const copy = { project: side, clips: side === local ? mine : theirs };
      known.set(part.id, hasWork(part, [{ project: base, clips: before }, copy], { left, along }));
    }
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
  const emptied = new Map<string, boolean>();
  /** Whether each side has taken out what the other one has left of a film: then somebody has to choose. */
  const isEmptied = (clip: Layer) => {
    const family = familyOf(clip);
    if (!emptied.has(family)) {
      const parts = relatives(clip).filter((part) => familyOf(part) === family);
      const [own, other] = [mine, theirs].map((left) => parts.filter(({ id }) => left.has(id)));
      emptied.set(family, own!.length > 0 && other!.length > 0 && !own!.some(({ id }) => theirs.has(id)));
    }
    return emptied.get(family)!;
  };
  const drop = (clip: Layer) => {
    leaving.push(clip.id);
    for (const id of isGroup(clip) ? withDescendants(base, [clip.id]) : [clip.id]) dropped.add(id);
  };
  for (const clip of base.layers) {
    const isLeft = mine.has(clip.id) && theirs.has(clip.id);
    if (isLeft || (!mine.has(clip.id) && !theirs.has(clip.id))) continue;
    const isAsked = isEmptied(clip);
    const isIn = mine.has(clip.id) ? isInOthers(clip, 1, cuts, theirs) : isInOthers(clip, 2, cuts, mine);
    if (isIn && !isAsked) {
      drop(clip);
      continue;
    }
    const path = ['layers', clip.id];
    if (mine.has(clip.id) && isAsked) back.push(clip.id);
    else if (mine.has(clip.id) && isUpmost(clip, theirs) && isWorkedOn(clip, local, theirs)) {
      conflicts.push(conflictAt(path, { base: clip, local: mine.get(clip.id), remote: undefined }));
      back.push(clip.id);
    } else if (theirs.has(clip.id) && isUpmost(clip, mine) && (isAsked || isWorkedOn(clip, remote, mine))) {
      const kept = groups.get(clip.id) ?? keptClip(remote, clip.id);
      conflicts.push(conflictAt(path, { base: clip, local: undefined, remote: kept }));
      const held = groupDescendants(base, clip.id);
      const gone = held.filter(({ id }) => !mine.has(id));
      if (gone.length === held.length) gone.push(clip);
      // What is left of a dissolved group goes on as the other side has it.
      else remote.layers = remote.layers.map((other) => (other.id === clip.id ? clone(clip) : other));
      for (const { id } of gone) disputed.add(id);
    } else {
      const left = mine.has(clip.id) ? theirs : mine;
      // What a dissolved group has held would go with it.
      const isDissolved = isGroup(clip) && groupDescendants(base, clip.id).some(({ id }) => left.has(id));
      if (isUpmost(clip, left) && (along.has(clip.id) || !isDissolved)) drop(clip);
    }
  }
  if (disputed.size) {
    takeOut(remote, base, (held) => mine.has(held.id) && disputed.has(held.groupId!));
    removeClips(remote, [...disputed]);
  }
  if (back.length) putBack(base, local, remote, back);
  // What one side has taken out of a group before is still there.
  if (leaving.length) for (const copy of [base, local, remote]) removeClips(copy, leaving);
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

/** Whether a clip plays the sound of another one. Either may have been moved or trimmed alone. */
export const isSoundOf = (clip: Layer, film: Layer) =>
  clip.src === film.src + SOUND &&
  (isSameDelta(clipStart(clip), clipStart(film)) || isSameDelta(contentStart(clip), contentStart(film)));

/** Puts clips back to where they were outside of the groups that are about to go. */
function takeOut(side: Project, base: Project, isLeaving: (clip: Layer) => boolean): void {
  const before = byId(base.layers);
  for (const clip of side.layers.filter(isLeaving)) {
    const { groupId, trackId } = before.get(clip.id) ?? clip;
    Object.assign(clip, { groupId, trackId });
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
export function unplaced(clip: Layer): object {
  const { timing: _, groupOrigin: __, motion: ___, effects = [], ...look } = outsideScenes(clip);
  return { ...look, effects: effects.map(({ start: ____, end: _____, ...range }) => range) };
}

/** Who makes a scene of all that lies in its time has not worked on each clip there. */
function outsideScenes({ sceneId: _, sceneOverflow: __, ...clip }: Layer): Layer {
  return clip;
}

/** A copy with its clips by their ids. */
interface Copy {
  project: Project;
  clips: ReadonlyMap<string, Layer>;
}

/** What a dissolved group has held is `left`, and no part of it any more. Who only takes something out of a group loses nothing with it. */
function hasWork(
  { id }: Layer,
  copies: readonly [base: Copy, side: Copy],
  { left, along }: Pick<DeletionNotes, 'along'> & { left: ReadonlyMap<string, Layer> },
): boolean {
  const isDissolved = heldBy(id, copies[0]).some((clip) => left.has(clip.id));
  const [was, is] = copies.map((copy) => [copy.clips.get(id), ...(isDissolved ? [] : heldBy(id, copy))]);
  const worked = (clip?: Layer) => clip && (along.has(clip.id) ? unplaced(clip) : outsideScenes(clip));
  return !projectEqual(
    was!.filter((clip) => clip && copies[1].clips.has(clip.id)).map(worked),
    is!.map(worked),
  );
}

/** All that lies in a group, in an order that is nobody's: programs list a film before its sound, or after it. Of other clips, nothing does. */
function heldBy(id: string, { project, clips }: Copy): Layer[] {
  const clip = clips.get(id);
  const held = clip && isGroup(clip) ? groupDescendants(project, id) : [];
  return held.sort((a, b) => (a.id < b.id ? -1 : 1));
}

/**
 * The parts that one side has deleted, where all that the other one has done to them is on a part that is left, too: it was done to the
 * whole, and only cut with that. To be called before the sides share their times.
 */
export function partsInTwins([base, ...sides]: Sides): string[] {
  return bothWays(sides).flatMap(([side, other]) => {
    const [before, own, left] = clipsById([base, side, other]);
    const gone = base.layers.flatMap(({ id }) => (left.has(id) ? [] : (own.get(id) ?? [])));
    if (!gone.length) return [];
    const copies = [
      { project: base, clips: before },
      { project: side, clips: own },
    ];
    // A long recording may have a thousand parts: of most, when they have moved tells enough.
    const movesOf = (clip: Layer) => (isFaster(before, clip) ? '' : movesSince(before, clip));
    const twins = side.layers.filter(({ id }) => left.has(id));
    const families = listsBy(twins, familyOf);
    const alike = listsBy(twins, (clip) => `${familyOf(clip)} ${movesOf(clip)}`);
    const works = new Map<Layer, ReadonlySet<string>>();
    const workOf = (clip: Layer) => {
      if (!works.has(clip)) works.set(clip, workOn(clip, copies));
      return works.get(clip)!;
    };
    return gone.flatMap((part) => {
      const [family, moves] = [familyOf(part), movesOf(part)];
      // A part may have been put into another one.
      const around = groupAncestors(side, part);
      const isInTwin = (twin: Layer) =>
        !around.includes(twin) && [...workOf(part)].every((one) => workOf(twin).has(one));
      const found = moves ? alike.get(`${family} ${moves}`) : families.get(family);
      return found?.some(isInTwin) ? [part.id] : [];
    });
  });
}

/** At another speed each part gets shorter by another time, and moves with those before it. */
function isFaster(before: ReadonlyMap<string, Layer>, clip: Layer): boolean {
  const was = before.get(clip.id);
  return was !== undefined && speedOf(was) !== speedOf(clip);
}

/** How far the edges of a clip have moved. */
function movesSince(before: ReadonlyMap<string, Layer>, clip: Layer): string {
  const [old, now] = [before.get(clip.id) ?? clip, clip].map(({ timing }) => [
    timing?.start ?? 0,
    timing?.end ?? 0,
  ]);
  const deltas = now!.map((time, edge) => microseconds(time - old![edge]!));
  return deltas.some(Boolean) ? deltas.join() : '';
}

/** What one side has changed in a part and in all that it holds, as texts to compare with what it has changed in another part. */
function workOn(part: Layer, [base, side]: readonly Copy[]): ReadonlySet<string> {
  const before = base!.clips;
  const isPaced = isFaster(before, part);
  const lookIn = (copy: Copy) => {
    const whole = copy.clips.get(part.id);
    return Object.fromEntries(
      [...(whole ? [whole] : []), ...heldBy(part.id, copy)].map((clip) => {
        const { id, timing, trackId, groupId, groupOrigin, partOf, effects = [], ...look } = clip;
        const moves = clip !== whole && !isPaced && movesSince(before, clip);
        const ranges = effects.map(({ id, effect, enabled }) => [nameBefore(id), { effect, enabled }]);
        const name = clip === whole ? '' : nameBefore(id);
        return [name, Object.assign(look, { moves, effects: Object.fromEntries(ranges) })];
      }),
    );
  };
  return new Set(differences(lookIn(base!), lookIn(side!)).map((difference) => JSON.stringify(difference)));
}

/** Gives clips back to the side that deleted them, as they were, with what they held and their tracks. */
function putBack(base: Project, local: Project, remote: Project, ids: readonly string[]): void {
  const kept = withDescendants(base, ids);
  const there = new Set(remote.layers.map(({ id }) => id));
  const back = base.layers.filter(({ id }) => kept.has(id) && !there.has(id));
  remote.layers = withThose(back, remote.layers, base.layers);
  const used = new Set([...back, ...local.layers.filter(({ id }) => kept.has(id))].map(clipTrackId));
  const tracks = byId(remote.tracks);
  const isGone = ({ id, groupId }: Track) => !tracks.has(id) && (used.has(id) || kept.has(groupId!));
  const gone = (base.tracks ?? []).filter(isGone);
  if (gone.length) remote.tracks = withThose(gone, remote.tracks ?? [], base.tracks!);
}

/** A list with copies of some records behind those that they followed `before`. */
function withThose<Item extends { id: string }>(
  records: readonly Item[],
  list: readonly Item[],
  before: readonly Item[],
): Item[] {
  const wanted = new Set(records);
  const places = new Map(list.map(({ id }, place) => [id, place]));
  const following = new Map<number, Item[]>();
  let last = -1;
  for (const record of before) {
    if (!wanted.has(record)) last = Math.max(last, places.get(record.id) ?? -1);
    else if (following.has(last)) following.get(last)!.push(clone(record));
    else following.set(last, [clone(record)]);
  }
  const behind = (place: number) => following.get(place) ?? [];
  return [...behind(-1), ...list.flatMap((record, place) => [record, ...behind(place)])];
}
