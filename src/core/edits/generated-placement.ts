/**
 * Where clips go that the editor makes by itself, such as lights and shapes: to the nearest room on a track where they begin
 * in front of what shows then.
 */

import { newId } from '../base/ids.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { clipKind, clipsByTrack, clipTrackId, trackKind } from '../clips/clips.ts';
import { nameFields } from '../clips/names.ts';
import { besideOthers, clipSpan, leastOverlap, nearestFrame, projectSeconds } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import type { Layer, Project } from '../records/project.ts';
import { outOfTime, type PlacementPlan } from './asset-placement.ts';

export interface GeneratedPlan extends PlacementPlan {
  /** No track had room. */
  newTrack: boolean;
}

export interface GeneratedOptions {
  /** The track to take where several are equally near. */
  preferredTrackId?: string | null;
  /** How long the clip is to last; it is cut to the room there is. */
  seconds?: number;
  /** It begins exactly at the time, if need be on a new track. */
  isDrawnOver?: boolean;
  uid?: (kind: string) => string;
}

/** Whole frames, without the last one. */
type Slot = readonly [start: number, end: number];

export function planGeneratedPlacement(
  project: Project,
  clip: Layer,
  time: number,
  { preferredTrackId, seconds = 3, isDrawnOver = false, uid = newId }: GeneratedOptions = {},
): GeneratedPlan {
  const { fps, output = { start: 0, end: projectSeconds(project) } } = project;
  const last = Math.floor(MAX_SECONDS * fps);
  const at = Math.min(last - 1, Math.max(0, nearestFrame(time, fps)));
  const span = Math.max(1, Math.round(seconds * fps));
  if (!Number.isSafeInteger(at) || !Number.isFinite(span) || seconds <= 0) throw new Error(outOfTime());

  const shown: Slot = [nearestFrame(output.start, fps), nearestFrame(output.end, fps)];
  const bounds: Slot = at >= shown[0] && at < shown[1] ? shown : [0, last];
  const isCovered = createCoverTest(project, output.end);
  const best = tracksWithRoom(project)
    .flatMap(({ id, clips }, position) =>
      freeSlots(takenFrames(clips, fps, output.end), bounds).map((slot) => ({
        trackId: id,
        range: rangeWithin(slot, at, span),
        order: [contains(slot, at) ? 0 : 1, distance(slot, at), id === preferredTrackId ? 0 : 1, position],
      })),
    )
    .sort((a, b) => firstDifference(a.order, b.order))
    .find(({ trackId, range: [start] }) => (start === at || !isDrawnOver) && !isCovered(trackId, start));

  const tracks = [...(project.tracks ?? [])];
  const trackId = best?.trackId ?? uid('track');
  if (!best) tracks.push({ id: trackId, ...nameFields(clip), effectTracks: [] });
  const [start, end] = best?.range ?? [at, Math.min(bounds[1], at + span)];
  const others = project.layers
    .filter((other) => clipTrackId(other) === trackId)
    .map((other) => clipSpan(other, output.end));
  const timing = besideOthers({ start: start / fps, end: end / fps }, others, leastOverlap(project));
  const placed = { ...clip, trackId, timing };
  return { layers: [placed], tracks, selectedId: clip.id, newTrack: !best };
}

/** Visible tracks outside of groups for pictures and films, the frontmost first. */
function tracksWithRoom({ tracks = [], layers }: Project): { id: string; clips: readonly Layer[] }[] {
  const clipsOf = clipsByTrack(layers);
  return tracks.toReversed().flatMap((track) => {
    const clips = clipsOf.get(track.id) ?? [];
    const fits =
      track.visible !== false &&
      !track.groupId &&
      trackKind(track, clips) === 'media' &&
      !clips.some((clip) => isGroup(clip) || clip.groupId);
    return fits ? [{ id: track.id, clips }] : [];
  });
}

/** A test whether something outside of groups shows at a frame, on a track or in front of it. */
function createCoverTest({ tracks = [], layers, fps }: Project, openEnd: number) {
  const clipsOf = clipsByTrack(layers);
  const shown = tracks.map(({ id, visible, groupId }) => {
    const clips = visible === false || groupId ? [] : (clipsOf.get(id) ?? []);
    const seen = clips.filter((clip) => clip.visible !== false && clipKind(clip) === 'media');
    return takenFrames(seen, fps, openEnd);
  });
  return (trackId: string, at: number): boolean => {
    const inFront = shown.slice(tracks.findIndex(({ id }) => id === trackId));
    return inFront.some((taken) => taken.some((frames) => contains(frames, at)));
  };
}

function takenFrames(clips: readonly Layer[], fps: number, openEnd: number): Slot[] {
  return clips.map((clip) => {
    const { start, end } = clipSpan(clip, openEnd);
    return [nearestFrame(start, fps), nearestFrame(end, fps)];
  });
}

function freeSlots(taken: readonly Slot[], [first, last]: Slot): Slot[] {
  const slots: Slot[] = [];
  let free = first;
  for (const [start, end] of taken.toSorted((a, b) => a[0] - b[0])) {
    if (Math.min(start, last) > free) slots.push([free, Math.min(start, last)]);
    free = Math.max(free, end);
  }
  if (last > free) slots.push([free, last]);
  return slots;
}

function contains([start, end]: Slot, at: number): boolean {
  return at >= start && at < end;
}

function distance([start, end]: Slot, at: number): number {
  return contains([start, end], at) ? 0 : Math.min(Math.abs(at - start), Math.abs(at - end));
}

/** As near to a frame as a slot allows. */
function rangeWithin([start, end]: Slot, at: number, span: number): Slot {
  const latest = Math.max(start, end - Math.min(span, end - start));
  const from = at < start ? start : at < end ? at : latest;
  return [from, Math.min(end, from + span)];
}

function firstDifference(a: readonly number[], b: readonly number[]): number {
  return a.map((value, place) => value - b[place]!).find((difference) => difference !== 0) ?? 0;
}
