/** Edits of what clips show in the films of `place-edits.ts`: cuts, stills, other speeds and trims. */
import { MAX_SECONDS } from '../../base/limits.ts';
import type { Cut } from '../cuts/cuts-since.ts';
import { isSameDelta } from '../joined-times.ts';
import {
  contentEnd,
  type Film,
  gapBefore,
  gapBeforePart,
  type Place,
  partsBefore,
  piecesOf,
  SLACK,
  shift,
  shiftPlace,
  soundsWith,
  timeAt,
} from './film-places.ts';
import { type Edit, eachOf, type Films, firstBehind } from './place-edits.ts';

/** A cut changes nothing of the film. All behind it goes on as another clip. */
export function cut({ whole, part, from }: Cut): Edit {
  const shows = (place: Place) =>
    place.family === whole && !place.isHeld && place.from < from - SLACK && contentEnd(place) > from + SLACK;
  return (films) => {
    const cutOff = films[0].places.find(shows)?.part;
    if (!cutOff) throw new Error('It shows that no more');
    for (const film of eachOf(films)) {
      const pieces = film.piecesOf(cutOff);
      // A fast film ends on a whole frame, and seems to go on for some of that where both have cut it.
      const isCut = pieces.some((place) => !place.isHeld && isSameDelta(place.from, from));
      const piece = isCut ? undefined : pieces.find(shows);
      if (piece) {
        const time = timeAt(piece, from);
        film.add({ ...piece, id: part, part, start: time, from });
        piece.end = time;
      }
      for (const place of pieces.filter((one) => one.from > from - SLACK)) film.give(place, part);
    }
  };
}

interface Seam {
  track: string;
  time: number;
  /** Whether nobody has trimmed the clip there. */
  isShown: boolean;
  /** Whether the other side has moved the clip, with all that is put into it. */
  hasMoved: boolean;
}

/** When a clip goes on as another one, or would if nobody had trimmed it, unless something else is there. */
function seamIn([before]: Films, film: Film, { whole, from }: Cut): Seam | undefined {
  const isEarly = (place: Place) => place.from < from + SLACK;
  /** The last part that begins before the cut, or else the first one. */
  let piece: Place | undefined;
  for (const place of film.places) {
    if (place.family !== whole || place.isHeld) continue;
    const isNearer =
      piece && (isEarly(place) ? !isEarly(piece) || place.from >= piece.from : place.from < piece.from);
    if (!piece || isNearer) piece = place;
  }
  if (!piece) return undefined;
  const { track, hasMoved } = piece;
  const time = timeAt(piece, from);
  const isShown = piece.from < from + SLACK && contentEnd(piece) > from - SLACK;
  // A film that was trimmed, and still begins where it did, has no room before it.
  const begun = before.places.find(({ id }) => id === whole);
  if (piece.from > from + SLACK && begun && isSameDelta(piece.start, begun.start)) return undefined;
  const isTaken = (place: Place) =>
    place !== piece && place.track === track && place.start < time + SLACK && place.end > time + SLACK;
  return isShown || (time > -SLACK && !film.places.some(isTaken))
    ? { track, time, isShown, hasMoved }
    : undefined;
}

/**
 * What follows has to lie on one track in both films: what the other side has put onto another one would stay behind, and is to do so only if that
 * side has moved it for its own sake.
 */
function assertTogether([before, now]: Films, film: Film, isFollowing: (place: Place) => boolean): void {
  if (film !== before || before === now) return;
  const tracks = new Map(film.places.filter(isFollowing).map(({ id, track }) => [id, track]));
  const isWanted = ({ hasMoved, isPushed }: Place) => hasMoved && isPushed === false;
  if (now.places.some((place) => (tracks.get(place.id) ?? place.track) !== place.track && !isWanted(place)))
    throw new Error('It lies on another track');
}

