/** Clips that lie in a row on their track, one right after the other, as takes do. */
import { listsBy } from '../../base/lists-by.ts';
import { clipEnd, clipStart, clipTrackId } from '../../clips/clips.ts';
import { contentRate } from '../../clips/content.ts';
import { isAudioSource } from '../../clips/playback.ts';
import { isGroup } from '../../document/group-model.ts';
import type { Layer } from '../../records/project.ts';
import { familyOf, wholeOf } from '../cuts/cuts-since.ts';
import { movedTo } from '../given-times.ts';
import { isSameDelta, isUnmoved } from '../joined-times.ts';
import { SLACK } from '../places/film-places.ts';
import { byId, clipsById, type Sides } from '../sides.ts';
import { pairsIn, pairsInStep } from '../sounds-in-step.ts';
import { contentEdges } from './followed-ends.ts';

/** The clips of a track in the base, and on each side. */
export type Row = readonly [base: Layer[], local: Layer[], remote: Layer[]];

export const idsOf = (clips: readonly Layer[]) => clips.map(({ id }) => id);

const lengthOf = (clip: Layer) => clipEnd(clip) - clipStart(clip);
const inOrder = (clips: readonly Layer[]) => clips.toSorted((a, b) => clipStart(a) - clipStart(b));

/** Seconds behind the clips of a row that are free. */
export const gapsIn = (row: readonly Layer[]): ReadonlyMap<string, number> =>
  new Map(row.slice(1).map((clip, place) => [row[place]!.id, clipStart(clip) - clipEnd(row[place]!)]));

export interface Rows {
  rows: readonly Row[];
  pairs: ReadonlyMap<string, string>;
  /** The sides that have given a row another order. */
  reordered: readonly (1 | 2)[];
}

/** The rows in which both have worked, if one side has done more than can be told one by one. */
export function metRows(sides: Sides): Rows | undefined {
  const { rows: found, pairs } = foundRows(sides);
  // What others look like, and how they play, doesn't matter.
  const all = found.filter((row) => isWorkedOn(row, 1) || isWorkedOn(row, 2));
  const reordered = ([1, 2] as const).filter((side) => all.some((row) => isReordered(row, side)));
  // Where nobody has given them another order, other steps know better why the last one lies apart.
  const rows = reordered.length ? all : all.filter((row) => !lateIn(row, 1) && !lateIn(row, 2));
  const areMet = (side: 1 | 2, other: 1 | 2) =>
    rows.some((row) => (hasAdded(row, side) || hasPacedGroup(row, side)) && hasTrimmed(row, other));
  const isMet = reordered.length > 0 || areMet(1, 2) || areMet(2, 1);
  return isMet ? { rows, pairs, reordered } : undefined;
}

/**
 * Sounds go along with their films. Where one side has drawn some away from those, all of their track lie in a row of their own, if they are as
 * long as their films, and in no other order.
 */
function foundRows(sides: Sides): Pick<Rows, 'rows' | 'pairs'> {
  const pairs = pairsInStep(sides);
  const heard = pairsIn(sides[0]).filter(({ sound }) => !sound.groupId);
  const loose = new Set(heard.flatMap(({ sound }) => (pairs.has(sound.id) ? [] : clipTrackId(sound))));
  const copies = clipsById(sides);
  const isAsLong = ({ film, sound }: (typeof heard)[number]) =>
    copies.every((clips) => {
      const [seen, own] = [clips.get(film.id), clips.get(sound.id)];
      return !seen || !own || !isTrimmed(seen, own);
    });
  const isLoose = (id: string) =>
    copies.some((clips) => clips.has(id) && loose.has(clipTrackId(clips.get(id)!)));
  const others = new Map([...pairs].filter(([sound]) => !isLoose(sound)));
  const rows = loose.size && heard.every(isAsLong) ? rowsIn(sides, others) : [];
  const [main] = rows;
  const sounds = rows.filter(([[first]]) => loose.has(clipTrackId(first!)));
  const isInOrder = (row: Row) =>
    row !== main && ([1, 2] as const).every((side) => !isReordered(row, side) || isReordered(main!, side));
  const areRows = main && sounds.length === loose.size && sounds.every(isInOrder);
  return areRows ? { rows, pairs: others } : { rows: rowsIn(sides, pairs), pairs };
}

