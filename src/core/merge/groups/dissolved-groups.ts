/**
 * Who dissolves a group leaves its clips where they are. So it is dissolved in all copies: then what the other side has put into it, or
 * moved with it, lies outside as the rest does.
 */
import { DEFAULT_CANVAS } from '../../clips/canvas.ts';
import { setTimes } from '../../clips/clip-times.ts';
import { clipStart } from '../../clips/clips.ts';
import { isGroup } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import { dissolveGroup } from '../../edits/groups/group-levels.ts';
import type { Layer, Placement, Project, Track } from '../../records/project.ts';
import { familyOf } from '../cuts/cuts-since.ts';
import { movedTo } from '../given-times.ts';
import { deltaOf, isSameDelta, timesIn } from '../joined-times.ts';
import { SLACK } from '../places/film-places.ts';
import { bothWays, byId, clipsById, lanesOf, type Sides } from '../sides.ts';

/** Returns the groups of which it is known where they were until somebody has dissolved them. */
export function shareDissolved([base, ...sides]: Sides): DissolvedGroup[] {
  const known = clipsById(sides);
  const isGone = ({ id }: Layer) => known.some((clips) => !clips.has(id));
  const dissolved: DissolvedGroup[] = [];
  for (const group of base.layers.filter((clip) => isGroup(clip) && isGone(clip))) {
    for (const [side, other] of bothWays(sides)) {
      if (!isDissolved(group, base, [side, other]) || !isLeft(group, base, other)) continue;
      const whole = wholeIn(group, base, [side, other]);
      if (whole) dissolved.push(whole);
      dissolveIn([other, base], group.id);
    }
  }
  return dissolved;
}

/** The records of a group in some copies, with the clips that it holds there. */
export type DissolvedGroup = ReadonlyMap<Project, { group: Layer; members: ReadonlySet<string> }>;

/** A group outside of others that one side has dissolved, as it was there before that, if its clips tell where. */
function wholeIn(
  group: Layer,
  base: Project,
  [side, other]: readonly [Project, Project],
): DissolvedGroup | undefined {
  const membersIn = ({ layers }: Project) =>
    new Set(layers.flatMap(({ id, groupId }) => (groupId === group.id ? id : [])));
  const members = membersIn(base);
  const [before, now, theirs] = clipsById([base, side, other]);
  const left = [...members].flatMap((id): [Layer, Layer][] => {
    const clip = now.get(id);
    return clip ? [[before.get(id)!, clip]] : [];
  });
  const deltas = left.map(([was, is]) => deltaOf(timesIn(was, base), timesIn(is, side)));
  // Where something has stayed, only the others have moved.
  const delta = deltas.includes(0) ? 0 : (deltas[0] ?? 0);
  const own = theirs.get(group.id);
  const isTold = !delta || deltas.every((one) => isSameDelta(one, delta));
  /** What was put into another group has a place of its own. */
  const isElsewhere = (clip: Layer) => members.has(clip.id) && clip.groupId !== undefined;
  /** What was put between the beginning of the group and its clips has moved those once they lay outside. */
  const isBetween = (clip: Layer) =>
    !before.has(clip.id) &&
    clipStart(clip) > clipStart(group) + SLACK &&
    left.some(([was], index) => deltas[index]! > 0 && clipStart(was) > clipStart(clip) - SLACK);
  const isOther = (clip: Layer) => isElsewhere(clip) || isBetween(clip);
  if (group.groupId || !own || !isTold || side.layers.some(isOther)) return undefined;
  const moved = { ...group, ...movedTo(group, clipStart(group) + delta) };
  return new Map([
    [base, { group: { ...group }, members }],
    [side, { group: moved, members }],
    [other, { group: { ...own }, members: membersIn(other) }],
  ]);
}

