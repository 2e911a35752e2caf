/**
 * Both may have trimmed a clip alike, and have had all that follows go along. Then it is so in the film that both have begun with, too: what is
 * left to be merged is what else was done.
 */
import { listsBy } from '../base/lists-by.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { contentRate } from '../clips/content.ts';
import { SAME_TIME, type Span, timeRange } from '../clips/time-span.ts';
import { groupDescendants, isGroup } from '../document/group-model.ts';
import { shiftClips } from '../edits/ripple.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf, isHeld } from './cuts-since.ts';
import { contentEdges } from './followed-ends.ts';
import { isSameDelta } from './joined-times.ts';
import { clipsById, type Sides } from './sides.ts';
import { beginOf } from './sounds-in-step.ts';

/** The seconds of its content with which a clip begins and ends. */
type Edges = readonly [number, number];

export function shareTrims([base, ...sides]: Sides): void {
  const known = clipsById(sides);
  const isTrimmed = (clip: Layer, is: Edges) =>
    contentEdges(clip).some((time, edge) => !isSameDelta(time, is[edge]!));
  const maybe = base.layers.filter(
    (clip) =>
      (isGroup(clip) || clip.video) &&
      !clip.video?.loop &&
      !clip.groupId &&
      !isHeld(clip) &&
      known.every((clips) => clips.has(clip.id) && isTrimmed(clip, contentEdges(clips.get(clip.id)!))),
  );
  if (!maybe.length) return;
  const [extentIn, ...extents] = [base, ...sides].map((project) => extentsIn(project, base)) as [
    Extents,
    Extents,
    Extents,
  ];
  const trims = maybe.flatMap((clip) => {
    const [mine, theirs] = extents.map((extentOf) => extentOf(clip));
    const isAsFast = (part: Layer) => contentRate(part) === contentRate(clip);
    if (!mine || !theirs || ![...mine.parts, ...theirs.parts].every(isAsFast)) return [];
    // One of them may have trimmed its other edge besides.
    const edges = contentEdges(clip).map((time, edge) =>
      isSameDelta(mine.edges[edge]!, theirs.edges[edge]!) ? mine.edges[edge]! : time,
    ) as unknown as Edges;
    const isInRow = extents.every((extentOf) => isAsFar(clip, base, [extentIn, extentOf]));
    // What lay before the start of a group is shown where it was when that begins earlier.
    const isInPlace =
      !isGroup(clip) ||
      isSameDelta(edges[0], contentEdges(clip)[0]) ||
      [mine, theirs].every(({ start }) => isSameDelta(start, clipStart(clip)));
    return isTrimmed(clip, edges) && edges[0] < edges[1] && isInRow && isInPlace ? [{ clip, edges }] : [];
  });
  // What lies on no track of theirs goes along where both have moved it.
  const haveMoved = ({ id, timing }: Layer) =>
    known.every((clips) => !clips.has(id) || !isSameDelta(clipStart(clips.get(id)!), timing!.start));
  for (const { clip, edges } of trims.sort((a, b) => clipStart(b.clip) - clipStart(a.clip))) {
    const [start, end] = [clipStart(clip), clipEnd(clip)];
    const by = (edges[1] - edges[0]) / contentRate(clip) - (end - start);
    const beside = trims.filter((one) => isSameDelta(clipEnd(one.clip), end));
    const tracks = new Set(beside.map((one) => clipTrackId(one.clip)));
    const isFollowing = (other: Layer) =>
      clipTrackId(other) === clipTrackId(clip) || (!tracks.has(clipTrackId(other)) && haveMoved(other));
    const later = base.layers.filter(
      (other) => other !== clip && !other.groupId && clipStart(other) > end - SAME_TIME && isFollowing(other),
    );
    shiftClips(
      base,
      later.map((other) => ({ clip: other, delta: by })),
    );
    if (isGroup(clip)) {
      // What it holds is drawn to its start.
      const origin = start - edges[0] / contentRate(clip);
      const delta = origin - beginOf(clip);
      clip.groupOrigin = origin;
      shiftClips(
        base,
        groupDescendants(base, clip.id).map((held) => ({ clip: held, delta })),
      );
    } else clip.video = { ...clip.video!, start: edges[0], end: edges[1] };
    clip.timing = timeRange(start, end + by);
  }
}

/** How far a clip reaches with all that was cut off it since. */
interface Extent extends Span {
  edges: Edges;
  /** When the first second of its content plays, or would. */
  begin: number;
  parts: readonly Layer[];
}

/** Finds how far clips reach, if any of them is left outside of groups. */
type Extents = (clip: Layer) => Extent | undefined;

function extentsIn(project: Project, base: Project): Extents {
  const [before, now] = [base, project].map(({ layers }) => listsBy(layers, familyOf));
  return (clip) => {
    const family = now!.get(familyOf(clip)) ?? [];
    const isWhole = before!.get(familyOf(clip))!.length === 1;
    const parts = family.filter((part) => (isWhole || part.id === clip.id) && !isHeld(part));
    if (!parts.length || parts.some((part) => part.groupId)) return undefined;
    const edges = parts.map(contentEdges);
    const first = parts.reduce((a, b) => (contentEdges(b)[0] < contentEdges(a)[0] ? b : a));
    return {
      parts,
      start: Math.min(...parts.map(clipStart)),
      end: Math.max(...parts.map((part) => clipEnd(part))),
      edges: [Math.min(...edges.map(([from]) => from)), Math.max(...edges.map(([, to]) => to))],
      begin: beginOf(first),
    };
  };
}

/** Whether a clip lies as far as before from those beside it on its track that are left. All of them may have been trimmed otherwise. */
function isAsFar(clip: Layer, base: Project, extents: readonly [Extents, Extents]): boolean {
  const [was, is] = extents.map((extentOf) => extentOf(clip)!) as [Extent, Extent];
  const row = base.layers.filter((other) => !other.groupId && clipTrackId(other) === clipTrackId(clip));
  const earlier = row.filter((other) => clipStart(other) < was.start - SAME_TIME);
  const later = row.filter((other) => clipStart(other) > was.end - SAME_TIME);
  const last = earlier.sort((a, b) => clipEnd(b) - clipEnd(a))[0];
  const next = later.sort((a, b) => clipStart(a) - clipStart(b))[0];
  const isBeside = (other: Layer | undefined, edge: keyof Span, own: keyof Span) => {
    const [old, now] = extents.map((extentOf) => other && extentOf(other));
    if (!old || !now) return true;
    const ways = [now[edge] - old[edge], now.begin - old.begin];
    return [is[own] - was[own], is.begin - was.begin].some((way) =>
      ways.some((one) => isSameDelta(one, way)),
    );
  };
  const isFirst = isSameDelta(is.start, was.start) || isSameDelta(is.begin, was.begin);
  return (last ? isBeside(last, 'end', 'start') : isFirst) && isBeside(next, 'start', 'end');
}
