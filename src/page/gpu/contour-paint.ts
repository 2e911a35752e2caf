/** The gradient, fills or texture of a shape that follows a video, cut out by the video's coverage. */

import type { SceneLayer } from '#core/frame/types.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import { canvasImageVersion } from '../draw/canvas-images.ts';
import { drawShapeCanvas, evenRasterSize } from '../draw/shape-canvas.ts';
import { type Device, fullPass } from './device.ts';
import { type Output, outputMatrix, type Picture } from './picture.ts';
import { createProgram } from './program.ts';
import type { RasterCanvas } from './raster-types.ts';
import contourPaintShader from './shaders/contour-paint.glsl?raw';
import type { Target, Targets } from './targets.ts';
import type { Textures } from './textures.ts';

type ContourPaint = NonNullable<SceneLayer['contourPaint']>;

export interface ContourPaints {
  /** The paint in the form of the node's picture, over the whole texture. */
  apply(node: SceneLayer & { contourPaint: ContourPaint }, picture: Picture, output: Output): Target;
  forget(keep: ReadonlySet<string>): void;
  dispose(): void;
}

/**
 * Added to a clip's id, so the paint's texture has a key apart from the bare id.
 */
export const CONTOUR_PAINT = '#contour-paint';

export function createContourPaints(device: Device, targets: Targets, textures: Textures): ContourPaints {
  const program = createProgram(device.gl, contourPaintShader);
  // The last canvas of each clip, with the values it was drawn from.
  const rasters = new Map<string, { key: unknown[]; canvas: RasterCanvas }>();

  function raster(id: string, look: ContourPaint, width: number, height: number): RasterCanvas {
    // Everything the drawing depends on. Parts are compared by identity, so a paint changed in
    // place would go unnoticed; it has to be a new object.
    const key = [look.paint, look.fill, look.width, look.height, width, height, canvasImageVersion()];
    const known = rasters.get(id);
    if (known?.key.every((part, index) => part === key[index])) return known.canvas;
    // A changed key gets a new canvas; the one before is replaced, never drawn over.
    const canvas = new OffscreenCanvas(width, height);
    drawShapeCanvas(canvas, paintedBox(look), { pixelWidth: width, pixelHeight: height });
    rasters.set(id, { key, canvas });
    return canvas;
  }

  return {
    apply(node, picture, output) {
      const [a, b, c, d] = outputMatrix(picture, output);
      // The size in output pixels of the whole texture, not just the part that `uv` shows. A rect
      // 100 wide, scaled by 2 and showing half the texture, gives 200 / 0.5 = 400. Mirrored parts
      // count by their absolute value, and 0.001 keeps an empty one from dividing by zero.
      const shown = {
        width: (picture.rect.width * Math.hypot(a, b)) / Math.max(0.001, Math.abs(picture.uv[2])),
        height: (picture.rect.height * Math.hypot(c, d)) / Math.max(0.001, Math.abs(picture.uv[3])),
      };
      const { width, height } = evenRasterSize(node.contourPaint, shown, device.maxSize);
      const canvas = raster(node.id, node.contourPaint, width, height);
      const paint = textures.get(node.id + CONTOUR_PAINT, canvas, false).texture;
      const target = targets.create(width, height);
      targets.draw(target, fullPass(program, { source: picture.texture, paint }));
      return target;
    },
    forget(keep) {
      // Only canvases go here, by the bare clip id; the uploaded paint is held by `textures` under
      // the longer key.
      for (const id of rasters.keys()) if (!keep.has(id)) rasters.delete(id);
    },
    dispose: () => program.dispose(),
  };
}

/** A plain box of the shape's size with nothing but its paint. */
function paintedBox({ width, height, fill, paint }: ContourPaint): Partial<ShapeRecord> {
  // Opaque, without a stroke or round corners, so the paint fills the box to its edges and the
  // form comes from the video's coverage alone.
  return {
    type: 'rectangle',
    width,
    height,
    fill,
    paint,
    fillOpacity: 1,
    strokeEnabled: false,
    regular: false,
    outerRadius: 0,
    innerRadius: 0,
  };
}
