/** How a clip plays its source: the playback record and the source time of each of the clip's frames. */

import { clamp, isFiniteNumber, isNumberIn, isRecord, roundTo } from '../base/checks.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { t } from '../language/i18n.ts';
import { exactFrameRate } from '../media/frame-rate.ts';
import { mediaType } from '../media/media-store.ts';
import { projectError } from '../records/diagnostics.ts';
import type {
  CurveShape,
  Duck,
  DuckRange,
  FormerPart,
  PitchKey,
  VideoSettings,
  VolumeKey,
} from '../records/project.ts';
import { CURVES, DUCK_DEFAULTS, MAX_PITCH } from '../sound/audio-dsp.ts';
import { inFrames, nearestFrame, SAME_FRAME, type Span } from './time-span.ts';

/** Linear gain of a clip; 4 is +12 dB, so that quiet recordings can be raised to match. */
export const MAX_VOLUME = 4;
/** A point of the volume curve multiplies the clip's volume by at most this (+6 dB). */
export const MAX_KEY_VOLUME = 2;

export const MAX_CURVE_POINTS = 64;
const MAX_DUCK_RANGES = 4000;
/** Seconds. */
export const MAX_FADE = 3600;
/** Documents keep times to a millionth of a second, a file's own length has all its digits. */
const ROUNDING = 1e-6;
/** What of a playback record no picture shows, beside whether there is any sound at all. */
export const SOUND_SETTINGS = [
  'volume',
  'pan',
  'fadeIn',
  'fadeOut',
  'fadeFrom',
  'fadeTo',
  'volumeKeys',
  'duck',
  'pitch',
  'pitchKeys',
] as const satisfies (keyof VideoSettings)[];
/** Seconds by which two programs may measure the end of one file apart. */
const MEASURED = 0.05;
const MIN_DUCK_DB = -40;
const MAX_DUCK_EASE = 10;

export function isVideoSource(src: unknown): src is string {
  return typeof src === 'string' && mediaType(src).startsWith('video/');
}

export function isAudioSource(src: unknown): src is string {
  return typeof src === 'string' && mediaType(src).startsWith('audio/');
}

/** Video and sound, which need a playback record; every other source is a still picture. */
export function isTimedSource(src: unknown): src is string {
  return isVideoSource(src) || isAudioSource(src);
}

/** Nothing once the clip plays another part than it was given in place of the former one. */
export function formerPart({
  former,
  start,
  end,
}: Readonly<Partial<Record<'former' | 'start' | 'end', unknown>>>): FormerPart | undefined {
  const part = spanIn(former);
  const instead = isRecord(former) && spanIn(former.instead);
  const now = spanIn({ start, end });
  if (!part || !instead || !now) return undefined;
  const isLeft = Math.abs(instead.start - now.start) + Math.abs(instead.end - now.end) < MEASURED;
  return isLeft ? { ...part, instead } : undefined;
}

/** The part that a clip plays once its file is this long: what lies behind the end gives way to what lies before it. */
export function partWithin(
  played: Readonly<Partial<VideoSettings>>,
  duration: number,
): Partial<Pick<VideoSettings, 'start' | 'end' | 'freeze' | 'former'>> {
  const { start: was = 0, freeze } = played;
  const { start = 0, end = duration } = formerPart(played) ?? played;
  const moved = Math.max(0, Math.min(start, duration - (end - start)));
  const last = Math.min(end, duration);
  const isThere = moved === start && last === end;
  return {
    ...{ start: moved, end: last },
    ...(isFiniteNumber(freeze) && { freeze: clamp(freeze + moved - was, moved, last - 0.001) }),
    ...(!isThere && { former: { start, end, instead: { start: moved, end: last } } }),
  };
}

function spanIn(value: unknown): Span | undefined {
  const { start, end } = isRecord(value) ? value : {};
  return isFiniteNumber(start) && isFiniteNumber(end) ? { start, end } : undefined;
}

