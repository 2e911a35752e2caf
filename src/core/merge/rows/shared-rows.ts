/**
 * Who trims, deletes, adds or reorders takes that lie in a row moves all that follows. So where one side has given a row another order, or
 * puts something into it while the other one trims it, the rows are joined as lists, and laid out again in all copies. Other edits can be told
 * one by one.
 */
import { listsBy } from '../../base/lists-by.ts';
import { TIMES, timesOf } from '../../clips/clip-times.ts';
import { clipEnd, clipStart, clipTrackId } from '../../clips/clips.ts';
import { contentRate, contentStart } from '../../clips/content.ts';
import { isAudioSource } from '../../clips/playback.ts';
import { type Span, timeRange } from '../../clips/time-span.ts';
import { groupDescendants, isGroup } from '../../document/group-model.ts';
import { conflictAt, projectEqual } from '../../document/project-merge.ts';
import { changeVideo } from '../../edits/change-video.ts';
import { clipEffects } from '../../edits/effect-placement.ts';
import { setGroupSpeed } from '../../edits/groups/group-timing.ts';
import { removeClips } from '../../edits/remove-clips.ts';
import { type Shift, shiftClips } from '../../edits/ripple.ts';
import type { Conflict, Layer, Project } from '../../records/project.ts';
import { cutsSince } from '../cuts/cuts-since.ts';
import { makeCuts } from '../cuts/make-cut.ts';
import { movedTo } from '../given-times.ts';
import { partNewGroups } from '../groups/new-groups.ts';
import { isSameDelta } from '../joined-times.ts';
import { SLACK } from '../places/film-places.ts';
import { isAsBefore } from '../places/told-places.ts';
import { unplaced } from '../shared-deletions.ts';
import { type Copies, clipsById, type Sides, wholeCopy } from '../sides.ts';
import { beginOf } from '../sounds-in-step.ts';
import { contentEdges, isDisputed } from './followed-ends.ts';
import { areSwapped, joinOrders } from './joined-orders.ts';
import { gapsIn, idsOf, isTrimmed, lateIn, metRows, type Row, type Rows } from './track-rows.ts';

/** A clip in the copies that have it. */
type Known = readonly (Layer | undefined)[];

/** What of a clip is to be shown, and how fast. */
interface Shown {
  /** The copies that have its first second and its last one. */
  first: Layer;
  last: Layer;
  /** Seconds of content for one of the timeline. */
  rate: number;
}

/** Where a clip of a row is to lie. */
interface Place extends Shown {
  start: number;
  end: number;
  /** When the first second of its content plays, or would. */
  begin: number;
}

/** What is to be done in all copies. */
interface Layout {
  gone: Set<string>;
  /** What one side has deleted though the other one has worked on it: somebody has to choose. */
  kept: Set<string>;
  places: Map<string, Place>;
  shifts: readonly [Shift[], Shift[], Shift[]];
  conflicts: Conflict[];
}

/** Where something else was done, too, nobody can tell what has moved for what. */
function need(isTold: boolean): asserts isTold {
  if (!isTold) throw new Error('It is not told');
}

export function shareRows(sides: Sides, conflicts: Conflict[]): void {
  const [base, local, remote] = sides;
  if (isAsBefore(base, local) || isAsBefore(base, remote)) return;
  // They leave their clips where they are.
  const groupAgain = partNewGroups(sides);
  layRows(sides, conflicts);
  groupAgain();
}

function layRows(sides: Sides, conflicts: Conflict[]): void {
  const found = metRows(sides);
  if (!found) return;
  const copies = sides.map(wholeCopy) as unknown as Sides;
  try {
    // What was cut off looks new before.
    const rows = shareSplits(copies) ? metRows(copies) : found;
    if (!rows) return;
    const layout = layoutOf(copies, rows);
    layOut(copies, layout);
    conflicts.push(...layout.conflicts);
    for (const [index, side] of sides.entries()) Object.assign(side, copies[index]);
  } catch {
    // It isn't told, or a group can't play that fast.
  }
}