/** Holds a film at a cut. What follows on its track goes on later. */
export function hold(one: Cut): Edit {
  const { whole, part, from } = one;
  const { id, duration } = one.still!;
  return (films) => {
    for (const film of eachOf(films)) {
      // Both have held it there. The other side may have put its still into a group.
      const same = film.piecesOf(part).find((place) => place.isHeld && isSameDelta(place.from, from));
      if (same) film.give(same, id);
      const seam = seamIn(films, film, one);
      // Who has cut out its place has closed the gap.
      if (!seam) continue;
      const { track, time, isShown, hasMoved } = seam;
      // So has who has deleted the part that it was in.
      if (!isShown && !film.places.some(({ id }) => id === one.piece)) continue;
      if (same) continue;
      // What the other side has put into the place of what it has trimmed hasn't seen the still.
      const known = new Set(isShown ? [] : films[0].places.map(({ part }) => part));
      const isThere = ({ part }: Place) => isShown || known.has(part);
      const isLater = (place: Place) => place.track === track && place.start > time - SLACK && isThere(place);
      const isOther = (place: Place) => isLater(place) && place.family !== whole;
      assertTogether(films, film, isOther);
      // Later films take their sounds along.
      const others = film.places.filter(isOther);
      const along = soundsWith(others, film);
      shift(film, duration, (place) => isLater(place) || along.has(place));
      const times = { start: time, end: time + duration, from, rate: 1, delta: 0 };
      const kind = { isHeld: true, loops: true, isSubtitle: false };
      const still = { ...times, ...kind, isGrouped: false, hasMoved };
      film.add({ id, part: id, family: whole, track, ...still });
    }
  };
}

/** How much earlier a sound plays than the same moment of its film, if that shows it behind the still. */
function secondsEarly(sound: Place, film: Film, { family }: Place): number | undefined {
  const { from, start, heard, rate } = sound;
  const shown = film.places.find(
    (place) =>
      place.family === family &&
      !place.isHeld &&
      place.seen === heard &&
      place.rate === rate &&
      place.from < from + SLACK &&
      contentEnd(place) > from + SLACK,
  );
  return shown && timeAt(shown, from) - start;
}

/** A sound pauses with the `still` of its film. Where the other side has moved one away from the other, it doesn't. */
export function pause({ film: whole, part, from, pause: length, isChanged }: Cut, still: string): Edit {
  const soundIn = (film: Film) => film.piecesOf(part).toSorted((a, b) => a.start - b.start)[0];
  return (films) => {
    const rate = soundIn(films[0])?.rate;
    for (const film of eachOf(films)) {
      const first = soundIn(film);
      const held = film.piecesOf(still)[0];
      // The other side has deleted the film with its sound.
      if (!first && !held) continue;
      // It has trimmed away what was held.
      if (!held && film.places.some(({ id }) => id === whole)) continue;
      if (!first || !held) throw new Error('One of them is gone');
      const early = secondsEarly(first, film, held);
      // It may begin later than the still, as far as it was trimmed.
      const isInStep =
        early === undefined ? isSameDelta(held.start, timeAt(first, from)) : isSameDelta(early, length);
      if (!isInStep) {
        const isOnlyMoved = film !== films[0] && first.rate === rate && !isChanged;
        if (!isOnlyMoved) throw new Error('They play out of step');
        continue;
      }
      const { family, start } = first;
      shift(film, length, (place) => place.family === family && place.start > start - SLACK);
    }
  };
}

/**
 * Draws the rest of a clip to its earlier part, or to whatever comes before it. What lies behind the clip closes its gap by an edit of its own.
 * Where others have done so behind earlier clips (`haveFollowed`), what the other side has put behind the last one goes along.
 */
export function pack(id: string, haveFollowed: boolean): Edit {
  return (films) => {
    const rest = piecesOf(films[0], id)[0]!;
    // What the other side has taken out besides stays open as that has left it.
    const gap = gapBeforePart(films[0], rest);
    const isLast = haveFollowed && !firstBehind(films[0], lastPart(films[0], rest));
    const known = new Set(isLast ? films[0].places.map(({ part }) => part) : []);
    for (const film of eachOf(films)) {
      const first = piecesOf(film, id)[0]!;
      const earlier = partsBefore(film, first);
      const { end } = lastPart(film, first);
      const isBehind = ({ part, start }: Place) => isLast && !known.has(part) && start > end - SLACK;
      const isLater = (place: Place) =>
        place.track === first.track &&
        (place.family === first.family ? !earlier.includes(place) : isBehind(place));
      // Behind the person's trim it is as long at the other side's speed.
      const most = gap * Math.max(1, rest.rate / first.rate);
      shift(film, -Math.min(most, gapBeforePart(film, first)), isLater);
    }
  };
}

