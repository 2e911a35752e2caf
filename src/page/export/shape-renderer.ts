/** Draws one clip as the compositor does, in the pixels of its own shape. */

import { type ShapeLooks, shapeMatrix } from '#core/frame/shape-pixels.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import type { Rect, Size } from '#core/records/project.ts';
import { blankCanvas, contextOf } from '../draw/canvas.ts';
import { closeCompositor, createCompositor } from '../gpu/compositor.ts';
import type { FrameSources } from '../gpu/frame-source.ts';

export interface ShapeRenderer {
  /** The longest side of a picture. */
  maxSize: number;
  /** The part of the shape's plane that `bounds` names, with nothing but the node on it. */
  draw(
    node: SceneLayer,
    shape: Size,
    bounds: Rect,
    looks: ShapeLooks,
    options?: DrawOptions,
  ): HTMLCanvasElement;
  /** Gives the GPU context back; there are few. */
  close(): void;
}

export interface DrawOptions {
  sources?: FrameSources;
  pixelRatio?: number;
}

export function createShapeRenderer(): ShapeRenderer {
  const canvas = document.createElement('canvas');
  const compositor = createCompositor(canvas, { antialias: false });
  const { gl } = compositor;
  return {
    maxSize: gl.getParameter(gl.MAX_TEXTURE_SIZE),
    draw(node, shape, { x, y, width, height }, looks, { sources = new Map(), pixelRatio = 1 } = {}) {
      canvas.width = width * pixelRatio;
      canvas.height = height * pixelRatio;
      const placed: SceneLayer = {
        ...node,
        matrix: shapeMatrix(node, shape, [x, y]),
        blurs: looks.blurs.map((pass) => ({ ...pass, x: (pass.x ?? 0) - x, y: (pass.y ?? 0) - y })),
        shadow: looks.shadow,
        lights: looks.lights,
      };
      compositor.render({ width, height, layers: [placed] }, sources, {
        view: { scale: pixelRatio, x: 0, y: 0 },
      });
      const picture = blankCanvas(canvas.width, canvas.height);
      contextOf(picture).drawImage(canvas, 0, 0);
      return picture;
    },
    close: () => closeCompositor(compositor),
  };
}
