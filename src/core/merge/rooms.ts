/** What one side has put before the film, or into it: all from there on has made room for it. */
import { clipStart } from '../clips/clips.ts';
import type { Layer } from '../records/project.ts';
import { wholeOf } from './cuts-since.ts';
import { isSameWay } from './joined-times.ts';
import { isSure, type Push, sumOf, TYPED, wayKey } from './pushes.ts';

/** Where a clip of the base lies now. */
export interface Move {
  clip: Layer;
  /** Seconds. */
  start: number;
  way: number;
  /** Where the whole began from which it was cut: a film moves with its sound, and with its other parts. */
  whole: number;
}

/** A new clip with the way that it has moved the film. */
export interface Room extends Push {
  /** Where it begins. */
  start: number;
  /** Where it begins in the film without any room, in seconds. */
  at: number;
  /** Whether the clip has been moved away from there since. */
  isLeft: boolean;
}

export const isRoom = (push: Push): push is Room => 'at' in push;

export interface Rooms {
  rooms: readonly Room[];
  /** How many clips have moved in a way which the new ones before them don't explain. */
  unclear: number;
  /** Whether a clip has moved, or stayed, in a way which nothing explains. */
  isLoose(clip: Layer): boolean;
}

/** A clip that may have made room for itself, where it begins now. */
type Brought = Push & Pick<Room, 'start'>;

/** One that has made room. */
interface Made extends Brought {
  /** Where the first clip lay that it has moved. */
  first?: number;
}

type RestsOf = (move: Move) => readonly number[];

/** `restsOf` tells what others on its track may have left of a clip's way, `asPush` how long a new clip is. */
export function roomsOf(
  added: readonly Layer[],
  moves: readonly Move[],
  { asPush, restsOf }: { asPush(clip: Layer): Push; restsOf: RestsOf },
): Rooms {
  const brought = added
    .filter((clip) => wholeOf(clip) === undefined)
    .map((clip): Brought => {
      const push = asPush(clip);
      // A picture tells how much was cut off its start since.
      const cut = clip.partOf?.from ?? 0;
      return { ...push, way: push.way + cut, start: clipStart(clip) - cut };
    })
    .sort((a, b) => a.start - b.start);
  const { made, unclear } = brought.length ? madeBy(brought, moves, restsOf) : { made: [], unclear: 0 };
  // Where a later clip has stayed, somebody has only moved the others.
  const last = Math.max(-1, ...moves.filter(({ way }) => !way).map(({ clip }) => clipStart(clip)));
  const rooms = made.map((one) => placed(one, made)).filter(({ at }) => at > last - 1e-3);
  const lengths = new Map(brought.map(({ id, way }) => [id, way]));
  const changed = rooms.filter(({ id, way }) => !isSameWay(way, lengths.get(id)!));
  return { rooms, unclear: unclear + changed.length, isLoose };

  function isLoose(clip: Layer): boolean {
    const moveOf = (id: string | undefined) => moves.find((move) => move.clip.id === id);
    // Of what was cut only elsewhere, the whole has moved.
    const [own, whole] = [moveOf(clip.id), moveOf(clip.partOf?.clip)];
    const isEarlier = ({ start, at }: Room) => (own ? start < own.start : at < clipStart(clip) + 1e-3);
    const way = sumOf(rooms.filter((room) => isSure(room) && isEarlier(room)));
    const move = own ?? whole;
    return move !== undefined && !restsOf(move).some((rest) => isSameWay(rest, way));
  }
}

function madeBy(
  brought: readonly Brought[],
  moves: readonly Move[],
  restsOf: RestsOf,
): { made: Made[]; unclear: number } {
  let [open, made, unclear]: [readonly Brought[], Made[], Move[]] = [brought, [], []];
  /** The ways that no new clip explains, with the places of what has gone them: it may have got longer or shorter since. */
  const common = new Map<number, Set<number>>();
  for (const move of moves.toSorted((a, b) => a.start - b.start)) {
    const before = open.filter(({ start }) => start < move.start);
    const [known, rests] = [sumOf(made), restsOf(move)];
    const isLeft = (way: number) => rests.some((rest) => isSameWay(rest, way));
    let found: readonly Brought[] = [];
    if (!isLeft(known)) {
      const isWay = (one: Brought) => isLeft(known + one.way);
      const one = before.find(isWay);
      // One may have been moved away since.
      const other = open.find(isWay);
      if (isLeft(known + sumOf(before))) found = before;
      else if (one) found = [one];
      else if (other) found = [{ ...other, reading: TYPED }];
      // What lies before a clip that has stayed has moved nothing.
      else if (isLeft(0)) made = [];
      else {
        unclear.push(move);
        const way = move.way - known;
        const places = (common.get(wayKey(way)) ?? new Set()).add(move.whole);
        common.set(wayKey(way), places);
        // It lay where they began, at the latest.
        const first = before[0] ? before[0].start - known : Infinity;
        if (places.size < 2 || way < 0 || first > Math.min(...places) + 1e-3) continue;
        made.push(...lengthened(before, way));
      }
    }
    made.push(...found.map((one) => ({ ...one, first: move.start - move.way })));
    const done = new Set([...before, ...found].map(({ id }) => id));
    if (done.size) open = open.filter(({ id }) => !done.has(id));
  }
  if (!made.length && open.length) {
    made = guessed(open[0]!, moves);
    if (made.every(isSure)) unclear = unclear.filter(({ way }) => !isSameWay(way, sumOf(made)));
  }
  return { made, unclear: unclear.length };
}

function placed({ start, first = Infinity, ...push }: Made, all: readonly Made[]): Room {
  const earlier = all.filter((other) => other.start < start);
  const at = earlier.reduce((time, other) => time - Math.min(other.way, start - other.start), start);
  const isLeft = at > first + 1e-3;
  return { ...push, start: isLeft ? first : start, at: Math.min(at, first), isLeft };
}

/** What has got longer or shorter since it came has moved the film as far as to where this now begins. */
function lengthened(clips: readonly Brought[], way: number): Brought[] {
  const last = clips[0]!.start + way;
  const first = clips.filter(({ start }) => start < last);
  return first.map((clip, place) => ({ ...clip, way: (first[place + 1]?.start ?? last) - clip.start }));
}

/**
 * What has found room before the film has moved nothing. Otherwise it has moved also a single clip, which may have gone further, and
 * nothing tells that.
 */
function guessed(brought: Brought, moves: readonly Move[]): Brought[] {
  const { start } = brought;
  const end = start + brought.way;
  const later = moves.filter(({ clip }) => clipStart(clip) >= start && clipStart(clip) < end);
  if (start && !later.some(({ clip }) => clipStart(clip) === start)) return [];
  const way = Math.min(brought.way, ...later.map((move) => move.way));
  return later.length && way > 0 ? [{ ...brought, way, reading: start ? 0 : TYPED }] : [];
}
