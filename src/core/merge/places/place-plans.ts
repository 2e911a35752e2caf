/** How one side may have got its film, tried in the one that both have begun with. */
import { clipEnd, clipStart } from '../../clips/clips.ts';
import { clipsByGroup } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import type { Layer, Project } from '../../records/project.ts';
import { type Cut, wholeOf } from '../cuts/cuts-since.ts';
import { isSameDelta } from '../joined-times.ts';
import { isSoundOf, unplaced } from '../shared-deletions.ts';
import { byId, clipsById } from '../sides.ts';
import { cut, hold, pause, play, trim } from './content-edits.ts';
import { type History, historiesOf } from './film-histories.ts';
import {
  contentEnd,
  copyOf,
  type Film,
  filmOf,
  type Place,
  playsWith,
  SLACK,
  soundsWith,
} from './film-places.ts';
import { contentEdges } from './followed-ends.ts';
import { alongsOf } from './followed-trims.ts';
import { areAlike, carry, type Edit, join, move, redo, take } from './place-edits.ts';
import { makeRoom, put, putBeside, type Room } from './room-edits.ts';
import { MOST_EDITS, reorderFirst, settle } from './settled-moves.ts';
import { type Change, type ToldPlaces, toldPlaces } from './told-places.ts';

export interface Plan {
  edits: readonly Edit[];
  /** The new clips that have moved nothing, though they might have. */
  plain: readonly Place[];
  /** How many sounds have come with films that have made room. */
  sounds: number;
  /** Whether it moves nothing at all: clips have only come, or were put into groups. */
  isIdle: boolean;
  /** How many others have made room for themselves. */
  rooms: number;
  /** The clips that were cut or play faster since, with all their parts. */
  families: ReadonlySet<string>;
  /** Those of them that last longer or shorter for a still or another speed. */
  paced: ReadonlySet<string>;
  /** The clips that were moved for their own sake, or drawn to the ones before them. */
  moved: ReadonlySet<string>;
  /** Those of them that nothing else has moved with. */
  movedAlone: ReadonlySet<string>;
  /** Those that begin when they did, with another second of their content. */
  slipped: ReadonlySet<string>;
  /** Whether the other side has met this one's save: then all is done there already. */
  isMet: boolean;
  /** Whether clips got their speeds before they were trimmed. */
  areSpeedsFirst: boolean;
  /** The clips that were taken out of groups before all else. */
  released: ReadonlySet<string>;
  /** How much of it is a guess. */
  doubts: number;
  /** The more edits it has, and moves that nothing explains, the less likely it is. */
  cost: number;
}

interface Given {
  /** The film of the base. */
  begun: readonly Place[];
  other: Project;
  /** Whether this side's work comes before the `other` one's. */
  isFirst: boolean;
}

/**
 * The ways in which one side may have got its film, if that can be told: those with the fewest edits. Clips may have got another order before
 * all else: then each trim, still and speed has moved what follows by now.
 */
export function plansOf(base: Project, side: Project, given: Given): Plan[] {
  const plans = plansFrom(base, side, given);
  const least = plans[0]?.cost ?? 0;
  // An order and what comes after it are two edits at least.
  if (least < 3) return plans;
  const film = copyOf(given.begun);
  const orders = reorderFirst(film, filmOf(side, base));
  if (!orders.length || least < orders.length + 2) return plans;
  const ids = orders.map(({ id }) => id);
  const ordered = orders.reduce((sum, { isFar }) => sum + (isFar ? 2 : 1), 0);
  const later = plansFrom(base, side, { ...given, begun: film.places }).filter(
    ({ moved, cost }) => !moved.size && cost + ordered < least,
  );
  if (!later.length) return plans;
  return later.map((plan) => ({
    ...plan,
    edits: [...orders.map(({ edit }) => edit), ...plan.edits],
    moved: new Set(ids),
    movedAlone: new Set(ids),
    isIdle: false,
    cost: plan.cost + ordered,
  }));
}

