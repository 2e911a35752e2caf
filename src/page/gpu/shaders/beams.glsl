// Light that spreads from a lamp and is held back by what stands in between.
uniform sampler2D blockers;
uniform vec2 lampPos;    // output pixels, like everything below
uniform vec2 size;
uniform float radius;
uniform float strength;
uniform float far;       // where the light ends
uniform float depth;     // the thickness of cover that lets a third of the light through
uniform vec3 lampColor;
uniform float opacity;
uniform float hideCore;  // above 0.5 no bright spot marks the lamp

const int STEPS = 64;

void main() {
  vec2 here = uv * size;
  vec2 way = lampPos - here;
  float away = length(way);
  if (away >= far) {
    color = vec4(0.0);
    return;
  }
  // Each pixel starts a little elsewhere: fine noise in place of the bands that fixed steps leave.
  float jitter = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
  float blocked = 0.0;
  for (int i = 0; i < STEPS; i++) {
    vec2 p = here + way * (float(i) + jitter) / float(STEPS);
    if (distance(p, lampPos) < radius * 0.5) continue;
    blocked += textureLod(blockers, p / size, 0.0).a;
  }
  blocked *= away / float(STEPS);
  float fall = hideCore > 0.5 ? max(away, radius) : away;
  float v = exp(-blocked / depth) * pow(max(0.0, 1.0 - fall / far), 2.0) * strength * 0.45;
  color = vec4(lampColor * v * opacity, 1.0);
}
