/** The blurs of a clip, in stage pixels, so that they look the same at every zoom. */
import { multiply } from '#core/base/matrix.ts';
import type { SceneBlur } from '#core/frame/types.ts';
import { clipMatrix, type Device, fullPass } from './device.ts';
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

      const sharp = targets.create(w, h);
      const toClip = clipMatrix(multiply(intoBox(box, sharp), picture.matrix), w, h, false);
      targets.draw(sharp, drawing.draw(picture, toClip, 1, 'replace'));

      const feather = Math.max(pass.feather ?? 80, radius * 0.5, sigma * 3, 1);
      const step = (source: Target, dir: [number, number], texels: number) => {
        const blurred = targets.create(w, h);
        const values = {
          source,
          dir,
          sigma: texels,
          focusMode: focused ? 1 : 0,
          bounds: [box.x0, box.y0, width, height],
          focus: [pass.x ?? 0, pass.y ?? 0],
          radius,
          feather,
        };
        targets.draw(blurred, fullPass(program, values));
        return blurred;
      };
      const across = (sigma * w) / width;
      let texture: Target;
      if (pass.mode === 'directional') {
        const angle = ((pass.angle ?? 0) * Math.PI) / 180;
        texture = step(sharp, [Math.cos(angle) / w, -Math.sin(angle) / h], across);
      } else {
        texture = step(step(sharp, [1 / w, 0], across), [0, 1 / h], (sigma * h) / height);
      }
      return stagePicture(texture, { x: box.x0, y: box.y0, width, height }, picture.flat);
    },
    dispose: () => program.dispose(),
  };
}
