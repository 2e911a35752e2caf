/**
 * Takes the drawn canvas as the encoder wants it: brightness, and colour at half the size, converted on the GPU.
 * That reads back 1.5 bytes a pixel in place of 4, and the encoder has nothing left to convert.
 */
import { createDevice } from '#page/gpu/device.ts';
import { createProgram } from '#page/gpu/program.ts';
import chromaShader from './chroma.glsl?raw';
import lumaShader from './luma.glsl?raw';

export interface CapturedPicture {
  /** A video frame of the picture, or null when the GPU lost it meanwhile. To be called once. */
  frame(timing: { timestamp: number; duration: number }): VideoFrame | null;
}

export interface I420Capture {
  /** The GPU forgot everything; another capture has to take its place. */
  readonly isLost: boolean;
  /** Begins to read the canvas as it is now. The GPU works on while the page prepares the next frame. */
  capture(): CapturedPicture;
  dispose(): void;
}

const BT709: VideoColorSpaceInit = {
  primaries: 'bt709',
  transfer: 'bt709',
  matrix: 'bt709',
  fullRange: false,
};

/** `width` and `height` are even; the canvas may be a pixel larger. */
export function createI420Capture(gl: WebGL2RenderingContext, width: number, height: number): I420Capture {
  const device = createDevice(gl, false);
  const luma = createProgram(gl, lumaShader);
  const chroma = createProgram(gl, chromaShader);
  const canvas = { width: gl.drawingBufferWidth, height: gl.drawingBufferHeight };
  const planes = {
    luma: { width: Math.ceil(width / 4), height },
    chroma: { width: Math.ceil(width / 8), height },
  };
  const lumaBytes = planes.luma.width * 4 * height;
  const chromaBytes = planes.chroma.width * 4 * height;
  const layout: PlaneLayout[] = [
    { offset: 0, stride: planes.luma.width * 4 },
    { offset: lumaBytes, stride: planes.chroma.width * 4 },
    { offset: lumaBytes + chromaBytes / 2, stride: planes.chroma.width * 4 },
  ];
  let isLost = false;
  const onLost = () => {
    isLost = true;
  };
  gl.canvas.addEventListener('webglcontextlost', onLost);
  // A frame copies its data, so one array serves all.
  const data = new Uint8Array(lumaBytes + chromaBytes);
  const free: WebGLBuffer[] = [];

  function texture(size: { width: number; height: number }): WebGLTexture {
    const made = device.createTexture();
    gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA8, size.width, size.height);
    return made;
  }
  const picture = texture(canvas);
  const targets = [planes.luma, planes.chroma].map((size) => {
    const framebuffer = gl.createFramebuffer();
    const attached = texture(size);
    gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, attached, 0);
    return { framebuffer, texture: attached, ...size };
  });

  function buffer(): WebGLBuffer {
    const known = free.pop();
    if (known) return known;
    const made = gl.createBuffer();
    gl.bindBuffer(gl.PIXEL_PACK_BUFFER, made);
    gl.bufferData(gl.PIXEL_PACK_BUFFER, data.length, gl.STREAM_READ);
    return made;
  }

  return {
    get isLost() {
      return isLost || gl.isContextLost();
    },
    capture() {
      gl.bindFramebuffer(gl.FRAMEBUFFER, null);
      gl.activeTexture(gl.TEXTURE0);
      gl.bindTexture(gl.TEXTURE_2D, picture);
      gl.copyTexSubImage2D(gl.TEXTURE_2D, 0, 0, 0, 0, 0, canvas.width, canvas.height);
      device.blending('replace');
      const target = buffer();
      let offset = 0;
      for (const [index, program] of [luma, chroma].entries()) {
        const plane = targets[index]!;
        gl.bindFramebuffer(gl.FRAMEBUFFER, plane.framebuffer);
        gl.viewport(0, 0, plane.width, plane.height);
        device.fullPass(program, { picture, ...canvas, rows: height / 2 });
        gl.bindBuffer(gl.PIXEL_PACK_BUFFER, target);
        gl.readPixels(0, 0, plane.width, plane.height, gl.RGBA, gl.UNSIGNED_BYTE, offset);
        offset += lumaBytes;
      }
      gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
      gl.flush();
      return {
        frame(timing) {
          gl.bindBuffer(gl.PIXEL_PACK_BUFFER, target);
          gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, data);
          gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
          free.push(target);
          if (isLost || gl.isContextLost()) return null;
          const size = { codedWidth: width, codedHeight: height };
          return new VideoFrame(data, { format: 'I420', ...size, layout, colorSpace: BT709, ...timing });
        },
      };
    },
    dispose() {
      gl.canvas.removeEventListener('webglcontextlost', onLost);
      for (const program of [luma, chroma]) program.dispose();
      for (const target of targets) {
        gl.deleteFramebuffer(target.framebuffer);
        gl.deleteTexture(target.texture);
      }
      gl.deleteTexture(picture);
      for (const kept of free) gl.deleteBuffer(kept);
      device.dispose();
    },
  };
}
