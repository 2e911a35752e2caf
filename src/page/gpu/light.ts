/** Lit clips: drawn alone into a box, then shaded by one light after the other. The last draws onto the output. */

import { identity } from '#core/base/matrix.ts';
import type { LightStyle, Point } from '#core/records/effects.ts';
import type { AlphaBlur } from './alpha-blur.ts';
import { SIGMA_TEXELS } from './blur.ts';
import { clipMatrix, type Device, fullPass, quad, WHOLE } from './device.ts';
import { type Output, outputMatrix, type Picture, pictureCorners, visibleEdges } from './picture.ts';
import { createProgram } from './program.ts';
import lightShader from './shaders/light.glsl?raw';
import softLightShader from './shaders/soft-light.glsl?raw';
import type { Silhouettes } from './silhouette.ts';
import type { Target, Targets } from './targets.ts';

/**
 * Lights are applied in the order of the list, and only the last one draws onto the output, so an
 * empty list draws nothing at all. The opacity is that of the whole lit clip.
 */
export interface LightPass {
  place(picture: Picture, output: Output, lights: LightStyle[], opacity: number): void;
  dispose(): void;
}

/** A light's lengths in output pixels. The sigmas are 0 for what the light doesn't have. */
interface LightReach {
  rimWidth: number;
  rimSigma: number;
  depth: number;
  heightSigma: number;
}

/**
 * Softness and relief depth count as two sigmas: a rim softness of 3 at a scale of 2 gives a
 * rimSigma of 3.
 */
function reachOf(light: LightStyle, scale: number): LightReach {
  return {
    rimWidth: light.rimWidth * scale,
    rimSigma: light.rim > 0 ? (light.rimSoftness * scale) / 2 : 0,
    depth: light.reliefDepth * scale,
    heightSigma: light.relief > 0 ? (light.reliefDepth * scale) / 2 : 0,
  };
}

/** How far around a clip's pixel its lights look at the clip, in output pixels. */
export function lightReach(lights: readonly LightStyle[], scale: number): number {
  const reaches = lights.map((light) => {
    const { rimWidth, rimSigma, heightSigma } = reachOf(light, scale);
    // A gaussian has all but faded after three sigmas. A rim 4 wide with a sigma of 1 looks 7
    // pixels far.
    return Math.max(light.rim > 0 ? rimWidth + 3 * rimSigma : 0, 3 * heightSigma);
  });
  // The 0 keeps an empty list from giving minus infinity. Two more pixels are left as a margin, so
  // a reach of 7 becomes 9.
  return Math.ceil(Math.max(0, ...reaches)) + 2;
}