function plansFrom(base: Project, side: Project, { begun, other, isFirst }: Given): Plan[] {
  const told = toldPlaces(base, side, begun);
  if (!told) return [];
  const { added, gone } = told;
  const kept = isFirst ? new Set<string>() : workedOn(gone, base, [side, other]);
  const [own, theirs] = clipsById([side, other]);
  const leaving = leaversOf(told, base, other).map((leaver) => join(leaver, true));
  const subtitles = new Set(added.flatMap(({ id }) => (own.get(id)!.text?.role === 'subtitle' ? id : [])));
  const trimmed = told.old.flatMap((place) => {
    const [change, clip] = [told.changes.get(place.id), theirs.get(place.id)];
    if (!change?.start && !change?.end) return [];
    const [from, to] = clip ? contentEdges(clip) : [];
    const isAlone =
      clip !== undefined &&
      (!change.start || isSameDelta(from!, place.from)) &&
      (!change.end || isSameDelta(to!, contentEnd(place)));
    return [{ place, isAlone }];
  });
  const steps: Work = {
    ...stepsOf(told, { frame: 1 / base.fps, isFirst }),
    leaving,
    isFirst,
    left: new Set(gone.flatMap(({ id }) => (theirs.has(id) ? id : []))),
    kept,
    subtitles,
    trimmed,
  };
  const hasMoved = steps.moved.size > 0;
  const hasTrims = steps.trims.length + steps.joins.length > 0;
  if (!added.length && !hasMoved && !hasTrims && !steps.others.length) return [];
  // An edit moves clips by one distance or two. Whoever cuts a thousand pauses out of a talk moves each part by another one.
  const distances = new Set([...told.changes.values()].map(({ delta }) => Math.round(delta / SLACK)));
  if (distances.size > 5 * MOST_EDITS + gone.length + steps.others.length) return [];
  // A film makes room for its sound.
  const isWithFilm = ({ heard, start, end }: Place) =>
    heard !== undefined &&
    added.some(
      (one) => one.heard === undefined && isSameDelta(one.start, start) && isSameDelta(one.end, end),
    );
  const mayBeRooms = hasMoved ? added.filter((one) => !subtitles.has(one.id) && !isWithFilm(one)) : [];
  const { usual, otherwise, onAll } = historiesOf(told, mayBeRooms, {
    ...{ hasMoved, hasTrims, hasAlongs: steps.alongs !== undefined },
    ...{ hasSpeeds: steps.others.length > 0, hasLeavers: leaving.length > 0 },
  });
  const plansIn = (histories: readonly History[]) =>
    histories.flatMap((history) => planFor(told, steps, history) ?? []);
  const likely = plansIn(usual);
  // A single edit has no other order.
  const others = likely.some(({ cost }) => cost === 1) ? [] : plansIn(otherwise);
  // As likely, each clip was put where it is by itself. Then nobody needs to know more.
  const apart = added.length + 2 * steps.moved.size;
  const plans = [...likely, ...others.filter(({ cost }) => cost < apart), ...plansIn(onAll)];
  const least = Math.min(...plans.map(({ cost }) => cost));
  const isMet = added.some(({ id }) => theirs.has(id));
  const shortest = plans.filter(({ cost }) => cost === least);
  const likeliest = wasFasterBefore(told) ? shortest.filter((plan) => plan.areSpeedsFirst) : shortest;
  return (likeliest.length ? likeliest : shortest).map((plan) => ({
    ...plan,
    isMet,
    plain: plan.plain.filter(({ id }) => !subtitles.has(id)),
  }));
}

/** Whether clips were trimmed or cut at a new speed: they begin where they do at that, and all parts have it. */
function wasFasterBefore({ changes, cuts }: ToldPlaces): boolean {
  const isTrimmed = ({ isFaster, start, delta }: Change) => isFaster && start !== 0 && isSameDelta(delta, 0);
  const isCut = ({ whole, part }: Cut) => {
    const [first, next] = [whole, part].map((id) => changes.get(id));
    return first?.isFaster && next?.isFaster && isSameDelta(first.rate, next.rate);
  };
  return [...changes.values()].some(isTrimmed) || cuts.some(isCut);
}

