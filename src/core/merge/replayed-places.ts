/**
 * Often all that one side has done to the places of clips is told by the documents: it has put clips into the film, or taken some out,
 * closed gaps, and moved or grouped clips. Then that is done again in the other side's film, whatever has become of it there, and in
 * the one that both have begun with. What is left to be merged is what the other side has done.
 */
import { clipEnd, clipStart, clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { projectSeconds } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { projectEqual } from '../document/project-merge.ts';
import { shiftClips } from '../edits/ripple.ts';
import type { Layer, Project } from '../records/project.ts';
import { wholeOf } from './cuts-since.ts';
import { deltaOf, isSameDelta, isUnmoved, timesIn } from './joined-times.ts';
import { ripplesOf } from './ripples.ts';
import { unplaced } from './shared-deletions.ts';
import { byId, clipsById, type Sides } from './sides.ts';

/** Where a clip lies that no group holds. */
interface Place {
  id: string;
  /** The clip that it was cut from. */
  whole: string;
  track: string;
  /** Seconds. */
  start: number;
  end: number;
  /** How far it was moved. */
  delta: number;
  /** The group that it was put into, and moves with. */
  home?: string | undefined;
}

/** What lies in a film. */
type Film = Place[];

/** The film that both have begun with, and another one in which the same is done. They are one while a plan is made. */
type Films = readonly [Film, Film];

/** Throws what can't be done. */
type Edit = (films: Films) => void;

interface Plan {
  edits: readonly Edit[];
  /** The new clips that have moved nothing. */
  plain: readonly Place[];
}

/** Tells which side's places all copies have then, but for what the other side has done. */
export function replayPlaces(sides: Sides): 1 | 2 | undefined {
  const [base] = sides;
  const plans = ([2, 1] as const).flatMap((index) => {
    const plan = planOf(base, sides[index], sides[3 - index]!);
    return plan ? [{ index, ...plan }] : [];
  });
  // The fewer new clips have moved nothing, the surer it is.
  plans.sort((a, b) => a.plain.length - b.plain.length);
  for (const { index, edits, plain } of plans) {
    const other = sides[3 - index]!;
    // New clips go along with what is right before them, and with a film that others have moved.
    const goAlong = plans.length < 2 && plain.length > 0;
    if (
      goAlong &&
      (plain.some((place) => isBehind(place, filmOf(sides[index]))) || hasClearRooms(base, other))
    )
      continue;
    const films = [filmOf(base), filmOf(other)] as const;
    if (!redo(films, edits)) continue;
    const [before, now] = films.map((film) => new Map(film.map((place) => [place.id, place])));
    const old = byId(base.layers);
    moveClips(base, ({ id }) => before!.get(id)?.delta);
    moveClips(other, ({ id }) => now!.get(id)?.delta);
    moveClips(sides[index], ({ id }) => {
      const place = old.has(id) ? undefined : now!.get(id);
      return place && place.start - before!.get(id)!.start;
    });
    return index;
  }
  return undefined;
}

const isBehind = ({ track, start }: Place, film: Film): boolean =>
  film.some((place) => place.track === track && Math.abs(place.end - start) < SLACK);

/** Whether new clips have moved the film in a way that can be told. */
function hasClearRooms(base: Project, side: Project): boolean {
  const [before, now] = [base, side].map(
    ({ layers }) => new Map(layers.map((clip) => [clip.id, clipTrackId(clip)])),
  );
  const { rooms, unclear } = ripplesOf(base, side, now!, before!, new Set());
  return rooms.length > 0 && !unclear;
}

function moveClips(project: Project, deltaOf: (clip: Layer) => number | undefined): void {
  const shifts = project.layers.flatMap((clip) => {
    const delta = clip.groupId ? 0 : deltaOf(clip);
    return delta ? [{ clip, delta }] : [];
  });
  shiftClips(project, shifts);
}

/** Clips in `joined` are there though a group holds them by now. */
function filmOf(project: Project, joined: ReadonlySet<string> = new Set()): Film {
  const seconds = projectSeconds(project);
  return project.layers
    .filter((clip) => !clip.groupId || joined.has(clip.id))
    .map((clip) => ({
      id: clip.id,
      whole: wholeOf(clip) ?? clip.id,
      track: clipTrackId(clip),
      start: clipStart(clip),
      end: clipEnd(clip, seconds),
      delta: 0,
    }));
}

/** What one side has done to the times of a clip, in seconds. */
interface Change {
  delta: number;
  /** How much later it begins and ends because it was trimmed. */
  start: number;
  end: number;
}

const NO_CHANGE: Change = { delta: 0, start: 0, end: 0 };

/** The groups into which one side has put clips that no group held, with those. */
function filledGroups(base: Project, side: Project): Map<string, string[]> {
  const now = byId(side.layers);
  const filled = new Map<string, string[]>();
  for (const { id, groupId } of base.layers) {
    const home = groupId ? undefined : now.get(id)?.groupId;
    if (home) filled.set(home, [...(filled.get(home) ?? []), id]);
  }
  return filled;
}

/**
 * The groups that have got longer or shorter with what they hold. Alone on their tracks they are in nobody's way, and only go along with
 * the film.
 */
function reshapedGroups(base: Project, side: Project): Set<string> {
  const now = byId(side.layers);
  const tracks = [base, side].map(({ layers }) => clipsByTrack(layers));
  const isReshaped = (clip: Layer) => {
    const next = isGroup(clip) && !clip.groupId ? now.get(clip.id) : undefined;
    if (!next || next.groupId || isUnmoved(clip, next)) return false;
    const [was, is] = [timesIn(clip, base), timesIn(next, side)];
    return (
      !(isSameDelta(was.from, is.from) && isSameDelta(was.to, is.to)) &&
      isSameDelta(was.rate, is.rate) &&
      tracks.every((clips) => clips.get(clipTrackId(clip))?.length === 1)
    );
  };
  return new Set(base.layers.flatMap((clip) => (isReshaped(clip) ? [clip.id] : [])));
}

/**
 * Of the clips outside of groups, if one side has only moved, trimmed and grouped them. What it has done inside of groups stays there.
 * Those that it has `filled` may have got longer, and the `reshaped` ones are left out.
 */
function changesIn(
  base: Project,
  side: Project,
  { filled, reshaped }: { filled: ReadonlyMap<string, unknown>; reshaped: ReadonlySet<string> },
): Map<string, Change> | undefined {
  const [before, now] = clipsById([base, side]);
  const tracks = new Set(base.layers.map(clipTrackId));
  const changes = new Map<string, Change>();
  for (const clip of base.layers) {
    const next = now.get(clip.id);
    if (!next) continue;
    if (next.groupId !== clip.groupId && (clip.groupId || !next.groupId)) return undefined;
    if (clip.groupId || reshaped.has(clip.id)) continue;
    const isHere = next.trackId === clip.trackId && next.transitionIn === clip.transitionIn;
    if (isHere && isUnmoved(clip, next)) {
      changes.set(clip.id, NO_CHANGE);
      continue;
    }
    const [was, is] = [timesIn(clip, base), timesIn(next, side)];
    const isWhole = isSameDelta(was.from, is.from) && isSameDelta(was.to, is.to);
    const isKept =
      // What finds no room gets a track of its own.
      (next.trackId === clip.trackId || !tracks.has(clipTrackId(next))) &&
      projectEqual(next.transitionIn, clip.transitionIn) &&
      isSameDelta(was.rate, is.rate) &&
      (isWhole || !isGroup(clip) || filled.has(clip.id));
    if (!isKept) return undefined;
    const delta = deltaOf(was, is);
    const trimmed = (edge: 'start' | 'end') => {
      const by = is.span[edge] - was.span[edge] - delta;
      return isSameDelta(by, 0) ? 0 : by;
    };
    changes.set(clip.id, { delta, start: trimmed('start'), end: trimmed('end') });
  }
  const isOther = (clip: Layer) =>
    !before.has(clip.id) &&
    ((isGroup(clip) && !filled.has(clip.id)) ||
      clip.transitionIn ||
      wholeOf(clip) !== undefined ||
      (clip.groupId && !before.has(clip.groupId)));
  return side.layers.some(isOther) ? undefined : changes;
}

/** How one side has got its film, if that can be told: in as few edits as possible. */
function planOf(base: Project, side: Project, other: Project): Plan | undefined {
  const filled = filledGroups(base, side);
  const reshaped = new Set([...reshapedGroups(base, side)].filter((id) => !filled.has(id)));
  const changes = changesIn(base, side, { filled, reshaped });
  if (!changes) return undefined;
  const before = byId(base.layers);
  const hasMoved = [...changes.values()].some((change) => change !== NO_CHANGE);
  if (!hasMoved && !filled.size && side.layers.every(({ id }) => before.has(id))) return undefined;
  const old = filmOf(base).filter(({ id }) => !reshaped.has(id));
  const known = new Set(old.map(({ id }) => id));
  const made = [...filled].filter(([group]) => !known.has(group));
  const homes = new Map(
    [...filled].flatMap(([group, ids]) => (known.has(group) ? ids.map((id) => [id, group] as const) : [])),
  );
  const now = filmOf(side, known).filter(({ id }) => known.has(id) || (!filled.has(id) && !reshaped.has(id)));
  const gone = old.filter(({ id }) => !changes.has(id));
  if (gone.some(({ id }) => isWorkedOn(id, base, other))) return undefined;
  const added = now.filter(({ id }) => !known.has(id)).sort((a, b) => a.start - b.start);
  // The other side has met this one's save.
  const theirs = byId(other.layers);
  if (added.some(({ id }) => theirs.has(id))) return undefined;
  const moved = new Set([...changes].flatMap(([id, { delta }]) => (isSameDelta(delta, 0) ? [] : [id])));
  const trims = [
    ...[...changes].flatMap(([id, { start, end }]) =>
      (start || end) && !filled.has(id) ? [trim({ id, start, end })] : [],
    ),
    ...[...homes].map(join),
  ];
  if (!added.length && !moved.size && !trims.length) return undefined;
  const plans = historiesOf(moved.size && added.length <= MOST_ROOMS ? added : [], gone, trims).flatMap(
    (history): Plan[] => {
      const { rooms, doesClose, trimsFirst } = history;
      const plain = added.filter((place) => !rooms.includes(place));
      const takes = gone.map(({ id }) => take(id, doesClose));
      const untrimmed = copyOf(now);
      for (const place of untrimmed) {
        // One that was cut off in an earlier film is a clip of its own there.
        const change = trimsFirst ? undefined : changes.get(place.id);
        place.start -= change?.start ?? 0;
        place.end -= change?.end ?? 0;
        if (trimsFirst) place.home = homes.get(place.id);
      }
      const { edits: makes, left } = undoRooms(untrimmed, rooms);
      const earlier = [...(trimsFirst ? trims : []), ...takes];
      const film = copyOf(old);
      if (!redo([film, film], earlier)) return [];
      const settled = settle(film, left, moved, !added.length && !made.length);
      if (!settled) return [];
      const later = [...makes, ...(trimsFirst ? [] : trims), ...plain.map(put)];
      const edits = [...earlier, ...settled, ...later];
      return leadsTo(old, now, edits) ? [{ edits, plain }] : [];
    },
  );
  return plans.sort((a, b) => a.edits.length - b.edits.length)[0];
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
  rooms: readonly Place[];
  /** Whether what follows deleted clips was drawn to where they began. */
  doesClose: boolean;
  trimsFirst: boolean;
}

function historiesOf(added: readonly Place[], gone: Film, trimmed: readonly unknown[]): History[] {
  const subsets = added.reduce<Place[][]>(
    (all, place) => all.flatMap((some) => [some, [...some, place]]),
    [[]],
  );
  const either = (isOpen: unknown) => (isOpen ? [false, true] : [false]);
  return subsets.flatMap((rooms) =>
    either(gone.length).flatMap((doesClose) =>
      either(trimmed.length).map((trimsFirst) => ({ rooms, doesClose, trimsFirst })),
    ),
  );
}

/** The film without some clips that have made room, and the edits that bring them back. */
function undoRooms(film: Film, rooms: readonly Place[]): { edits: Edit[]; left: Film } {
  const left = copyOf(film);
  const edits = rooms.map(({ id }) => {
    const at = left.findIndex((place) => place.id === id);
    const [room] = left.splice(at, 1) as [Place];
    shift(left, room.start - room.end, ({ start }) => start > room.end - SLACK);
    return makeRoom(room);
  });
  // What was put in last lies first.
  return { edits: edits.reverse(), left };
}

/** Sums have rounding errors. Seconds. */
const SLACK = 1e-3;

const copyOf = (film: Film): Film => film.map((place) => ({ ...place }));

/** Moves clips outside of groups, and what was put into those. */
function shift(film: Film, delta: number, isMoving: (place: Place) => boolean): void {
  const moving = new Set(outside(film).flatMap((place) => (isMoving(place) ? [place.id] : [])));
  for (const place of film) {
    if (!moving.has(place.home ?? place.id)) continue;
    place.start += delta;
    place.end += delta;
    place.delta += delta;
  }
}

const outside = (film: Film): Film => film.filter(({ home }) => !home);

function redo(films: Films, edits: readonly Edit[]): boolean {
  try {
    for (const edit of edits) edit(films);
    return true;
  } catch {
    return false;
  }
}

function leadsTo(old: Film, now: Film, edits: readonly Edit[]): boolean {
  const film = copyOf(old);
  const places = new Map(now.map((place) => [place.id, place]));
  return (
    redo([film, film], edits) &&
    film.length === now.length &&
    film.every(({ id, start, end }) => {
      const place = places.get(id)!;
      return isSameDelta(start, place.start) && isSameDelta(end, place.end);
    })
  );
}

/** Once for each film: both may be the same one. */
const eachOf = (films: Films): Film[] => [...new Set(films)];

const put =
  (place: Place): Edit =>
  (films) => {
    for (const film of eachOf(films)) film.push({ ...place });
  };

/** Puts a new clip before others, which move on with all that follows. */
function makeRoom(room: Place): Edit {
  const length = room.end - room.start;
  return (films) => {
    const isNext = ({ start }: Place) => Math.abs(start - room.start) < SLACK;
    const next = new Set(outside(films[0]).flatMap((place) => (isNext(place) ? place.id : [])));
    const starts = films.map((film) => {
      // What begins the film still does.
      if (room.start < SLACK) return [0];
      const found = film.filter(({ id }) => next.has(id)).map(({ start }) => start);
      if (!found.length || found.some((start) => !isSameDelta(start, found[0]!)))
        throw new Error('They lie apart');
      return found;
    });
    for (const film of eachOf(films)) {
      const [start] = starts[films.indexOf(film)]!;
      shift(film, length, (place) => place.start > start! - SLACK);
      film.push({ ...room, start: start!, end: start! + length });
    }
  };
}

/** Moves clips, or draws them to the one before them, until they lie as in another film. */
function settle(film: Film, wanted: Film, moved: ReadonlySet<string>, mayMove: boolean): Edit[] | undefined {
  const edits: Edit[] = [];
  const places = new Map(wanted.map((place) => [place.id, place]));
  const isDone = (edit: Edit) => edits.push(edit) <= MOST_EDITS && redo([film, film], [edit]);
  for (const place of outside(film).sort((a, b) => a.start - b.start)) {
    const later = swappedWith(place, film, places);
    if (later && !isDone(swap(place.id, later.id))) return undefined;
    const delta = (places.get(place.id)?.start ?? place.start) - place.start;
    if (isSameDelta(delta, 0)) continue;
    const isClosed = isSameDelta(delta, -gapBefore(film, place));
    // Where many have moved without a reason, something has become of what moved them.
    if (!moved.has(place.id) || (!isClosed && !mayMove)) return undefined;
    if (!isDone(isClosed ? closeGap(place.id) : move(place.id, delta))) return undefined;
  }
  return edits;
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

function gapBefore(film: Film, { track, start }: Place): number {
  const earlier = outside(film).filter((other) => other.track === track && other.start < start - SLACK);
  return start - Math.max(0, ...earlier.map(({ end }) => end));
}

/** What a clip has become since it was cut, in the order of its content. */
function piecesOf(film: Film, id: string): Place[] {
  const pieces = film.filter((place) => place.whole === id);
  if (!pieces.length) throw new Error('It is gone');
  return pieces.sort((a, b) => Number(b.id === id) - Number(a.id === id) || a.start - b.start);
}

function closeGap(id: string): Edit {
  return (films) => {
    const { track, start } = piecesOf(films[0], id)[0]!;
    const following = films[0].filter((place) => place.track === track && place.start >= start);
    const ids = new Set(following.map((place) => place.id));
    // What the other side has put onto another track would stay behind.
    const isApart = films[1].some((place) => ids.has(place.id) && place.track !== track);
    if (isApart) throw new Error('It lies on another track');
    if (haveMoved(films, id) && havePushedNothing(films)) throw new Error('Both have moved it');
    for (const film of eachOf(films)) {
      const first = piecesOf(film, id)[0]!;
      const [{ track, start }, gap] = [first, gapBefore(film, first)];
      if (gap < SLACK) continue;
      shift(film, -gap, (place) => place.track === track && place.start > start - SLACK);
    }
  };
}

/** Whether the other side has moved a clip, or something has pushed it there. */
function haveMoved(films: Films, id: string): boolean {
  const [was, is] = films.map((film) => piecesOf(film, id)[0]!) as [Place, Place];
  return !isSameDelta(was.start - was.delta, is.start - is.delta);
}

/** Whether all clips are as long in both films, and none is only in one of them. */
function havePushedNothing([before, now]: Films): boolean {
  const lengths = new Map(before.map(({ id, start, end }) => [id, end - start]));
  return (
    before.length === now.length &&
    now.every(({ id, start, end }) => isSameDelta(lengths.get(id) ?? Number.NaN, end - start))
  );
}

function move(id: string, delta: number): Edit {
  return (films) => {
    // Who moves a film away from its sound leaves that out of its pauses.
    if (piecesOf(films[1], id).length > 1) throw new Error('It was cut');
    if (haveMoved(films, id)) throw new Error('Both have moved it');
    for (const film of eachOf(films)) {
      const pieces = piecesOf(film, id);
      shift(film, delta, (place) => pieces.includes(place));
    }
  };
}

/** Two clips of a track change places: the first one ends where the last one did. */
function swap(first: string, last: string): Edit {
  return (films) => {
    const pairs = eachOf(films).map((film) => {
      const pieces = [first, last].map((id) => piecesOf(film, id)) as [Place[], Place[]];
      const [a, b] = pieces.map(([piece]) => piece!) as [Place, Place];
      if (pieces.some(({ length }) => length > 1)) throw new Error('It was cut');
      if (a.track !== b.track || a.start > b.start) throw new Error('They lie otherwise');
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
function join([id, groupId]: readonly [string, string]): Edit {
  return (films) => {
    for (const film of eachOf(films)) {
      const group = film.find((place) => place.id === groupId);
      for (const piece of group ? film.filter((place) => place.id === id || place.whole === id) : []) {
        piece.home = groupId;
        group!.start = Math.min(group!.start, piece.start);
        group!.end = Math.max(group!.end, piece.end);
      }
    }
  };
}

function trim({ id, start, end }: Pick<Change, 'start' | 'end'> & { id: string }): Edit {
  return (films) => {
    const lengths = films.map((film) => {
      const [place, ...others] = piecesOf(film, id);
      if (others.length) throw new Error('It was cut');
      return place!.end - place!.start;
    });
    if (!isSameDelta(lengths[0]!, lengths[1]!)) throw new Error('It has another length');
    for (const film of eachOf(films)) stretch(film, id, start, end);
  };
}

function stretch(film: Film, id: string, start: number, end: number): void {
  const place = piecesOf(film, id)[0]!;
  place.start += start;
  place.end += end;
}

/** Takes a clip out of the film, and may draw what follows on its track to where it began. */
function take(id: string, doesClose: boolean): Edit {
  return (films) => {
    // Where both have taken it out, nothing tells whether the gap is closed already.
    const left = eachOf(films).filter((film) => doesClose || film.some(({ whole }) => whole === id));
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
