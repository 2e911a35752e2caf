// A road that leads into a misty forest.
//use firs
#define BLOOM .16

vec3 scene(vec2 place, float time) {
  vec3 from = vec3(.25, 1.05, 0.);
  Ray ray = lens(place, from, from + vec3(-.02, .09, 1.), 1.7, .012, 7.);
  vec3 mist = mix(vec3(.3, .37, .39), vec3(.95, .86, .7), exp(-3.2 * length(place - vec2(-.06, .02))));
  mist = mix(mist, vec3(.14, .21, .26), smoothstep(.1, 1.1, place.y));
  float drift = fbm(vec2(place.x * 1.6, place.y * 4.), 5);
  float thick = .042 + .03 * (drift - .3);
  vec3 color = mist;
  float ground = ray.to.y < 0. ? -ray.from.y / ray.to.y : 1e9;
  if (ground < 90.) {
    vec3 at = ray.from + ray.to * ground;
    float across = at.x - .9 * sin(at.z * .055) * smoothstep(6., 30., at.z);
    float rough = fbm(at.xz * 3., 5), fine = noise(at.xz * 45.);
    float wet = smoothstep(.42, .64, fbm(vec2(across * 1.4, at.z * .35) + 3., 4));
    vec3 road = vec3(.05, .053, .056) * (.7 + .35 * rough + .4 * fine) * (1. - .45 * wet);
    float shine = pow(1. - abs(ray.to.y), 7.) * (.16 + .55 * wet);
    road += mist * shine;
    float line = smoothstep(.055, .04, abs(abs(across) - .035 - .045)) * step(.25, noise(at.xz * 9.)) ;
    road = mix(road, vec3(.52, .36, .1) * (.6 + .4 * fine), line * .8);
    road = mix(road, vec3(.45) * (.6 + .5 * fine), smoothstep(.04, .03, abs(abs(across) - 1.42)) * step(.3, noise(at.xz * 12.)) * .7);
    vec3 verge = mix(vec3(.03, .035, .014), vec3(.17, .15, .07), fine * rough * 1.8);
    color = mix(road, verge, smoothstep(1.55, 1.75, abs(across) + .22 * (noise(at.xz * 6.) - .5)));
    color = mix(mist, color, exp(-thick * ground));
  }
  // Rows of firs from the farthest to the nearest.
  for (int row = 22; row > 0; row--) {
    float far = 2.6 + 1.75 * float(row) + .022 * float(row * row);
    if (far > ground + 1.) continue;
    vec3 at = ray.from + ray.to * far / ray.to.z;
    float middle = .9 * sin(far * .055) * smoothstep(6., 30., far);
    float x = (at.x - middle) / 1.15, lit = 0.;
    for (int side = -1; side <= 1; side++) {
      float id = floor(x) + float(side);
      vec2 pick = vec2(id, float(row));
      float home = id + .5 + .5 * (hash(pick) - .5);
      if (abs(home) * 1.15 < 2.35 + .5 * hash(pick + 4.)) continue;
      vec2 p = vec2((x - home) * 1.15, at.y);
      float tall = 3.2 + 3.6 * hash(pick + 8.);
      lit = max(lit, max(fir(p, tall, hash(pick + 2.)), smoothstep(.05, .04, abs(p.x)) * step(0., p.y) * step(p.y, tall * .5)));
    }
    if (lit <= 0.) continue;
    float needles = noise(vec2(at.x * 19., at.y * 26.) + float(row) * 9.);
    vec3 tree = mix(vec3(.010, .018, .013), vec3(.055, .082, .045), needles * needles);
    color = mix(color, mix(mist, tree, exp(-thick * 1.15 * far)), lit);
  }
  return color;
}
