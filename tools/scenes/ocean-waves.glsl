// Surf on turquoise water, straight from above.
#define BLOOM .08
#define GRAIN .006
#define SATURATION 1.12

// The waves come one after another. Whole numbers are their fronts.
float front(vec2 p, float time) {
  return p.y * .62 + .3 * noise(p * .55 + 3.) + .13 * noise(p * 1.5 + vec2(0, .16 * time)) + .05 * noise(p * 4.) - .21 * time;
}
// Foam is torn into a net that drifts and opens.
float net(vec2 p, float time) {
  vec2 q = p + .16 * vec2(noise(p * 2.2 + .14 * time), noise(p * 2.2 + 9. - .14 * time));
  float sum = 0., weight = .55;
  q *= 3.2;
  for (int i = 0; i < 4; i++) {
    sum += weight * pow(1. - abs(2. * noise(q + .1 * time * float(i)) - 1.), 3.);
    q = TURN * q * 2.1 + 5.;
    weight *= .62;
  }
  return sum;
}
float swell(vec2 p, float time) {
  float s = fract(front(p, time)), high = exp(-s * 5.) + smoothstep(.84, 1., s);
  vec2 q = p * 2.6 + vec2(.1, -.3) * time;
  return .15 * high + .05 * fbm(q + .6 * vec2(noise(q + .3 * time), noise(q + 7. - .3 * time)), 4)
    + .008 * noise(p * 17. + time * vec2(.6, -1.)) + .004 * noise(p * 34. - time * vec2(.9, .8));
}
vec3 scene(vec2 place, float time) {
  vec2 p = turned(-.42) * place * (1.5 + .16 * place.y) + vec2(2.3, 1.1);
  vec2 e = vec2(.006, 0);
  float here = swell(p, time);
  vec3 normal = normalize(vec3(here - swell(p + e.xy, time), 1.25 * e.x, here - swell(p + e.yx, time)));
  float at = front(p, time), s = fract(at), id = floor(at);
  float deep = .5 + .5 * sin(p.y * .7 - p.x * .35 + .8 + 1.5 * noise(p * .5));
  vec3 color = mix(vec3(.0, .2, .25), vec3(.0, .055, .115), smoothstep(.25, .9, deep));
  color += vec3(.0, .035, .03) * fbm(p * 1.3, 4);
  // Light shines through the crest before it breaks.
  color += vec3(.02, .3, .27) * smoothstep(.82, .99, s) * .62;
  color *= .5 + .75 * max(dot(normal, normalize(vec3(.35, 1., .5))), 0.);
  vec3 sun = normalize(vec3(.3, 1., .42));
  float mirror = pow(max(dot(reflect(vec3(0, -1, 0), normal), sun), 0.), 50.);
  color += vec3(1., .95, .82) * mirror * .2 + vec3(.2, .35, .45) * .18 * (1. - normal.y);
  float strong = .45 + .55 * smoothstep(.3, .6, noise(vec2(p.x * .55 + id * 7.3, id)));
  float lace = net(p + vec2(0, .05 * time), time);
  float age = max(s + .05 * (noise(p * 7.) - .5), 0.);
  float white = strong * exp(-age * 4.6);
  float foam = smoothstep(1. - white, 1.28 - white, lace * .92);
  float lip = strong * smoothstep(.1, .015, age) * (.62 + .5 * noise(p * 22. + 2. * time));
  foam = clamp(max(foam, lip) + .06 * smoothstep(.5, .95, lace) * strong, 0., 1.);
  float shade = .62 + .45 * max(dot(normal, normalize(vec3(.4, .8, .5))), 0.) - .18 * noise(p * 30.);
  return mix(color, vec3(.86, .95, .98) * shade, foam);
}
