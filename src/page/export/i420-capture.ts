/**
 * Takes the drawn canvas as the encoder wants it: brightness, and colour at half the size, converted on the GPU.
 * That reads back 1.5 bytes a pixel in place of 4, and the encoder has nothing left to convert.
 */
import type { Size } from '#core/records/project.ts';
import { createDevice, fullPass } from '../gpu/device.ts';
import { createProgram, type Texture } from '../gpu/program.ts';
import chromaShader from './chroma.glsl?raw';
import { createGpuReader } from './gpu-reader.ts';
import lumaShader from './luma.glsl?raw';

export interface CapturedPicture {
  /** Settles when `frame` won't block the page. */
  drawn(): Promise<void>;
  /** A video frame of the picture, or null when the GPU lost it meanwhile. To be called once. */
  frame(timing: { timestamp: number; duration: number }): VideoFrame | null;
  /** In place of `frame`. */
  discard(): void;
}

export interface I420Capture {
  /** The GPU forgot everything; another capture has to take its place. */
  readonly isLost: boolean;
  /** Begins to read the canvas as it is now. The GPU works on while the page prepares the next frame. */
  capture(): CapturedPicture;
  dispose(): void;
}

/** No brightness of a picture is as low. */
const NOTHING = 0;

const BT709: VideoColorSpaceInit = {
  primaries: 'bt709',
  transfer: 'bt709',
  matrix: 'bt709',
  fullRange: false,
};

/** `width` and `height` are even; the canvas may be a pixel larger. */
export function createI420Capture(gl: WebGL2RenderingContext, width: number, height: number): I420Capture {
  const device = createDevice(gl, false);
  const canvas = { width: gl.drawingBufferWidth, height: gl.drawingBufferHeight };
  // Four values lie in each texel.
  const lumaSize = { width: Math.ceil(width / 4), height };
  const chromaSize = { width: Math.ceil(width / 8), height: height / 2 };
  const lumaBytes = lumaSize.width * 4 * lumaSize.height;
  const chromaBytes = chromaSize.width * 4 * chromaSize.height;
  const layout: PlaneLayout[] = [
    { offset: 0, stride: lumaSize.width * 4 },
    { offset: lumaBytes, stride: chromaSize.width * 4 },
    { offset: lumaBytes + chromaBytes, stride: chromaSize.width * 4 },
  ];
  // A frame copies its data, so one array serves all.
  const data = new Uint8Array(lumaBytes + 2 * chromaBytes);
  const reader = createGpuReader(gl, data.length);

  function texture(size: Size): Texture {
    const made = device.createTexture();
    device.write(made, () => gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA8, size.width, size.height));
    return made;
  }
  const picture = texture(canvas);

  /** Draws some of the planes at once. */
  function createPass(shader: string, size: Size, planes: PlaneLayout[]) {
    const framebuffer = gl.createFramebuffer();
    gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
    const outputs = planes.map(({ offset }, index) => {
      const output = { offset, attachment: gl.COLOR_ATTACHMENT0 + index, texture: texture(size) };
      gl.framebufferTexture2D(gl.FRAMEBUFFER, output.attachment, gl.TEXTURE_2D, output.texture.handle, 0);
      return output;
    });
    gl.drawBuffers(outputs.map(({ attachment }) => attachment));
    return { program: createProgram(gl, shader), framebuffer, size, outputs };
  }
  const passes = [
    createPass(lumaShader, lumaSize, layout.slice(0, 1)),
    createPass(chromaShader, chromaSize, layout.slice(1)),
  ];

  function drawPlanes(): void {
    for (const { program, framebuffer, size, outputs } of passes) {
      gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
      gl.viewport(0, 0, size.width, size.height);
      device.draw(fullPass(program, { picture, ...canvas }));
      for (const { attachment, offset } of outputs) {
        gl.readBuffer(attachment);
        gl.readPixels(0, 0, size.width, size.height, gl.RGBA, gl.UNSIGNED_BYTE, offset);
      }
    }
  }

  return {
    get isLost() {
      return reader.isLost;
    },
    capture() {
      gl.bindFramebuffer(gl.FRAMEBUFFER, null);
      device.write(picture, () =>
        gl.copyTexSubImage2D(gl.TEXTURE_2D, 0, 0, 0, 0, 0, canvas.width, canvas.height),
      );
      const { drawn, into, discard } = reader.begin(drawPlanes);
      return {
        ...{ drawn, discard },
        frame(timing) {
          data[0] = NOTHING;
          into(data);
          // The browser tells of the loss later. Until then nothing is read, and the last picture would stay there.
          if (reader.isLost || data[0] === NOTHING) return null;
          const size = { codedWidth: width, codedHeight: height };
          return new VideoFrame(data, { format: 'I420', ...size, layout, colorSpace: BT709, ...timing });
        },
      };
    },
    dispose() {
      for (const { program, framebuffer, outputs } of passes) {
        program.dispose();
        gl.deleteFramebuffer(framebuffer);
        for (const output of outputs) device.discard(output.texture);
      }
      device.discard(picture);
      reader.dispose();
      device.dispose();
    },
  };
}
