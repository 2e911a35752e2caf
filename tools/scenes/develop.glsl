#version 300 es
// Turns collected light into a picture: light that spreads in the lens, a film's tones, darker corners and grain.
// Scenes set these by defining them.
#ifndef BLOOM
#define BLOOM .12
#endif
#ifndef GRAIN
#define GRAIN .018
#endif
#ifndef CORNERS
#define CORNERS .28
#endif
#ifndef CONTRAST
#define CONTRAST .4
#endif
#ifndef SATURATION
#define SATURATION 1.08
#endif
precision highp float;
uniform sampler2D film;
uniform vec2 size;
uniform float moment;
out vec4 color;

vec3 softened(vec2 at, float level) {
  vec2 reach = exp2(level) / size;
  vec3 sum = vec3(0);
  for (int y = -1; y <= 1; y++)
    for (int x = -1; x <= 1; x++)
      sum += textureLod(film, at + vec2(x, y) * reach, level).rgb * float((2 - abs(x)) * (2 - abs(y)));
  return sum / 16.;
}
// A film's curve (after Narkowicz's fit of the ACES tones).
vec3 toned(vec3 x) { return clamp(x * (2.51 * x + .03) / (x * (2.43 * x + .59) + .14), 0., 1.); }
float hash(vec3 p) {
  p = fract(p * vec3(.1031, .1030, .0973));
  p += dot(p, p.yzx + 33.33);
  return fract((p.x + p.y) * p.z);
}
void main() {
  vec2 at = gl_FragCoord.xy / size;
  vec3 light = texture(film, at).rgb;
  float top = log2(size.y / 540.);
  vec3 spread = softened(at, 2. + top) * .3 + softened(at, 4. + top) * .35 + softened(at, 6. + top) * .35;
  light = mix(light, spread, BLOOM);
  vec2 corner = (at - .5) * size / max(size.x, size.y);
  light *= 1. - CORNERS * smoothstep(.1, .62, length(corner));
  light = max(mix(vec3(dot(light, vec3(.21, .72, .07))), light, SATURATION), 0.);
  vec3 tone = pow(toned(light * .8), vec3(1. / 2.2));
  tone = mix(tone, tone * tone * (3. - 2. * tone), CONTRAST);
  float speck = 0.;
  for (int i = 0; i < 3; i++) speck += hash(vec3(gl_FragCoord.xy, float(i) + 7. + mod(moment * 30., 97.))) - .5;
  float middle = dot(tone, vec3(.3, .6, .1));
  tone += speck * GRAIN * (1.2 - middle) * smoothstep(0., .08, middle + .03);
  color = vec4(tone, 1);
}
