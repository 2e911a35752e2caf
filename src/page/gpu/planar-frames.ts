/**
 * Uploads frames as decoders hand them out. The GPU makes colours of them: the browser's own conversion takes
 * several times as long, and its fast one misses strong colours.
 */
import type { Device } from './device.ts';
import type { PlanarFrame } from './frame-source.ts';
import { createProgram, type Program } from './program.ts';
import planarShader from './shaders/planar.glsl?raw';

export interface PlanarFrames {
  /** Draws a frame into a texture, giving it the frame's size where that is due. */
  upload(frame: PlanarFrame, texture: WebGLTexture, resize: boolean): void;
  dispose(): void;
}

/** Shares of red and blue in the brightness, by the name of the matrix. */
const SHARES = new Map<string | null, [red: number, blue: number]>([
  ['smpte170m', [0.299, 0.114]],
  ['bt470bg', [0.299, 0.114]],
  ['bt2020-ncl', [0.2627, 0.0593]],
]);
const HIGH_DEFINITION: [number, number] = [0.2126, 0.0722];

interface ColorMatrix {
  shares: [red: number, blue: number];
  /** The value of black and the factor to white, then the same for the differences; values from 0 to 1. */
  range: [black: number, toWhite: number, middle: number, toFull: number];
}

function colorMatrix({ matrix, fullRange }: PlanarFrame['colorSpace']): ColorMatrix {
  return {
    shares: SHARES.get(matrix) ?? HIGH_DEFINITION,
    range: fullRange ? [0, 1, 128 / 255, 1] : [16 / 255, 255 / 219, 128 / 255, 255 / 224],
  };
}

export function createPlanarFrames(device: Device): PlanarFrames {
  const { gl } = device;
  let program: Program | null = null;
  let framebuffer: WebGLFramebuffer | null = null;
  const planes: WebGLTexture[] = [];

  function uploadPlane(index: number, width: number, height: number, data: Uint8Array): WebGLTexture {
    const texture = planes[index] ?? device.createTexture();
    planes[index] = texture;
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.R8, width, height, 0, gl.RED, gl.UNSIGNED_BYTE, data);
    return texture;
  }

  return {
    upload(frame, texture, resize) {
      const { width, height, planes: data, colorSpace } = frame;
      program ??= createProgram(gl, planarShader);
      framebuffer ??= gl.createFramebuffer();
      gl.activeTexture(gl.TEXTURE0);
      if (resize) {
        gl.bindTexture(gl.TEXTURE_2D, texture);
        gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null);
      }
      const [halfWidth, halfHeight] = [Math.ceil(width / 2), Math.ceil(height / 2)];
      const [first, second] = [width * height, halfWidth * halfHeight];
      gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);
      const brightness = uploadPlane(0, width, height, data.subarray(0, first));
      const blue = uploadPlane(1, halfWidth, halfHeight, data.subarray(first, first + second));
      const red = uploadPlane(2, halfWidth, halfHeight, data.subarray(first + second));
      gl.pixelStorei(gl.UNPACK_ALIGNMENT, 4);

      gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
      gl.viewport(0, 0, width, height);
      device.blending('replace');
      device.fullPass(program, { brightness, blue, red, ...colorMatrix(colorSpace) });
    },
    dispose() {
      program?.dispose();
      gl.deleteFramebuffer(framebuffer);
      for (const texture of planes) gl.deleteTexture(texture);
    },
  };
}
