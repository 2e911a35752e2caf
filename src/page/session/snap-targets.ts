/** The times that drags on the timeline click onto. */

import { clipTrackId } from '#core/clips/clips.ts';
import { clipSpan, leastOverlap, nearestFrame, projectSeconds } from '#core/clips/time-span.ts';
import { withDescendants } from '#core/document/group-model.ts';
import { occupiedTime, overlapEnd } from '#core/edits/occupied-time.ts';
import type { EffectSegment, TimeRange } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { clipsInSight } from './selection-sets.ts';
import { playheadTime } from './session.ts';

interface Moved {
  moves: (item: Layer | EffectSegment) => boolean;
  /** The range that the hand holds, as it was at the press. */
  held?: Readonly<TimeRange> | undefined;
  playhead?: number;
}

/** The timeline's ends, the playhead, and where each clip that is seen, and each effect range on it, begins and ends if it stays. */
export function snapTargets(project: Project, { moves, held, playhead = playheadTime() }: Moved): number[] {
  const seconds = projectSeconds(project);
  const lanes = project.tracks?.flatMap((track) => track.effectTracks ?? []) ?? [];
  const seen = new Set(clipsInSight().map((clip) => clip.id));
  const clips = project.layers.filter((clip) => seen.has(clip.id) && !moves(clip));
  const ranges = lanes
    .flatMap((lane) => lane.effects)
    .filter((range) => (!range.clipId || seen.has(range.clipId)) && !moves(range));
  const spans = [
    ...clips.map((clip) => clipSpan(clip, seconds)),
    ...ranges.map(({ start, end }) => ({ start, end: end ?? seconds })),
  ];
  const edges = [0, seconds, ...spans.flatMap(({ start, end }) => [start, end])];
  // Short ways would lead nowhere if what is held clicked onto its own place.
  const known = held ? [...edges, held.start, held.end ?? seconds] : edges;
  return showsEdge(known, playhead, project.fps) ? edges : [...edges, playhead];
}

/** Those on which something could begin or end on a track. Within a clip there it would be refused, though an edge of that is near. */
export function freeTargets(
  project: Project,
  targets: readonly number[],
  trackId: string | null | undefined,
): readonly number[] {
  const clips = project.layers.filter((clip) => clipTrackId(clip) === trackId);
  const taken = occupiedTime(clips.map((clip) => clipSpan(clip, projectSeconds(project))));
  const least = leastOverlap(project);
  return targets.filter((time) => overlapEnd(taken, { start: time, end: time }, least) === null);
}

/** Whether the playhead only shows the first or last frame beside an edge, as after a trim. It marks no time of its own then. */
function showsEdge(edges: readonly number[], playhead: number, fps: number): boolean {
  const shown = nearestFrame(playhead, fps);
  return edges.some((edge) => [shown, shown + 1].includes(nearestFrame(edge, fps)));
}

/** What moves when these clips do: their effect ranges, and what is inside of groups. */
export function movesWith(
  project: Project,
  clips: readonly Layer[],
): (item: Layer | EffectSegment) => boolean {
  const ids = withDescendants(
    project,
    clips.map((clip) => clip.id),
  );
  return (item) => ids.has('placement' in item ? item.id : (item.clipId ?? ''));
}
