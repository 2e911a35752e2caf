/** What a piece of an effect range needs to go on as the whole range did. */

import { clamp } from '../../base/checks.ts';
import { type CurveName, ease } from '../../base/easing.ts';
import { SAME_TIME, type Span } from '../../clips/time-span.ts';
import type {
  Animation,
  AnimationChannel,
  Effect,
  EffectSegment,
  Keyframe,
  NumberChannel,
} from '../../records/effects.ts';
import type { Layer } from '../../records/project.ts';
import { normalizeEffect } from '../effects.ts';
import { DEFAULT_LIGHT, LIGHT_MOTION, lightFrame } from '../looks/light.ts';
import { clipStyleAt } from '../style-ranges.ts';
import { rangeFrames } from '../time-range.ts';
import {
  animatedColor,
  animatedValue,
  animationChannels,
  colorChannels,
  MAX_KEYS,
  MAX_VIEW_KEYS,
} from './animation.ts';
import { viewControl, viewPosition, viewStateAt } from './frame-zoom.ts';
import { chainAt, type Moment, momentOf, rotationStateAt, zoomStateAt } from './motion.ts';
import { movePoint } from './move-path.ts';

export const FOREVER = Number.POSITIVE_INFINITY;
/** Of a straight move, in canvas pixels. */
const MAX_DISTANCE = 10000;

/** The settings that hold the start and the end of a change of style. Either may be missing: then the clip's own counts. */
export const STYLE_ENDS = [
  ['shapeFillFrom', 'shapeFillTo', 'fill'],
  ['shapeStrokeFrom', 'shapeStrokeTo', 'stroke'],
  ['shapeFillOpacityFrom', 'shapeFillOpacityTo', 'fillOpacity'],
  ['shapeStrokeOpacityFrom', 'shapeStrokeOpacityTo', 'strokeOpacity'],
  ['shapeDashOffsetFrom', 'shapeDashOffsetTo', 'strokeDashOffset'],
] as const;

/** `ranges` are all of the clip's. Loops begin anew in a piece, and repeated motions play in full. */
export function effectPart(
  clip: Pick<Layer, 'shape' | 'text'>,
  ranges: readonly EffectSegment[],
  range: EffectSegment,
  piece: Span,
  fps: number,
): Effect {
  const frames = rangeFrames(range, FOREVER, fps);
  const first = Math.round(piece.start * fps);
  const last = Math.round(piece.end * fps) - 1;
  const e = normalizeEffect(range.effect);
  const isWhole = first <= frames.start && last >= frames.end - 1;
  if (isWhole || range.end === null || e.repeat) return range.effect;

  const from = momentOf(e, frames, first, fps);
  const to = momentOf(e, frames, last, fps);
  const curve = partCurve(e.curve, from.time / from.span, to.time / to.span);
  const isKeyed = Object.values(e.animation ?? {}).some((keys) => keys.length);
  if (e.preset === 'blur' || e.preset === 'shapeStyle' || e.preset === 'textStyle') {
    const ends =
      e.preset === 'blur' ? blurEnds(e, from, to) : styleEnds(clip, ranges, e, [first, last], frames, fps);
    const part: Effect = { ...e, ...ends, curve };
    return isKeyed ? keyedPart(part, from, to) : part;
  }
  if (isKeyed) return keyedPart(e, from, to);
  if (e.preset === 'move') {
    // The beginning of a straight way is a shorter one; of all others only keys show a part.
    if (first <= frames.start && !e.movePath) {
      const { x, y } = movePoint(e, to.progress);
      return { ...e, curve, moveDistance: Math.min(MAX_DISTANCE, Math.hypot(x, y)) };
    }
    const keys = [from, to].map(({ time, progress }) => ({ time: time - from.time, value: progress, curve }));
    return { ...e, animation: { progress: first < last ? keys : keys.slice(1) } };
  }
  if (e.preset === 'zoom') {
    const [zoomFrom, zoomTo] = [first, last].map((frame) =>
      within('zoom', zoomStateAt(ranges, frame, FOREVER, fps).scale),
    );
    return {
      ...e,
      curve,
      zoomFrom: zoomFrom!,
      zoomTo: zoomTo!,
      ...(e.zoomTo === undefined && { zoomHold: false }),
    };
  }
  if (e.preset === 'rotate') {
    const [start, end] = [first, last].map((frame) =>
      within('rotation', rotationStateAt(ranges, frame, FOREVER, fps).angle),
    );
    return { ...e, curve, rotateFrom: start!, rotateTo: end! };
  }
  if (e.preset === 'light') return lightPart(e, from, to);
  if (e.preset === 'frameZoom') return cameraPart(ranges, e, [first, last], frames, curve, fps);
  return range.effect;
}

