/** Sets and removes the keys of an effect's channels. Whoever calls this records the edit. */

import type { CurveName } from '#core/base/easing.ts';
import { endFields, keyframeTime, keyOnFrame, MAX_KEYS } from '#core/effects/motion/animation.ts';
import { phase } from '#core/effects/motion/extended-motion.ts';
import type { AnimationChannel, Effect, Keyframe } from '#core/records/effects.ts';
import { patchEffect } from '../../inspector/timing/range-motion.ts';
import { channelsOf, isColorChannel, isLook } from './channels.ts';
import { type KeyedRange, simpleEnds, valueAt } from './keyed-range.ts';

export type KeyValue = number | string;

/** Keys at the same moment, on the scale of their times. */
export const SAME_TIME = 1e-8;

export function keysOf({ animation }: Effect, channel: AnimationChannel): readonly Keyframe[] {
  return animation?.[channel] ?? [];
}

/** The channels that are edited together with one: a look keeps the keys of all of them at the same moments. */
export function linkedChannels(
  { effect, clip }: KeyedRange,
  channel: AnimationChannel,
): readonly AnimationChannel[] {
  return isLook(effect) ? channelsOf(effect, clip) : [channel];
}

/** Whether keys drive the channel, or another one of its look. */
export function isKeyed(range: KeyedRange, channel: AnimationChannel | undefined): boolean {
  if (!channel) return false;
  return linkedChannels(range, channel).some((other) => keysOf(range.effect, other).length);
}

/** Gives a channel without keys one at each end, so that it goes on as the simple settings had it. */
export function startKeys(range: KeyedRange, channel: AnimationChannel): void {
  const { effect, span, fps } = range;
  if (keysOf(effect, channel).length) return;
  const { from, to } = simpleEnds(range, channel);
  effect.animationDuration ??= span || 1 / fps;
  const { curve = 'linear', animationDuration } = effect;
  // A single frame shows the end.
  const keys: Keyframe[] = [{ time: 0, value: span ? from : to, curve }];
  if (span) keys.push({ time: animationDuration, value: to, curve });
  setKeys(effect, channel, keys);
}

function setKeys(effect: Effect, channel: AnimationChannel, keys: Keyframe[]): void {
  effect.animation = { ...effect.animation, [channel]: keys };
}

/** When a key is saved for a moment of the range, and the one that is saved there already. */
function placeOf(range: KeyedRange, channel: AnimationChannel, moment: number) {
  const { effect, span, fps } = range;
  const time = keyframeTime(effect, phase(effect, moment, span) * span, span, fps);
  const keys = keysOf(effect, channel);
  const frameOf = (key: { time: number }) =>
    (key.time * span * fps) / (effect.animationDuration ?? (span || 1));
  return { time, known: keys[keyOnFrame(keys, frameOf({ time }), frameOf)] };
}

/**
 * Sets a channel's value at a time of the range; without one, the value that it has there. A look gets keys on its other
 * channels too, which keep their values.
 */
export function writeKey(range: KeyedRange, channel: AnimationChannel, time: number, value?: KeyValue): void {
  const moment = Math.max(0, Math.min(range.span, time));
  const valueNow = (other: AnimationChannel) =>
    placeOf(range, other, moment).known?.value ?? valueAt(range, other, moment);
  const values = linkedChannels(range, channel).map(
    (other) => [other, other === channel && value !== undefined ? value : valueNow(other)] as const,
  );
  for (const [other, now] of values) setKey(range, other, moment, now);
}

/** Sets the key of one channel. The curve is that of a new key. */
export function setKey(
  range: KeyedRange,
  channel: AnimationChannel,
  moment: number,
  value: KeyValue,
  curve: CurveName = 'linear',
): void {
  startKeys(range, channel);
  const { effect } = range;
  const { time, known } = placeOf(range, channel, moment);
  const keys = keysOf(effect, channel);
  if (known) {
    known.value = value;
    if (Math.abs(known.time - time) > SAME_TIME) known.time = time;
  } else if (keys.length < MAX_KEYS) {
    const added: Keyframe = { time, value, curve };
    setKeys(effect, channel, [...keys, added].sort(byTime));
  }
}

export const byTime = (a: Keyframe, b: Keyframe) => a.time - b.time;

/** Removes the keys that `isGone` names, and what is left empty by that. */
export function removeKeys(
  effect: Effect,
  channels: readonly AnimationChannel[],
  isGone: (key: Keyframe) => boolean = () => true,
): void {
  const animation = { ...effect.animation };
  for (const channel of channels) {
    const rest = keysOf(effect, channel).filter((key) => !isGone(key));
    if (rest.length) Object.assign(animation, { [channel]: rest });
    else delete animation[channel];
  }
  if (Object.keys(animation).length) effect.animation = animation;
  else patchEffect(effect, { animation: undefined, animationDuration: undefined });
}

/** Turns keys into simple settings: the first and the last of them become the start and the end. */
export function simplifyKeys(effect: Effect, channels: readonly AnimationChannel[]): void {
  for (const channel of channels) {
    const keys = keysOf(effect, channel);
    if (!keys.length) continue;
    const [first, last] = [keys[0]!.value, keys.at(-1)!.value];
    const fields = channel in endFields ? endFields[channel as keyof typeof endFields] : null;
    if (!fields) {
      // How far a move has come has no setting: it always goes all the way.
      if (channel !== 'progress') patchEffect(effect, { [channel]: last });
    } else if (!isColorChannel(channel) || first !== last) {
      patchEffect(effect, { [fields[0]]: first, [fields[1]]: last });
    }
  }
  removeKeys(effect, channels);
}