/** The rows of all tracks, those of films and the longest ones first. Sounds are left out that go along with their films. */
function rowsIn(sides: Sides, pairs: ReadonlyMap<string, string>): Row[] {
  const [before, ...now] = sides.map(({ layers }) => byId(layers));
  const outside = sides.map(({ layers }) => layers.filter(({ id, groupId }) => !groupId && !pairs.has(id)));
  const [tracks, ...others] = outside.map((clips) => listsBy(clips, clipTrackId));
  const added = outside.slice(1).map((clips) => clips.filter((clip) => !before!.has(clip.id)));
  /** The films of which each side still has the sound, and how far that has moved. */
  const heard = now.map(
    (side) =>
      new Map(
        [...pairs].flatMap(([id, film]): [string, number][] => {
          const [was, is] = [before!.get(id), side.get(id)];
          return was && is ? [[film, clipStart(is) - clipStart(was)]] : [];
        }),
      ),
  );
  const rows = [...tracks!].flatMap(([id, clips]): Row[] => {
    const isElsewhere = ({ id: clip }: Layer) =>
      now.some((side) => {
        const other = side.get(clip);
        return other && (other.groupId || clipTrackId(other) !== id);
      });
    if (clips.length < 2 || clips.some(isElsewhere)) return [];
    const old = inOrder(clips);
    const gaps = gapsIn(old);
    const [mine, theirs] = now.map((side, index) => {
      const beside = added[index]!.filter((clip) => clipTrackId(clip) !== id);
      const gone = old.filter((clip) => !side.has(clip.id));
      // Behind the last one no gap tells that a film was deleted without its sound.
      const last = old.slice(old.findLastIndex(({ id }) => side.has(id)) + 1);
      const left = last.every(({ id }) => heard[index]!.has(id)) ? last : [];
      return filledRow(inOrder(others[index]!.get(id) ?? []), {
        ...{ old, gaps, gone, left },
        ...{ added: beside, heard: heard[index]! },
      });
    });
    return mine?.length && theirs?.length ? [[old, mine, theirs]] : [];
  });
  const isHeard = ([[first]]: Row) => Number(isAudioSource(first!.src));
  return rows.sort((a, b) => isHeard(a) - isHeard(b) || b[0].length - a[0].length);
}

interface RowBefore {
  old: readonly Layer[];
  gaps: ReadonlyMap<string, number>;
  /** What one side has put onto other tracks. */
  added: readonly Layer[];
  /** What it has deleted. */
  gone: readonly Layer[];
  /** Those of them that were the last ones, and have left their places free. */
  left: readonly Layer[];
  /** How far the sounds of films have moved. */
  heard: ReadonlyMap<string, number>;
}

/**
 * The clips of a track with what lies on another one in a gap that was made for it, and with deleted ones whose places are still free.
 * Undefined if there is any other gap but before the last one.
 */
