/** Clips that were moved because others needed room, or left a gap: nobody wanted them to lie where they lie now. */
import { clipTrackId } from '../clips/clips.ts';
import { clipSpan, projectSeconds } from '../clips/time-span.ts';
import { projectEqual } from '../document/project-merge.ts';
import type { Layer, Project } from '../records/project.ts';
import { timesIn, wayOf } from './joined-times.ts';
import { byId } from './sides.ts';

interface Move {
  id: string;
  track: string;
  start: number;
  /** In thousandths of a second: rounding errors are none. */
  way: number;
}

/** Where the clips outside of groups have gone that both copies have there. A new group is around them where they lie. */
function movesOf(base: Project, side: Project): Move[] {
  const now = byId(side.layers);
  const before = byId(base.layers);
  return base.layers.flatMap((clip) => {
    const moved = clip.groupId ? undefined : now.get(clip.id);
    if (!moved || (moved.groupId && before.has(moved.groupId))) return [];
    const [old, next] = [timesIn(clip, base), timesIn(moved, side)];
    return [
      {
        id: clip.id,
        track: clipTrackId(clip),
        start: next.span.start,
        way: Math.round(wayOf(old, next) * 1000),
      },
    ];
  });
}

/** What one side has put into the film, or taken out of it, before cuts were shared. `before` and `now` are the ids of its clips. */
export function changesOf(before: ReadonlySet<string>, now: ReadonlySet<string>): Set<string> {
  return new Set([...before, ...now].filter((id) => before.has(id) !== now.has(id)));
}

interface Push {
  id: string;
  track: string;
  start: number;
  /** In thousandths of a second; negative where something is gone or shorter. */
  way: number;
}

/** What one side has made longer or shorter, put in or taken out, outside of groups. */
function pushesOf(base: Project, side: Project, changes: ReadonlySet<string>): Push[] {
  const [before, now] = [base, side].map(({ layers }) => byId(layers)) as [
    Map<string, Layer>,
    Map<string, Layer>,
  ];
  const lengthOf = (clip: Layer | undefined, project: Project) => {
    const { start, end } = clip ? clipSpan(clip, projectSeconds(project)) : { start: 0, end: 0 };
    return end - start;
  };
  // What comes into a group or leaves it moves nothing outside.
  const isOutside = ({ groupId }: Layer) => !groupId || changes.has(groupId);
  const push = (clip: Layer, way: number): Push[] => {
    const milliseconds = Math.round(way * 1000);
    const { id, timing } = clip;
    return milliseconds
      ? [{ id, track: clipTrackId(clip), start: timing?.start ?? 0, way: milliseconds }]
      : [];
  };
  const added = side.layers.flatMap((clip) => {
    const old = before.get(clip.id);
    if (changes.has(clip.id)) return isOutside(clip) ? push(clip, lengthOf(clip, side)) : [];
    return !old || old.groupId || projectEqual(old.timing, clip.timing)
      ? []
      : push(old, lengthOf(clip, side) - lengthOf(old, base));
  });
  const gone = base.layers.filter((clip) => changes.has(clip.id) && !now.has(clip.id) && isOutside(clip));
  return [...added, ...gone.flatMap((clip) => push(clip, -lengthOf(clip, base)))];
}

/** Finds what a clip has made room for, or whose gap it has closed: something that lies before it, or all of that on its track. */
function causeFinder(base: Project, side: Project, changes: ReadonlySet<string>) {
  const pushes = pushesOf(base, side, changes);
  const parts = new Set(
    side.layers.flatMap(({ id, partOf, video }) => (partOf && video?.freeze === undefined ? [id] : [])),
  );
  return ({ start, way, track }: Move): string | undefined => {
    const earlier = pushes.filter((push) => push.start < start);
    const one = earlier.find((push) => push.way === way && (changes.has(push.id) || push.track === track));
    if (one) return one.id;
    // Parts that were cut off are no longer than the clip was.
    const several = earlier.filter((push) => push.track === track && !parts.has(push.id));
    return several.reduce((sum, push) => sum + push.way, 0) === way ? several[0]?.id : undefined;
  };
}

export interface Ripples {
  /** Such clips by id, each with the clip that it made room for, or whose gap it closed, where that can be told. */
  clips: ReadonlyMap<string, string | undefined>;
  /** How far they have gone for such a clip, in seconds. */
  ways: readonly number[];
}

/** `own` are the clips that the side had before cuts were shared: who never cut a clip has moved no part of it. */
export function ripplesOf(
  base: Project,
  side: Project,
  own: ReadonlySet<string>,
  changes: ReadonlySet<string>,
): Ripples {
  const causeOf = causeFinder(base, side, changes);
  const clips = new Map<string, string | undefined>();
  const ways: number[] = [];
  for (const { id } of side.layers) if (!own.has(id)) clips.set(id, undefined);
  const moves = movesOf(base, side).filter(({ way }) => way);
  for (const way of new Set(moves.map((move) => move.way))) {
    const alike = moves.filter((move) => move.way === way);
    const cause = alike.map(causeOf).find((id) => id !== undefined);
    if (cause !== undefined) ways.push(way / 1000);
    // A film moves with its sound.
    const areSeveral = new Set(alike.map(({ start }) => start)).size > 1;
    if (cause !== undefined || areSeveral) for (const { id } of alike) clips.set(id, cause);
  }
  return { clips, ways };
}

/**
 * How far a side has moved the whole film for something that it put before it, in seconds; 0 when it did nothing of the kind, or
 * when the other side, which made `others`, has done the same.
 */
export function wayOfAll(
  base: Project,
  side: Project,
  changes: ReadonlySet<string>,
  others: ReadonlySet<string>,
): number {
  const moves = movesOf(base, side);
  const way = moves[0]?.way ?? 0;
  if (way <= 0 || moves.some((move) => move.way !== way)) return 0;
  const causeOf = causeFinder(base, side, changes);
  const cause = moves.map(causeOf).find((id) => id !== undefined);
  return cause === undefined || others.has(cause) ? 0 : way / 1000;
}
