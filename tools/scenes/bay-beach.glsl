// A bay between green headlands, seen from the peak above it.
//use mountains
#define BLOOM .1
#define SATURATION 1.15

const vec3 SUN = normalize(vec3(.75, .5, .35));
const vec3 SUNLIGHT = vec3(1., .84, .62) * 4.;

float ground(vec2 p, int octaves) {
  // The bay is a round bite out of the coast.
  float bay = length((p - vec2(1.6, 11.5)) * vec2(.78, 1.)) - 4.6 + .9 * (noise(p * .5) - .5);
  float coast = .34 * (p.x + 6.5) + 1.6 * (noise(p * .14 + 3.) - .5);
  float inland = min(bay, max(-coast + 3.6, 3.2 - abs(p.y - 17.5) * .9));
  inland = min(inland, 9.);
  float hills = 4.6 * ridges(p * .095 + vec2(7.1, 2.2), octaves);
  float slope = .055 * inland;
  return slope + smoothstep(.5, 5.2, inland) * hills + smoothstep(7., 0., length(p - vec2(-1.5, -.8))) * 1.9 - .02;
}
vec3 sky(vec3 to) {
  float up = max(to.y, 0.);
  vec3 color = mix(vec3(.8, .68, .6), vec3(.05, .19, .5), 1. - exp(-up * 5.));
  vec2 over = to.xz / (up + .12);
  float clouds = smoothstep(.5, .8, fbm(over * vec2(.5, .8) + 8.4, 6));
  return mix(color, vec3(1.25, 1.1, 1.), clouds * .75 * smoothstep(.0, .14, up));
}
vec3 hazed(vec3 color, vec3 to, float far) {
  vec3 air = mix(vec3(.5, .62, .78), vec3(1.1, .85, .62), pow(.5 + .5 * dot(to, SUN), 3.));
  return mix(color, air, 1. - exp(-.00022 * far * far - .004 * far));
}
vec3 scene(vec2 place, float time) {
  vec3 from = vec3(-1.4, 4.5, -3.4);
  Ray ray = lens(place, from, from + vec3(.14, -.235, 1.), 1.45, 0., 10.);
  float far = .1;
  bool hit = false;
  vec3 at;
  for (int i = 0; i < 190; i++) {
    at = ray.from + ray.to * far;
    float above = at.y - ground(at.xz, far > 12. ? 6 : 8);
    if (above < .0008 * far) { hit = true; break; }
    if (far > 90. || at.y < 0.) break;
    far += max(above * .42, .0035 * far);
  }
  if (ray.to.y > 0. && !hit) return sky(ray.to);
  if (!hit || at.y < .004) {
    float surface = -ray.from.y / ray.to.y;
    at = ray.from + ray.to * surface;
    vec2 p = at.xz;
    float deep = max(-ground(p, 5), 0.);
    vec3 bed = vec3(.78, .66, .46) * (.85 + .3 * noise(p * 3.));
    vec3 color = mix(bed * vec3(.5, .95, .9), vec3(.0, .3, .36), 1. - exp(-deep * 17.));
    color = mix(color, vec3(.004, .075, .16), 1. - exp(-deep * 4.6)) * 1.25;
    vec2 slope = vec2(noise(p * vec2(9., 6.)), noise(p * vec2(9., 6.) + 30.)) - .5;
    vec3 normal = normalize(vec3(slope.x * .09, 1., slope.y * .09));
    float mirror = .03 + .97 * pow(1. - max(dot(-ray.to, normal), 0.), 5.);
    color = mix(color, sky(reflect(ray.to, normal)), mirror * .8);
    color += SUNLIGHT * .25 * pow(max(dot(reflect(ray.to, normal), SUN), 0.), 90.);
    // Two lines of surf follow the shore.
    float broken = noise(p * 5.) * .012 + noise(p * 17.) * .006;
    float surf = smoothstep(.006, .0, abs(deep - .010 - broken)) + .8 * smoothstep(.007, .0, abs(deep - .042 - 1.4 * broken)) * smoothstep(.45, .6, noise(p * 1.3));
    color = mix(color, vec3(1.5, 1.45, 1.4), clamp(surf, 0., 1.) * .85);
    return hazed(color, ray.to, surface);
  }
  vec2 e = vec2(.006 + .0011 * far, 0);
  float here = ground(at.xz, 9);
  vec3 normal = normalize(vec3(here - ground(at.xz + e.xy, 9), e.x, here - ground(at.xz + e.yx, 9)));
  float lit = 1., reach = .1;
  for (int i = 0; i < 20; i++) {
    vec3 over = at + SUN * reach;
    lit = min(lit, .4 + 12. * (over.y - ground(over.xz, 5)) / reach);
    reach *= 1.3;
  }
  float rough = fbm(at.xz * 4., 5), trees = .6 * noise(at.xz * 16.) + .4 * noise(at.xz * 39.);
  vec3 green = mix(vec3(.01, .024, .01), vec3(.085, .125, .036), trees * .8 + .35 * (rough - .5));
  vec3 rock = mix(vec3(.16, .13, .1), vec3(.42, .34, .26), rough);
  vec3 color = mix(green, rock, smoothstep(.74, .56, normal.y + .2 * (rough - .5)));
  color = mix(vec3(.82, .68, .47), color, smoothstep(.03, .075, at.y + .03 * (rough - .5)));
  color = mix(color, vec3(.5, .4, .28), .6 * smoothstep(.014, .0, at.y));
  vec3 light = SUNLIGHT * clamp(lit, 0., 1.) * max(dot(normal, SUN), 0.) + vec3(.25, .36, .56) * (.5 + .5 * normal.y);
  return hazed(color * light, ray.to, far);
}
