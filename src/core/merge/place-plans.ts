/** Tells from the documents what one side has done to the places of clips, and in which order. */
import { clipEnd, clipStart, clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { isGroup } from '../document/group-model.ts';
import { projectEqual } from '../document/project-merge.ts';
import type { Layer, Project } from '../records/project.ts';
import { wholeOf } from './cuts-since.ts';
import { copyOf, type Film, filmOf, gapBefore, outside, type Place, SLACK, shift } from './film-places.ts';
import { deltaOf, isSameDelta, isUnmoved, timesIn } from './joined-times.ts';
import {
  closeGap,
  type Edit,
  join,
  leadsTo,
  makeRoom,
  move,
  put,
  redo,
  swap,
  take,
  trim,
} from './place-edits.ts';
import { unplaced } from './shared-deletions.ts';
import { byId, clipsById } from './sides.ts';

export interface Plan {
  edits: readonly Edit[];
  /** The new clips that have moved nothing. */
  plain: readonly Place[];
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
export function planOf(base: Project, side: Project, other: Project): Plan | undefined {
  const filled = filledGroups(base, side);
  const reshaped = new Set([...reshapedGroups(base, side)].filter((id) => !filled.has(id)));
  const changes = changesIn(base, side, { filled, reshaped });
  if (!changes) return undefined;
  const before = byId(base.layers);
  const hasMoved = [...changes.values()].some((change) => change !== NO_CHANGE);
  if (!hasMoved && !filled.size && side.layers.every(({ id }) => before.has(id))) return undefined;
  const old = filmOf(base, base).filter(({ id }) => !reshaped.has(id));
  const known = new Set(old.map(({ id }) => id));
  const made = [...filled].filter(([group]) => !known.has(group));
  const homes = new Map(
    [...filled].flatMap(([group, ids]) => (known.has(group) ? ids.map((id) => [id, group] as const) : [])),
  );
  const now = filmOf(side, base, known).filter(
    ({ id }) => known.has(id) || (!filled.has(id) && !reshaped.has(id)),
  );
  const gone = old.filter(({ id }) => !changes.has(id));
  if (gone.some(({ id }) => isWorkedOn(id, base, other))) return undefined;
  const added = now.filter(({ id }) => !known.has(id)).sort((a, b) => a.start - b.start);
  // The other side has met this one's save.
  const theirs = byId(other.layers);
  if (added.some(({ id }) => theirs.has(id))) return undefined;
  const moved = new Set([...changes].flatMap(([id, { delta }]) => (isSameDelta(delta, 0) ? [] : [id])));
  const trims = [
    ...[...changes].flatMap(([id, { start, end }]) =>
      (start || end) && !filled.has(id) ? [trim(id, { start, end })] : [],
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
