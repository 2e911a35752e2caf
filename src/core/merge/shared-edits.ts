/**
 * Both may have done the same: put the same clips into the film, or deleted, moved, trimmed or made faster the same ones, and had what follows go
 * along. Then it is so in the film that both have begun with, too: what is left to be merged is what else was done.
 */
import { clone } from '../base/clone.ts';
import { listsBy } from '../base/lists-by.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { contentRate } from '../clips/content.ts';
import { SAME_TIME, timeRange } from '../clips/time-span.ts';
import { groupDescendants, isGroup } from '../document/group-model.ts';
import { projectEqual } from '../document/project-merge.ts';
import { changeVideo } from '../edits/change-video.ts';
import { removeClips } from '../edits/remove-clips.ts';
import { type Shift, shiftClips } from '../edits/ripple.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf, isHeld } from './cuts/cuts-since.ts';
import { isSameDelta, isUnmoved } from './joined-times.ts';
import { contentEdges } from './places/followed-ends.ts';
import { bothWays, byId, clipsById, type Sides, timedCopy } from './sides.ts';
import { beginOf, pairsIn } from './sounds-in-step.ts';

const lengthOf = (clip: Layer) => clipEnd(clip) - clipStart(clip);
const byStart = (a: Layer, b: Layer) => clipStart(a) - clipStart(b);

export function shareEdits(sides: Sides): void {
  // Whoever has moved nothing has had nothing go along, and there may be a thousand captions that both have.
  if (!unrestIn(sides, outside(sides[0]), () => 0)) return;
  shareInsertions(sides);
  shareDeleted(sides);
  shareOrders(sides);
  shareMoves(sides);
  sharePaces(sides);
  shareTrims(sides);
}

const outside = ({ layers }: Project) => layers.filter(({ groupId }) => !groupId);

/** How far clips lie otherwise behind those before them on their track than in the base, on each side. `by` is how far all have moved. */
function unrestsIn([, ...sides]: Sides, clips: readonly Layer[], by: (clip: Layer) => number): number[] {
  const rows = [...listsBy(clips, clipTrackId).values()].map((row) => row.sort(byStart));
  const copies = clipsById(sides);
  return copies.map((now) => {
    let unrest = 0;
    for (const row of rows) {
      let last = 0;
      /** Seconds of what only this side has deleted, whose gap may be closed. */
      let gone = 0;
      for (const clip of row) {
        const own = now.get(clip.id);
        if (!own) {
          if (copies.some((clips) => clips.has(clip.id))) gone += lengthOf(clip);
          continue;
        }
        const delta = clipStart(own) - clipStart(clip) - by(clip);
        const isDrawn = gone > 0 && isSameDelta(delta, last - gone);
        if (!isSameDelta(delta, last)) unrest += isDrawn ? 1 : 1 + Math.abs(delta - last);
        last = delta;
        gone = 0;
      }
    }
    return unrest;
  });
}

const unrestIn = (...args: Parameters<typeof unrestsIn>) =>
  unrestsIn(...args).reduce((sum, unrest) => sum + unrest, 0);

interface Following {
  shifts: Shift[];
  /** How much less there is for both sides to have done then. */
  gain: number;
}

/** What lies behind a time of the base goes along on the tracks on which it has done so on both sides. */
function followingIn(sides: Sides, at: number, delta: number): Following {
  const following: Following = { shifts: [], gain: 0 };
  for (const row of listsBy(outside(sides[0]), clipTrackId).values()) {
    const isLater = (clip: Layer) => clipStart(clip) > at - SAME_TIME;
    const before = unrestsIn(sides, row, () => 0);
    const after = unrestsIn(sides, row, (clip) => (isLater(clip) ? delta : 0));
    const gain = before[0]! + before[1]! - after[0]! - after[1]!;
    // Where all lies as before on one side, nothing has gone along there.
    const isLeft = before.some((unrest, index) => !unrest && after[index]! > SAME_TIME);
    if (gain <= SAME_TIME || isLeft) continue;
    following.gain += gain;
    following.shifts.push(...row.filter(isLater).map((clip) => ({ clip, delta })));
  }
  return following;
}

/** Clips that play at the same time, as a film and its sound, the last ones first: what lies behind them is known then. */
const together = (clips: readonly Layer[]): Layer[][] =>
  [
    ...listsBy(clips, (clip) =>
      [clipStart(clip), clipEnd(clip)].map((time) => Math.round(time * 1000)).join(),
    ).values(),
  ].sort(([a], [b]) => byStart(b!, a!));

