/** The rectangle of a picture that a crop keeps, in pixels of the picture, and how handles drag its sides. */
import { clamp } from '#core/base/checks.ts';
import type { ResizeHandle } from '#core/clips/placement.ts';
import type { Point } from '#core/records/effects.ts';
import type { Rect, Size } from '#core/records/project.ts';

/** The least width and height that dragging a side leaves, unless there is no more. */
const MIN_SIDE = 8;
const least = (length: number) => Math.min(MIN_SIDE, length);

export type RegionHandle = ResizeHandle | 'move';

export function wholePicture({ width, height }: Size): Rect {
  return { x: 0, y: 0, width, height };
}

export function draggedRegion(start: Rect, handle: RegionHandle, by: Point, picture: Size): Rect {
  const { x, y, width, height } = start;
  if (handle === 'move') {
    return {
      ...start,
      x: clamp(x + by.x, 0, picture.width - width),
      y: clamp(y + by.y, 0, picture.height - height),
    };
  }
  const region = { ...start };
  if (handle.includes('w')) {
    region.x = clamp(x + by.x, 0, x + width - least(width));
    region.width = x + width - region.x;
  }
  if (handle.includes('e')) {
    const room = picture.width - x;
    region.width = clamp(width + by.x, least(room), room);
  }
  if (handle.includes('n')) {
    region.y = clamp(y + by.y, 0, y + height - least(height));
    region.height = y + height - region.y;
  }
  if (handle.includes('s')) {
    const room = picture.height - y;
    region.height = clamp(height + by.y, least(room), room);
  }
  return region;
}

/** Whole pixels, at least one each way. Where both its sides round up, it still ends with the picture. */
export function roundedRegion(region: Rect, picture: Size): Rect {
  const [width, height] = [region.width, region.height].map((length) => Math.max(1, Math.round(length))) as [
    number,
    number,
  ];
  return {
    x: Math.min(Math.round(region.x), picture.width - width),
    y: Math.min(Math.round(region.y), picture.height - height),
    width,
    height,
  };
}

export function isWhole({ x, y, width, height }: Rect, picture: Size): boolean {
  return x === 0 && y === 0 && width >= picture.width && height >= picture.height;
}
