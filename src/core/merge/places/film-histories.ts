/** What one side may have done to the places of clips, and in which order, where the documents don't tell it. */

import { isSameDelta } from '../joined-times.ts';
import { byId } from '../sides.ts';
import { type Place, SLACK } from './film-places.ts';
import type { Room } from './room-edits.ts';
import { MOST_EDITS } from './settled-moves.ts';
import type { ToldPlaces } from './told-places.ts';

/** What may have been done, and in which order. */
export interface History {
  rooms: readonly Room[];
  /** The tracks on which all that follows deleted clips was drawn to where they began. */
  closes: 'nothing' | 'own' | 'all';
  /** Whether all of that has closed its gap: where others were reordered, their places don't tell how much of it did. */
  isWhole?: boolean;
  trimsFirst: boolean;
  /** Whether what follows trimmed clips has gone along with their ends. */
  areAlong?: boolean;
  /** Whether trims came after other speeds and stills, but before clips were moved. */
  areSpeedsFirst?: boolean;
  /** Whether clips were deleted after others got their speeds and stills. Sounds that were drawn away from their films don't pause with those. */
  areTakesLast?: boolean;
  /** Whether clips were moved for their own sake before new ones made room. */
  areMovesFirst?: boolean;
  /** Whether those did so before all else but cuts. */
  areRoomsFirst?: boolean;
  /** Deleted clips that were still there when others were moved, where they lay by then: that is still free. */
  free?: readonly Place[];
}

interface Histories {
  usual: readonly History[];
  /** All new clips may as well have made room before the rest was done, or after clips were moved. */
  otherwise: readonly History[];
  /** What followed a deleted clip may have been drawn back on all tracks, as when an intro is undone. */
  onAll: readonly History[];
}

/** What the documents tell of the rest. */
interface Known {
  hasMoved: boolean;
  hasTrims: boolean;
  /** Whether all else may have gone along with the ends of trimmed clips. */
  hasAlongs: boolean;
  /** Whether clips have got other speeds, or stills. */
  hasSpeeds: boolean;
  /** Whether clips were taken out of groups that were moved with them. */
  hasLeavers: boolean;
}

/** More new clips aren't asked whether each of them has made room. */
export const MOST_ROOMS = 4;

/** Where more places had to be looked at, new clips have moved others by their own length, or not at all. */
const MOST_PLACES = 1e5;

/** `added` are the new clips that may have made room. */
export function historiesOf(
  told: ToldPlaces,
  added: readonly Place[],
  { hasMoved, hasTrims, hasAlongs, hasSpeeds, hasLeavers }: Known,
): Histories {
  const rooms = added.length <= MOST_ROOMS ? added.map((place) => roomsFor(place, told)) : [];
  const count = rooms.reduce((product, ways) => product * (1 + ways.length), told.now.length);
  const likely = count > MOST_PLACES ? rooms.map((ways) => ways.slice(0, 1)) : rooms;
  // So many clips lie later only where something has made room.
  const isUntrimmed = !hasTrims && !hasLeavers && !hasSpeeds;
  const later = isUntrimmed ? [...told.changes.values()].filter(({ delta }) => delta > SLACK) : [];
  const subsets = subsetsOf(likely).filter((some) => some.length || later.length <= 2 * MOST_EDITS);
  const orders = [
    ...(hasAlongs ? [{ trimsFirst: true, areAlong: true }] : []),
    ...(hasAlongs && (hasSpeeds || told.gone.length)
      ? [{ trimsFirst: true, areAlong: true, areSpeedsFirst: true }]
      : []),
    ...(hasTrims ? [{ trimsFirst: true }] : []),
    { trimsFirst: false },
    ...(hasTrims && hasSpeeds && told.cuts.length ? [{ trimsFirst: true, areSpeedsFirst: true }] : []),
  ];
  const late = hasSpeeds ? orders.map((order) => ({ ...order, areTakesLast: true })) : [];
  const whole = isReordered(told) ? orders.map((order) => ({ ...order, isWhole: true })) : [];
  const closing = (closings: readonly History['closes'][]): History[] =>
    subsets.flatMap((some) =>
      closings.flatMap((closes) =>
        [...orders, ...(closes === 'nothing' ? [] : [...late, ...whole])].map((order) => ({
          rooms: some,
          closes,
          ...order,
        })),
      ),
    );
  const closings = hasMoved ? closingsOf(told) : ['nothing' as const];
  const free = hasMoved ? freePlaces(told) : undefined;
  const emptied = free
    ? orders.map((order) => ({ rooms: [], closes: 'nothing' as const, free, ...order }))
    : [];
  const usual = [...closing(closings.filter((tracks) => tracks !== 'all')), ...emptied];
  const pushed = usual.filter(({ rooms: some }) => some.length && some.length === rooms.length);
  const otherwise = pushed.flatMap((history) => [
    { ...history, areMovesFirst: true },
    { ...history, areRoomsFirst: true },
  ]);
  return { usual, otherwise, onAll: closing(closings.filter((tracks) => tracks === 'all')) };
}

