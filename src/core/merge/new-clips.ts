/**
 * Who has only put new clips over the film, or before it, where all of it makes room, has done nothing else to it. That is done again in the
 * other side's film, whatever has become of it there. Nothing follows from that, so long films are merged quickly.
 */
import { microseconds } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { contentRate } from '../clips/content.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import { type Merged, mergeProject, projectEqual } from '../document/project-merge.ts';
import { inTrackOrder } from '../document/track-order.ts';
import { shiftClips } from '../edits/ripple.ts';
import type { Conflict, Layer, Project } from '../records/project.ts';
import { growToContent } from './settled-tracks.ts';
import { shareLengths, shareOutput } from './shared-places.ts';
import { bothWays, byId, type Sides } from './sides.ts';

/** What clips are made for besides the film. */
const STAGE = ['width', 'height', 'fps', 'fonts', 'scenes'] as const;

/** What may come with them. */
const ALONG: ReadonlySet<string> = new Set([
  ...['assets', 'assetFolders', 'fonts', 'luts'],
  ...['durationInFrames', 'output'],
]);

/** Returns nothing where anything else has to be merged. */
export function mergeNewClips(sides: Sides): Merged<Project> | undefined {
  const [base, ...others] = sides;
  if (!sides.every(isWhole)) return undefined;
  for (const [side, other] of bothWays(others)) {
    const delay = delayOf(base, side);
    // Where the other side has moved the film, too, it counts whose work comes first.
    if (delayOf(base, other) || !(delay ? isLoose(other) : isInPlace(base, other))) continue;
    if (!STAGE.every((key) => projectEqual(base[key], other[key]))) continue;
    if (!areApart(base, side, other, delay)) continue;
    const copies = sides.map((copy) => ({ ...copy })) as unknown as Sides;
    const conflicts: Conflict[] = [];
    shareOutput(copies, conflicts);
    shareLengths(copies);
    const films = copies.map((copy, index) =>
      delay && sides[index] !== side ? laterFilm(copy, delay) : copy,
    ) as unknown as Sides;
    const merged = isLeft(films[0], side) ? mergeProject(...films) : undefined;
    if (!merged || merged.conflicts.length) continue;
    const { project } = merged;
    if (project.tracks) project.layers = inTrackOrder(project.layers, project.tracks);
    growToContent(project);
    return { project, conflicts };
  }
  return undefined;
}

/** Whether a document says how long all of it is. */
const isWhole = ({ fps, durationInFrames, layers }: Project): boolean =>
  Boolean(fps && durationInFrames) &&
  layers.every(({ timing }) => timing?.start !== undefined && timing.end !== undefined);

/** How much later the film begins on one side where something else does so now, in seconds. */
function delayOf(base: Project, side: Project): number {
  const first = base.layers.find(({ groupId }) => !groupId);
  const now = first && side.layers.find(({ id }) => id === first.id);
  const delay = now ? microseconds(clipStart(now) - clipStart(first)) : 0;
  if (delay < SAME_TIME) return 0;
  const known = byId(base.layers);
  return side.layers.some((clip) => clipStart(clip) < SAME_TIME && !known.has(clip.id)) ? delay : 0;
}

/** Whether clips can move without leaving their scenes. */
const isLoose = ({ layers }: Project): boolean => layers.every(({ sceneId }) => !sceneId);

/** Whether all clips of a film still begin where they did, and play as fast, and no new track lies over them. */
function isInPlace({ layers, tracks }: Project, side: Project): boolean {
  const [now, known] = [byId(side.layers), byId(tracks)];
  const isThere = (clip: Layer) => {
    const next = now.get(clip.id);
    return next && clipStart(next) === clipStart(clip) && contentRate(next) === contentRate(clip);
  };
  return layers.every(isThere) && (side.tracks ?? []).every(({ id }) => known.has(id));
}

/**
 * Whether all new clips of one side lie in the seconds by which the film begins later, or over the film on tracks of their own, and the other
 * side knows nothing of them.
 */
function areApart({ layers, tracks }: Project, side: Project, other: Project, delay: number): boolean {
  const [before, theirs, known] = [byId(layers), byId(other.layers), byId(tracks)];
  const end = Math.max(...layers.map((clip) => clipEnd(clip)));
  const isOver = (clip: Layer) =>
    !clip.groupId && !known.has(clipTrackId(clip)) && clipStart(clip) < end - SAME_TIME;
  return side.layers.every(
    (clip) =>
      before.has(clip.id) ||
      ((delay ? clipEnd(clip) < delay + SAME_TIME : isOver(clip)) &&
        !theirs.has(clip.id) &&
        !(clip.partOf || clip.transitionIn || clip.followContour)),
  );
}

/** Whether one side has done nothing to the film but put clips into it. */
function isLeft(film: Project, side: Project): boolean {
  const [clips, tracks] = [byId(film.layers), byId(film.tracks)];
  const rest = {
    ...side,
    layers: side.layers.filter(({ id }) => clips.has(id)),
    tracks: side.tracks?.filter(({ id }) => tracks.has(id)),
  };
  return Object.keys({ ...film, ...rest }).every(
    (key) => ALONG.has(key) || projectEqual(Reflect.get(film, key), Reflect.get(rest, key)),
  );
}

/** A copy in which all clips play later. */
function laterFilm(project: Project, delta: number): Project {
  const copy = clone(project);
  const clips = copy.layers.filter(({ groupId }) => !groupId);
  shiftClips(
    copy,
    clips.map((clip) => ({ clip, delta })),
  );
  return copy;
}
