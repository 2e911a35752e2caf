/** GPU programs whose uniforms are set by name; each sampler keeps a texture unit of its own. */
import prelude from './shaders/prelude.glsl?raw';
import quadVertex from './shaders/quad.vert.glsl?raw';

export type UniformValue = number | readonly number[] | Float32Array | WebGLTexture;
export type Uniforms = Record<string, UniformValue>;

export interface Program {
  /** Makes the program current, with these uniforms. Those it doesn't have are ignored, others keep their value. */
  use(values: Uniforms): void;
  dispose(): void;
}

/** Locations of the two vertex attributes in every program. */
export const CORNER = 0;
export const TEXCOORD = 1;

/** Fragment stages share their inputs, their output and precision; `fragment` is the rest. */
export function createProgram(
  gl: WebGL2RenderingContext,
  fragment: string,
  vertex: string = quadVertex,
): Program {
  const program = gl.createProgram();
  const stages = [
    compile(gl, gl.VERTEX_SHADER, vertex),
    compile(gl, gl.FRAGMENT_SHADER, `${prelude}\n${fragment}`),
  ];
  for (const stage of stages) gl.attachShader(program, stage);
  gl.bindAttribLocation(program, CORNER, 'corner');
  gl.bindAttribLocation(program, TEXCOORD, 'texcoord');
  gl.linkProgram(program);
  for (const stage of stages) gl.deleteShader(stage);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS) && !gl.isContextLost())
    throw new Error(gl.getProgramInfoLog(program) ?? 'Program link failed');

  const setters = uniformSetters(gl, program);
  return {
    use(values) {
      gl.useProgram(program);
      for (const [name, value] of Object.entries(values)) setters.get(name)?.(value);
    },
    dispose: () => gl.deleteProgram(program),
  };
}

function compile(gl: WebGL2RenderingContext, type: number, source: string): WebGLShader {
  const shader = gl.createShader(type)!;
  gl.shaderSource(shader, source);
  gl.compileShader(shader);
  if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS) && !gl.isContextLost())
    throw new Error(gl.getShaderInfoLog(shader) ?? 'Shader compilation failed');
  return shader;
}

type Setter = (value: UniformValue) => void;

function uniformSetters(gl: WebGL2RenderingContext, program: WebGLProgram): Map<string, Setter> {
  const setters = new Map<string, Setter>();
  let unit = 0;
  gl.useProgram(program);
  const count: number = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) ?? 0;
  for (let index = 0; index < count; index++) {
    const { name, type } = gl.getActiveUniform(program, index)!;
    const location = gl.getUniformLocation(program, name)!;
    const sampler = type === gl.SAMPLER_3D ? gl.TEXTURE_3D : type === gl.SAMPLER_2D ? gl.TEXTURE_2D : 0;
    if (sampler) {
      const own = unit++;
      gl.uniform1i(location, own);
      setters.set(name, (value) => {
        gl.activeTexture(gl.TEXTURE0 + own);
        gl.bindTexture(sampler, value as WebGLTexture);
      });
    } else {
      // An array is reported under its first element's name.
      setters.set(name.replace('[0]', ''), numberSetter(gl, type, location));
    }
  }
  return setters;
}

function numberSetter(gl: WebGL2RenderingContext, type: number, location: WebGLUniformLocation): Setter {
  type Numbers = readonly number[];
  switch (type) {
    case gl.FLOAT:
      return (value) => gl.uniform1f(location, value as number);
    case gl.INT:
      return (value) => gl.uniform1i(location, value as number);
    case gl.FLOAT_VEC2:
      return (value) => gl.uniform2fv(location, value as Numbers);
    case gl.FLOAT_VEC3:
      return (value) => gl.uniform3fv(location, value as Numbers);
    case gl.FLOAT_VEC4:
      return (value) => gl.uniform4fv(location, value as Numbers);
    case gl.FLOAT_MAT3:
      return (value) => gl.uniformMatrix3fv(location, false, value as Numbers);
    default:
      throw new Error(`No setter for uniform type ${type}`);
  }
}
