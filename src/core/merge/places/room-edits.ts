/** Edits that put new clips into the films of `place-edits.ts`, where others may make room for them. */

import { isSameDelta } from '../joined-times.ts';
import { byId } from '../sides.ts';
import { contentEnd, type Place, SLACK, shiftPlace, soundsWith, timeAt } from './film-places.ts';
import { type Edit, eachOf, type Films, haveStopped } from './place-edits.ts';

/** Puts a clip into the film, unless both sides have taken it out of its group. */
export const put =
  (place: Place): Edit =>
  (films) => {
    for (const film of eachOf(films)) {
      if (film.places.some(({ id }) => id === place.id)) continue;
      const late = film === films[0] ? 0 : laterBehind(place, films);
      film.add({ ...place, start: place.start + late, end: place.end + late, isNew: true });
    }
  };

/** Puts a clip where another one begins by now, as the sound of a film that has made room for both. */
export const putBeside =
  (place: Place, id: string): Edit =>
  (films) => {
    for (const film of eachOf(films)) {
      const beside = film.places.find((one) => one.id === id);
      if (!beside) throw new Error('It is gone');
      const late = beside.start - place.start;
      film.add({ ...place, start: place.start + late, end: place.end + late, isNew: true });
    }
  };

/** How much later the clip ends behind which a new one was put, if that would lie over it now. */
function laterBehind({ track, start, end }: Place, [before, now]: Films): number {
  const last = before.places.find(
    (place) => !place.home && place.track === track && isSameDelta(place.end, start),
  );
  const pieces = last ? now.piecesOf(last.part).filter((place) => place.track === track) : [];
  const late = Math.max(...pieces.map((place) => place.end)) - start;
  const isFree = (by: number) =>
    now.places.every(
      (place) =>
        place.home ||
        place.track !== track ||
        place.start > end + by - SLACK ||
        place.end < start + by + SLACK,
    );
  return late > SLACK && !isFree(0) && isFree(late) ? late : 0;
}

/** A new clip with where it has moved the film, and how far, in seconds: it may have been trimmed since. */
export interface Room {
  place: Place;
  start: number;
  length: number;
}

/**
 * Puts a new clip before others, which move on with all that follows: for the person, who `isFirst`, what did so before it was trimmed or
 * held.
 */
