// The sun sets over the sea; waves run up the sand. It repeats as the film ends.
#define BLOOM .22
#define GRAIN .006
#define SATURATION 1.12

const float LENGTH = 154. / 30.;
const vec3 SUN = normalize(vec3(.2, .085, 1.));

vec3 sky(vec3 to) {
  float up = max(to.y, 0.), near = max(dot(to, SUN), 0.);
  vec3 color = mix(vec3(1., .4, .13), vec3(.05, .13, .34), 1. - exp(-up * 4.4));
  color = mix(color, vec3(.7, .2, .25), .5 * exp(-square((up - .2) * 6.)));
  vec2 over = to.xz / (up + .14);
  float clouds = fbm(over * vec2(.42, 1.) + 11.3, 5), thick = smoothstep(.47, .75, clouds);
  vec3 lit = mix(vec3(.36, .2, .34), vec3(2.1, .85, .42), pow(near, 2.5));
  color = mix(color, mix(lit, lit * vec3(.45, .4, .55), smoothstep(.6, .85, clouds)), thick * .9 * smoothstep(.015, .12, up));
  return color + vec3(1., .55, .22) * (.3 * pow(near, 10.) + 1.1 * pow(near, 140.)) + vec3(1., .78, .45) * 26. * smoothstep(.99905, .9994, near);
}
// Noise that comes back to where it was.
float wave(vec2 p, float turn, float seed) {
  vec2 around = .6 * vec2(cos(turn), sin(turn));
  return noise(p + around + seed);
}
vec3 scene(vec2 place, float time) {
  float turn = TAU * time / LENGTH;
  vec3 from = vec3(0, 1.25, 0);
  Ray ray = lens(place, from, from + vec3(-.03, -.1, 1.), 1.45, 0., 10.);
  vec3 to = ray.to;
  if (to.y > -.002) return sky(to);
  float far = -from.y / to.y;
  vec2 p = (from + to * far).xz;

  // How far the last wave has come up the sand.
  float reach = 3.15 - .62 * sin(turn) + .42 * (noise(vec2(p.x * .55, 3.)) - .5) + .16 * wave(vec2(p.x * 1.9, 1.), turn, 0.);
  float out_ = p.y - reach;
  float highest = 2.5 + .42 * (noise(vec2(p.x * .55, 3.)) - .5) + .1 * noise(vec2(p.x * 1.9, 1.));
  vec3 sand = mix(vec3(.2, .125, .085), vec3(.38, .25, .17), fbm(p * 3., 4)) * (.82 + .3 * noise(p * 46.));
  float wet = smoothstep(-.12, .25, p.y - highest);
  vec2 dents = vec2(noise(p * vec2(3., 7.)) - .5, noise(p * vec2(3., 7.) + 9.) - .5);
  vec3 normal = normalize(vec3(.05 * dents.x, 1., .05 * dents.y + .3 * (1. - wet) * (noise(p * 16.) - .5)));
  vec3 mirrored = reflect(to, normal);
  mirrored.y = abs(mirrored.y);
  float edge = .05 + .95 * pow(1. - max(dot(-to, normal), 0.), 4.);
  vec3 color = sand * mix(vec3(.85, .55, .45), vec3(.34, .25, .24), wet);
  color = mix(color, sky(mirrored) * .85, edge * wet * .9);

  if (out_ > 0.) {
    float deep = smoothstep(0., 7., out_);
    // Swells roll towards the shore: one takes the place of the next while the film lasts.
    float roll = p.y * .3 + turn / TAU + .35 * noise(vec2(p.x * .2, p.y * .1)), crest = pow(.5 + .5 * sin(TAU * roll), 3.);
    vec2 q = p * vec2(1., 1.6);
    float fade = 1. / (1. + .045 * far);
    vec2 slope = (vec2(wave(q * 1.1, turn, 0.), wave(q * 1.1, turn, 30.)) - .5) * .2 + (vec2(wave(q * 3.1, -turn, 5.), wave(q * 3.1, -turn, 40.)) - .5) * .17
      + (vec2(wave(q * 8., turn, 9.), wave(q * 8., -turn, 50.)) - .5) * .12 * fade;
    slope.y -= .2 * cos(TAU * roll) * (.4 + crest) * deep;
    normal = normalize(vec3(slope.x * (.25 + .75 * deep), 1., slope.y * (.25 + .75 * deep)));
    mirrored = reflect(to, normal);
    mirrored.y = abs(mirrored.y) + .01;
    edge = .03 + .97 * pow(1. - max(dot(-to, normal), 0.), 4.);
    vec3 body = mix(sand * vec3(.36, .34, .32), vec3(.012, .06, .085), smoothstep(0., 3., out_)) + vec3(.05, .1, .08) * crest * deep;
    vec3 sea = mix(body, sky(normalize(mirrored)), edge);
    float glint = pow(max(dot(normalize(mirrored), SUN), 0.), 220.);
    sea += vec3(1., .6, .28) * glint * 9.;
    // Foam: a bright rim where the water ends, a torn veil behind it, and breaking crests farther out.
    vec2 f = p * vec2(1., 1.25) + vec2(0, .35 * sin(turn));
    f += .2 * vec2(wave(f * 1.6, turn, 3.), wave(f * 1.6, turn, 13.));
    float lace = 0., weight = .55;
    for (int i = 0; i < 4; i++) {
      lace += weight * pow(1. - abs(2. * wave(f * 2.2 * exp2(float(i)), turn, float(i) * 7.) - 1.), 3.);
      weight *= .6;
    }
    float rim = smoothstep(.16, .02, out_) * (.5 + .6 * noise(p * 24.));
    float veil = smoothstep(.42, .85, lace + .45 * exp(-out_ * 1.2)) * exp(-out_ * .5) * .85;
    float broken = smoothstep(.72, .95, crest) * smoothstep(.4, .75, lace + .25 * wave(p * .5, turn, 60.)) * smoothstep(14., 4., out_) * smoothstep(.6, 2., out_);
    vec3 foam = vec3(.95, .66, .56) * (.65 + .35 * noise(p * 30.)) + vec3(.5, .22, .1) * pow(max(dot(to, SUN), 0.), 8.);
    color = mix(sea, foam, clamp(max(rim, max(veil, broken)), 0., 1.) * .92);
  }
  return mix(color, sky(normalize(vec3(to.x, .02, to.z))) * .9, 1. - exp(-.0045 * far));
}
