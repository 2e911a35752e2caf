/**
 * Clips move because others need room, or leave a gap: nobody wanted them to lie just there. So where both sides have moved a clip, what
 * has pushed it adds up, and only the rest of its way is somebody's wish.
 */
import { clipStart, clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { clipSpan, projectSeconds } from '../clips/time-span.ts';
import type { Layer, Project } from '../records/project.ts';
import { type Times, timesIn, wayOf } from './joined-times.ts';
import { byId } from './sides.ts';

/** What has moved later clips. */
export interface Push {
  /** The clip that is new, gone, longer or shorter. */
  id: string;
  /** Seconds. */
  way: number;
}

/** Less than a frame, and more than what rounding adds up to. */
export const isSameWay = (a: number, b: number) => Math.abs(a - b) < 1e-3;

export const sumOf = (pushes: readonly Push[]) => pushes.reduce((sum, { way }) => sum + way, 0);

/** How far a clip that has changed has pushed what follows it: its end lies later, but not because it has moved. */
export const pushBy = (was: Times, is: Times) => is.span.end - was.span.end - wayOf(was, is);

interface Pusher {
  clip: Layer;
  /** Seconds. */
  way: number;
}

export interface Ripples {
  /** What may have pushed a clip of the base, the likeliest first. */
  pushesOf(clip: Layer): Push[][];
  /** Whether it has only gone along with others in a way that nothing explains. */
  isCarried(clip: Layer, way: number): boolean;
  /** What was put before the whole film, and has moved all of it. */
  intro: Pusher | undefined;
}

/**
 * `own` and `before` are the clips that the side and the base had before cuts were shared, `groups` the new ones that all copies have
 * got.
 */
export function ripplesOf(
  base: Project,
  side: Project,
  own: ReadonlySet<string>,
  before: ReadonlySet<string>,
  groups: ReadonlySet<string>,
): Ripples {
  const [old, now] = [base, side].map(({ layers }) => byId(layers)) as [
    Map<string, Layer>,
    Map<string, Layer>,
  ];
  const lengthIn = (project: Project, clip: Layer | undefined) => {
    const { start, end } = clip ? clipSpan(clip, projectSeconds(project)) : { start: 0, end: 0 };
    return end - start;
  };
  const isPush = ({ way }: Push) => !isSameWay(way, 0);

  const isAdded = ({ id }: Layer) => own.has(id) && !before.has(id);
  const isStill = ({ partOf, video }: Layer) => partOf !== undefined && video?.freeze !== undefined;
  /** The parts of a clip last as long as it did, but for a still, after which the other parts lie already. */
  const isNewTo = (clip: Layer, other: Layer) =>
    isAdded(other) && (!other.partOf || (isStill(other) && other.partOf.clip !== clip.partOf?.clip));

  // What comes into a group or leaves it moves nothing outside, unless the group was made around it.
  const isOutside = ({ groupId }: Layer) =>
    !groupId || groups.has(groupId) || (own.has(groupId) && !before.has(groupId));
  const added = side.layers.filter((clip) => isAdded(clip) && isOutside(clip));
  const gone = base.layers
    .filter(({ id, groupId }) => before.has(id) && !own.has(id) && !groupId)
    .map((clip) => ({ clip, way: -lengthIn(base, clip) }));
  const changed = [...added.map((clip) => ({ clip, way: lengthIn(side, clip) })), ...gone];

  /** Most clips of a long film have pushed nothing, and needn't be looked at for each that was moved. */
  const ways = new Map<string, number>();
  const newcomers = side.layers.filter(({ id }) => !old.has(id));
  const pushers = [...base.layers, ...newcomers].filter((clip) => {
    const [was, is] = [old.get(clip.id), now.get(clip.id)];
    const way =
      was && is ? pushBy(timesIn(was, base), timesIn(is, side)) : lengthIn(side, is) - lengthIn(base, was);
    // Who has deleted a clip knows nothing of a still that the other side has put into it.
    if (isStill(clip) && !own.has(clip.id) && !before.has(clip.id)) return false;
    ways.set(clip.id, way);
    return isAdded(clip) || !isSameWay(way, 0);
  });
  const pushersByTrack = clipsByTrack(pushers);
  /** A still that was put into a clip moves all that follows this, also when later parts lie behind it by now. */
  const beginFor = (clip: Layer, other: Layer) =>
    clipStart((isNewTo(clip, other) && old.get(other.partOf?.clip ?? '')) || other);
  /** All that has become longer or shorter before a clip on its track. */
  const onTrack = (clip: Layer, start: number): Push[] =>
    (pushersByTrack.get(clipTrackId(clip)) ?? [])
      .filter((other) => beginFor(clip, other) < (old.has(other.id) ? clipStart(clip) : start))
      .map((other) => ({
        id: other.id,
        way: isNewTo(clip, other) ? lengthIn(side, now.get(other.id)) : ways.get(other.id)!,
      }))
      .filter(isPush);

  const pushesOf = (clip: Layer): Push[][] => {
    const start = clipStart(now.get(clip.id) ?? clip);
    const track = onTrack(clip, start);
    const others = changed.filter(
      (push) => clipStart(push.clip) < start && (!own.has(push.clip.id) || isNewTo(clip, push.clip)),
    );
    const single = others.map((push) => [{ id: push.clip.id, way: push.way }]);
    const behind = track.filter(({ id }) => !leadingIds.has(id));
    const intro = leading.map(({ clip: { id }, way }): Push => ({ id, way }));
    return [...single, track, intro, [...intro, ...behind]].filter((pushes) => pushes.length);
  };

  const moves = base.layers.flatMap((clip) => {
    const moved = clip.groupId || !own.has(clip.id) ? undefined : now.get(clip.id);
    // A new group is around them where they lie.
    if (!moved || (moved.groupId && old.has(moved.groupId))) return [];
    const [was, is] = [timesIn(clip, base), timesIn(moved, side)];
    return [{ clip, start: is.span.start, way: wayOf(was, is) }];
  });
  const keyOf = (way: number) => Math.round(way * 1000);
  const starts = new Map<number, Set<number>>();
  for (const { start, way } of moves) {
    starts.set(keyOf(way), (starts.get(keyOf(way)) ?? new Set()).add(start));
  }
  const begin = Math.min(...moves.map(({ start }) => start));
  /** Of all that has begun to push, what lies before the film. Several clips, one after the other, are one intro. */
  const leading = changed.filter(({ clip }) => clipStart(clip) < begin);
  const leadingIds = new Set(leading.map(({ clip }) => clip.id));
  const hasMovedAll = (intro: number) =>
    intro > 0 &&
    moves.every(({ clip, start, way }) => {
      if (isSameWay(way, intro)) return true;
      const others = onTrack(clip, start).filter(({ id }) => !leadingIds.has(id));
      return isSameWay(way - sumOf(others), intro);
    });
  const introOf = (): Pusher | undefined => {
    const alone = leading.find(({ way }) => hasMovedAll(way));
    const way = leading.reduce((total, push) => total + push.way, 0);
    return alone ?? (hasMovedAll(way) ? { clip: leading[0]!.clip, way } : undefined);
  };

  return {
    pushesOf,
    // Who never cut a clip has moved no part of it. A film moves with its sound.
    isCarried: ({ id }, moved) => !own.has(id) || (starts.get(keyOf(moved))?.size ?? 0) > 1,
    intro: moves.length ? introOf() : undefined,
  };
}
