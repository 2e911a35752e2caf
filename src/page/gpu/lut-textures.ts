/** Colour tables on the GPU: the last few that were used, and one that stands for none. */
import type { SceneLut } from '#core/effects/looks/lut.ts';
import type { Device } from './device.ts';
import type { Texture } from './program.ts';

const KEPT = 16;

export interface LutTextures {
  get(lut: SceneLut | undefined): Texture;
  dispose(): void;
}

export function createLutTextures(device: Device): LutTextures {
  const { gl } = device;
  /** By the tables themselves: two projects may give different ones the same id. */
  const textures = new Map<Uint8Array, Texture>();
  let none: Texture | null = null;

  function upload(size: number, data: Uint8Array, filter: number): Texture {
    const texture = gl.createTexture();
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_3D, texture);
    for (const axis of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T, gl.TEXTURE_WRAP_R]) {
      gl.texParameteri(gl.TEXTURE_3D, axis, gl.CLAMP_TO_EDGE);
    }
    gl.texParameteri(gl.TEXTURE_3D, gl.TEXTURE_MIN_FILTER, filter);
    gl.texParameteri(gl.TEXTURE_3D, gl.TEXTURE_MAG_FILTER, filter);
    // Rows of three bytes a point have no padding.
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);
    gl.texImage3D(gl.TEXTURE_3D, 0, gl.RGB8, size, size, size, 0, gl.RGB, gl.UNSIGNED_BYTE, data);
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 4);
    return { handle: texture, content: device.newContent() };
  }

  return {
    get(lut) {
      if (!lut) {
        none ??= upload(1, new Uint8Array(3), gl.NEAREST);
        return none;
      }
      let texture = textures.get(lut.data);
      if (!texture) {
        const [oldest] = textures;
        if (oldest && textures.size >= KEPT) {
          device.discard(oldest[1]);
          textures.delete(oldest[0]);
        }
        texture = upload(lut.size, lut.data, gl.LINEAR);
        textures.set(lut.data, texture);
      }
      return texture;
    },
    dispose() {
      for (const texture of textures.values()) device.discard(texture);
      textures.clear();
      if (none) device.discard(none);
      none = null;
    },
  };
}
