/** Joins pictures, each a frame, to one sprite sheet. */

import { spriteGrid } from '#core/graphics/sprite.ts';
import { t } from '#core/language/i18n.ts';
import type { Sprite } from '#core/records/graphics.ts';
import type { Size } from '#core/records/project.ts';
import { blankCanvas, canvasBlob, contextOf } from '../../draw/canvas.ts';

/**
 * Decodes the chosen pictures in name order, sizes one common cell to hold the largest of them,
 * and draws each into its place on a grid. The result is a PNG file together with the columns,
 * rows and count that describe it.
 */
const MAX_SIDE = 8192;
/** In the order of their numbers: walk2 comes before walk10. */
const names = new Intl.Collator(undefined, { numeric: true });

export interface PackedFrames {
  readonly file: File;
  readonly sprite: Partial<Sprite>;
}

export async function packFrames(files: readonly File[]): Promise<PackedFrames> {
  const count = files.length;
  const grid = spriteGrid(count);
  const frames: ImageBitmap[] = [];
  /** As large as the widest and the highest frame. */
  const cell: Size = { width: 0, height: 0 };
  try {
    // Sorting makes a copy, so the caller's array keeps its order.
    for (const file of files.toSorted((a, b) => names.compare(a.name, b.name))) {
      const frame = await createImageBitmap(file);
      frames.push(frame);
      cell.width = Math.max(cell.width, frame.width);
      cell.height = Math.max(cell.height, frame.height);
      // Cells only ever grow, so the first excess is final and the remaining files needn't be
      // decoded.
      if (cell.width * grid.columns > MAX_SIDE || cell.height * grid.rows > MAX_SIDE) {
        throw new Error(t('프레임이 너무 크거나 많습니다. 시트는 가로·세로 8192px까지입니다.'));
      }
    }
    const sheet = blankCanvas(cell.width * grid.columns, cell.height * grid.rows);
    const context = contextOf(sheet);
    for (const [index, frame] of frames.entries()) {
      // With 2 columns and cells of 64 by 48, index 2 lands at left 0, top 48.
      const left = (index % grid.columns) * cell.width;
      const top = Math.floor(index / grid.columns) * cell.height;
      // Smaller frames are centred, not scaled: 20 by 40 gets margins of 22 and 4.
      context.drawImage(frame, left + (cell.width - frame.width) / 2, top + (cell.height - frame.height) / 2);
    }
    const png = canvasBlob(sheet);
    if (!png) throw new Error(t('스프라이트 시트를 만들지 못했습니다.'));
    const file = new File([png], `${stemOf(files[0]!.name)}-sprite.png`, { type: 'image/png' });
    return { file, sprite: { ...grid, count } };
  } finally {
    // Bitmaps hold memory until closed, so this also runs after a failure.
    for (const frame of frames) frame.close();
  }
}

/** The name that the frames have in common, without their numbers. */
function stemOf(name: string): string {
  // `walk_0010.png` becomes `walk`; `0001.png` leaves nothing and becomes `sprite`.
  const stem = name.replace(/\.[^.]*$/, '').replace(/[-_ ]?\d+$/, '');
  return stem || 'sprite';
}