export function normalizeVideo(value: unknown): VideoSettings {
  if (!isRecord(value) || !isNumberIn(value.duration, Number.MIN_VALUE, MAX_SECONDS)) {
    throw new Error(t('영상 길이 정보 오류'));
  }
  const { duration } = value;
  const isWhole = isNumberIn(value.end, duration, duration + ROUNDING);
  // Every field is tested before the record leaves this function, so the types hold for the caller.
  const video = {
    duration,
    fps: value.fps ?? 30,
    start: value.start ?? 0,
    end: isWhole ? duration : (value.end ?? duration),
    speed: value.speed ?? 1,
    loop: value.loop ?? true,
    muted: value.muted ?? true,
    volume: value.volume ?? 1,
    hasAudio: value.hasAudio ?? true,
  } as VideoSettings;
  if (value.silenced === true && video.muted) video.silenced = true;
  if (value.alpha === true) video.alpha = true;
  if (value.oneShot === true && value.freeze === undefined) video.oneShot = true;
  if (value.reverse === true) video.reverse = true;
  if (value.freeze !== undefined) video.freeze = value.freeze as number;

  const freezeFits =
    value.freeze === undefined ||
    (isFiniteNumber(value.freeze) &&
      isFiniteNumber(video.start) &&
      isFiniteNumber(video.end) &&
      value.freeze >= video.start - 1e-6 &&
      value.freeze < video.end);
  if (!isOptionalBoolean(value.reverse) || !freezeFits) throw new Error(t('역재생·프리즈 설정 오류'));

  for (const field of ['fadeIn', 'fadeOut'] as const) {
    const fade = value[field];
    if (fade === undefined) continue;
    if (!isNumberIn(fade, 0, MAX_FADE)) throw new Error(t('페이드 길이 오류'));
    if (fade > 0) video[field] = fade;
  }
  for (const [fade, field] of [
    ['fadeIn', 'fadeFrom'],
    ['fadeOut', 'fadeTo'],
  ] as const) {
    const share = value[field];
    if (share === undefined) continue;
    if (!isNumberIn(share, 0, 1)) throw new Error(t('페이드 길이 오류'));
    if (share > 0 && video[fade]) video[field] = share;
  }
  if (value.volumeKeys !== undefined) {
    const keys = curvePoints(value.volumeKeys, 'volume', 0, MAX_KEY_VOLUME);
    if (!keys) throw new Error(t('볼륨 곡선 오류'));
    if (keys.length) video.volumeKeys = keys as VolumeKey[];
  }
  if (value.pitchKeys !== undefined) {
    const keys = curvePoints(value.pitchKeys, 'pitch', -MAX_PITCH, MAX_PITCH);
    if (!keys) throw new Error(t('음높이 곡선 오류'));
    if (keys.length) video.pitchKeys = keys as PitchKey[];
  }
  if (value.duck !== undefined) {
    const duck = duckRecord(value.duck);
    if (!duck) throw new Error(t('덕킹 설정 오류'));
    video.duck = duck;
  }
  if (value.pan !== undefined) {
    if (!isNumberIn(value.pan, -1, 1)) throw new Error(t('좌우 위치(팬) 오류'));
    const pan = roundTo(value.pan, 100);
    if (pan) video.pan = pan;
  }
  if (value.pitch !== undefined) {
    if (!isNumberIn(value.pitch, -MAX_PITCH, MAX_PITCH)) throw new Error(t('음높이는 -12~12 반음입니다'));
    const pitch = roundTo(value.pitch, 100);
    if (pitch) video.pitch = pitch;
  }
  const former = formerPart(value);
  if (former) video.former = former;
  if (!isOptionalBoolean(value.oneShot)) throw new Error(t('클립 재생 설정 오류'));
  if (!isOptionalBoolean(value.alpha)) throw new Error(t('영상 투명도 설정 오류'));
  if (!isPlayable(video)) {
    throw projectError(t('영상 재생 설정 오류'), {
      field: 'video',
      value: video,
      allowed: {
        duration,
        start: { min: 0, maxExclusive: video.end },
        end: { minExclusive: video.start, max: duration },
        fps: { minExclusive: 0 },
        speed: { min: 0.25, max: 8 },
        volume: { min: 0, max: MAX_VOLUME },
        hasAudio: 'boolean',
        loop: 'boolean',
        muted: 'boolean',
      },
    });
  }
  return video;
}

function isOptionalBoolean(value: unknown): value is boolean | undefined {
  return value === undefined || typeof value === 'boolean';
}

function isPlayable(video: VideoSettings): boolean {
  const { fps, start, end } = video;
  return (
    isFiniteNumber(fps) &&
    fps > 0 &&
    isFiniteNumber(end) &&
    end <= video.duration &&
    isFiniteNumber(start) &&
    start >= 0 &&
    start < end &&
    isNumberIn(video.speed, 0.25, 8) &&
    isNumberIn(video.volume, 0, MAX_VOLUME) &&
    typeof video.hasAudio === 'boolean' &&
    typeof video.loop === 'boolean' &&
    typeof video.muted === 'boolean'
  );
}

