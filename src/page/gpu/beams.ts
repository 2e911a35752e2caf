/** Shafts of light from a lamp across the whole output, shadowed by the clips in front of it. */
import { identity } from '#core/base/matrix.ts';
import { clipMatrix, type Device, fullPass, quad, WHOLE } from './device.ts';
import type { PlacedLamp } from './lamp.ts';
import type { Output } from './picture.ts';
import { createProgram, type Texture } from './program.ts';
import beamsShader from './shaders/beams.glsl?raw';
import beamsSoftShader from './shaders/beams-soft.glsl?raw';
import type { Targets } from './targets.ts';

export interface BeamPass {
  /** `blockers` holds what covers the lamp, drawn at the output's size and view. */
  draw(placed: PlacedLamp, blockers: Texture, output: Output): void;
  dispose(): void;
}

/**
 * Works in two steps: the shafts are drawn into a target of half the size, then softened while
 * they are stretched over the output, where they are added to what is already there.
 */
export function createBeamPass(device: Device, targets: Targets): BeamPass {
  const program = createProgram(device.gl, beamsShader);
  const soften = createProgram(device.gl, beamsSoftShader);

  return {
    draw({ lamp, centre, radius, opacity }, blockers, output) {
      const { width, height, scale, stage } = output;
      // A quarter of the pixels. Rounding up keeps a side of one pixel from becoming zero: 1921 by
      // 1081 gives 961 by 541.
      const shafts = targets.create(Math.ceil(width / 2), Math.ceil(height / 2));
      // Lengths are in pixels of the full output, although the target is smaller. On a stage of
      // 1600 by 1200 the diagonal is 2000, so a beam length of 0.5 at scale 0.5 reaches 500
      // pixels.
      const values = {
        blockers,
        lampPos: [centre.x, centre.y],
        size: [width, height],
        radius: Math.max(1, radius * 1.5),
        strength: lamp.beams,
        far: lamp.beamLength * Math.hypot(stage.width, stage.height) * scale,
        depth: 8 * scale,
        lampColor: lamp.rgb,
        opacity,
        hideCore: lamp.show ? 0 : 1,
      };
      targets.draw(shafts, fullPass(program, values));
      const placed = {
        source: shafts,
        texel: [1 / shafts.width, 1 / shafts.height],
        rect: [0, 0, width, height],
        uvRect: WHOLE,
        toClip: clipMatrix(identity(), width, height, output.target === null),
      };
      targets.draw(output.target, quad(soften, placed, 'add'));
    },
    // Frees only the two programs made here; the target for the shafts comes from `targets`, which
    // the caller owns.
    dispose() {
      program.dispose();
      soften.dispose();
    },
  };
}
