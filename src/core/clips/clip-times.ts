/** When a clip plays and which part of its content: values that only fit together, so merges never mix two sides of them. */
import { isRecord } from '../base/checks.ts';

/** The last step of a path that names a clip's times instead of one of its fields. */
export const TIMES = '$times';

const FIELDS = ['timing', 'motion', 'groupSpeed', 'groupOrigin', 'groupTrimmed', 'partOf'] as const;
const PARTS = ['start', 'end', 'speed'] as const;
/** The fields of `video` among them. */
export const TIME_PARTS: ReadonlySet<string> = new Set(PARTS);

type Fields = Record<string, unknown>;

export type ClipTimes = Partial<Record<(typeof FIELDS)[number], unknown>> & { video?: Fields };

export function timesOf(clip: unknown): ClipTimes | undefined {
  if (!isRecord(clip)) return undefined;
  const times: ClipTimes = { timing: clip.timing };
  for (const field of FIELDS) if (clip[field] !== undefined) times[field] = clip[field];
  const { video } = clip;
  if (isRecord(video)) times.video = Object.fromEntries(PARTS.map((part) => [part, video[part]]));
  return times;
}

/** Changes the clip. */
export function setTimes(clip: Fields, { video, ...times }: ClipTimes): void {
  for (const field of FIELDS) {
    if (times[field] === undefined) delete clip[field];
    else clip[field] = times[field];
  }
  if (!video || !isRecord(clip.video)) return;
  for (const part of PARTS) {
    if (video[part] === undefined) delete clip.video[part];
    else clip.video[part] = video[part];
  }
}
