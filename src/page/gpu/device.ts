/** One GL context with its limits, its quad and the ways in which drawn pixels meet those below. */
import type { Size } from '#core/document/types.ts';
import type { Matrix } from '#core/frame/types.ts';
import { CORNER, type Program, type Uniforms } from './program.ts';

/** How a draw meets what is there: it replaces it, covers it (premultiplied source-over) or adds light. */
export type Blending = 'replace' | 'over' | 'add';

export interface Device {
  gl: WebGL2RenderingContext;
  /** The longest side of a texture. */
  maxSize: number;
  /** Samples a pixel of antialiased targets, 0 without antialiasing. */
  samples: number;
  /** The most pixels a unit at which a picture of a size in those units can be drawn. */
  finest(size: Size, mostPixels?: number): number;
  blending(mode: Blending): void;
  /** Draws the unit quad, placed by the uniforms `rect` and `toClip`. */
  quad(program: Program, values: Uniforms): void;
  /** Runs a program over the whole bound target. */
  fullPass(program: Program, values: Uniforms): void;
  /** Draws triangles from interleaved (x, y, u, v). */
  triangles(program: Program, values: Uniforms, vertices: Float32Array): void;
  createTexture(filter?: 'linear' | 'trilinear'): WebGLTexture;
  /** Gives a texture mipmaps of what it shows now, or draws it without. */
  mipmaps(texture: WebGLTexture, on: boolean): void;
  dispose(): void;
}

export const WHOLE = [0, 0, 1, 1] as const;
/** Far more than any screen has. Larger targets can cost a graphics card its memory, and with it the whole context. */
const MOST_PIXELS = 32 * 1024 * 1024;
const UNIT_TO_CLIP = [2, 0, 0, 0, 2, 0, -1, -1, 1];

/**
 * The shader form of a matrix that ends in pixels of a w × h output. Offscreen targets keep the picture's
 * top row first, like uploaded pictures; only the canvas is upside down.
 */
export function clipMatrix([a, b, c, d, e, f]: Matrix, w: number, h: number, canvas: boolean): number[] {
  const x = 2 / w;
  const y = (canvas ? -2 : 2) / h;
  return [a * x, b * y, 0, c * x, d * y, 0, e * x - 1, f * y + (canvas ? 1 : -1), 1];
}

export function createDevice(gl: WebGL2RenderingContext, antialias: boolean): Device {
  const maxSize: number = gl.getParameter(gl.MAX_TEXTURE_SIZE);
  const samples = antialias
    ? Math.min(4, gl.getParameter(gl.MAX_SAMPLES), gl.getParameter(gl.SAMPLES) || 4)
    : 0;

  const corners = gl.createBuffer();
  const quad = gl.createVertexArray();
  gl.bindVertexArray(quad);
  gl.bindBuffer(gl.ARRAY_BUFFER, corners);
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([0, 0, 1, 0, 0, 1, 1, 1]), gl.STATIC_DRAW);
  gl.enableVertexAttribArray(CORNER);
  gl.vertexAttribPointer(CORNER, 2, gl.FLOAT, false, 0, 0);

  const meshVertices = gl.createBuffer();
  const mesh = gl.createVertexArray();
  gl.bindVertexArray(mesh);
  gl.bindBuffer(gl.ARRAY_BUFFER, meshVertices);
  for (const attribute of [0, 1]) {
    gl.enableVertexAttribArray(attribute);
    gl.vertexAttribPointer(attribute, 2, gl.FLOAT, false, 16, attribute * 8);
  }

  const device: Device = {
    gl,
    maxSize,
    samples,
    finest({ width, height }, mostPixels = MOST_PIXELS) {
      // Half a pixel less than fits, since lengths are rounded up.
      const side = maxSize - 0.5;
      return Math.min(side / width, side / height, Math.sqrt(mostPixels / (width * height)));
    },
    blending(mode) {
      if (mode === 'replace') {
        gl.disable(gl.BLEND);
        return;
      }
      gl.enable(gl.BLEND);
      gl.blendFuncSeparate(
        gl.ONE,
        mode === 'add' ? gl.ONE : gl.ONE_MINUS_SRC_ALPHA,
        gl.ONE,
        gl.ONE_MINUS_SRC_ALPHA,
      );
    },
    quad(program, values) {
      program.use(values);
      gl.bindVertexArray(quad);
      gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
    },
    fullPass(program, values) {
      device.quad(program, { rect: WHOLE, uvRect: WHOLE, useHomog: 0, toClip: UNIT_TO_CLIP, ...values });
    },
    triangles(program, values, vertices) {
      program.use(values);
      gl.bindVertexArray(mesh);
      gl.bindBuffer(gl.ARRAY_BUFFER, meshVertices);
      gl.bufferData(gl.ARRAY_BUFFER, vertices, gl.DYNAMIC_DRAW);
      gl.drawArrays(gl.TRIANGLES, 0, vertices.length / 4);
    },
    createTexture(filter = 'linear') {
      const texture = gl.createTexture();
      gl.activeTexture(gl.TEXTURE0);
      gl.bindTexture(gl.TEXTURE_2D, texture);
      const minFilter = filter === 'linear' ? gl.LINEAR : gl.LINEAR_MIPMAP_LINEAR;
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, minFilter);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
      return texture;
    },
    mipmaps(texture, on) {
      gl.activeTexture(gl.TEXTURE0);
      gl.bindTexture(gl.TEXTURE_2D, texture);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, on ? gl.LINEAR_MIPMAP_LINEAR : gl.LINEAR);
      if (on) gl.generateMipmap(gl.TEXTURE_2D);
    },
    dispose() {
      for (const buffer of [corners, meshVertices]) gl.deleteBuffer(buffer);
      for (const array of [quad, mesh]) gl.deleteVertexArray(array);
    },
  };
  return device;
}