/**
 * The effect of a range whose clip no longer has the ranges before it: what it went on from becomes a start of its own. Its
 * motion stays whole.
 */
export function effectAlone(
  clip: Pick<Layer, 'shape' | 'text'>,
  others: readonly EffectSegment[],
  range: EffectSegment,
  fps: number,
): Effect {
  const e = normalizeEffect(range.effect);
  const { start } = rangeFrames(range, FOREVER, fps);
  // Without any, it goes on from the clip itself, which may still be edited.
  if (!chainAt(others, e.preset, start - 1, FOREVER, fps).length) return range.effect;
  switch (e.preset) {
    case 'zoom':
      if (e.zoomTo === undefined) return range.effect;
      return { zoomFrom: within('zoom', zoomStateAt(others, start, FOREVER, fps).scale), ...e };
    case 'rotate':
      return { rotateFrom: within('rotation', rotationStateAt(others, start, FOREVER, fps).angle), ...e };
    case 'frameZoom': {
      const { zoom, x, y } = viewStateAt(others, start, FOREVER, fps);
      return { viewFromZoom: zoom, viewFromX: x, viewFromY: y, ...e };
    }
    case 'shapeStyle':
    case 'textStyle': {
      const style = clipStyleAt(clip, others, start, fps, e.preset);
      const starts = STYLE_ENDS.filter(([, to]) => e[to] !== undefined).map(([from, , key]) => [
        from,
        style[key],
      ]);
      return { ...(Object.fromEntries(starts) as Partial<Effect>), ...e };
    }
    default:
      return range.effect;
  }
}

/** Rounding, and turns that add up, go past what a document may hold. */
export function within(channel: NumberChannel, value: number): number {
  return clamp(value, ...animationChannels[channel]);
}

function blurEnds(e: Effect, from: Moment, to: Moment): Partial<Effect> {
  const { blurFrom = 10 } = e;
  const { blurTo = blurFrom } = e;
  const at = ({ progress }: Moment) => within('blur', blurFrom + (blurTo - blurFrom) * progress);
  return { blurFrom: at(from), blurTo: at(to) };
}

function styleEnds(
  clip: Pick<Layer, 'shape' | 'text'>,
  ranges: readonly EffectSegment[],
  e: Effect,
  [first, last]: readonly [first: number, last: number],
  { start }: { start: number },
  fps: number,
): Partial<Effect> {
  const preset = e.preset as 'shapeStyle' | 'textStyle';
  const [a, b] = [first, last].map((frame) => clipStyleAt(clip, ranges, frame, fps, preset)) as [
    Style,
    Style,
  ];
  const ends = STYLE_ENDS.flatMap(([from, to, key]) => {
    if (e[from] === undefined && e[to] === undefined) return [];
    // The beginning goes on from what is there, as the whole did.
    return first > start
      ? [
          [from, a[key]],
          [to, b[key]],
        ]
      : [[to, b[key]]];
  });
  return Object.fromEntries(ends);
}

type Style = ReturnType<typeof clipStyleAt>;

