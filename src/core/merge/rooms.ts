/** What one side has put before the film, or into it: all from there on has made room for it. */
import { clipStart } from '../clips/clips.ts';
import type { Layer } from '../records/project.ts';
import { wholeOf } from './cuts-since.ts';
import { isSameDelta } from './joined-times.ts';
import { deltaKey, isSure, type Push, sumOf, TYPED } from './pushes.ts';

/** Where a clip of the base lies now. */
export interface Move {
  clip: Layer;
  /** Seconds. */
  start: number;
  delta: number;
  /** Where the whole began from which it was cut: a film moves with its sound, and with its other parts. */
  whole: number;
}

/** A new clip, with how far it has moved the film. */
export interface Room extends Push {
  /** Where it begins. */
  start: number;
  /** Where it begins in the film without any room, in seconds. */
  at: number;
}

export const isRoom = (push: Push): push is Room => 'at' in push;

export interface Rooms {
  rooms: readonly Room[];
  /** How many clips have moved in a way which the new ones before them don't explain. */
  unclear: number;
}

/** A clip that may have made room for itself, where it begins now. */
type Brought = Push & Pick<Room, 'start'>;

type RestsOf = (move: Move) => readonly number[];

/** `restsOf` tells what others on its track may have left of a clip's delta, `asPush` how long a new clip is. */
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
      return { ...push, delta: push.delta + cut, start: clipStart(clip) - cut };
    })
    .sort((a, b) => a.start - b.start);
  const { made, unclear } = brought.length ? madeBy(brought, moves, restsOf) : { made: [], unclear: 0 };
  const rooms = made.map((one) => placed(one, made));
  const lengths = new Map(brought.map(({ id, delta }) => [id, delta]));
  const changed = rooms.filter(({ id, delta }) => !isSameDelta(delta, lengths.get(id)!));
  return { rooms, unclear: unclear + changed.length };
}

function madeBy(
  brought: readonly Brought[],
  moves: readonly Move[],
  restsOf: RestsOf,
): { made: Brought[]; unclear: number } {
  let [open, made, unclear]: [readonly Brought[], Brought[], Move[]] = [brought, [], []];
  /** The deltas that no new clip explains, with the places of what has moved so: it may have got longer or shorter since. */
  const common = new Map<number, Set<number>>();
  for (const move of moves.toSorted((a, b) => a.start - b.start)) {
    const [known, rests] = [sumOf(made), restsOf(move)];
    // What has got shorter before it may have drawn it past them.
    const drawn = Math.max(...rests) - move.delta;
    const before = open.filter(({ start }) => start < move.start + drawn);
    const isLeft = (delta: number) => rests.some((rest) => isSameDelta(rest, delta));
    if (!isLeft(known)) {
      const one = before.find(({ delta }) => isLeft(known + delta));
      if (isLeft(known + sumOf(before))) made.push(...before);
      else if (one) made.push(one);
      else {
        unclear.push(move);
        const delta = move.delta - known;
        const places = (common.get(deltaKey(delta)) ?? new Set()).add(move.whole);
        common.set(deltaKey(delta), places);
        // It lay where they began, at the latest.
        const first = before[0] ? before[0].start - known : Infinity;
        if (places.size < 2 || delta < 0 || first > Math.min(...places) + 1e-3) continue;
        made.push(...lengthened(before, delta));
      }
    }
    if (before.length) open = open.filter((one) => !before.includes(one));
  }
  if (!made.length && open.length) {
    made = guessed(open[0]!, moves);
    if (made.every(isSure)) unclear = unclear.filter(({ delta }) => !isSameDelta(delta, sumOf(made)));
  }
  return { made, unclear: unclear.length };
}

function placed(room: Brought, all: readonly Brought[]): Room {
  const { start } = room;
  const earlier = all.filter((other) => other.start < start);
  const at = earlier.reduce((time, other) => time - Math.min(other.delta, start - other.start), start);
  return { ...room, at };
}

/** What has got longer or shorter since it came has moved the film as far as to where this now begins. */
function lengthened(clips: readonly Brought[], delta: number): Brought[] {
  const last = clips[0]!.start + delta;
  const first = clips.filter(({ start }) => start < last);
  return first.map((clip, place) => ({ ...clip, delta: (first[place + 1]?.start ?? last) - clip.start }));
}

/**
 * What has found room before the film has moved nothing. Otherwise it has moved also a single clip, which may have gone further, and
 * nothing tells that.
 */
function guessed(brought: Brought, moves: readonly Move[]): Brought[] {
  const { start } = brought;
  const end = start + brought.delta;
  const later = moves.filter(({ clip }) => clipStart(clip) >= start && clipStart(clip) < end);
  if (start && !later.some(({ clip }) => clipStart(clip) === start)) return [];
  const deltas = later.map((move) => move.delta);
  if (!deltas.length || Math.min(...deltas) <= 0) return [];
  // It was hardly made longer when something has moved as far as it lasts.
  const delta = Math.min(brought.delta, Math.max(...deltas));
  return [{ ...brought, delta, reading: start ? 0 : TYPED }];
}