/** Lets groups that are dissolved be there for a while. */
export function asGroups<T>(dissolved: readonly DissolvedGroup[], act: () => T): T {
  const held: Layer[] = [];
  for (const [project, { group, members }] of dissolved.flatMap((copies) => [...copies])) {
    for (const clip of project.layers) {
      if (!members.has(clip.id)) continue;
      clip.groupId = group.id;
      held.push(clip);
    }
    project.layers = [...project.layers, group];
  }
  const found = act();
  const groups = new Set(dissolved.flatMap((copies) => [...copies.values()].map(({ group }) => group)));
  for (const project of new Set(dissolved.flatMap((copies) => [...copies.keys()])))
    project.layers = project.layers.filter((clip) => !groups.has(clip));
  for (const clip of held) clip.groupId = undefined;
  return found;
}

const partsOf = ({ layers }: Project, id: string) =>
  layers.filter((clip) => clip.id === id || familyOf(clip) === id);

/** Whoever has deleted a group with clips that the other one has taken out of it has not dissolved it. */
function isDissolved({ id }: Layer, base: Project, [side, other]: readonly [Project, Project]): boolean {
  const [before, now, theirs] = clipsById([base, side, other]);
  // Of a group that was cut before, each half can be dissolved by itself.
  if (now.has(id) || partsOf(side, id).some((part) => !before.has(part.id))) return false;
  const members = base.layers.filter(({ groupId }) => groupId === id);
  const isSaved = (clip: Layer) => !now.has(clip.id) && (theirs.get(clip.id) ?? clip).groupId !== id;
  // Of one that shows nothing its tracks are left.
  const tracks = byId(side.tracks);
  const isOutside = (track: Track) =>
    track.groupId === id && tracks.has(track.id) && tracks.get(track.id)!.groupId !== id;
  const isLeft = members.some((clip) => now.has(clip.id)) || base.tracks?.some(isOutside);
  return isLeft === true && !members.some(isSaved);
}

/**
 * Whether one side has at most moved a group with its effects, also on the canvas. Whoever has given it another speed or look may still want
 * it.
 */
function isLeft({ id }: Layer, base: Project, side: Project): boolean {
  const [was, is] = [base, side].map((project) => [
    partsOf(project, id).map((group) => unmoved(group, project)),
    lanesOf(project).flatMap(({ effects }) =>
      effects.flatMap(({ start: _, end: __, ...range }) => (range.clipId === id ? range : [])),
    ),
  ]);
  return projectEqual(was, is);
}

function unmoved(group: Layer, { layers }: Project): object {
  const copy = { ...group, placement: null };
  const { groupId, groupSpeed = 1, groupTrimmed } = group;
  // It gets faster with a group around it, too.
  const around = layers.find(({ id }) => id === groupId);
  setTimes(copy as never, { groupSpeed: groupSpeed / (around?.groupSpeed ?? 1), groupTrimmed });
  return copy;
}

function dissolveIn(projects: readonly Project[], id: string): void {
  const before = projects.map((project) => ({ ...project }));
  try {
    for (const project of projects) {
      const unseen = placeUnseen(project, id);
      dissolveGroup(project, id);
      for (const clip of project.layers) {
        if (!unseen.has(clip.id)) continue;
        Reflect.deleteProperty(clip, 'dimensions');
        // A text has another usual place.
        if (projectEqual(clip.placement, USUAL_PLACE)) clip.placement = unseen.get(clip.id)!;
      }
    }
  } catch {
    // A clip would lie too far outside, or be too small.
    for (const [index, project] of projects.entries()) Object.assign(project, before[index]);
  }
}

const USUAL_PLACE: Placement = { x: 0, y: 0, scale: 1 };

/**
 * Gives clips of a group their usual place where an agent has just added their files: the editor will see only later how large those are.
 * Returns the places that they had.
 */
function placeUnseen(project: Project, groupId: string): ReadonlyMap<string, Placement | undefined> {
  const { width = DEFAULT_CANVAS.width, height = DEFAULT_CANVAS.height } = project;
  const unseen = new Map<string, Placement | undefined>();
  project.layers = project.layers.map((clip) => {
    if (clip.groupId !== groupId || clip.dimensions) return clip;
    unseen.set(clip.id, clip.placement);
    return { ...clip, placement: clip.placement ?? USUAL_PLACE, dimensions: { width, height } };
  });
  return unseen;
}