/** The points of a volume or pitch curve in order of time, or null when one of them is wrong. */
function curvePoints(
  value: unknown,
  field: 'volume' | 'pitch',
  min: number,
  max: number,
): (VolumeKey | PitchKey)[] | null {
  if (!Array.isArray(value) || value.length > MAX_CURVE_POINTS) return null;
  const points: (VolumeKey | PitchKey)[] = [];
  for (const point of value as unknown[]) {
    if (!isRecord(point) || !isFiniteNumber(point.time) || point.time < 0) return null;
    const amount = point[field];
    if (!isNumberIn(amount, min, max)) return null;
    const { curve, bend } = point;
    if (curve !== undefined && !CURVES.includes(curve as CurveShape)) return null;
    if (bend !== undefined && !isNumberIn(bend, -1, 1)) return null;
    const clean: VolumeKey | PitchKey =
      field === 'pitch'
        ? { time: point.time, pitch: roundTo(amount, 100) }
        : { time: point.time, volume: amount };
    if (curve !== undefined && curve !== 'linear') clean.curve = curve as CurveShape;
    const roundBend = roundTo(bend ?? 0, 100);
    if (roundBend) clean.bend = roundBend;
    if (point.since !== undefined) {
      const since = goneKey(point.since, point.time, field, min, max);
      if (!since || since.time === point.time) return null;
      clean.since = since as never;
    }
    if (point.earlier !== undefined) {
      if (!Array.isArray(point.earlier) || point.earlier.length > MAX_CURVE_POINTS) return null;
      const before = clean.since?.time ?? point.time;
      const earlier = point.earlier.map((key) => goneKey(key, before, field, min, max));
      if (earlier.includes(null)) return null;
      if (earlier.length) clean.earlier = earlier.sort((a, b) => a!.time - b!.time) as never;
    }
    points.push(clean);
  }
  return points.sort((a, b) => a.time - b.time);
}

/** A key before the clip's start, which a cut has taken away; but for its time it is checked as the clip's own are. */
function goneKey(
  value: unknown,
  before: number,
  field: 'volume' | 'pitch',
  min: number,
  max: number,
): VolumeKey | PitchKey | null {
  if (!isRecord(value) || !isFiniteNumber(value.time) || value.time > before) return null;
  const { since: _, earlier: __, ...key } = value;
  const [checked] = curvePoints([{ ...key, time: 0 }], field, min, max) ?? [];
  return checked ? { ...checked, time: value.time } : null;
}

function duckRecord(value: unknown): Duck | null {
  if (!isRecord(value)) return null;
  const {
    amount = DUCK_DEFAULTS.amount,
    attack = DUCK_DEFAULTS.attack,
    release = DUCK_DEFAULTS.release,
    ranges = [],
  } = value;
  if (!isNumberIn(amount, MIN_DUCK_DB, 0)) return null;
  if (!isNumberIn(attack, 0, MAX_DUCK_EASE) || !isNumberIn(release, 0, MAX_DUCK_EASE)) return null;
  if (!isOptionalBoolean(value.enabled)) return null;
  if (!Array.isArray(ranges) || ranges.length > MAX_DUCK_RANGES || !ranges.every(isDuckRange)) return null;
  const clean = ranges.map(
    ([start, end, ...own]): DuckRange => [roundTo(start, 1000), roundTo(end, 1000), ...own],
  );
  return {
    amount,
    attack,
    release,
    ...(value.enabled === false && { enabled: false }),
    // A passage that rounding leaves without any length could not be read again.
    ranges: clean.filter(([start, end]) => end > start).sort((a, b) => a[0] - b[0]),
  };
}

function isDuckRange(range: unknown): range is DuckRange {
  if (!Array.isArray(range) || range.length < 2 || range.length > 5) return false;
  // A hole would become null in the saved document.
  if (!Array.from(range as unknown[]).every(isFiniteNumber)) return false;
  const [start, end, amount = 0, attack = 0, release = 0] = range as DuckRange;
  return (
    start >= 0 &&
    end > start &&
    isNumberIn(amount, MIN_DUCK_DB, 0) &&
    isNumberIn(attack, 0, MAX_DUCK_EASE) &&
    isNumberIn(release, 0, MAX_DUCK_EASE)
  );
}

/** For how many of the seconds that its clip lasts a source is heard: what plays once may be over before. */
export function soundSeconds(video: VideoSettings, length: number): number {
  return video.oneShot && !video.loop ? Math.min(length, passSeconds(video)) : length;
}

export interface VideoSample {
  /** The source second to show. */
  time: number;
  /** The played stretch in frames of the project's rate. A cut of a slowed clip lies between two frames. */
  startFrame: number;
  endFrame: number;
  /** How many frames one pass of the stretch takes on the timeline. */
  clipFrames: number;
  /** The clip does not loop and its pass is over. */
  ended: boolean;
}

/** What a clip shows at its own frame `frame`, counted from its start, in a project of `fps`. */
export function videoSample(frame: number, fps: number, value: unknown): VideoSample {
  return sampleAt(frame, fps, normalizeVideo(value));
}

