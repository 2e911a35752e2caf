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
import { bothWays, byId, clipsById, rangesIn, type Sides } from './sides.ts';
import { isAsBefore } from './told-places.ts';

/** Which of the copies of both sides has nothing but what the other one has, too, if both have moved, trimmed or deleted clips. */
export function repeatedSide([base, ...sides]: Sides): 1 | 2 | undefined {
  if (sides.some((side) => isAsBefore(base, side))) return undefined;
  const found = bothWays(sides).findIndex(([side, other]) => hasDone([base, side, other]));
  return found < 0 ? undefined : found === 0 ? 1 : 2;
}

/** Whether all that one side has changed is as it has it on the other side. */
function hasDone(copies: Sides): boolean {
  const [before, own, there] = clipsById(copies);
  // Most of the time few looks tell: something was added, deleted or moved.
  const isAdded = ({ id }: Layer) => !before.has(id) && !there.has(id);
  const isLeft = ({ id }: Layer) => !own.has(id) && there.has(id);
  if (copies[1].layers.some(isAdded) || copies[0].layers.some(isLeft)) return false;
  const times = copies.map(timesBehind);
  const isThere = (id: string) => {
    const [old, now, other] = times.map((known) => known.get(id)) as [Times?, Times?, Times?];
    const { gap, last, shown, isGrouped } = now!;
    if (gap === old?.gap && `${shown}` === `${old.shown}`) return true;
    // What becomes of a group follows from all that is in it.
    if (!old || !other || isGrouped || old.isGrouped) return false;
    // As far behind another clip, or at the same time, it may lie there for another reason.
    const isBehind = gap === old.gap || (last !== '' && gap === other.gap && last === other.last);
    const isShown = shown.every((time, place) => [old, other].some((one) => one.shown[place] === time));
    // What was cut away may be shown by another clip.
    return isBehind && isShown && !isPartLeft(before.get(id)!, before, copies[2]);
  };
  if (![...own.keys()].every(isThere)) return false;
  const isKept = ([was, is, its]: readonly unknown[]) => projectEqual(was, is) || projectEqual(is, its);
  const effects = copies.map(effectsIn);
  const isDone = (id: string) => {
    const known = [before.get(id), own.get(id), there.get(id)];
    if (!known[1]) return !isPartLeft(known[0]!, before, copies[2]);
    return (
      isKept(known.map((clip) => clip && lookOf(clip))) && isKept(effects.map((ranges) => ranges.get(id)))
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

/** When a clip plays, as far as nothing else decides that. */
interface Times {
  /** How far it lies behind the clip before it on its track, and what that is and shows. */
  gap: number;
  last: string;
  /** From where to where it shows its content, and how fast. */
  shown: readonly number[];
  /** Whether it is a group, or in one. */
  isGrouped: boolean;
}

function timesBehind(project: Project): ReadonlyMap<string, Times> {
  const clips = byId(project.layers);
  const seconds = projectSeconds(project);
  const times = new Map<string, Times>();
  for (const row of listsBy(project.layers, clipTrackId).values()) {
    let [end, last]: [number | undefined, string] = [undefined, ''];
    for (const clip of row.toSorted((a, b) => clipStart(a) - clipStart(b))) {
      const group = clips.get(clip.groupId!);
      const begin = group ? (group.groupOrigin ?? clipStart(group)) : 0;
      const open = (clipStart(clip) - (end ?? begin)) * (group ? contentRate(group) : 1);
      const [gap, ...shown] = inHundredths([open, ...contentEdges(clip), contentRate(clip)]);
      times.set(clip.id, { gap: gap!, last, shown, isGrouped: group !== undefined || isGroup(clip) });
      [end, last] = [clipEnd(clip, seconds), `${clip.id} ${shown}`];
    }
  }
  return times;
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