/**
 * The clips that one side has taken out of groups that it had moved, with those: they went along. Where the other side has taken them out, too,
 * they don't.
 */
function leaversOf({ released, changes }: ToldPlaces, base: Project, other: Project): [string, string][] {
  const [before, theirs] = clipsById([base, other]);
  const deltaOf = (id: string) => changes.get(id)?.delta ?? 0;
  return [...released].flatMap((id): [string, string][] => {
    const group = before.get(id)!.groupId!;
    const hasGoneAlong = !isSameDelta(deltaOf(id), 0) && isSameDelta(deltaOf(id), deltaOf(group));
    return hasGoneAlong && theirs.get(id)?.groupId === group ? [[id, group]] : [];
  });
}

/** The edits that the documents tell. */
interface Steps {
  trims: readonly Edit[];
  /** The same where all else goes along with the ends of trimmed clips, if that has moved anything. */
  alongs: readonly Edit[] | undefined;
  /** What was put into groups. */
  joins: readonly Edit[];
  /** Other speeds, and stills. */
  others: readonly Edit[];
  /** Other tracks. Those to which clips were drawn that take over were theirs before other speeds and stills pushed anything on. */
  carried: readonly Edit[];
  drawn: readonly Edit[];
  /** The clips that lie elsewhere. */
  moved: ReadonlySet<string>;
  /** Those that play at another speed. */
  faster: ReadonlySet<string>;
  /** Those that begin when they did, with another second of their content. */
  slipped: ReadonlySet<string>;
}

/** What else decides how they can be done. */
interface Work extends Steps {
  /** What takes clips out of groups that were moved with them. */
  leaving: readonly Edit[];
  /** Whether this side's work comes before the other one's. */
  isFirst: boolean;
  /** The deleted clips that the other side has left, and those on which it has worked. */
  left: ReadonlySet<string>;
  kept: ReadonlySet<string>;
  /** The new ones that lie on the film, and make no room. */
  subtitles: ReadonlySet<string>;
  /** The clips that have got longer or shorter on this side, and whether that was only done there. */
  trimmed: readonly { place: Place; isAlone: boolean }[];
}

function stepsOf(
  { old, now, cuts, parted, changes, added, homes, untrimmed }: ToldPlaces,
  first: { frame: number; isFirst: boolean },
): Steps {
  const places = byId(now);
  const moved = new Set<string>();
  const faster = new Set<string>();
  const slipped = new Set<string>();
  const trimmed: [string, Change][] = [];
  const pauses = cuts.map(({ pause }) => pause);
  for (const [id, change] of changes) {
    const { delta, start, end, isFaster, isFilled } = change;
    if (!isSameDelta(delta, 0)) moved.add(id);
    if (isFaster) faster.add(id);
    if (start && isSameDelta(delta, -start)) slipped.add(id);
    if ((start || end) && !isFilled) trimmed.push([id, change]);
  }
  const alone = first.isFirst ? trimmedAlone(old, changes) : new Set();
  const isTrimFirst = (id: string) => first.isFirst && !alone.has(id);
  const isCarried = ({ id, track }: Place) => !homes.has(id) && (places.get(id)?.track ?? track) !== track;
  const carried = old.filter(isCarried);
  const isDrawn = ({ id, after }: Place) =>
    places.get(id)!.after !== after && changes.get(id)!.delta < -SLACK;
  const paced = [...faster].map((id) => places.get(id)!);
  const soundOf = (film: Place) =>
    paced.length > MOST_EDITS ? undefined : paced.find((sound) => playsWith(sound, film))?.id;
  const carryHome = ({ id }: Place) => carry(id, places.get(id)!.track);
  return {
    moved,
    faster,
    slipped,
    carried: carried.filter((place) => !isDrawn(place)).map(carryHome),
    drawn: carried.filter(isDrawn).map(carryHome),
    trims: trimmed.map(([id, change]) => trim(id, change, isTrimFirst(id))),
    alongs: alongsOf(trimmed, {
      // What was cut out of a clip has drawn nothing but the rest of that.
      old: pauses.every(Boolean) ? parted : old,
      ...{ added, pauses, changes, places, untrimmed, isFirst: isTrimFirst },
    }),
    joins: [...homes].map((home) => join(home, changes.get(home[1])?.isFilled !== true)),
    others: [
      ...paced.map((film) => play(film, { ...first, sound: soundOf(film) })),
      ...cuts.flatMap((one) => (one.still ? holdWithSounds(one, cuts) : [])),
    ],
  };
}