export function createLightPass(
  device: Device,
  targets: Targets,
  silhouettes: Silhouettes,
  alphaBlur: AlphaBlur,
): LightPass {
  // GLSL knows a function only after its declaration, so the soft light's source goes first.
  const program = createProgram(device.gl, `${softLightShader}\n${lightShader}`);

  return {
    place(picture, output, lights, opacity) {
      const reaches = lights.map((light) => reachOf(light, output.scale));
      const points = pictureCorners(picture, outputMatrix(picture, output));
      const edges = visibleEdges(points, lightReach(lights, output.scale), output);
      if (!edges) return;
      const { width, height } = edges;
      // A box larger than the GPU's textures is drawn smaller as a whole: one twice as wide as
      // maxSize gets a fit of 0.5 in both directions.
      const fit = Math.min(1, device.maxSize / width, device.maxSize / height);
      const w = Math.max(1, Math.ceil(width * fit));
      const h = Math.max(1, Math.ceil(height * fit));

      const unlit = targets.create(w, h, { antialiased: true });
      silhouettes.capture(picture, output, edges, unlit);

      /** Only an outline that stands still is worth a draw of its own: what is made of it is kept. */
      const stillOutline = (): Target | null => {
        if (!picture.isOpaque) return null;
        const outline = targets.create(w, h, { antialiased: true });
        silhouettes.captureOutline(picture, output, edges, outline);
        return targets.isRepeated(outline) ? outline : null;
      };
      // A moving or see-through clip takes its coverage from the unlit picture, which is drawn
      // anyway.
      const covered = stillOutline() ?? unlit;

      /** The unlit clip's coverage, blurred; never that of a light's result. */
      const soft = (sigma: number): Target => {
        // A wide blur needs few pixels: a sigma of twice SIGMA_TEXELS is blurred at half size. The
        // 0.001 keeps a sigma of 0 from dividing by zero.
        const reduce = Math.min(fit, SIGMA_TEXELS / Math.max(sigma, 0.001));
        const bw = Math.max(1, Math.ceil(width * reduce));
        const bh = Math.max(1, Math.ceil(height * reduce));
        const size = { width: bw, height: bh };
        // Sigma is given in output pixels and has to be turned into the small target's texels. The
        // real sizes are used, since rounding up changed the ratio a little.
        return alphaBlur.apply(covered, size, (sigma * bw) / width, (sigma * bh) / height);
      };

      const [p0, p1, p2, p3] = points as [Point, Point, Point, Point];
      const center = [(p0.x + p1.x + p2.x + p3.x) / 4, (p0.y + p1.y + p2.y + p3.y) / 4];
      // Half the clip's width and, below, half its height as vectors, which also hold for a turned
      // clip. Corners (0, 0), (16, 0), (16, 16), (0, 16) give (8, 0) and (0, 8), and so an extent
      // of 8 for a light from any side.
      const across = { x: (p1.x + p2.x - p0.x - p3.x) / 4, y: (p1.y + p2.y - p0.y - p3.y) / 4 };
      const down = { x: (p2.x + p3.x - p0.x - p1.x) / 4, y: (p2.y + p3.y - p0.y - p1.y) / 4 };

      // Each light shades the result of the one before, while the rim and relief masks stay those
      // of the unlit clip.
      let source = unlit;
      for (const [index, light] of lights.entries()) {
        const reach = reaches[index]!;
        // A light without a rim or relief still needs some texture for the shader's input, and the
        // unlit picture is at hand.
        const rimMask = light.rim > 0 ? soft(reach.rimSigma) : unlit;
        const cushion = light.relief > 0 ? soft(reach.heightSigma) : unlit;
        const [dx, dy] = light.dir;
        const values = {
          source,
          rimMask,
          height: cushion,
          box: [edges.x0, edges.y0, width, height],
          dir: light.dir,
          center,
          // The ellipse inside the clip reaches equally far at every angle of a light around a square.
          extent: Math.hypot(across.x * dx + across.y * dy, down.x * dx + down.y * dy),
          lightColor: light.rgb,
          lightVec: [
            Math.cos(light.elevation) * dx,
            Math.cos(light.elevation) * dy,
            Math.sin(light.elevation),
          ],
          intensity: light.intensity,
          spread: light.spread,
          shade: light.shade,
          rim: light.rim,
          rimWidth: reach.rimWidth,
          relief: light.relief,
          reliefDepth: reach.depth,
          reliefDetail: light.reliefDetail,
          heightTexel: [1 / cushion.width, 1 / cushion.height],
          sourceTexel: [1 / w, 1 / h],
          blend: light.blend,
        };
        // Opacity waits for the last light. Applied at each of two, 0.5 would end as 0.25.
        if (index < lights.length - 1) {
          const next = targets.create(w, h);
          targets.draw(next, fullPass(program, { ...values, opacity: 1 }));
          source = next;
          continue;
        }
        // The box is already in output pixels, so the identity is enough to place it.
        const placed = {
          ...values,
          opacity,
          rect: [edges.x0, edges.y0, width, height],
          uvRect: WHOLE,
          toClip: clipMatrix(identity(), output.width, output.height, output.target === null),
        };
        targets.draw(output.target, quad(program, placed, 'over'));
      }
    },
    // The targets, silhouettes and blur came from the caller, which keeps them; only the program
    // belongs to this pass.
    dispose: () => program.dispose(),
  };
}
