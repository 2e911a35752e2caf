/** Edits of the places of clips, done at once in the film that both sides have begun with, and in the one that one of them has made of it. */
import { type Film, gapBefore, outside, type Place, piecesOf, SLACK, shift } from './film-places.ts';
import { isSameDelta } from './joined-times.ts';
import { byId } from './sides.ts';

/** The film that both have begun with, and another one in which the same is done. They are one while a plan is made. */
export type Films = readonly [Film, Film];

/** Throws what can't be done. */
export type Edit = (films: Films) => void;

export function redo(films: Films, edits: readonly Edit[]): boolean {
  try {
    for (const edit of edits) edit(films);
    return true;
  } catch {
    return false;
  }
}

/** Whether the same clips lie at the same times in two films. */
export function areAlike(film: Film, other: Film): boolean {
  const places = byId(other);
  return (
    film.length === other.length &&
    film.every(({ id, start, end }) => {
      const place = places.get(id);
      return place && isSameDelta(start, place.start) && isSameDelta(end, place.end);
    })
  );
}

/** Once for each film: both may be the same one. */
export const eachOf = (films: Films): Film[] => [...new Set(films)];

export const put =
  (place: Place): Edit =>
  (films) => {
    for (const film of eachOf(films)) film.push({ ...place });
  };

/** A new clip with how far it has moved the film, in seconds: it may have got longer since. */
export interface Room {
  place: Place;
  length: number;
}

/** Puts a new clip before others, which move on with all that follows. */
export function makeRoom({ place: room, length }: Room): Edit {
  return (films) => {
    const isNext = ({ start }: Place) => Math.abs(start - room.start) < SLACK;
    /** A new clip that lies there already comes next where another one takes over from it. */
    const beginOf = ({ start, after }: Place, film: Film) =>
      film.some((place) => place.id === after && isNext(place)) ? room.start : start;
    const next = new Set(outside(films[0]).flatMap((place) => (isNext(place) ? place.id : [])));
    const starts = films.map((film) => {
      // What begins the film still does.
      if (room.start < SLACK) return [0];
      const found = film.filter(({ id }) => next.has(id)).map((place) => beginOf(place, film));
      if (!found.length || found.some((start) => !isSameDelta(start, found[0]!)))
        throw new Error('They lie apart');
      return found;
    });
    for (const film of eachOf(films)) {
      const [start] = starts[films.indexOf(film)]!;
      shift(film, length, (place) => place.start > start! - SLACK);
      film.push({ ...room, start: start!, end: start! + room.end - room.start });
    }
  };
}

/** Draws a clip to the one before it, with all that follows on its track. The other side may have left a gap of its own after that. */
export function closeGap(id: string, isFirst: boolean): Edit {
  return (films) => {
    const { track, start } = piecesOf(films[0], id)[0]!;
    const following = films[0].filter((place) => place.track === track && place.start >= start);
    const ids = new Set(following.map((place) => place.id));
    // What the other side has put onto another track would stay behind.
    const isApart = films[1].some((place) => ids.has(place.id) && place.track !== track);
    if (isApart) throw new Error('It lies on another track');
    if (haveMoved(films, id) && havePushedNothing(films)) throw new Error('Both have moved it');
    const gaps = films.map((film) => gapBefore(film, piecesOf(film, id)[0]!));
    const isLast = (place: Place) => place.track === track && isSameDelta(place.end, start - gaps[0]!);
    // What the other side has deleted since was still there.
    const isLastGone = films[0].some(
      (place) => isLast(place) && films[1].every(({ part }) => part !== place.part),
    );
    const most = isFirst && (isLastGone || !haveMoved(films, id)) ? gaps[0]! : Infinity;
    for (const film of eachOf(films)) {
      const { track, start } = piecesOf(film, id)[0]!;
      const gap = Math.min(most, gaps[films.indexOf(film)]!);
      if (gap < SLACK) continue;
      shift(film, -gap, (place) => place.track === track && place.start > start - SLACK);
    }
  };
}