/** The films that were begun later, and play in step with their sounds, which weren't: at another speed they begin when those get there. */
function trimmedAlone(old: readonly Place[], changes: ReadonlyMap<string, Change>): ReadonlySet<string> {
  const left = old.filter(({ id }) => isSameDelta(changes.get(id)?.delta ?? 1, 0));
  const films = left.filter(({ id, heard }) => heard === undefined && changes.get(id)!.start > 0);
  if (!films.length) return new Set();
  const sounds = [...soundsWith(films, { places: left.filter(({ id }) => !changes.get(id)!.start) })];
  return new Set(films.flatMap((film) => (sounds.some((sound) => playsWith(sound, film)) ? film.id : [])));
}

/** A still of one side, with the sounds that pause with it. */
function holdWithSounds(one: Cut, cuts: readonly Cut[]): Edit[] {
  const isPaused = ({ film, pause, from }: Cut) =>
    film === one.whole && pause && Math.abs(from - one.from) < SLACK;
  return [hold(one), ...cuts.filter(isPaused).map((sound) => pause(sound, one.still!.id))];
}

/** One history of the film, if it leads to what the side has. */
function planFor(told: ToldPlaces, work: Work, history: History): Omit<Plan, 'isMet'> | undefined {
  const { old, now, cuts, parted, changes, added, released, remade, homes, reshaped, hasNewGroups } = told;
  const { trims, joins, isFirst, kept, trimmed } = work;
  const { rooms, trimsFirst, areMovesFirst, areRoomsFirst } = history;
  const plain = added.filter((one) => rooms.every(({ place }) => place !== one));
  const untrimmed = untrimmedFilm(told, trimsFirst);
  const makes = areRoomsFirst
    ? rooms.map((room) => makeRoom(room, isFirst))
    : undoRooms(untrimmed, rooms, isFirst);
  const early = earlyClips(plain, untrimmed, work.subtitles, rooms);
  const earlier = earlierEdits(told, work, history, { makes, untrimmed });
  const film = copyOf(parted);
  if (!redo([film, film], earlier)) return undefined;
  const [places, before] = [byId(now), byId(old)];
  const parts = new Set(cuts.map(({ part }) => part));
  /** Whether nothing else has moved as far as a clip. */
  const isAlone = (id: string) =>
    !parted.some(
      ({ id: other, family, start }) =>
        family !== before.get(id)?.family &&
        !isSameDelta(start, before.get(id)?.start ?? start) &&
        isSameDelta(changes.get(other)?.delta ?? 0, changes.get(id)?.delta ?? 0),
    );
  // Where many have moved without a reason, something has become of what moved them, and where all have, nothing made room.
  const most = rooms.length && Math.max(1, Math.min(changes.size / 2, work.moved.size - 1));
  const free = history.free ?? [];
  const settled = settle(film, [...untrimmed.places, ...free], {
    old,
    ...{ moved: new Set([...work.moved, ...free.map(({ id }) => id)]), parts, isFirst },
    mayMove: areMovesFirst || (!added.length && !hasNewGroups),
    isAlone,
    mostStrays: Math.min(most, MOST_EDITS),
  });
  if (!settled) return undefined;
  if (rooms.length && settled.strays.length === work.moved.size) return undefined;
  const last = [
    ...free.map(({ id }) => take(id, { open: undefined, onAll: false, isKept: kept.has(id), isFirst })),
    ...(areRoomsFirst ? [] : [...early.map(put), ...makes]),
  ];
  if (!redo([film, film], last)) return undefined;
  const pushed = byId(settled.strays.length ? film.places : []);
  const strays = settled.strays.map((id) => {
    const trimmed = trimsFirst ? 0 : changes.get(id)!.start;
    return move(id, places.get(id)!.start - trimmed - pushed.get(id)!.start, { isAlone: isAlone(id) });
  });
  const late = plain.filter(({ id }) => early.every((place) => place.id !== id));
  /** What has made room for a clip, too. */
  const besideOf = (place: Place) =>
    rooms.find(({ place: one }) => isSameDelta(one.start, place.start) && isSameDelta(one.end, place.end))
      ?.place;
  const putNew = (place: Place) => {
    const beside = besideOf(place);
    return beside ? putBeside(place, beside.id) : put(place);
  };
  const later = [
    ...strays,
    ...(trimsFirst ? [] : [...trims, ...joins]),
    ...late.map(putNew),
    ...remade.map(put),
  ];
  if (!redo([film, film], later) || !areAlike(film, now)) return undefined;
  const edits = [...cuts.map(cut), ...earlier, ...settled.edits, ...last, ...later];
  const faster = work.faster.size ? now.filter(({ id }) => work.faster.has(id)) : [];
  const moved = new Set([...settled.moved, ...settled.strays].filter((id) => places.has(id)));
  // What follows a clip that has got longer or shorter goes along with its end. So does the clip itself where it begins as before.
  const isAlong = ({ id, start }: Place) => {
    const delta = changes.get(id)?.delta ?? 0;
    const isBegun = isSameDelta(places.get(id)!.start, start);
    const before = trimmed.filter(
      ({ place: one }) =>
        (one.id === id ? isBegun : one.end < start + SLACK) &&
        isSameDelta(places.get(one.id)!.end - one.end, delta),
    );
    return before.length > 0 && before.every(({ isAlone }) => isAlone);
  };
  for (const place of old) if (moved.has(place.id) && isAlong(place)) moved.delete(place.id);
  const odd = rooms.filter(
    ({ place, start, length }) =>
      !isSameDelta(length, place.end - place.start) || !isSameDelta(start, place.start),
  );
  const doubts = odd.length + kept.size + reshaped.size + settled.drawn;
  const paced = new Set([
    ...cuts.flatMap(({ whole, still }) => (still ? whole : [])),
    ...faster.map(({ family }) => family),
  ]);
  return {
    ...{ edits, rooms: rooms.length, released, doubts },
    plain: plain.filter((place) => !besideOf(place)),
    sounds: plain.filter(besideOf).length,
    families: new Set([...cuts.map(({ whole }) => whole), ...paced]),
    paced,
    isIdle: edits.length === plain.length + homes.size,
    areSpeedsFirst: history.areSpeedsFirst === true || !trimsFirst,
    moved,
    movedAlone: new Set([...moved].filter(isAlone)),
    slipped: work.slipped,
    cost: edits.length + settled.unexplained + strays.length + doubts,
  };
}

