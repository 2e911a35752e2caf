/** What one side has put before the film, or into it: all from there on has made room for it. */
import { clipEnd, clipStart } from '../clips/clips.ts';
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

/** `restsOf` tells what others on its track may have left of a clip's way, `asPush` how long a new clip is. */
export function roomsOf(
  added: readonly Layer[],
  moves: readonly Move[],
  { asPush, restsOf }: { asPush(clip: Layer): Push; restsOf(move: Move): readonly number[] },
): Rooms {
  let open = added.filter((clip) => wholeOf(clip) === undefined).sort((a, b) => clipStart(a) - clipStart(b));
  let unclear: Move[] = [];
  let made: Push[] = [];
  /** Where the first clip lay that each of them has moved. */
  const firsts = new Map<string, number>();
  /** The ways that no new clip explains, with the places of what has gone them: it may have got longer or shorter since. */
  const common = new Map<number, Set<number>>();
  for (const move of open.length ? moves.toSorted((a, b) => a.start - b.start) : []) {
    const before = open.filter((clip) => clipStart(clip) < move.start);
    const [known, rests] = [sumOf(made), restsOf(move)];
    const isLeft = (some: readonly Push[]) => rests.some((rest) => isSameWay(rest, known + sumOf(some)));
    const pushes = before.map(asPush);
    // One may have been moved away since.
    const others = open.map((clip): Push => ({ ...asPush(clip), reading: TYPED }));
    const found = [[], pushes, ...[...pushes, ...others].map((push) => [push])].find(isLeft);
    for (const { id } of found ?? []) firsts.set(id, move.start - move.way);
    if (found) made.push(...found);
    // What lies before a clip that has stayed has moved nothing.
    else if (rests.some((rest) => isSameWay(rest, 0))) made = [];
    else {
      unclear.push(move);
      const way = move.way - known;
      const places = (common.get(wayKey(way)) ?? new Set()).add(move.whole);
      common.set(wayKey(way), places);
      if (places.size < 2 || way < 0 || !before.length) continue;
      made.push(...lengthened(before, way));
      firsts.set(pushes[0]!.id, Math.min(...places));
    }
    open = open.filter((clip) => !before.includes(clip) && !found?.some(({ id }) => id === clip.id));
  }
  if (!made.length) {
    made = guessed(open[0], moves, asPush);
    if (made.every(isSure)) unclear = unclear.filter(({ way }) => !isSameWay(way, sumOf(made)));
  }
  const starts = new Map(added.map((clip) => [clip.id, clipStart(clip)]));
  const startOf = ({ id }: Push) => starts.get(id)!;
  const all = made.map((push): Room => {
    const start = startOf(push);
    const earlier = made.filter((other) => startOf(other) < start);
    const at = earlier.reduce((time, other) => time - Math.min(other.way, start - startOf(other)), start);
    const first = firsts.get(push.id) ?? at;
    const isLeft = at > first + 1e-3;
    return { ...push, start: isLeft ? first : start, at: Math.min(at, first), isLeft };
  });
  const isLoose = (clip: Layer) => {
    const moveOf = (id: string | undefined) => moves.find((move) => move.clip.id === id);
    // Of what was cut only elsewhere, the whole has moved.
    const [own, whole] = [moveOf(clip.id), moveOf(clip.partOf?.clip)];
    const isEarlier = ({ start, at }: Room) => (own ? start < own.start : at < clipStart(clip) + 1e-3);
    const way = sumOf(rooms.filter((room) => isSure(room) && isEarlier(room)));
    const move = own ?? whole;
    return move !== undefined && !restsOf(move).some((rest) => isSameWay(rest, way));
  };
  // Where a later clip has stayed, somebody has only moved the others.
  const last = Math.max(-1, ...moves.filter(({ way }) => !way).map(({ clip }) => clipStart(clip)));
  const rooms = all.filter(({ at }) => at > last - 1e-3);
  const lengths = new Map(added.map((clip) => [clip.id, asPush(clip).way]));
  const changed = rooms.filter(({ id, way }) => !isSameWay(way, lengths.get(id)!));
  return { rooms, unclear: unclear.length + changed.length, isLoose };
}

/** What has got longer or shorter since it came has moved the film as far as to where this now begins. */
function lengthened(clips: readonly Layer[], way: number): Push[] {
  const last = clipStart(clips[0]!) + way;
  const first = clips.filter((clip) => clipStart(clip) < last);
  return first.map((clip, place) => {
    const end = first[place + 1] ? clipStart(first[place + 1]!) : last;
    return { id: clip.id, way: end - clipStart(clip), reading: 0 };
  });
}

/**
 * What has found room before the film has moved nothing. Otherwise it has moved also a single clip, which may have gone further, and
 * nothing tells that.
 */
function guessed(first: Layer | undefined, moves: readonly Move[], asPush: (clip: Layer) => Push): Push[] {
  if (!first) return [];
  const start = clipStart(first);
  const later = moves.filter(({ clip }) => clipStart(clip) >= start && clipStart(clip) < clipEnd(first));
  if (start && !later.some(({ clip }) => clipStart(clip) === start)) return [];
  const push = asPush(first);
  const way = Math.min(push.way, ...later.map((move) => move.way));
  return later.length && way > 0 ? [{ ...push, way, reading: start ? 0 : TYPED }] : [];
}
