/** What of a clip changes with its picture when that is cropped, so that the part that is kept stays as it was seen. */
import { clamp } from '#core/base/checks.ts';
import { atScale, axisScales, fitFactor, turn, withinReach } from '#core/clips/placement.ts';
import { fitMask, MASK_LIMITS, maskBounds } from '#core/effects/looks/mask.ts';
import { CORNER_KEYS, cornerHomography, MAX_CORNER, project } from '#core/effects/warp/corner-pin.ts';
import type { BrushMask, Corners, Mask, PicturePoint } from '#core/records/effects.ts';
import type { Layer, Placement, Rect, Size } from '#core/records/project.ts';

type Kept = Pick<Layer, 'placement' | 'corners' | 'mask' | 'brushMask'>;

/** A `region` of the whole `picture`, both in its pixels, becomes the clip's picture. */
export function keptInPlace(clip: Kept, picture: Size, region: Rect, canvas: Size): Kept {
  const { corners, mask, brushMask } = clip;
  return {
    placement: keptPlacement(clip.placement, picture, region, canvas),
    ...(corners && { corners: keptCorners(corners, picture, region) }),
    ...(mask && { mask: keptMask(mask, picture, region) }),
    ...(brushMask && { brushMask: keptStrokes(brushMask, picture, region) }),
  };
}

function keptPlacement(placement: Placement, picture: Size, region: Rect, canvas: Size): Placement {
  /** Canvas pixels for one of the picture. */
  const density = fitFactor(picture, canvas) * placement.scale;
  const [stretchX, stretchY] = axisScales(placement);
  const { cos, sin } = turn(placement);
  const x = (region.x + region.width / 2 - picture.width / 2) * stretchX * density;
  const y = (region.y + region.height / 2 - picture.height / 2) * stretchY * density;
  const centre = { x: placement.x + cos * x - sin * y, y: placement.y + sin * x + cos * y };
  return atScale({ ...placement, ...withinReach(centre, canvas) }, density / fitFactor(region, canvas));
}

function keptCorners(corners: Corners, { width, height }: Size, region: Rect): Corners {
  const { h } = cornerHomography({ x: 0, y: 0, width, height }, corners);
  const places = [
    [region.x, region.y],
    [region.x + region.width, region.y],
    [region.x + region.width, region.y + region.height],
    [region.x, region.y + region.height],
  ] as const;
  const within = (offset: number) => clamp(offset, -MAX_CORNER, MAX_CORNER);
  const moved = places.map(([x, y], index) => {
    const [toX, toY] = project(h, x, y);
    return [CORNER_KEYS[index], [within((toX - x) / region.width), within((toY - y) / region.height)]];
  });
  return Object.fromEntries(moved) as Corners;
}

/** How far outside of its picture a mask may reach, in fractions of it. */
const within = (fraction: number) => clamp(fraction, -1, 2);

/** Where a point of the whole picture is in its region. */
function pointOf(picture: Size, region: Rect) {
  return ([u, v]: Readonly<PicturePoint>): PicturePoint => [
    within((u * picture.width - region.x) / region.width),
    within((v * picture.height - region.y) / region.height),
  ];
}

/** Edges and brushes are measured by the shorter side. */
const growth = (picture: Size, region: Size) =>
  Math.min(picture.width, picture.height) / Math.min(region.width, region.height);

function keptMask(mask: Mask, picture: Size, region: Rect): Mask {
  const point = pointOf(picture, region);
  const edge: Partial<Pick<Mask, 'feather' | 'expand'>> = {};
  for (const key of ['feather', 'expand'] as const) {
    if (mask[key]) edge[key] = clamp(mask[key] * growth(picture, region), ...MASK_LIMITS[key]);
  }
  if (mask.shape === 'polygon') return { ...mask, ...edge, points: mask.points.map(point) };
  const { x, y, width, height } = maskBounds(mask);
  const [left, top] = point([x, y]);
  const [right, bottom] = point([x + width, y + height]);
  const least = 0.001;
  const box = {
    x: left,
    y: top,
    width: Math.max(least, right - left),
    height: Math.max(least, bottom - top),
  };
  return { ...fitMask(mask, box), ...edge };
}

function keptStrokes({ base, strokes }: BrushMask, picture: Size, region: Rect): BrushMask {
  const point = pointOf(picture, region);
  return {
    base,
    strokes: strokes.map((stroke) => ({
      ...stroke,
      size: Math.min(1, stroke.size * growth(picture, region)),
      points: stroke.points.map(point),
    })),
  };
}
