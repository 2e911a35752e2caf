/**
 * Runs in a page: draws a scene's shader many times, each time with its rays moved a little, and develops their mean
 * like a photo. So edges are smooth, and lenses blur what lies out of focus.
 */

/** Large draws would hold the browser's graphics for seconds. */
const TILE = 240;

const vertex = `#version 300 es
void main() { gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4. - 1., 0, 1); }`;

/**
 * `still` draws what stands still in a film: only once, for `scene` to find it in its texture.
 * @param {{ scene: string, still: string | null, develop: string, width: number, height: number }} options
 */
globalThis.createPainter = ({ scene, still, develop, width, height }) => {
  const canvas = new OffscreenCanvas(width, height);
  const gl = canvas.getContext('webgl2', { preserveDrawingBuffer: true, antialias: false });
  if (
    !gl?.getExtension('EXT_color_buffer_float') ||
    !gl.getExtension('EXT_float_blend') ||
    !gl.getExtension('OES_texture_float_linear')
  ) {
    throw new Error('The scenes need WebGL 2 with blending of floating-point pictures');
  }

  const compile = (source) => {
    const program = gl.createProgram();
    for (const [type, code] of [
      [gl.VERTEX_SHADER, vertex],
      [gl.FRAGMENT_SHADER, source],
    ]) {
      const shader = gl.createShader(type);
      gl.shaderSource(shader, code);
      gl.compileShader(shader);
      const log = gl.getShaderInfoLog(shader);
      if (log) throw new Error(log);
      gl.attachShader(program, shader);
    }
    gl.linkProgram(program);
    if (!gl.getProgramParameter(program, gl.LINK_STATUS)) throw new Error(gl.getProgramInfoLog(program));
    return program;
  };
  const target = (format, levels) => {
    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texStorage2D(gl.TEXTURE_2D, levels, format, width, height);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, levels > 1 ? gl.LINEAR_MIPMAP_LINEAR : gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    const buffer = gl.createFramebuffer();
    gl.bindFramebuffer(gl.FRAMEBUFFER, buffer);
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
    return { texture, buffer };
  };

  const exposing = compile(scene);
  const developing = compile(develop);
  const copying = compile(`#version 300 es
precision highp float;
uniform sampler2D film;
out vec4 color;
void main() { vec4 sum = texelFetch(film, ivec2(gl_FragCoord.xy), 0); color = vec4(sum.rgb / sum.a, 1); }`);
  const sum = target(gl.RGBA32F, 1);
  const mean = target(gl.RGBA16F, Math.floor(Math.log2(Math.max(width, height))) + 1);
  const backdrop = still && target(gl.RGBA16F, 1);
  const set = (program, name, ...values) =>
    gl[`uniform${values.length}f`](gl.getUniformLocation(program, name), ...values);
  gl.viewport(0, 0, width, height);

  /** Collects light, and leaves its mean in a texture. */
  async function expose(program, { texture, buffer }, { moment = 0, shutter = 0, samples }) {
    gl.bindTexture(gl.TEXTURE_2D, backdrop && texture !== backdrop.texture ? backdrop.texture : null);
    gl.bindFramebuffer(gl.FRAMEBUFFER, sum.buffer);
    gl.clearColor(0, 0, 0, 0);
    gl.clear(gl.COLOR_BUFFER_BIT);
    gl.useProgram(program);
    gl.enable(gl.BLEND);
    gl.blendFunc(gl.ONE, gl.ONE);
    gl.enable(gl.SCISSOR_TEST);
    set(program, 'size', width, height);
    for (let sample = 0; sample < samples; sample++) {
      set(program, 'exposure', sample, samples, moment, shutter);
      for (let y = 0; y < height; y += TILE) {
        for (let x = 0; x < width; x += TILE) {
          gl.scissor(x, y, TILE, TILE);
          gl.drawArrays(gl.TRIANGLES, 0, 3);
        }
        gl.finish();
        await new Promise((resolve) => setTimeout(resolve));
      }
    }
    gl.disable(gl.SCISSOR_TEST);
    gl.disable(gl.BLEND);
    gl.useProgram(copying);
    gl.bindTexture(gl.TEXTURE_2D, sum.texture);
    gl.bindFramebuffer(gl.FRAMEBUFFER, buffer);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
  }
  const standing = backdrop && expose(compile(still), backdrop, { samples: 12 });

  /**
   * `moment` and `shutter`, the time that it stays open, are seconds.
   * @param {{ moment: number, shutter: number, samples: number }} exposure
   */
  async function draw(exposure) {
    await standing;
    await expose(exposing, mean, exposure);
    gl.bindTexture(gl.TEXTURE_2D, mean.texture);
    gl.generateMipmap(gl.TEXTURE_2D);
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    gl.useProgram(developing);
    set(developing, 'size', width, height);
    set(developing, 'moment', exposure.moment);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
    gl.finish();
    if (gl.getError()) throw new Error('The scene could not be drawn');
  }

  const encoded = async (blob) => {
    const reader = new FileReader();
    await new Promise((resolve) => {
      reader.onload = resolve;
      reader.readAsDataURL(blob);
    });
    return reader.result.slice(reader.result.indexOf(',') + 1);
  };
  return {
    draw,
    /** The last picture, as base64. @param {string} type @param {number} [quality] */
    picture: async (type, quality) => encoded(await canvas.convertToBlob({ type, quality })),
  };
};