/** The part of a clip that ends last on its track. */
const lastPart = (film: Film, { family, track }: Place): Place =>
  film.places
    .filter((place) => place.family === family && place.track === track)
    .reduce((a, b) => (b.end > a.end ? b : a));

interface Playing {
  frame: number;
  isFirst: boolean;
  /** The sound that has got as fast with the film. */
  sound: string | undefined;
}

/**
 * How much later a clip of a film begins at another speed where the other side has trimmed it without its sound: when that gets there, if nothing
 * else is in its way. `old` is the clip as it was.
 */
function lateAt(
  rate: number,
  [before, film]: Films,
  [old, clip]: readonly [Place, Place],
  sound: string,
): number {
  const [was, is] = [before, film].map((one) => one.piecesOf(sound)[0]);
  if (clip.from < old.from + SLACK || !was || !is || !isSameDelta(was.from, is.from)) return 0;
  const startAt = (speed: number) => timeAt({ ...is, rate: speed }, clip.from);
  const late = startAt(rate) - clip.start;
  return isSameDelta(startAt(old.rate), clip.start) && gapBefore(film, clip) > -late - SLACK ? late : 0;
}

/**
 * Lets a film play as fast as on one side. What follows on its track does so still. Where both have given it another speed, all lies as with
 * the person's, who `isFirst`.
 */
export function play(like: Place, { frame, isFirst, sound = '' }: Playing): Edit {
  const lengthOf = (piece: Place) => {
    const to = contentEnd(piece);
    // Other speeds end on whole frames.
    const slack = frame * Math.max(piece.rate, like.rate);
    const isAlike = isSameDelta(piece.from, like.from) && Math.abs(to - contentEnd(like)) < slack;
    return isAlike ? like.end - like.start : (to - piece.from) / like.rate;
  };
  return (films) => {
    const [before, now] = films.map((film) => piecesOf(film, like.id).filter((place) => !place.isHeld));
    if (now!.some(({ loops }) => loops)) throw new Error('It lasts as long at any speed');
    const begun = { ...before![0]! };
    const { rate: old } = begun;
    // Where both have given it the same one, it plays so already.
    const isDone = ({ rate }: Place) => !isSameDelta(rate, old) && isSameDelta(rate, like.rate);
    const isDisputed = now!.some((place) => !isSameDelta(place.rate, old) && !isDone(place));
    if (isDisputed && now!.length > 1) throw new Error('Both have given its parts another speed');
    if (isDisputed) now![0]!.isDisputed = true;
    const tracks = new Set(films[0].places.map(({ track }) => track));
    /** What follows it at first. */
    const behind = new Set<string>();
    for (const film of isDisputed && !isFirst ? [films[0]] : eachOf(films)) {
      for (const piece of piecesOf(film, like.id).filter((place) => !place.isHeld && !isDone(place))) {
        const { track, end } = piece;
        const last = endOfRow(film, piece);
        // The other side may have moved it to where there was room only on a new track. That came after the speed.
        const isFollowing = (place: Place) =>
          tracks.has(track)
            ? place !== piece &&
              place.track === track &&
              place.start > (place.family === piece.family ? end : last) - SLACK
            : behind.has(place.part);
        if (film === films[0]) for (const { part } of film.places.filter(isFollowing)) behind.add(part);
        assertTogether(films, film, isFollowing);
        const late = now!.length > 1 ? 0 : lateAt(like.rate, [films[0], film], [begun, piece], sound);
        piece.end = piece.start + lengthOf(piece);
        piece.rate = like.rate;
        shift(film, piece.end + late - end, isFollowing);
        piece.start += late;
        piece.end += late;
      }
    }
  };
}

/** When the last of a clip's parts ends that play one right after the other. Where the other side has put something beside them, it doesn't follow. */
function endOfRow(film: Film, piece: Place): number {
  const next = film.places.find(
    ({ family, track, start, end }) =>
      family === piece.family && track === piece.track && end > start && isSameDelta(start, piece.end),
  );
  return next ? endOfRow(film, next) : piece.end;
}

