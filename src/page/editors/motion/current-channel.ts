/** The channel whose keys are shown and edited: in the effect tab, on the bar, and by the guides on the stage. */
import type { AnimationChannel, EffectSegment } from '#core/records/effects.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { draw } from '../../session/refresh.ts';
import { channelsOf } from './channels.ts';
import { type KeyedRange, keyedRange } from './keyed-range.ts';
import { type KeyValue, writeKey } from './keys.ts';

/** Forgotten when another range is edited: that one starts with its main channel. */
let chosen: { rangeId: string; channel: AnimationChannel } | null = null;

export function chooseChannel({ id }: KeyedRange, channel: AnimationChannel): void {
  chosen = { rangeId: id, channel };
}

export function forgetOthers(rangeId: string | undefined): void {
  if (chosen?.rangeId !== rangeId) chosen = null;
}

export function currentChannel({ id, effect, clip }: KeyedRange): AnimationChannel | undefined {
  const channels = channelsOf(effect, clip);
  return chosen?.rangeId === id && channels.includes(chosen.channel) ? chosen.channel : channels[0];
}

export function addKeyAt(
  segment: EffectSegment,
  time: number,
  value?: KeyValue,
  live = false,
  channel?: AnimationChannel,
): void {
  const range = keyedRange(segment);
  const wanted = channel ?? currentChannel(range);
  if (!wanted) return;
  // Whole frames of the timeline, also where the range begins between two.
  const frame = Math.round((segment.start + time) * range.fps);
  writeKey(range, wanted, (frame - range.firstFrame) / range.fps, value);
  if (live) draw();
  else recordEdit();
}