/** Whether a clip shows the same for as long, whenever that is. */
const isSame = (clip: Layer, twin: Layer | undefined) =>
  twin !== undefined &&
  isSameDelta(lengthOf(clip), lengthOf(twin)) &&
  projectEqual({ ...clip, timing: null }, { ...twin, timing: null });

function shareInsertions(sides: Sides): void {
  const [base, local, remote] = sides;
  const [before, , theirs] = clipsById(sides);
  const added = outside(local).filter((clip) => !before.has(clip.id) && isSame(clip, theirs.get(clip.id)));
  // What both have also cut or grouped alike was there before, and moves by the steps for that.
  if (added.some(({ group, partOf }) => group || partOf)) return;
  for (const clips of together(added)) {
    const [first, end] = [clipStart(clips[0]!), clipEnd(clips[0]!)];
    /** Where in the base the clips lie before which either side has them. */
    const places = [local, remote].flatMap((side, index) => {
      const late = index ? clipStart(theirs.get(clips[0]!.id)!) - first : 0;
      const isNext = (clip: Layer) => {
        const old = before.get(clip.id);
        return old && !old.groupId && clipStart(clip) > end + late - SAME_TIME;
      };
      const next = side.layers.filter(isNext).sort(byStart)[0];
      return next ? clipStart(before.get(next.id)!) : [];
    });
    const found = places
      .map((at) => ({ at, ...followingIn(sides, at, end - first) }))
      .sort((a, b) => b.gain - a.gain)[0];
    if (!found?.gain) continue;
    const copies = clips.map(clone);
    base.layers.push(...copies);
    shiftClips(base, [...found.shifts, ...copies.map((clip) => ({ clip, delta: found.at - first }))]);
  }
}

function shareDeleted(sides: Sides): void {
  const [base, ...edited] = sides;
  const [before, mine, theirs] = clipsById(sides);
  const isGone = (clip: Layer) =>
    !mine.has(clip.id) && !theirs.has(clip.id) && !edited.some((side) => isPartLeft(clip, before, side));
  for (const clips of together(outside(base).filter(isGone))) {
    const { shifts } = closingIn(sides, clips, before);
    if (!shifts.length) continue;
    shiftClips(base, shifts);
    removeClips(
      base,
      clips.map(({ id }) => id),
    );
  }
}

/** What goes along where both have taken something out of the film. Who has filled that gap has put a clip between the others. */
function closingIn(sides: Sides, gone: readonly Layer[], before: ReadonlyMap<string, Layer>): Following {
  const [base, local, remote] = sides;
  const closed = bothWays([local, remote]).find(([, other]) => isFilled(gone, before, other))?.[0];
  return followingIn(closed ? [base, closed, closed] : sides, clipEnd(gone[0]!), -lengthOf(gone[0]!));
}

/** What goes along where both have clips end later than in the base, or earlier. */
function followingEnds(sides: Sides, clips: readonly Layer[], late: number): Following {
  if (late > 0) return followingIn(sides, clipEnd(clips[0]!), late);
  const cutOff = clips.map((clip) => ({ ...clip, timing: timeRange(clipEnd(clip) + late, clipEnd(clip)) }));
  return closingIn(sides, cutOff, byId(sides[0].layers));
}

/** Whether one side has a new clip just where something was that is gone. */
function isFilled(gone: readonly Layer[], before: ReadonlyMap<string, Layer>, side: Project): boolean {
  const isInPlace = (clip: Layer, old: Layer) =>
    isSameDelta(clipStart(clip), clipStart(old)) && isSameDelta(clipEnd(clip), clipEnd(old));
  return outside(side).some((clip) => !before.has(clip.id) && gone.some((old) => isInPlace(clip, old)));
}

/**
 * Whether one side still shows something of a clip that it has deleted: it may have undone a cut, and of what it has cut since it may have left a
 * part. `before` are the clips from which it began.
 */
function isPartLeft(clip: Layer, before: ReadonlyMap<string, Layer>, { layers }: Project): boolean {
  const [start, end] = contentEdges(clip);
  return layers.some((other) => {
    if (other.id === clip.id) return false;
    if (familyOf(other) !== familyOf(clip)) return false;
    const isNew = !before.has(other.id);
    const [from, to] = contentEdges(other);
    return from < (isNew ? end - SAME_TIME : start + SAME_TIME) && to > start + SAME_TIME;
  });
}

