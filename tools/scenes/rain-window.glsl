// Rain on a window at dusk, the lights of a street far out of focus behind it.
#define BLOOM .16

// A street's lights as the lens shows them: discs, a little brighter at their edge.
vec3 street(vec2 p, float sharp) {
  vec3 color = mix(vec3(.012, .03, .055), vec3(.055, .11, .17), smoothstep(-.9, .9, p.y + .3 * noise(p * 1.2)));
  color *= .55 + .7 * noise(p * vec2(1.4, .8) + 4.);
  color += vec3(.6, .26, .1) * .28 * exp(-square((p.y + .32) * 2.6)) * (.4 + noise(p * 2.));
  for (int layer = 0; layer < 4; layer++) {
    float scale = .3 + .1 * float(layer);
    vec2 q = p / scale + float(layer) * 7.3, cell = floor(q);
    for (int y = -1; y <= 1; y++) for (int x = -1; x <= 1; x++) {
      vec2 id = cell + vec2(x, y);
      float level = (id.y + .5 - float(layer) * 7.3) * scale;
      if (hash(id + 5.) > .62 * exp(-square((level + .25) * 1.7))) continue;
      float radius = mix(.26, .42, hash(id + 9.)) * mix(1., .45, sharp);
      float far = length(q - id - .15 - .7 * hash2(id)) / radius;
      float kind = hash(id + 31.);
      vec3 tint = kind < .5 ? vec3(1., .55, .18) : kind < .68 ? vec3(1., .14, .08) : kind < .86 ? vec3(.3, .75, 1.) : vec3(1., .85, .6);
      float inside = smoothstep(1., .9, far) * (.62 + .5 * smoothstep(.55, .95, far));
      color += tint * inside * (.2 + 2.3 * pow(hash(id + 17.), 2.5)) * mix(1., 1.8, sharp);
    }
  }
  return color;
}
// How thick the water stands: drops that the wind has left, and a few that ran down and left a trail.
float water(vec2 p) {
  float most = 0.;
  for (int layer = 0; layer < 4; layer++) {
    float scale = layer == 0 ? .2 : layer == 1 ? .115 : layer == 2 ? .062 : .034;
    vec2 q = turned(float(layer) * 1.3) * p / scale + float(layer) * 13.1, cell = floor(q);
    for (int y = 0; y <= 1; y++) for (int x = 0; x <= 1; x++) {
      vec2 id = cell + vec2(x, y) - step(fract(q), vec2(.5));
      if (hash(id + 3.) > (layer == 0 ? .26 : layer == 1 ? .3 : layer == 2 ? .4 : .55) * smoothstep(.25, .75, noise(q * .3 + 5.) + .2)) continue;
      vec2 away = (turned(-float(layer) * 1.3) * (q - id - .25 - .5 * hash2(id)));
      away.x *= 1.12 + .25 * hash(id + 4.);
      away.y *= away.y > 0. ? .78 : 1.05;
      away += .05 * (vec2(noise(q * 3.), noise(q * 3. + 9.)) - .5);
      float radius = .2 + .24 * hash(id + 8.);
      float round = 1. - dot(away, away) / (radius * radius);
      if (round > 0.) most = max(most, sqrt(round) * radius * scale);
    }
  }
  vec2 lane = vec2(p.x / .3 + .12 * sin(p.y * 5. + floor(p.x / .3) * 9.) + .06 * sin(p.y * 17.), p.y);
  float id = floor(lane.x), end = 1.6 * hash(id + 40.) - .9;
  if (hash(id + 60.) < .75) {
    float across = abs(fract(lane.x) - .5) * .3, above = p.y - end;
    float wide = above < 0. ? 0. : mix(.026, .010, smoothstep(0., .14, above)) * (.75 + .5 * noise(vec2(id, p.y * 22.)));
    if (above < 0.) wide = .026 * sqrt(max(1. - square(above / .03), 0.));
    if (across < wide) most = max(most, sqrt(1. - square(across / wide)) * wide * .8);
  }
  return most;
}
vec3 scene(vec2 place, float time) {
  vec2 e = vec2(.0012, 0);
  float here = water(place);
  vec2 slope = vec2(here - water(place + e.xy), here - water(place + e.yx)) / e.x;
  vec3 misted = street(place + .02 * randomDisc(), 0.) * .8 + vec3(.012, .02, .03);
  misted *= .94 + .12 * fbm(place * 3. + 2., 4);
  if (here <= 0.) return misted;
  float steep = length(slope);
  // A drop is a small lens: it shows the street upside down.
  vec2 through = place * .35 - slope * 1.05 + .02 * randomDisc();
  vec3 color = street(through, 1.) * 1.05;
  color *= 1. - .7 * smoothstep(.9, 2.4, steep);
  vec3 normal = normalize(vec3(slope, 1.));
  color += vec3(.75, .9, 1.) * .9 * smoothstep(.955, .99, dot(normal, normalize(vec3(-.5, .62, .62))));
  return mix(misted, color, smoothstep(0., .004, here));
}
