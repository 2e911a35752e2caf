/** Who trims takes in a row has what follows go along. That is one edit, and not a move of each later clip. */

import { isSameDelta } from '../joined-times.ts';
import { byId } from '../sides.ts';
import { trim, trimAlong } from './content-edits.ts';
import { type Place, SLACK } from './film-places.ts';
import type { Edit } from './place-edits.ts';
import { MOST_EDITS } from './settled-moves.ts';
import type { Change } from './told-places.ts';

interface Trimmed {
  old: readonly Place[];
  added: readonly Place[];
  /** How long stills are, in seconds. */
  pauses: readonly number[];
  changes: ReadonlyMap<string, Change>;
  places: ReadonlyMap<string, Place>;
  /** The groups that are as long as what they hold: nothing follows their ends. */
  untrimmed: ReadonlySet<string>;
  /** Whether the trim of a clip comes before what the other side has done to that. */
  isFirst: (id: string) => boolean;
}

/**
 * Trims that leave clips where they began, and with which what follows has gone along, if most of that lies there now. Where all of them
 * have only got other ends, and lie elsewhere, they may have been moved after that.
 */
export function alongsOf(
  changed: readonly [string, Change][],
  { old, added, pauses, changes, places, untrimmed, isFirst }: Trimmed,
): readonly Edit[] | undefined {
  const trimmed = changed.filter(([id]) => !untrimmed.has(id));
  if (!trimmed.length) return undefined;
  const before = byId(old);
  // New clips, deleted ones, and those that play at another speed may have moved all that.
  const lengthOf = (place: Place | undefined) => (place ? place.end - place.start : 0);
  const longerBy = (was: Place) => lengthOf(places.get(was.id)) - lengthOf(was);
  const cut = new Set(trimmed.map(([id]) => id));
  const others = old.filter((was) => !cut.has(was.id) && !isSameDelta(longerBy(was), 0));
  const ways = [
    0,
    ...pauses,
    ...added.slice(0, MOST_EDITS).map(lengthOf),
    ...others.slice(0, MOST_EDITS).map(longerBy),
  ];
  const isPushed = (by: number) => ways.some((way) => isSameDelta(by, way));
  /** Those that begin where they did, but for the ones before them. */
  const inPlace: { was: Place; by: number }[] = [];
  /** A film is trimmed with its sound: what lies on neither's track goes along with the film. */
  const leaderOf = (place: Pick<Place, 'track'>, { was }: { was: Place }) => {
    const alike = inPlace.filter((one) => isSameDelta(one.was.end, was.end));
    const own = alike.find((one) => one.was.track === place.track);
    return own ?? alike.find((one) => one.was.heard === undefined) ?? alike[0];
  };
  const isBehind = (place: Place, one: (typeof inPlace)[number]) =>
    place.start > one.was.end - SLACK && leaderOf(place, one) === one;
  const wayOf = (place: Place, onAll: boolean) =>
    inPlace
      .filter((one) => isBehind(place, one) && (onAll || one.was.track === place.track))
      .reduce((delta, { by }) => delta + by, 0);
  const known = trimmed.flatMap(([id]) => before.get(id) ?? []);
  for (const was of known.sort((a, b) => a.start - b.start)) {
    const is = places.get(was.id)!;
    // A group begins earlier than at first with what it holds, and nobody has trimmed it.
    if (is.from < -SLACK) continue;
    const isInPlace = (way: number) => isPushed(is.start - was.start - way);
    // What only ends elsewhere may have gone along with those before it, too, if others have with its end.
    const isFollowing = (place: Place) =>
      place.track === was.track &&
      place.start > was.end - SLACK &&
      isSameDelta((places.get(place.id)?.start ?? Infinity) - place.start, is.end - was.end);
    const isDrawn =
      (changes.get(was.id)!.start || old.some(isFollowing)) &&
      [false, true].some((onAll) => isInPlace(wayOf(was, onAll)));
    if (isDrawn || isInPlace(0)) inPlace.push({ was, by: longerBy(was) });
    if (inPlace.length > MOST_EDITS) return undefined;
  }
  const haveMoved = !inPlace.length && known.length <= MOST_EDITS;
  if (haveMoved) inPlace.push(...known.map((was) => ({ was, by: longerBy(was) })));
  if (!inPlace.length) return undefined;
  const behind = (onAll: boolean) =>
    old.filter((place) => changes.has(place.id) && !isSameDelta(wayOf(place, onAll), 0));
  const scoreOf = (onAll: boolean) => {
    const told = behind(onAll);
    const isTold = (place: Place) =>
      isPushed(places.get(place.id)!.start - place.start - wayOf(place, onAll));
    return 2 * told.filter(isTold).length - told.length;
  };
  const [own, all] = [false, true].map(scoreOf) as [number, number];
  const hasFilm = inPlace.some(({ was }) => was.heard === undefined);
  return changed.map(([id, change]) => {
    const one = inPlace.find(({ was }) => was.id === id);
    if (!one) return trim(id, change, isFirst(id));
    const isOwn = (track: string) => track === one.was.track;
    const isAlong = (track: string) => isOwn(track) || leaderOf({ track }, one) === one;
    // Who has drawn a clip back to where it began draws all that follows, too, but for a sound without its film.
    const isDrawn = change.start && !change.end && hasFilm;
    const areAlong = isDrawn || (haveMoved ? behind(true).length : Math.max(own, all)) > 0;
    // What the other side has put behind the last clip of a track makes room for the end of that.
    const isLast = hasFilm && !behind(true).length && change.end > 0;
    if (!areAlong && !isLast && !change.start) return trim(id, change, isFirst(id));
    const follows = areAlong ? (all >= own ? isAlong : isOwn) : (track: string) => isLast && isOwn(track);
    return trimAlong(id, change, {
      isFirst: isFirst(id),
      isAlong: follows,
      withSounds: !areAlong,
      onlyForRoom: !areAlong && isLast,
    });
  });
}
