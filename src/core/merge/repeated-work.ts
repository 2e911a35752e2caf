/**
 * Both may have done the same, and one of them more: both have deleted a take with its gap, say, and one has put in a film, too. Then that one's
 * project has everybody's work.
 */
import { setTimes } from '../clips/clip-times.ts';
import { clipStart } from '../clips/clips.ts';
import { contentRate } from '../clips/content.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import { mergeProject, projectEqual } from '../document/project-merge.ts';
import type { Layer, Project } from '../records/project.ts';
import { familyOf } from './cuts-since.ts';
import { filmOf } from './film-places.ts';
import { contentEdges } from './followed-ends.ts';
import { isSameDelta, isUnmoved, timesIn } from './joined-times.ts';
import { plansOf } from './place-plans.ts';
import { unplaced } from './shared-deletions.ts';
import { bothWays, byId, clipsById, rangesIn, type Sides, wholeCopy } from './sides.ts';
import { isAsBefore } from './told-places.ts';

/** The side all of whose work the other one has done, too, if it has moved, trimmed or deleted clips, and the other one has done more. */
export function repeatedSide(sides: Sides): Project | undefined {
  const [base, ...others] = sides;
  if (others.some((side) => isAsBefore(base, side)) || !haveDoneAlike(sides)) return undefined;
  const [before, ...copies] = sides.map(wholeCopy) as unknown as Sides;
  const found = bothWays(copies).findIndex(
    ([side, other]) => hasLooksOf(before, side, other) && hasPlacesOf(before, side, other),
  );
  return others[found];
}

/** Whether both have deleted a clip, or given it the same other times. Who has undone a cut has deleted nothing. */
function haveDoneAlike(sides: Sides): boolean {
  const [before, mine, theirs] = clipsById(sides);
  const isShown = (clip: Layer) => {
    const [start] = contentEdges(clip);
    return sides.slice(1).some(({ layers }) =>
      layers.some((other) => {
        const [from, to] = familyOf(other) === familyOf(clip) ? contentEdges(other) : [0, 0];
        return from < start + SAME_TIME && to > start + SAME_TIME;
      }),
    );
  };
  return [...before.values()].some((clip) => {
    const [own, other] = [mine.get(clip.id), theirs.get(clip.id)];
    if (!own || !other) return !own && !other && !(clip.partOf && isShown(clip));
    const isElsewhere = !projectEqual(clip.timing, own.timing) || !projectEqual(clip.video, own.video);
    return isElsewhere && projectEqual(own.video, other.video) && isSameLength(own, other);
  });
}

const isSameLength = (a: Layer, b: Layer) =>
  contentEdges(a).every((edge, index) => isSameDelta(edge, contentEdges(b)[index]!));

/** Whether all that one side has changed but when clips play is so on the other side. */
function hasLooksOf(base: Project, side: Project, other: Project): boolean {
  const [before, own, there] = clipsById([base, side, other]);
  const effects = [base, side, other].map(looksOfEffects);
  const isKept = (was: unknown, is: unknown, its: unknown) => projectEqual(was, is) || projectEqual(is, its);
  const isDone = (id: string) => {
    const [was, is, its] = [before.get(id), own.get(id), there.get(id)];
    if (!is) return !its;
    if (!was && !its) return false;
    const looks = [was, is, its].map((clip, index) => clip && [lookOf(clip), effects[index]!.get(id)]);
    const places = [was, is, its].map(
      (clip, index) => clip && placeInGroup(clip, [before, own, there][index]!),
    );
    return (
      isKept(...(looks as [unknown, unknown, unknown])) && isKept(...(places as [unknown, unknown, unknown]))
    );
  };
  const [rest, ...rests] = [base, side, other].map(besidesClips) as [object, object, object];
  const { project, conflicts } = mergeProject(rest, ...rests);
  return (
    !conflicts.length &&
    projectEqual(project, rests[1]) &&
    [...new Set([...before.keys(), ...own.keys()])].every(isDone)
  );
}

function lookOf(clip: Layer): object {
  const { effects: _, ...look } = unplaced(clip) as Layer;
  const copy = { ...look, ...(clip.video && { video: { ...clip.video } }) };
  setTimes(copy as never, { video: {} });
  return copy;
}

/** Those of each clip, with the hundredth of a second of its content at which they begin and end. */
function looksOfEffects(project: Project): ReadonlyMap<string, string[]> {
  const clips = byId(project.layers);
  const looks = new Map<string, string[]>();
  for (const { owner, range } of rangesIn(project)) {
    const clip = clips.get(owner);
    if (!clip) continue;
    const { span, from, rate } = timesIn(clip, project);
    const contentAt = (time: number | null) => time && Math.round(100 * (from + (time - span.start) * rate));
    const { id, enabled, effect, start, end } = range;
    const look = JSON.stringify([id, enabled, effect, contentAt(start), contentAt(end)]);
    looks.set(owner, [...(looks.get(owner) ?? []), look].sort());
  }
  return looks;
}

/** When a clip plays in its group, and which part of it, in hundredths of a second of the group. */
function placeInGroup(clip: Layer, clips: ReadonlyMap<string, Layer>): number[] | undefined {
  const group = clips.get(clip.groupId!);
  if (!group) return undefined;
  const start = (clipStart(clip) - (group.groupOrigin ?? clipStart(group))) * contentRate(group);
  return [start, ...contentEdges(clip)].map((time) => Math.round(time * 100));
}

function besidesClips({ layers: _, durationInFrames: __, tracks = [], ...rest }: Project): object {
  return { ...rest, tracks: tracks.map(({ effectTracks: ___, ...track }) => track) };
}

/** Whether the other side's places follow from this one's, as far as anybody can tell: that takes fewer edits than to begin anew. */
function hasPlacesOf(base: Project, side: Project, other: Project): boolean {
  const all = costOf(base, other);
  return all < Infinity && costOf(base, side) + costOf(side, other) <= all;
}

/** How many edits of places lead from one project to another one, if that can be told. */
function costOf(from: Project, to: Project): number {
  const [before, now] = clipsById([from, to]);
  const isLeft = (clip: Layer) => before.has(clip.id) && isUnmoved(before.get(clip.id)!, clip);
  if (to.layers.every(isLeft)) return from.layers.filter(({ id }) => !now.has(id)).length;
  const plans = plansOf(from, to, { begun: filmOf(from, from), other: from, isFirst: true });
  return Math.min(Infinity, ...plans.map(({ cost }) => cost));
}
