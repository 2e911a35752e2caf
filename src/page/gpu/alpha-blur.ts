/** A soft copy of a picture's coverage, for shadows and for light on edges. */
import type { Size } from '#core/records/project.ts';
import { type Device, fullPass } from './device.ts';
import { createProgram, type Texture } from './program.ts';
import alphaBlurShader from './shaders/alpha-blur.glsl?raw';
import type { Target, Targets } from './targets.ts';

export interface AlphaBlur {
  /** A blurred copy at a size of its own. The sigmas are in its texels, at most about 13. */
  apply(source: Texture, size: Size, sigmaX: number, sigmaY: number): Target;
  dispose(): void;
}

export function createAlphaBlur(device: Device, targets: Targets): AlphaBlur {
  const program = createProgram(device.gl, alphaBlurShader);
  return {
    apply(source, { width, height }, sigmaX, sigmaY) {
      const across = targets.create(width, height);
      targets.draw(across, fullPass(program, { source, dir: [1 / width, 0], sigma: sigmaX }));
      const both = targets.create(width, height);
      targets.draw(both, fullPass(program, { source: across, dir: [0, 1 / height], sigma: sigmaY }));
      return both;
    },
    dispose: () => program.dispose(),
  };
}
