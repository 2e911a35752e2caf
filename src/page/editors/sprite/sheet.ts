/** A clip's picture as a sprite sheet, whose `dimensions` are those of one cell. */
import { roundTo } from '#core/base/checks.ts';
import type { Layer, Size } from '#core/document/types.ts';
import { normalizeSprite } from '#core/graphics/sprite.ts';
import type { Sprite, SpriteAction } from '#core/graphics/types.ts';

/** As many cells along one side of a sheet as a sprite may have. */
const MOST_CELLS = 64;

function sheetSize({ sprite, dimensions: { width, height } }: Layer): Size {
  if (!sprite) return { width, height };
  // A third of a side has no end of digits, so that three of them are not quite the side.
  return { width: roundTo(width * sprite.columns, 1e6), height: roundTo(height * sprite.rows, 1e6) };
}

/** Cuts the clip's picture into cells, or shows it whole again. Throws, with nothing changed, what the person should read. */
export function setSprite(clip: Layer, wanted: Partial<Sprite> | null): void {
  const sprite = normalizeSprite(wanted);
  const { width, height } = sheetSize(clip);
  if (!sprite) {
    delete clip.sprite;
    clip.dimensions = { width, height };
    return;
  }
  clip.sprite = sprite;
  clip.dimensions = { width: width / sprite.columns, height: height / sprite.rows };
  delete clip.alphaSelection;
}

/** A strip of square frames is a sheet of one row at once. */
export function firstSprite({ dimensions: { width, height } }: Layer): Partial<Sprite> {
  const columns = Math.max(1, Math.min(MOST_CELLS, Math.round(width / height)));
  return { columns, rows: 1 };
}

/** The sheet with other numbers. A changed grid uses all of its cells; actions that no longer fit go. */
export function changedSheet(sprite: Sprite, change: Partial<Sprite>): Sprite {
  const changed = { ...sprite, ...change };
  if (changed.columns !== sprite.columns || changed.rows !== sprite.rows) {
    changed.count = changed.columns * changed.rows;
  }
  return { ...changed, actions: changed.actions.filter(({ to }) => to < changed.count) };
}

export function actionLabel({ name, from, to }: SpriteAction): string {
  return `${name} (${from + 1}~${to + 1})`;
}
