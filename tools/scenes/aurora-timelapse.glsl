// Curtains of northern light over a lake between mountains. It repeats every six seconds.
//use stars
#define BLOOM .2
#define GRAIN .008

float flow;
// How much glows over a place of the ground. The curtains are the lines where a slow noise is at its middle.
float curtain(vec2 p) {
  vec2 drift = .3 * vec2(cos(flow), sin(flow));
  vec2 q = p * .34 + 1.1 * vec2(noise(p * .32 + drift), noise(p * .32 + 9. - drift));
  float line = abs(2. * noise(q + .35 * drift.yx + 2.3) - 1.);
  if (line > .3) return .07 * exp(-line * 4.);
  vec2 r = p + 1.6 * drift;
  float rays = .55 * noise(r * 3.) + .45 * noise(r * 8.5);
  return exp(-line * 15.) * (.12 + 2.4 * pow(rays, 2.2)) + .07 * exp(-line * 4.);
}
vec3 aurora(vec3 to) {
  if (to.y < .03) return vec3(0);
  vec3 sum = vec3(0);
  float begin = random();
  const int LAYERS = 22;
  for (int i = 0; i < LAYERS; i++) {
    float part = (float(i) + begin) / float(LAYERS), high = 1. + 1.5 * part * part;
    vec2 over = to.xz * high / (to.y + .12) * 1.25;
    float lit = curtain(over) * exp(-part * 2.6) * smoothstep(0., .08, part);
    vec3 tint = mix(vec3(.1, 1., .42), vec3(.1, .55, .75), smoothstep(.1, .5, part));
    sum += lit * mix(tint, vec3(.62, .2, .95), smoothstep(.35, .95, part));
  }
  return sum * 5.4 / float(LAYERS) * smoothstep(.03, .16, to.y);
}
// The height of a row of mountains.
float peaks(float x, float seed) {
  float sum = 0., weight = .5, p = x;
  for (int i = 0; i < 6; i++) {
    sum += weight * (1. - abs(2. * noise(vec2(p + seed, seed)) - 1.));
    p = p * 2.1 + 3.7;
    weight *= .46;
  }
  return sum;
}
vec3 world(vec2 p, vec3 to) {
  vec3 light = aurora(to);
  vec3 sky = mix(vec3(.012, .05, .07), vec3(.006, .014, .04), smoothstep(0., .8, p.y)) + light;
  sky += starrySky(p * .9 + 3., .0) * .8 * smoothstep(.05, .4, p.y);
  vec3 above = vec3(.1, .55, .35);
  for (int i = 0; i < 2; i++) {
    float near = float(i), top = (.95 - .4 * near) * (peaks(p.x * (.7 + .5 * near) + 1.3, 3. + 7. * near) - .5);
    top += .1 + .035 * near * p.x * p.x - .05 * near;
    if (p.y > top) continue;
    float depth = top - p.y;
    // Snow lies near the crests and runs down the gullies.
    float gullies = fbm(vec2(p.x * 17. + p.y * 9., p.y * 7.) + near * 9., 5);
    float snow = smoothstep(.36, .64, gullies + .16 - depth * (1.6 + near));
    vec3 face = mix(vec3(.004, .011, .015), vec3(.022, .055, .062), snow);
    sky = mix(face, vec3(.02, .075, .08), (.42 - .3 * near) * smoothstep(.0, .5, depth + .2));
  }
  // Firs along the far shore.
  float tree = p.x * 42., crown = fract(tree) - .5;
  float tall = (.03 + .045 * hash(tree)) * smoothstep(.15, .6, noise(vec2(p.x * 3., 4.)) + .12);
  float firs = tall * (1. - 1.7 * abs(crown)) + .012 + .01 * noise(vec2(p.x * 14., 1.));
  return p.y < firs ? vec3(.002, .006, .008) : sky;
}
vec3 direction(vec2 p) { return normalize(vec3(p.x, p.y + .02, 1.25)); }
vec3 scene(vec2 place, float time) {
  flow = TAU * time / 6.;
  vec2 p = place + vec2(0, .5);
  if (p.y >= 0.) return world(p, direction(p));
  float near = -p.y, far = 1. / (near + .02);
  vec2 water = vec2(p.x * far, far);
  vec2 drift = vec2(cos(flow), sin(flow)) * .25;
  float swell = noise(vec2(water.x * 2.5, water.y * 5.) + drift) - .5;
  float ripple = noise(vec2(water.x * 9., water.y * 22.) - 2. * drift) - .5;
  vec2 seen = vec2(p.x + .012 * swell, near * 1.04 + near * (.16 * swell + .12 * ripple));
  vec3 color = world(max(seen, vec2(-9, .002)), direction(seen)) * vec3(.62, .72, .74);
  return color * (.78 - .3 * near) + vec3(.001, .004, .006);
}
