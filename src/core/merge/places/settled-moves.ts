/** The moves that lead from one film to another one: for their own sake, or to the clip before. */
import { listsBy } from '../../base/lists-by.ts';
import { isSameDelta } from '../joined-times.ts';
import { byId } from '../sides.ts';
import { pack } from './content-edits.ts';
import {
  copyOf,
  type Film,
  gapBefore,
  gapBeforePart,
  outside,
  type Place,
  playsWith,
  SLACK,
} from './film-places.ts';
import { closeGap, type Edit, firstBehind, move, redo, reorder, swap } from './place-edits.ts';
import { areSwapped, movedIn } from './row-orders.ts';

/** Long films must be merged quickly, too. */
export const MOST_EDITS = 20;

interface Settled {
  edits: Edit[];
  /** The clips that were moved for their own sake. */
  moved: string[];
  /** How many were drawn to a clip from which they take over. */
  drawn: number;
  /** How many of them lie neither behind another one nor in its place. */
  unexplained: number;
  /** Those that were moved once new clips had pushed them. */
  strays: string[];
}

interface Settling {
  moved: ReadonlySet<string>;
  parts: ReadonlySet<string>;
  isFirst: boolean;
  mayMove: boolean;
  isAlone: (id: string) => boolean;
  mostStrays: number;
  /** The film before anything was done. */
  old: readonly Place[];
}

/** Moves clips, or draws them to the one before them, until they lie as in another film. */
export function settle(
  film: Film,
  wanted: readonly Place[],
  { moved, parts, isFirst, mayMove, isAlone, mostStrays, old }: Settling,
): Settled | undefined {
  const settled: Settled = { edits: [], moved: [], drawn: 0, unexplained: 0, strays: [] };
  const places = byId(wanted);
  const startOf = ({ id, start }: Place) => places.get(id)?.start ?? start;
  const deltaOf = (place: Place) => startOf(place) - place.start;
  if (film.places.every((place) => place.home || Math.abs(deltaOf(place)) < SLACK / 2)) return settled;
  const all = outside(film).sort((a, b) => a.start - b.start);
  // Whoever moves all at once may have put new clips there after that.
  const [first] = all;
  const begun = byId(old);
  /** The film with which a sound has moved. */
  const filmOf = ({ id }: Place) => {
    const [sound, now] = [begun.get(id), places.get(id)];
    const isWith = (film: Place) => {
      const next = places.get(film.id);
      return next && playsWith(sound!, film) && playsWith(now!, next);
    };
    return sound?.heard !== undefined && now ? old.find(isWith)?.id : undefined;
  };
  const isWhole = all.every((place) => isSameDelta(deltaOf(place), deltaOf(first!)));
  // No edit here moves more than two clips on.
  if (all.filter((place) => deltaOf(place) > SLACK).length > 2 * MOST_EDITS + mostStrays) return undefined;
  const isDone = (edit: Edit, ...ids: string[]) => {
    settled.moved.push(...ids);
    return settled.edits.push(edit) <= MOST_EDITS && redo([film, film], [edit]);
  };
  const reordered = [...listsBy(all, ({ track }) => track).values()].filter((row) =>
    row.some((place, index) => index && startOf(place) < startOf(row[index - 1]!) - SLACK),
  );
  for (const [{ track }] of reordered.sort(soundsLast) as [Place][])
    for (const { id, edit } of reorderedIn(track, film, places)) if (!isDone(edit, id)) return undefined;
  /** The clips whose parts were drawn together, and the tracks on which others have followed those. */
  const [packed, followed] = [new Set<string>(), new Set<string>()];
  const isBehindPacked = ({ track, start }: Place) =>
    film.places.some((one) => one.track === track && packed.has(one.family) && isSameDelta(one.end, start));
  for (const place of all) {
    const later = swappedWith(place, film, places);
    const exchange = () => swap(place.id, later!.id, [place, later!].map(filmOf));
    // Two that have changed places over others may have been moved one by one.
    if (later && firstBehind(film, place) !== later) settled.unexplained++;
    if (later && !isDone(exchange(), place.id, later.id)) return undefined;
    const delta = deltaOf(place);
    if (isSameDelta(delta, 0)) continue;
    if (!moved.has(place.id)) return undefined;
    const isPacked = parts.has(place.id);
    const gap = isPacked ? gapBeforePart(film, place) : gapBefore(film, place);
    // The rest of a clip goes along where that is moved on.
    const isClosed = (delta < 0 || isPacked) && isSameDelta(delta, -gap);
    // What takes over from a clip was drawn over that before others came between them.
    const { start, after } = places.get(place.id)!;
    const isDrawn = after !== place.after && start < (places.get(after!)?.end ?? 0);
    if (!isClosed && !isDrawn && !mayMove && !isWhole) {
      if (settled.strays.push(place.id) > mostStrays) return undefined;
      continue;
    }
    if (!isClosed && isDrawn) settled.drawn++;
    else if (!isClosed) settled.unexplained++;
    const close = () => (isPacked ? pack(place.id, followed.has(place.track)) : closeGap(place.id, isFirst));
    const shove = () => move(place.id, delta, { isAlone: isAlone(place.id), film: filmOf(place) });
    if (!isDone(isClosed ? close() : shove(), place.id)) return undefined;
    if (isClosed && isPacked) packed.add(place.family);
    else if (isClosed && isBehindPacked(place)) followed.add(place.track);
  }
  return settled;
}