/** Cuts what one side has cut in all copies. Tells whether there was anything. */
function shareSplits(sides: Sides): boolean {
  const [base, local, remote] = sides;
  const cuts = [local, remote].map((side) => cutsSince(base, side));
  const families = cuts.map((known) => new Set(known.map(({ whole }) => whole)));
  need(![...families[0]!].some((id) => families[1]!.has(id)));
  const all = cuts.flat().sort((a, b) => Number(b.isGroup) - Number(a.isGroup) || b.from - a.from);
  need(all.every(({ still, pause, freeze }) => !still && !pause && freeze === undefined));
  const trimmed = new Set<string>();
  for (const side of sides) need(!makeCuts(side, all, trimmed).length);
  need(!trimmed.size);
  return all.length > 0;
}

function layOut(sides: Sides, { gone, kept, places, shifts }: Layout): void {
  const rates = new Map(sides[0].layers.map((clip) => [clip.id, contentRate(clip)]));
  // A film that the other side has made faster by itself is to play just as fast in the end.
  const isAsFast = (clip: Layer) => (rates.get(clip.id) ?? 1) === contentRate(clip);
  for (const [index, side] of sides.entries()) {
    if (gone.size) removeClips(side, gone);
    /** In the base, what is disputed only moves: the work on it is to be seen. */
    const isLeft = ({ id }: Layer) => !index && kept.has(id);
    for (const clip of side.layers) {
      const { rate } = places.get(clip.id) ?? {};
      if (!rate || isLeft(clip) || isSameDelta(contentRate(clip), rate)) continue;
      if (!isGroup(clip)) {
        playInPlace(side, clip.id, rate);
        continue;
      }
      need(groupDescendants(side, clip.id).every(isAsFast));
      setGroupSpeed(side, clip.id, rate);
    }
    const laid = side.layers.flatMap((clip): Shift[] => {
      const place = places.get(clip.id);
      return place ? [{ clip, delta: place.begin - beginOf(clip) }] : [];
    });
    shiftClips(
      side,
      [...shifts[index]!, ...laid].filter(({ delta }) => delta),
    );
    for (const clip of side.layers) {
      const place = places.get(clip.id);
      if (!place || isLeft(clip)) continue;
      const { first, last } = place;
      clip.timing = { ...clip.timing, ...timeRange(place.start, place.end) };
      if (first.groupTrimmed || last.groupTrimmed) {
        clip.groupTrimmed = true;
        clip.groupOrigin = place.begin;
      }
      if (clip.video) clip.video = { ...clip.video, start: first.video!.start, end: last.video!.end };
    }
  }
}

/** Gives a clip another speed. What follows it stays there with its effects, and with what groups hold, until it is laid out. */
function playInPlace(project: Project, id: string, speed: number): void {
  const alone = { ...project, layers: project.layers.filter((clip) => clip.id === id) };
  changeVideo(alone, id, { speed });
  project.layers = project.layers.map((clip) => (clip.id === id ? alone.layers[0]! : clip));
}

