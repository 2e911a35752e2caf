/**
 * What one side has added lies behind clips that the other one may have made longer, or at the beginning, where that one has put an
 * intro. Then it moves on with the rest, as it would have if it had been there before.
 */
import { clipStart, clipsByTrack, clipTrackId } from '../clips/clips.ts';
import { timeRange } from '../clips/time-span.ts';
import { groupDescendants, isGroup } from '../document/group-model.ts';
import type { Layer } from '../records/project.ts';
import { isHeld } from './cuts-since.ts';
import { giveTimes } from './given-times.ts';
import { type Times, timeIn, timesIn, wayOf } from './joined-times.ts';
import { isSameWay } from './ripples.ts';
import { byId, type Sides } from './sides.ts';

/** A clip that was there before, as it plays on the side that has added others. */
interface Earlier {
  id: string;
  start: number;
  was: Times;
}

export interface Newcomers {
  index: 1 | 2;
  clips: readonly Layer[];
  /** What may push them, by its track. */
  earlier: ReadonlyMap<string, readonly Earlier[]>;
}

/** The clips that are new on one side, as they lie before anybody else's times are given to it. */
export function newcomersOf(sides: Sides, index: 1 | 2): Newcomers {
  const side = sides[index];
  const [before, others] = [sides[0], sides[3 - index]!].map(({ layers }) => byId(layers));
  // New groups around other clips go with those, but not the new clips in them.
  const isAround = (id: string) =>
    !before!.has(id) && groupDescendants(side, id).some((clip) => before!.has(clip.id));
  const own = byId(side.layers);
  const isOutside = (groupId: string | undefined): boolean =>
    !groupId || (!others!.has(groupId) && isOutside(own.get(groupId)?.groupId));
  const clips = side.layers.filter(
    ({ id, groupId }) => !before!.has(id) && !isAround(id) && isOutside(groupId),
  );
  const old = clips.length
    ? side.layers.filter((clip) => before!.has(clip.id) && !clip.groupId && !isGroup(clip))
    : [];
  const known = byId(old);
  /** The other side's still may have driven the rest of a film past what follows it. */
  const startOf = (clip: Layer) => clipStart(known.get(clip.partOf?.clip ?? '') ?? clip);
  const earlier = [...clipsByTrack(old)].map(([track, list]): [string, Earlier[]] => [
    track,
    list
      .map((clip) => ({ id: clip.id, start: startOf(clip), was: timesIn({ ...clip }, side) }))
      .sort((a, b) => a.start - b.start),
  ]);
  return { index, clips, earlier: new Map(earlier) };
}

/**
 * Moves them by the other side's `intro`, and by what that side has made longer before them. `own` are the clips that each side had
 * before cuts were shared. Tells whether any has moved.
 */
export function moveNewcomers(
  sides: Sides,
  { index, clips, earlier }: Newcomers,
  own: readonly ReadonlySet<string>[],
  intro: number,
): boolean {
  const side = sides[index];
  const [now, other] = [side, sides[3 - index]!].map(({ layers }) => byId(layers)) as [
    Map<string, Layer>,
    Map<string, Layer>,
  ];
  const pushOf = ({ id, was }: Earlier, is: Times) => {
    if (isHeld(is.clip)) return own[0]!.has(id) || own[index]!.has(id) ? 0 : is.span.end - is.span.start;
    if (is.rate === was.rate) return 0;
    // Who trims a clip moves nothing.
    const end = Math.abs(is.to - was.to) < 1e-4 ? is.span.end : timeIn(is, was.to);
    return end - was.span.end - wayOf(was, is);
  };
  const pushes = new Map(
    [...earlier].map(([track, list]) => [
      track,
      list.map((clip) => {
        const is = timesIn(now.get(clip.id)!, side);
        return { start: clip.start, next: is.span.start, way: pushOf(clip, is) };
      }),
    ]),
  );
  const added = byId(clips);
  const wayFor = (clip: Layer): number => {
    const group = added.get(clip.groupId ?? '');
    if (group) return wayFor(group);
    const onTrack = clip.groupId ? [] : (pushes.get(clipTrackId(clip)) ?? []);
    const before = onTrack.filter(({ start }) => start < clipStart(clip));
    // What was moved past it pushes only what follows there.
    return before.reduce(
      (pushed, { next, way }) => (next - pushed < clipStart(clip) ? pushed + way : pushed),
      intro,
    );
  };
  const moved = clips.flatMap((clip): [string, Layer][] => {
    const way = wayFor(clip);
    const { start, end } = clip.timing ?? { start: 0, end: null };
    // Where the other side has it too, it met this one's save, and has moved it already.
    const twin = other.get(clip.id);
    if (isSameWay(way, 0) || (twin && !isSameWay(clipStart(twin) - start, way))) return [];
    const next: Layer = { ...clip, timing: timeRange(start + way, end && end + way) };
    if (clip.groupOrigin !== undefined) next.groupOrigin = clip.groupOrigin + way;
    return [[clip.id, next]];
  });
  giveTimes(side, new Map(moved));
  return moved.length > 0;
}
