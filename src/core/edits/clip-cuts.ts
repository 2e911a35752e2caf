/** Cutting clips: splitting them in two and trimming their edges. */

import { clone } from '../base/clone.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { contentRate, contentStart, partAt, secondAt, shownVideo } from '../clips/content.ts';
import { derivedName, withName } from '../clips/names.ts';
import { normalizeVideo, passSeconds, soundSeconds } from '../clips/playback.ts';
import {
  clipSpan,
  frameTime,
  inFrames,
  isCutBy,
  leavesFrames,
  nearestFrame,
  SAME_TIME,
  timeRange,
} from '../clips/time-span.ts';
import { t } from '../language/i18n.ts';
import type { Effect } from '../records/effects.ts';
import type { NameFields } from '../records/names.ts';
import type { Layer, VideoSettings } from '../records/project.ts';
import { fadeAt } from '../sound/audio-dsp.ts';
import { movedCurves, sliceKeys } from './cut-curves.ts';

/** What is left of a fade whose outer part, of so many seconds, is cut off; nothing when all of it is. */
function cutFade(length = 0, from = 0, cutOff = 0): { length: number; from: number } | undefined {
  if (cutOff <= SAME_TIME) return length ? { length, from } : undefined;
  if (cutOff >= length - SAME_TIME) return undefined;
  return { length: length - cutOff, from: fadeAt(cutOff / length, from) };
}

/** The playback record of a part of a clip that is `length` seconds long. */
export function sliceSound(video: VideoSettings, from: number, to: number, length: number): VideoSettings {
  // Ducking is derived again from the editor's ducking ranges.
  const { volumeKeys, pitchKeys, fadeIn, fadeOut, fadeFrom, fadeTo, duck: _, ...part } = video;
  const [start, end] = [cutFade(fadeIn, fadeFrom, from), cutFade(fadeOut, fadeTo, length - to)];
  return {
    ...part,
    ...(start && { fadeIn: start.length, ...(start.from && { fadeFrom: start.from }) }),
    ...(end && { fadeOut: end.length, ...(end.from && { fadeTo: end.from }) }),
    ...(volumeKeys?.length && { volumeKeys: sliceKeys(volumeKeys, from, to, 'volume') }),
    ...(pitchKeys?.length && { pitchKeys: sliceKeys(pitchKeys, from, to, 'pitch') }),
  };
}

/**
 * How much of its source a clip keeps at least, in seconds: behind the end of it a clip shows the last picture. One frame of
 * a slowed clip plays less than a picture.
 */
function leastSource({ start, end, speed, fps }: VideoSettings, projectFps: number): number {
  return Math.min(1 / fps, speed / projectFps, end - start);
}

/**
 * The part of a source that plays from `from` to `to` seconds after the clip's start. Behind its end a clip goes on showing the
 * picture of the last frame that has begun before: a part from there on begins with that frame.
 */
function sliceSource(
  video: VideoSettings,
  from: number,
  to: number,
  fps: number,
): Pick<VideoSettings, 'start' | 'end'> {
  const { start, end, speed } = video;
  const last = Math.max(0, Math.ceil(inFrames(passSeconds(video), fps)) - 1) / fps;
  const first = Math.min(from, last) * speed;
  return video.reverse
    ? { start: Math.max(start, end - to * speed), end: end - first }
    : { start: start + first, end: Math.min(end, start + to * speed) };
}

/** The playback record of a part of a clip, which is `length` seconds long. What stands still does so in each part. */
export function sliceVideo(
  value: VideoSettings,
  from: number,
  to: number,
  length: number,
  fps: number,
): VideoSettings {
  if (value.freeze !== undefined) return value;
  const video = normalizeVideo(value);
  // The fade-out of a sound that is over before its clip ends with the sound.
  return {
    ...sliceSound(value, from, to, soundSeconds(video, length)),
    ...sliceSource(video, from, to, fps),
  };
}

/** The part of a clip from `from` to `to` seconds after its start, as a clip that starts at the time `at`. */
export function sliceClip(
  clip: Layer,
  from: number,
  to: number,
  at: number,
  fps: number,
  id: string = clip.id,
): Layer {
  const video = normalizeVideo(clip.video);
  const length = clipEnd(clip) - clipStart(clip);
  const exact = (time: number) => inFrames(time, fps) / fps;
  const [cutFrom, cutTo, start] = [exact(from), exact(to), exact(at)];
  if (video.loop) throw new Error(t('반복을 끈 뒤 영상 구간 안에서 분할하세요.'));
  if (nearestFrame(to - from, fps) < 1) throw new Error(t('클립 안에 재생 위치를 놓고 분할하세요.'));
  const part: Layer = { ...clone(clip), id, timing: timeRange(start, start + (cutTo - cutFrom)) };
  part.video = sliceVideo(clip.video!, cutFrom, cutTo, length, fps);
  if (cutFrom > 0) delete part.transitionIn;
  if (id === clip.id) return part;
  part.partOf = partAt(clip, contentStart(part));
  return withName(part, derivedName(clip, 'part2'));
}

