/** Colour correction, chroma key and masks, applied to a clip's whole picture before anything moves it. */

import { GRADE_DEFAULTS } from '#core/effects/looks/color-grade.ts';
import { maskShape } from '#core/effects/looks/mask.ts';
import type { SceneGrade } from '#core/frame/types.ts';
import type { ChromaKey, Mask } from '#core/records/effects.ts';
import type { Size } from '#core/records/project.ts';
import { type Device, fullPass } from './device.ts';
import { createLutTextures } from './lut-textures.ts';
import { wholePixels } from './picture.ts';
import { createProgram, type Texture, type Uniforms } from './program.ts';
import gradeShader from './shaders/grade.glsl?raw';
import type { Target, Targets } from './targets.ts';

const MASK_POINTS = 32;

export interface GradeLooks {
  grade?: SceneGrade;
  key?: ChromaKey;
  mask?: Mask;
  /** The painted mask for a pass of this size. */
  brush?: (width: number, height: number) => Texture;
  /** Draws the pass this much larger than the picture, so that a mask's edge is as fine as the screen. */
  up?: number;
}

export interface GradePass {
  /** The graded picture. */
  apply(texture: Texture, size: Size, looks: GradeLooks): Target;
  dispose(): void;
}

export function createGradePass(device: Device, targets: Targets): GradePass {
  const program = createProgram(device.gl, gradeShader);
  const luts = createLutTextures(device);

  return {
    apply(texture, size, { grade, key, mask, brush, up = 1 }) {
      // A picture that fits the GPU is never made smaller.
      const detail = Math.max(1, Math.min(up, device.finest(size)));
      const width = Math.min(device.maxSize, wholePixels(size.width * detail));
      const height = Math.min(device.maxSize, wholePixels(size.height * detail));
      const brushTex = brush?.(width, height);
      const { lut } = grade ?? {};
      const lutTex = luts.get(lut);
      const values = { ...GRADE_DEFAULTS, ...grade };
      const graded = targets.create(width, height, { mipmapped: true });
      const given = {
        source: texture,
        gradeA: [values.brightness, values.contrast, values.saturation, (values.hue * Math.PI) / 180],
        gradeB: [values.temperature, values.tint],
        keyInfo: key ? [key.similarity, key.smoothness, key.spill, 1] : [0, 0, 0, 0],
        keyColor: key?.color ?? [0, 0, 0],
        ...maskUniforms(mask, size.width / size.height, 1 / height),
        brushOn: brushTex ? 1 : 0,
        brushTex: brushTex ?? texture,
        lutTex,
        lutInfo: lut ? [lut.size, values.lutMix] : [1, 0],
      };
      targets.draw(graded, fullPass(program, given));
      return graded;
    },
    dispose() {
      program.dispose();
      luts.dispose();
    },
  };
}

function maskUniforms(mask: Mask | undefined, aspect: number, pixel: number): Uniforms {
  if (!mask) return { maskA: [0, 0, 0, 0] };
  const { type, invert, feather, expand, center, half, points } = maskShape(mask, aspect);
  const maskPts = new Float32Array(MASK_POINTS * 2);
  maskPts.set(points.flat());
  return {
    maskA: [type, invert, feather, expand],
    maskB: [...center, ...half],
    maskC: [aspect, pixel],
    maskPts,
    maskCount: points.length,
  };
}
