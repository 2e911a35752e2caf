/** How one side may have got its film, tried in the one that both have begun with. */
import { clipEnd, clipStart } from '../clips/clips.ts';
import { projectEqual } from '../document/project-merge.ts';
import type { Project } from '../records/project.ts';
import { cut, hold, pack, pause, play, trim } from './content-edits.ts';
import { type Cut, wholeOf } from './cuts-since.ts';
import { copyOf, type Film, gapBefore, outside, type Place, SLACK, shift } from './film-places.ts';
import { isSameDelta } from './joined-times.ts';
import {
  areAlike,
  closeGap,
  type Edit,
  join,
  makeRoom,
  move,
  put,
  type Room,
  redo,
  swap,
  take,
} from './place-edits.ts';
import { mayMakeRoom } from './rooms.ts';
import { unplaced } from './shared-deletions.ts';
import { byId } from './sides.ts';
import { type ToldPlaces, toldPlaces } from './told-places.ts';

export interface Plan {
  edits: readonly Edit[];
  /** The new clips that have moved nothing. */
  plain: readonly Place[];
  /** How many others have made room for themselves. */
  rooms: number;
  /** The clips that were cut or play faster since, with all their parts. */
  families: ReadonlySet<string>;
  /** The clips that were moved for their own sake, or drawn to the ones before them. */
  moved: ReadonlySet<string>;
  /** The more edits it has, and moves that nothing explains, the less likely it is. */
  cost: number;
}

/** How one side has got its film, if that can be told: in as few edits as possible. `isFirst` has them come before the `other` side's. */
export function planOf(
  base: Project,
  side: Project,
  { other, isFirst }: { other: Project; isFirst: boolean },
): Plan | undefined {
  const told = toldPlaces(base, side);
  if (!told) return undefined;
  const { cuts, changes, added, gone } = told;
  const before = byId(base.layers);
  if (gone.some(({ id }) => before.has(id) && isWorkedOn(id, base, other))) return undefined;
  // The other side has met this one's save.
  const theirs = byId(other.layers);
  const made = [
    ...added.map(({ id }) => id),
    ...cuts.flatMap(({ part, still }) => [part, still?.id ?? part]),
  ];
  if (made.some((id) => theirs.has(id))) return undefined;
  const steps = { ...stepsOf(told, 1 / base.fps), isFirst };
  const hasMoved = [...changes.values()].some(({ delta }) => !isSameDelta(delta, 0));
  if (!added.length && !hasMoved && !steps.trims.length && !steps.others.length) return undefined;
  const own = byId(side.layers);
  const mayBeRooms = hasMoved ? added.filter(({ id }) => mayMakeRoom(own.get(id)!)) : [];
  const rooms = mayBeRooms.length <= MOST_ROOMS ? mayBeRooms.map((place) => roomsFor(place, told)) : [];
  const histories = historiesOf(rooms, gone, steps.trims);
  const plans = histories.flatMap((history) => planFor(told, steps, history) ?? []);
  return plans.sort((a, b) => a.cost - b.cost)[0];
}

/** The edits that the documents tell. */
interface Steps {
  trims: readonly Edit[];
  /** Other speeds, and stills. */
  others: readonly Edit[];
}

function stepsOf({ now, cuts, changes, homes }: ToldPlaces, frame: number): Steps {
  const places = byId(now);
  const all = [...changes];
  return {
    trims: [
      ...all.flatMap(([id, change]) =>
        (change.start || change.end) && !change.isFilled ? [trim(id, change)] : [],
      ),
      ...[...homes].map(join),
    ],
    others: [
      ...all.flatMap(([id, { isFaster }]) => (isFaster ? [play(places.get(id)!, frame)] : [])),
      ...cuts.flatMap((one) => (one.still ? holdWithSounds(one, cuts) : [])),
    ],
  };
}

