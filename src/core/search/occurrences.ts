/** Where on the timeline a still of a clip's source is seen. */
import { clamp, microseconds, roundTo } from '../base/checks.ts';
import { normalizeVideo, videoSample } from '../clips/playback.ts';
import type { Layer, Project } from '../records/project.ts';
import { videoStillTimes } from './stills.ts';
import { visibleInterval } from './targets.ts';

/** Seconds of the main timeline; `from` is when the still appears. */
export interface Occurrence {
  from: number;
  to: number;
}

/** Stills have times of whole milliseconds. */
const SAME_STILL = 0.00051;
const SAME_MOMENT = 1e-6;
/** A loop of one frame would be seen hundreds of thousands of times an hour. */
export const MAX_PASSES = 100_000;

/** The source times of the stills that stand for a clip; null for a picture, which has no time. */
export function clipSourceTimes(project: Project, clip: Layer): (number | null)[] {
  const { video } = clip;
  if (!video) return [null];
  const shown = visibleInterval(project, clip);
  if (!shown) return [];
  const isSeen = (time: number) => sourceOccurrences(project, clip, time).length > 0;
  const times = videoStillTimes(video.duration, video).filter(isSeen);
  if (times.length) return times;
  const middle = (shown.start + shown.end) / 2;
  const { time } = videoSample((middle - shown.clipStart) * project.fps, project.fps, video);
  return [roundTo(time, 1000)].filter(isSeen);
}

export function sourceOccurrences(project: Project, clip: Layer, sourceTime: number | null): Occurrence[] {
  const shown = visibleInterval(project, clip);
  if (!shown) return [];
  const { start, end, clipStart } = shown;
  const whole = [{ from: start, to: end }];
  if (sourceTime === null || !clip.video) return whole;

  const { fps } = project;
  const video = normalizeVideo(clip.video);
  const { startFrame, endFrame, clipFrames } = videoSample(0, fps, video);
  const isAt = (frame: number) => Math.abs(videoSample(frame, fps, video).time - sourceTime) <= SAME_STILL;
  if (video.freeze !== undefined) return isAt(0) ? whole : [];
  if (sourceTime < video.start - SAME_STILL || sourceTime >= video.end) return [];
  const lastFrame = (clipFrames - 1) / fps;
  if (!video.loop && isAt(clipFrames - 1)) {
    // The last frame stays until the clip ends.
    const from = Math.max(start, clipStart + lastFrame);
    return from < end ? [{ from: microseconds(from), to: microseconds(end) }] : [];
  }
  const passed = video.reverse ? (endFrame - 1) / fps - sourceTime : sourceTime - startFrame / fps;
  // The next pass begins right behind the last frame.
  const first = clipStart + clamp(passed / video.speed, 0, lastFrame);
  const period = clipFrames / fps;
  const skipped = Math.max(0, Math.ceil((start - first) / period - SAME_MOMENT));
  const found: Occurrence[] = [];
  for (let pass = skipped; found.length < MAX_PASSES; pass++) {
    const from = first + pass * period;
    if (from >= end - SAME_MOMENT || (pass > 0 && !video.loop)) break;
    found.push({ from: microseconds(from), to: microseconds(Math.min(end, from + 1 / fps)) });
  }
  return found;
}
