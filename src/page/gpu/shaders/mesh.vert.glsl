#version 300 es
precision highp float;

in vec2 corner;
in vec2 texcoord;

uniform mat3 toClip;

out vec2 uv;
out vec2 dist;

void main() {
  uv = texcoord;
  dist = corner;
  gl_Position = vec4((toClip * vec3(corner, 1.0)).xy, 0.0, 1.0);
}