export function makeRoom({ place: room, start: old, length }: Room, isFirst: boolean): Edit {
  return (films) => {
    const isNext = ({ home, start }: Place) => !home && Math.abs(start - old) < SLACK;
    if (films[0].places.every(({ start }) => start < old - SLACK)) throw new Error('Nothing follows');
    const there = films[0].places.filter(isNext);
    const known = there.filter(({ isNew }) => !isNew);
    const next = byId(known.length ? known : there);
    const heard = soundsWith(there, films[0]);
    // The sound of another film may only happen to begin there.
    const isOwn = ({ id }: Place) => {
      const place = next.get(id)!;
      return place.heard === undefined || heard.has(place) || place.track === room.track;
    };
    // What was put before a new clip lies before all that follows that.
    const followers = new Set([...next.values()].flatMap(({ id, before = [] }) => [id, ...before]));
    const hasFilm = [...next.values()].some((place) => place.heard === undefined);
    const groups = new Set<string>();
    for (const film of eachOf(films)) for (const { home } of film.places) if (home) groups.add(home);
    const begun = byId(groups.size ? films[0].places : []);
    /** When a group begins, but for earlier clips that were put into it since. */
    const beginOf = (place: Place) =>
      groups.has(place.id)
        ? Math.max(place.start, timeAt(place, begun.get(place.id)?.from ?? place.from))
        : place.start;
    const starts = eachOf(films).map((film) => {
      // What begins the film still does.
      if (old < SLACK) return 0;
      const all = film.places.filter(({ id }) => next.has(id));
      // The other side may have left the sound of a film where that was.
      const onTrack = all.filter(({ track }) => track === room.track);
      const own = onTrack.length ? onTrack : all.filter(isOwn);
      const found = own.length ? own : all;
      const left = found.filter(({ hasMoved, isPushed }) => !hasMoved || isPushed);
      if (!found.length) throw new Error('What it was put before is gone');
      const isOver = ({ start, after }: Place) =>
        film.places.some(({ id, end }) => id === after && end > start + SLACK);
      if (found.every((place) => place.after !== next.get(place.id)!.after && isOver(place)))
        throw new Error('It takes over from another clip, which would stay');
      const startOf = (place: Place) => {
        // What the agent has put before a new group lies before the first clip in that, wherever the person has it.
        const isBehind = () =>
          films[0].places.every(({ home, start }) => home !== place.id || start > old - SLACK);
        if (!place.isLeader || isFirst || !isBehind()) return beginOf(place);
        return Math.min(
          place.start,
          ...film.places.flatMap(({ home, start }) => (home === place.id ? start : [])),
        );
      };
      const begins = left.map(startOf);
      // Of a film and its sound the other side may have made one faster, with what was cut off it.
      if (begins.some((start) => isSameDelta(start, old))) return old;
      const shown = left.filter(({ heard }) => heard === undefined);
      const first = Math.min(...(shown.length ? shown.map(startOf) : begins));
      // A still moves on nothing but the film, whose sound was drawn back.
      const isHeldUp = haveStopped(films) && begins.some((start) => start < old);
      if (begins.length) return isHeldUp ? Math.min(first, old) : first;
      // Where the other side has moved all of them, it comes before the first that it hasn't drawn back.
      const later = found.filter(({ start }) => start > old);
      // What that has taken out of one of them was pushed on with it.
      const hasLeft = isFirst && film.places.some((place) => place.hasLeft && next.has(place.home ?? ''));
      if (hasLeft && later.length) return old;
      return later.length
        ? Math.min(...later.map(({ start }) => start))
        : Math.max(...found.map(({ start }) => start));
    });
    const deltas = new Map(films[0].places.map(({ id, delta }) => [id, delta]));
    const earlier = new Set<string>();
    for (const { part, start } of films[0].places) if (start < old - SLACK) earlier.add(part);
    const unpaused = films[0] === films[1] ? new Map<Place, Place>() : unpausedIn(films);
    const following = eachOf(films).map((film, index) => {
      const before = byId(isFirst && isSameDelta(starts[index]!, old) ? films[0].places : []);
      const moved = new Set<string>();
      let last = -Infinity;
      /** Where those begin by now that were drawn back, by their tracks: what follows them there makes room, too. */
      const drawn = new Map<string, number>();
      for (const place of film.places) {
        const { id, hasMoved, isPushed, track, heard: source, delta } = place;
        const start = beginOf(place);
        if (hasMoved) moved.add(id);
        // What has gone there with something else on this side alone makes no room.
        const isAlong = isSameDelta(delta, deltas.get(id) ?? delta);
        const isDrawn = isPushed && isAlong && start < old - SLACK && followers.has(id);
        if (isDrawn && (!next.has(id) || isOwn(next.get(id)!))) drawn.set(track, start);
        // Sounds may have stayed behind when their films were drawn back.
        const isSeen = source === undefined || !hasFilm;
        if (isSeen && followers.has(id)) last = Math.max(last, start);
      }
      const isLater = (place: Place): boolean => {
        // Before the film there is only what has got slower for a while.
        if (old < SLACK && place.start < 0) return true;
        // A sound that hasn't paused with its film is still one there.
        const earlierPart = film === films[0] ? undefined : unpaused.get(place);
        if (earlierPart) return isLater(earlierPart);
        // What the other side has cut off a clip goes where that does.
        const hasMoved = place.hasMoved || moved.has(place.part);
        const whole = hasMoved ? undefined : (before.get(place.id) ?? before.get(place.part));
        if (whole && isSameDelta(whole.delta, place.delta)) return whole.start > old - SLACK;
        // What lay before them may lie between them since.
        const isBetween = earlier.has(place.part) && last > place.start + SLACK;
        const begin = Math.min(starts[index]!, drawn.get(place.track) ?? Infinity);
        return !isBetween && beginOf(place) > begin - SLACK;
      };
      // What this side had put into a group lies there, and the group begins with the first of it. The other side has put clips into one since.
      const there = byId(groups.size ? film.places : []);
      const groupOf = ({ id, home }: Place) =>
        home !== undefined && begun.get(id)?.home === home ? there.get(home) : undefined;
      const early = new Set<Place | undefined>();
      for (const place of film.places) if (place.home && !isLater(place)) early.add(groupOf(place));
      const isMoving = (place: Place): boolean => {
        const group = groupOf(place);
        return group ? isMoving(group) : isLater(place) && !early.has(place);
      };
      const later = film.places.filter(isMoving);
      // A sound that has paused goes on with its film.
      const isPaused = ({ part, from, start }: Place) => {
        const whole = before.get(part);
        return whole && !isSameDelta(timeAt(whole, from), start);
      };
      return new Set([...later, ...[...soundsWith(later, film)].filter(isPaused)]);
    });
    for (const [index, film] of eachOf(films).entries()) {
      const start = starts[index]!;
      for (const place of following[index]!) shiftPlace(place, length);
      film.add({
        ...room,
        start: start + room.start - old,
        end: start + room.end - old,
        before: followers,
      });
    }
  };
}

/** The parts that a clip goes on with here, though they lie apart in the film from before, each with the part before it. */
function unpausedIn([before, now]: Films): ReadonlyMap<Place, Place> {
  const cut = new Set(before.places.flatMap(({ id, family }) => (id === family ? [] : family)));
  if (!cut.size) return new Map();
  const old = byId(before.places);
  const parts = now.places.filter(({ family }) => cut.has(family));
  const secondOf = (family: string, content: number) => `${family} ${Math.round(content / SLACK)}`;
  const ends = new Map(parts.map((place) => [secondOf(place.family, contentEnd(place)), place]));
  return new Map(
    parts.flatMap((place): [Place, Place][] => {
      const { id, family, start, from } = place;
      const near = [-SLACK, 0, SLACK].flatMap((by) => ends.get(secondOf(family, from + by)) ?? []);
      const last = near.find((one) => one !== place && isSameDelta(one.end, start));
      const [was, is] = [old.get(last?.id ?? ''), old.get(id)];
      return last && was && is && is.start > was.end + SLACK ? [[place, last]] : [];
    }),
  );
}
