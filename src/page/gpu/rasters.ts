/** The pictures that the compositor draws itself, kept as long as nothing about them changes. */

import { type UvWindow, union } from '#core/base/geometry.ts';
import type { Matrix } from '#core/base/matrix.ts';
import { leastDepth } from '#core/effects/warp/corner-pin.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import { hasArrow, isOpenPath } from '#core/graphics/shape/shape-stroke.ts';
import type { Matrix3 } from '#core/records/effects.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import type { Rect, Size } from '#core/records/project.ts';
import { drawCanvasBrushMask } from '../draw/brush-mask.ts';
import { blankCanvas } from '../draw/canvas.ts';
import { canvasImageVersion } from '../draw/canvas-images.ts';
import { textFontVersion } from '../draw/fonts.ts';
import {
  drawShapeCanvas,
  evenRasterSize,
  linePixelRatio,
  rasterArrowShape,
  shapeRasterSize,
} from '../draw/shape-canvas.ts';
import { drawTextCanvas } from '../draw/text-canvas.ts';
import { grown } from './picture.ts';
import type { RasterCanvas, Rasters } from './raster-types.ts';
import { warpReach } from './warp.ts';

interface Raster {
  canvas: RasterCanvas;
  /** What an open line's canvas covers, in layout pixels of its shape. */
  bounds?: Rect;
}

/** Everything a raster is drawn from, in texts and numbers. */
type Key = readonly (string | number | undefined)[];

/** Rasters by id, each with its key. */
class Shelf {
  readonly #rasters = new Map<string, Raster & { key: Key }>();

