/** Finds the silent stretches of a sound clip, as it is heard, and cuts them out. */
import { roundTo } from '../base/checks.ts';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { normalizeVideo, soundSeconds } from '../clips/playback.ts';
import { SAME_TIME } from '../clips/time-span.ts';
import type { Peaks } from '../mix/ducking.ts';
import type { Layer } from '../records/project.ts';
import { clipGain, dbToGain, SOFT_CUT } from '../sound/audio-dsp.ts';
import { sliceClip } from './clip-cuts.ts';

/** Seconds from the clip's start. */
export type KeptPart = [from: number, to: number];

/**
 * Quiet is `below` decibels under the clip's loudest point, and always under `floor` (decibels of full scale). Only
 * pauses of `minimum` seconds go, and `pad` seconds of them stay next to the sound.
 */
export const SILENCE_DEFAULTS = { below: 30, floor: -55, minimum: 0.5, pad: 0.15 } as const;

export interface SilenceOptions {
  fps?: number;
  below?: number;
  floor?: number;
  minimum?: number;
  pad?: number;
}

/** The parts of a clip that hold sound, in whole frames; none when all of it is silent. */
export function keepRanges(
  clip: Layer,
  peaks: Peaks | null | undefined,
  {
    fps = 30,
    below = SILENCE_DEFAULTS.below,
    floor = SILENCE_DEFAULTS.floor,
    minimum = SILENCE_DEFAULTS.minimum,
    pad = SILENCE_DEFAULTS.pad,
  }: SilenceOptions = {},
): KeptPart[] {
  const video = normalizeVideo(clip.video);
  if (video.loop) throw new Error('loop');
  // A clip that is open to the end of its project sounds for one pass of its source.
  const open = clipStart(clip) + (video.end - video.start) / video.speed;
  const length = clipEnd(clip, open) - clipStart(clip);
  if (!peaks?.values.length || !(peaks.duration > 0) || !(length > 0)) return [[0, length]];

  const { values, duration } = peaks;
  const heard = soundSeconds(video, length);
  const step = Math.max(0.005, Math.min(0.02, duration / values.length / video.speed / 2));
  const levels: number[] = [];
  for (let time = 0; time < length; time += step) {
    const at = video.start + time * video.speed;
    const bucket = Math.min(values.length - 1, Math.floor((at / duration) * values.length));
    const sounds = at < video.end;
    levels.push(sounds ? values[bucket]! * video.volume * clipGain(video, time, heard) : 0);
    // A clip may outlast its source by years: one level past it stands for all that follow.
    if (!sounds) break;
  }
  const loudest = levels.reduce((most, level) => Math.max(most, level), 0);
  if (!(loudest > 0)) return [];
  const threshold = Math.max(dbToGain(floor), loudest * dbToGain(-below));

  const kept: KeptPart[] = [];
  const keep = (start: number, end: number) => kept.push([roundTo(start, fps), roundTo(end, fps)]);
  let from = 0;
  for (const [start, end] of quietRuns(levels, step, threshold, length)) {
    if (end - start < minimum) continue;
    const cutStart = start === 0 ? 0 : start + pad;
    const cutEnd = end === length ? length : end - pad;
    if (cutEnd - cutStart <= 1 / fps) continue;
    if (cutStart > from) keep(from, cutStart);
    from = cutEnd;
  }
  if (from < length) keep(from, length);
  // Rounding errors take nothing from a part of one frame.
  return kept.filter(([start, end]) => Math.round((end - start) * fps) >= 1);
}

function quietRuns(levels: readonly number[], step: number, threshold: number, length: number): KeptPart[] {
  const runs: KeptPart[] = [];
  let start = -1;
  for (const [index, level] of levels.entries()) {
    if (level < threshold) {
      if (start < 0) start = index;
    } else if (start >= 0) {
      runs.push([start * step, index * step]);
      start = -1;
    }
  }
  if (start >= 0) runs.push([start * step, length]);
  return runs;
}

export interface SilencePart {
  clip: Layer;
  from: number;
  to: number;
}

/** The kept parts as clips; `pack` moves them together, else each stays at its time. The first keeps the clip's id. */
export function silenceParts(
  clip: Layer,
  keep: readonly Readonly<KeptPart>[],
  {
    fps = 30,
    pack = false,
    newId = () => `layer-${crypto.randomUUID()}`,
  }: { fps?: number; pack?: boolean; newId?: () => string } = {},
): SilencePart[] {
  const length = clipEnd(clip) - clipStart(clip);
  let next = clipStart(clip);
  return keep.map(([from, to], index) => {
    const at = pack ? next : clipStart(clip) + from;
    next += to - from;
    const part = sliceClip(clip, from, to, at, fps, index ? newId() : clip.id);
    const { video } = part;
    if (video && !video.muted) {
      // A fade that a cut has parted goes on behind it as it was.
      if (from > (keep[index - 1]?.[1] ?? 0) + SAME_TIME) video.fadeIn ??= SOFT_CUT;
      if (to < (keep[index + 1]?.[0] ?? length) - SAME_TIME) video.fadeOut ??= SOFT_CUT;
    }
    return { clip: part, from, to };
  });
}
