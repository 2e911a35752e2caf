/**
 * The moments at which the selected range has something saved: values on the channel that is edited, or poses of pins and
 * of a camera. All that is saved at one moment moves and goes together.
 */
import { clamp } from '#core/base/checks.ts';
import { keyOnFrame } from '#core/effects/motion/animation.ts';
import { viewControl, viewKeyAt } from '#core/effects/motion/frame-zoom.ts';
import { pinControl, pinKeyAt } from '#core/effects/warp/pin-deform.ts';
import type { AnimationChannel, EffectSegment, ViewKey } from '#core/records/effects.ts';
import { patchEffect } from '../../inspector/timing/range-motion.ts';
import { isLook } from '../motion/channels.ts';
import { currentChannel } from '../motion/current-channel.ts';
import { type KeyedRange, keyedRange } from '../motion/keyed-range.ts';
import { keysOf, removeKeys, SAME_TIME } from '../motion/keys.ts';
import { setPoses } from '../pins/poses.ts';

/** A saved value has a `time`, a saved pose a `t`. */
type Saved = { time: number } | { t: number };

export interface Moments {
  readonly range: KeyedRange;
  readonly isPosed: boolean;
  /** Each moment once, in order. Like `last` it is on the scale on which it is saved. */
  readonly times: readonly number[];
  /** The range's last frame; the first one is 0. */
  readonly last: number;
  /** How many frames the last one comes after the first. */
  readonly steps: number;
}

/** As many poses as a list may have. */
const MAX_POSES = 64;
/** Poses that were written a little apart are one. */
const SAME_POSE = 0.001;

export function isPosed({ preset }: EffectSegment['effect']): boolean {
  return preset === 'pin' || preset === 'frameZoom';
}

/** Nothing for a range of a single frame. */
export function momentsOf(segment: EffectSegment): Moments | null {
  const range = keyedRange(segment);
  const { effect, span, fps } = range;
  if (!span) return null;
  const posed = isPosed(effect);
  const last = posed ? 1 : (effect.animationDuration ?? span);
  const moments = { range, isPosed: posed, last, steps: Math.round(span * fps) };
  const times: number[] = [];
  for (const time of savedIn(range)
    .map(timeOf)
    .sort((a, b) => a - b)) {
    if (!times.length || time - times.at(-1)! > tolerance(moments)) times.push(time);
  }
  return { ...moments, times };
}

/** Frames of a long range may lie closer together than poses that count as one. */
function tolerance({ isPosed: posed, steps }: Pick<Moments, 'isPosed' | 'steps'>): number {
  return posed ? Math.min(SAME_POSE, 0.5 / steps) : SAME_TIME;
}

/** Exact at the last frame, past which nothing may be saved. */
function onFrame(time: number, { last, steps }: Pick<Moments, 'last' | 'steps'>): number {
  return (Math.round((time / last) * steps) / steps) * last;
}

const timeOf = (saved: Saved): number => ('time' in saved ? saved.time : saved.t);

function savedIn(range: KeyedRange): Saved[] {
  const { effect } = range;
  if (isPosed(effect)) return poseLists(effect).flat();
  return channelsShown(range).flatMap((channel) => keysOf(effect, channel));
}

function channelsShown(range: KeyedRange): AnimationChannel[] {
  const { animation = {} } = range.effect;
  if (isLook(range.effect)) return Object.keys(animation) as AnimationChannel[];
  const channel = currentChannel(range);
  return channel ? [channel] : [];
}

/** What is saved of each pin, or of the camera. Empty while simple settings drive them. */
function poseLists(effect: EffectSegment['effect']): { t: number }[][] {
  if (effect.preset === 'pin') {
    return pinControl(effect) === 'keys'
      ? (effect.pins ?? []).flatMap(({ keys }) => (keys ? [keys] : []))
      : [];
  }
  return viewControl(effect) === 'keys' && effect.viewKeys ? [effect.viewKeys] : [];
}

/** In seconds of the timeline. */
export function secondsOf({ range, last }: Moments, time: number): number {
  return range.firstFrame / range.fps + (time * range.span) / last;
}

/** The frame of the timeline that shows a moment. */
export function frameOf(moments: Moments, time: number): number {
  return Math.round(secondsOf(moments, time) * moments.range.fps);
}

/** The moment that a drag of so many seconds leads to: on a frame of the bar, and never onto or past a neighbour. */
export function shiftedTime(moments: Moments, from: number, now: number, seconds: number): number {
  const { range, times, last, steps } = moments;
  const frame = last / steps;
  const wanted = onFrame(from + (seconds * last) / range.span, moments);
  const before = times.findLast((time) => time < now - tolerance(moments));
  const after = times.find((time) => time > now + tolerance(moments));
  const [first, final] = range.shown.map((time) => (time * last) / range.span) as [number, number];
  const low = before === undefined ? first : Math.max(first, before + frame);
  const high = after === undefined ? final : Math.min(final, after - frame);
  return low > high ? now : clamp(wanted, low, high);
}

/** Moves all that is saved at one moment to another one. */
export function moveMoment(moments: Moments, from: number, to: number): void {
  for (const saved of savedIn(moments.range)) {
    if (Math.abs(timeOf(saved) - from) > tolerance(moments)) continue;
    if ('time' in saved) saved.time = to;
    else saved.t = to;
  }
}

export function removeMoment(moments: Moments, time: number): void {
  const { range } = moments;
  const { effect } = range;
  const isThere = (saved: Saved) => Math.abs(timeOf(saved) - time) <= tolerance(moments);
  if (effect.preset === 'pin') {
    for (const pin of effect.pins ?? []) {
      if (pin.keys?.some(isThere))
        setPoses(
          pin,
          pin.keys.filter((key) => !isThere(key)),
        );
    }
  } else if (effect.preset === 'frameZoom') {
    const views = effect.viewKeys?.filter((key) => !isThere(key));
    patchEffect(effect, { viewKeys: views?.length ? views : undefined });
  } else removeKeys(effect, channelsShown(range), isThere);
}

/** Saves the poses that a moment has anyway, in every list with room for one. Tells whether there was such a list. */
export function addPoses(moments: Moments, seconds: number): boolean {
  const { effect, span } = moments.range;
  const t = onFrame(clamp(seconds / span, 0, 1), moments);
  let hasRoom = false;
  const withPose = <Pose extends { t: number }>(
    keys: readonly Pose[],
    poseAt: () => Omit<Pose, 't'>,
  ): Pose[] => {
    if (keys.length >= MAX_POSES) return [...keys];
    hasRoom = true;
    if (keyOnFrame(keys, t * moments.steps, (key) => key.t * moments.steps) >= 0) return [...keys];
    return [...keys, { t, ...poseAt() } as Pose].sort((a, b) => a.t - b.t);
  };
  for (const pin of effect.pins ?? []) {
    const { keys } = pin;
    if (effect.preset === 'pin' && keys?.length) pin.keys = withPose(keys, () => pinKeyAt(keys, t));
  }
  const { viewKeys } = effect;
  if (effect.preset === 'frameZoom' && viewKeys?.length) {
    effect.viewKeys = withPose<ViewKey>(viewKeys, () => viewKeyAt(viewKeys, t));
  }
  return hasRoom;
}

/** Whether the range still has to be told that poses drive it, or has none yet. */
export function needsPoses({ effect }: EffectSegment): boolean {
  return !poseLists(effect).some((keys) => keys.length);
}