/** A still of one side, with the sounds that pause with it. */
function holdWithSounds(one: Cut, cuts: readonly Cut[]): Edit[] {
  const isPaused = ({ film, pause, from }: Cut) =>
    film === one.whole && pause && Math.abs(from - one.from) < SLACK;
  return [hold(one), ...cuts.filter(isPaused).map((sound) => pause(sound, one.still!.id))];
}

/** One history of the film, if it leads to what the side has. */
function planFor(
  { old, now, cuts, changes, added, gone, homes, hasNewGroups }: ToldPlaces,
  { trims, others, isFirst }: Steps & { isFirst: boolean },
  { rooms, doesClose, trimsFirst }: History,
): Plan | undefined {
  const plain = added.filter((one) => rooms.every(({ place }) => place !== one));
  const untrimmed = copyOf(now);
  for (const place of untrimmed) {
    const change = trimsFirst ? undefined : changes.get(place.id);
    place.start -= change?.start ?? 0;
    place.end -= change?.end ?? 0;
    if (trimsFirst) place.home = homes.get(place.id);
  }
  const makes = undoRooms(untrimmed, rooms);
  const takes = gone.map(({ id }) => take(id, doesClose));
  const earlier = [...cuts.map(cut), ...(trimsFirst ? trims : []), ...takes, ...others];
  const film = copyOf(old);
  if (!redo([film, film], earlier)) return undefined;
  const moved = new Set([...changes].flatMap(([id, { delta }]) => (isSameDelta(delta, 0) ? [] : [id])));
  const parts = new Set(cuts.map(({ part }) => part));
  const settled = settle(film, untrimmed, {
    ...{ moved, parts, isFirst },
    mayMove: !added.length && !hasNewGroups,
  });
  // Where many have moved without a reason, something has become of what moved them.
  const isLonger = rooms.some(({ place, length }) => place.start + length < place.end - SLACK);
  const most = rooms.length && !isLonger ? changes.size / 2 : 0;
  if (!settled || settled.strays.length > most) return undefined;
  if (!redo([film, film], makes)) return undefined;
  const [pushed, places] = [byId(film), byId(now)];
  const strays = settled.strays.map((id) => {
    const trimmed = trimsFirst ? 0 : changes.get(id)!.start;
    return move(id, places.get(id)!.start - trimmed - pushed.get(id)!.start);
  });
  const later = [...strays, ...(trimsFirst ? [] : trims), ...plain.map(put)];
  if (!redo([film, film], later) || !areAlike(film, now)) return undefined;
  const edits = [...earlier, ...settled.edits, ...makes, ...later];
  const faster = now.filter(({ id }) => changes.get(id)?.isFaster);
  const families = new Set([...cuts.map(({ whole }) => whole), ...faster.map(({ family }) => family)]);
  return {
    ...{ edits, plain, rooms: rooms.length, families },
    moved: new Set([...settled.moved, ...settled.strays]),
    cost: edits.length + settled.unexplained + strays.length,
  };
}

/** Who has worked on a deleted clip keeps it. */
function isWorkedOn(id: string, base: Project, side: Project): boolean {
  const [was, is] = [base, side].map(({ layers }) => layers.find((clip) => clip.id === id));
  if (!is) return side.layers.some((clip) => wholeOf(clip) === id);
  const [length, now] = [was!, is].map((clip) => clipEnd(clip) - clipStart(clip));
  return !isSameDelta(length!, now!) || !projectEqual(unplaced(was!), unplaced(is));
}

/** Long films must be merged quickly, too. */
const MOST_EDITS = 20;

/** More new clips aren't asked whether each of them has made room. */
const MOST_ROOMS = 4;

/** What may have been done, and in which order. */
interface History {
  rooms: readonly Room[];
  /** Whether what follows deleted clips was drawn to where they began. */
  doesClose: boolean;
  trimsFirst: boolean;
}

