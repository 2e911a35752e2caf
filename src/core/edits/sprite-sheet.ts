/** A clip's picture as a sprite sheet, whose `dimensions` are those of one cell. */
import { normalizeSprite, sheetSize, shownSize } from '../graphics/sprite.ts';
import type { Sprite } from '../records/graphics.ts';
import type { Layer } from '../records/project.ts';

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
  clip.dimensions = shownSize({ width, height }, sprite);
  delete clip.alphaSelection;
}

/** The sheet with other numbers. A changed grid uses all of its cells; actions that no longer fit go. */
export function changedSheet(sprite: Sprite, change: Partial<Sprite>): Sprite {
  const changed = { ...sprite, ...change };
  if (changed.columns !== sprite.columns || changed.rows !== sprite.rows) {
    changed.count = changed.columns * changed.rows;
  }
  return { ...changed, actions: changed.actions.filter(({ to }) => to < changed.count) };
}