  get(id: string, key: Key, draw: () => Raster): Raster {
    const isSame = (raster: { key: Key }) => raster.key.every((part, index) => part === key[index]);
    const known = this.#rasters.get(id);
    if (known && isSame(known)) return known;
    // The copies that a trail leaves are alike.
    const raster = [...this.#rasters.values()].find(isSame) ?? { ...draw(), key };
    this.#rasters.set(id, raster);
    return raster;
  }

  keep(isKept: (id: string) => boolean): void {
    for (const id of this.#rasters.keys()) if (!isKept(id)) this.#rasters.delete(id);
  }
}

const MOST_MASK_PIXELS = 4 * 1024 * 1024;

/** Loops are replaced, never changed. Writing out those of a large drawing takes longer than a frame may. */
const writtenPaths = new WeakMap<object, string>();

function shapeKey({ paths, ...shape }: ShapeRecord): string[] {
  let written = paths ? writtenPaths.get(paths) : '';
  if (written === undefined) {
    written = JSON.stringify(paths);
    writtenPaths.set(paths!, written);
  }
  return [JSON.stringify(shape), written];
}

export function createRasters(maxSize: number): Rasters {
  const texts = new Shelf();
  const shapes = new Shelf();
  const masks = new Shelf();
  return {
    text(node, sourceId, stageWidth) {
      const { text, textWords, textCount } = node;
      const key = [
        JSON.stringify(text),
        stageWidth,
        textWords,
        textCount,
        canvasImageVersion(),
        textFontVersion(),
      ];
      return texts.get(sourceId, key, () => {
        const canvas = blankCanvas();
        drawTextCanvas(canvas, text, stageWidth, { visibleWords: textWords, count: textCount });
        return { canvas };
      }).canvas;
    },
    shape(node, full) {
      const { shape } = node;
      if (!shape) throw new Error('Not a shape');
      const layout = node.shapeSize ?? shape;
      const isLine = isOpenPath(shape) && !node.mesh;
      const shown = shownSize(node, full);
      const size = isLine
        ? shapeRasterSize(shown.width, shown.height, maxSize)
        : evenRasterSize(layout, shown, maxSize);
      if (hasArrow(shape) && node.mesh) throw new Error('Arrow decorations with mesh are not yet supported');
      const { width, height } = layout;
      const key = [...shapeKey(shape), width, height, size.width, size.height, canvasImageVersion()];
      const raster = shapes.get(node.id, key, () => {
        if (isLine) {
          const wanted = Math.min(size.width / width, size.height / height);
          return rasterArrowShape(shape, {
            width,
            height,
            pixelRatio: linePixelRatio(shape, layout, wanted),
          });
        }
        const canvas = blankCanvas();
        drawShapeCanvas(canvas, shape, { width, height, pixelWidth: size.width, pixelHeight: size.height });
        return { canvas };
      });
      const { canvas, bounds } = raster;
      return { canvas, node: bounds ? widened(node, bounds, layout) : node };
    },
    brushMask(node, width, height) {
      const shrink = Math.min(1, Math.sqrt(MOST_MASK_PIXELS / (width * height)));
      const size = [width, height].map((length) => Math.max(1, Math.floor(length * shrink)));
      const { brushMask } = node;
      if (!brushMask) throw new Error('Not a painted mask');
      return masks.get(node.id, [JSON.stringify(brushMask), ...size], () => ({
        canvas: drawCanvasBrushMask(blankCanvas(...size), brushMask),
      })).canvas;
    },
    forget(keep) {
      const isShown = (id: string) => keep.has(id.replace(/#view.*$/, ''));
      texts.keep((id) => keep.has(id));
      shapes.keep(isShown);
      masks.keep(isShown);
    },
    clear() {
      for (const shelf of [texts, shapes, masks]) shelf.keep(() => false);
    },
  };
}

/** The size of the whole shape on the output; a camera window that shows a part enlarges it. */
function shownSize({ content, uv }: SceneLayer, [a, b, c, d]: Matrix): Size {
  const [, , windowWidth, windowHeight] = uv ?? [0, 0, 1, 1];
  return {
    width: (content.width * Math.hypot(a, b)) / Math.max(0.001, Math.abs(windowWidth)),
    height: (content.height * Math.hypot(c, d)) / Math.max(0.001, Math.abs(windowHeight)),
  };
}

/** The node of an open line, whose picture reaches out of the shape's box by its stroke and heads. */
function widened(node: SceneLayer, bounds: Rect, layout: Size): SceneLayer {
  if (node.uv) {
    const [u, v, width, height] = node.uv;
    return {
      ...node,
      uv: [
        (u * layout.width - bounds.x) / bounds.width,
        (v * layout.height - bounds.y) / bounds.height,
        (width * layout.width) / bounds.width,
        (height * layout.height) / bounds.height,
      ],
    };
  }
  const scaleX = node.content.width / layout.width;
  const scaleY = node.content.height / layout.height;
  const whole: Rect = {
    x: node.content.x + bounds.x * scaleX,
    y: node.content.y + bounds.y * scaleY,
    width: bounds.width * scaleX,
    height: bounds.height * scaleY,
  };
  const content = node.homography ? pinnablePart(whole, node.content, node.homography.h) : whole;
  const wide: SceneLayer = { ...node, content, region: content };
  if (content !== whole) wide.uv = windowOf(content, whole);
  if (node.warps.length) {
    wide.region = union(node.region, grown(content, warpReach(node.warps)));
    // The warp's field stays where it was.
    wide.fieldRegion = node.region;
  }
  return wide;
}

/** How many times larger than the shape a corner pin may show what reaches out of it. */
const MOST_PINNED = 100;

/**
 * As much of a line's picture as a corner pin can draw. Heads may reach over the pin's horizon, the line that goes to
 * infinity; what lies close to that is far outside of the canvas.
 */
function pinnablePart(whole: Rect, box: Rect, h: Matrix3): Rect {
  const [near, far] = [leastDepth(h, box), leastDepth(h, whole)];
  const least = near / MOST_PINNED;
  if (far >= least) return whole;
  if (!(near > 0)) return box;
  const share = (near - least) / (near - far);
  const between = (key: keyof Rect) => box[key] + (whole[key] - box[key]) * share;
  return { x: between('x'), y: between('y'), width: between('width'), height: between('height') };
}

function windowOf(part: Rect, whole: Rect): UvWindow {
  return [
    (part.x - whole.x) / whole.width,
    (part.y - whole.y) / whole.height,
    part.width / whole.width,
    part.height / whole.height,
  ];
}
