/** An effect range as its keys are measured and read. */

import { ease } from '#core/base/easing.ts';
import { zoomRange } from '#core/effects/effect-defaults.ts';
import { BLUR_DEFAULTS } from '#core/effects/looks/blur.ts';
import { animatedColor, animatedValue, mixHex } from '#core/effects/motion/animation.ts';
import { phase } from '#core/effects/motion/extended-motion.ts';
import { motionFrame, motionFrames } from '#core/effects/motion/moment.ts';
import { gradientLine, PLAIN_STYLE, shapeStyleAt } from '#core/effects/style-ranges.ts';
import type { AnimationChannel, Effect, EffectSegment, GradientChannel } from '#core/records/effects.ts';
import type { Paint } from '#core/records/graphics.ts';
import type { Layer } from '#core/records/project.ts';
import { AFTER_ALL, heldRotation, heldZoom, rangesBefore } from '../../session/commands/live-edits.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, session } from '../../session/session.ts';
import { initialValues, isColorChannel, isLook } from './channels.ts';

/** Times are in seconds from the first frame of the motion, of which the range may show a part. */
export interface KeyedRange {
  readonly id: string;
  readonly effect: Effect;
  /** The clip that the effect changes. */
  readonly clip: Layer | undefined;
  readonly fps: number;
  /** The frame of the timeline on which it begins. */
  readonly firstFrame: number;
  /** The time of the last frame. */
  readonly span: number;
  /** The times of the first and the last frame that the range shows. */
  readonly shown: readonly [first: number, last: number];
}

export function keyedRange(range: EffectSegment): KeyedRange {
  const { durationInFrames, fps } = session.state;
  const frames = motionFrames(range, durationInFrames, fps);
  const { first, length, start, end } = frames;
  const timeOf = (frame: number) => motionFrame(frames, frame) / fps;
  return {
    id: range.id,
    effect: range.effect,
    clip: clipById(range.clipId) ?? active(),
    fps,
    firstFrame: first,
    span: Math.max(0, length - 1) / fps,
    shown: [timeOf(start), timeOf(Math.max(start, end - 1))],
  };
}

/** The value that a channel has at both ends of its range. */
export interface Ends<Value = number | string> {
  from: Value;
  to: Value;
}

/** The colours and opacities of a clip as they are without effects. */
export interface OwnLook {
  fill?: string;
  stroke?: string;
  fillOpacity?: number;
  strokeOpacity?: number;
  strokeDashOffset?: number;
  paint?: Paint;
}

export function ownLook({ effect, clip }: Pick<KeyedRange, 'effect' | 'clip'>): OwnLook {
  const { text, shape } = clip ?? {};
  if (effect.preset !== 'textStyle' || !text) return shape ?? {};
  const { color, outlineColor, fillOpacity, outlineOpacity } = text;
  return { fill: color, stroke: outlineColor, fillOpacity, strokeOpacity: outlineOpacity, paint: text };
}

/** The look that earlier ranges leave the clip with. What this one doesn't set itself starts from there. */
function heldLook(range: KeyedRange): OwnLook {
  const { effect, clip, fps } = range;
  const own = ownLook(range);
  if (!clip || !isLook(effect)) return own;
  const before = rangesBefore(clip, range);
  if (!before.length) return own;
  const { fill, stroke, fillOpacity = 1, strokeOpacity = 1, strokeDashOffset, paint } = own;
  const style = {
    fill: fill ?? PLAIN_STYLE.fill,
    stroke: stroke ?? PLAIN_STYLE.stroke,
    ...{ fillOpacity, strokeOpacity, strokeDashOffset, paint },
  };
  const preset = effect.preset === 'textStyle' ? 'textStyle' : 'shapeStyle';
  return shapeStyleAt(style, before, AFTER_ALL, session.state.durationInFrames, fps, preset);
}

const NEW_COLOR = '#76a9ff';

/** What the effect's simple settings say, whether or not the channel has keys. */
export function simpleEnds(range: KeyedRange, channel: AnimationChannel): Ends {
  const { id, effect, clip } = range;
  const look = heldLook(range);
  const own = { id, effect, ...(clip && { clipId: clip.id }) };
  const between = <Value>(from: Value, to: Value | undefined): Ends<Value> => ({ from, to: to ?? from });
  switch (channel) {
    case 'blur':
      return between(effect.blurFrom ?? BLUR_DEFAULTS.blurFrom, effect.blurTo);
    case 'zoom':
      if (effect.zoomTo === undefined) return zoomRange(effect);
      return { from: effect.zoomFrom ?? heldZoom(own), to: effect.zoomTo };
    case 'rotation': {
      const from = effect.rotateFrom ?? heldRotation(own);
      return { from, to: effect.rotateTo ?? from + 360 };
    }
    case 'progress':
      return { from: 0, to: 1 };
    case 'shapeFillOpacity':
      return between(effect.shapeFillOpacityFrom ?? look.fillOpacity ?? 1, effect.shapeFillOpacityTo);
    case 'shapeStrokeOpacity':
      return between(effect.shapeStrokeOpacityFrom ?? look.strokeOpacity ?? 1, effect.shapeStrokeOpacityTo);
    case 'shapeDashOffset':
      return between(effect.shapeDashOffsetFrom ?? look.strokeDashOffset ?? 0, effect.shapeDashOffsetTo);
    case 'shapeFillColor':
      return between(effect.shapeFillFrom ?? look.fill ?? NEW_COLOR, effect.shapeFillTo);
    case 'shapeStrokeColor':
      return between(effect.shapeStrokeFrom ?? look.stroke ?? NEW_COLOR, effect.shapeStrokeTo);
    case 'gradientFromX':
    case 'gradientFromY':
    case 'gradientToX':
    case 'gradientToY':
      return between(gradientValue(look, effect.gradientFillId, channel), undefined);
    default:
      return between((effect[channel as keyof Effect] as number) ?? initialValues[channel] ?? 0, undefined);
  }
}

function gradientValue({ paint }: OwnLook, fillId: string | undefined, channel: GradientChannel): number {
  const own = { gradientFrom: null, gradientTo: null, fills: [], ...paint };
  const line = gradientLine(own, fillId) ?? gradientLine(own)!;
  return line[channel.startsWith('gradientFrom') ? 'from' : 'to'][channel.endsWith('X') ? 'x' : 'y'];
}

/** The same, or the first and the last key where there are some. */
export function shownEnds(range: KeyedRange, channel: AnimationChannel): Ends {
  const keys = range.effect.animation?.[channel];
  return keys?.length ? { from: keys[0]!.value, to: keys.at(-1)!.value } : simpleEnds(range, channel);
}

/** What the effect makes of a channel at a time. */
export function valueAt(range: KeyedRange, channel: AnimationChannel, time: number): number | string {
  const { effect, span } = range;
  const isKeyed = Boolean(effect.animation?.[channel]?.length);
  const { from, to } = isKeyed ? { from: 0, to: 0 } : simpleEnds(range, channel);
  const progress = ease(phase(effect, time, span), effect.curve);
  if (isColorChannel(channel)) {
    const mixed = isKeyed ? '' : mixHex(String(from), String(to), progress);
    return animatedColor(effect, channel, time, mixed, span);
  }
  const [start, end] = [Number(from), Number(to)];
  return animatedValue(effect, channel, time, start + (end - start) * progress, span);
}
