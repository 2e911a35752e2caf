/** The blurs of a clip, in stage pixels, so that they look the same at every zoom. */
import { multiply } from '#core/frame/matrix.ts';
import type { SceneBlur } from '#core/frame/types.ts';
import { clipMatrix, type Device } from './device.ts';
import {
  edgesOf,
  intoBox,
  type Picture,
  type PictureDrawing,
  pictureCorners,
  stagePicture,
} from './picture.ts';
import { createProgram } from './program.ts';
import colorBlurShader from './shaders/color-blur.glsl?raw';
import type { Target, Targets } from './targets.ts';

/** Wide blurs run on a smaller picture, at no more than this many pixels a standard deviation. */
export const SIGMA_TEXELS = 8;

export interface BlurPass {
  /** The blurred picture, laid out in the parent stage. `scale` is output pixels a stage pixel. */
  apply(picture: Picture, scale: number, pass: SceneBlur): Picture;
  dispose(): void;
}

export function createBlurPass(device: Device, targets: Targets, drawing: PictureDrawing): BlurPass {
  const program = createProgram(device.gl, colorBlurShader);
  /** The last result, with the first slot of its pair of targets: a pass that reads it takes the other pair. */
  let last: { texture: WebGLTexture; slot: number } | null = null;

  return {
    apply(picture, scale, pass) {
      const sigma = pass.amount;
      const radius = pass.radius ?? 0;
      const focused = pass.mode === 'focus' && radius > 0;
      const pad = pass.renderPadding ?? Math.ceil(3 * sigma) + 2;
      const box = edgesOf(pictureCorners(picture, picture.matrix), pad);
      const width = box.x1 - box.x0;
      const height = box.y1 - box.y0;
      const finest = focused ? scale : Math.min(scale, SIGMA_TEXELS / Math.max(0.01, sigma));
      const density = Math.min(finest, device.finest({ width, height }));
      const w = Math.max(1, Math.ceil(width * density));
      const h = Math.max(1, Math.ceil(height * density));

      const slot = last?.slot === 0 && last.texture === picture.texture ? 2 : 0;
      const a = targets.pooled('blur', slot, w, h);
      const b = targets.pooled('blur', slot + 1, w, h);
      targets.begin(a);
      drawing.draw(picture, clipMatrix(multiply(intoBox(box, a), picture.matrix), w, h, false), 1);

      const feather = Math.max(pass.feather ?? 80, radius * 0.5, sigma * 3, 1);
      const step = (from: Target, to: Target, dir: [number, number], texels: number) => {
        targets.begin(to);
        device.fullPass(program, {
          source: from.texture,
          dir,
          sigma: texels,
          focusMode: focused ? 1 : 0,
          bounds: [box.x0, box.y0, width, height],
          focus: [pass.x ?? 0, pass.y ?? 0],
          radius,
          feather,
        });
        return to.texture;
      };
      const across = (sigma * w) / width;
      let texture: WebGLTexture;
      if (pass.mode === 'directional') {
        const angle = ((pass.angle ?? 0) * Math.PI) / 180;
        texture = step(a, b, [Math.cos(angle) / w, -Math.sin(angle) / h], across);
      } else {
        step(a, b, [1 / w, 0], across);
        texture = step(b, a, [0, 1 / h], (sigma * h) / height);
      }
      last = { texture, slot };
      return stagePicture(texture, { x: box.x0, y: box.y0, width, height }, picture.flat);
    },
    dispose: () => program.dispose(),
  };
}
