// A flight over a city at night.
#define BLOOM .26
#define GRAIN .007
#define SATURATION 1.15

float tallAt(vec2 cell) {
  float middle = exp(-.012 * square(cell.x) - .0016 * square(cell.y - 16.));
  return .22 + .5 * hash(cell + 3.) + (2.6 * middle + .3) * pow(hash(cell + 8.), 2.2);
}
vec3 lamp(float pick) {
  return pick < .6 ? vec3(1., .62, .28) : pick < .85 ? vec3(1., .84, .62) : vec3(.55, .8, 1.);
}
vec3 windows(vec2 wall, float id, float far) {
  vec2 count = vec2(27., 24.) * (.8 + .5 * hash(id + .5)), q = wall * count, cell = floor(q);
  float floor_ = hash(vec2(cell.y, id * 91.)), share = .2 + .5 * hash(id * 7.) * step(.3, floor_);
  float on = step(hash(cell + id * 131.), share);
  float pane = step(max(abs(fract(q.x) - .5) - .36, abs(fract(q.y) - .5) - .3), 0.);
  float bright = .3 + 2.6 * pow(hash(cell + id * 31.), 3.);
  // Far windows run into each other.
  float clear = exp(-.02 * far * far * .12);
  return lamp(hash(vec2(id * 17., cell.y * .3))) * mix(share * .26, on * pane * bright, clear);
}
vec3 traffic(float along, float across, float time, float seed) {
  float side = sign(across), lane = abs(across) - .045;
  float flow = along * 3.2 - side * time * 1.6 + seed * 9., id = floor(flow);
  float car = exp(-square((fract(flow) - .5) * 9.)) * step(.35, hash(vec2(id, seed * 31. + side)));
  return (side > 0. ? vec3(1., .12, .05) : vec3(1., .9, .7)) * car * exp(-square(lane * 38.)) * 7.;
}
vec3 scene(vec2 place, float time) {
  vec3 from = vec3(.03 + .1 * sin(time * .25), 2.15, -3. + .42 * time);
  Ray ray = lens(place, from, from + vec3(.1 + .03 * sin(time * .2), -.26, 1.), 1.45, .004, 12.);
  vec3 to = ray.to;
  vec3 haze = mix(vec3(.12, .06, .09), vec3(.008, .014, .04), smoothstep(-.05, .42, to.y));
  haze += vec3(.5, .22, .12) * .3 * exp(-square((to.y + .01) * 13.));
  vec3 color = haze * (.85 + .4 * fbm(vec2(to.x * 2.5, to.y * 9.) + 3., 4));
  vec2 cell = floor(ray.from.xz), along = sign(to.xz), each = abs(1. / to.xz);
  vec2 next = (along * (cell - ray.from.xz) + .5 * along + .5) * each;
  float far = 0., ground = to.y < 0. ? -ray.from.y / to.y : 1e9, end = 1e9;
  for (int i = 0; i < 72; i++) {
    float tall = tallAt(cell);
    vec2 half_ = vec2(.33 + .06 * hash(cell + 1.), .33 + .06 * hash(cell + 2.));
    for (int part = 0; part < 2; part++) {
      // Tall houses grow narrower.
      float high = part == 0 ? (tall > 1.3 ? tall * .72 : tall) : tall;
      vec2 wide = part == 0 ? half_ : half_ * .68;
      if (part == 1 && tall <= 1.3) break;
      vec3 half3 = vec3(wide.x, high * .5, wide.y), away = ray.from - vec3(cell.x + .5, high * .5, cell.y + .5);
      vec3 turn = away / to, size3 = abs(1. / to) * half3, near = -turn - size3, past = -turn + size3;
      float enter = max(near.x, max(near.y, near.z)), leave = min(past.x, min(past.y, past.z));
      if (enter > leave || leave < 0. || enter > end) continue;
      end = max(enter, 0.);
      vec3 at = away + to * end;
      float id = hash(cell + 40.);
      bool roof = near.y > near.x && near.y > near.z;
      vec2 wall = near.x > near.z ? vec2(at.z + 7., at.y + high * .5) : vec2(at.x + 3., at.y + high * .5);
      vec3 base = vec3(.012, .013, .02) + vec3(.1, .045, .02) * exp(-wall.y * 3.5) * .6;
      color = roof ? vec3(.012, .014, .022) * (.6 + noise(at.xz * 19.)) : base + windows(wall, id, end);
      if (!roof && tall > 1.7 && high - wall.y < .02) color = lamp(hash(cell + 77.)) * 1.6;
      if (roof && tall > 1.5 && part == 1 && length(at.xz) < .025) color = vec3(6., .3, .2) * step(.5, fract(time * .7 + id * 5.));
    }
    if (end < 1e8) break;
    vec2 pick = next.x < next.y ? vec2(1, 0) : vec2(0, 1);
    far = min(next.x, next.y);
    next += pick * each;
    cell += pick * along;
    if (far > min(ground, 60.) || ray.from.y + to.y * far > 3.7) break;
  }
  if (ground < end && ground < 60.) {
    end = ground;
    vec2 at = (ray.from + to * ground).xz, road = fract(at + .5) - .5;
    color = vec3(.05, .026, .014) * (.6 + .5 * noise(at * 14.));
    vec2 posts = vec2(fract(at.x * 4.), fract(at.y * 4.)) - .5;
    float lit = exp(-square(posts.y * 4.)) * exp(-square((abs(road.x) - .11) * 26.)) + exp(-square(posts.x * 4.)) * exp(-square((abs(road.y) - .11) * 26.));
    color += vec3(1., .5, .18) * lit * 1.1;
    color += traffic(at.y, road.x, time, floor(at.x + .5)) * step(abs(road.x), .1) + traffic(at.x, road.y, time, floor(at.y + .5) + .37) * step(abs(road.y), .1);
  }
  return end < 60. ? mix(haze, color, exp(-.0016 * end * end - .012 * end)) : color;
}
