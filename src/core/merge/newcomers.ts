/**
 * What one side has added may lie behind clips that the other one has made longer, or has put into the film. Then it moves on with the
 * rest, as it would have if it had been there before.
 */
import { clipStart, clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { contentStart } from '../clips/content.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import { groupDescendants, isGroup } from '../document/group-model.ts';
import type { Layer } from '../records/project.ts';
import { familyOf, isHeld, wholeOf } from './cuts-since.ts';
import { giveTimes, movedTo } from './given-times.ts';
import { deltaOf, isSameDelta, type Times, timeIn, timesIn } from './joined-times.ts';
import { byId, clipsById, type Sides } from './sides.ts';

/** A clip that was there before, as it plays on the side that has added others. */
interface Earlier {
  id: string;
  /** Before the other side's stills came into its film. */
  start: number;
  was: Times;
}

export interface Newcomers {
  index: 1 | 2;
  /** The clips that the side had before cuts were shared. */
  known: ReadonlyMap<string, string>;
  clips: readonly Layer[];
  /** What may push them, by its track. */
  earlier: ReadonlyMap<string, readonly Earlier[]>;
  /** The parts with which others of the same clip go along: a still lies before one, and what a longer clip was cut into follows one. */
  parts: ReadonlyMap<string, Earlier>;
}

/**
 * The clips that are new on one side, as they lie before anybody else's times are given to it. `known` are those that it had before cuts
 * were shared.
 */
export function newcomersOf(sides: Sides, index: 1 | 2, known: ReadonlyMap<string, string>): Newcomers {
  const side = sides[index];
  const [before, others] = clipsById([sides[0], sides[3 - index]!]);
  // New groups around other clips go with those, but not the new clips in them.
  const isAround = (id: string) =>
    !before.has(id) && groupDescendants(side, id).some((clip) => before.has(clip.id));
  const own = byId(side.layers);
  const isOutside = (groupId: string | undefined): boolean =>
    !groupId || (!others.has(groupId) && isOutside(own.get(groupId)?.groupId));
  const clips = side.layers.filter(
    ({ id, groupId }) => !before.has(id) && !isAround(id) && isOutside(groupId),
  );
  // What is in a group on either side pushes nothing outside.
  const isInGroup = (clip: Layer) => clip.groupId || isGroup(clip) || others.get(clip.id)?.groupId;
  const old = clips.length ? side.layers.filter((clip) => before.has(clip.id) && !isInGroup(clip)) : [];
  // Only what lies before them on their tracks pushes them.
  const tracks = new Set(clips.map(clipTrackId));
  const stills = old.filter((clip) => isHeld(clip) && !known.has(clip.id)).map((clip) => timesIn(clip, side));
  const timed = (clip: Layer): Earlier => {
    const start = stills
      .filter((still) => familyOf(still.clip) === familyOf(clip) && still.span.start < clipStart(clip))
      .reduce((time, { span }) => time - span.end + span.start, clipStart(clip));
    return { id: clip.id, start, was: timesIn({ ...clip }, side) };
  };
  const earlier = new Map(
    [...clipsByTrack(old.filter((clip) => tracks.has(clipTrackId(clip))))].map(([track, list]) => [
      track,
      list.map(timed).sort((a, b) => a.start - b.start),
    ]),
  );
  const parts = clips.flatMap((clip): [string, Earlier][] => {
    const part = isHeld(clip) ? restAfter(clip, side.layers) : partBefore(clip, side.layers, before);
    return part && before.has(part.id) ? [[clip.id, timed(part)]] : [];
  });
  return { index, known, clips, earlier, parts: new Map(parts) };
}

/** The part with which a film goes on after a still. A copy of one belongs to no film. */
const restAfter = ({ partOf: still }: Layer, layers: readonly Layer[]) =>
  layers.find(
    (clip) =>
      !isHeld(clip) &&
      clip.partOf &&
      clip.partOf.clip === still?.clip &&
      Math.abs(clip.partOf.from - still.from) < SAME_TIME,
  );

/** The last of those before a part that were there already. */
function partBefore(
  clip: Layer,
  layers: readonly Layer[],
  known: ReadonlyMap<string, Layer>,
): Layer | undefined {
  const whole = wholeOf(clip);
  // Most new clips are no parts, and long films have many others.
  if (whole === undefined) return undefined;
  const earlier = layers.filter(
    (other) => familyOf(other) === whole && known.has(other.id) && contentStart(other) < clip.partOf!.from,
  );
  return earlier.sort((a, b) => contentStart(a) - contentStart(b)).at(-1);
}

/** What lies before a clip on its track. */
function earlierThan<Item extends Earlier>(
  clip: Layer,
  earlier: ReadonlyMap<string, readonly Item[]>,
): Item[] {
  const onTrack = clip.groupId ? [] : (earlier.get(clipTrackId(clip)) ?? []);
  return onTrack.filter(({ start }) => start < clipStart(clip));
}

/** Moves them by what the other side has put into the film, which `introFor` tells, or has made longer before them. */
export function moveNewcomers(
  sides: Sides,
  { index, known, clips, earlier, parts }: Newcomers,
  introFor: (clip: Layer) => number,
): void {
  if (!clips.length) return;
  const side = sides[index];
  const [now, other] = clipsById([side, sides[3 - index]!]);
  const growthOf = ({ id, was }: Earlier, is: Times) => {
    if (isHeld(is.clip)) return known.has(id) ? 0 : is.span.end - is.span.start;
    if (is.rate === was.rate) return 0;
    // Who trims a clip moves nothing, and each speed ends on whole frames.
    const isWhole = Math.abs(is.to - was.to) < Math.max(is.rate, was.rate) / side.fps;
    const end = isWhole ? is.span.end : timeIn(is, was.to);
    return end - was.span.end - deltaOf(was, is);
  };
  const pushes = new Map(
    [...earlier].map(([track, list]) => [
      track,
      list.map((clip) => {
        const is = timesIn(now.get(clip.id)!, side);
        return { ...clip, is, delta: growthOf(clip, is) };
      }),
    ]),
  );
  const deltaFor = (clip: Layer): number => {
    const part = parts.get(clip.id);
    if (part) {
      const [was, is] = [part.was, timesIn(now.get(part.id)!, side)];
      return timeIn(is, clip.partOf!.from) - timeIn(was, clip.partOf!.from);
    }
    const intro = introFor(clip);
    let delta = intro;
    for (const { is, delta: growth } of earlierThan(clip, pushes)) {
      // What was moved past it pushes only what follows there.
      if (is.span.start - delta >= clipStart(clip)) continue;
      delta += growth;
      // What was moved onto it gets another track, and pushes nothing here.
      if (is.span.end - delta > clipStart(clip) + SAME_TIME) return intro;
    }
    return delta;
  };
  const moved = clips.flatMap((clip): [string, Layer][] => {
    const delta = deltaFor(clip);
    const start = clipStart(clip);
    // Where the other side has it too, it met this one's save, and has moved it already.
    const twin = other.get(clip.id);
    if (isSameDelta(delta, 0) || (twin && !isSameDelta(clipStart(twin) - start, delta))) return [];
    return [[clip.id, movedTo(clip, start + delta)]];
  });
  giveTimes(side, new Map(moved));
}
