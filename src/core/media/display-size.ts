import type { LocalVideoFacts } from './types.ts';

/** Width and height of a film as it is shown. */
export function displaySize({
  width,
  height,
  rotation,
  pixelShape,
}: Pick<LocalVideoFacts, 'width' | 'height' | 'rotation' | 'pixelShape'>): [width: number, height: number] {
  const shown = Math.round(width * pixelShape);
  return Math.abs(Math.round(rotation / 90)) % 2 === 1 ? [height, shown] : [shown, height];
}
