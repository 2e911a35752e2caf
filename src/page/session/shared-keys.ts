/** Keys of an effect that others of its kind get when they are edited together. */
import { clone } from '#core/base/clone.ts';
import { projectEqual } from '#core/document/project-merge.ts';
import {
  animatedColor,
  animatedValue,
  channelsOf,
  colorChannels,
  endFields,
} from '#core/effects/motion/animation.ts';
import { scaledKeys } from '#core/effects/motion/moment.ts';
import { isOneOf } from '#core/graphics/value-forms.ts';
import type { AnimationChannel, Effect, EffectSegment, Keyframe } from '#core/records/effects.ts';
import { session } from './session.ts';

/**
 * Gives a range the keys of those channels that go another way than before. It keeps its others, at their moments, and its own values
 * at keys that have only moved, or stayed.
 */
export function shareKeys(before: Effect, after: Effect, { effect, ...range }: EffectSegment): void {
  const changed = channelsOf(after.preset).filter((channel) => !goesOn(before, after, channel));
  if (!changed.length) return;
  const scaleOf = (keyed: Effect) =>
    scaledKeys({ ...range, effect: keyed }, session.state.fps).animationDuration ?? 1;
  const measured = after.animation ? after : effect;
  const factor = scaleOf(measured) / scaleOf(effect);
  const animation: Partial<Record<AnimationChannel, Keyframe[]>> = {};
  for (const channel of channelsOf(after.preset)) {
    const own = keysOf(effect, channel).map((key) => ({ ...key, time: key.time * factor }));
    const keys = changed.includes(channel) ? keptValues(own, before, after, channel) : own;
    if (keys.length) animation[channel] = keys;
  }
  const { animationDuration } = measured;
  const isKeyed = Boolean(effect.animation);
  delete effect.animation;
  delete effect.animationDuration;
  if (!Object.keys(animation).length) return;
  // It would play the keys at other times than they have.
  if (!isKeyed && !after.repeat) delete effect.repeat;
  Object.assign(effect, { animation }, animationDuration !== undefined && { animationDuration });
}

const keysOf = ({ animation }: Effect, channel: AnimationChannel): readonly Keyframe[] =>
  animation?.[channel] ?? [];

function keptValues(
  own: readonly Keyframe[],
  before: Effect,
  after: Effect,
  channel: AnimationChannel,
): Keyframe[] {
  const [old, now] = [keysOf(before, channel), keysOf(after, channel)];
  // All values of a look get keys at the same moments, also those that nobody changes.
  const isStill = old.length > 0 && [...old, ...now].every(({ value }) => value === old[0]!.value);
  if (!own.length && isStill) return [];
  return now.map((key, index) => {
    const former = old.length === now.length ? old[index] : old.find(({ time }) => time === key.time);
    if (!own.length || former?.value !== key.value) return clone(key);
    const mine = own.find(({ time }) => Math.abs(time - former.time) < 1e-6);
    return { ...key, value: mine?.value ?? valueOn(own, channel, former.time) };
  });
}

function valueOn(keys: readonly Keyframe[], channel: AnimationChannel, time: number): Keyframe['value'] {
  const way = { animation: { [channel]: keys } };
  return isOneOf(colorChannels, channel)
    ? animatedColor(way, channel, time, '', 0)
    : animatedValue(way, channel, time, 0, 0);
}

/** Whether a channel only got or lost keys that lie on its way, as the others of a look do with each new key. */
function goesOn(before: Effect, after: Effect, channel: AnimationChannel): boolean {
  const [old, now] = [keysOf(before, channel), keysOf(after, channel)];
  if (!now.length) return !old.length;
  const [fewer, more] = old.length < now.length ? [old, now] : [now, old];
  if (!fewer.every((key) => more.some((other) => projectEqual(key, other)))) return false;
  const way = fewer.length ? fewer : simpleWay(before, channel, now);
  return more.every(({ time, value }) => {
    const passed = valueOn(way, channel, time);
    return passed === value || Math.abs(Number(passed) - Number(value)) < 1e-6;
  });
}

/** The way that the settings without keys describe. What they leave open stays as it is. */
function simpleWay(
  { curve = 'linear', ...effect }: Effect,
  channel: AnimationChannel,
  keys: readonly Keyframe[],
): Keyframe[] {
  const [first, last] = [keys[0]!, keys.at(-1)!];
  const fields = endFields[channel as keyof typeof endFields];
  const from = fields ? (effect[fields[0]] ?? first.value) : first.value;
  const to = fields ? (effect[fields[1]] ?? from) : channel === 'progress' ? 1 : from;
  return [
    { time: first.time, value: from, curve },
    { time: last.time, value: to, curve },
  ];
}