/** Rows that both have put into the same order lie in that. One side may have deleted some of their clips since. */
function shareOrders([base, ...edited]: Sides): void {
  const copies = clipsById(edited);
  const pairs = pairsIn(base);
  for (const row of listsBy(outside(base), clipTrackId).values()) {
    const whole = copies.filter((clips) => row.every(({ id }) => clips.has(id)));
    const isGrouped = ({ id }: Layer) => copies.some((clips) => clips.get(id)?.groupId);
    if (!whole.length || row.some(isGrouped)) continue;
    const orderIn = (clips: ReadonlyMap<string, Layer>, some: readonly Layer[]) => {
      const startOf = (clip: Layer) => {
        const own = clips.get(clip.id)!;
        // A group that begins earlier with what was put into it hasn't moved.
        return isGroup(clip) ? clipStart(clip) + beginOf(own) - beginOf(clip) : clipStart(own);
      };
      return some.toSorted((a, b) => startOf(a) - startOf(b));
    };
    const old = row.toSorted(byStart);
    const order = orderIn(whole[0]!, old);
    const left = order.filter(({ id }) => copies.every((clips) => clips.has(id)));
    const isInOrder = (some: readonly Layer[]) => some.every((clip, place) => clip === left[place]);
    const before = left.toSorted(byStart);
    if (isInOrder(before) || !copies.every((clips) => isInOrder(orderIn(clips, before)))) continue;
    let time = clipStart(old[0]!);
    const shifts = order.map((clip, place) => {
      const delta = time - clipStart(clip);
      const gap = place + 1 < old.length ? clipStart(old[place + 1]!) - clipEnd(old[place]!) : 0;
      time += lengthOf(clip) + gap;
      return { clip, delta };
    });
    // Who has moved a clip past another one, which stays where it was, has only moved that.
    const isLeft = ({ clip, delta }: Shift) =>
      !isSameDelta(delta, 0) && whole.some((clips) => byStart(clips.get(clip.id)!, clip) === 0);
    if (shifts.some(isLeft)) continue;
    // Their sounds have gone along where either side still has all of them beside their films.
    const deltas = new Map(shifts.map(({ clip, delta }) => [clip, delta]));
    const sounds = pairs.flatMap(({ film, sound }): Shift[] =>
      deltas.has(film) ? [{ clip: sound, delta: deltas.get(film)! }] : [],
    );
    const areAlong = (clips: ReadonlyMap<string, Layer>) =>
      sounds.every(
        ({ clip, delta }) =>
          clips.has(clip.id) && isSameDelta(clipStart(clips.get(clip.id)!) - clipStart(clip), delta),
      );
    const heard = copies.some(areAlong) ? sounds : [];
    shiftClips(base, [...shifts, ...heard]);
  }
}

/** Who has only moved clips has done so by hand. Where the other side has most of them as far away, it has done the same, and more. */
function shareMoves([base, ...edited]: Sides): void {
  for (const [side, other] of bothWays([edited[0], edited[1]])) {
    if (changedLengths(base, side).length) continue;
    const [now, there] = clipsById([side, other]);
    const deltaIn = (clips: ReadonlyMap<string, Layer>, clip: Layer) =>
      clips.has(clip.id) ? clipStart(clips.get(clip.id)!) - clipStart(clip) : Number.NaN;
    const clips = outside(base).sort(byStart);
    // In another order clips fill each other's places, some earlier and some later. Others have only gone past what lies there.
    const isReordered = (row: readonly Layer[]) =>
      [1, -1].every((way) => row.some((clip) => way * deltaIn(now, clip) > SAME_TIME)) &&
      row.some((clip, place) => place && byStart(now.get(row[place - 1]!.id)!, now.get(clip.id)!) > 0);
    if ([...listsBy(clips, clipTrackId).values()].some(isReordered)) continue;
    const moved = clips.filter((clip) => !isSameDelta(deltaIn(now, clip), 0));
    // What has made room for something else was pushed there.
    const pushes = moved.length ? changedLengths(base, other) : [];
    for (const along of listsBy(moved, (clip) => Math.round(deltaIn(now, clip) * 1000)).values()) {
      const delta = deltaIn(now, along[0]!);
      const alike = along.filter((clip) => isSameDelta(deltaIn(there, clip), delta));
      if (alike.length <= along.length / 2) continue;
      if (pushes.some((length) => isSameDelta(Math.abs(length), Math.abs(delta)))) continue;
      // What lies there as before has only moved here.
      const both = along.filter((clip) => !isSameDelta(deltaIn(there, clip), 0));
      shiftClips(
        base,
        both.map((clip) => ({ clip, delta })),
      );
    }
  }
}

