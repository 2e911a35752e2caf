/**
 * Two who have worked on different tracks have nothing to do with each other, as long as one of them has moved nothing. Nor has who has only put
 * an intro before the film: all of that makes room once more, whatever has become of it. Long films are merged quickly then.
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
import { isSameDelta } from './joined-times.ts';
import { growToContent } from './settled-tracks.ts';
import { shareLengths, shareOutput } from './shared-places.ts';
import { bothWays, byId, type Sides } from './sides.ts';

/** What both have to see alike. */
const STAGE = ['width', 'height', 'fps', 'fonts', 'scenes'] as const;

/** What one of them may change besides the clips. */
const ALONG: ReadonlySet<string> = new Set([
  ...['layers', 'tracks', 'assets', 'assetFolders', 'fonts', 'luts'],
  ...['durationInFrames', 'output'],
]);

/** Returns nothing where more has to be merged. */
export function mergeApart(sides: Sides): Merged<Project> | undefined {
  const [base, ...others] = sides;
  if (!sides.every(isWhole)) return undefined;
  for (const [side, other] of bothWays(others)) {
    const delay = delayOf(base, side);
    // Where the other side has moved the film, too, it counts whose work comes first.
    if (delayOf(base, other) || !(delay ? isLoose(other) : isInPlace(base, other))) continue;
    if (!STAGE.every((key) => projectEqual(base[key], other[key]))) continue;
    const copies = sides.map((copy) => ({ ...copy })) as unknown as Sides;
    const conflicts: Conflict[] = [];
    shareOutput(copies, conflicts);
    shareLengths(copies);
    const films = copies.map((copy, index) =>
      delay && sides[index] !== side ? laterFilm(copy, delay) : copy,
    ) as unknown as Sides;
    const isApart = delay ? hasOnlyIntro(films[0], side, other, delay) : areOnOtherTracks(base, side, other);
    const merged = isApart ? mergeProject(...films) : undefined;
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

/** Whether all clips of a film still begin where they did, and play as fast. */
function isInPlace({ layers }: Project, side: Project): boolean {
  const now = byId(side.layers);
  return layers.every((clip) => {
    const next = now.get(clip.id);
    return next && clipStart(next) === clipStart(clip) && contentRate(next) === contentRate(clip);
  });
}

/** Whether one side has no new track, which might lie over what the other one has put there. */
function hasKnownTracks({ tracks }: Project, side: Project): boolean {
  const known = byId(tracks);
  return (side.tracks ?? []).every(({ id }) => known.has(id));
}

/** Whether one side has changed nothing but clips and their tracks. */
const hasOnlyClips = (film: Project, side: Project): boolean =>
  Object.keys({ ...film, ...side }).every(
    (key) => ALONG.has(key) || projectEqual(Reflect.get(film, key), Reflect.get(side, key)),
  );

/** The records of a list that one side has changed, as they were and as they are. */
function changedIn<Item extends { id: string }>(before: Item[] = [], now: Item[] = []): Item[] {
  const [old, left] = [byId(before), byId(now)];
  return [
    ...before.filter(({ id }) => !left.has(id)),
    ...now.flatMap((item) => {
      const was = old.get(item.id);
      return projectEqual(was, item) ? [] : was ? [was, item] : item;
    }),
  ];
}

/** Whether one side has only put clips into the seconds before the `film`, of which the other one knows nothing. */
function hasOnlyIntro(film: Project, side: Project, other: Project, delay: number): boolean {
  const [before, theirs, tracks] = [byId(film.layers), byId(other.layers), byId(film.tracks)];
  const isIntro = (clip: Layer) =>
    clipEnd(clip) < delay + SAME_TIME && !before.has(clip.id) && !theirs.has(clip.id) && isAlone(clip);
  const changed = changedIn(film.layers, side.layers);
  return (
    hasOnlyClips(film, side) &&
    changed.every(isIntro) &&
    // Otherwise the film was also moved for its own sake.
    changed.some((clip) => isSameDelta(clipEnd(clip), delay)) &&
    changedIn(film.tracks, side.tracks).every(({ id }) => !tracks.has(id))
  );
}

/** Whether one side has only worked on tracks that the other one has left as they were. What lies behind the film may follow its end. */
function areOnOtherTracks(base: Project, side: Project, other: Project): boolean {
  const end = Math.max(...base.layers.map((clip) => clipEnd(clip)));
  const isFree = (clip: Layer) =>
    isAlone(clip) && !clip.group && !clip.groupId && clipStart(clip) < end - SAME_TIME;
  const clips = hasOnlyClips(base, side) ? changedIn(base.layers, side.layers) : undefined;
  if (!clips?.every(isFree) || !hasKnownTracks(base, other)) return false;
  // Who has moved several may have made room, or closed a gap: then what the other side has put there, or cut off, goes along.
  const areAlone = new Set(clips.map(({ id }) => id)).size < 2 || isInPlace(base, side);
  if (!areAlone) return false;
  const others = changedIn(base.layers, other.layers);
  // Films belong together with their sounds, which lie on tracks of their own.
  if ([clips, others].every((changed) => changed.some(({ video }) => video))) return false;
  const theirs = new Set([
    ...others.map(clipTrackId),
    ...changedIn(base.tracks, other.tracks).map(({ id }) => id),
  ]);
  const own = [...clips.map(clipTrackId), ...changedIn(base.tracks, side.tracks).map(({ id }) => id)];
  return own.every((id) => !theirs.has(id));
}

const isAlone = ({ partOf, transitionIn, followContour }: Layer) =>
  !(partOf || transitionIn || followContour);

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
