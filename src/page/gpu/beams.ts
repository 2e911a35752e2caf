/** Shafts of light from a lamp across the whole output, shadowed by the clips in front of it. */
import { identity } from '#core/frame/matrix.ts';
import { clipMatrix, type Device, WHOLE } from './device.ts';
import type { PlacedLamp } from './lamp.ts';
import type { Output, PictureDrawing } from './picture.ts';
import { createProgram } from './program.ts';
import beamsShader from './shaders/beams.glsl?raw';
import beamsSoftShader from './shaders/beams-soft.glsl?raw';
import type { Targets } from './targets.ts';

export interface BeamPass {
  /** `blockers` holds what covers the lamp, drawn at the output's size and view. */
  draw(placed: PlacedLamp, blockers: WebGLTexture, output: Output): void;
  dispose(): void;
}

export function createBeamPass(device: Device, targets: Targets, drawing: PictureDrawing): BeamPass {
  const program = createProgram(device.gl, beamsShader);
  const soften = createProgram(device.gl, beamsSoftShader);

  return {
    draw({ lamp, centre, radius, opacity }, blockers, output) {
      const { width, height, scale, stage } = output;
      const shafts = targets.pooled('shafts', 0, Math.ceil(width / 2), Math.ceil(height / 2));
      targets.begin(shafts);
      device.fullPass(program, {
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
      });
      drawing.onto(output);
      device.blending('add');
      device.quad(soften, {
        source: shafts.texture,
        texel: [1 / shafts.width, 1 / shafts.height],
        rect: [0, 0, width, height],
        uvRect: WHOLE,
        useHomog: 0,
        toClip: clipMatrix(identity(), width, height, output.target === null),
      });
    },
    dispose() {
      program.dispose();
      soften.dispose();
    },
  };
}
