/** What a number typed for the start or the length of a clip or an effect makes of its range. */
import { clipTrackId, fitClipRange } from '#core/clips/clips.ts';
import { constrainLaneRange } from '#core/effects/lane-room.ts';
import { normalizeTimeRange } from '#core/effects/time-range.ts';
import type { EffectSegment, EffectTrack, TimeRange } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';

export type RangeField = 'start' | 'length';

/** The clip's new range, fitted into the gap in which `origin` lies. Null for a number that makes no range. */
export function typedClipRange(
  project: Project,
  clip: Layer,
  origin: TimeRange,
  field: RangeField,
  seconds: number,
): TimeRange | null {
  const { layers, fps, durationInFrames } = project;
  const start = field === 'start' ? Math.max(0, seconds) : origin.start;
  const length = field === 'length' ? seconds : origin.end === null ? null : origin.end - origin.start;
  const others = layers.filter(
    (other) => other.id !== clip.id && other.timing && clipTrackId(other) === clipTrackId(clip),
  );
  const wanted = { start, end: length === null ? null : start + length };
  const mode = field === 'start' ? 'move' : 'end';
  const range = fitClipRange(wanted, { timing: origin }, others, durationInFrames / fps, fps, mode);
  return isRange(range) ? range : null;
}

function isRange(range: TimeRange): boolean {
  try {
    normalizeTimeRange(range);
    return true;
  } catch {
    // An unfinished number.
    return false;
  }
}

/** The effect's new range, inside its clip and between its neighbours. `origin` is the range before the typing. */
export function typedEffectRange(
  project: Project,
  clip: Layer,
  lane: EffectTrack,
  origin: EffectSegment,
  field: RangeField,
  seconds: number,
): { start: number; end: number } | null {
  const total = project.durationInFrames / project.fps;
  const end = origin.end ?? total;
  // An exit stays at the clip's end: both fields move its start.
  const isExit = origin.effect.preset === 'exit';
  const wanted = isExit
    ? { start: field === 'start' ? seconds : end - seconds, end }
    : field === 'start'
      ? { start: seconds, end: seconds + end - origin.start }
      : { start: origin.start, end: origin.start + seconds };
  const edge = isExit ? 'start' : field === 'start' ? 'move' : 'end';
  const checked = { ...wanted, start: Math.max(0, wanted.start) };
  if (!isRange(checked)) return null;
  return constrainLaneRange(checked, clip, lane, origin, total, project.fps, edge);
}

/** The range drawn out to the clip's end, or as far as the next range on the lane allows. */
export function rangeToEnd(
  project: Project,
  clip: Layer,
  lane: EffectTrack,
  range: EffectSegment,
  end: number,
): { start: number; end: number } | null {
  const total = project.durationInFrames / project.fps;
  const next = lane.effects
    .filter((other) => other.id !== range.id && other.start > range.start)
    .reduce((first, other) => Math.min(first, other.start), range.end ?? total);
  const before = { ...range, end: next };
  return constrainLaneRange({ start: range.start, end }, clip, lane, before, total, project.fps, 'end');
}
