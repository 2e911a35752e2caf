/** What of a clip changes with its picture when that is cropped, so that the part that is kept stays as it was seen. */
import { clamp } from '#core/base/checks.ts';
import { atScale, axisScales, fitFactor, turn, withinReach } from '#core/clips/placement.ts';
import { CORNER_KEYS, cornerHomography, MAX_CORNER, project } from '#core/effects/warp/corner-pin.ts';
import type { Corners } from '#core/records/effects.ts';
import type { Layer, Placement, Rect, Size } from '#core/records/project.ts';
import { keptMasks } from './kept-masks.ts';

type Kept = Pick<Layer, 'placement' | 'corners' | 'mask' | 'brushMask'>;

/** A `region` of the whole `picture`, both in its pixels, becomes the clip's picture. */
export function keptInPlace(clip: Kept, picture: Size, region: Rect, canvas: Size): Kept {
  const { corners } = clip;
  return {
    placement: keptPlacement(clip.placement, picture, region, canvas),
    ...(corners && { corners: keptCorners(corners, picture, region) }),
    ...keptMasks(clip, picture, region),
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