function filledRow(
  clips: readonly Layer[],
  { old, gaps, added, gone, left, heard }: RowBefore,
): Layer[] | undefined {
  const row: Layer[] = [];
  const places = new Map(old.map(({ id }, place) => [id, place]));
  /** Where the next clip of the row begins. */
  const endOf = (clip: Layer) => clipEnd(clip) + (gaps.get(clip.id) ?? 0);
  const deleted = new Set(gone);
  /** What was deleted behind the last clip, or beside the next one: that may have been put on its other side before. */
  const goneBetween = (last: Layer | undefined, clip: Layer) => {
    const [behind, place] = [last ? places.get(last.id)! + 1 : 0, places.get(clip.id)!];
    const beside = [behind, place - 1, place + 1].sort((a, b) => a - b);
    return beside.flatMap((one) => old[one] ?? []).filter((one) => deleted.has(one));
  };
  /** What lies one after the other in all the time before a clip. */
  const fillersOf = (clip: Layer): Layer[] | undefined => {
    const fillers: Layer[] = [];
    for (;;) {
      const last = fillers.at(-1) ?? row.at(-1);
      const from = last ? endOf(last) : clipStart(old[0]!);
      const free = clipStart(clip) - from;
      if (isSameDelta(free, 0)) return fillers;
      const fits = (one: Layer) =>
        lengthOf(one) < free + SLACK && ![row, fillers].some((some) => some.some(({ id }) => id === one.id));
      const there = added.find((one) => isSameDelta(clipStart(one), from) && fits(one));
      const left = goneBetween(last, clip).find(fits);
      if (!there && !left) return undefined;
      fillers.push(there ?? movedTo(left!, from));
    }
  };
  /** Whether the last one was moved away from the others. */
  const isAway = (clip: Layer) => {
    const [was, last] = [old.at(-1)!, row.at(-1)!];
    const before = old.find(({ id }) => id === last.id);
    if (!before || clip.id !== was.id || clip !== clips.at(-1)) return false;
    const along = Math.max(clipStart(last) - clipStart(before), 0);
    return clipStart(clip) > Math.max(endOf(last), clipStart(was) + along + SLACK);
  };
  for (const clip of clips) {
    const fillers = fillersOf(clip);
    if (!fillers && row.length && !isAway(clip)) return undefined;
    row.push(...(fillers ?? []), clip);
  }
  for (const clip of row.length ? left : []) {
    const from = endOf(row.at(-1)!);
    // Something else may lie there by now.
    if (!isSameDelta(from - clipStart(clip), heard.get(clip.id)!)) break;
    row.push(movedTo(clip, from));
  }
  return row;
}

/** How much later the last clip of the base begins on one side than right after the one before it. */
export function lateIn(row: Row, side: 1 | 2): number {
  const last = row[0].at(-1)!.id;
  const [before, clip] = row[side].slice(-2);
  const gap =
    clip?.id === last ? clipStart(clip) - clipEnd(before!) - (gapsIn(row[0]).get(before!.id) ?? 0) : 0;
  return isSameDelta(gap, 0) ? 0 : gap;
}

/** Whether one side has changed a row. */
function isWorkedOn(row: Row, side: 1 | 2): boolean {
  const [before, now] = [row[0], row[side]];
  return (
    before.length !== now.length ||
    before.some((clip, place) => {
      const other = now[place]!;
      return (
        clip.id !== other.id || !isSameDelta(clipStart(clip), clipStart(other)) || isTrimmed(clip, other)
      );
    })
  );
}

/** Whether one side has put clips that were there into another order. */
function isReordered(row: Row, side: 1 | 2): boolean {
  const places = new Map(row[0].map(({ id }, place) => [id, place]));
  const known = row[side].flatMap(({ id }) => places.get(id) ?? []);
  return known.some((place, index) => place < (known[index - 1] ?? 0));
}

function hasAdded(row: Row, side: 1 | 2): boolean {
  const before = new Set(idsOf(row[0]));
  return row[side].some(({ id }) => !before.has(id));
}

/** Whether one side has trimmed a clip that was there. What it has only cut goes on with the next one. */
function hasTrimmed(row: Row, side: 1 | 2): boolean {
  const now = row[side];
  const places = new Map(now.map(({ id }, place) => [id, place]));
  return row[0].some((clip) => {
    let place = places.get(clip.id);
    if (place === undefined || isUnmoved(clip, now[place]!)) return false;
    const [start, end] = contentEdges(clip);
    let [from, to] = contentEdges(now[place]!);
    for (let next = now[++place]; next && wholeOf(next) === familyOf(clip); next = now[++place]) {
      const edges = contentEdges(next);
      if (!isSameDelta(edges[0], to)) return true;
      to = edges[1];
    }
    return !isSameDelta(from, start) || !isSameDelta(to, end);
  });
}

/** Whether one side has given a group another speed, and has drawn what follows to its new end. */
function hasPacedGroup(row: Row, side: 1 | 2): boolean {
  const before = byId(row[0]);
  return row[side].some(
    (clip) => isGroup(clip) && !isSameDelta(contentRate(clip), contentRate(before.get(clip.id) ?? clip)),
  );
}

export function isTrimmed(clip: Layer, other: Layer): boolean {
  if (isUnmoved(clip, other)) return false;
  const edges = contentEdges(other);
  return contentEdges(clip).some((edge, index) => !isSameDelta(edge, edges[index]!));
}
