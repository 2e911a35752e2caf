/** One GL context with its limits, its textures, its quad and the ways in which drawn pixels meet those below. */

import type { Matrix } from '#core/base/matrix.ts';
import type { Size } from '#core/records/project.ts';
import { CORNER, type Given, type Program, type Texture, type Uniforms } from './program.ts';

/**
 * How a draw meets what is there: it replaces it, covers it (premultiplied source-over) or adds light.
 * A draw that mixes reads what is there as its picture `backdrop`, and replaces it.
 */
export type Blending = 'replace' | 'over' | 'add' | 'mix';

/** One draw, with everything that its pixels depend on but those already there. */
export interface Draw {
  program: Program;
  given: Given;
  blending: Blending;
  /** Triangles from interleaved (x, y, u, v), in place of the quad. */
  vertices?: Float32Array;
  /** The only pixels that it may change: left, bottom, width and height as the GPU counts them. */
  scissor?: readonly [x: number, y: number, width: number, height: number];
}

export interface Device {
  gl: WebGL2RenderingContext;
  /** The longest side of a texture. */
  maxSize: number;
  /** Samples a pixel of antialiased targets, 0 without antialiasing. */
  samples: number;
  /** The most pixels a unit at which a picture of a size in those units can be drawn. */
  finest(size: Size, mostPixels?: number): number;
  /** Draws into whatever is bound. */
  draw(draw: Draw): void;
  createTexture(filter?: 'linear' | 'trilinear'): Texture;
  /** Changes a texture's picture: `upload` finds it bound. There is no other way, so `content` always tells. */
  write(texture: Texture, upload: () => void): void;
  /** White without any transparency, as far as anybody looks. */
  readonly white: Texture;
  /** The same picture for draws at less than half its size. It gets mipmaps, which are made once. */
  minified(texture: Texture): Texture;
  /** A number for a picture that nothing else has. */
  newContent(): number;
  /** Deletes a texture once the frame is drawn that may still show it. */
  discard(texture: Texture): void;
  /** The frame is drawn: what was discarded goes. */
  sweep(): void;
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

/** Draws the unit quad, placed by the uniforms `rect` and `toClip`. */
export function quad(program: Program, values: Uniforms, blending: Blending): Draw {
  return { program, given: program.pack(values), blending };
}

/** Runs a program over a whole target. */
export function fullPass(program: Program, values: Uniforms): Draw {
  return quad(program, { rect: WHOLE, uvRect: WHOLE, toClip: UNIT_TO_CLIP, ...values }, 'replace');
}

export function createDevice(gl: WebGL2RenderingContext, antialias: boolean): Device {
  const maxSize: number = gl.getParameter(gl.MAX_TEXTURE_SIZE);
  const samples = antialias
    ? Math.min(4, gl.getParameter(gl.MAX_SAMPLES), gl.getParameter(gl.SAMPLES) || 4)
    : 0;

  const corners = gl.createBuffer();
  const quadCorners = gl.createVertexArray();
  gl.bindVertexArray(quadCorners);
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

  const trilinear = gl.createSampler();
  for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) {
    gl.samplerParameteri(trilinear, side, gl.CLAMP_TO_EDGE);
  }
  gl.samplerParameteri(trilinear, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
  gl.samplerParameteri(trilinear, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR);
  /** Each gone as soon as its texture shows something else. */
  const minified = new WeakMap<Texture, Texture>();
  const discarded: Texture[] = [];
  let white: Texture | null = null;
  let contents = 0;

  function blend(blending: Blending): void {
    if (blending === 'replace' || blending === 'mix') {
      gl.disable(gl.BLEND);
      return;
    }
    gl.enable(gl.BLEND);
    gl.blendFuncSeparate(
      gl.ONE,
      blending === 'add' ? gl.ONE : gl.ONE_MINUS_SRC_ALPHA,
      gl.ONE,
      gl.ONE_MINUS_SRC_ALPHA,
    );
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
    draw({ program, given, blending, vertices, scissor }) {
      blend(blending);
      if (scissor) {
        gl.enable(gl.SCISSOR_TEST);
        gl.scissor(...scissor);
      }
      program.use(given);
      gl.bindVertexArray(vertices ? mesh : quadCorners);
      if (vertices) {
        gl.bindBuffer(gl.ARRAY_BUFFER, meshVertices);
        gl.bufferData(gl.ARRAY_BUFFER, vertices, gl.DYNAMIC_DRAW);
        gl.drawArrays(gl.TRIANGLES, 0, vertices.length / 4);
      } else {
        gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
      }
      // It would confine clearing and copying too.
      if (scissor) gl.disable(gl.SCISSOR_TEST);
    },
    createTexture(filter = 'linear') {
      const handle = gl.createTexture();
      gl.activeTexture(gl.TEXTURE0);
      gl.bindTexture(gl.TEXTURE_2D, handle);
      const minFilter = filter === 'linear' ? gl.LINEAR : gl.LINEAR_MIPMAP_LINEAR;
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, minFilter);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
      return { handle, content: device.newContent() };
    },
    write(texture, upload) {
      texture.content = device.newContent();
      minified.delete(texture);
      gl.activeTexture(gl.TEXTURE0);
      gl.bindTexture(gl.TEXTURE_2D, texture.handle);
      upload();
    },
    get white() {
      if (white) return white;
      const made = device.createTexture();
      const pixel = new Uint8Array(4).fill(255);
      device.write(made, () =>
        gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, 1, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, pixel),
      );
      white = made;
      return made;
    },
    minified(texture) {
      const known = minified.get(texture);
      if (known) return known;
      gl.activeTexture(gl.TEXTURE0);
      gl.bindTexture(gl.TEXTURE_2D, texture.handle);
      gl.generateMipmap(gl.TEXTURE_2D);
      const made = { handle: texture.handle, content: device.newContent(), sampler: trilinear };
      minified.set(texture, made);
      return made;
    },
    newContent: () => ++contents,
    discard: (texture) => void discarded.push(texture),
    sweep() {
      for (const { handle } of discarded.splice(0)) gl.deleteTexture(handle);
    },
    dispose() {
      if (white) device.discard(white);
      device.sweep();
      gl.deleteSampler(trilinear);
      for (const buffer of [corners, meshVertices]) gl.deleteBuffer(buffer);
      for (const array of [quadCorners, mesh]) gl.deleteVertexArray(array);
    },
  };
  return device;
}