/** Also as long as what lay where it begins has moved. Clips are rather drawn over an intro than that gets longer. */
function roomsFor(place: Place, { now, changes }: ToldPlaces): Room[] {
  const hasMoved = ({ id, start }: Place) =>
    start < place.end - SLACK && isSameDelta(changes.get(id)?.delta ?? 0, start - place.start);
  const isIntro = place.start < SLACK;
  const next = isIntro ? undefined : now.find((one) => one.start > place.start + SLACK && hasMoved(one));
  const lengths = [place.end, ...(next ? [next.start] : [])].map((end) => end - place.start);
  return lengths.map((length) => ({ place, length }));
}

/** Each new clip may have made room in some ways, or in none. */
function historiesOf(
  added: readonly (readonly Room[])[],
  gone: Film,
  trimmed: readonly unknown[],
): History[] {
  const subsets = added.reduce<Room[][]>(
    (all, ways) => all.flatMap((some) => [some, ...ways.map((room) => [...some, room])]),
    [[]],
  );
  const either = (isOpen: unknown) => (isOpen ? [false, true] : [false]);
  return subsets.flatMap((rooms) =>
    either(gone.length).flatMap((doesClose) =>
      either(trimmed.length).map((trimsFirst) => ({ rooms, doesClose, trimsFirst })),
    ),
  );
}

/** Takes clips that have made room out of a film. Returns the edits that bring them back. */
function undoRooms(film: Film, rooms: readonly Room[]): Edit[] {
  const edits = rooms.map(({ place: { id }, length }) => {
    const at = film.findIndex((place) => place.id === id);
    const [place] = film.splice(at, 1) as [Place];
    shift(film, -length, ({ start }) => start > place.start + length - SLACK);
    return makeRoom({ place, length });
  });
  // What was put in last lies first.
  return edits.reverse();
}

interface Settled {
  edits: Edit[];
  /** The clips that were moved for their own sake. */
  moved: string[];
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
}

/** Moves clips, or draws them to the one before them, until they lie as in another film. */
function settle(film: Film, wanted: Film, { moved, parts, isFirst, mayMove }: Settling): Settled | undefined {
  const settled: Settled = { edits: [], moved: [], unexplained: 0, strays: [] };
  const places = new Map(wanted.map((place) => [place.id, place]));
  const isDone = (edit: Edit, ...ids: string[]) => {
    settled.moved.push(...ids);
    return settled.edits.push(edit) <= MOST_EDITS && redo([film, film], [edit]);
  };
  for (const place of outside(film).sort((a, b) => a.start - b.start)) {
    const later = swappedWith(place, film, places);
    if (later && !isDone(swap(place.id, later.id), place.id, later.id)) return undefined;
    const delta = (places.get(place.id)?.start ?? place.start) - place.start;
    if (isSameDelta(delta, 0)) continue;
    if (!moved.has(place.id)) return undefined;
    const isClosed = isSameDelta(delta, -gapBefore(film, place));
    if (!isClosed && !mayMove) {
      if (settled.strays.push(place.id) > MOST_EDITS) return undefined;
      continue;
    }
    if (!isClosed) settled.unexplained++;
    const isFollowed = outside(film).some(
      (other) =>
        other.track === place.track &&
        other.family !== place.family &&
        other.start > place.start &&
        isSameDelta((places.get(other.id)?.start ?? other.start) - other.start, delta),
    );
    const isPacked = parts.has(place.id) && !isFollowed;
    const close = () => (isPacked ? pack(place.id) : closeGap(place.id, isFirst));
    if (!isDone(isClosed ? close() : move(place.id, delta), place.id)) return undefined;
  }
  return settled;
}

/** The later clip on its track that begins where this one did, while this one lies behind it. */
function swappedWith(place: Place, film: Film, wanted: ReadonlyMap<string, Place>): Place | undefined {
  const now = wanted.get(place.id);
  if (!now || now.start < place.start + SLACK) return undefined;
  return outside(film).find((other) => {
    const next = wanted.get(other.id);
    const isLater = other.track === place.track && other.start > place.start;
    return isLater && next && isSameDelta(next.start, place.start) && now.start > next.end - SLACK;
  });
}