/** Each new clip may have made room in some ways, or in none. */
const subsetsOf = (added: readonly (readonly Room[])[]): Room[][] =>
  added.reduce<Room[][]>(
    (all, ways) => all.flatMap((some) => [some, ...ways.map((room) => [...some, room])]),
    [[]],
  );

/** Whether clips of a track that are left lie in another order. */
function isReordered({ old, now, gone }: ToldPlaces): boolean {
  const places = byId(gone.length ? now : []);
  const left = old.filter(({ id }) => places.has(id)).sort((a, b) => a.start - b.start);
  const last = new Map<string, number>();
  return left.some(({ id, track }) => {
    const { start } = places.get(id)!;
    const isEarlier = start < (last.get(track) ?? 0) - SLACK;
    last.set(track, start);
    return isEarlier;
  });
}

/** Where deleted clips lay last if each has left a gap as long as it was, and one of those is elsewhere than the clip was at first. */
function freePlaces({ gone, now }: ToldPlaces): Place[] | undefined {
  if (gone.length > MOST_EDITS) return undefined;
  const places: Place[] = [];
  for (const place of gone) {
    const length = place.end - place.start;
    const row = [...now, ...places].filter(({ track }) => track === place.track);
    row.sort((a, b) => a.start - b.start);
    const last = row.find(({ end }, index) => isSameDelta((row[index + 1]?.start ?? 0) - end, length));
    if (!last) return undefined;
    places.push({ ...place, start: last.end, end: last.end + length });
  }
  return places.some(({ start }, index) => !isSameDelta(start, gone[index]!.start)) ? places : undefined;
}

function firstOf(film: readonly Place[]): Place | undefined {
  let first: Place | undefined;
  for (const place of film) if (!first || place.start < first.start) first = place;
  return first;
}

/** Where a new clip may have moved the film, and how far: it may have been trimmed since. */
function roomsFor(place: Place, { old, now, changes }: ToldPlaces): Room[] {
  const { start, end } = place;
  const isIntro = start < SLACK;
  const deltaOf = ({ id }: Place) => changes.get(id)?.delta ?? 0;
  const left = old.filter(({ id }) => changes.has(id));
  const later = left.filter((one) => one.start > start - SLACK);
  const next = firstOf(later);
  const rooms = [{ place, start, length: end - start }];
  // It may have been moved on since, or trimmed at its start.
  const first = firstOf(left.filter((one) => deltaOf(one) > SLACK));
  const isPushedFrom = (time: number) => isSameDelta(deltaOf(first!), end - time);
  const isTrimmed = place.from > SLACK;
  if (
    first &&
    first.start < start - SLACK &&
    (isPushedFrom(start) || (isTrimmed && isPushedFrom(first.start)))
  )
    rooms.push({ place, start: first.start, length: deltaOf(first) });
  if (!next) return rooms;
  const delta = deltaOf(next);
  const isOver = next.start + delta < end - SLACK;
  const isShared = later.some(
    (one) => !isSameDelta(one.start, next.start) && isSameDelta(deltaOf(one), delta),
  );
  const isThere = (isIntro || isSameDelta(next.start, start)) && (isOver || isShared);
  // What has moved by its length tells that it wasn't trimmed.
  const isWhole = later.some((one) => isSameDelta(deltaOf(one), end - start));
  // What takes over from another clip since lies where that ends, wherever it was pushed before.
  const isDrawn = now.find(({ id }) => id === next.id)?.after !== next.after;
  if (delta > SLACK && isThere && !isWhole && !isDrawn) rooms.push({ place, start, length: delta });
  // Trimmed at its start, an intro begins later than the film.
  if (!isIntro && left.every((one) => isSameDelta(deltaOf(one), end)))
    rooms.push({ place, start: 0, length: end });
  return rooms;
}

/**
 * On which tracks anything may have been drawn to where a deleted clip began. Where nothing lies on others by then, what the other side has laid
 * over the rest goes along.
 */
function closingsOf({ old, now, gone, changes }: ToldPlaces): History['closes'][] {
  if (!gone.length) return ['nothing'];
  const tracks = new Set(gone.map(({ track }) => track));
  const families = new Set(now.map(({ family }) => family));
  const isDrawn = ({ id }: Place) => (changes.get(id)?.delta ?? 0) < -SLACK;
  const hasOwn = old.some(({ family, track }) => tracks.has(track) && families.has(family));
  const start = Math.min(...gone.map((place) => place.start));
  const others = old.filter(({ track, end }) => !tracks.has(track) && end > start + SLACK);
  if (hasOwn && tracks.size === 1 && !others.length) return ['nothing', 'all'];
  const hasOthers = others.some(isDrawn);
  return ['nothing', ...(hasOwn ? (['own'] as const) : []), ...(hasOthers ? (['all'] as const) : [])];
}
