/**
 * Uploads frames as decoders hand them out. The GPU makes colours of them: the browser's own conversion takes
 * several times as long, and its fast one misses strong colours.
 */
import { type Blending, type Device, type Draw, fullPass, quad } from './device.ts';
import type { PlanarFrame } from './frame-source.ts';
import { createProgram, type Program, type Texture, type Uniforms } from './program.ts';
import planarShader from './shaders/planar.glsl?raw';

/** The planes of one frame after another, all of one size and turned alike. */
export interface Planes {
  readonly turns: number;
  upload(frame: PlanarFrame): void;
  /** The draw that shows the frame straight from its planes, placed as any quad is, maybe at less than half its size. */
  draw(placement: Uniforms, blending: Blending, isSmall: boolean): Draw;
  /** Draws the frame into the texture that belongs to these planes, unless it is there already. */
  convert(): void;
  dispose(): void;
}

export interface PlanarFrames {
  create(frame: PlanarFrame, texture: Texture): Planes;
  dispose(): void;
}

/** Shares of red and blue in the brightness, by the name of the matrix. */
const SHARES = new Map<string | null, [red: number, blue: number]>([
  ['smpte170m', [0.299, 0.114]],
  ['bt470bg', [0.299, 0.114]],
  ['bt2020-ncl', [0.2627, 0.0593]],
]);
const HIGH_DEFINITION: [number, number] = [0.2126, 0.0722];

function colorUniforms({ matrix, fullRange }: PlanarFrame['colorSpace']): Uniforms {
  const [red, blue] = SHARES.get(matrix) ?? HIGH_DEFINITION;
  const green = 1 - red - blue;
  const [toWhite, toFull] = fullRange ? [1, 1] : [255 / 219, 255 / 224];
  const toBlue = 2 * (1 - blue) * toFull;
  const toRed = 2 * (1 - red) * toFull;
  return {
    black: [fullRange ? 0 : 16 / 255, 128 / 255, 128 / 255],
    toColor: [
      ...[toWhite, toWhite, toWhite],
      ...[0, (-toBlue * blue) / green, toBlue],
      ...[toRed, (-toRed * red) / green, 0],
    ],
  };
}

export function createPlanarFrames(device: Device): PlanarFrames {
  const { gl } = device;
  let compiled: Program | null = null;

  function createPlane(width: number, height: number) {
    const texture = device.createTexture();
    device.write(texture, () =>
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.R8, width, height, 0, gl.RED, gl.UNSIGNED_BYTE, null),
    );
    return { texture, width, height };
  }

  function create({ width, height, turns = 0 }: PlanarFrame, converted: Texture): Planes {
    compiled ??= createProgram(gl, planarShader);
    const program = compiled;
    const [across, down] = turns % 2 ? [height, width] : [width, height];
    const half = [Math.ceil(across / 2), Math.ceil(down / 2)] as const;
    const planes = [createPlane(across, down), createPlane(...half), createPlane(...half)] as const;
    const turn = [Math.cos((turns * Math.PI) / 2), Math.sin((turns * Math.PI) / 2)];
    const samplers = { brightness: planes[0].texture, blue: planes[1].texture, red: planes[2].texture };
    const smallSamplers = () =>
      Object.fromEntries(Object.entries(samplers).map(([name, plane]) => [name, device.minified(plane)]));
    let colors: Uniforms = {};
    let framebuffer: WebGLFramebuffer | null = null;
    let isConverted = false;

    return {
      turns,
      upload(frame) {
        gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);
        let offset = 0;
        for (const { texture, width: w, height: h } of planes) {
          const start = offset;
          device.write(texture, () =>
            gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, w, h, gl.RED, gl.UNSIGNED_BYTE, frame.planes, start),
          );
          offset += w * h;
        }
        gl.pixelStorei(gl.UNPACK_ALIGNMENT, 4);
        colors = { ...colorUniforms(frame.colorSpace), turn };
        isConverted = false;
      },
      draw(placement, blending, isSmall) {
        const shown = isSmall ? smallSamplers() : samplers;
        return quad(program, { ...placement, ...shown, ...colors }, blending);
      },
      convert() {
        if (isConverted) return;
        isConverted = true;
        device.write(converted, () => {
          if (!framebuffer) {
            gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null);
            framebuffer = gl.createFramebuffer();
          }
          gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
          const { COLOR_ATTACHMENT0, TEXTURE_2D } = gl;
          gl.framebufferTexture2D(gl.FRAMEBUFFER, COLOR_ATTACHMENT0, TEXTURE_2D, converted.handle, 0);
          gl.viewport(0, 0, width, height);
          device.draw(fullPass(program, { opacity: 1, ...samplers, ...colors }));
        });
      },
      dispose() {
        gl.deleteFramebuffer(framebuffer);
        for (const { texture } of planes) device.discard(texture);
      },
    };
  }

  return { create, dispose: () => compiled?.dispose() };
}
