/** Sounds that one side has drawn away from the takes of a row, of which the other one has moved or reordered some. */
import { clipEnd, clipStart, playsInStep } from '../../clips/clips.ts';
import { contentRate } from '../../clips/content.ts';
import { fileSource } from '../../media/media-store.ts';
import type { Layer, Project } from '../../records/project.ts';
import { isSameDelta } from '../joined-times.ts';
import { SLACK } from '../places/film-places.ts';
import type { Copies } from '../sides.ts';
import { beginOf } from '../sounds-in-step.ts';
import { areSwapped } from './joined-orders.ts';
import { idsOf } from './track-rows.ts';

/** Takes in a row, which both have worked on. */
interface Takes {
  clips: readonly ReadonlyMap<string, Layer>[];
  main: readonly (readonly Layer[])[];
  /** The sides that have given them another order. */
  reordered: readonly (1 | 2)[];
  /** How far a side has moved what lay at a time of the base. */
  movedAt: (time: number, side: 1 | 2) => number;
  /** How far what lies at a time of one side moves in the end. */
  deltaAt: (time: number, side: 1 | 2) => number;
}

/**
 * Where one side has drawn sounds away from their films, they all lie where that has them in the end, but for what the other side does to what it
 * finds there. Returns what tells how far a sound moves then, if it is so.
 */
export function deltaOfSounds(
  base: Project,
  { clips, main, reordered, movedAt, deltaAt }: Takes,
): ((copies: Copies) => number | undefined) | undefined {
  const films = new Map(
    base.layers.flatMap((sound): [Layer, string][] => {
      const file = fileSource(sound.src);
      // Either may have been cut.
      const film = file && main[0]!.find((clip) => clip.src === file && playsInStep(sound, clip, () => true));
      return film ? [[sound, film.id]] : [];
    }),
  );
  const heard = [...films.keys()].flatMap((sound): Copies[] => {
    const [own, other] = [1, 2].map((side) => clips[side]!.get(sound.id));
    return own && other && ![sound, own, other].some(({ groupId }) => groupId) ? [[sound, own, other]] : [];
  });
  const hasMoved = (copies: Copies, side: 1 | 2, delta: number) =>
    isSameDelta(clipStart(copies[side]) - clipStart(copies[0]), delta);
  const isApart = (copies: Copies, side: 1 | 2) =>
    !hasMoved(copies, side, movedAt(clipStart(copies[0]), side));
  const parted = ([1, 2] as const).filter((side) => heard.some((copies) => isApart(copies, side)));
  /** Whether a clip of one side shows the film of a sound when that begins, or soon after. */
  const isOver = (copies: Copies, side: 1 | 2, film: Layer | undefined) => {
    const [start, end] = [clipStart(copies[side]), clipEnd(copies[side])];
    const isShown = (time: number) => clipStart(film!) < time + SLACK && clipEnd(film!) > time + SLACK;
    return film?.id === films.get(copies[0]) && [start, start + (end - start) / 5].some(isShown);
  };
  const isDrawn = (copies: Copies, side: 1 | 2) =>
    isApart(copies, side) &&
    !hasMoved(copies, side, 0) &&
    !isOver(copies, side, clips[side]!.get(films.get(copies[0])!));
  const drawn = parted.filter((side) => heard.some((copies) => isDrawn(copies, side)));
  // What has only stayed behind its film stays beside it where nobody else has another order.
  const [side] = drawn.length || (reordered.length > 1 && parted.length === 1) ? [...drawn, ...parted] : [];
  if (!side) return undefined;
  const other = side === 1 ? 2 : 1;
  const isPaced = (clip: Layer) => contentRate(clip) !== contentRate(clips[other]!.get(clip.id) ?? clip);
  const isLeft = parted.includes(other) || main[0]!.some(isPaced);
  // Who has moved films alone has left all sounds where they were.
  if (isLeft && !heard.every((copies) => hasMoved(copies, other, 0))) return undefined;
  if (reordered.includes(other) && !isSameDelta(movedAt(Infinity, other), 0))
    throw new Error('More than the order has changed');
  // What was put behind the last take moves nothing.
  const last = clipEnd(main[side]!.at(-1)!) - 2 * SLACK;
  const wayAt = (time: number) => deltaAt(Math.min(time, last), side);
  /** The films with which sounds go along, since those still begin over them. */
  const below = new Map(
    heard.map((copies) => {
      const isBelow = (clip: Layer) =>
        playsInStep(copies[side], clip, () => true) || isOver(copies, side, clip);
      return [copies[0].id, main[side]!.find(isBelow)];
    }),
  );
  const [before, now] = [main[0]!, main[other]!].map(idsOf) as [string[], string[]];
  const isSwap = areSwapped(
    before,
    before.filter((id, place) => now[place] !== id),
  );
  // The others go along with all takes over them, if those stay together: for each, or for all where they have another order. Who lets two takes
  // change places that lie apart has moved nothing else.
  const isWhole = (sound: Layer) =>
    !reordered.includes(other) ||
    (!isSwap &&
      clipEnd(sound) < last + 3 * SLACK &&
      isSameDelta(wayAt(clipStart(sound)), wayAt(clipEnd(sound) - 2 * SLACK)));
  const alone = heard
    .filter((copies) => !below.get(copies[0].id))
    .sort((a, b) => clipStart(a[side]) - clipStart(b[side]));
  const areInOrder = alone.every(
    ([old], place) => !place || clipStart(old) > clipStart(alone[place - 1]![0]) - SLACK,
  );
  const areWhole = alone.every((copies) => isWhole(copies[side]));
  return (copies) => {
    const { id } = copies[0];
    if (!below.has(id)) return undefined;
    const sound = copies[side];
    const film = below.get(id);
    const isAlong = !isLeft && (film !== undefined || (areInOrder ? isWhole(sound) : areWhole));
    const along = isAlong ? wayAt(clipStart(film ?? sound)) : 0;
    // The other side may have let it begin with another second when it did.
    const cutOff = hasMoved(copies, other, 0) ? beginOf(copies[other]) - beginOf(copies[0]) : 0;
    return beginOf(sound) - beginOf(copies[0]) + cutOff + along;
  };
}