/** How much later a clip begins and ends, in seconds at a speed. */
export interface Trim {
  start: number;
  end: number;
  rate: number;
}

/** The pieces of a clip without the stills between them, of which a clip may be one itself. */
function playingOf(pieces: readonly Place[]): readonly Place[] {
  const playing = pieces.filter(({ isHeld }) => !isHeld);
  return playing.length ? playing : pieces;
}

/** Draws a clip to where it began before it got another speed, and with it all that lay behind it then. */
function drawBack(film: Film, clip: Place, late: number, isNew: (id: string) => boolean): void {
  shift(film, -late, ({ id, track, start }) => track === clip.track && start >= clip.start && !isNew(id));
  // Times that both have changed are joined once all copies have the same clips.
  clip.delta += late;
}

/** Lets a clip begin or end elsewhere, whatever the other side has cut it into or how fast it plays there. */
export function trim(id: string, { start, end, rate }: Trim, isFirst: boolean): Edit {
  return (films) => {
    const known = eachOf(films).map((film) => piecesOf(film, id));
    const edges = known.map((pieces) => {
      const playing = playingOf(pieces);
      return [Math.min(...playing.map(({ from }) => from)), Math.max(...playing.map(contentEnd))] as const;
    });
    const [before, now = before] = edges as [(typeof edges)[0], (typeof edges)[0]?];
    const [from, to] = [before[0] + start * rate, before[1] + end * rate];
    // Where both have trimmed it alike, it ends there already.
    const isOther = (edge: 0 | 1, time: number) =>
      [before[edge], time].every((known) => Math.abs(known - now[edge]) > SLACK);
    if ((start && isOther(0, from)) || (end && isOther(1, to))) throw new Error('Both have trimmed it');
    const isNew = (id: string) => !films[0].places.some((place) => place.id === id);
    for (const [index, film] of eachOf(films).entries()) {
      const pieces = known[index]!;
      const playing = playingOf(pieces);
      const left = playing.filter((piece) => piece.from < to - SLACK && contentEnd(piece) > from + SLACK);
      if (!left.length) throw new Error('Nothing is left');
      for (const piece of pieces) {
        // A still at the cut with which it begins lies before it.
        const isShown = piece.from < before[0] + SLACK || (piece.from > from && piece.from < to + SLACK);
        const isLeft = playing.includes(piece) ? left.includes(piece) : isShown;
        if (!isLeft) film.remove(piece);
      }
      const [first, last] = [
        left.reduce((a, b) => (b.from < a.from ? b : a)),
        left.reduce((a, b) => (contentEnd(b) > contentEnd(a) ? b : a)),
      ];
      // What the other side has put beside it keeps its place.
      const assertFree = (early: number, late: number) => {
        const isInTheWay = ({ id, track, start, end }: Place) =>
          track === first.track && start < late - SLACK && end > early + SLACK && isNew(id);
        if (film !== films[0] && film.places.some(isInTheWay)) throw new Error('Its place is taken');
      };
      if (start && timeAt(first, from) < -SLACK) throw new Error('It would begin before the film');
      if (start) assertFree(timeAt(first, from), first.start);
      if (end) {
        const [time, { end: until }, more] = [timeAt(last, to), last, to - contentEnd(last)];
        assertFree(until, time);
        last.end = time;
        // The other side's speed comes after the person's trim, and moves what follows by all that is shown then.
        const late = more * (1 / last.rate - 1 / playingOf(known[0]!)[0]!.rate);
        const isBehind = ({ id, track, start }: Place) =>
          track === last.track && start > until - SLACK && !isNew(id);
        if (isFirst && playing.length === 1 && !isSameDelta(late, 0)) shift(film, late, isBehind);
      }
      if (!start) continue;
      Object.assign(first, { start: timeAt(first, from), from });
      // Another speed comes after the person's trim, unless the other side has cut the clip.
      const late = (from - before[0]) * (1 / first.rate - 1 / rate);
      if (isFirst && playing.length === 1 && !isSameDelta(late, 0)) drawBack(film, first, late, isNew);
    }
  };
}

/**
 * Lets a clip begin where it does with other seconds of its content, or end elsewhere. Behind it, all on tracks for which `isAlong` goes along
 * with that, and so may their sounds. `onlyForRoom` leaves all that where the clip has enough of it.
 */
