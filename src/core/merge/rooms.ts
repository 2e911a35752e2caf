/** What one side has put before the film, or into it: all from there on has made room for it. */
import { clipStart } from '../clips/clips.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import type { Layer } from '../records/project.ts';
import { wholeOf } from './cuts-since.ts';
import { isSameDelta } from './joined-times.ts';
import { deltaKey, type Push, sumOf, TYPED } from './pushes.ts';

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

/** Subtitles lie on the film. */
export const mayMakeRoom = ({ text }: Layer): boolean => text?.role !== 'subtitle';

/** Where a clip begins in its film without any room. What lies over a new clip begins where that has made room. */
export function placeWithout(rooms: readonly Room[], clip: Layer): number {
  const start = clipStart(clip);
  const earlier = rooms.filter((room) => room.start < start - SAME_TIME);
  return Math.max(start - sumOf(earlier), ...earlier.map(({ at }) => at));
}

/** A clip that may have made room for itself, where it begins now. */
type Brought = Push & Pick<Room, 'start'>;

/** `asPush` tells how long a new clip is. */
export function roomsOf(
  added: readonly Layer[],
  moves: readonly Move[],
  asPush: (clip: Layer) => Push,
): Rooms {
  const brought = added
    .filter((clip) => wholeOf(clip) === undefined && mayMakeRoom(clip))
    .map((clip): Brought => ({ ...asPush(clip), start: clipStart(clip) }))
    .sort((a, b) => a.start - b.start);
  const { made, unclear } = brought.length ? madeBy(brought, moves) : { made: [], unclear: 0 };
  return { rooms: made.map((one) => placed(one, made, moves)), unclear };
}

function madeBy(brought: readonly Brought[], moves: readonly Move[]): { made: Brought[]; unclear: number } {
  let [open, made, unclear]: [readonly Brought[], Brought[], number] = [brought, [], 0];
  /** The deltas that no new clip explains, with the places of what has moved so: it may have got longer or shorter since. */
  const common = new Map<number, Set<number>>();
  for (const move of moves.toSorted((a, b) => a.start - b.start)) {
    const known = sumOf(made);
    const delta = move.delta - known;
    const before = open.filter(({ start }) => start < move.start);
    if (!isSameDelta(delta, 0)) {
      // Of several new clips one may have made room.
      const alone = before.findLast((one) => isSameDelta(delta, one.delta));
      if (isSameDelta(delta, sumOf(before))) made.push(...before);
      else if (alone) made.push(alone);
      else {
        unclear++;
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
  if (!made.length && open.length) made = guessed(open[0]!, moves);
  return { made, unclear };
}

function placed(room: Brought, all: readonly Brought[], moves: readonly Move[]): Room {
  const { start } = room;
  const at = start - sumOf(all.filter((other) => other.start < start));
  const behind = moves
    .filter(({ clip }) => clipStart(clip) > at - SAME_TIME)
    .sort((a, b) => clipStart(a.clip) - clipStart(b.clip));
  const first = behind.find(({ delta }) => delta);
  // Where something before that is still there, it was put in later in the film, and moved back since.
  const isBack = first && clipStart(behind[0]!.clip) < clipStart(first.clip) - SAME_TIME;
  return { ...room, at: isBack ? clipStart(first.clip) : at };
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
