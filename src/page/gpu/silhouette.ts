/** Looks that follow a picture's outline as it is drawn in this frame: its coverage, worked on and tinted. */

import { identity, multiply } from '#core/base/matrix.ts';
import type { Rgb } from '#core/records/effects.ts';
import { clipMatrix, type Device, quad, WHOLE } from './device.ts';
import {
  type Edges,
  intoBox,
  type Output,
  outputMatrix,
  type Picture,
  type PictureDrawing,
} from './picture.ts';
import { createProgram, type Texture } from './program.ts';
import tintShader from './shaders/tint.glsl?raw';
import type { Target, Targets } from './targets.ts';

export interface Silhouettes {
  /** The picture, drawn into a box of output pixels. */
  capture(picture: Picture, output: Output, box: Edges, target: Target): void;
  /** The same for its coverage alone, which doesn't change with each frame of a video. */
  captureOutline(picture: Picture, output: Output, box: Edges, target: Target): void;
  /** Lays a colour onto the output wherever `texture`, stretched over a box of output pixels, covers. */
  tint(texture: Texture, output: Output, box: Edges, rgb: Rgb, opacity: number): void;
  dispose(): void;
}

export function createSilhouettes(device: Device, targets: Targets, drawing: PictureDrawing): Silhouettes {
  const program = createProgram(device.gl, tintShader);
  const silhouettes: Silhouettes = {
    captureOutline(picture, output, box, target) {
      const texture = picture.isOpaque ? device.white : picture.texture;
      silhouettes.capture({ ...picture, texture }, output, box, target);
    },
    capture(picture, output, box, target) {
      const matrix = multiply(intoBox(box, target), outputMatrix(picture, output));
      const toClip = clipMatrix(matrix, target.width, target.height, false);
      targets.draw(target, drawing.draw(picture, toClip, 1, 'replace'));
    },
    tint(texture, output, { x0, y0, x1, y1 }, [r, g, b], opacity) {
      const values = {
        source: texture,
        tint: [r * opacity, g * opacity, b * opacity, opacity],
        rect: [x0, y0, x1 - x0, y1 - y0],
        uvRect: WHOLE,
        toClip: clipMatrix(identity(), output.width, output.height, output.target === null),
      };
      targets.draw(output.target, quad(program, values, 'over'));
    },
    dispose: () => program.dispose(),
  };
  return silhouettes;
}