/** The film of the side as it was before clips were trimmed, and put into groups, unless that came first. */
function untrimmedFilm({ now, changes, homes }: ToldPlaces, trimsFirst: boolean): Film {
  const film = copyOf(now);
  for (const place of film.places) {
    const change = trimsFirst ? undefined : changes.get(place.id);
    place.start -= change?.start ?? 0;
    place.end -= change?.end ?? 0;
    const home = trimsFirst ? homes.get(place.id) : undefined;
    if (home !== place.id) place.home = home;
  }
  return film;
}

/**
 * The new clips that were there before others made `rooms`: all subtitles where some have moved on for those, and what such a clip was put before,
 * if that was nothing older. `unpushed` is the film without those that made room.
 */
function earlyClips(
  plain: readonly Place[],
  unpushed: Film,
  subtitles: ReadonlySet<string>,
  rooms: readonly Room[],
): Place[] {
  if (!rooms.length) return [];
  const places = byId(unpushed.places);
  const added = new Set(plain.map(({ id }) => id));
  const isPushed = ({ id, start }: Place) => !isSameDelta(places.get(id)!.start, start);
  const isNext = (place: Place) =>
    isPushed(place) &&
    rooms.some(({ place: { end } }) => isSameDelta(end, place.start)) &&
    unpushed.places.every(
      ({ id, start }) => added.has(id) || !isSameDelta(start, places.get(place.id)!.start),
    );
  const laid = plain.filter(({ id }) => subtitles.has(id));
  const early = [
    ...(laid.some(isPushed) ? laid : []),
    ...plain.filter((one) => !laid.includes(one) && isNext(one)),
  ];
  return early.map(({ id }) => places.get(id)!);
}

