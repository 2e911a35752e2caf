/** A part of a longer motion as a motion of its own, for whoever wants to edit the part alone. */
import { clamp } from '../../base/checks.ts';
import type { Effect, EffectSegment } from '../../records/effects.ts';
import type { Layer } from '../../records/project.ts';
import { BLUR_DEFAULTS } from '../looks/blur.ts';
import { clipStyleAt } from '../style-ranges.ts';
import { animationChannels } from './animation.ts';
import { viewStateAt } from './frame-zoom.ts';
import { keyframeModeOn } from './keyframe-mode.ts';
import { momentOf, motionFrames } from './moment.ts';
import { rotationStateAt, zoomStateAt } from './motion.ts';
import { ownKeys } from './own-keys.ts';

const FOREVER = Number.POSITIVE_INFINITY;

/**
 * The effect that starts and ends as the range does, where its settings can say so; in between it goes evenly. Loops and
 * repeats begin anew. `ranges` are all of the clip's.
 */
export function ownEffect(
  clip: Pick<Layer, 'shape' | 'text'>,
  ranges: readonly EffectSegment[],
  range: EffectSegment,
  fps: number,
): Effect {
  const e = range.effect;
  if (e.repeat) return e;
  const frames = motionFrames(range, FOREVER, fps);
  if (keyframeModeOn(e)) return ownKeys(e, frames, fps);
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
    default:
      return e;
  }
}

/** The settings for the start and the end of a change of style. */
const STYLE_ENDS = [
  ['shapeFillFrom', 'shapeFillTo', 'fill'],
  ['shapeStrokeFrom', 'shapeStrokeTo', 'stroke'],
  ['shapeFillOpacityFrom', 'shapeFillOpacityTo', 'fillOpacity'],
  ['shapeStrokeOpacityFrom', 'shapeStrokeOpacityTo', 'strokeOpacity'],
  ['shapeDashOffsetFrom', 'shapeDashOffsetTo', 'strokeDashOffset'],
] as const;
