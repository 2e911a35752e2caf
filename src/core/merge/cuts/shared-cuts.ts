/**
 * A cut changes nothing of the film. So whatever one side has cut is cut in all copies before they are merged: then the other
 * side's work lies in both parts.
 */
import { derivedId } from '../../base/ids.ts';
import { listsBy } from '../../base/lists-by.ts';
import { clipStart, clipTrackId } from '../../clips/clips.ts';
import { clipContent, contentStart } from '../../clips/content.ts';
import { projectSeconds, SAME_TIME, timeRange } from '../../clips/time-span.ts';
import { conflictAt } from '../../document/project-merge.ts';
import { indexByTime } from '../../edits/occupied-time.ts';
import { shiftClips } from '../../edits/ripple.ts';
import type { Conflict, Layer, Project, Track } from '../../records/project.ts';
import { exactly } from '../given-times.ts';
import { type NewGroup, nameTracksAlike, newGroups, shareGroup } from '../groups/new-groups.ts';
import { isSameDelta, type Times, timesIn } from '../joined-times.ts';
import { bothWays, byId, clipsById, type Sides } from '../sides.ts';
import { type Cut, cutsSince, familyOf, isHeld, noteOther, partsOf } from './cuts-since.ts';
import { makeCuts, renameClips } from './make-cut.ts';

export interface SharedCuts {
  /** The clips that each side had before, with their tracks. */
  own: ReadonlyMap<string, string>[];
  /** The parts of which a trim of the other side has left nothing: nobody has deleted them. */
  trimmed: ReadonlySet<string>;
  /** The new groups of either side that all copies have now. */
  shared: ReadonlySet<string>;
}

export function shareCuts(sides: Sides, conflicts: Conflict[]): SharedCuts {
  const [base, local, remote] = sides;
  const mine = cutsSince(base, local);
  const theirs = cutsSince(base, remote);
  const trimmed = new Set<string>();
  const idsNow = () => sides.map(({ layers }) => new Map(layers.map((clip) => [clip.id, clipTrackId(clip)])));
  noteOther(mine, base, remote);
  noteOther(theirs, base, local);
  endLoops(base, remote, mine, conflicts);
  endLoops(base, local, theirs, conflicts);
  nameAlike(local, remote, mine, theirs);
  const own = idsNow();
  drawOut(mine, [base, remote]);
  drawOut(theirs, [base, local]);
  const groups = [newGroups(local, base), newGroups(remote, base, local)];
  if (![mine, theirs, ...groups].some((list) => list.length)) return { own, trimmed, shared: new Set() };
  // Both halves of a cut group hold what was cut in it before. The last part of a clip was cut off first.
  const cuts = [...mine, ...theirs].sort((a, b) => Number(b.isGroup) - Number(a.isGroup) || b.from - a.from);
  const ownCuts = [new Set<Cut>(), new Set(mine), new Set(theirs)];
  const waiting = ownCuts.map((known) => cuts.filter((cut) => !known.has(cut)));
  const made: [NewGroup, readonly Project[]][] = [];
  for (let isDone = false; !isDone; ) {
    isDone = true;
    // What a group holds may have been cut off first.
    for (const [index, others] of [[remote, base] as const, [local, base] as const].entries()) {
      groups[index] = groups[index]!.filter((group) => {
        const isEarly = waiting.some((left) => left.some(({ part }) => group.cutBefore.includes(part)));
        const isShared = !isEarly && shareGroup(group, others);
        if (isShared) made.push([group, others]);
        return !isShared;
      });
    }
    for (const [index, side] of sides.entries()) {
      const left = makeCuts(side, waiting[index]!, trimmed);
      if (left.length < waiting[index]!.length) isDone = false;
      waiting[index] = left;
    }
  }
  // The name of a track may have been taken until the next group was made of its clips.
  if (made.length > 1)
    for (const [{ id, side }, others] of made) for (const copy of others) nameTracksAlike(copy, id, side);
  // What one side has cut in a group lies in both halves where the other one has cut that.
  for (const [side, other] of cuts.some(({ isGroup }) => isGroup) ? bothWays([local, remote]) : []) {
    const twins = cutsSince(base, side).filter(({ whole }) => !own[0]!.has(whole));
    for (const copy of [base, other]) makeCuts(copy, twins, trimmed);
  }
  for (const [side, cuts] of [
    [local, theirs],
    [remote, mine],
  ] as const)
    for (const cut of cuts) keepStill([base, side], cut, trimmed);
  for (const cut of cuts) playOn(sides, cut, cuts, trimmed);
  for (const side of sides) orderTracks(side, cuts);
  const shared = new Set(made.map(([{ id }]) => id));
  for (const ids of own) for (const id of shared) ids.set(id, id);
  return { own, trimmed, shared };
}

