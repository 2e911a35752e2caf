/** Light sources: a glow in the clip's box and the rings of a lens flare, added onto what is below. */

import { applyMatrix, identity, type Matrix, multiply } from '#core/base/matrix.ts';
import type { SceneLayer } from '#core/frame/types.ts';
import type { LampStyle, Point, Rgb } from '#core/records/effects.ts';
import type { Rect } from '#core/records/project.ts';
import { clipMatrix, type Device, quad, WHOLE } from './device.ts';
import type { Output } from './picture.ts';
import { createProgram } from './program.ts';
import lampShader from './shaders/lamp.glsl?raw';
import type { Targets } from './targets.ts';

/** Where a lamp stands on the output, for the shafts of light that it casts. */
export interface PlacedLamp {
  lamp: LampStyle;
  centre: Point;
  radius: number;
  opacity: number;
}

export interface LampPass {
  draw(node: SceneLayer & { lamp: LampStyle }, output: Output): PlacedLamp;
  dispose(): void;
}

/** The rings of a flare: how far along the line through the stage's centre, in lamp radii how big, and tinted how. */
const GHOSTS: readonly [along: number, size: number, tint: Rgb][] = [
  [0.45, 0.22, [1, 0.8, 0.6]],
  [0.8, 0.12, [0.6, 1, 0.7]],
  [1.25, 0.35, [0.6, 0.7, 1]],
  [1.7, 0.18, [1, 0.6, 0.9]],
  [2.1, 0.28, [0.8, 0.9, 1]],
];
const RING = 3;

export function createLampPass(device: Device, targets: Targets): LampPass {
  const program = createProgram(device.gl, lampShader);

  return {
    draw({ lamp, matrix, content, opacity }, output) {
      const full = multiply(output.view, matrix);
      const centre = applyMatrix(full, content.x + content.width / 2, content.y + content.height / 2);
      const radius = (Math.hypot(full[0], full[1]) * content.width) / 2;
      const placed = { lamp, centre, radius, opacity };
      if (!lamp.show) return placed;

      const light = (rect: Rect, toOutput: Matrix, kind: number, lampColor: Rgb) => {
        const values = {
          rect: [rect.x, rect.y, rect.width, rect.height],
          uvRect: WHOLE,
          toClip: clipMatrix(toOutput, output.width, output.height, output.target === null),
          lampColor,
          kind,
          opacity,
          intensity: lamp.intensity,
          rays: lamp.rays,
          rayLength: lamp.rayLength,
          rayWidth: lamp.rayWidth,
          rotation: lamp.rotation,
        };
        targets.draw(output.target, quad(program, values, 'add'));
      };
      light(content, full, lamp.kind, lamp.rgb);
      if (!lamp.ghosts) return placed;
      const [r, g, b] = lamp.rgb;
      const middle = applyMatrix(output.view, output.stage.width / 2, output.stage.height / 2);
      for (const [along, size, tint] of GHOSTS) {
        const ring = radius * size;
        const x = centre.x + (middle.x - centre.x) * along;
        const y = centre.y + (middle.y - centre.y) * along;
        const rect = { x: x - ring, y: y - ring, width: 2 * ring, height: 2 * ring };
        light(rect, identity(), RING, [r * tint[0], g * tint[1], b * tint[2]]);
      }
      return placed;
    },
    dispose: () => program.dispose(),
  };
}
