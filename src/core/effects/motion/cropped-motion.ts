/** Turns, zooms and cameras, which name places of a clip's picture, as they are once another part of it is the whole. */
import { clamp } from '../../base/checks.ts';
import { alphaPivotEffect } from '../../clips/alpha-geometry.ts';
import type { Effect, FrameZoomView, Point, ZoomAnchor } from '../../records/effects.ts';
import type { Layer, Rect, Size } from '../../records/project.ts';
import { clampView } from './frame-zoom.ts';
import { pivotInImage, zoomAnchors } from './motion.ts';

const MAX_PIVOT = 20;

/**
 * A `region` of the `picture`, both in its pixels, becomes the picture of `clip`, which is still as it was. The region may also
 * reach beyond the picture.
 */
export function croppedMotion(effect: Effect, clip: Layer, picture: Size, region: Rect): Effect {
  if (effect.preset === 'rotate') return keptTurn(alphaPivotEffect(effect, clip), picture, region);
  if (effect.preset === 'zoom') return keptZoom(effect, picture, region);
  return effect.preset === 'frameZoom' ? keptCamera(effect, picture, region) : effect;
}

/** A place on the picture, from the centre, as a place on the region. */
const keptPlace = ({ x, y }: Point, picture: Size, region: Rect): Point => ({
  x: ((x + 0.5) * picture.width - region.x) / region.width - 0.5,
  y: ((y + 0.5) * picture.height - region.y) / region.height - 0.5,
});

/** A zoom goes to one of nine places: it gets the nearest one to where it went. */
function keptZoom(effect: Effect, picture: Size, region: Rect): Effect {
  const { zoomAnchor = 'center' } = effect;
  const { x, y } = keptPlace(zoomAnchors[zoomAnchor], picture, region);
  const farness = (anchor: ZoomAnchor) => Math.hypot(zoomAnchors[anchor].x - x, zoomAnchors[anchor].y - y);
  const names = Object.keys(zoomAnchors) as ZoomAnchor[];
  const nearest = names.reduce((best, name) => (farness(name) < farness(best) ? name : best), zoomAnchor);
  return nearest === zoomAnchor ? effect : { ...effect, zoomAnchor: nearest };
}

function keptTurn({ rotateOriginX, rotateOriginY, ...effect }: Effect, picture: Size, region: Rect): Effect {
  const [x, y] = pivotInImage({ ...effect, rotateOriginX, rotateOriginY }, picture);
  const pivot = keptPlace({ x, y }, picture, region);
  const within = (place: number) => clamp(place, -MAX_PIVOT, MAX_PIVOT);
  return { ...effect, rotatePivotX: within(pivot.x), rotatePivotY: within(pivot.y) };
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
