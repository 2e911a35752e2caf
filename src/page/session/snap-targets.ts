/** The times that drags on the timeline click onto. */

import { clipSpan, projectSeconds } from '#core/clips/time-span.ts';
import { withDescendants } from '#core/document/group-model.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { clipsInSight } from './selection-sets.ts';

/** The timeline's ends, the playhead, and where each clip that is seen, and each effect range on it, begins and ends if it stays. */
export function snapTargets(
  project: Project,
  playhead: number | null,
  moves: (item: Layer | EffectSegment) => boolean,
): number[] {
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
  return [
    0,
    seconds,
    ...(playhead === null ? [] : [playhead]),
    ...spans.flatMap(({ start, end }) => [start, end]),
  ];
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
