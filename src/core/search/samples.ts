/** The moments at which a scene or a group is looked at. */
import { isFiniteNumber, microseconds } from '../base/checks.ts';
import { clipEnd } from '../clips/clips.ts';
import { projectSeconds } from '../clips/time-span.ts';
import type { Project } from '../records/project.ts';
import { isSound, type TimelineTarget } from './targets.ts';

/** However short a target is, it has so many samples if it has as many frames. */
const FEWEST = 4;
/** Where clips and effects begin or end, each stretch of so many seconds has one more sample. */
const BOUNDARY_SECONDS = 0.25;

/** Seconds from the target's origin, ascending. */
export function timelineSampleTimes(
  project: Project,
  target: TimelineTarget,
  samplesPerSecond = 1,
): number[] {
  const { fps } = project;
  const frameOf = (seconds: number) => Math.round(seconds * fps);
  const [first, last, origin] = [frameOf(target.start), frameOf(target.end) - 1, frameOf(target.origin)];
  const step = fps / samplesPerSecond;

  const frames = new Set([first, last]);
  // The grid starts at the origin: a target that is moved keeps its samples.
  for (let k = Math.ceil((first - origin) / step - 1e-9); ; k++) {
    const frame = origin + Math.round(k * step);
    if (frame > last) break;
    frames.add(frame);
  }
  const isNew = (frame: number) => frame >= first && frame <= last && !frames.has(frame);
  const boundaries = boundaryTimes(project, target).flatMap((time) => [frameOf(time) - 1, frameOf(time)]);
  for (const frame of nearestToCentres(boundaries.filter(isNew), origin, fps)) frames.add(frame);

  const length = last - first + 1;
  const least = Math.min(FEWEST, length);
  const chosen =
    frames.size >= least
      ? [...frames].sort((a, b) => a - b)
      : Array.from({ length: least }, (_, index) => first + Math.floor(((index + 0.5) * length) / least));
  return chosen.map((frame) => microseconds((frame - origin) / fps));
}

function boundaryTimes(project: Project, { layers }: TimelineTarget): number[] {
  const seen = layers.filter((layer) => !isSound(layer));
  const ids = new Set<string | undefined>(seen.map(({ id }) => id));
  const lanes = (project.tracks ?? []).flatMap(({ effectTracks = [] }) => effectTracks);
  const ranges = [
    ...seen.flatMap(({ effects = [] }) => effects),
    ...lanes.flatMap(({ effects }) => effects.filter(({ clipId }) => ids.has(clipId))),
  ];
  return [
    ...seen.flatMap((layer) => [layer.timing?.start, clipEnd(layer, projectSeconds(project))]),
    ...ranges.flatMap(({ start, end }) => [start, end]),
  ].filter(isFiniteNumber);
}

/** One frame of each quarter second, so that a sprite or many effects don't cost a picture for every frame. */
function nearestToCentres(frames: readonly number[], origin: number, fps: number): Iterable<number> {
  const width = Math.max(1, fps * BOUNDARY_SECONDS);
  const best = new Map<number, { frame: number; distance: number }>();
  for (const frame of [...frames].sort((a, b) => a - b)) {
    const bucket = Math.floor((frame - origin) / width);
    const distance = Math.abs(frame - origin - (bucket + 0.5) * width);
    if (distance < (best.get(bucket)?.distance ?? Number.POSITIVE_INFINITY)) {
      best.set(bucket, { frame, distance });
    }
  }
  return Array.from(best.values(), ({ frame }) => frame);
}
