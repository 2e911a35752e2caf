import type { LocalVideoFacts } from '../desktop/project-service.ts';

/** Width and height of a film as it is shown. */
export function displaySize({ width, height, rotation }: LocalVideoFacts): [width: number, height: number] {
  return Math.abs(rotation % 180) === 90 ? [height, width] : [width, height];
}
