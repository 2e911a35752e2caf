// Fish over a coral reef, sunlight falling through the waves above.
#define BLOOM .18
#define GRAIN .006
#define SATURATION 1.12

float reef(vec2 p) {
  float base = .75 * noise(p * .34 + 2.) + .32 * noise(p * .9);
  vec2 q = p * 1.7, id = floor(q - .5);
  float heads = 0.;
  for (int y = 0; y <= 1; y++) for (int x = 0; x <= 1; x++) {
    vec2 cell = id + vec2(x, y);
    float radius = .25 + .33 * hash(cell + 5.), away = length(q - cell - .25 - .5 * hash2(cell)) / radius;
    if (away < 1.) heads = max(heads, sqrt(1. - away * away) * radius * (.35 + .75 * hash(cell + 9.)));
  }
  return base + heads * .62 + .05 * noise(p * 9.) + .035 * abs(sin(p.x * 31. + 3. * noise(p * 6.)) * sin(p.y * 29.)) * smoothstep(.1, .3, heads);
}
float caustics(vec2 p, float time) {
  p += .3 * vec2(noise(p * 1.3 + .35 * time), noise(p * 1.3 + 9. - .35 * time));
  float one = 1. - abs(2. * noise(p * 2.4 + vec2(.4, .2) * time) - 1.), two = 1. - abs(2. * noise(p * 3.1 - vec2(.3, .35) * time + 5.) - 1.);
  return pow(min(one, two) * .55 + max(one, two) * .5, 5.);
}
// One fish, a unit span, its head to the right. Colour and cover.
vec4 fish(vec2 p, float swim, float kind) {
  p.y += .05 * sin(swim + p.x * 4.) * smoothstep(.35, -.6, p.x);
  float x = p.x + .5;
  if (x < -.32 || x > 1.02 || abs(p.y) > .42) return vec4(0);
  float deep = (kind < .5 ? .25 : .19) * pow(max(x, 0.), .62) * pow(max(1. - x, 0.), .5) * 1.75 + .012;
  float body = x > 0. && x < 1. ? smoothstep(0., .02, deep - abs(p.y)) : 0.;
  float fork = (-x + .04) * 1.05 + .015, tail = x < .06 ? smoothstep(0., .02, fork - abs(p.y)) * smoothstep(-.3, -.28, x + .42 * (abs(p.y) < .12 ? .12 - abs(p.y) : 0.)) : 0.;
  float fin = smoothstep(0., .02, deep * 1.42 - abs(p.y)) * smoothstep(.2, .36, x) * smoothstep(.84, .6, x) * .75;
  float cover = max(body, max(tail, fin));
  if (cover <= 0.) return vec4(0);
  float high = clamp(p.y / deep, -1., 1.);
  vec3 back = kind < .42 ? vec3(.95, .62, .03) : kind < .72 ? vec3(.95, .24, .05) : vec3(.03, .16, .7);
  vec3 color = mix(back * .9, mix(back, vec3(1., .95, .85), .55), smoothstep(.2, -.9, high));
  if (kind < .42) color = mix(color, vec3(.02, .02, .035), smoothstep(.05, .03, abs(x - .8 + .08 * high)) * .9);
  if (kind > .72) color = mix(color, vec3(.95, .75, .06), smoothstep(.12, .02, x) + smoothstep(.05, .02, abs(high - .1)) * .5);
  color *= .55 + .5 * smoothstep(-1., .9, high) + .12 * noise(vec2(x * 50., p.y * 70.));
  color *= mix(.75, 1., body);
  vec2 eye = vec2(x - .885, p.y - .02);
  color = mix(color, vec3(.9), smoothstep(.03, .024, length(eye)));
  color = mix(color, vec3(.005), smoothstep(.019, .014, length(eye)));
  return vec4(color, cover);
}
const vec3 EYE = vec3(0, 1.95, -2.);
vec3 seen(vec2 place) { return normalize(vec3(place.x, place.y + .13 * 1.4, 1.4)); }
// How much light of each colour comes through the water.
vec3 clearness(float far) { return exp(-vec3(.24, .15, .125) * far); }

