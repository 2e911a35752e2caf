/** How the editor of sprites begins a sheet and names its actions. */

import type { Sprite, SpriteAction } from '#core/records/graphics.ts';
import type { Layer } from '#core/records/project.ts';

/** As many cells along one side of a sheet as a sprite may have. */
const MOST_CELLS = 64;

/** A strip of square frames is a sheet of one row at once. */
export function firstSprite({ dimensions: { width, height } }: Layer): Partial<Sprite> {
  const columns = Math.max(1, Math.min(MOST_CELLS, Math.round(width / height)));
  return { columns, rows: 1 };
}

export function actionLabel({ name, from, to }: SpriteAction): string {
  return `${name} (${from + 1}~${to + 1})`;
}
