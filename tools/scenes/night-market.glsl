// A narrow street of stalls after rain: signs, lanterns and people, row behind row.
#define BLOOM .24
#define SATURATION 1.18
#define CORNERS .4

float oblong(vec2 p, vec2 half_) {
  vec2 q = abs(p) - half_;
  return length(max(q, 0.)) + min(max(q.x, q.y), 0.);
}
vec3 neon(float pick) {
  return pick < .26 ? vec3(1., .07, .32) : pick < .5 ? vec3(.05, .72, 1.) : pick < .74 ? vec3(1., .42, .08) : pick < .88 ? vec3(.62, .2, 1.) : vec3(.2, 1., .55);
}
// Strokes that look like signs from afar.
float letters(vec2 p, float id) {
  vec2 cell = floor(p), q = fract(p) - .5;
  if (abs(q.x) > .4 || abs(q.y) > .4) return 0.;
  float near = 1e9;
  for (int i = 0; i < 5; i++) {
    vec2 pick = cell * 7. + vec2(float(i) * 3., id * 91.);
    float at = (hash(pick) - .5) * .62, half_ = .12 + .24 * hash(pick + 1.);
    near = min(near, i < 3 ? oblong(q - vec2(.08 * (hash(pick + 2.) - .5), at), vec2(half_ + .04, 0)) : oblong(q - vec2(at, 0), vec2(0, half_ + .04)));
  }
  return smoothstep(.065, .03, near);
}
// Light and cover of one row across the street.
vec4 row(vec2 p, float id) {
  vec4 found = vec4(0);
  float side = sign(p.x), pick = id * 2. + step(0., p.x);
  vec2 q = vec2(abs(p.x), p.y);
  // Houses, with a few lit windows.
  float wall = 1.5 + .2 * hash(pick + 3.);
  if (q.x > wall) {
    vec2 pane = vec2((q.x - wall) * 3.4, p.y * 2.6), cell = floor(pane);
    float lit = step(.74, hash(cell + pick * 9.)) * step(1.9, p.y) * step(oblong(fract(pane) - .5, vec2(.3, .3)), 0.);
    found = vec4(mix(vec3(.012, .012, .02), vec3(.9, .5, .22) * (.3 + hash(cell + 5.)), lit * .8), 1);
  }
  // A stall: a lit room below an awning.
  vec2 stall = q - vec2(1.42, .0);
  if (p.y < 1.3 && stall.x > -.42) {
    float goods = noise(vec2(q.x * 9., p.y * 13.) + pick * 31.), shelf = step(.12, fract(p.y * 3.4));
    vec3 warm = mix(vec3(1., .5, .18), vec3(1., .78, .5), hash(pick + 6.));
    vec3 tint = hash3(floor(vec2(q.x * 9., p.y * 3.4)) + pick * 5.);
    vec3 light = warm * (.5 + 1.7 * exp(-2.6 * max(1.2 - p.y, 0.))) * mix(vec3(1), tint, .65) * (.25 + goods) * (.25 + .75 * shelf);
    found = vec4(p.y < .5 ? light * .25 : light, 1);
    if (p.y > 1.02) {
      float strip = step(.5, fract(q.x * 6.));
      found = vec4(mix(neon(hash(pick + 8.)), vec3(.9, .8, .7), strip) * (.2 + .35 * (1.3 - p.y) / .28), 1);
    }
  }
  // A tall sign that hangs out over the street.
  float kind = hash(pick + 12.);
  if (kind < .8) {
    vec2 half_ = vec2(.13 + .07 * hash(pick + 14.), .42 + .36 * hash(pick + 15.));
    vec2 at = q - vec2(1.2 - .12 * hash(pick + 16.), 1.75 + half_.y + .9 * hash(pick + 17.));
    at.x *= side;
    float edge = oblong(at, half_);
    if (edge < .03) {
      vec3 tint = neon(hash(pick + 18.)), other = neon(hash(pick + 24.));
      bool bright = hash(pick + 19.) < .42;
      float word = letters(vec2(at.x / (half_.x * 1.7) + .5, at.y / (half_.x * 1.7)), pick) * step(edge, 0.) * step(oblong(at, half_ - .035), 0.);
      vec3 face = bright ? mix(tint * 1.5 + .12, vec3(.03), word) : mix(tint * .05, other * 3.4 + .25, word);
      face = mix(face, tint * 3.2, smoothstep(.016, .0, abs(edge + .012)));
      found = vec4(face, 1);
    }
  }
  // Lanterns on a line across.
  float sag = 2.15 + .75 * hash(id + 40.) + .13 * p.x * p.x;
  if (hash(id + 41.) < .62 && q.x < 1.4) {
    if (abs(p.y - sag) < .006) found = vec4(vec3(.01), 1);
    float cell = floor(p.x * 3.1 + .5);
    vec2 at = vec2(p.x - cell / 3.1, p.y - sag + .1);
    float body = length(at * vec2(1., 1.12)) / .088;
    if (body < 1.) {
      vec3 tint = hash(id + 43.) < .6 ? vec3(1., .16, .05) : vec3(1., .55, .16);
      found = vec4(tint * (3.4 - 2. * body * body) * (.75 + .25 * cos(at.x * 180.)), 1);
    }
  }
  return found;
}
// Someone in a coat who walks there, perhaps below an umbrella.
float walker(vec2 p, float id) {
  vec2 q = p / (1.02 + .14 * hash(id + 3.));
  q.x -= .03 * (hash(id + 4.) - .5) * q.y;
  float stride = .02 + .035 * hash(id + 5.), hem = .3 + .16 * hash(id + 6.);
  float coat = mix(.078, .1, smoothstep(.8, hem, q.y)) * sqrt(smoothstep(.87, .78, q.y)) + .012 * sin(q.y * 19. + id);
  float body = max(abs(q.x) - coat, max(hem - q.y, q.y - .87));
  float down = 1. - q.y / hem;
  body = min(body, max(abs(abs(q.x) - .035 - stride * down) - .026, max(-q.y, q.y - hem - .02)));
  body = min(body, length((q - vec2(.004, .925)) * vec2(1.12, .92)) - .052);
  if (hash(id + 7.) < .6) {
    vec2 top = q - vec2(.07, .97);
    body = min(body, max(length(top * vec2(.82, 1.25)) - .23, .012 * cos(top.x * 42.) - top.y));
    body = min(body, max(abs(top.x) - .005, abs(top.y + .12) - .13));
  }
  return body;
}
vec3 street(vec3 from, vec3 to, int rows) {
  vec3 haze = mix(vec3(.2, .055, .16), vec3(.03, .05, .13), smoothstep(0., .6, to.y));
  vec3 sum = vec3(0);
  for (int i = 0; i < rows; i++) {
    float z = 1.6 + .95 * float(i) + .02 * float(i * i);
    float far = (z - from.z) / to.z;
    if (far < 0.) continue;
    vec3 at = from + to * far;
    if (at.y < -.02) break;
    float clear = exp(-.038 * far);
    for (int k = 0; k < 3; k++) {
      float id = float(i * 3 + k);
      if (i < 3 || hash(id + 70.) > .52) continue;
      float home = (hash(id + 71.) - .5) * 1.75;
      vec2 p = vec2(at.x - home, at.y);
      float edge = walker(p, id);
      if (edge < 0.) {
        vec3 rim = mix(vec3(1., .2, .5), vec3(.15, .6, 1.), step(0., p.x)) * smoothstep(-.03, 0., edge) * .45;
        return sum + mix(haze, vec3(.008, .008, .014) + rim, clear);
      }
    }
    vec4 found = row(at.xy, float(i) + 5.);
    if (found.a > .5) return sum + mix(haze, found.rgb, clear);
  }
  return haze + vec3(.5, .2, .3) * .25 * exp(-18. * to.x * to.x - 9. * abs(to.y - .02));
}
vec3 scene(vec2 place, float time) {
  vec3 from = vec3(.08, 1.05, 0.);
  Ray ray = lens(place, from, from + vec3(-.015, .14, 1.), 1.75, .05, 4.6);
  if (ray.to.y < 0.) {
    float far = -ray.from.y / ray.to.y;
    vec3 at = ray.from + ray.to * far;
    float row_ = 1.6;
    // What stands before the ground hides it.
    vec3 standing = vec3(-1);
    if (far > row_) {
      for (int i = 3; i < 16; i++) {
        float z = 1.6 + .95 * float(i) + .02 * float(i * i), way = (z - ray.from.z) / ray.to.z;
        if (way > far) break;
        vec3 on = ray.from + ray.to * way;
        for (int k = 0; k < 3; k++) {
          float id = float(i * 3 + k);
          if (hash(id + 70.) > .52) continue;
          if (walker(vec2(on.x - (hash(id + 71.) - .5) * 1.75, on.y), id) < 0.) return mix(vec3(.2, .055, .16), vec3(.008, .008, .014), exp(-.038 * way));
        }
        if (abs(on.x) > 1.02 && on.y > 0.) {
          vec4 found = row(on.xy, float(i) + 5.);
          if (found.a > .5) return mix(vec3(.2, .055, .16), found.rgb, exp(-.038 * way));
        }
      }
    }
    float puddles = smoothstep(.46, .6, fbm(at.xz * vec2(1.6, 1.1) + 3., 5));
    vec2 stone = fract(at.xz * vec2(3., 2.4) + vec2(.5 * mod(floor(at.z * 2.4), 2.), 0)) - .5;
    float joint = smoothstep(.5, .44, max(abs(stone.x), abs(stone.y)));
    float rough = mix(.13, .014, puddles);
    vec3 normal = normalize(vec3(0, 1, 0) + rough * randomBall() * vec3(.35, .2, 1.) + .02 * vec3(noise(at.xz * 9.) - .5, 0, noise(at.xz * 9. + 7.) - .5));
    vec3 mirrored = reflect(ray.to, normal);
    mirrored.y = abs(mirrored.y) + .001;
    float edge = .06 + .94 * pow(1. - max(-ray.to.y, 0.), 3.5);
    vec3 seen = street(at, mirrored, 16);
    vec3 base = vec3(.02, .016, .026) * (.4 + joint) * (.6 + .6 * noise(at.xz * 30.));
    return base + seen * edge * mix(.5 * (.4 + .6 * joint), .92, puddles);
  }
  return street(ray.from, ray.to, 30);
}