/** Whether a clip is of a kind that people cut in two. */
export function isSplittable({ video, text, group }: Layer): boolean {
  return Boolean(video || text || group);
}

/**
 * Cuts a clip in two at a frame; the second part gets the id. Clips that name this one keep naming the first part: see
 * `followSplit`.
 */
export function splitVideoClip(clip: Layer, time: number, fps: number, id: string): [Layer, Layer] {
  return cutClip(clip, frameToCut(clip, time, fps), id);
}

/** The time of the frame at which a clip is cut. Throws where that leaves no frame on one side. */
export function frameToCut(clip: Layer, time: number, fps: number): number {
  if (!leavesFrames(time, clipSpan(clip, MAX_SECONDS), fps)) {
    throw new Error(t('클립 안에 재생 위치를 놓고 분할하세요.'));
  }
  return frameTime(time, fps);
}

/** Cuts a clip in two just at a time, which may lie between two frames. */
export function cutClip(clip: Layer, cut: number, id: string): [Layer, Layer] {
  const [left, right] = cutSharing(clip, cut, id, derivedName(clip, 'part2'));
  return [left, clone(right)];
}

/** The same where the records in a clip are only replaced, never changed: both parts share them. `names` are those of the second one. */
export function cutSharing(clip: Layer, cut: number, id: string, names: Partial<NameFields>): [Layer, Layer] {
  const start = clipStart(clip);
  const end = clipEnd(clip);
  const video = clip.video && clip.video.freeze === undefined ? normalizeVideo(clip.video) : undefined;
  if (video?.loop) throw new Error(t('반복을 끈 뒤 영상 구간 안에서 분할하세요.'));
  if (!isCutBy(cut, { start, end })) throw new Error(t('클립 안에 재생 위치를 놓고 분할하세요.'));

  const left: Layer = {
    ...clip,
    timing: timeRange(start, cut),
    effect: { ...clip.effect, endAnimation: 'none', endFade: false },
  };
  const right = withName(clip, names);
  right.id = id;
  right.timing = timeRange(cut, end);
  right.partOf = partAt(clip, contentStart(clip) + (cut - start) * contentRate(clip));
  right.effect = { ...right.effect, startAnimation: 'none', startFade: false } satisfies Effect;
  right.effects ??= [];
  delete right.transitionIn;
  if (!video) return [left, right];

  const offset = cut - start;
  const length = soundSeconds(video, end - start);
  const sourceCut = secondAt({ timing: clip.timing, video }, cut);
  if (sourceCut >= video.end || sourceCut <= video.start) {
    throw new Error(t('실제 영상이 재생되는 구간에서 분할하세요.'));
  }
  left.video = sliceSound(video, 0, offset, length);
  right.video = sliceSound(video, offset, length, length);
  if (video.reverse) {
    left.video.start = sourceCut;
    right.video.end = sourceCut;
  } else {
    left.video.end = sourceCut;
    right.video.start = sourceCut;
  }
  return [left, right];
}

/** Moves an edge of a video or sound clip, outwards only as far as its source reaches. */
export function trimVideoClip(clip: Layer, edge: 'start' | 'end', time: number, fps: number): Layer {
  const video = edge === 'end' ? shownVideo(clip, fps) : normalizeVideo(clip.video);
  const { duration, speed, reverse, freeze, loop } = video;
  const start = clipStart(clip);
  const end = clipEnd(clip);
  const frame = 1 / fps;
  const wanted = frameTime(time, fps);
  const held = freeze !== undefined;
  if (edge === 'start') {
    // What is seen more than once stays whole: the clip only repeats it for longer or shorter.
    const repeats = loop && end - start > passSeconds(video) + frame / 2;
    // Seconds of the timeline for which the source goes on before the clip's first moment.
    const spare = held || repeats ? Infinity : (reverse ? duration - video.end : video.start) / speed;
    const next = Math.max(Math.min(0, start), start - spare, Math.min(end - frame, wanted));
    const timing = timeRange(next, end);
    if (held) return { ...clip, timing };
    if (repeats) return { ...clip, timing, video: movedCurves(video, next - start) };
    const moved = (next - start) * speed;
    const least = leastSource(video, fps);
    if (reverse) video.end = Math.min(duration, Math.max(video.end - moved, video.start + least));
    else video.start = Math.max(0, Math.min(video.start + moved, video.end - least));
    return { ...clip, timing, video: movedCurves(video, next - start) };
  }
  const endless = held || loop;
  const spare = endless ? Infinity : (reverse ? video.start : duration - video.end) / speed;
  const next = Math.max(start + frame, Math.min(end + spare, wanted, MAX_SECONDS));
  const timing = timeRange(start, next);
  if (endless) return { ...clip, timing };
  const moved = (next - end) * speed;
  // A clip that outlasts its source loses nothing of it before it is shorter than that.
  const shown = (next - start) * speed;
  if (reverse) {
    video.start = Math.max(0, Math.min(video.start - moved, Math.max(video.start, video.end - shown)));
  } else {
    video.end = Math.min(duration, Math.max(video.end + moved, Math.min(video.end, video.start + shown)));
  }
  return { ...clip, timing, video };
}
