/** When a clip plays and which part of its film: values that only fit together, so merges never mix two sides of them. */
import { isRecord } from '../base/checks.ts';

/** The last step of a path that names a clip's times instead of one of its fields. */
export const TIMES = '$times';

const PARTS = ['start', 'end', 'speed'] as const;
/** The fields of `video` among them. */
export const TIME_PARTS: ReadonlySet<string> = new Set(PARTS);

type Fields = Record<string, unknown>;

export interface ClipTimes {
  timing?: unknown;
  motion?: unknown;
  video?: Fields;
}

export function timesOf(clip: unknown): ClipTimes | undefined {
  if (!isRecord(clip)) return undefined;
  const { timing, motion, video } = clip;
  const times = { timing, ...(motion !== undefined && { motion }) };
  if (!isRecord(video)) return times;
  return { ...times, video: Object.fromEntries(PARTS.map((part) => [part, video[part]])) };
}

/** Changes the clip. */
export function setTimes(clip: Fields, { timing, motion, video }: ClipTimes): void {
  for (const [field, value] of Object.entries({ timing, motion })) {
    if (value === undefined) delete clip[field];
    else clip[field] = value;
  }
  if (!video || !isRecord(clip.video)) return;
  for (const part of PARTS) {
    if (video[part] === undefined) delete clip.video[part];
    else clip.video[part] = video[part];
  }
}
