// A lake below snowy mountains on a still morning.
//use mountains
#define BLOOM .1
#define SATURATION 1.14

const vec3 SUN = normalize(vec3(-.72, .42, -.1));
const vec3 SUNLIGHT = vec3(1., .8, .58) * 4.2;

float ground(vec2 p, int octaves) {
  float valley = abs(p.x + 1.5 * sin(p.y * .13) - 1.) + .5 * (noise(p * .6) - .5);
  float rise = smoothstep(2.5, 13., valley + .8 * max(p.y - 17., 0.));
  float shore = valley + .55 * max(p.y - 13., 0.), bank = .32 * smoothstep(1., 3.8, shore) - .12;
  float wood = smoothstep(2.15, 2.6, shore + .9 * (noise(p * 1.1 + 7.) - .5)) * smoothstep(.5, .2, rise);
  // Each peak of this noise is a fir.
  float firs = octaves > 5 ? wood * (.3 * square(noise(p * 7.)) + .2 * square(noise(p * 15. + 4.))) : wood * .12;
  return bank + firs + rise * (9.5 * ridges(p * .078 + vec2(2.3, 6.1), octaves) + .2);
}
vec3 sky(vec3 to) {
  float up = max(to.y, 0.);
  vec3 color = mix(vec3(.72, .66, .62), vec3(.045, .15, .42), 1. - exp(-up * 3.6));
  vec2 over = to.xz / (up + .18);
  float clouds = fbm(over * vec2(.7, 1.1) + 3.4, 6);
  float thick = smoothstep(.56, .8, clouds + .12 * (fbm(over * 3., 4) - .3));
  color = mix(color, mix(vec3(1.3, 1.02, .86), vec3(.62, .62, .72), thick * .6), thick * .82 * smoothstep(.02, .2, up));
  return color + SUNLIGHT * .05 * pow(max(dot(to, SUN), 0.), 6.);
}
vec3 land(vec3 at, vec3 to, float far) {
  vec2 e = vec2(.006 + .0012 * far, 0);
  float here = ground(at.xz, 9);
  vec3 normal = normalize(vec3(here - ground(at.xz + e.xy, 9), e.x, here - ground(at.xz + e.yx, 9)));
  float lit = 1., reach = .15;
  for (int i = 0; i < 22; i++) {
    vec3 over = at + SUN * reach;
    lit = min(lit, .4 + 12. * (over.y - ground(over.xz, 5)) / reach);
    reach *= 1.28;
  }
  lit = clamp(lit, 0., 1.);
  float rough = fbm(at.xz * 3.1, 5);
  vec3 rock = mix(vec3(.13, .115, .11), vec3(.3, .26, .23), rough);
  float wooded = smoothstep(2.3, 1.3, at.y + 1.2 * (rough - .5));
  float trees = .5 * noise(at.xz * 15. + 4.) + .5 * noise(at.xz * 41.);
  vec3 color = mix(rock, mix(vec3(.008, .02, .012), vec3(.045, .066, .026), trees), wooded);
  float snow = smoothstep(.52, .7, normal.y + .1 * (rough - .5)) * smoothstep(2.1, 3.3, at.y + 2.2 * (rough - .5));
  color = mix(color, vec3(.82, .86, .95), snow);
  color = mix(color, vec3(.17, .15, .07) * (.6 + .7 * rough), smoothstep(.24, .12, at.y));
  vec3 light = SUNLIGHT * lit * max(dot(normal, SUN), 0.) + vec3(.22, .34, .58) * (.55 + .45 * normal.y);
  float haze = 1. - exp(-.012 * far - .006 * far * exp(-at.y * 2.6));
  return mix(color * light, mix(vec3(.52, .6, .74), vec3(.95, .78, .62), .5 + .5 * dot(to, normalize(vec3(-1, 0, .4)))), haze);
}
vec3 world(vec3 from, vec3 to, int steps) {
  float far = .05;
  for (int i = 0; i < 170; i++) {
    if (i > steps) break;
    vec3 at = from + to * far;
    float above = at.y - ground(at.xz, far > 14. ? 6 : 8);
    if (above < .0009 * far) return land(at, to, far);
    if (far > 60. || at.y > 8.) break;
    far += max(above * .42, (steps < 170 ? .012 : .0045) * far + .002);
  }
  return sky(to);
}
vec3 scene(vec2 place, float time) {
  vec3 from = vec3(.6, .62, -3.);
  Ray ray = lens(place, from, from + vec3(-.05, .135, 1.), 1.55, 0., 10.);
  float surface = -ray.from.y / ray.to.y;
  vec3 seen = ray.from + ray.to * surface;
  if (ray.to.y >= 0. || ground(seen.xz, 5) > 0.) return world(ray.from, ray.to, 170);
  // Long, slow ripples; still water near the far shore.
  vec2 p = seen.xz;
  float calm = 1. / (1. + .05 * surface);
  vec2 slope = vec2(noise(p * vec2(2.4, 5.)) - .5, noise(p * vec2(2.4, 5.) + 40.) - .5) * .035;
  slope += vec2(noise(p * vec2(11., 25.)) - .5, noise(p * vec2(11., 25.) + 40.) - .5) * .02;
  vec3 normal = normalize(vec3(slope.x, 1., slope.y) * vec3(calm, 1., calm));
  vec3 up = reflect(ray.to, normal);
  up.y = abs(up.y);
  float mirror = .04 + .96 * pow(1. - max(dot(-ray.to, normal), 0.), 4.);
  vec3 bed = mix(vec3(.02, .075, .085), vec3(.14, .17, .12) * (.5 + noise(p * 7.)), smoothstep(-.14, .0, ground(p, 5)));
  return mix(bed, world(seen, normalize(up), 110) * .92, mirror);
}
