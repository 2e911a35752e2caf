// A spiral galaxy seen from the side of its disc, others far behind it.
//use stars
#define BLOOM .22
#define GRAIN .008
#define SATURATION 1.12

// Light and dust of the disc at a place of its plane, the middle being 0.
vec4 disc(vec2 p, float turn) {
  float far = length(p), angle = atan(p.y, p.x);
  float wound = angle + 3.6 * log(far + .16);
  vec2 q = turned(turn - 1.8 * log(far + .16)) * p;
  float clumps = fbm(q * 4.2 + 7., 5), fine = fbm(turned(turn) * p * 15. + 3., 4);
  float arms = .5 + .5 * cos(2. * (wound - turn) + 1.4 * (clumps - .5));
  arms = mix(arms, .5 + .5 * cos(5. * (wound - turn) + 3. * clumps), .22);
  float fade = exp(-far * 1.9) * smoothstep(1.6, .6, far);
  float young = pow(arms, 2.2) * (.1 + 2.2 * clumps * fine * 2.);
  vec3 color = vec3(.3, .48, 1.) * young * fade * 1.9;
  color += vec3(1., .74, .5) * exp(-far * 3.6) * .65;
  color += vec3(1., .2, .42) * pow(arms, 4.) * smoothstep(.56, .8, fine) * smoothstep(.35, .6, noise(turned(turn) * p * 5. + 9.)) * fade * 5.5;
  color += vec3(.75, .86, 1.) * pow(arms, 2.) * smoothstep(.62, .95, noise(turned(turn) * p * 120.)) * (.4 + fine) * fade * 2.6;
  float lanes = pow(.5 + .5 * cos(2. * (wound - turn) + 1.15 + 1.8 * (fine - .5)), 5.);
  float dust = lanes * smoothstep(.3, .62, clumps * .55 + fine * .6) * smoothstep(.06, .2, far) * smoothstep(1.5, .5, far);
  return vec4(color, dust);
}
vec3 others(vec2 p) {
  p /= .42;
  vec2 id = floor(p), spot = .25 + .5 * hash2(id + 7.);
  float kind = hash(id + 3.);
  if (kind > .62) return vec3(0);
  vec2 q = turned(TAU * hash(id + 9.)) * (fract(p) - spot) * vec2(1., 1.3 + 3. * hash(id + 21.));
  float far = length(q) / (.018 + .045 * kind * kind);
  return mix(vec3(1., .62, .35), vec3(.55, .72, 1.), hash(id + 15.)) * (.55 * exp(-far * 1.7) + .8 * exp(-far * far * 7.));
}
vec3 still(vec2 place) {
  float swing = .05;
  vec2 p = turned(.36) * (place - vec2(.12, -.2)) * .62;
  vec3 from = vec3(.0, 1.75, -1.95);
  vec3 ahead = normalize(-from), side = normalize(cross(vec3(0, 1, 0), ahead)), up = cross(ahead, side);
  vec3 to = normalize(p.x * side + p.y * up + 1.95 * ahead);
  vec3 color = vec3(.004, .006, .014) + vec3(.012, .008, .022) * fbm(place * 1.3 + 5., 4);
  color += starrySky(place * .9 + 3., .06) * .45 + others(place + 1.7) * .4;
  const int LAYERS = 5;
  vec3 light = vec3(0);
  float clear = 1., begin = random();
  for (int i = 0; i < LAYERS; i++) {
    float part = 1. - 2. * (float(i) + begin) / float(LAYERS), high = .012 * part;
    vec3 at = from + to * (high - from.y) / to.y;
    vec4 found = disc(at.xz, swing);
    light += clear * found.rgb * exp(-square(part * 1.5)) * 1.9 / float(LAYERS);
    clear *= 1. - .5 * found.a * exp(-square(part * 2.6));
  }
  vec3 nearest = from + to * dot(-from, to);
  float core = length(nearest * vec3(1., 1.5, 1.));
  light += mix(.45, 1., clear) * vec3(1., .8, .55) * (2.2 * exp(-core * core * 130.) + .5 * exp(-core * 8.5));
  return color * (.35 + .65 * clear) + light;
}
vec3 scene(vec2 place, float time) {
  // It turns and nears so slowly that one picture of it will do; the nearest stars pass in front.
  vec2 middle = vec2(.2, -.12), p = middle + turned(.013 * time - .045) * (place - middle) / (1.04 + .012 * time);
  vec2 near = place * (1. - .022 * time) + vec2(.035 * time, 4.);
  return standing(p) + 1.6 * stars(near, .13, .3) + .8 * stars(near * 1.3 + 7., .09, .3);
}
