/**
 * What the compositor asks of the pictures it draws itself: texts, shapes and painted masks.
 * `createRasters(maxSize)` in `rasters.ts` makes them; each compositor has its own.
 */

import type { Matrix } from '#core/base/matrix.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import type { RasterCanvas } from '../draw/canvas.ts';

export type { RasterCanvas };

/**
 * Canvases are kept by key: the same canvas object comes back as long as nothing about the raster changed,
 * and a new object when something did, since the texture cache uploads by the object's identity.
 */
export interface Rasters {
  /** A text whose fonts are ready. `sourceId` is the node's frame source, `stageWidth` the level's width. */
  text(node: SceneLayer, sourceId: string, stageWidth: number): RasterCanvas;
  /**
   * A shape at its size on the output; `full` maps the node's box to output pixels.
   * The node comes back with `content`, `region`, `fieldRegion` or `uv` changed where arrowheads widen it.
   */
  shape(node: SceneLayer, full: Matrix): { canvas: RasterCanvas; node: SceneLayer };
  /** The painted mask of a node with `brushMask`, for a grade pass of this size. */
  brushMask(node: SceneLayer, width: number, height: number): RasterCanvas;
  /**
   * Drops the rasters of clips that aren't shown: shapes and masks whose node id, cut before any `#view`,
   * isn't in `keep`, and texts whose source id isn't.
   */
  forget(keep: ReadonlySet<string>): void;
  clear(): void;
}
