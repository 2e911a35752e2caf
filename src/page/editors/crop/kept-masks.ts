/** Masks name places of a clip's picture: these are the masks of a part of it. */
import { clamp } from '#core/base/checks.ts';
import { cutToWindow } from '#core/base/geometry.ts';
import { neededPoints } from '#core/base/simplify-line.ts';
import {
  MASK_LIMITS,
  MAX_BRUSH_POINTS,
  MAX_MASK_POINTS,
  MAX_STROKE_POINTS,
  MIN_MASK_POINTS,
} from '#core/effects/looks/mask.ts';
import type { BrushMask, Mask, PicturePoint } from '#core/records/effects.ts';
import type { Layer, Rect, Size } from '#core/records/project.ts';

type Masks = Pick<Layer, 'mask' | 'brushMask'>;

/** A `region` of the whole `picture`, both in its pixels, becomes the clip's picture. */
export function keptMasks({ mask, brushMask }: Masks, picture: Size, region: Rect): Masks {
  return {
    ...(mask && { mask: keptMask(mask, picture, region) }),
    ...(brushMask && { brushMask: keptStrokes(brushMask, picture, region) }),
  };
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
  const kept = (isExact: boolean) =>
    strokes.flatMap((stroke) => {
      const size = stroke.size * growth(picture, region);
      const line = stroke.points.map(point);
      const points = withinMask(isExact && size > 1 ? widened(line, size, region) : line, true);
      return points.length ? { ...stroke, size: Math.min(1, size), points } : [];
    });
  const exact = kept(true);
  const lengths = exact.map(({ points }) => points.length);
  const fits =
    Math.max(0, ...lengths) <= MAX_STROKE_POINTS && lengths.reduce((a, b) => a + b, 0) <= MAX_BRUSH_POINTS;
  return { base, strokes: fits ? exact : kept(false) };
}

/**
 * A line for the largest brush that a mask may have, where the line was painted with a larger one: it runs as often beside itself
 * as it takes.
 */
function widened(line: readonly PicturePoint[], size: number, region: Size): PicturePoint[] {
  const shorter = Math.min(region.width, region.height);
  const [across, down] = [shorter / region.width, shorter / region.height];
  // Nobody sees small turns of so large a brush.
  const needed = neededPoints(
    line.map(([u, v]) => [u / across, v / down] as const),
    0.01,
  );
  const way = line.filter((_, at) => needed[at]);
  const reach = (size - 1) / 2;
  const rings = Math.ceil(reach / 0.8);
  const turns = 16 * Math.ceil(reach);
  return Array.from({ length: rings * turns + 1 }, (_, step) => {
    // The last one is the line itself.
    const aside = reach * (1 - Math.floor(step / turns) / rings);
    const angle = (step / turns) * 2 * Math.PI;
    const [x, y] = [aside * Math.cos(angle) * across, aside * Math.sin(angle) * down];
    const moved = way.map(([u, v]): PicturePoint => [u + x, v + y]);
    return step % 2 ? moved.toReversed() : moved;
  }).flat();
}