/** The tracks in the parts of a group lie in the order in which each copy was cut, which is nobody's wish. */
function orderTracks(project: Project, cuts: readonly Cut[]): void {
  const places = new Map(cuts.map(({ part }, place) => [part, place]));
  const placeOf = ({ groupId }: Track) => places.get(groupId ?? '');
  const isInner = (track: Track) => placeOf(track) !== undefined;
  const inner = project.tracks
    ?.filter(isInner)
    .sort((a, b) => placeOf(a)! - placeOf(b)!)
    .values();
  if (inner) project.tracks = project.tracks!.map((track) => (isInner(track) ? inner.next().value! : track));
}

/** Gives the cuts of both sides the names that they are to have. */
export function nameCuts([base, local, remote]: Sides): void {
  const mine = cutsSince(base, local);
  const theirs = mine.length ? cutsSince(base, remote) : [];
  if (theirs.length) nameAlike(local, remote, mine, theirs);
}

/** What both have cut at the same place gets one name, and only that. */
function nameAlike(local: Project, remote: Project, mine: readonly Cut[], theirs: readonly Cut[]): void {
  const frame = 1 / local.fps;
  const cutsAt = indexByTime(mine, ({ from }) => from);
  const sameAs = ({ whole, from, freeze }: Cut) =>
    cutsAt(from, frame / 2).find((cut) => whole === cut.whole && freeze === cut.freeze);
  nameApart(local, remote, theirs);
  const names = new Map<string, string>();
  for (const cut of theirs) {
    const same = sameAs(cut);
    if (!same) continue;
    names.set(cut.part, same.part);
    cut.part = same.part;
    if (same.still && cut.still) {
      names.set(cut.still.id, same.still.id);
      cut.still.id = same.still.id;
    } else {
      // Who only cut it there has no still to lose.
      delete same.still;
      delete cut.still;
      same.pause = cut.pause = Math.min(same.pause, cut.pause);
    }
  }
  renameClips(remote, names);
}

/**
 * Agents' cuts are named after the clip: those of two agents at two places may have got the same names. Names that the other side has used for
 * another place are free then.
 */
function nameApart(local: Project, remote: Project, cuts: readonly Cut[]): void {
  let [own, other] = clipsById([local, remote]);
  const freeId = (id: string) => {
    let free = id;
    for (let count = 2; own.has(free) || other.has(free); count++) free = derivedId(id, `-${count}`);
    return free;
  };
  const isTheirs = (id: string) => {
    const [mine, theirs] = [own.get(id), other.get(id)];
    // Of what plays no film, a trim changes where the part begins.
    return (
      mine?.partOf && theirs?.video && Math.abs(mine.partOf.from - theirs.partOf!.from) > 0.5 / remote.fps
    );
  };
  for (const record of cuts.flatMap((cut) => [...(cut.still ? [cut.still] : []), cut])) {
    const key = 'part' in record ? 'part' : 'id';
    const id: string = Reflect.get(record, key);
    if (!isTheirs(id)) continue;
    const next = freeId(id);
    renameClips(remote, new Map([[id, next]]));
    Reflect.set(record, key, next);
    [own, other] = clipsById([local, remote]);
  }
}

