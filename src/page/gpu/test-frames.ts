/** Small scenes for tests: pictures made of numbers, drawn by a compositor of their own, read back as numbers. */

import { identity } from '#core/base/matrix.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import type { Size } from '#core/records/project.ts';
import { type CompositorOptions, createCompositor, type RenderOptions } from './compositor.ts';
import type { FrameSource, RawFrame } from './frame-source.ts';

/** Red, green, blue and alpha, 0 to 1. */
export type Color = readonly [red: number, green: number, blue: number, alpha: number];

/** A picture of straight colours, computed for each pixel. */
export function picture({ width, height }: Size, colorAt: (x: number, y: number) => Color): RawFrame {
  const data = new Uint8Array(width * height * 4);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      data.set(
        colorAt(x, y).map((channel) => Math.round(channel * 255)),
        (y * width + x) * 4,
      );
    }
  }
  return { width, height, data };
}

export function solid(size: Size, color: Color): RawFrame {
  return picture(size, () => color);
}

/** A clip that fills a box at the stage's top left corner, one picture pixel a stage pixel. */
export function clip(id: string, { width, height }: Size, looks: Partial<SceneLayer> = {}): SceneLayer {
  const content = { x: 0, y: 0, width, height };
  return { id, width, height, matrix: identity(), content, region: content, opacity: 1, warps: [], ...looks };
}

export interface DrawnFrame {
  /** The premultiplied colour of an output pixel, counted from the top left, 0 to 255. */
  at(x: number, y: number): number[];
  /** The highest difference of any channel of any pixel to another frame. */
  difference(other: DrawnFrame): number;
  bytes: Uint8Array;
}

export function frameTester({ width, height }: Size, options?: CompositorOptions) {
  const compositor = createCompositor(new OffscreenCanvas(width, height), options);
  return {
    compositor,
    draw(
      layers: SceneLayer[],
      pictures: Record<string, RawFrame | FrameSource>,
      view?: RenderOptions,
    ): DrawnFrame {
      const sources = new Map(
        Object.entries(pictures).map(([id, source]) => [
          id,
          'element' in source ? source : { element: source },
        ]),
      );
      compositor.render({ width, height, layers }, sources, view);
      return readFrame(compositor.gl, width, height);
    },
  };
}

export function readFrame(gl: WebGL2RenderingContext, width: number, height: number): DrawnFrame {
  const bytes = new Uint8Array(width * height * 4);
  gl.bindFramebuffer(gl.FRAMEBUFFER, null);
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, bytes);
  // The GPU says nothing of a call that it refused, it only leaves the picture wrong.
  const refused = gl.getError();
  if (refused) throw new Error(`GL error ${refused}`);
  return {
    at(x, y) {
      const offset = ((height - 1 - y) * width + x) * 4;
      return [...bytes.subarray(offset, offset + 4)];
    },
    difference: (other) =>
      bytes.reduce((most, value, index) => Math.max(most, Math.abs(value - other.bytes[index]!)), 0),
    bytes,
  };
}
