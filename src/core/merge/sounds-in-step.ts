/** A film and its sound are two clips, and one side may have moved either. Where they play in step on both sides, they do so in the end. */
import { clipEnd, clipStart, playsInStep } from '../clips/clips.ts';
import { contentRate, contentStart } from '../clips/content.ts';
import { shiftClips } from '../edits/ripple.ts';
import { fileSource } from '../media/media-store.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf, isHeld } from './cuts-since.ts';
import { SLACK } from './film-places.ts';
import { isSameDelta } from './joined-times.ts';
import { soundOf, soundsByFile } from './returned-sounds.ts';
import { byId, type Copies, type Sides } from './sides.ts';
import { isAsBefore } from './told-places.ts';

/** Films by the ids of their sounds. */
type Pairs = ReadonlyMap<string, string>;

/** The films that play in step with their sounds. */
export function pairsIn(project: Project): Record<'film' | 'sound', Layer>[] {
  const sounds = soundsByFile(project);
  return (sounds.size ? project.layers : []).flatMap((film) => {
    const sound = film.video && soundOf(film, sounds);
    return sound ? { film, sound } : [];
  });
}

/** Those of the films that play in step with their sounds on both sides, with all their parts. */
export function pairsInStep([base, ...sides]: Sides): Pairs {
  // Then all lies where the other side has it.
  if (sides.some((side) => isAsBefore(base, side))) return new Map();
  const found = sides.map((side) => ({ layers: side.layers, pairs: pairsIn(side) }));
  const all = found.flatMap(({ pairs }) => pairs);
  if (!all.length) return new Map();
  /** The sounds that go with films, by what both were at first. */
  const heard = new Map(all.map(({ film, sound }) => [familyOf(film), familyOf(sound)]));
  /** The films of which some part plays without its sound, though that is there. */
  const apart = new Set(
    found.flatMap(({ layers, pairs }) => {
      const [there, inStep] = [new Set(layers.map(familyOf)), new Set(pairs.map(({ film }) => film))];
      const isApart = (clip: Layer) =>
        !inStep.has(clip) && !isHeld(clip) && there.has(heard.get(familyOf(clip))!);
      return layers.filter(isApart).map(familyOf);
    }),
  );
  const kept = all.filter(({ film }) => !apart.has(familyOf(film)));
  // A copy that lies over its film isn't what is heard.
  const before = byId(base.layers);
  kept.sort((a, b) => Number(before.has(a.film.id)) - Number(before.has(b.film.id)));
  return new Map(kept.map(({ film, sound }) => [sound.id, film.id]));
}

/** When the first second of its content plays, or would if the clip began at another time. */
export const beginOf = (clip: Layer, start = clipStart(clip)): number =>
  start - contentStart(clip) / contentRate(clip);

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
  // The others go along with all takes over them, if those stay together: for each, or for all where they have another order.
  // Who lets two takes change places that lie apart has moved nothing else.
  const elsewhere = main[0]!.flatMap(({ id }, place) => (main[other]![place]?.id === id ? [] : place));
  const areSwapped = elsewhere.length === 2 && elsewhere[1]! - elsewhere[0]! > 1;
  const isWhole = (sound: Layer) =>
    !reordered.includes(other) ||
    (!areSwapped &&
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

/** Moves sounds to where their films play. */
export function keepInStep(project: Project, pairs: Pairs): void {
  if (!pairs.size) return;
  const clips = byId(project.layers);
  const shifts = [...pairs].flatMap(([id, film]) => {
    const [sound, picture] = [clips.get(id), clips.get(film)];
    if (!sound || !picture || isHeld(picture) || sound.groupId !== picture.groupId) return [];
    const delta = beginOf(picture) - beginOf(sound);
    const isApart = contentRate(sound) === contentRate(picture) && !isSameDelta(delta, 0);
    const start = clipStart(sound);
    // Sums have rounding errors.
    return isApart && start + delta > -SLACK ? { clip: sound, delta: Math.max(delta, -start) } : [];
  });
  shiftClips(project, shifts);
}
