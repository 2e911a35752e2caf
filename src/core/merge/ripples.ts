/**
 * Clips move because others need room, or leave a gap: nobody wanted them to lie just there. So where both sides have moved a clip, what
 * has pushed it adds up, and only the rest of its delta is somebody's wish.
 */
import { clipStart, clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { clipSpan, projectSeconds } from '../clips/time-span.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf, isHeld, wholeOf } from './cuts-since.ts';
import { deltaOf, isSameDelta, isUnmoved, timesIn } from './joined-times.ts';
import { type Deltas, deltaKey, type Push, pushesBy, READINGS, type Reading, TYPED } from './pushes.ts';
import { type Move, type Rooms, roomsOf } from './rooms.ts';
import { byId, clipsById } from './sides.ts';

export interface Ripples extends Rooms {
  /** What may have pushed a clip of the base, the likeliest first. */
  pushesOf(clip: Layer): (readonly Push[])[];
  /** The clip right before it that is gone, and may have been trimmed before that, if this has moved it so far. */
  drawnBy(clip: Layer, delta: number): readonly Push[] | undefined;
  /** Whether it has only gone along with others in a way that nothing explains. */
  isCarried(clip: Layer, delta: number): boolean;
}

/** Those of a side that has pushed nothing but what groups hold. */
export const inGroups = (ripples: Ripples): Ripples => ({
  ...ripples,
  pushesOf: (clip) => (clip.groupId ? ripples.pushesOf(clip) : []),
  drawnBy: () => undefined,
  rooms: [],
});

/**
 * `own` and `before` are the clips that the side and the base had before cuts were shared, `groups` the new ones that all copies have
 * got.
 */
export function ripplesOf(
  base: Project,
  side: Project,
  own: ReadonlyMap<string, string>,
  before: ReadonlyMap<string, string>,
  groups: ReadonlySet<string>,
): Ripples {
  const [old, now] = clipsById([base, side]);
  const lengthIn = (project: Project, clip: Layer | undefined) => {
    const { start, end } = clip ? clipSpan(clip, projectSeconds(project)) : { start: 0, end: 0 };
    return end - start;
  };
  const isPush = ({ delta }: Push) => !isSameDelta(delta, 0);
  const asPush = (clip: Layer): Push => {
    const delta = own.has(clip.id) ? lengthIn(side, clip) : -lengthIn(base, clip);
    return { id: clip.id, delta, reading: 0 };
  };

  const isAdded = ({ id }: Layer) => own.has(id) && !before.has(id);
  const isStill = (clip: Layer) => wholeOf(clip) !== undefined && isHeld(clip);
  /** The parts of a clip last as long as it did, but for a still, after which the other parts lie already. */
  const isNewTo = (clip: Layer, other: Layer) =>
    isAdded(other) && (!wholeOf(other) || (isStill(other) && wholeOf(other) !== wholeOf(clip)));

  // What comes into a group or leaves it moves nothing outside, unless the group was made around it.
  const isOutside = ({ groupId }: Layer): boolean =>
    !groupId || ((groups.has(groupId) || !old.has(groupId)) && isOutside(now.get(groupId)!));
  const added = side.layers.filter((clip) => isAdded(clip) && isOutside(clip));
  const gone = base.layers.filter(({ id, groupId }) => before.has(id) && !own.has(id) && !groupId);
  const timesBoth = (clip: Layer, next: Layer) => [timesIn(clip, base), timesIn(next, side)] as const;

  /** Most clips of a long film have pushed nothing, and needn't be looked at for each that was moved. */
  const deltas = new Map<string, Deltas>();
  const newcomers = side.layers.filter(({ id }) => !old.has(id));
  const pushers = [...base.layers, ...newcomers].filter((clip) => {
    const next = old.has(clip.id) ? now.get(clip.id) : undefined;
    if (next && !isAdded(clip) && isUnmoved(clip, next)) return false;
    // The other side's stills have pushed nothing in the base.
    const was = isStill(clip) && !before.has(clip.id) ? undefined : old.get(clip.id);
    const length = lengthIn(side, now.get(clip.id)) - lengthIn(base, was);
    const all: Deltas = next ? pushesBy(...timesBoth(clip, next)) : [length, length, length];
    if (!isAdded(clip) && all.every((delta) => isSameDelta(delta, 0))) return false;
    deltas.set(clip.id, all);
    return true;
  });
  /** Where a clip lay before anybody put a group around it. */
  const trackOf = (clip: Layer) =>
    before.get(clip.id) ?? (clip.groupId && before.get(familyOf(clip))) ?? clipTrackId(clip);
  const pushersByTrack = clipsByTrack(pushers, trackOf);
  /** What follows a clip does so also when a still has driven later parts of that past it by now. */
  const beginFor = (clip: Layer, other: Layer) => {
    const isOwn = before.has(other.id) || other.partOf?.clip === (clip.partOf?.clip ?? clip.id);
    return clipStart((!isOwn && old.get(other.partOf?.clip ?? '')) || other);
  };
  const movedBy = (clip: Layer) => {
    const next = now.get(clip.id)!;
    return isUnmoved(clip, next) ? 0 : deltaOf(...timesBoth(clip, next));
  };
  const told = new Map<string, Reading>();
  const rows = pushers.length ? clipsByTrack(base.layers, trackOf) : new Map<string, Layer[]>();
  for (const track of pushersByTrack.keys()) {
    const row = (rows.get(track) ?? []).filter(({ id }) => now.has(id));
    for (const [id, reading] of toldReadings(row, deltas, movedBy)) told.set(id, reading);
  }
  const readings = [
    ...(new Set(told.values()).size > 1 ? [(id: string) => told.get(id) ?? 0] : []),
    ...READINGS.map((reading) => () => reading),
  ];
  /** All that has become longer or shorter before a clip on its track. */
  const onTrack = (clip: Layer, start: number, readingOf: (id: string) => Reading): Push[] =>
    (pushersByTrack.get(trackOf(clip)) ?? [])
      .filter((other) => beginFor(clip, other) < (old.has(other.id) ? clipStart(clip) : start))
      .map((other) => {
        const reading = readingOf(other.id);
        const delta = isNewTo(clip, other)
          ? lengthIn(side, now.get(other.id))
          : deltas.get(other.id)![reading];
        return { id: other.id, delta, reading, isTold: told.get(other.id) === reading };
      })
      .filter(isPush);

  /** Parts are new to no clip. */
  const brought = added.filter((clip) => wholeOf(clip) === undefined);
  const changed = [...brought, ...gone];

  const pushesOf = (clip: Layer): (readonly Push[])[] => {
    if (!changed.length && !pushersByTrack.has(trackOf(clip))) return [];
    const start = clipStart(now.get(clip.id) ?? clip);
    const tracks = readings.map((readingOf) => onTrack(clip, start, readingOf));
    const ahead = made.rooms.filter((room) => room.start < start);
    const others = changed.filter((other) => clipStart(other) < start).map((other) => [asPush(other)]);
    // Who deletes a clip may leave its gap, and a new clip may just fill the one that another has left.
    const joined = [[], ahead, ...others].flatMap((some) => [
      ...tracks.map((pushes) => [...byId([...pushes, ...some]).values()]),
      some,
    ]);
    return joined.filter((pushes) => pushes.length);
  };

  const moves = base.layers.flatMap((clip): Move[] => {
    const moved = clip.groupId || !own.has(clip.id) ? undefined : now.get(clip.id);
    if (!moved) return [];
    const delta = movedBy(clip);
    const whole = clipStart(old.get(wholeOf(clip) ?? '') ?? clip);
    return [{ clip, start: clipStart(moved), whole, delta }];
  });
  /** The deltas with which clips have moved that began at several places. */
  const common = new Set<number>();
  const places = new Map<number, number>();
  for (const { whole, delta } of moves) {
    const key = deltaKey(delta);
    const place = places.get(key);
    if (place === undefined) places.set(key, whole);
    else if (place !== whole) common.add(key);
  }
  const made = roomsOf(added, moves, asPush);

  const drawnBy = (clip: Layer, delta: number): readonly Push[] | undefined => {
    const isBefore = (other: Layer) =>
      trackOf(other) === trackOf(clip) && clipStart(other) < clipStart(clip) && !clip.groupId;
    const last =
      delta < 0 &&
      gone
        .filter(isBefore)
        .sort((a, b) => clipStart(a) - clipStart(b))
        .at(-1);
    return last && lengthIn(base, last) > -delta ? [{ id: last.id, delta, reading: TYPED }] : undefined;
  };

  return {
    pushesOf,
    drawnBy,
    // Who never cut a clip has moved no part of it.
    isCarried: ({ id }, moved) => !own.has(id) || common.has(deltaKey(moved)),
    ...made,
  };
}

/** How clips of one track have pushed what follows, if that tells: the next one has moved so much further. */
function toldReadings(
  row: readonly Layer[],
  deltas: ReadonlyMap<string, Deltas>,
  movedBy: (clip: Layer) => number,
): [string, Reading][] {
  const inTime = row.toSorted((a, b) => clipStart(a) - clipStart(b));
  return inTime.flatMap((clip, place): [string, Reading][] => {
    const [known, next] = [deltas.get(clip.id), inTime[place + 1]];
    if (!known || !next) return [];
    const further = movedBy(next) - movedBy(clip);
    const reading = READINGS.find((one) => isSameDelta(known[one], further));
    return reading === undefined ? [] : [[clip.id, reading]];
  });
}
