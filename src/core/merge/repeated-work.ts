/**
 * Both may have done the same, and one of them more: both have deleted a take with its gap, say, and one has put in a film, too. Then that one's
 * project has everybody's work.
 */
import { listsBy } from '../base/lists-by.ts';
import { setTimes } from '../clips/clip-times.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { contentRate } from '../clips/content.ts';
import { projectSeconds } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { mergeProject, projectEqual } from '../document/project-merge.ts';
import type { Layer, Project } from '../records/project.ts';
import { contentEdges } from './followed-ends.ts';
import { timesIn } from './joined-times.ts';
import { unplaced } from './shared-deletions.ts';
import { isPartLeft } from './shared-gaps.ts';
import { bothWays, byId, clipsById, rangesIn, type Sides, wholeCopy } from './sides.ts';
import { isAsBefore } from './told-places.ts';

/** The side all of whose work the other one has done, too, if both have moved, trimmed or deleted clips. */
export function repeatedSide([base, ...sides]: Sides): Project | undefined {
  if (sides.some((side) => isAsBefore(base, side))) return undefined;
  const deletedIn = ({ layers }: Project) => {
    const left = byId(layers);
    return base.layers.filter(({ id }) => !left.has(id));
  };
  const [mine, theirs] = sides.map(deletedIn) as [Layer[], Layer[]];
  // Most of the time one look tells.
  const isLess = (some: readonly Layer[], others: readonly Layer[]) =>
    some.every((clip) => others.includes(clip));
  const may = [isLess(mine, theirs), isLess(theirs, mine)];
  if (!may.includes(true)) return undefined;
  const [before, ...copies] = [base, ...sides].map(wholeCopy) as unknown as Sides;
  const found = bothWays(copies).findIndex(
    ([side, other], index) => may[index] && hasDone([before, side, other]),
  );
  return sides[found];
}

/** Whether all that one side has changed is as it has it on the other side. */
function hasDone(copies: Sides): boolean {
  const [before, own, there] = clipsById(copies);
  const works = copies.map(valuesOf);
  const isKept = ([was, is, its]: readonly unknown[]) => projectEqual(was, is) || projectEqual(is, its);
  const isDone = (id: string) => {
    const [was, is, its] = [before.get(id), own.get(id), there.get(id)];
    if (!is) return !its && !isPartLeft(was!, before, copies[2]);
    if (!was && !its) return false;
    const values = works.map((known) => known.get(id));
    const [old, now, other] = values as [Values?, Values?, Values?];
    if (old && old.gap === now!.gap && projectEqual(old.own, now!.own)) return true;
    // What becomes of a group follows from all that is in it, and what was cut away may be shown by another clip.
    if (!was || !its || [was, is].some((clip) => isGroup(clip) || clip.groupId)) return false;
    const isTrimmed = !projectEqual(contentEdges(was), contentEdges(is));
    if (isTrimmed && isPartLeft(was, before, copies[2])) return false;
    // As far behind another clip, or at the same time, it may lie there for another reason.
    const isThere = now!.last !== '' && now!.gap === other!.gap && now!.last === other!.last;
    return (
      (now!.gap === old!.gap || isThere) &&
      now!.own.every((_, place) => isKept(values.map((some) => some!.own[place])))
    );
  };
  const ordersIn = (project: Project) => {
    const known = project.layers.filter(({ id }) => before.has(id) && own.has(id) && there.has(id));
    return [...listsBy(known, clipTrackId)]
      .sort(([a], [b]) => (a < b ? -1 : 1))
      .map(([track, clips]) => [
        track,
        clips.sort((a, b) => clipStart(a) - clipStart(b)).map(({ id }) => id),
      ]);
  };
  const [rest, mine, theirs] = copies.map(besidesClips) as [object, object, object];
  const { project, conflicts } = mergeProject(rest, mine, theirs);
  return (
    !conflicts.length &&
    projectEqual(project, theirs) &&
    isKept(copies.map(ordersIn)) &&
    [...new Set([...before.keys(), ...own.keys()])].every(isDone)
  );
}

const inHundredths = (times: readonly number[]) => times.map((time) => Math.round(time * 100));

/** What can be changed of a clip without the rest. */
interface Values {
  /** Its look, its effects, and what it shows. */
  own: readonly unknown[];
  /** How far it lies behind the clip before it on its track, and what that is and shows. */
  gap: number;
  last: string;
}

function valuesOf(project: Project): ReadonlyMap<string, Values> {
  const effects = effectsIn(project);
  const clips = byId(project.layers);
  const values = new Map<string, Values>();
  for (const row of listsBy(project.layers, clipTrackId).values()) {
    let [end, last]: [number | undefined, string] = [undefined, ''];
    for (const clip of row.toSorted((a, b) => clipStart(a) - clipStart(b))) {
      const group = clips.get(clip.groupId!);
      const begin = group ? (group.groupOrigin ?? clipStart(group)) : 0;
      const open = (clipStart(clip) - (end ?? begin)) * (group ? contentRate(group) : 1);
      const [gap, ...shown] = inHundredths([open, ...contentEdges(clip), contentRate(clip)]);
      values.set(clip.id, { own: [lookOf(clip), effects.get(clip.id), ...shown], gap: gap!, last });
      [end, last] = [clipEnd(clip, projectSeconds(project)), `${clip.id} ${shown}`];
    }
  }
  return values;
}

function lookOf(clip: Layer): object {
  const { effects: _, ...look } = unplaced(clip) as Layer;
  const copy = { ...look, ...(clip.video && { video: { ...clip.video } }) };
  setTimes(copy as never, { video: {} });
  return copy;
}

/** Those of each clip, with when they begin and end in its content. */
function effectsIn(project: Project): ReadonlyMap<string, string[]> {
  const clips = byId(project.layers);
  const effects = new Map<string, string[]>();
  for (const { owner, range } of rangesIn(project)) {
    const clip = clips.get(owner);
    if (!clip) continue;
    const { span, from, rate } = timesIn(clip, project);
    const { id, enabled, effect, start, end } = range;
    const times = [start, end ?? Infinity].map((time) => from + (time - span.start) * rate);
    const text = JSON.stringify([id, enabled, effect, inHundredths(times)]);
    effects.set(owner, [...(effects.get(owner) ?? []), text].sort());
  }
  return effects;
}

function besidesClips({ layers: _, durationInFrames: __, tracks = [], ...rest }: Project): object {
  return { ...rest, tracks: tracks.map(({ effectTracks: ___, ...track }) => track) };
}
