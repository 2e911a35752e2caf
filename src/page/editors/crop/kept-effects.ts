/** Effects that name places of a clip's picture, as they are for the part of it that a crop keeps. */
import { clamp } from '#core/base/checks.ts';
import { alphaPivotEffect } from '#core/clips/alpha-geometry.ts';
import { clampView } from '#core/effects/motion/frame-zoom.ts';
import { pivotInImage } from '#core/effects/motion/motion.ts';
import type { Effect, FrameZoomView, Pin } from '#core/records/effects.ts';
import type { Layer, Rect, Size } from '#core/records/project.ts';
import { type Pull, USUAL, withinReach } from '../pins/poses.ts';

const MAX_PIVOT = 20;

/** A `region` of the whole `picture`, both in its pixels, becomes the picture of `clip`, which still has the whole one. */
export function keptEffect(effect: Effect, clip: Layer, picture: Size, region: Rect): Effect {
  if (effect.preset === 'rotate') return keptTurn(alphaPivotEffect(effect, clip), picture, region);
  if (effect.preset === 'frameZoom') return keptCamera(effect, picture, region);
  return effect.pins ? keptPins(effect, effect.pins, picture, region) : effect;
}

function keptTurn({ rotateOriginX, rotateOriginY, ...effect }: Effect, picture: Size, region: Rect): Effect {
  const [x, y] = pivotInImage({ ...effect, rotateOriginX, rotateOriginY }, picture);
  const within = (pivot: number) => clamp(pivot, -MAX_PIVOT, MAX_PIVOT);
  return {
    ...effect,
    rotatePivotX: within(((x + 0.5) * picture.width - region.x) / region.width - 0.5),
    rotatePivotY: within(((y + 0.5) * picture.height - region.y) / region.height - 0.5),
  };
}

function keptCamera(effect: Effect, picture: Size, region: Rect): Effect {
  const kept = <V extends FrameZoomView>(view: V): V => ({
    ...view,
    ...clampView({
      zoom: view.zoom,
      x: keptCentre(view.x, view.zoom, picture.width, region.x, region.width),
      y: keptCentre(view.y, view.zoom, picture.height, region.y, region.height),
    }),
  });
  const { viewFromZoom, viewFromX, viewFromY, viewKeys } = effect;
  const { viewToZoom = 1.5, viewToX = 0.5, viewToY = 0.5 } = effect;
  const to = kept({ zoom: viewToZoom, x: viewToX, y: viewToY });
  // Without a view of its own it begins with the one before it.
  const beginsAnew = [viewFromZoom, viewFromX, viewFromY].some((value) => value !== undefined);
  const from = kept({ zoom: viewFromZoom ?? 1, x: viewFromX ?? 0.5, y: viewFromY ?? 0.5 });
  return {
    ...effect,
    ...(beginsAnew && { viewFromZoom: from.zoom, viewFromX: from.x, viewFromY: from.y }),
    ...{ viewToZoom: to.zoom, viewToX: to.x, viewToY: to.y },
    ...(viewKeys && { viewKeys: viewKeys.map(kept) }),
  };
}

/**
 * Where a camera looks along one axis, so that the smaller frame shows what it showed as a part of the whole one. It doesn't
 * look beyond the part unless it already looked beyond the picture.
 */
function keptCentre(centre: number, zoom: number, whole: number, start: number, length: number): number {
  const fromMiddle = (start + length / 2 - whole / 2) / zoom;
  const kept = (centre * whole + fromMiddle - start) / length;
  const half = 0.5 / zoom;
  const wasInside = centre >= half && centre <= 1 - half;
  return wasInside ? clamp(kept, half, 1 - half) : kept;
}

/** Pins in what is cut off go with it. */
function keptPins(effect: Effect, pins: readonly Pin[], picture: Size, region: Rect): Effect {
  const [growthX, growthY] = [picture.width / region.width, picture.height / region.height];
  const pulled = <V extends Pull>(pull: V): V => ({
    ...pull,
    ...withinReach({ dx: pull.dx * growthX, dy: pull.dy * growthY }),
  });
  const growth = Math.max(picture.width, picture.height) / Math.max(region.width, region.height);
  return {
    ...effect,
    pinReach: clamp((effect.pinReach ?? USUAL.pinReach) * growth, 0.1, 1),
    pins: pins
      .map(({ keys, ...pin }) => ({
        ...pulled(pin),
        u: (pin.u * picture.width - region.x) / region.width,
        v: (pin.v * picture.height - region.y) / region.height,
        ...(keys && { keys: keys.map(pulled) }),
      }))
      .filter(({ u, v }) => u >= 0 && u <= 1 && v >= 0 && v <= 1),
  };
}