/** What was done between cuts and moves. `makes` lets new ones make room, and `untrimmed` is the film before that. */
function earlierEdits(
  { parted, gone }: ToldPlaces,
  { leaving, trims: alone, alongs = alone, joins, others, carried, drawn, kept, left, isFirst }: Work,
  { closes, areAlong, trimsFirst, areSpeedsFirst, areRoomsFirst, areTakesLast, free, isWhole }: History,
  { makes, untrimmed }: { makes: readonly Edit[]; untrimmed: Film },
): Edit[] {
  const trims = areAlong ? alongs : alone;
  // Of a film and its sound one draws what follows on all tracks.
  const isDrawn = ({ id, start, end }: Place, earlier: readonly Place[]) =>
    closes === 'all' &&
    left.has(id) &&
    earlier.some((one) => left.has(one.id) && isSameDelta(one.start, start) && isSameDelta(one.end, end));
  const takesWith = (open?: ReadonlyMap<string, number>): Edit[] =>
    (free ? [] : gone).map((place, index) =>
      take(place.id, {
        open: open && !isDrawn(place, gone.slice(0, index)) ? (open.get(place.id) ?? 0) : undefined,
        onAll: closes === 'all',
        isKept: kept.has(place.id),
        isFirst,
      }),
    );
  const editsWith = (open?: ReadonlyMap<string, number>): Edit[] => [
    ...leaving,
    ...(areRoomsFirst ? makes : []),
    ...(trimsFirst && !areSpeedsFirst ? trims : []),
    ...(areTakesLast ? [] : takesWith(open)),
    ...drawn,
    ...others,
    ...(areTakesLast ? takesWith(open) : []),
    ...(areSpeedsFirst ? trims : []),
    ...carried,
    // In a group nothing would have followed what has got faster.
    ...(trimsFirst ? joins : []),
  ];
  const unclosed = editsWith();
  if (closes === 'nothing') return unclosed;
  if (isWhole) return editsWith(new Map());
  const film = copyOf(parted);
  if (!redo([film, film], unclosed)) return unclosed;
  const places = byId(untrimmed.places);
  // What isn't where it would be then was drawn there.
  const there = byId(film.places);
  const deltaOf = ({ id }: Place) => {
    const [was, is] = [there.get(id), places.get(id)];
    return was && is && is.start - was.start;
  };
  return editsWith(openBehind(gone, parted, left, deltaOf));
}

/**
 * How much of their time is left open behind deleted clips. Of those that followed each other, some may have been deleted with their gaps: rather
 * those that the other side hasn't `left` either. What was cut off one before that has drawn nothing.
 */
function openBehind(
  gone: readonly Place[],
  old: readonly Place[],
  left: ReadonlySet<string>,
  deltaOf: (place: Place) => number | undefined,
): Map<string, number> {
  const open = new Map<string, number>();
  const deleted = new Set(gone.map(({ id }) => id));
  for (const track of new Set(gone.map((place) => place.track))) {
    const places = old.filter((place) => place.track === track).sort((a, b) => a.start - b.start);
    let [row, shifted]: [Place[], number] = [[], 0];
    for (const place of places) {
      const delta = deleted.has(place.id) ? undefined : deltaOf(place);
      if (deleted.has(place.id)) row.push(place);
      if (delta === undefined) continue;
      row.sort((a, b) => Number(left.has(a.id)) - Number(left.has(b.id)));
      for (const [id, length] of openIn(row, shifted - delta)) open.set(id, length);
      [row, shifted] = [[], delta];
    }
  }
  return open;
}