/**
 * The stretch of its source that a clip plays, and how many frames one pass of it takes. What a cut leaves lasts whole
 * frames of the timeline and plays exactly; the end of a file, of which less than a frame may be left, is rounded down.
 */
export function playedStretch(
  video: VideoSettings,
  fps: number,
): Pick<VideoSample, 'startFrame' | 'endFrame' | 'clipFrames'> {
  const { start, end, speed } = video;
  const isCuttable = !video.loop && video.freeze === undefined;
  const from = inFrames(start, fps);
  const pass = inFrames(passSeconds(video), fps);
  if (isCuttable && pass >= 1 && Number.isInteger(pass)) {
    return { startFrame: from, endFrame: inFrames(end, fps), clipFrames: pass };
  }
  // What a cut leaves of a reversed clip may be less than a frame long, and shows the frame that it lies in.
  const least = video.reverse ? Math.floor(from) + 1 : 1;
  const endFrame = Math.max(least, Math.floor(inFrames(end, fps)));
  const startFrame = isCuttable && from < endFrame ? from : Math.min(Math.round(from), endFrame - 1);
  const clipFrames = Math.ceil(inFrames((endFrame - startFrame) / speed, 1));
  return { startFrame, endFrame, clipFrames: Math.max(1, clipFrames) };
}

/** How long one pass of a clip's source lasts, in seconds of the timeline. */
export function passSeconds({ start, end, speed }: VideoSettings): number {
  return (end - start) / speed;
}

function sampleAt(frame: number, fps: number, video: VideoSettings): VideoSample {
  const stretch = playedStretch(video, fps);
  const { startFrame, endFrame, clipFrames } = stretch;
  if (video.freeze !== undefined) {
    const held = Math.min(endFrame - 1, Math.max(startFrame, Math.round(video.freeze * fps)));
    return { time: held / fps, ...stretch, ended: false };
  }
  const passed = Math.max(0, Math.floor(frame));
  const local = video.loop ? passed % clipFrames : Math.min(passed, clipFrames - 1);
  const at = video.reverse
    ? Math.max(startFrame, endFrame - 1 - local * video.speed)
    : Math.min(Math.ceil(endFrame) - 1, startFrame + local * video.speed);
  const frames = Math.max(clipFrames, Math.ceil(inFrames(passSeconds(video), fps)));
  return { time: at / fps, ...stretch, ended: !video.loop && passed >= frames };
}

/**
 * Which picture of its source a clip shows at a frame, counted from the source's first. `frame` counts from the clip's own
 * start, which may lie between two frames.
 *
 * It is the picture that is on in the middle of the frame, or the one nearest to the frame's start where several pass in
 * it. So no frame of a clip shows what was cut off it, and the parts of a cut clip show what the whole one did. Played
 * backwards a clip shows the same pictures, the last one first.
 */
function pictureAt(frame: number, fps: number, video: VideoSettings): number {
  const rate = exactFrameRate(video.fps);
  const first = Math.floor(inFrames(video.start, rate));
  const last = Math.max(first, Math.ceil(inFrames(video.end, rate)) - 1);
  const picture = (position: number) => Math.min(last, Math.max(first, Math.floor(position)));
  if (video.freeze !== undefined) return picture(video.freeze * rate + 0.5 + SAME_FRAME);

  const step = (video.speed * rate) / fps;
  // A range that ends in the middle of a frame still shows there: the picture is that of the moment before.
  const middle = step > 1 ? 0.5 + SAME_FRAME : step / 2 - SAME_FRAME;
  const at = (from: number, to: number, passed: number) => {
    if (!video.reverse) return picture(from * rate + middle + passed * step);
    return picture(to * rate - (step > 1 ? step - middle : middle) - passed * step);
  };
  if (video.loop) {
    // A loop starts over on a frame.
    const { startFrame, endFrame, clipFrames } = playedStretch(video, fps);
    return at(startFrame / fps, endFrame / fps, nearestFrame(Math.max(0, frame), 1) % clipFrames);
  }
  // Behind the end of its source a clip holds the last frame that began before it.
  const late = Math.floor(frame - inFrames(passSeconds(video), fps) + SAME_FRAME) + 1;
  return at(video.start, video.end, frame - Math.max(0, late));
}

/**
 * Where to seek a video element for a frame of the clip. At a time between two pictures of the source an element shows the
 * earlier one, so this aims just inside the picture that the renderer picks.
 */
export function videoPreviewTime(frame: number, fps: number, value: unknown): number {
  return pictureTime(frame, fps, value) + 0.00001;
}

/** When the picture begins in its source that a clip shows at a frame. */
export function pictureTime(frame: number, fps: number, value: unknown): number {
  const video = normalizeVideo(value);
  return pictureAt(frame, fps, video) / exactFrameRate(video.fps);
}
