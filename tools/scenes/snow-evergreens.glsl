// Snow falls on firs at dusk; a cabin's windows are lit.
//use firs
#define BLOOM .2
#define GRAIN .006
#define CORNERS .34

const vec2 CHIMNEY = vec2(.69, .06);

float hill(float x, float row) {
  return .34 * (noise(vec2(x * .32 + row * 5.3, row)) - .5) + .05 * noise(vec2(x * 1.6, row + 3.)) - .012 * row;
}
// The cabin: a gable towards us, lit from within.
vec4 cabin(vec2 p) {
  float roof = .52 - .72 * abs(p.x), snow = roof + .075 + .012 * noise(vec2(p.x * 14., 2.));
  if (p.y > -.05 && p.y < snow && p.y > roof - .012 && abs(p.x) < .62) return vec4(vec3(.3, .38, .55) * (.8 + .6 * (p.y - roof) / .08), 1);
  vec2 pipe = p - vec2(.3, .5);
  if (abs(pipe.x) < .045 && abs(pipe.y) < .12) return vec4(pipe.y > .09 ? vec3(.34, .42, .6) : vec3(.03, .028, .035), 1);
  if (abs(p.x) > .46 || p.y < -.05 || p.y > roof) return vec4(0);
  float logs = fract(p.y * 17.);
  vec3 color = vec3(.05, .03, .026) * (.5 + .9 * sin(logs * PI));
  color += vec3(1., .42, .1) * .05 * exp(-5. * length(p - vec2(-.16, .13)));
  for (int i = 0; i < 3; i++) {
    vec2 at = p - (i == 0 ? vec2(-.22, .16) : i == 1 ? vec2(.22, .16) : vec2(0, .35)), half_ = i == 2 ? vec2(.05, .05) : vec2(.085, .085);
    vec2 q = abs(at) - half_;
    if (max(q.x, q.y) < 0.) {
      float bars = smoothstep(.007, .012, min(abs(at.x), abs(at.y)));
      color = vec3(1., .5, .14) * (2.6 + 1.8 * noise(at * 20. + float(i) * 9.)) * mix(.08, 1., bars);
    } else if (max(q.x, q.y) < .016) color = vec3(.16, .1, .07);
  }
  vec2 door = abs(p - vec2(0, .075)) - vec2(.062, .13);
  if (max(door.x, door.y) < 0.) color = vec3(.09, .03, .022);
  return vec4(color, 1);
}
// Flakes at one distance. Near ones are large, soft and fast.
float flakes(vec2 p, float far, float time) {
  float cell = .34 / far;
  vec2 q = p + vec2(.05 * sin(time * .8 + far * 3.) - .055 * time, .42 * time) / far + far * 3.1;
  vec2 id = floor(q / cell), spot = .2 + .6 * hash2(id);
  spot.x += .12 * sin(time * 1.6 + 20. * hash(id + 3.));
  vec2 away = (fract(q / cell) - spot) * cell;
  float radius = .0065 / far * (.55 + .7 * hash(id + 9.)) + .0012, soft = clamp(abs(far - 1.9) * .5, .12, .9);
  return smoothstep(1., 1. - soft, length(away) / radius / (1. + .6 * soft)) * step(hash(id + 21.), .62) / (1. + 2.2 * soft * soft);
}
vec3 still(vec2 place) {
  vec3 air = mix(vec3(.15, .19, .32), vec3(.022, .05, .13), smoothstep(-.25, .95, place.y));
  air += vec3(.5, .2, .13) * .5 * exp(-square((place.y - .02) * 3.4)) * exp(-square((place.x - .7) * .75));
  // From the nearest row to the farthest, until nothing more can be seen.
  vec3 color = vec3(0);
  float left = 1.;
  for (int row = 0; row < 12 && left > .01; row++) {
    float far = 1. + .34 * float(row) + .028 * float(row * row), clear = exp(-.3 * (far - .8)), aside = float(row) * 3.7;
    vec2 p = vec2(place.x * far + aside, (place.y + .16) * far + .95 - .1 * far);
    if (p.y > 2.9) continue;
    float land = hill(p.x, float(row)), snow = smoothstep(.0, .012 * far, land - p.y);
    if (snow > 0.) {
      float drift = noise(vec2(p.x * 1.3, p.y * 5.) + float(row)), fine = noise(p * 30.);
      vec3 white = mix(vec3(.08, .13, .27), vec3(.3, .37, .58), .25 + .5 * drift + .3 * exp(-(land - p.y) * 9.) + .08 * fine);
      if (row == 4 || row == 5) white += vec3(1., .4, .1) * .5 * exp(-square((p.x - aside - 2.1) * 1.5)) * exp(-(land - p.y) * 3.);
      color += left * snow * mix(air, white, clear);
      left *= 1. - snow;
    }
    float best = 0.;
    vec3 tree;
    if (left > 0. && row > 0) for (int side = -1; side <= 1; side++) {
      vec2 pick = vec2(floor(p.x / .62) + float(side), float(row));
      float home = (pick.x + .25 + .5 * hash(pick)) * .62, open = abs(home - aside - (row < 6 && row > 2 ? 2.1 : .3));
      if (hash(pick + 6.) > .86 || (row < 6 && open < (row > 2 ? .95 : 1.7 - .2 * float(row)))) continue;
      float tall = (.95 + 1.05 * hash(pick + 8.)) * (row < 3 ? 1.25 : 1.), seed = hash(pick + 2.);
      if (abs(p.x - home) > .27 * tall) continue;
      vec2 q = vec2(p.x - home, p.y - hill(home, float(row)) + .04);
      float inside = fir(q, tall, seed);
      if (inside <= best) continue;
      best = inside;
      // Snow lies on a branch where there is none just above it.
      float above = fir(q + vec2(-.012, .045) * tall, tall, seed), lying = (1. - above) * .9 + .55 * smoothstep(.48, .66, noise(q * 13. / tall + seed * 40.));
      float needles = noise(q * 46. / tall + seed * 9.);
      tree = mix(mix(vec3(.008, .016, .022), vec3(.035, .06, .065), needles), mix(vec3(.09, .15, .29), vec3(.33, .4, .6), needles), clamp(lying, 0., 1.) * .85);
    }
    if (best > 0.) {
      color += left * best * mix(air, tree, clear);
      left *= 1. - best;
    }
    if (row != 5) continue;
    vec2 at = (p - vec2(aside + 2.1, hill(aside + 2.1, 5.) + .07)) / 1.05;
    color += left * vec3(1., .42, .12) * .3 * exp(-3. * length(at - vec2(0, .15)));
    vec4 house = cabin(at);
    color += left * house.a * mix(air, house.rgb, mix(clear, 1., .35));
    left *= 1. - house.a;
  }
  return color + left * air;
}
vec3 scene(vec2 place, float time) {
  vec3 color = standing(place);
  vec2 at = (place - CHIMNEY) * 3.1;
  float drift = fbm(vec2(at.x * 3.5 - .5 * at.y - .12 * time, at.y * 2. - .5 * time), 4);
  float plume = exp(-square((at.x - .22 * at.y - .1 * (drift - .5)) / (.04 + .14 * max(at.y, 0.))));
  color = mix(color, vec3(.3, .31, .44), plume * smoothstep(.3, .7, drift) * smoothstep(0., .1, at.y) * smoothstep(1.5, .3, at.y) * .6);
  for (int i = 0; i < 9; i++) {
    float far = .5 + .33 * float(i) + .04 * float(i * i);
    color = mix(color, vec3(.72, .78, .95), .8 * flakes(place, far, time));
  }
  return color;
}
