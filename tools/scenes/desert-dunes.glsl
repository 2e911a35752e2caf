// Dunes at dawn, the sun low behind them.
//use dunes
#define BLOOM .2
#define SATURATION 1.12

const vec3 SUN = normalize(vec3(-.52, .2, 1.));
const vec3 SUNLIGHT = vec3(1., .5, .2) * 6.;

vec3 sky(vec3 to) {
  float up = max(to.y, 0.), near = max(dot(to, SUN), 0.);
  vec3 color = mix(vec3(.98, .52, .28), vec3(.16, .25, .46), pow(up, .42) * 1.25);
  color = mix(color, vec3(.85, .4, .3), .35 * exp(-up * 9.));
  float clouds = fbm(vec2(to.x * 2., to.y * 13.) + 4.2, 5);
  color += vec3(1., .45, .25) * .5 * smoothstep(.52, .8, clouds) * smoothstep(.0, .12, up) * smoothstep(.6, .2, up);
  color += SUNLIGHT * (.05 * pow(near, 5.) + .14 * pow(near, 40.) + .5 * pow(near, 600.));
  return .42 * color + vec3(1., .8, .55) * 9. * smoothstep(.99965, .99985, near);
}
vec3 scene(vec2 place, float time) {
  vec3 from = vec3(4., 5.4, -12.);
  Ray ray = lens(place, from, from + vec3(-.1, -.14, 1.), 1.9, .012, 14.);
  float far = 0., step = .05;
  vec3 at = ray.from;
  bool hit = false;
  for (int i = 0; i < 150; i++) {
    at = ray.from + ray.to * far;
    float above = at.y - height(at.xz);
    if (above < .0006 * far) { hit = true; break; }
    if (far > 140. || at.y > 8.) break;
    far += max(above * .45, .004 * far);
  }
  vec3 behind = sky(ray.to);
  if (!hit) return behind;

  float wide = .012 + .0012 * far;
  vec2 e = vec2(wide, 0);
  float here = height(at.xz);
  vec3 normal = normalize(vec3(here - height(at.xz + e.xy), wide, here - height(at.xz + e.yx)));
  // The wind's ripples, which run across the slopes.
  vec2 along = turned(.35) * at.xz + .5 * vec2(noise(at.xz * .8), noise(at.xz * .8 + 9.));
  float phase = along.y * 21. + 2.2 * noise(at.xz * 2.3), fine = 1. / (1. + .012 * far * far);
  normal = normalize(normal + vec3(.1, 0, .34) * cos(phase) * fine * (.4 + .6 * noise(at.xz * .6)));
  vec3 grainy = randomBall() * .06 * fine;
  normal = normalize(normal + grainy);

  float lit = 1., reach = .12;
  vec3 sunward = normalize(SUN + .012 * randomBall());
  for (int i = 0; i < 40; i++) {
    vec3 over = at + sunward * reach;
    float above = over.y - height(over.xz);
    lit = min(lit, .5 + 40. * above / reach);
    if (lit < 0. || over.y > 5.6) break;
    reach += max(above * .6, .08 + .03 * reach);
  }
  lit = clamp(lit, 0., 1.);
  vec3 sand = mix(vec3(.62, .34, .18), vec3(.74, .46, .27), noise(at.xz * .35));
  float facing = max(dot(normal, SUN), 0.);
  vec3 color = sand * SUNLIGHT * lit * facing * .62;
  color += sand * vec3(.13, .17, .34) * (.5 + .45 * normal.y);
  color += sand * vec3(1., .42, .2) * .22 * max(.3 - normal.z, 0.);
  // Light that skims the sand glitters.
  color += SUNLIGHT * lit * .05 * pow(max(dot(reflect(ray.to, normal), SUN), 0.), 9.);

  float dust = 1. - exp(-square(.015 * far) * 1.2 - .002 * far);
  vec3 hazy = mix(vec3(.3, .17, .15), vec3(.72, .33, .14), pow(max(dot(ray.to, SUN), 0.), 6.));
  return mix(color, hazy, dust);
}
