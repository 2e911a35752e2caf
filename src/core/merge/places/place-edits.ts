/** Edits of the places of clips, done at once in the film that both sides have begun with, and in the one that one of them has made of it. */

import { isSameDelta } from '../joined-times.ts';
import { byId } from '../sides.ts';
import {
  copyOf,
  type Film,
  gapBefore,
  outside,
  type Place,
  piecesOf,
  SLACK,
  shift,
  shiftPlace,
  soundsWith,
  timeAt,
} from './film-places.ts';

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

/** Both want a clip to be elsewhere. */
class Disputed extends Error {}

/** Does all that can be done. Returns how many edits can't, and whether they are only disputed. */
export function redoMost(films: Films, edits: readonly Edit[]): { left: number; isDisputed: boolean } {
  let [left, isDisputed] = [0, true];
  for (let next = 0; next < edits.length; ) {
    const before = films.map(({ places }) => copyOf(places));
    const first = next;
    try {
      for (; next < edits.length; next++) edits[next]!(films);
    } catch (error) {
      left++;
      isDisputed &&= error instanceof Disputed;
      for (const [index, film] of films.entries()) film.restore(before[index]!);
      for (const edit of edits.slice(first, next)) edit(films);
      next++;
    }
  }
  return { left, isDisputed };
}

