// The galleries of a round concrete hall at night, seen from below.
#define BLOOM .14
#define SATURATION 1.05

const float FLOOR = 1.15;
const float RADIUS = 4.2;

// Each floor stands a little aside from the one below it.
vec2 middle(float level) { return .55 * vec2(sin(level * .72 + .5), cos(level * .72 + .5)); }

float hall(vec3 p) {
  float level = floor(p.y / FLOOR + .5), nearest = 1e9;
  for (int i = -1; i <= 1; i++) {
    float on = level + float(i), y = p.y - on * FLOOR, r = length(p.xz - middle(on)) - RADIUS;
    vec2 wall = abs(vec2(r, y)) - vec2(.07, .33);
    nearest = min(nearest, length(max(wall, 0.)) + min(max(wall.x, wall.y), 0.) - .012);
    vec2 slab = abs(vec2(r - 1.35, y + .27)) - vec2(1.35, .06);
    nearest = min(nearest, length(max(slab, 0.)) + min(max(slab.x, slab.y), 0.));
  }
  return min(nearest, RADIUS + 2.4 - length(p.xz));
}
vec3 scene(vec2 place, float time) {
  vec3 from = vec3(-1.7, -.7, -2.5);
  Ray ray = lens(place, from, vec3(1.25, 3.5, 1.9), 1.25, .006, 6.);
  float far = .02;
  vec3 at = ray.from;
  for (int i = 0; i < 130; i++) {
    at = ray.from + ray.to * far;
    float near = hall(at);
    if (near < .0008 * far || far > 40.) break;
    far += near * .85;
  }
  float top = 8.3 * FLOOR;
  if (at.y > top) {
    // The glass roof, its ribs dark against the night.
    vec3 roof = ray.from + ray.to * (top - ray.from.y) / ray.to.y;
    float ribs = min(abs(fract(atan(roof.z, roof.x) / TAU * 18.) - .5) * length(roof.xz) * .34, abs(fract(length(roof.xz) * .7) - .5) * 1.4);
    return mix(vec3(.01, .015, .018), vec3(.07, .17, .22) * (.75 + .5 * fbm(roof.xz * .5, 3)), smoothstep(.025, .04, ribs));
  }
  vec2 e = vec2(.002, 0);
  vec3 normal = normalize(vec3(
    hall(at + e.xyy) - hall(at - e.xyy), hall(at + e.yxy) - hall(at - e.yxy), hall(at + e.yyx) - hall(at - e.yyx)));
  float level = floor(at.y / FLOOR + .5), y = at.y - level * FLOOR;
  vec2 away = at.xz - middle(level);
  float around = atan(away.y, away.x), r = length(away);

  // Boards have left their grain in the concrete, rain its streaks.
  vec2 skin = vec2(around * RADIUS, at.y);
  float boards = noise(vec2(skin.x * .7, floor(skin.y * 9.)) * vec2(1, 3.1)) * .5 + fbm(skin * vec2(3., 16.), 4) * .5;
  float stains = fbm(vec2(skin.x * 2.2, skin.y * .5 + level * 7.), 5), pores = smoothstep(.73, .8, noise(skin * 46.));
  vec3 color = mix(vec3(.2, .205, .2), vec3(.5, .5, .48), .3 + .45 * boards + .5 * (stains - .5)) * (1. - .35 * pores);
  float panel = abs(fract(around / TAU * 22. + .3 * hash(level)) - .5) * TAU * RADIUS / 22.;
  if (abs(normal.y) < .5) color *= .45 + .55 * smoothstep(.006, .016, panel);
  vec2 tie = vec2(panel - .28, abs(y) - .17);
  if (abs(normal.y) < .5) color *= .3 + .7 * smoothstep(.013, .019, length(tie));

  vec3 spot = vec3(1.9 * randomDisc() + vec2(.8, .4), top).xzy, toward = spot - at;
  float distance = length(toward);
  toward /= distance;
  float lit = max(dot(normal, toward), 0.), way = .04;
  if (lit > 0.) for (int i = 0; i < 44; i++) {
    float near = hall(at + normal * .006 + toward * way);
    if (near < .001) { lit = 0.; break; }
    way += max(near, .02);
    if (way > distance - .1) break;
  }
  vec3 light = vec3(.5, .9, 1.) * lit * toward.y * 1.7 * exp(-.07 * distance);
  float open = 1.;
  for (int i = 1; i <= 4; i++) open -= (.09 * float(i) - hall(at + normal * .09 * float(i))) / (.55 * float(i) + .6);
  open = clamp(open, 0., 1.);
  light += vec3(.05, .095, .11) * open * (.6 + .4 * normal.y) * (.6 + .09 * at.y);
  // Warm lamps stand hidden behind the parapets, under the floor above.
  float inside = smoothstep(RADIUS + .05, RADIUS + .5, r);
  light += vec3(1., .5, .2) * inside * open * (.14 + .8 * exp(-square((r - RADIUS - 2.2) * 1.3)));
  light += vec3(1., .5, .2) * .16 * max(-normal.y, 0.) * open;
  return color * light + vec3(.006, .012, .015) * far * .2;
}
