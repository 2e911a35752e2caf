/** What a piece of an effect range needs to go on as the whole range did. */
import type { Span } from '../../document/time-span.ts';
import { normalizeEffect } from '../effects.ts';
import { DEFAULT_LIGHT, LIGHT_MOTION, lightFrame } from '../looks/light.ts';
import { rangeFrames } from '../time-range.ts';
import type { Animation, AnimationChannel, CurveName, Effect, EffectSegment, Keyframe } from '../types.ts';
import {
  animatedColor,
  animatedValue,
  colorChannels,
  ease,
  MAX_KEYS,
  MAX_VIEW_KEYS,
  mixHex,
} from './animation.ts';
import { viewControl, viewPosition, viewStateAt } from './frame-zoom.ts';
import { type Moment, momentOf, rotationStateAt, zoomStateAt } from './motion.ts';
import { movePoint } from './move-path.ts';

const FOREVER = Number.POSITIVE_INFINITY;

/** Settings that hold the start and the end of a change. */
const PAIRS = [
  ['blurFrom', 'blurTo'],
  ['shapeFillFrom', 'shapeFillTo'],
  ['shapeStrokeFrom', 'shapeStrokeTo'],
  ['shapeFillOpacityFrom', 'shapeFillOpacityTo'],
  ['shapeStrokeOpacityFrom', 'shapeStrokeOpacityTo'],
  ['shapeDashOffsetFrom', 'shapeDashOffsetTo'],
] as const;

/** `ranges` are all of the clip's. Loops begin anew in a piece, and repeated motions play in full. */
export function effectPart(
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
  if (Object.values(e.animation ?? {}).some((keys) => keys.length)) return keyedPart(e, from, to);
  if (e.preset === 'move') {
    // The beginning of a straight way is a shorter one; of all others only keys show a part.
    if (first <= frames.start && !e.movePath) {
      const { x, y } = movePoint(e, to.progress);
      return { ...e, curve, moveDistance: Math.hypot(x, y) };
    }
    const keys = [from, to].map(({ time, progress }) => ({ time: time - from.time, value: progress, curve }));
    return { ...e, animation: { progress: first < last ? keys : keys.slice(1) } };
  }
  if (e.preset === 'zoom' && e.zoomTo !== undefined) {
    const [zoomFrom, zoomTo] = [first, last].map((frame) => zoomStateAt(ranges, frame, FOREVER, fps).scale);
    return { ...e, curve, zoomFrom: zoomFrom!, zoomTo: zoomTo! };
  }
  if (e.preset === 'rotate') {
    const [start, end] = [first, last].map((frame) => rotationStateAt(ranges, frame, FOREVER, fps).angle);
    return { ...e, curve, rotateFrom: start!, rotateTo: end! };
  }
  if (e.preset === 'light') return lightPart(e, from, to);
  if (e.preset === 'frameZoom') return cameraPart(ranges, e, [first, last], frames, curve, fps);
  const changes = PAIRS.flatMap(([start, end]) => {
    const [a, b] = [e[start], e[end]];
    if (a === undefined || b === undefined || a === b) return [];
    return [
      [start, between(a, b, from.progress)],
      [end, between(a, b, to.progress)],
    ];
  });
  return changes.length ? { ...e, curve, ...(Object.fromEntries(changes) as Partial<Effect>) } : range.effect;
}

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

function between(a: number | string, b: number | string, k: number): number | string {
  return typeof a === 'number' ? a + (Number(b) - a) * k : mixHex(a, String(b), k);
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
        : animatedValue(e, channel as 'zoom', time, 0, span);
    const placed = keys.map((key) => ({ ...key, time: key.time * scale }));
    const inside = placed.filter(({ time }) => time > from.time && time < to.time).slice(2 - MAX_KEYS);
    const before = placed.findLast(({ time }) => time <= from.time);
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
