/** A soft copy of a picture's coverage, for shadows and for light on edges. */
import type { Device } from './device.ts';
import { createProgram } from './program.ts';
import alphaBlurShader from './shaders/alpha-blur.glsl?raw';
import type { Target, Targets } from './targets.ts';

export interface AlphaBlur {
  /**
   * Blurs a texture across into `between` and down into `to`, both of one size; `between` may not be the source.
   * The sigmas are in texels of the targets, at most about 13.
   */
  apply(source: WebGLTexture, between: Target, to: Target, sigmaX: number, sigmaY: number): void;
  dispose(): void;
}

export function createAlphaBlur(device: Device, targets: Targets): AlphaBlur {
  const program = createProgram(device.gl, alphaBlurShader);
  return {
    apply(source, between, to, sigmaX, sigmaY) {
      targets.begin(between);
      device.fullPass(program, { source, dir: [1 / between.width, 0], sigma: sigmaX });
      targets.begin(to);
      device.fullPass(program, { source: between.texture, dir: [0, 1 / to.height], sigma: sigmaY });
    },
    dispose: () => program.dispose(),
  };
}
