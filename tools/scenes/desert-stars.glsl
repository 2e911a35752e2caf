// The Milky Way over dunes, the last light low in the west.
//use dunes
//use stars
#define BLOOM .12
#define SATURATION 1.1

vec3 night(vec2 p, float up) {
  vec2 q = turned(-.98) * (p - vec2(.12, .25));
  float wave = .16 * (fbm(q * vec2(1.3, 2.), 4) - .5);
  float across = q.y + wave, along = q.x;
  float core = exp(-square(along * .95) - square(across * 5.));
  float band = exp(-square(across * 4.2)) * (.45 + .55 * exp(-square(along * .7)));
  float clouds = fbm(q * vec2(3.2, 5.5) + 3.1, 6);
  float lanes = smoothstep(.4, .62, fbm(q * vec2(2.2, 6.) + 8.7 + 1.4 * clouds, 6)) * exp(-square((across - .015) * 7.));
  float dense = clamp(band * (.25 + 1.5 * clouds) * (1. - .85 * lanes), 0., 1.);
  vec3 color = mix(vec3(.012, .022, .055), vec3(.035, .055, .11), exp(-up * 2.4));
  color += dense * mix(vec3(.1, .15, .34), vec3(.5, .34, .28), core) * .5;
  color += core * (1. - lanes) * (.3 + clouds) * vec3(.75, .48, .3) * .3;
  color += band * vec3(.5, .12, .26) * smoothstep(.56, .8, fbm(q * 6. + 21., 5)) * .28;
  color += starrySky(p, dense * .8) * (1. - .6 * lanes) * smoothstep(0., .25, up);
  return color;
}
vec3 scene(vec2 place, float time) {
  vec3 from = vec3(17., 5.2, 21.);
  Ray ray = lens(place, from, from + vec3(0, .235, 1.), 1.5, 0., 10.);
  float far = .05;
  vec3 at = ray.from;
  bool hit = false;
  for (int i = 0; i < 130; i++) {
    at = ray.from + ray.to * far;
    float above = at.y - height(at.xz);
    if (above < .001 * far) { hit = true; break; }
    if (far > 120. || at.y > 8.) break;
    far += max(above * .45, .005 * far);
  }
  float glow = exp(-max(ray.to.y, 0.) * 7.) * exp(-square(ray.to.x + .25) * 2.2);
  vec3 warm = vec3(1., .42, .17) * .3 * glow + vec3(.2, .14, .3) * .05 * exp(-max(ray.to.y, 0.) * 3.);
  if (!hit) return night(place, max(ray.to.y, 0.)) + warm;
  vec2 e = vec2(.02 + .0015 * far, 0);
  float here = height(at.xz);
  vec3 normal = normalize(vec3(here - height(at.xz + e.xy), e.x, here - height(at.xz + e.yx)));
  float ripples = cos((turned(.35) * at.xz).y * 19. + 2.5 * noise(at.xz * 2.)) / (1. + .02 * far * far);
  normal = normalize(normal + vec3(.06, 0, .2) * ripples);
  vec3 sand = vec3(.34, .27, .26);
  vec3 color = sand * vec3(.07, .1, .2) * (.35 + .65 * normal.y);
  color += sand * vec3(.16, .2, .34) * .9 * max(dot(normal, normalize(vec3(.75, .42, .3))), 0.);
  color += sand * vec3(1., .4, .18) * .5 * max(dot(normal, normalize(vec3(-.5, .12, 1.))), 0.);
  return mix(color, vec3(.03, .035, .07) + .8 * warm, 1. - exp(-.012 * far));
}