/** How much longer or shorter clips outside of groups have got on one side, with those that are new or gone there. */
function changedLengths(base: Project, side: Project): number[] {
  const [before, now] = clipsById([base, side]);
  const lengthIn = (clip: Layer | undefined) => (clip && !clip.groupId ? lengthOf(clip) : 0);
  const added = side.layers.filter(({ id }) => !before.has(id));
  return [...base.layers, ...added].flatMap(({ id }) => {
    const [was, is] = [lengthIn(before.get(id)), lengthIn(now.get(id))];
    return isSameDelta(was, is) ? [] : is - was;
  });
}

/**
 * A film that both have made as fast, or as slow, is so with what follows it. Where both have trimmed it, too, nobody can tell how far that has
 * moved for its speed.
 */
function sharePaces(sides: Sides): void {
  const [base, ...edited] = sides;
  const now = clipsById(edited);
  const isPaced = (clip: Layer) =>
    clip.video &&
    !clip.video.loop &&
    !isHeld(clip) &&
    now.every((clips) => clips.has(clip.id) && contentRate(clips.get(clip.id)!) !== contentRate(clip));
  const maybe = outside(base).filter(isPaced);
  if (!maybe.length) return;
  const [before, ...families] = sides.map(({ layers }) => listsBy(layers, familyOf));
  const rates = new Map<Layer, number>();
  for (const clip of maybe) {
    const parts = families.map((known) => partsLeft(clip, before!, known));
    const [rate, ...others] = new Set(parts.flat().map(contentRate));
    // Other speeds end on whole frames.
    const isWhole = (some: readonly Layer[]) =>
      contentEdges(clip).every((edge, place) => Math.abs(edge - edgesOf(some)[place]!) < rate! / base.fps);
    if (parts.every(({ length }) => length) && !others.length && parts.some(isWhole)) rates.set(clip, rate!);
  }
  for (const clips of together([...rates.keys()])) {
    const [old, { layers }] = [clips.map(timedCopy), base];
    for (const clip of clips) {
      playInPlace(base, clip.id, rates.get(clip)!);
      endAlike(sides, clip.id);
    }
    const late = clipEnd(byId(base.layers).get(old[0]!.id)!) - clipEnd(old[0]!);
    const { shifts } = followingEnds(sides, old, late);
    const shifted = new Set(shifts.map(({ clip }) => clip));
    // Both have drawn it along, but one of them has left others on its track, as in a new group: then each clip is merged by itself.
    const isLeft = (clip: Layer) =>
      !shifted.has(clip) &&
      clipStart(clip) > clipEnd(old[0]!) - SAME_TIME &&
      now.every(
        (known) => known.has(clip.id) && isSameDelta(clipStart(known.get(clip.id)!) - clipStart(clip), late),
      );
    if (!outside(base).some(isLeft)) shiftClips(base, shifts);
    else base.layers = layers;
  }
}

/** Gives a clip another speed. What follows it stays there with its effects. */
function playInPlace(project: Project, id: string, speed: number): void {
  const alone = { ...project, layers: project.layers.filter((clip) => clip.id === id) };
  changeVideo(alone, id, { speed });
  project.layers = project.layers.map((clip) => (clip.id === id ? alone.layers[0]! : clip));
}

/**
 * The editor ends a film of another speed on a whole frame, and agents write just when it ends. In all copies it ends alike, with what follows it:
 * else that would have moved for its own sake.
 */
function endAlike(sides: Sides, id: string): void {
  const [base, ...edited] = sides;
  const [length, mine, theirs] = clipsById(sides).map((clips) => lengthOf(clips.get(id)!));
  if (isSameDelta(mine!, theirs!)) return;
  for (const side of edited) {
    const film = byId(side.layers).get(id)!;
    const [delta, end] = [length! - lengthOf(film), clipEnd(film)];
    if (!delta || Math.abs(delta) > 1 / base.fps) continue;
    const later = outside(side).filter(
      (clip) => clipTrackId(clip) === clipTrackId(film) && clipStart(clip) > end - SAME_TIME,
    );
    film.timing = timeRange(clipStart(film), end + delta);
    shiftClips(
      side,
      later.map((clip) => ({ clip, delta })),
    );
  }
}

