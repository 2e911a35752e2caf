/** Both sides may have put something into the film. Each of it lies where its place has gone on the other side. */
import { clipStart } from '../clips/clips.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import type { Layer } from '../records/project.ts';
import { isSure, sumOf } from './pushes.ts';
import type { Room } from './rooms.ts';
import { byId, type Sides } from './sides.ts';
import type { Known } from './wanted-times.ts';

export interface SharedRooms {
  /** The side whose new clips were there when the other one put something into the film, and went along. */
  first: 1 | 2;
  /** Whether a side has put a clip into the film, and not only onto it. */
  isRoom(id: string, index: 1 | 2): boolean;
  /** How far what the other side has put into the film moves a new clip of this one. */
  wayFor(clip: Layer, index: 1 | 2): number;
}

/** `own` are the clips that each side had before cuts were shared, `added` says how many of them are new. */
export function shareRooms(
  sides: Sides,
  { own, ripples: all, closed }: Pick<Known, 'own' | 'ripples' | 'closed'>,
  added: readonly number[],
): SharedRooms {
  const clips = sides.map(({ layers }) => byId(layers));
  const outside = sides[0].layers.filter(({ id, groupId }) => own[0]!.has(id) && !groupId);
  outside.sort((a, b) => clipStart(a) - clipStart(b));
  /** How far the clip behind each of them has gone on the other side, where nothing was put into the film to move that. */
  const ways = ([1, 2] as const).map(
    (index) => new Map(all[index - 1]!.rooms.map((room) => [room.id, wayBehind(room, index)])),
  );
  const [mine, theirs] = all.map(({ rooms, unclear }, side) => [added[side]! - rooms.length, unclear]);
  const isMine = mine![0] === theirs![0] ? mine![1]! >= theirs![1]! : mine![0]! > theirs![0]!;
  const first = isMine ? 1 : 2;
  return {
    first,
    isRoom: (id, index) => all[index - 1]!.rooms.some((room) => room.id === id),
    wayFor,
  };

  function wayBehind({ at, isLeft }: Room, index: 1 | 2): number | undefined {
    if (isLeft) return undefined;
    // What begins the film still does, and what was put into a gap stays there.
    const next =
      at > SAME_TIME ? outside.find((clip) => Math.abs(clipStart(clip) - at) < SAME_TIME) : undefined;
    const { rooms, isLoose } = all[2 - index]!;
    if (!next || (rooms.length && !isLoose(next)) || closed[2 - index]!.has(next.id)) return undefined;
    // What takes over from another clip now has moved for that.
    if (clips[3 - index]!.get(next.id)?.transitionIn?.from !== next.transitionIn?.from) return undefined;
    const startOf = (clip: Layer) => clipStart(clips[3 - index]!.get(clip.id) ?? clip);
    const isTwin = (clip: Layer) => Math.abs(clipStart(clip) - clipStart(next)) < SAME_TIME;
    if (outside.some((clip) => isTwin(clip) && Math.abs(startOf(clip) - startOf(next)) > SAME_TIME))
      return undefined;
    const way = startOf(next) - clipStart(next);
    // It still lies before the same clips.
    const isKept = outside.every(
      (clip) => clipStart(clip) > at - SAME_TIME === startOf(clip) > at + way - SAME_TIME,
    );
    return isKept ? way : undefined;
  }

  /** Whether what the other side has put into the film comes before what this one has. */
  function isBefore(other: Room, room: Room, index: 1 | 2): boolean {
    const way = ways[2 - index]!.get(other.id);
    if (way !== undefined) return other.at + way < room.start + SAME_TIME;
    // Of two at one place the later one comes before the same clip, or before the whole film.
    const isLater = (index === first) === room.at < SAME_TIME;
    return other.at < room.at + (isLater ? SAME_TIME : -SAME_TIME);
  }

  function wayFor(clip: Layer, index: 1 | 2): number {
    const { rooms } = all[index - 1]!;
    // Where this side has it too, it has met the other one's save.
    const others = all[2 - index]!.rooms.filter(({ id }) => own[index]!.has(id) === own[0]!.has(id));
    const room = rooms.find(({ id }) => id === clip.id);
    if (room)
      return ways[index - 1]!.get(room.id) ?? sumOf(others.filter((other) => isBefore(other, room, index)));
    const placeOf = (other: Room) =>
      other.at +
      (ways[2 - index]!.get(other.id) ?? sumOf(rooms.filter((mine) => !isBefore(other, mine, index))));
    return sumOf(others.filter((other) => isSure(other) && placeOf(other) < clipStart(clip) + SAME_TIME));
  }
}
