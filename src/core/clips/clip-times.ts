/** When a clip plays and which part of its content: values that only fit together, so merges never mix two sides of them. */
import { isRecord, roundTo } from '../base/checks.ts';
import type { TimeRange } from '../records/effects.ts';
import type { VideoSettings } from '../records/project.ts';

/** The last step of a path that names a clip's times instead of one of its fields. */
export const TIMES = '$times';

const FIELDS = ['timing', 'motion', 'groupSpeed', 'groupOrigin', 'groupTrimmed', 'partOf'] as const;
const PARTS = ['start', 'end', 'speed', 'freeze'] as const;
/** The fields of `video` among them. */
export const TIME_PARTS: ReadonlySet<string> = new Set(PARTS);

type Fields = Record<string, unknown>;

export type ClipTimes = Partial<Record<(typeof FIELDS)[number], unknown>> & { video?: Fields };

export function timesOf(clip: unknown): ClipTimes | undefined {
  if (!isRecord(clip)) return undefined;
  const times: ClipTimes = { timing: clip.timing };
  for (const field of FIELDS) if (clip[field] !== undefined) times[field] = clip[field];
  const { video } = clip;
  if (isRecord(video)) {
    const { start, end, speed, freeze }: Partial<Record<(typeof PARTS)[number], unknown>> = video;
    times.video = { start, end, speed, freeze };
  }
  return times;
}

/** Changes the clip. */
export function setTimes(clip: Fields, { video, ...times }: ClipTimes): void {
  for (const field of FIELDS) {
    if (times[field] !== undefined) clip[field] = times[field];
    else if (field in clip) delete clip[field];
  }
  if (!video || !isRecord(clip.video)) return;
  for (const part of PARTS) {
    if (video[part] === undefined) delete clip.video[part];
    else clip.video[part] = video[part];
  }
}

/** Times are written in whole ones. */
const MICROSECONDS = 1_000_000;

/** When a clip plays whose document may leave that out: from the beginning, and a film as long as what it shows. */
export function clipTiming(
  { start = 0, end, preRoll }: Partial<TimeRange> = {},
  video: Partial<VideoSettings> | undefined,
): TimeRange {
  let stop = end;
  if (stop === undefined && video?.end !== undefined && !video.loop) {
    stop = roundTo(start + (video.end - (video.start ?? 0)) / (video.speed ?? 1), MICROSECONDS);
  }
  const timing: TimeRange = { start, end: stop ?? null };
  if (preRoll === true) timing.preRoll = true;
  return timing;
}