/** The same of clips in a row, whose gaps were closed by some seconds. */
function openIn(row: readonly Place[], closed: number): [string, number][] {
  const lengthOf = ({ start, end }: Place) => end - start;
  const all = row.reduce((sum, place) => sum + lengthOf(place), 0);
  const drawn = isSameDelta(all, closed) ? new Set(row) : drawnIn(row.slice(0, MOST_DELETED), closed);
  if (drawn) return row.flatMap((place) => (drawn.has(place) ? [] : [[place.id, Infinity]]));
  let left = closed;
  return row.map((place): [string, number] => {
    const length = Math.min(lengthOf(place), Math.max(0, left));
    left -= length;
    return [place.id, lengthOf(place) - length];
  });
}

/** Of more nobody looks for those that were deleted with their gaps: each doubles the ways. */
const MOST_DELETED = 10;

/** Those of the clips in a row that are as long together as some seconds. */
function drawnIn([first, ...others]: readonly Place[], seconds: number): Set<Place> | undefined {
  if (isSameDelta(seconds, 0)) return new Set();
  if (!first || seconds < 0) return undefined;
  const drawn = drawnIn(others, seconds - (first.end - first.start));
  return drawn ? drawn.add(first) : drawnIn(others, seconds);
}

/** Who has worked on a deleted clip keeps it, unless the side that has deleted it has left a part with all of that. */
function workedOn(
  gone: readonly Place[],
  base: Project,
  [side, other]: readonly [Project, Project],
): ReadonlySet<string> {
  if (!gone.length) return new Set();
  const [before, now] = clipsById([base, other]);
  const [left, cut] = [side, other].map(({ layers }) => new Set(layers.map(wholeOf))) as [
    Set<unknown>,
    Set<unknown>,
  ];
  const lengthOf = (clip: Layer) => clipEnd(clip) - clipStart(clip);
  const isWorkedOn = ({ id }: Pick<Place, 'id'>) => {
    const [was, is] = [before.get(id), now.get(id)];
    if (!was) return false;
    if (!is) return cut.has(id);
    // Who has only cut it still shows all of it.
    const parts = cut.has(id)
      ? other.layers.filter((part) => !before.has(part.id) && wholeOf(part) === id)
      : [];
    const isSameLength = isSameDelta(
      lengthOf(was),
      parts.reduce((sum, part) => sum + lengthOf(part), lengthOf(is)),
    );
    const whole =
      parts.length && is.video ? { ...is, video: { ...is.video, end: was.video?.end ?? is.video.end } } : is;
    return !isSameLength || (!left.has(id) && !projectEqual(unplaced(was), unplaced(whole)));
  };
  const members = clipsByGroup(base.layers);
  const worked = gone.flatMap((place) =>
    isWorkedOn(place) || members.get(place.id)?.some(isWorkedOn) ? before.get(place.id)! : [],
  );
  // A film is kept with its sound.
  const isKept = ({ id }: Place) => {
    const clip = before.get(id);
    return clip && worked.some((one) => one === clip || isSoundOf(clip, one) || isSoundOf(one, clip));
  };
  return new Set(gone.filter(isKept).map(({ id }) => id));
}

/** Takes clips that have made room out of a film. Returns the edits that bring them back. */
function undoRooms(film: Film, rooms: readonly Room[], isFirst: boolean): Edit[] {
  const edits = rooms.map(({ place: now, start: old, length }) => {
    const place = film.places.find(({ id }) => id === now.id)!;
    film.remove(place);
    const start = place.start + old - now.start;
    for (const other of film.places) {
      if (other.start < start + length - SLACK) continue;
      other.start -= length;
      other.end -= length;
    }
    return makeRoom({ place, start, length }, isFirst);
  });
  // What was put in last lies first.
  return edits.reverse();
}
