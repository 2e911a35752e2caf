/**
 * The sounds of a timeline in windows of their sources. The windows lie on one grid for each file, so that clips of
 * the same file share them.
 */
import { roundTo } from '../base/checks.ts';
import { withProjectIndex } from '../clips/project-index.ts';
import type { Span } from '../clips/time-span.ts';
import { audibleClips, clipPlacement } from '../mix/clip-sound.ts';
import type { Layer, Project } from '../records/project.ts';
import { MAX_PASSES } from './occurrences.ts';
import { withinGroups } from './targets.ts';

/** Samples a second of what the model hears. */
export const AUDIO_RATE = 16_000;
/** Seconds of a window, and from one to the next. */
export const AUDIO_WINDOW = 10;
export const AUDIO_STEP = 5;

/** A stretch of a source, in its own seconds. */
export interface SourceSpan {
  from: number;
  to: number;
}

/** One pass of a clip's source: when it is heard on the main timeline, and what. */
export interface AudioRegion extends Span, SourceSpan {
  clip: Layer;
  speed: number;
}

const ROUNDING = 1e-9;
const wholeSamples = (seconds: number) => roundTo(seconds, AUDIO_RATE);

export function audioTimelineRegions(project: Project): AudioRegion[] {
  return withProjectIndex(() => audibleClips(project).flatMap((clip) => clipRegions(project, clip)));
}

function clipRegions(project: Project, clip: Layer): AudioRegion[] {
  const { fps } = project;
  const placement = clipPlacement(clip, project, fps);
  const { source, speed, loop } = placement;
  const audible = withinGroups(project, clip, placement);
  const [start, period] = [placement.start / fps, placement.period / fps];
  const [left, right] = [audible.start / fps, audible.end / fps];
  if (!(period > 0) || right <= left) return [];

  const skipped = Math.max(0, Math.floor((left - start) / period + ROUNDING));
  const passes = Math.ceil((right - start) / period - ROUNDING) - skipped;
  if (loop && passes > MAX_PASSES) throw new Error('Too many repeated audio intervals');
  const regions: AudioRegion[] = [];
  for (let pass = skipped; pass < skipped + passes && (loop || pass === 0); pass++) {
    const base = start + pass * period;
    const [from, to] = [Math.max(left, base), Math.min(right, base + period)];
    if (to <= from) continue;
    regions.push({
      ...{ clip, speed, start: from, end: to },
      from: wholeSamples(source.start + (from - base) * speed),
      to: wholeSamples(Math.min(source.start + source.length, source.start + (to - base) * speed)),
    });
  }
  return regions;
}

export function audioSampleWindows({ from, to }: SourceSpan): SourceSpan[] {
  const windows: SourceSpan[] = [];
  for (let at = Math.floor(from / AUDIO_STEP) * AUDIO_STEP; at < to - ROUNDING; at += AUDIO_STEP) {
    const window = {
      from: wholeSamples(Math.max(from, at)),
      to: wholeSamples(Math.min(to, at + AUDIO_WINDOW)),
    };
    if (window.to > window.from) windows.push(window);
  }
  return windows;
}

/** When a window of a clip's source is heard, and which part of it each time. */
export function audioOccurrences(
  regions: readonly AudioRegion[],
  clipId: string,
  window: SourceSpan,
): (Span & SourceSpan & { speed: number })[] {
  return regions.flatMap((region) => {
    const [from, to] = [Math.max(region.from, window.from), Math.min(region.to, window.to)];
    if (region.clip.id !== clipId || to <= from) return [];
    const { speed } = region;
    const at = (source: number) => region.start + (source - region.from) / speed;
    return [{ from, to, speed, start: at(from), end: Math.min(region.end, at(to)) }];
  });
}