vec3 still(vec2 place) {
  vec3 to = seen(place);
  // The reef stays below the camera.
  if (to.y >= 0.) return vec3(0);
  float far = .1 + (EYE.y - 1.75) / -to.y;
  for (int i = 0; i < 70; i++) {
    vec3 at = EYE + to * far;
    float above = at.y - reef(at.xz);
    if (far > 18.) return vec3(0);
    if (above < .002 * far) break;
    far += max(above * .5, .01 * far);
  }
  vec3 at = EYE + to * far;
  vec2 e = vec2(.01 + .003 * far, 0);
  float here = reef(at.xz);
  vec3 normal = normalize(vec3(here - reef(at.xz + e.xy), e.x, here - reef(at.xz + e.yx)));
  float pick = noise(at.xz * 1.1 + 4.), low = smoothstep(.35, 1.15, here);
  vec3 coral = pick < .38 ? vec3(1., .2, .26) : pick < .5 ? vec3(1., .46, .1) : pick < .62 ? vec3(.6, .22, .75) : vec3(.62, .6, .16);
  coral = mix(vec3(.55, .52, .4), coral, low) * (.45 + .9 * noise(at.xz * 13.) * noise(at.xz * 5.) * 2.);
  float light = max(dot(normal, normalize(vec3(-.3, 1., -.25))), 0.);
  return coral * (vec3(.8, .95, .95) * light + vec3(.03, .1, .15)) * clearness(far);
}
vec3 scene(vec2 place, float time) {
  vec3 to = seen(place);
  float up = to.y;
  vec3 water = mix(vec3(.0, .06, .15), vec3(.02, .33, .5), smoothstep(-.35, .75, up));
  vec2 surface = to.xz / max(up, .05);
  water += vec3(.45, .9, 1.) * smoothstep(.25, .7, up) * caustics(surface * 2.6, time) * .9;
  // Shafts fan out from where the sun stands above the waves.
  vec2 sun = place - vec2(-.35, 1.9);
  float angle = atan(sun.x, -sun.y) * 9.;
  float shafts = pow(noise(vec2(angle + .25 * time, .2 * time)) * .6 + noise(vec2(angle * 2.7 - .3 * time, 4. + .15 * time)) * .4, 2.6);
  water += vec3(.3, .8, .9) * shafts * smoothstep(-1., .9, place.y) * 1.15;
  vec3 color = water;
  if (up < -.01) {
    float floor_ = (EYE.y - .75) / -up;
    vec3 at = EYE + to * floor_;
    color = standing(place) * (.95 + 1.3 * caustics(at.xz * 1.3, time)) + water * (1. - clearness(floor_).z);
  }
  for (int i = 27; i >= 0; i--) {
    float n = float(i), away = 1.7 + .2 * n, seed = hash(n + 3.);
    float left = hash(n + 60.) < .22 ? -1. : 1.;
    float speed = .26 + .1 * seed, cross = 7.5;
    float x = (fract(hash(n + 7.) + left * speed * time / cross) - .5) * cross;
    float y = -.1 + 1.15 * (hash(n + 13.) - .5) * (.55 + .09 * n * .4) + .05 * sin(time * .9 + n * 2.1);
    float span = .38 + .2 * hash(n + 19.);
    vec2 p = (place * away / 1.4 - vec2(x, y)) / span;
    p.x *= left;
    p = turned(-.12 * sin(time * .7 + n)) * p;
    if (abs(p.x) > .9 || abs(p.y) > .5) continue;
    vec4 found = fish(p, time * (7. + 3. * seed) + n * 2., hash(n + 31.));
    if (found.a <= 0.) continue;
    vec3 lit = found.rgb * vec3(.75, .95, 1.) * (.75 + 1.1 * caustics(p * span * 2. + vec2(x, y), time));
    vec3 clear = exp(-vec3(.3, .16, .13) * away);
    color = mix(color, lit * clear + water * (1. - clear.z), found.a);
  }
  // Specks in the water.
  for (int i = 0; i < 3; i++) {
    float scale = .16 + .09 * float(i);
    vec2 q = (place + vec2(-.05 * time, .02 * time) * (1. + float(i))) / scale + float(i) * 9., id = floor(q);
    float speck = smoothstep(.035, .0, length(fract(q) - .2 - .6 * hash2(id)));
    color += vec3(.5, .8, .85) * speck * .16 * step(hash(id + 4.), .6);
  }
  return color;
}
