/**
 * What a clip shows, in seconds of its own content: a film's file, what a group holds, or a picture from where it first began.
 * Cuts and trims leave the content where it is; only moves and other speeds change when it plays.
 */
import type { Layer, VideoSettings } from '../records/project.ts';
import { normalizeVideo } from './playback.ts';
import { clipSpan, SAME_TIME, type Span } from './time-span.ts';

export interface ClipContent extends Span {
  /** Seconds of content for one of the timeline. */
  rate: number;
}

/** Whether a clip plays a film or a sound from place to place. */
function plays({ video }: Pick<Layer, 'video'>): boolean {
  return video !== undefined && video.freeze === undefined;
}

/** Whether what a clip shows has no time of its own: a picture, a text, or a film that is held. */
export const isStill = (clip: Pick<Layer, 'group' | 'video'>): boolean => !clip.group && !plays(clip);

/** The part of its content that a clip shows in a project of `seconds`. */
export function clipContent(clip: Layer, seconds: number): ClipContent {
  const { start, end } = clipSpan(clip, seconds);
  const rate = contentRate(clip);
  const from = contentStart(clip);
  return { start: from, end: from + (end - start) * rate, rate };
}

export function contentRate(clip: Layer): number {
  if (clip.group) return clip.groupSpeed ?? 1;
  return plays(clip) ? (clip.video!.speed ?? 1) : 1;
}

/** The second of its content with which a clip begins. */
export function contentStart(clip: Layer): number {
  const { group, groupOrigin, timing, video, partOf } = clip;
  if (group) {
    const start = timing?.start ?? 0;
    return (start - (groupOrigin ?? start)) * contentRate(clip);
  }
  if (video && plays(clip)) {
    return video.reverse ? video.duration - (video.end ?? video.duration) : (video.start ?? 0);
  }
  return partOf?.from ?? 0;
}

/** The second of its file that a film or sound plays at a time. */
export function secondAt({ timing, video }: Pick<Layer, 'timing' | 'video'>, time: number): number {
  const { start, end, speed, reverse } = video!;
  const passed = (time - (timing?.start ?? 0)) * speed;
  return reverse ? end - passed : start + passed;
}

/** When a film or sound comes to a second of its file. */
export function timeAt({ timing, video }: Layer, second: number): number {
  const { start, end, speed, reverse } = video!;
  return (timing?.start ?? 0) + (reverse ? end - second : second - start) / speed;
}

/**
 * How a clip plays its file, and no more of that than the clip has time for: agents may leave out where a film ends in its file. So what was
 * not seen before isn't after an edit, and can still be drawn out.
 */
export function shownVideo(clip: Layer, fps: number): VideoSettings {
  const video = normalizeVideo(clip.video);
  const { start, end, speed, loop, reverse, freeze } = video;
  const last = clip.timing?.end;
  if (last == null || loop || freeze !== undefined) return video;
  const length = (last - (clip.timing?.start ?? 0)) * speed;
  // Clips last whole frames.
  if (end - start < length + speed / fps) return video;
  return { ...video, ...(reverse ? { start: end - length } : { end: start + length }) };
}

/** A clip that is a part of another one, and begins at a second of their content. */
export function partAt(clip: Layer, from: number): NonNullable<Layer['partOf']> {
  return { clip: clip.partOf?.clip ?? clip.id, from };
}

/** Notes that a clip begins with a later second of its content. Films and groups tell that by themselves. */
export function beginLater(clip: Layer, cut: number): void {
  if (isStill(clip) && Math.abs(cut) > SAME_TIME) clip.partOf = partAt(clip, contentStart(clip) + cut);
}
