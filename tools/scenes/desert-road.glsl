// A straight road through the desert in the evening, seen from a car.
#define BLOOM .2
#define GRAIN .006
#define SATURATION 1.14

const vec3 SUN = normalize(vec3(.42, .085, 1.));

vec3 sky(vec3 to) {
  float up = max(to.y, 0.), near = max(dot(to, SUN), 0.);
  vec3 color = mix(vec3(1., .5, .26), vec3(.1, .2, .42), 1. - exp(-up * 4.6));
  color = mix(color, vec3(.75, .32, .36), .5 * exp(-square((up - .16) * 9.)));
  vec2 over = to.xz / (up + .11);
  float clouds = smoothstep(.5, .78, fbm(over * vec2(.38, .75) + 5.2, 5));
  vec3 lit = mix(vec3(.42, .2, .3), vec3(2., .82, .4), pow(near, 3.));
  color = mix(color, lit, clouds * .85 * smoothstep(.02, .12, up));
  return color + vec3(1., .5, .2) * (.35 * pow(near, 12.) + 1.2 * pow(near, 160.)) + vec3(1., .8, .5) * 22. * smoothstep(.9992, .9996, near);
}
// Table mountains along the horizon.
float mesa(float x, float seed) {
  float broad = noise(vec2(x, seed)), step_ = smoothstep(.5, .56, broad) * .62 + smoothstep(.66, .69, broad) * .38;
  return step_ + .12 * smoothstep(.3, .52, broad) + .05 * noise(vec2(x * 9., seed));
}
vec3 scene(vec2 place, float time) {
  float speed = 9.;
  vec3 from = vec3(.85, 1.18 + .006 * sin(time * 11.) + .01 * sin(time * 3.7), speed * time);
  Ray ray = lens(place, from, from + vec3(-.1 + .008 * sin(time * .8), .02, 1.), 1.5, 0., 10.);
  vec3 to = ray.to;
  vec3 color = sky(to), air = sky(normalize(vec3(to.x, .03, to.z))) * .75;
  float over = to.y / length(to.xz), angle = to.x / to.z;
  for (int i = 0; i < 3; i++) {
    float near = float(i), top = (.06 + .022 * near) * mesa(angle * (2.6 - .5 * near) + 3.3 + 5.1 * near + .0006 * near * from.z, near * 3. + 2.) + .004;
    if (over < top && over > -.02) {
      float layers = noise(vec2(angle * 3., over * 260.)), gullies = fbm(vec2(angle * 60., over * 30.) + near * 7., 4);
      vec3 rock = mix(vec3(.2, .075, .06), vec3(.62, .26, .15), .35 * layers + .75 * gullies) * (.55 + .5 * smoothstep(.3, .7, gullies));
      color = mix(air, rock, .3 + .22 * near);
    }
  }
  float end = 1e9;
  if (to.y < -.001) {
    end = -from.y / to.y;
    vec3 at = from + to * end;
    float across = at.x, side = abs(across);
    float fine = mix(noise(at.xz * 21.), .5, smoothstep(4., 20., end)), broad = fbm(at.xz * .5, 4), dunes = fbm(at.xz * vec2(.16, .07), 3);
    vec3 sand = mix(vec3(.34, .14, .08), vec3(.72, .38, .21), .4 * fine + .7 * broad) * (.6 + .6 * dunes);
    vec3 road = vec3(.062, .056, .06) * (.72 + .4 * fine + .35 * fbm(vec2(across * 5., at.z * .25), 3));
    float crack = smoothstep(.03, .0, abs(noise(vec2(across * 1.4, at.z * .55)) - .5)) * exp(-.12 * end);
    road *= 1. - .5 * crack;
    float dash = step(fract(at.z / 7.), .45) * smoothstep(.075, .055, side);
    float edge = smoothstep(.055, .035, abs(side - 2.75));
    road = mix(road, vec3(.85, .52, .1), dash * (.7 + .3 * fine));
    road = mix(road, vec3(.7, .66, .6), edge * (.6 + .4 * fine));
    vec3 ground = mix(road, sand, smoothstep(3., 3.35, side + .35 * (noise(at.xz * 1.7) - .5)));
    vec3 light = vec3(1.35, .72, .4) * .62 + vec3(.24, .27, .42);
    color = ground * light;
    // The low sun on the asphalt.
    float glare = pow(max(dot(normalize(vec3(to.x, -to.y, to.z)), SUN), 0.), 26.) * smoothstep(3.2, 2.9, side);
    color += vec3(1.4, .62, .28) * glare * (.3 + .5 * fine);
    color = mix(air, color, exp(-.0085 * end));
  }
  // Bushes and poles beside the road, in rows that come nearer.
  float first = floor(from.z / 2.) + 1.;
  for (int i = 34; i >= 0; i--) {
    float row = first + float(i), z = row * 2., way = (z - from.z) / to.z;
    if (way < .25 || way > end) continue;
    vec3 at = from + to * way;
    if (at.y > 5.3) continue;
    float clear = exp(-.0085 * way);
    if (at.y < .8) for (int k = 0; k < 4; k++) {
      vec2 pick = vec2(row, float(k));
      float home = (k < 2 ? -1. : 1.) * (4.1 + 15. * square(hash(pick))), wide = .28 + .5 * hash(pick + 3.);
      vec2 p = vec2(at.x - home, at.y) / wide;
      if (abs(p.x) > 1.2 || p.y < -.05 || p.y > 1.) continue;
      float leaves = noise(p * 9. + pick * 3.), round_ = 1. - length(vec2(p.x, p.y * 1.35 - .12));
      float bush = smoothstep(.0, .14, round_ - .55 * leaves * leaves);
      vec3 tint = mix(vec3(.035, .035, .02), vec3(.42, .27, .11), leaves * smoothstep(.1, .9, p.y + .2 * p.x));
      color = mix(color, mix(air, tint, clear), bush);
    }
    if (mod(row, 9.) < .5) {
      vec2 p = vec2(at.x + 5.4, at.y);
      float post = smoothstep(.075, .06, abs(p.x)) * step(p.y, 5.2) * step(0., p.y) + smoothstep(.05, .04, abs(p.y - 4.75)) * step(abs(p.x), .75);
      color = mix(color, mix(air, vec3(.025, .016, .014), clear), min(post, 1.));
    }
  }
  return color;
}
