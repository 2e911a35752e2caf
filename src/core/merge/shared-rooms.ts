/** Both sides may have put something into the film. Each of it lies where its place has gone on the other side. */
import { clipStart } from '../clips/clips.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import type { Layer } from '../records/project.ts';
import { sumOf } from './pushes.ts';
import type { Room } from './rooms.ts';
import type { Known } from './wanted-times.ts';

/** Tells how far what the other side has put into the film moves a new clip of one side. */
export function shareRooms({
  own,
  ripples,
}: Pick<Known, 'own' | 'ripples'>): (clip: Layer, index: 1 | 2) => number {
  return (clip, index) => {
    const { rooms } = ripples[index - 1]!;
    // Where this side has it too, it has met the other one's save.
    const others = ripples[2 - index]!.rooms.filter(({ id }) => own[index]!.has(id) === own[0]!.has(id));
    const room = rooms.find(({ id }) => id === clip.id);
    if (room) return sumOf(others.filter((other) => isBefore(other, room, index)));
    const placeOf = (other: Room) => other.at + sumOf(rooms.filter((mine) => !isBefore(other, mine, index)));
    return sumOf(others.filter((other) => placeOf(other) < clipStart(clip) + SAME_TIME));
  };
}

/** Whether what the other side has put into the film comes before what this one has. */
function isBefore(other: Room, room: Room, index: 1 | 2): boolean {
  // Of two at one place the person's comes last before the same clip, and first before the whole film.
  const isLater = (index === 1) === room.at < SAME_TIME;
  return other.at < room.at + (isLater ? SAME_TIME : -SAME_TIME);
}
