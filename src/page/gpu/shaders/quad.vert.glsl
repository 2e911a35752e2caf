#version 300 es
precision highp float;
precision highp int;

in vec2 corner;

uniform vec4 rect;
uniform vec4 uvRect;
uniform mat3 toClip;
// Above 0.5 a corner pin moves the quad.
uniform float useHomog;
uniform mat3 homog;

out vec2 uv;
out vec2 dist;

void main() {
  vec2 pos = rect.xy + corner * rect.zw;
  if (useHomog > 0.5) {
    vec3 pinned = homog * vec3(pos, 1.0);
    pos = pinned.xy / pinned.z;
  }
  uv = uvRect.xy + corner * uvRect.zw;
  dist = pos;
  gl_Position = vec4((toClip * vec3(pos, 1.0)).xy, 0.0, 1.0);
}