/** The light goes on from where it has turned to, and doesn't fade at the cut. */
function lightPart(e: Effect, from: Moment, to: Moment): Effect {
  const { angle } = lightFrame(e, from.time / from.span, from.time, 1, ease);
  const { lightTurn = LIGHT_MOTION.lightTurn, lightAngleCurve = e.curve } = e;
  const [turned, turning] = [from, to].map(({ time, span }) => ease(time / span, lightAngleCurve));
  return {
    ...e,
    light: { ...DEFAULT_LIGHT, ...e.light, angle },
    lightFade: 0,
    ...(e.lightAngleMode === 'ramp' && {
      lightTurn: lightTurn * (turning! - turned!),
      lightAngleCurve: partCurve(lightAngleCurve, from.time / from.span, to.time / to.span),
    }),
  };
}

/** The curve that comes nearest to a part of another one: the halves of a smooth one are those at its sides. */
function partCurve(curve: CurveName | undefined, from: number, to: number): CurveName {
  if (curve === 'smooth') return to <= 0.5 ? 'easeIn' : from >= 0.5 ? 'easeOut' : 'smooth';
  const keepsShape = curve === 'easeIn' ? from === 0 : to === 1;
  return curve && keepsShape ? curve : 'linear';
}

function cameraPart(
  ranges: readonly EffectSegment[],
  e: Effect,
  [first, last]: [first: number, last: number],
  { start, end }: { start: number; end: number },
  curve: CurveName,
  fps: number,
): Effect {
  const [a, b] = [first, last].map((frame) => viewStateAt(ranges, frame, FOREVER, fps)) as [View, View];
  if (viewControl(e) === 'keys' && e.viewKeys?.length) {
    const [from, to] = [first, last].map((frame) => viewPosition(frame, start, end)) as [number, number];
    const inside = e.viewKeys.filter(({ t }) => t > from && t < to).slice(2 - MAX_VIEW_KEYS);
    const moved = inside.map((key) => ({ ...key, t: (key.t - from) / (to - from) }));
    return { ...e, viewKeys: [{ t: 0, ...a }, ...moved, ...(to > from ? [{ t: 1, ...b }] : [])] };
  }
  if (e.viewInstant) return e;
  return {
    ...e,
    curve,
    ...{ viewFromZoom: a.zoom, viewFromX: a.x, viewFromY: a.y },
    ...{ viewToZoom: b.zoom, viewToX: b.x, viewToY: b.y },
  };
}

type View = ReturnType<typeof viewStateAt>;

/** The keys between two moments, with new ones at both. Their times are seconds after the first one. */
export function keyedPart(e: Effect, from: Moment, to: Moment): Effect {
  const { span } = from;
  const length = to.time - from.time;
  const scale = e.animationDuration ? span / e.animationDuration : 1;
  const part = ([channel, keys]: [string, readonly Keyframe[]]) => {
    const at = (time: number) =>
      colorChannels.some((name) => name === channel)
        ? animatedColor(e, channel as 'shapeFillColor', time, '', span)
        : within(channel as 'zoom', animatedValue(e, channel as 'zoom', time, 0, span));
    const placed = keys.map((key) => ({ ...key, time: key.time * scale }));
    const inside = placed
      .filter(({ time }) => time > from.time + SAME_TIME && time < to.time - SAME_TIME)
      .slice(2 - MAX_KEYS);
    const before = placed.findLast(({ time }) => time <= from.time + SAME_TIME);
    const edge = { time: from.time, value: at(from.time), curve: before?.curve ?? 'linear' };
    const end = { time: to.time, value: at(to.time), curve: 'linear' as const };
    const all = keys.length ? [edge, ...inside, ...(length > 0 ? [end] : [])] : [];
    return [channel, all.map((key) => ({ ...key, time: key.time - from.time }))];
  };
  const channels = Object.entries(e.animation ?? {}) as [AnimationChannel, Keyframe[]][];
  const { animationDuration: _, ...rest } = e;
  const animation = Object.fromEntries(channels.map(part)) as Animation;
  return {
    ...rest,
    ...(e.animation && { animation }),
    ...(length > 0 && { animationDuration: length }),
  };
}