export function trimAlong(
  id: string,
  change: Trim,
  {
    isFirst,
    isAlong,
    withSounds,
    onlyForRoom,
  }: {
    isFirst: boolean;
    isAlong: (track: string) => boolean;
    withSounds: boolean;
    onlyForRoom: boolean;
  },
): Edit {
  const edgeOf = (film: Film, edge: 0 | -1) =>
    playingOf(piecesOf(film, id))
      .toSorted((a, b) => a.from - b.from)
      .at(edge)!;
  const trimEdge =
    (edge: 0 | -1, only: Trim): Edit =>
    (films) => {
      /** When what follows it at first begins there. */
      const behind = new Map<string, number>();
      const known = eachOf(films).map((film) => {
        const { start, end, track, rate } = edgeOf(film, edge);
        // What lies over the whole clip is no later for its being cut, but a sound that has paused goes on with its film, if what came before is left.
        const whole = edgeOf(film, -1);
        const isLeft = only.start < end - start;
        const sounds = isLeft ? soundsWith(piecesOf(film, id), film) : new Set<Place>();
        const isPassed = film.places.some(
          (place) => place.track === track && behind.has(place.part) && place.start < start - SLACK,
        );
        // The other side may have moved it over what follows, if all of that does so still. A slower one only lies over that.
        const isCovered = (place: Place) =>
          !isPassed &&
          rate === only.rate &&
          place.start > (behind.get(place.part) ?? Infinity) - SLACK &&
          (!place.hasMoved || place.isPushed);
        // What the other side has moved behind it on another track doesn't follow it, unless it is a sound.
        const isApart = (place: Place) =>
          film !== films[0] &&
          place.track !== track &&
          place.heard === undefined &&
          !behind.has(place.part) &&
          films[0].piecesOf(place.part).length > 0;
        const isLater = (place: Place) =>
          !isApart(place) &&
          (place.start > (place.track === track || sounds.has(place) ? end : whole.end) - SLACK ||
            isCovered(place)) &&
          place.part !== id &&
          (isAlong(place.track) || sounds.has(place));
        const behindIt = film.places.filter(isLater);
        const until = end + (only.end * only.rate) / rate;
        const hasRoom = edge === -1 && onlyForRoom && behindIt.every((place) => place.start > until - SLACK);
        const following = hasRoom ? [] : behindIt;
        const later = new Set([...following, ...(withSounds ? soundsWith(following, film) : [])]);
        for (const place of later) behind.set(place.part, place.start);
        for (const place of later) film.remove(place);
        const pieces = edge ? [] : piecesOf(film, id);
        const others = pieces.length > 1 ? film.places.filter(({ part }) => part !== id) : [];
        const settled = soundsWith(others, film);
        // For a moment it may be longer than there is time before it.
        for (const piece of pieces) shiftPlace(piece, MAX_SECONDS);
        return { film, start, end, later, settled };
      });
      trim(id, only, false)(films);
      for (const { film, start, end, later, settled } of known) {
        const piece = edgeOf(film, edge);
        const drawn = start - piece.start;
        // What was cut off a sound stays with its film, which may have been trimmed before.
        for (const part of edge ? [] : piecesOf(film, id))
          shiftPlace(part, part !== piece && settled.has(part) ? -MAX_SECONDS : drawn);
        // Another speed comes after the person's trim, unless the other side has cut the clip.
        if (isFirst && !edge && playingOf(piecesOf(film, id)).length === 1)
          piece.delta += only.start * (only.rate / piece.rate - 1);
        // The other side may have held it where it ends now, or the film whose sound it is.
        const isBehind = ({ part, isHeld, from, seen }: Place) =>
          isHeld &&
          isSameDelta(from, contentEnd(piece)) &&
          (part === id || (piece.heard !== undefined && seen === piece.heard));
        const last = film.places.find(isBehind) ?? piece;
        for (const place of later) {
          shiftPlace(place, edge ? last.end - end : drawn + MAX_SECONDS);
          film.add(place);
        }
      }
    };
  return (films) => {
    if (change.start) trimEdge(0, { ...change, end: 0 })(films);
    if (change.end) trimEdge(-1, { ...change, start: 0 })(films);
  };
}
