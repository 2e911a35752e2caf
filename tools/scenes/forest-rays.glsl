// Morning mist in a forest, through which the sun's light falls in shafts.
//use trees
#define BLOOM .2
#define SATURATION 1.1

const vec3 SUN = normalize(vec3(-.42, .62, 1.));
const vec3 SUNLIGHT = vec3(1., .74, .4) * 4.2;

bool stands(vec2 cell) {
  return hash(cell + 5.) < .5 && abs(cell.x + .5 - .25 * sin(cell.y * .6)) > .8;
}
// How much of the sun comes through the leaves above a place.
float through(vec3 at) {
  vec2 up = at.xz - SUN.xz / SUN.y * (at.y - 4.);
  float gaps = .62 * noise(up * 1.15 + 4.) + .38 * noise(up * 3.1);
  return smoothstep(.56, .74, gaps);
}
float floorHeight(vec2 p) { return .22 * (noise(p * .6) - .5) + .07 * noise(p * 2.3) + .03 * noise(p * 7.) + .012 * noise(p * 21.); }

vec3 scene(vec2 place, float time) {
  vec3 from = vec3(0, .75, -1.);
  Ray ray = lens(place, from, from + vec3(-.03, .2, 1.), 1.35, .008, 6.);
  Trunk trunk = trunkOn(ray.from.xz, ray.to.xz, 40.);
  float far = min(trunk.far, 40.);
  bool wood = trunk.far < 40.;
  bool soil = false;
  if (ray.to.y < .05) {
    float reach = .3;
    for (int i = 0; i < 70; i++) {
      vec3 at = ray.from + ray.to * reach;
      float above = at.y - floorHeight(at.xz);
      if (above < .002 * reach) { soil = reach < far; break; }
      if (reach > far) break;
      reach += max(above * .6, .01 * reach);
    }
    if (soil) { far = reach; wood = false; }
  }
  vec3 at = ray.from + ray.to * far;
  float sun = through(at);
  vec3 color = vec3(.3, .36, .26);
  if (wood) {
    vec2 out2 = (at.xz - trunk.middle) / trunk.radius;
    float around = atan(out2.y, out2.x);
    float bark = fbm(vec2(around * 3.5 + trunk.id * 40., at.y * 1.6), 5), cracks = fbm(vec2(around * 9. + trunk.id * 9., at.y * 3.), 4);
    vec3 normal = normalize(vec3(out2.x, .3 * (cracks - .5), out2.y) + .6 * (bark - .5));
    color = mix(vec3(.035, .026, .02), vec3(.16, .12, .085), bark * cracks * 2.);
    color = mix(color, vec3(.07, .1, .03), smoothstep(.5, .75, noise(vec2(around * 1.5, at.y * 2.) + trunk.id * 9.)) * .6);
    float edge = max(dot(normal, normalize(vec3(SUN.x, .2, SUN.z))), 0.);
    color *= SUNLIGHT * edge * (.25 + .9 * sun) + vec3(.13, .2, .15) * (.5 + .3 * normal.y);
  } else if (soil) {
    vec2 e = vec2(.006 + .002 * far, 0);
    float here = floorHeight(at.xz);
    vec3 normal = normalize(vec3(here - floorHeight(at.xz + e.xy), e.x, here - floorHeight(at.xz + e.yx)));
    float leaves = noise(at.xz * 24.), patches = fbm(at.xz * 1.7, 4);
    color = mix(mix(vec3(.05, .03, .015), vec3(.24, .13, .05), leaves), mix(vec3(.02, .04, .008), vec3(.13, .19, .035), leaves), smoothstep(.42, .58, patches));
    color *= SUNLIGHT * sun * max(dot(normal, SUN), 0.) + vec3(.17, .22, .17);
  }
  // Twigs and leaves overhead, darker against the light.
  vec2 crown = ray.to.xy / ray.to.z;
  if (!soil) {
    float leaf = fbm(crown * vec2(5., 6.) + 2., 6), high = at.y / 6.5;
    float covered = smoothstep(.5, .58, leaf + .42 * (high - .72)) * smoothstep(.3, 1., high);
    color = mix(color, mix(vec3(.02, .035, .012), vec3(.3, .36, .08), pow(noise(crown * 30.), 2.) * (.3 + sun)), covered * .85);
  }
  // Mist, lit where the light comes through.
  float thick = .085, clear = exp(-thick * far);
  vec3 shafts = vec3(0);
  float ahead = pow(.5 + .5 * dot(ray.to, SUN), 9.), begin = random();
  const int STEPS = 26;
  float reach = min(far, 16.);
  for (int i = 0; i < STEPS; i++) {
    float way = reach * (float(i) + begin) / float(STEPS);
    vec3 air = ray.from + ray.to * way;
    shafts += through(air) * exp(-thick * way) * (.6 + .8 * noise(air * .9));
  }
  shafts *= SUNLIGHT * thick * reach / float(STEPS) * (.05 + .34 * ahead);
  vec3 mist = mix(vec3(.035, .07, .05), vec3(.3, .27, .15), ahead);
  return mix(mist, color, clear) + shafts;
}
