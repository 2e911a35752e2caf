/** A part of a longer motion as a motion of its own, for whoever wants to edit the part alone. */
import { clamp } from '../../base/checks.ts';
import { ease } from '../../base/easing.ts';
import type { Effect, EffectSegment, LightFrame, PresetId } from '../../records/effects.ts';
import type { Layer } from '../../records/project.ts';
import { BLUR_DEFAULTS } from '../looks/blur.ts';
import { DEFAULT_LIGHT, LIGHT_MOTION, lightFrame, normalizeLight } from '../looks/light.ts';
import { clipStyleAt } from '../style-ranges.ts';
import { withRange } from '../time-range.ts';
import { animationChannels } from './animation.ts';
import { viewStateAt } from './frame-zoom.ts';
import { keyframeModeOn } from './keyframe-mode.ts';
import { type Moment, momentOf, motionFrames } from './moment.ts';
import { rotationStateAt, zoomStateAt } from './motion.ts';
import { ownKeys } from './own-keys.ts';

const FOREVER = Number.POSITIVE_INFINITY;
/** Keys may drive some of their values, while the others go from a start to an end. */
const PARTLY_KEYED: ReadonlySet<PresetId> = new Set(['blur', 'shapeStyle', 'textStyle']);

/**
 * The effect that starts and ends as the range does, where its settings can say so; in between it goes evenly. Loops and
 * repeats begin anew. `all` are the clip's ranges.
 */
export function ownEffect(
  clip: Pick<Layer, 'shape' | 'text'>,
  all: readonly EffectSegment[],
  range: EffectSegment,
  fps: number,
): Effect {
  if (range.effect.repeat) return range.effect;
  const ranges = withRange(all, range);
  const frames = motionFrames(range, FOREVER, fps);
  const isKeyed = keyframeModeOn(range.effect);
  const e = isKeyed ? ownKeys(range.effect, frames, fps) : range.effect;
  if (isKeyed && !PARTLY_KEYED.has(e.preset)) return e;
  const ends = [frames.start, frames.end - 1] as const;
  const at = <Value>(read: (frame: number) => Value) => ends.map(read) as [from: Value, to: Value];
  const { curve: _, ...even } = e;
  switch (e.preset) {
    case 'zoom': {
      const [zoomFrom, zoomTo] = at((frame) => zoomStateAt(ranges, frame, FOREVER, fps).scale);
      return {
        ...even,
        zoomFrom: clamp(zoomFrom, ...animationChannels.zoom),
        zoomTo: clamp(zoomTo, ...animationChannels.zoom),
        // An older one, which knows only a strength, goes back.
        ...(e.zoomTo === undefined && { zoomHold: false }),
      };
    }
    case 'rotate': {
      const [rotateFrom, rotateTo] = at((frame) => rotationStateAt(ranges, frame, FOREVER, fps).angle);
      return { ...even, rotateFrom, rotateTo };
    }
    case 'move': {
      const [from, to] = at((frame) => momentOf(e, frames, frame, fps));
      const key = (time: number, value: number) => ({ time, value, curve: 'linear' as const });
      const progress = [key(0, from.progress), key(Math.max(1 / fps, to.time - from.time), to.progress)];
      return { ...even, animation: { progress } };
    }
    case 'blur': {
      const { blurFrom = BLUR_DEFAULTS.blurFrom, blurTo = blurFrom } = e;
      const [from, to] = at(
        (frame) => blurFrom + (blurTo - blurFrom) * momentOf(e, frames, frame, fps).progress,
      );
      return { ...even, blurFrom: from, blurTo: to };
    }
    case 'frameZoom': {
      if (e.viewInstant) return e;
      const [from, to] = at((frame) => viewStateAt(ranges, frame, FOREVER, fps));
      return {
        ...even,
        ...{ viewFromZoom: from.zoom, viewFromX: from.x, viewFromY: from.y },
        ...{ viewToZoom: to.zoom, viewToX: to.x, viewToY: to.y },
      };
    }
    case 'shapeStyle':
    case 'textStyle': {
      const { preset } = e;
      const [from, to] = at((frame) => clipStyleAt(clip, ranges, frame, fps, preset));
      const changed = STYLE_ENDS.filter(([start, end]) => e[start] !== undefined || e[end] !== undefined);
      return {
        ...even,
        ...Object.fromEntries(
          changed.flatMap(([start, end, key]) => [
            [start, from[key]],
            [end, to[key]],
          ]),
        ),
      };
    }
    case 'light':
      return {
        ...e,
        ...ownLight(
          e,
          at((frame) => momentOf(e, frames, frame, fps)),
        ),
      };
    default:
      return e;
  }
}

/** A light turns, brightens and changes its colour from one moment to another. Flickering begins anew. */
function ownLight(e: Effect, ends: readonly Moment[]): Partial<Effect> {
  const light = normalizeLight(e.light) ?? DEFAULT_LIGHT;
  const { lightTurn = LIGHT_MOTION.lightTurn, lightAngleMode, lightLevelMode, lightColorMode } = e;
  const [from, to] = ends.map(({ time, span }) => {
    const progress = span ? time / span : 0;
    const lit = lightFrame({ ...e, light: { ...light, intensity: 1 } }, progress, time, 1, ease);
    return { ...lit, level: lit.intensity, turn: lightTurn * ease(progress, e.lightAngleCurve ?? e.curve) };
  }) as [LitMoment, LitMoment];
  const { angle, color, shade, rim, relief, level } = from;
  const brightens = lightLevelMode === 'ramp' && level > 0;
  return {
    light: {
      ...light,
      angle,
      ...(brightens && { intensity: Math.min(2, light.intensity * level), shade, rim, relief }),
      ...((lightColorMode === 'ramp' || lightColorMode === 'rainbow') && { color }),
    },
    ...(lightAngleMode === 'ramp' && { lightTurn: to.turn - from.turn, lightAngleCurve: 'linear' }),
    ...(brightens && { lightLevelTo: Math.min(2, to.level / level), lightLevelCurve: 'linear' }),
    ...(lightColorMode === 'ramp' && { lightColorTo: to.color, lightColorCurve: 'linear' }),
  };
}

interface LitMoment extends LightFrame {
  level: number;
  /** In degrees. */
  turn: number;
}

/** The settings for the start and the end of a change of style. */
const STYLE_ENDS = [
  ['shapeFillFrom', 'shapeFillTo', 'fill'],
  ['shapeStrokeFrom', 'shapeStrokeTo', 'stroke'],
  ['shapeFillOpacityFrom', 'shapeFillOpacityTo', 'fillOpacity'],
  ['shapeStrokeOpacityFrom', 'shapeStrokeOpacityTo', 'strokeOpacity'],
  ['shapeDashOffsetFrom', 'shapeDashOffsetTo', 'strokeDashOffset'],
] as const;