function layoutOf(sides: Sides, { rows, pairs, reordered }: Rows): Layout {
  const layout: Layout = {
    gone: new Set(),
    kept: new Set(),
    places: new Map(),
    shifts: [[], [], []],
    conflicts: [],
  };
  const { gone, kept, places, shifts } = layout;
  const clips = clipsById(sides);
  const [main] = rows as [Row];
  need(sides.every(({ layers }) => layers.every(({ sceneId }) => !sceneId)));

  /**
   * Takes out what one side has deleted. What the other one has worked on stays in the `row` until somebody has chosen, if its place is free,
   * and so does its sound.
   */
  const drop = (id: string, row?: Row) => {
    const [clip, own, other] = clips.map((side) => side.get(id));
    if (!clip || (own && other)) return;
    const isAlike = [own, other].every(
      (now, index) => !now || isLeft([clip, now], [sides[0], sides[index + 1]!]),
    );
    if (!isAlike) {
      need(kept.has(pairs.get(id) ?? '') || row?.every((side) => idsOf(side).includes(id)) === true);
      kept.add(id);
      return;
    }
    gone.add(id);
  };

  /** Puts a clip where it is to begin, with the second of its content with which it begins then. */
  const lay = (id: string, known: Known, startOf: (early: number) => number): number => {
    const shown = shownOf(known, 1 / sides[0].fps);
    const { first, last, rate } = shown;
    const early = contentStart(first) / rate;
    const start = startOf(early);
    // What was put into a film and into its sounds lies in both rows.
    need(isSameDelta(places.get(id)?.start ?? start, start));
    const end = start + contentEdges(last)[1] / rate - early;
    places.set(id, { ...shown, start, end, begin: start - early });
    if (areAll(known) && isDisputed(known)) {
      const [base, local, remote] = known.map((clip) =>
        timesOf(clip === known[0] ? clip : movedTo(clip, start)),
      );
      layout.conflicts.push(conflictAt(['layers', id, TIMES], { base, local, remote }));
    }
    return end;
  };

  /** How far what lies at a time of a row moves to another one: with the clip there, or where that is gone with the end of those before it. */
  const wayAt = (time: number, row: readonly Layer[], spans: ReadonlyMap<string, Span>) => {
    const below = row.find((clip) => clipEnd(clip) - time > SLACK);
    if (!below) return Math.max(...[...spans.values()].map(({ end }) => end)) - clipEnd(row.at(-1)!);
    const now = spans.get(below.id);
    if (now) return now.start - clipStart(below);
    const last = row.findLast((clip) => clipEnd(clip) < time + SLACK && spans.has(clip.id));
    if (last) return spans.get(last.id)!.end - clipEnd(last);
    const left = row.flatMap(({ id }) => spans.get(id) ?? []);
    return left.length ? Math.min(...left.map(({ start }) => start)) - clipStart(row[0]!) : 0;
  };

  /** When the clips of the row play on each side. */
  const own = main.map(
    (row) => new Map(row.map((clip) => [clip.id, { start: clipStart(clip), end: clipEnd(clip) }])),
  );
  /** How far a side has moved what lay at a time of the base. */
  const movedAt = (time: number, side: 1 | 2) => wayAt(time, main[0], own[side]!);

  /** When they do so in the end. */
  let joined: ReadonlyMap<string, Span> = new Map();
  /** How far what lies at a time of one copy moves in the end. */
  const deltaAt = (time: number, copy: 0 | 1 | 2) => wayAt(time, main[copy], joined);

  /**
   * How much further the films that one side has put in push what begins at a time of the base than they have done there: the other side has put
   * them before what it lies over, or behind that.
   */
  const roomFor = (was: number, deltas: readonly number[]) => {
    const rooms = reordered.map((side) => {
      const [there, here] = (side === 1 ? deltas : deltas.toReversed()) as [number, number];
      const added = main[side === 1 ? 2 : 1].filter((clip) => !clips[0].has(clip.id) && places.has(clip.id));
      const sumOf = (countOf: (clip: Layer) => number) =>
        added.reduce((sum, clip) => sum + countOf(clip) * (clipEnd(clip) - clipStart(clip)), 0);
      const hasPushed = (clip: Layer) => Number(clipStart(clip) < was + here + SLACK);
      const below = main[side].find((clip) => clipEnd(clip) - was - there > SLACK && places.has(clip.id));
      if (!below || !isSameDelta(here, sumOf(hasPushed))) return 0;
      // Where both have reordered the row, what it lies over may have moved without it.
      const last = Math.min(
        places.get(below.id)!.start,
        reordered.length === 1 ? Infinity : was + there + SLACK,
      );
      return sumOf((clip) => Number(places.get(clip.id)!.start < last) - hasPushed(clip));
    });
    return rooms.reduce((sum, room) => sum + room, 0);
  };

  /** How far something moves in the end that begins at a time of the base, and has moved on both sides. Nobody can tell of all. */
  const deltaFrom = (was: number, deltas: readonly number[]) => {
    // What begins before the row stays where that gets longer.
    const isBehind = was > clipStart(main[0][0]!) - SLACK;
    const isLeft = deltas.every((delta) => isSameDelta(delta, 0));
    const alone = ([1, 2] as const).filter((side) => !isSameDelta(deltas[side - 1]!, movedAt(was, side)));
    if (isBehind && !isLeft && !(alone.length && reordered.length) && alone.length < 2) {
      // It goes along with what it lies over for the side that has moved it for its own sake, or that alone hasn't deleted the clip there.
      const below = main[0].find((clip) => clipEnd(clip) - was > SLACK);
      const known = ([1, 2] as const).filter((side) => below && own[side]!.has(below.id));
      const [side] = alone.length ? alone : known.length === 1 ? known : [];
      const now = side ? was + deltas[side - 1]! : was;
      return now + deltaAt(now, side ?? 0) - was;
    }
    // It stays over a clip that only both sides together have moved.
    const below = isBehind && isLeft ? main[0].find((clip) => clipEnd(clip) - was > SLACK) : undefined;
    const isThere = (side: 1 | 2) =>
      isSameDelta(own[side]!.get(below!.id)?.start ?? Infinity, clipStart(below!));
    if (below && isThere(1) && isThere(2)) return deltaAt(was, 0);
    const isTold = reordered.length > 0 || deltas.some((delta) => isSameDelta(delta, 0));
    return isTold
      ? deltas.reduce((sum, delta) => sum + delta, isBehind ? roomFor(was, deltas) : 0)
      : undefined;
  };

  for (const row of rows) {
    for (const { id } of row[0]) drop(id, row);
    const known = clipsById(row.map((layers) => ({ layers })));
    const [old, ...first] = row.map(([clip]) => clip!) as [Layer, Layer, Layer];
    // Who has trimmed the beginning away hasn't moved the film.
    const isTrimmedAway = (clip: Layer) =>
      [clipStart, contentStart].every((edgeOf) => !isSameDelta(edgeOf(clip), edgeOf(old)));
    need(!first.some((clip) => clip.id === old.id && isTrimmedAway(clip)));
    const [was, now] = [clipStart(old), first.map(clipStart)];
    const deltas = now.map((time) => time - was);
    // Only one side may have moved the whole film. An intro begins it all the same.
    const left = deltas.filter((delta) => isSameDelta(delta, 0));
    const areKnown = first.every(({ id }) => clips[0].has(id));
    if (row === main) need(left.length === 2 || (left.length === 1 && areKnown));
    const isOwn = row === main || (isAudioSource(old.src) && left.length > 0);
    const delta = isOwn ? deltas[0]! + deltas[1]! : deltaFrom(was, deltas);
    need(delta !== undefined);
    const start = was + delta;
    let end = start;
    const gaps = gapsIn(row[0]);
    const lates = [lateIn(row, 1), lateIn(row, 2)] as const;
    need(lates.includes(0));
    const order = joinOrders(row.map(idsOf) as [string[], string[], string[]]);
    const late = lates[0] + lates[1];
    // The other side may have put it before others, which nobody has moved away.
    need(!late || order.at(-1) === row[0].at(-1)!.id);
    // Behind the last one that was there nothing makes room: what both have put there begins at the same time.
    const last = order.findLastIndex((id) => known[0]!.has(id));
    const sideOf = (place: number) => known.findIndex((side) => side.has(order[place]!));
    let free = start;
    for (const [place, id] of order.entries()) {
      const copies = known.map((side) => side.get(id));
      if (place > last + 1 && sideOf(place) !== sideOf(place - 1)) end = free;
      end = lay(id, copies, () => (id === order.at(-1) ? end + late : end)) + (gaps.get(id) ?? 0);
      if (place <= last) free = end;
    }
    if (row === main) joined = new Map(places);
  }
  for (const [sound, film] of pairs) {
    drop(sound);
    const place = gone.has(sound) ? undefined : places.get(film);
    const copies = clips.map(
      (side) => side.get(sound) ?? (kept.has(sound) ? clips[0].get(sound) : undefined),
    );
    if (place) lay(sound, copies, (early) => place.begin + early);
  }
  /**
   * How far a sound moves that one side has drawn away from its film, while the other one has reordered the takes: with those over it, if they stay
   * together.
   */
  const deltaOfDrawn = (copies: Copies) => {
    const [old] = copies;
    const isDrawn = (side: 1 | 2) => {
      const delta = clipStart(copies[side]) - clipStart(old);
      return ![0, movedAt(clipStart(old), side)].some((along) => isSameDelta(delta, along));
    };
    const [side, both] = ([1, 2] as const).filter(isDrawn);
    const other = side === 1 ? 2 : 1;
    if (!isAudioSource(old.src) || !side || both || !reordered.includes(other)) return undefined;
    // More than the order has changed.
    need(isSameDelta(movedAt(Infinity, other), 0));
    const [before, now] = [main[0], main[other]].map(idsOf) as [string[], string[]];
    // Who lets two takes change places that lie apart has moved nothing else.
    const isSwap = areSwapped(
      before,
      before.filter((id, place) => now[place] !== id),
    );
    const sound = copies[side];
    const [start, end] = [clipStart(sound), clipEnd(sound) - 2 * SLACK];
    // It may begin a little before them.
    const [first, last] = [start + (end - start) / 5, end].map((time) => deltaAt(time, side));
    return beginOf(sound) - beginOf(old) + (!isSwap && isSameDelta(first!, last!) ? first! : 0);
  };
  const inRows = new Set([...places.keys(), ...rows.flat(2).map(({ id }) => id)]);
  for (const index of [0, 1, 2] as const) {
    const side = sides[index];
    const begin = clipStart(main[index][0]!);
    const isMoved = !isSameDelta(deltaAt(begin, index), 0);
    const isAhead = (clip: Layer) => isMoved && clipStart(clip) < begin - SLACK;
    const isSubtitle = ({ text }: Layer) => text?.role === 'subtitle';
    const isCloser = (clip: Layer, last: Layer | undefined) =>
      last !== undefined && deltaAt(clipStart(clip), index) < deltaAt(clipStart(last), index) - SLACK;
    /** The tracks of subtitles that stay together: the first ones lie before takes that move, or the others would come to lie over them. */
    const staying = new Set(
      [...listsBy(side.layers.filter(isSubtitle), clipTrackId)].flatMap(([track, row]) =>
        row.some((clip, place) => isAhead(clip) || isCloser(clip, row[place - 1])) ? track : [],
      ),
    );
    for (const clip of side.layers) {
      if (clip.groupId || inRows.has(clip.id)) continue;
      const copies = clips.map((copy) => copy.get(clip.id));
      const [old, own, other] = copies;
      if (old && own && other) {
        // What follows something faster on its track has moved for that alone.
        need([own, other].every((one) => contentRate(one) === contentRate(old)));
        const deltas = [own, other].map((one) => beginOf(one) - beginOf(old));
        const delta = deltaOfDrawn([old, own, other]) ?? deltaFrom(clipStart(old), deltas);
        // The person may have left a sound behind when they deleted or moved its film.
        need(delta !== undefined || isAudioSource(clip.src));
        if (delta !== undefined) shifts[index].push({ clip, delta: delta + beginOf(old) - beginOf(clip) });
      }
      need(old !== undefined || !clip.partOf);
      // What was put over takes stays there while the other side gives those another order, and so does what was put before them.
      const isStaying = isSubtitle(clip) ? staying.has(clipTrackId(clip)) : isAhead(clip);
      const isAlong = !old && !isStaying && !reordered.some((one) => one !== index);
      if (isAlong) shifts[index].push({ clip, delta: deltaAt(clipStart(clip), index) });
    }
  }
  return layout;
}