/** Whether the same clips lie at the same times in two films. */
export function areAlike({ places: film }: Film, other: readonly Place[]): boolean {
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

/** Draws a clip to the one before it, with all that follows on its track. */
export function closeGap(id: string, isFirst: boolean): Edit {
  return (films) => {
    const [old] = piecesOf(films[0], id) as [Place];
    const following = films[0].places.filter(({ track, start }) => track === old.track && start >= old.start);
    const ids = new Set(following.map((place) => place.id));
    // What the other side has put onto another track would stay behind.
    const isApart = films[1].places.some((place) => ids.has(place.id) && place.track !== old.track);
    if (isApart) throw new Error('It lies on another track');
    const before = gapBefore(films[0], old);
    // The other side has deleted what was trimmed for it.
    if (isSameDelta(before, 0)) throw new Error('There is no gap');
    const isClosed = haveMoved(films, id) && gapBefore(films[1], piecesOf(films[1], id)[0]!) < SLACK;
    // Who has moved it for its own sake wants it there.
    const isWanted = piecesOf(films[1], id)[0]!.isPushed === false || havePushedNothing(films, id);
    if (haveMoved(films, id) && !isClosed && isWanted) throw new Error('Both have moved it');
    const known = new Set(films[0].places.map(({ part }) => part));
    // Drawn before what the other side has put into the film, it wouldn't have been pushed by that.
    const added = films[1].places.filter(({ part }) => !known.has(part));
    const isAhead = added.length > 0 && added.every(({ start }) => start > old.start - before + SLACK);
    const most = isFirst && !isAhead ? before : Infinity;
    for (const film of eachOf(films)) {
      const [place] = piecesOf(film, id) as [Place];
      const { track, start, isCarried } = place;
      // What the other side has put right before it goes along, with its sound.
      const put = isFirst && place.heard === undefined ? newBefore(place, film, known) : [];
      if (put.length) {
        const along = new Set([...put, ...soundsWith(put, film)]);
        const by = Math.min(before, gapBefore(film, put.at(-1)!));
        shift(film, -by, (one) => along.has(one) || (one.track === track && one.start > start - SLACK));
        continue;
      }
      // Then the other side has put nothing there yet.
      const there = isFirst ? { places: film.places.filter(({ part }) => known.has(part)) } : film;
      const gap = Math.min(most, gapBefore(there, { track, start }));
      // What comes to another track may lie over a clip there that has got longer.
      if (gap > SLACK || (isCarried && gap < -SLACK)) {
        shift(film, -gap, (place) => place.track === track && place.start > start - SLACK);
        continue;
      }
      // Where the other side has closed it, too, what lies in a group with the clip has gone along only on this one.
      const along = isClosed && film !== films[0] ? film.places.filter(({ home }) => home === id) : [];
      for (const place of along) if (!place.hasMoved) shiftPlace(place, -before);
    }
  };
}

/** The clips that were put right before another one since, the last one first. */
function newBefore({ track, start }: Place, film: Film, known: ReadonlySet<string>): Place[] {
  const last = film.places.find(
    (place) =>
      !place.home && place.track === track && !known.has(place.part) && isSameDelta(place.end, start),
  );
  return last ? [last, ...newBefore(last, film, known)] : [];
}

/** Whether the other side has moved a clip, as far as anybody knows. */
function haveMoved([_, now]: Films, id: string): boolean {
  const { hasMoved, isPushed } = piecesOf(now, id)[0]!;
  return hasMoved && !isPushed;
}

/**
 * Whether all other clips play as fast in both films, or are as long, and none is only in one of them, unless it has come behind the clip. A trim
 * moves nothing else.
 */
function havePushedNothing([before, now]: Films, id: string): boolean {
  const [old, there] = [byId(before.places), byId(now.places)];
  const { end: last } = piecesOf(now, id).at(-1)!;
  const isLeft = ({ id, start, end, rate }: Place) => {
    const place = old.get(id);
    if (!place) return start > last - SLACK;
    return place.rate === rate || isSameDelta(place.end - place.start, end - start);
  };
  return (
    before.places.every(({ id }) => there.has(id)) &&
    now.places.every((place) => place.part === id || isLeft(place))
  );
}

/** Whether the other side has put stills into the film. */
export function haveStopped([before, now]: Films): boolean {
  const old = byId(before.places);
  return now.places.some((place) => place.isHeld && !old.has(place.id));
}

/** Whether the other side has drawn a sound away from the film with which it moves, and has both. */
function areApart(films: Films, sound: string, film: string): boolean {
  const [was, is] = films.map((one) => {
    const [late, early] = [sound, film].map((id) => one.piecesOf(id)[0]);
    return late && early && timeAt(late, 0) - timeAt(early, 0);
  });
  return was !== undefined && is !== undefined && !isSameDelta(was, is);
}

interface Moving {
  /** Whether nothing else has moved as far: who has moved just this clip wants it to be there. */
  isAlone: boolean;
  /** The film with which a sound has moved. */
  film?: string | undefined;
}

export function move(id: string, delta: number, { isAlone, film }: Moving): Edit {
  return (films) => {
    if (film && areApart(films, id, film)) throw new Error('A sound would stay behind');
    if (!films[1].piecesOf(id).length) {
      // The other side has deleted it, but not what lies in a group with it.
      const along = new Set(films[0].places.flatMap(({ home, part }) => (home === id ? part : [])));
      shift(films[1], delta, ({ part }) => along.has(part));
      if (!isAlone) shift(films[0], delta, (place) => place.part === id);
      return;
    }
    // Who moves a film away from its sound leaves that out of its pauses.
    const [first, ...others] = piecesOf(films[1], id) as [Place, ...Place[]];
    if (others.length && haveStopped(films)) throw new Error('It may have been stopped');
    if (first.hasMoved && !first.isPushed) {
      const old = piecesOf(films[0], id)[0]!;
      if (!isSameDelta(timeAt(old, first.from) + delta, first.start)) throw new Disputed();
      // Both have moved it alike, but the other side may have left parts behind.
      const left = others.filter((piece) => isSameDelta(timeAt(old, piece.from), piece.start));
      shift(films[1], delta, (place) => left.includes(place));
      // What lies in a group with it has only gone along on this side.
      for (const place of films[1].places) if (place.home === id && !place.hasMoved) shiftPlace(place, delta);
      shift(films[0], delta, (place) => place.part === id);
      return;
    }
    for (const film of eachOf(films)) {
      const pieces = piecesOf(film, id);
      // The sound of a film lay in a group, which has moved with that, where the other side has it outside.
      const sounds = film === films[0] ? [] : [...soundsWith(pieces, film)];
      const along = sounds.filter(({ part }) => !films[0].piecesOf(part).length);
      shift(film, delta, (place) => pieces.includes(place) || along.includes(place));
    }
  };
}

/** Gives a clip another track. */
export function carry(id: string, track: string): Edit {
  return (films) => {
    for (const film of eachOf(films))
      for (const place of film.piecesOf(id)) Object.assign(place, { track, isCarried: true });
  };
}

/** Two clips of a track change places: the first one ends where the last one did. Sounds move as far as the `pictures` with which they play. */
export function swap(first: string, last: string, pictures: readonly (string | undefined)[]): Edit {
  return (films) => {
    const pairs = eachOf(films).map((film) => {
      const pieces = [first, last].map((id) => piecesOf(film, id)) as [Place[], Place[]];
      const [a, b] = pieces.map(([piece]) => piece!) as [Place, Place];
      if (pieces.some(({ length }) => length > 1)) throw new Error('It was cut');
      if (a.track !== b.track || a.end > b.start + SLACK) throw new Error('They lie otherwise');
      // Where the other side has moved both alike, they change places there.
      const [early, late] = [a, b].map(
        (place) => timeAt(place, 0) - timeAt(piecesOf(films[0], place.part)[0]!, 0),
      );
      const isWanted = ({ hasMoved, isPushed }: Place) => hasMoved && !isPushed;
      if (film !== films[0] && !isSameDelta(early!, late!) && [a, b].some(isWanted)) throw new Disputed();
      const seen = pictures.flatMap((id) => film.piecesOf(id ?? '')[0] ?? []);
      const areLeft = seen.length === 2 && !seen.some(({ hasMoved, isPushed }) => hasMoved && !isPushed);
      // Sounds that have stayed where their films were pushed change places by themselves.
      const isAlong = areLeft && (a.hasMoved || b.hasMoved);
      const [x, y] = (isAlong ? seen : [a, b]) as [Place, Place];
      // The pictures may have changed places by now.
      const seconds = Math.max(x.end, y.end) - Math.min(x.start, y.start);
      return { film, a, b, forth: seconds - (x.end - x.start), back: y.end - y.start - seconds };
    });
    for (const { film, a, b, forth, back } of pairs) {
      shift(film, forth, (place) => place === a);
      shift(film, back, (place) => place === b);
    }
  };
}

/** When a clip begins and ends with the gaps beside it that it has left since it was trimmed. */
function roomOf(pieces: readonly Place[], film: Film, before: Film): [number, number] {
  const [first] = pieces as [Place];
  const last = pieces.reduce((a, b) => (b.end > a.end ? b : a));
  const old = piecesOf(before, first.part);
  const lengthOf = (places: readonly Place[]) =>
    Math.max(...places.map(({ end }) => end)) - Math.min(...places.map(({ start }) => start));
  const within = (gap: number, trimmed: number) => Math.max(0, Math.min(gap, trimmed));
  const trimmed = (first.from - old[0]!.from) / first.rate;
  const early = within(gapBefore(film, first), trimmed);
  const next = firstBehind(film, last);
  const late = next ? within(next.start - last.end, lengthOf(old) - lengthOf(pieces) - trimmed) : 0;
  return [first.start - early, last.end + late];
}

/** Puts a clip before another one of its track, or behind it, with its sound. Those between them fill its place. */
export function reorder(id: string, beside: { next: string } | { last: string }): Edit {
  return (films) => {
    /** The sounds that go along with those between them. */
    const heard = new Set<string>();
    const moves = eachOf(films).map((film) => {
      const pieces = piecesOf(film, id);
      const [first] = pieces as [Place];
      const row = outside(film).filter(({ track }) => track === first.track);
      const others = piecesOf(film, 'next' in beside ? beside.next : beside.last);
      const [start, end] = roomOf(pieces, film, films[0]);
      const [time] = roomOf(others, film, films[0]).slice('next' in beside ? 0 : 1) as [number];
      // Both have put it there, or it has only gone along with the other one.
      const isDone = isSameDelta(time, 'next' in beside ? end : start);
      const [by, along] = [first, others[0]!].map(
        (place) => timeAt(place, 0) - timeAt(piecesOf(films[0], place.part)[0]!, 0),
      );
      const isLeft = isDone || isSameDelta(by!, along!);
      if (film !== films[0] && first.hasMoved && !first.isPushed && !isLeft) throw new Disputed();
      if ([...pieces, ...others].some((place) => !row.includes(place)))
        throw new Error('They lie on other tracks');
      // What begins with the next one lies over that.
      const isLater = time > start - ('next' in beside ? SLACK : 0);
      const [from, to] = isLater ? [end, time] : [time, start];
      // What the other side has moved over one of both was put there.
      const isBetween = (place: Place) =>
        !pieces.includes(place) && place.start > from - SLACK && place.end < to + SLACK;
      const between = row.filter(isBetween);
      if (isLater && from > to + SLACK) throw new Error('They lie over each other');
      const deltas = [isLater ? time - end : time - start, isLater ? start - end : end - start] as const;
      const inStep = soundsWith(row, film);
      const files = new Set(row.flatMap(({ seen }) => seen ?? []));
      // Sounds that play otherwise than their films go along with what they lie beside.
      const isApart = (place: Place) =>
        !inStep.has(place) && !row.includes(place) && place.heard !== undefined && files.has(place.heard);
      const apart = outside(film).filter(isApart);
      const edges = [
        [start, end],
        [from, to],
      ] as const;
      return [pieces, between].map((places, index) => {
        const sounds = soundsWith(places, film);
        if (film === films[0] && index) for (const { part } of sounds) heard.add(part);
        const [early, late] = edges[index]!;
        const lying = apart.filter((place) => place.start > early - SLACK && place.end < late + SLACK);
        return { film, places: new Set([...places, ...sounds, ...lying]), delta: deltas[index]! };
      });
    });
    const moving = new Set(moves.flat().flatMap(({ places }) => [...places]));
    const there = moves.at(-1)![1]!;
    const isLeft = (place: Place) => heard.has(place.part) && !moving.has(place);
    // The other side has pushed it, or made it faster, when it lay with its film. That of the clip itself may stay.
    if (there.places.size && films[1].places.some(isLeft)) throw new Error('A sound would stay behind');
    for (const { film, places, delta } of moves.flat()) shift(film, delta, (place) => places.has(place));
  };
}

/**
 * Puts a clip into a group, which grows over it, or lets it go along with the first one in its new group, unless the other side has taken one
 * of them away.
 */
export function join([id, home]: readonly [string, string], isNew: boolean): Edit {
  return (films) => {
    for (const film of eachOf(films)) {
      const group = film.places.find((place) => place.id === home);
      for (const piece of group ? film.piecesOf(id).filter((place) => place !== group) : []) {
        piece.home = home;
        if (isNew) group!.isLeader = true;
        if (isNew) continue;
        group!.start = Math.min(group!.start, piece.start);
        group!.end = Math.max(group!.end, piece.end);
      }
    }
  };
}

const isBehind = ({ track, start }: Place, place: Place) =>
  track === place.track && start > place.end - SLACK;

/** What follows a clip on its track. */
export function firstBehind(film: Film, place: Place): Place | undefined {
  let first: Place | undefined;
  for (const other of film.places)
    if (!other.home && isBehind(other, place) && !(first && first.start <= other.start)) first = other;
  return first;
}

interface Taking {
  /** How many seconds of its time are left, if what follows is drawn to it. */
  open: number | undefined;
  /** Whether that is so on all tracks. */
  onAll: boolean;
  /** Whether the other side has kept it, with all that follows. */
  isKept: boolean;
  isFirst: boolean;
}

/** Takes a clip out of the film, and may draw what follows to where it began. */
export function take(id: string, { open = Infinity, onAll, isKept, isFirst }: Taking): Edit {
  const doesClose = open < Infinity;
  return (films) => {
    // Where both have taken it out, nothing tells whether the gap is closed already.
    const found = (isKept ? [films[0]] : eachOf(films)).map((film) => ({
      film,
      pieces: film.piecesOf(id).toSorted((a, b) => a.start - b.start),
    }));
    const left = found.filter(({ pieces }) => doesClose || pieces.length);
    const taken = left.map(({ film, pieces }) => {
      const [place] = pieces;
      const isWorkedOn = isKept && piecesOf(films[1], id).length > 1;
      const isParted = pieces.some(
        ({ start, isHeld }, at) => at && (isHeld || !isSameDelta(start, pieces[at - 1]!.end)),
      );
      if (!place || isParted || isWorkedOn) throw new Error('It was cut');
      return { film, pieces, place: { ...place, end: pieces.at(-1)!.end } };
    });
    const [before, now = before] = taken;
    const behind = before && doesClose ? firstBehind(before.film, before.place) : undefined;
    const next = behind && films[1].places.find(({ id }) => id === behind.id);
    // What the other side has put onto another track, or made this one longer over, would stay behind. So does what follows one that has got
    // faster in a group.
    const isFaster = now?.place.isGrouped && !isSameDelta(now.place.rate, before!.place.rate);
    const isApart =
      next &&
      (next.track !== now!.place.track || (!next.hasMoved && (isFaster || !isBehind(next, now!.place))));
    if (isApart) throw new Error('Something else follows');
    for (const { film, pieces } of taken) for (const one of pieces) film.remove(one);
    if (!doesClose) return;
    const known = new Map(films[0].places.map(({ part, start }) => [part, start]));
    for (const { film, place } of taken) {
      const isLater = ({ start }: Pick<Place, 'start'>) => start > place.end - SLACK;
      // The other side's subtitles stay together, wherever the first of them lies.
      const laid = film.places.filter(({ part, isSubtitle }) => isSubtitle && !known.has(part));
      const staying = new Set(laid.every(isLater) ? [] : laid);
      const isNext = (other: Place) => (onAll ? isLater(other) : isBehind(other, place));
      const wouldMeet = film !== films[0] && film.places.some(isNext);
      /** Whether the other side has moved it back over the clip, which it followed, and others would come to lie over it. */
      const isMovedOver = (other: Place) =>
        wouldMeet &&
        (onAll || other.track === place.track) &&
        (known.get(other.part) ?? 0) > before!.place.end - SLACK &&
        other.start > place.start + SLACK &&
        other.start < place.end - SLACK;
      const isFollowing = (other: Place) => {
        if (isMovedOver(other)) return true;
        if (!onAll || other.track === place.track) return isBehind(other, place);
        // On other tracks it lay for the person where the other side hasn't moved it yet.
        const start = isFirst ? known.get(other.part) : undefined;
        return start === undefined
          ? isLater(other) && !staying.has(other)
          : start > before!.place.end - SLACK;
      };
      // Where the other side has trimmed it, or made it longer, and moved nothing behind it, that is drawn as far as before.
      const isLeft = isFirst && film.places.every((other) => !isFollowing(other) || !other.hasMoved);
      const { start, end } = isLeft ? before!.place : place;
      // The other side may have left less of it than stays open.
      const delta = Math.min(0, start - end + open);
      // What that side has put right behind a clip that stays has no room before it.
      const isBehindOther = (other: Place) =>
        !known.has(other.part) &&
        film.places.some(
          (one) => one.track === other.track && isSameDelta(one.end, other.start) && !isFollowing(one),
        );
      const following = new Set(film.places.filter((other) => isFollowing(other) && !isBehindOther(other)));
      // There is no room to move it back so far without the clip, or it has only followed something shorter, and lies where the clip did.
      // In a group it has followed what that holds.
      const isTooEarly = ({ start, isPushed, isGrouped }: Place) =>
        start + delta < (isPushed === false || isGrouped ? 0 : place.start) - SLACK;
      for (const other of following)
        if (isMovedOver(other) && isTooEarly(other))
          shift(film, known.get(other.part)! - other.start, (one) => one === other);
      shift(film, delta, (other) => following.has(other));
    }
  };
}
