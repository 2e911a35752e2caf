/** Bends a clip's picture in its own box: a mesh pulled by pins, then waves over the surface. */

import type { UvWindow } from '#core/base/geometry.ts';
import { translate } from '#core/base/matrix.ts';
import { isBeforeHorizon, leastDepth } from '#core/effects/warp/corner-pin.ts';
import type { MeshGeometry } from '#core/effects/warp/pin-mesh.ts';
import { warpFieldPixels } from '#core/effects/warp/surface-warp.ts';
import type { SceneLayer, SceneWarp } from '#core/frame/types.ts';
import type { Rect } from '#core/records/project.ts';
import { clipMatrix, type Device, type Draw, fullPass } from './device.ts';
import { grown, type Picture, type PictureDrawing, wholePixels } from './picture.ts';
import { createProgram, type Texture } from './program.ts';
import displaceShader from './shaders/displace.glsl?raw';
import meshShader from './shaders/mesh.glsl?raw';
import meshVertex from './shaders/mesh.vert.glsl?raw';
import type { Target, Targets } from './targets.ts';

export interface WarpPass {
  /** The bent picture, over the node's whole region. `density` is output pixels a box pixel. */
  apply(node: SceneLayer, picture: Picture, density: number): Picture;
  dispose(): void;
}

export function createWarpPass(device: Device, targets: Targets, drawing: PictureDrawing): WarpPass {
  const { gl } = device;
  const meshProgram = createProgram(gl, meshShader, meshVertex);
  const displace = createProgram(gl, displaceShader);

  /** A texture for this frame alone: waves move. */
  function uploadField(warp: SceneWarp): Texture {
    const { width, height, data } = warpFieldPixels(warp.field);
    const bytes = new Uint8Array(data.buffer, data.byteOffset, data.byteLength);
    const field = device.createTexture();
    device.write(field, () =>
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, bytes),
    );
    device.discard(field);
    return field;
  }

  function push(warp: SceneWarp, region: Rect, fieldRegion: Rect, source: Target): Draw {
    return fullPass(displace, {
      source,
      field: uploadField(warp),
      region: [region.x, region.y, region.width, region.height],
      fieldMap: [
        (region.x - fieldRegion.x) / fieldRegion.width,
        (region.y - fieldRegion.y) / fieldRegion.height,
        region.width / fieldRegion.width,
        region.height / fieldRegion.height,
      ],
      scale: warp.scale,
    });
  }

  return {
    apply(node, picture, density) {
      const { region, fieldRegion = region, mesh, warps } = node;
      const detail = Math.min(density, device.finest(region));
      const width = wholePixels(region.width * detail);
      const height = wholePixels(region.height * detail);
      const intoRegion = translate(-region.x, -region.y);
      const toClip = clipMatrix(intoRegion, region.width, region.height, false);

      let current = targets.create(width, height);
      if (mesh) {
        // Folds of the mesh cover each other in the order of the triangles.
        const given = meshProgram.pack({ source: picture.texture, toClip });
        const vertices = meshVertices(mesh.render);
        targets.draw(current, { program: meshProgram, given, blending: 'over', vertices });
      } else {
        // The pin follows later, so that the waves run along the pinned surface.
        targets.draw(current, drawing.draw({ ...picture, homography: undefined }, toClip, 1, 'replace'));
      }
      for (const warp of warps) {
        const next = targets.create(width, height);
        targets.draw(next, push(warp, region, fieldRegion, current));
        current = next;
      }
      const rect = pinnableArea(node);
      const uv: UvWindow = [
        (rect.x - region.x) / region.width,
        (rect.y - region.y) / region.height,
        rect.width / region.width,
        rect.height / region.height,
      ];
      return { ...picture, texture: current, rect, uv, clip: false, isOpaque: false };
    },
    dispose() {
      meshProgram.dispose();
      displace.dispose();
    },
  };
}

/** How far waves can push a picture out of its rectangle, in box pixels. */
export function warpReach(warps: readonly SceneWarp[]): number {
  return warps.reduce((sum, { scale }) => sum + Math.abs(scale), 0) / 2 + 2;
}

/**
 * What to draw of the bent picture. A region has ample room on all sides, which a strong corner pin can take up to
 * its horizon and beyond: then only what the waves reach is drawn, or at least the picture's own rectangle.
 */
function pinnableArea({ region, content, homography, warps }: SceneLayer): Rect {
  if (!homography) return region;
  const { h } = homography;
  const least = leastDepth(h, content) / 4;
  const areas = [region, grown(content, warpReach(warps))];
  return areas.find((area) => isBeforeHorizon(h, area, least)) ?? content;
}

function meshVertices({ positions, uv, triangles }: MeshGeometry): Float32Array {
  const vertices = new Float32Array(triangles.length * 12);
  let offset = 0;
  for (const triangle of triangles) {
    for (const corner of triangle) {
      vertices.set(positions[corner]!, offset);
      vertices.set(uv[corner]!, offset + 2);
      offset += 4;
    }
  }
  return vertices;
}
