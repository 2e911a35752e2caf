/** What of a clip changes with its picture when that is cropped, so that the part that is kept stays as it was seen. */
import { clamp } from '#core/base/checks.ts';
import { cutToWindow } from '#core/base/geometry.ts';
import { neededPoints } from '#core/base/simplify-line.ts';
import { atScale, axisScales, fitFactor, turn, withinReach } from '#core/clips/placement.ts';
import { MASK_LIMITS, MAX_MASK_POINTS, MIN_MASK_POINTS } from '#core/effects/looks/mask.ts';
import { CORNER_KEYS, cornerHomography, MAX_CORNER, project } from '#core/effects/warp/corner-pin.ts';
import type { BrushMask, Corners, Mask, PicturePoint } from '#core/records/effects.ts';
import type { Layer, Placement, Rect, Size } from '#core/records/project.ts';

type Masks = Pick<Layer, 'mask' | 'brushMask'>;
type Kept = Pick<Layer, 'placement' | 'corners'> & Masks;

/** A `region` of the whole `picture`, both in its pixels, becomes the clip's picture. */
export function keptInPlace(clip: Kept, picture: Size, region: Rect, canvas: Size): Kept {
  const { corners } = clip;
  return {
    placement: keptPlacement(clip.placement, picture, region, canvas),
    ...(corners && { corners: keptCorners(corners, picture, region) }),
    ...keptMasks(clip, picture, region),
  };
}

export function keptMasks({ mask, brushMask }: Masks, picture: Size, region: Rect): Masks {
  return {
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

/** The places that a mask may name, in fractions of its picture: far enough out for everything that is seen of it. */
const REACH: Rect = { x: -1, y: -1, width: 3, height: 3 };

/** Where a point of the whole picture is in its region. */
function pointOf(picture: Size, region: Rect) {
  return ([u, v]: Readonly<PicturePoint>): PicturePoint => [
    (u * picture.width - region.x) / region.width,
    (v * picture.height - region.y) / region.height,
  ];
}

const within = (fraction: number) => clamp(fraction, REACH.x, REACH.x + REACH.width);

function withinMask(line: readonly PicturePoint[], isOpen = false): PicturePoint[] {
  return cutToWindow(line, REACH, isOpen).map(([u, v]) => [within(u), within(v)]);
}

/** The part of an outline that a mask may reach, with as many points as it may have. */
function keptOutline(outline: readonly PicturePoint[]): PicturePoint[] {
  let points = withinMask(outline);
  for (let tolerance = 1e-4; points.length > MAX_MASK_POINTS; tolerance *= 2) {
    const needed = neededPoints(points, tolerance);
    points = points.filter((_, at) => needed[at]);
  }
  // Nothing of it is near.
  return points.length < MIN_MASK_POINTS ? Array(MIN_MASK_POINTS).fill([REACH.x, REACH.y]) : points;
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
  if (mask.shape === 'polygon') return { ...mask, ...edge, points: keptOutline(mask.points.map(point)) };
  const [left, top] = point([mask.x, mask.y]);
  const [right, bottom] = point([mask.x + mask.width, mask.y + mask.height]);
  if (mask.shape === 'ellipse' && [left, top, right, bottom].some((side) => side !== within(side))) {
    const { invert } = mask;
    const points = keptOutline(ellipsePoints(mask).map(point));
    return { shape: 'polygon', points, ...edge, ...(invert && { invert }) };
  }
  const least = 0.001;
  const [x, y] = [within(left), within(top)];
  const [width, height] = [within(right) - x, within(bottom) - y];
  return { ...mask, ...edge, x, y, width: Math.max(least, width), height: Math.max(least, height) };
}

function ellipsePoints({ x, y, width, height }: Rect): PicturePoint[] {
  return Array.from({ length: 256 }, (_, at) => {
    const angle = (at / 128) * Math.PI;
    return [x + (width * (1 + Math.cos(angle))) / 2, y + (height * (1 + Math.sin(angle))) / 2];
  });
}

function keptStrokes({ base, strokes }: BrushMask, picture: Size, region: Rect): BrushMask {
  const point = pointOf(picture, region);
  return {
    base,
    strokes: strokes.flatMap((stroke) => {
      const points = withinMask(stroke.points.map(point), true);
      const size = Math.min(1, stroke.size * growth(picture, region));
      return points.length ? { ...stroke, size, points } : [];
    }),
  };
}