/** Whether the other side has moved a clip, or something has pushed it there. */
const haveMoved = ([_, now]: Films, id: string): boolean => piecesOf(now, id)[0]!.hasMoved;

/** Whether all clips are as long in both films, and none is only in one of them. */
function havePushedNothing([before, now]: Films): boolean {
  const lengths = new Map(before.map(({ id, start, end }) => [id, end - start]));
  return (
    before.length === now.length &&
    now.every(({ id, start, end }) => isSameDelta(lengths.get(id) ?? Number.NaN, end - start))
  );
}

/** Whether the other side has put stills into the film. */
function haveStopped([before, now]: Films): boolean {
  const old = byId(before);
  return now.some((place) => place.isHeld && !old.has(place.id));
}

export function move(id: string, delta: number): Edit {
  return (films) => {
    // Who moves a film away from its sound leaves that out of its pauses.
    const [first, ...others] = piecesOf(films[1], id) as [Place, ...Place[]];
    if (others.length && haveStopped(films)) throw new Error('It may have been stopped');
    if (first.hasMoved && !first.isPushed) throw new Error('Both have moved it');
    for (const film of eachOf(films)) {
      const pieces = piecesOf(film, id);
      shift(film, delta, (place) => pieces.includes(place));
    }
  };
}

/** Two clips of a track change places: the first one ends where the last one did. */
export function swap(first: string, last: string): Edit {
  return (films) => {
    const pairs = eachOf(films).map((film) => {
      const pieces = [first, last].map((id) => piecesOf(film, id)) as [Place[], Place[]];
      const [a, b] = pieces.map(([piece]) => piece!) as [Place, Place];
      if (pieces.some(({ length }) => length > 1)) throw new Error('It was cut');
      if (a.track !== b.track || a.end > b.start + SLACK) throw new Error('They lie otherwise');
      return { film, a, b };
    });
    for (const { film, a, b } of pairs) {
      const [forth, back] = [b.end - a.end, a.start - b.start];
      shift(film, forth, (place) => place === a);
      shift(film, back, (place) => place === b);
    }
  };
}

/** Puts a clip into a group, which grows over it, unless the other side has taken one of them away. */
export function join([id, groupId]: readonly [string, string]): Edit {
  return (films) => {
    for (const film of eachOf(films)) {
      const group = film.find((place) => place.id === groupId);
      for (const piece of group ? film.filter((place) => place.part === id) : []) {
        piece.home = groupId;
        group!.start = Math.min(group!.start, piece.start);
        group!.end = Math.max(group!.end, piece.end);
      }
    }
  };
}

/** Takes a clip out of the film, and may draw what follows on its track to where it began. */
export function take(id: string, doesClose: boolean): Edit {
  return (films) => {
    // Where both have taken it out, nothing tells whether the gap is closed already.
    const left = eachOf(films).filter((film) => doesClose || film.some(({ part }) => part === id));
    const taken = left.map((film) => {
      const [place, ...others] = piecesOf(film, id);
      if (others.length) throw new Error('It was cut');
      const later = outside(film).filter(
        ({ track, start }) => track === place!.track && start > place!.end - SLACK,
      );
      const next = later.sort((a, b) => a.start - b.start)[0];
      return { film, place: place!, later, next, gap: (next?.start ?? 0) - place!.end };
    });
    const [before, now = before] = taken as [(typeof taken)[0], (typeof taken)[0]?];
    const isApart = before.next?.id !== now.next?.id || !isSameDelta(before.gap, now.gap);
    if (doesClose && isApart) throw new Error('Something else follows');
    for (const { film, place, later } of taken) {
      film.splice(film.indexOf(place), 1);
      if (doesClose) shift(film, place.start - place.end, (other) => later.includes(other));
    }
  };
}