/** Whether one side has at most moved a clip that the other one has deleted, with all that it holds. */
function isLeft(
  [clip, now]: readonly [Layer, Layer],
  projects: readonly Sides[number][],
  delta = beginOf(now) - beginOf(clip),
): boolean {
  const [was, is] = projects.map((project) =>
    clipEffects(project, clip.id).map(({ segment: { start: _, end: __, ...range } }) => range),
  );
  const isAlike = projectEqual(was, is) && projectEqual(unplaced(clip), unplaced(now));
  const isAlong = isSameDelta(beginOf(now) - beginOf(clip), delta) && !isTrimmed(clip, now);
  const [held, left] = projects.map((project) => (isGroup(clip) ? groupDescendants(project, clip.id) : []));
  return (
    isAlike &&
    isAlong &&
    held!.length === left!.length &&
    held!.every((member, place) => isLeft([member, left![place]!], projects, delta))
  );
}

const areAll = (copies: Known): copies is Copies => !copies.includes(undefined);

/** What is shown of a clip, as either side has trimmed it. `least` is a frame. */
function shownOf(copies: Known, least: number): Shown {
  const known = copies.filter((clip) => clip !== undefined);
  const [clip] = known as [Layer];
  const isPlain = ({ transitionIn, video }: Layer) => !transitionIn && !video?.loop && !video?.reverse;
  need(known.every((one) => isPlain(one) && !one.video === !clip.video));
  if (known.length === 1) return { first: clip, last: clip, rate: contentRate(clip) };
  need(areAll(copies));
  const [first, last] = [0, 1].map((edge) => {
    const [was, mine, theirs] = copies.map((one) => contentEdges(one)[edge]!) as [number, number, number];
    return isSameDelta(was, mine) && !isSameDelta(was, theirs) ? copies[2] : copies[1];
  }) as [Layer, Layer];
  need(contentEdges(last)[1] - contentStart(first) > least);
  const [was, mine, theirs] = copies.map(contentRate) as [number, number, number];
  need([was, theirs].includes(mine) || was === theirs);
  return { first, last, rate: mine === was ? theirs : mine };
}
