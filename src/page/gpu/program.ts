/** GPU programs whose uniforms are set by name; each sampler keeps a texture unit of its own. */
import prelude from './shaders/prelude.glsl?raw';
import quadVertex from './shaders/quad.vert.glsl?raw';

/** A picture on the GPU. */
export interface Texture {
  /** Null while nothing is drawn into it. */
  handle: WebGLTexture | null;
  /** Another number after every change of the picture; no two pictures share one. */
  content: number;
  /** How it is read, where that isn't the texture's own way. */
  sampler?: WebGLSampler;
}

export type UniformValue = number | readonly number[] | Float32Array | Texture;
export type Uniforms = Record<string, UniformValue>;

/** All that one draw gives to a program, as the GPU gets it. */
export interface Given {
  /** Every uniform but the samplers, in the program's own order. */
  numbers: Float32Array;
  textures: readonly Texture[];
}

export interface Program {
  /** Numbers that are left out are 0, so that no draw depends on the one before it. Names it doesn't have are ignored. */
  pack(values: Uniforms): Given;
  /** Makes the program current, with what it is given. */
  use(given: Given): void;
  dispose(): void;
}

/** Locations of the two vertex attributes in every program. */
export const CORNER = 0;
export const TEXCOORD = 1;

/**
 * Fragment stages share their inputs, their output and precision; `fragment` is the rest. The GPU's driver compiles beside
 * the page, which waits for a program only when the first draw needs it.
 */
export function createProgram(
  gl: WebGL2RenderingContext,
  fragment: string,
  vertex: string = quadVertex,
): Program {
  const program = gl.createProgram();
  const stages = [
    startCompiling(gl, gl.VERTEX_SHADER, vertex),
    startCompiling(gl, gl.FRAGMENT_SHADER, `${prelude}\n${fragment}`),
  ];
  for (const stage of stages) gl.attachShader(program, stage);
  gl.bindAttribLocation(program, CORNER, 'corner');
  gl.bindAttribLocation(program, TEXCOORD, 'texcoord');
  gl.linkProgram(program);
  let compiled: ProgramUniforms | null = null;

  function finishCompiling(): ProgramUniforms {
    if (!gl.getProgramParameter(program, gl.LINK_STATUS) && !gl.isContextLost()) {
      const log = [...stages.map((stage) => gl.getShaderInfoLog(stage)), gl.getProgramInfoLog(program)];
      throw new Error(log.filter(Boolean).join('\n') || 'Shader compilation failed');
    }
    for (const stage of stages) gl.deleteShader(stage);
    return readUniforms(gl, program);
  }

  return {
    pack(values) {
      compiled ??= finishCompiling();
      const { length, uniforms, samplers } = compiled;
      const numbers = new Float32Array(length);
      for (const { name, offset } of uniforms) {
        const value = values[name];
        if (typeof value === 'number') numbers[offset] = value;
        else if (value !== undefined) numbers.set(value as ArrayLike<number>, offset);
      }
      const textures = samplers.map(({ name }) => {
        const texture = values[name];
        if (texture === undefined) throw new Error(`No picture for ${name}`);
        return texture as Texture;
      });
      return { numbers, textures };
    },
    use({ numbers, textures }) {
      const { uniforms, samplers } = compiled!;
      gl.useProgram(program);
      for (const { offset, set } of uniforms) set(numbers, offset);
      for (const [unit, { target }] of samplers.entries()) {
        gl.activeTexture(gl.TEXTURE0 + unit);
        gl.bindTexture(target, textures[unit]!.handle);
        gl.bindSampler(unit, textures[unit]!.sampler ?? null);
      }
    },
    dispose() {
      for (const stage of stages) gl.deleteShader(stage);
      gl.deleteProgram(program);
    },
  };
}

function startCompiling(gl: WebGL2RenderingContext, type: number, source: string): WebGLShader {
  const shader = gl.createShader(type)!;
  gl.shaderSource(shader, source);
  gl.compileShader(shader);
  return shader;
}

type Setter = (numbers: Float32Array, offset: number) => void;

interface ProgramUniforms {
  /** Each one's texture unit is its index. */
  samplers: { name: string; target: number }[];
  /** Where each one's numbers begin among all of them. */
  uniforms: { name: string; offset: number; set: Setter }[];
  length: number;
}

function readUniforms(gl: WebGL2RenderingContext, program: WebGLProgram): ProgramUniforms {
  const found: ProgramUniforms = { samplers: [], uniforms: [], length: 0 };
  gl.useProgram(program);
  const count: number = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) ?? 0;
  for (let index = 0; index < count; index++) {
    const { name, type, size } = gl.getActiveUniform(program, index)!;
    const location = gl.getUniformLocation(program, name)!;
    const target = type === gl.SAMPLER_3D ? gl.TEXTURE_3D : type === gl.SAMPLER_2D ? gl.TEXTURE_2D : 0;
    if (target) {
      gl.uniform1i(location, found.samplers.length);
      found.samplers.push({ name, target });
    } else {
      const { width, set } = numberSetter(gl, type, location, size);
      // An array is reported under its first element's name.
      found.uniforms.push({ name: name.replace('[0]', ''), offset: found.length, set });
      found.length += width * size;
    }
  }
  return found;
}

/** How many numbers each element of a uniform takes, and how all of them are set. */
function numberSetter(
  gl: WebGL2RenderingContext,
  type: number,
  location: WebGLUniformLocation,
  size: number,
): { width: number; set: Setter } {
  switch (type) {
    case gl.FLOAT:
      return { width: 1, set: (numbers, offset) => gl.uniform1fv(location, numbers, offset, size) };
    case gl.INT:
      return { width: 1, set: (numbers, offset) => gl.uniform1i(location, numbers[offset]!) };
    case gl.FLOAT_VEC2:
      return { width: 2, set: (numbers, offset) => gl.uniform2fv(location, numbers, offset, 2 * size) };
    case gl.FLOAT_VEC3:
      return { width: 3, set: (numbers, offset) => gl.uniform3fv(location, numbers, offset, 3 * size) };
    case gl.FLOAT_VEC4:
      return { width: 4, set: (numbers, offset) => gl.uniform4fv(location, numbers, offset, 4 * size) };
    case gl.FLOAT_MAT3:
      return {
        width: 9,
        set: (numbers, offset) => gl.uniformMatrix3fv(location, false, numbers, offset, 9 * size),
      };
    default:
      throw new Error(`No setter for uniform type ${type}`);
  }
}
