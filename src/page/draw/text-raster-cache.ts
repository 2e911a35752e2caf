/** Shares one rendering between equal captions, wherever they stand and in whichever undo step. */

import { normalizeText } from '#core/graphics/text/text.ts';
import type { Layer } from '#core/records/project.ts';

type TextLayer = Pick<Layer, 'text'>;

export interface TextRasterCache<L extends TextLayer, Fonts, Raster> {
  /** `fonts` is any JSON value that tells the fonts and pictures in use apart. Throws for an invalid text. */
  get(layer: L, width: number, fonts: Fonts): Promise<Raster>;
}

export function createTextRasterCache<L extends TextLayer, Fonts, Raster>(
  render: (layer: L, width: number, fonts: Fonts) => Raster | Promise<Raster>,
): TextRasterCache<L, Fonts, Raster> {
  const rasters = new Map<string, Promise<Raster>>();
  return {
    get(layer, width, fonts) {
      const key = JSON.stringify([normalizeText(layer.text), width, fonts]);
      let raster = rasters.get(key);
      if (!raster) {
        const fresh = Promise.resolve().then(() => render(layer, width, fonts));
        raster = fresh;
        rasters.set(key, fresh);
        // The next request may do better.
        fresh.catch(() => {
          if (rasters.get(key) === fresh) rasters.delete(key);
        });
      }
      return raster;
    },
  };
}