/** Where one side has cut off the rest of a film, the other one's still there is a new clip behind what is left. */
function keepStill([base, side]: readonly [Project, Project], cut: Cut, trimmed: Set<string>): void {
  const { still, whole, from } = cut;
  const last = still && trimmed.has(still.id) && lastPart(whole, side);
  if (!last || !isSameDelta(last.to, from)) return;
  trimmed.delete(still.id);
  base.layers = base.layers.filter(({ id }) => id !== still.id);
}

/**
 * Where the other side begins a film as early as before with what comes behind a still, its sound doesn't pause for that any more, unless it was
 * trimmed, too.
 */
function playOn(sides: Sides, sound: Cut, cuts: readonly Cut[], trimmed: ReadonlySet<string>): void {
  const { whole, part, film, from, pause } = sound;
  if (!film || !pause || trimmed.has(whole) || trimmed.has(part)) return;
  const next = cuts.find((cut) => cut.still && cut.whole === film && isSameDelta(cut.from, from));
  if (!next || !trimmed.has(next.still!.id)) return;
  const copies = clipsById(sides);
  const begins = copies.flatMap((clips) => clips.get(film) ?? []).map(clipStart);
  const isDrawn = (rest: Layer) => begins.some((start) => isSameDelta(clipStart(rest) - pause, start));
  if (!copies.flatMap((clips) => clips.get(next.part) ?? []).some(isDrawn)) return;
  for (const side of sides.filter((one) => one !== sound.leftIn)) {
    const later = partsOf(side, whole).filter((clip) => contentStart(clip) > from - SAME_TIME);
    shiftClips(
      side,
      later.map((clip) => ({ clip, delta: -pause })),
    );
  }
}

/** One side may have drawn a clip out, and cut it only there. Then it is as long in the other copies, unless the other side has trimmed it. */
function drawOut(cuts: readonly Cut[], [base, other]: readonly [Project, Project]): void {
  const known = listsBy(
    cuts.filter((cut) => !cut.isGroup),
    (cut) => cut.whole,
  );
  const cutIn = ({ layers }: Project) => layers.filter((clip) => known.has(familyOf(clip)));
  const copies = [base, other].map((copy) => ({ ...copy, layers: known.size ? cutIn(copy) : [] }));
  for (const [whole, parts] of known) {
    const ends = copies.flatMap((copy) => lastPart(whole, copy) ?? []);
    const [last, same] = ends;
    if (!last || !same || last.clip.video?.loop || !isSameDelta(last.to, same.to)) continue;
    if (parts.every(({ from }) => from < last.to + SAME_TIME)) continue;
    const to = Math.max(...parts.map(({ shown }) => shown.end));
    for (const { clip, span, rate, to: end } of ends) {
      // At another speed a whole film may last until the next frame.
      const until = Math.min(to, clip.video?.duration ?? to);
      clip.timing = timeRange(span.start, exactly(span.end + (until - end) / rate));
      if (clip.video) clip.video = { ...clip.video, end: until };
    }
  }
}

/** What plays the end of a clip. */
function lastPart(whole: string, project: Project): Times | undefined {
  const parts = partsOf(project, whole).filter((clip) => !isHeld(clip));
  return parts.map((clip) => timesIn(clip, project)).sort((a, b) => b.to - a.to)[0];
}

/** What loops can't be cut: where one side has cut what the other one lets loop, the cut stays. */
function endLoops(base: Project, side: Project, cuts: readonly Cut[], conflicts: Conflict[]): void {
  const before = byId(base.layers);
  const seconds = projectSeconds(side);
  for (const clip of side.layers) {
    if (!clip.video?.loop || isHeld(clip) || before.get(familyOf(clip))?.video?.loop !== false) continue;
    const { start, end } = clipContent(clip, seconds);
    const isCut = ({ whole, from }: Cut) => whole === familyOf(clip) && from > start && from < end;
    if (!cuts.some(isCut)) continue;
    clip.video = { ...clip.video, loop: false };
    const path = ['layers', clip.id, 'video', 'loop'];
    conflicts.push(conflictAt(path, { base: false, local: false, remote: true }));
  }
}
