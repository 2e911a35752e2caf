/** The times that drags on the timeline click onto. */
import { withDescendants } from '#core/document/groups/group-model.ts';
import { clipSpan, projectSeconds } from '#core/document/time-span.ts';
import type { Layer, Project } from '#core/document/types.ts';
import type { EffectSegment } from '#core/effects/types.ts';

/** The timeline's ends, the playhead, and where each clip and effect range begins and ends that stays. */
export function snapTargets(
  project: Project,
  playhead: number,
  moves: (item: Layer | EffectSegment) => boolean,
): number[] {
  const seconds = projectSeconds(project);
  const lanes = project.tracks?.flatMap((track) => track.effectTracks ?? []) ?? [];
  const ranges = lanes.flatMap((lane) => lane.effects);
  const spans = [
    ...project.layers.filter((clip) => !moves(clip)).map((clip) => clipSpan(clip, seconds)),
    ...ranges.filter((range) => !moves(range)).map(({ start, end }) => ({ start, end: end ?? seconds })),
  ];
  return [0, seconds, playhead, ...spans.flatMap(({ start, end }) => [start, end])];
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