/** Sounds go along with their films. */
const soundsLast = ([a]: readonly Place[], [b]: readonly Place[]) =>
  Number(a!.heard !== undefined) - Number(b!.heard !== undefined);

interface Reordering {
  id: string;
  edit: Edit;
  /** Whether two have changed places over others, which may have been moved one by one. */
  isFar?: boolean;
}

/** What puts clips of a track before others, or behind them, if that alone has moved those. */
function reorderedIn(track: string, film: Film, wanted: ReadonlyMap<string, Place>): readonly Reordering[] {
  const { row, ways } = ordersIn(track, film, wanted);
  const isTold = (way: readonly Reordering[]) => {
    const copy = copyOf(film.places);
    if (!redo([copy, copy], editsOf(way))) return false;
    const left = byId(copy.places);
    return row.every(({ id }) => isSameDelta(left.get(id)!.start, wanted.get(id)!.start));
  };
  return ways.find(isTold) ?? [];
}

const editsOf = (way: readonly Reordering[]): Edit[] => way.map(({ edit }) => edit);

interface Orders {
  row: readonly Place[];
  /** The two that have changed places, if that is all. */
  swapped?: readonly string[];
  /** Of two neighbours either may have been moved. */
  ways: readonly (readonly Reordering[])[];
}

/** What gives the clips of a track the order that they are to have, wherever they lie then. */
function ordersIn(track: string, film: Film, wanted: ReadonlyMap<string, Place>): Orders {
  const row = outside(film).filter((place) => place.track === track && wanted.get(place.id)?.track === track);
  const [old, now] = [row, row.map(({ id }) => wanted.get(id)!)].map((some) =>
    some.toSorted((a, b) => a.start - b.start).map(({ id }) => id),
  ) as [string[], string[]];
  const changed = old.filter((id, place) => now[place] !== id);
  // Two alone have changed places. So have two neighbours that were moved without their films.
  const areHeard = row.some(({ heard }) => heard !== undefined);
  if (old.length < 3 || areSwapped(old, changed) || (areHeard && changed.length === 2))
    return { row, swapped: changed, ways: [] };
  const sets = [movedIn(old, now), movedIn(old.toReversed(), now.toReversed())];
  return {
    row,
    ways: [
      ...sets.filter(({ size }) => size && size <= MOST_EDITS).map((moved) => wayTo(now, moved)),
      ...(changed.length === 3 ? exchanges(old, now, changed) : []),
    ],
  };
}

/** How three clips can have changed places, two at a time. */
function exchanges(
  old: readonly string[],
  now: readonly string[],
  changed: readonly string[],
): Reordering[][] {
  const pairs = changed.flatMap((id, place) => changed.slice(place + 1).map((other) => [id, other] as const));
  return pairs.flatMap(([a, b]) =>
    pairs.flatMap(([c, d]): Reordering[][] => {
      const exchanged = (row: readonly string[], one: string, other: string) =>
        row.map((id) => (id === one ? other : id === other ? one : id));
      const first = exchanged(old, a, b);
      if (exchanged(first, c, d).some((id, place) => id !== now[place])) return [];
      const [early, late] = first.indexOf(c) < first.indexOf(d) ? [c, d] : [d, c];
      return [
        [
          { id: a, edit: swap(a, b, []) },
          { id: early, edit: swap(early, late, []) },
        ],
      ];
    }),
  );
}

/** Puts the clips that have moved to where they are in an order. */
function wayTo(order: readonly string[], moved: ReadonlySet<string>): Reordering[] {
  const end = order.findLastIndex((id) => !moved.has(id));
  const before = order.flatMap((id, place) =>
    place < end && moved.has(id) ? { id, edit: reorder(id, { next: order[place + 1]! }) } : [],
  );
  const behind = order.flatMap((id, place) =>
    place > end ? { id, edit: reorder(id, { last: order[place - 1]! }) } : [],
  );
  return [...behind, ...before.reverse()];
}

/** What gives all clips of a film the order of another one, before anything else is done. */
export function reorderFirst(film: Film, now: readonly Place[]): Reordering[] {
  const wanted = byId(now);
  const rows = [...listsBy(outside(film), ({ track }) => track).values()];
  const done: Reordering[] = [];
  for (const [{ track }] of rows.sort(soundsLast) as [Place][]) {
    const { swapped = [], ways } = ordersIn(track, film, wanted);
    const [first, last] = swapped as [string, string];
    const isFar = swapped.length > 0 && firstBehind(film, byId(film.places).get(first)!)?.id !== last;
    const way = swapped.length ? [{ id: first, edit: swap(first, last, []), isFar }] : (ways[0] ?? []);
    if (!redo([film, film], editsOf(way))) return [];
    done.push(...way);
  }
  return done;
}

/** The later clip on its track that begins where this one did, while this one lies behind it. */
function swappedWith(place: Place, film: Film, wanted: ReadonlyMap<string, Place>): Place | undefined {
  const now = wanted.get(place.id);
  if (!now || now.start < place.start + SLACK) return undefined;
  return film.places.find((other) => {
    if (other.home || other.track !== place.track || other.start <= place.start) return false;
    const next = wanted.get(other.id);
    return next && isSameDelta(next.start, place.start) && now.start > next.end - SLACK;
  });
}