function shareTrims(sides: Sides): void {
  const [base, ...edited] = sides;
  const now = clipsById(edited);
  const mayBeTrimmed = (clip: Layer) =>
    (isGroup(clip) || clip.video) &&
    !clip.video?.loop &&
    !isHeld(clip) &&
    now.every((clips) => clips.has(clip.id) && !isUnmoved(clip, clips.get(clip.id)!)) &&
    // What follows has gone as far with the trim only where the film plays as fast.
    now.some((clips) => contentRate(clips.get(clip.id)!) === contentRate(clip));
  const maybe = outside(base).filter(mayBeTrimmed);
  if (!maybe.length) return;
  const [before, ...families] = sides.map(({ layers }) => listsBy(layers, familyOf));
  const trims = new Map<Layer, readonly [number, number]>();
  for (const clip of maybe) {
    const parts = families.map((known) => partsLeft(clip, before!, known));
    if (!parts.every(({ length }) => length)) continue;
    const [mine, theirs] = parts.map(edgesOf) as [[number, number], [number, number]];
    // One of them may have trimmed its other edge besides.
    const was = contentEdges(clip);
    const [from, to] = was.map((time, edge) =>
      isSameDelta(mine[edge]!, theirs[edge]!) ? mine[edge]! : time,
    ) as [number, number];
    const isBegun = isSameDelta(from, was[0]);
    // A group that begins earlier with what was put into it has been trimmed by nobody.
    const isGrown =
      isGroup(clip) && !isBegun && now.some((clips) => byStart(clips.get(clip.id)!, clip) !== 0);
    if (from < to && !isGrown && !(isBegun && isSameDelta(to, was[1]))) trims.set(clip, [from, to]);
  }
  const lateOf = (clip: Layer) => {
    const [from, to] = trims.get(clip)!;
    return (to - from) / contentRate(clip) - lengthOf(clip);
  };
  for (const some of together([...trims.keys()])) {
    const by = lateOf(some[0]!);
    const clips = some.filter((clip) => isSameDelta(lateOf(clip), by));
    const following = followingEnds(sides, clips, by);
    /** How much later what is left of a clip begins when nothing goes along with its new start. */
    const cutOf = (clip: Layer) =>
      clips.includes(clip) ? (trims.get(clip)![0] - contentEdges(clip)[0]) / contentRate(clip) : 0;
    const unrest = (by: (clip: Layer) => number) => unrestIn(sides, outside(base), by);
    const staysInPlace = unrest(() => 0) - unrest(cutOf) >= following.gain;
    if (!staysInPlace) shiftClips(base, following.shifts);
    for (const clip of clips) trim(base, clip, trims.get(clip)!, staysInPlace);
  }
}

/** Gives a clip other edges in its content. It begins when it did, unless all that is left of it plays when it did. */
function trim(
  project: Project,
  clip: Layer,
  [from, to]: readonly [number, number],
  staysInPlace: boolean,
): void {
  const rate = contentRate(clip);
  const start = staysInPlace ? beginOf(clip) + from / rate : clipStart(clip);
  const delta = start - from / rate - beginOf(clip);
  if (isGroup(clip)) {
    clip.groupOrigin = start - from / rate;
    const held = groupDescendants(project, clip.id);
    shiftClips(
      project,
      held.map((one) => ({ clip: one, delta })),
    );
  } else {
    clip.video = { ...clip.video!, start: from, end: to };
  }
  clip.timing = timeRange(start, start + (to - from) / rate);
}

type Families = ReadonlyMap<string, readonly Layer[]>;

/** What is left of a clip on one side, with all that was cut off it since, if that is outside of groups. */
function partsLeft(clip: Layer, before: Families, now: Families): Layer[] {
  const isWhole = before.get(familyOf(clip))!.length === 1;
  const parts = (now.get(familyOf(clip)) ?? []).filter(
    (part) => (isWhole || part.id === clip.id) && !isHeld(part),
  );
  return parts.some(({ groupId }) => groupId) ? [] : parts;
}

/** The seconds of their content with which parts of a clip begin and end. */
function edgesOf(parts: readonly Layer[]): [number, number] {
  const edges = parts.map(contentEdges);
  return [Math.min(...edges.map(([from]) => from)), Math.max(...edges.map(([, to]) => to))];
}
