// A cup of coffee on a wooden table, in the first sun that comes through a window.
#define BLOOM .14
#define SATURATION 1.1

const vec3 SUN = normalize(vec3(.78, .52, .62));
const vec3 SUNLIGHT = vec3(1., .76, .5) * 6.8;

float boxed(vec3 p, vec3 half_, float round_) {
  vec3 q = abs(p) - half_ + round_;
  return length(max(q, 0.)) + min(max(q.x, max(q.y, q.z)), 0.) - round_;
}
float cup(vec3 p) {
  float r = length(p.xz), y = p.y - .09;
  float wide = .3 + .17 * sqrt(clamp(y / .5, 0., 1.)) ;
  float shell = max(abs(r - wide) - .014, abs(y - .27) - .27) * .8;
  float base = max(r - .31, abs(y - .015) - .015);
  vec2 ring = vec2(length(vec2(p.x - .5, (y - .3) * .85)) - .15, p.z);
  float handle = max(length(ring * vec2(1., .62)) - .026, .42 - r);
  return min(min(shell, base) - .012, handle);
}
float saucer(vec3 p) {
  float r = length(p.xz), lift = .016 + .085 * smoothstep(.3, .82, r);
  return (max(abs(p.y - lift) - .011, r - .82)) * .8 - .006;
}
float book(vec3 p) {
  p.xz = turned(.42) * (p.xz - vec2(-2.05, .75));
  return boxed(p - vec3(0, .055, 0), vec3(.82, .055, 1.1), .02);
}
// Distance, and what is there: 1 china, 2 coffee, 3 a book.
vec2 things(vec3 p) {
  vec2 found = vec2(min(cup(p), saucer(p)), 1);
  float r = length(p.xz), drink = max(r - .455, abs(p.y - .5) - .01);
  if (drink < found.x) found = vec2(drink, 2);
  float paper = book(p);
  if (paper < found.x) found = vec2(paper, 3);
  return found;
}
// The sun as the window's bars and a plant before it let it in.
float window(vec3 at) {
  vec3 pane = at + SUN * (4.6 - at.x) / SUN.x;
  vec2 q = vec2(pane.z - 3.1, pane.y - 2.7) + .045 * randomDisc();
  float frame = smoothstep(.07, .1, abs(fract(q.x * .62) - .5) / .62 * 1.3) * smoothstep(.06, .09, abs(fract(q.y * .55 + .2) - .5) / .55 * 1.3);
  float leaves = smoothstep(.52, .6, fbm(q * vec2(1.9, 1.5) + 4.7, 3) + .1 * noise(q * 7.));
  return frame * (1. - .9 * leaves);
}
vec3 wood(vec2 p, out float gloss) {
  float plank = floor(p.y / .62), seam = abs(fract(p.y / .62) - .5);
  vec2 q = vec2(p.x * .5 + 9. * hash(plank), p.y * 3.2 + 5. * hash(plank + 9.));
  float knots = fbm(q * vec2(.9, .8), 4);
  float rings = .5 + .5 * sin((q.y + 2.4 * knots) * 15.);
  float grain = fbm(vec2(q.x * 3., q.y * 38.), 4);
  vec3 color = mix(vec3(.075, .038, .02), vec3(.28, .16, .09), .32 * rings + .62 * grain + .3 * (hash(plank + 3.) - .5));
  gloss = .5 + .5 * grain;
  return color * (.25 + .75 * smoothstep(.5, .488, seam));
}
vec3 room(vec3 to) {
  float pane = smoothstep(.5, .75, dot(to, normalize(vec3(.9, .45, .5))));
  return mix(vec3(.1, .075, .06), vec3(.16, .13, .11), .5 + .5 * to.y) + vec3(2.6, 2., 1.4) * pane;
}
vec3 scene(vec2 place, float time) {
  vec3 from = vec3(-.75, 2.35, -3.6);
  Ray ray = lens(place, from, vec3(-1.22, .2, .12), 2.05, .055, 4.15);
  float far = 1.5, table = -ray.from.y / ray.to.y;
  float kind = 0.;
  vec3 at;
  for (int i = 0; i < 90; i++) {
    at = ray.from + ray.to * far;
    vec2 found = things(at);
    if (found.x < .0006) { kind = found.y; break; }
    far += found.x * .9;
    if (far > table) break;
  }
  vec3 normal = vec3(0, 1, 0), color;
  float gloss = 0., shine = 30.;
  if (kind == 0.) {
    at = ray.from + ray.to * table;
    color = wood(turned(.16) * at.xz, gloss);
    normal = normalize(vec3(.03 * (gloss - .5), 1, .03 * (gloss - .5)));
    gloss *= .35;
  } else {
    vec2 e = vec2(.0015, 0);
    normal = normalize(vec3(
      things(at + e.xyy).x - things(at - e.xyy).x, things(at + e.yxy).x - things(at - e.yxy).x, things(at + e.yyx).x - things(at - e.yyx).x));
    if (kind == 1.) {
      color = vec3(.72, .68, .62) * (.94 + .1 * noise(at.xz * 9.));
      gloss = .5;
      shine = 160.;
    } else if (kind == 2.) {
      // Milk, poured into a leaf.
      vec2 q = turned(.7) * at.xz / .455;
      float r = length(q), leaf = abs(q.x) * 1.25 + .22 * q.y * q.y, line = sin((q.y * 1.25 - abs(q.x) * .9) * 15. + .6 * noise(q * 3.));
      float milk = smoothstep(-.25, .35, line) * smoothstep(.62, .5, leaf + .28 * abs(q.y)) * smoothstep(.82, .74, r);
      color = mix(mix(vec3(.2, .075, .025), vec3(.36, .17, .065), smoothstep(.3, 1., r)), vec3(.85, .7, .5), milk);
      color *= .9 + .2 * noise(q * 60.);
      normal = vec3(0, 1, 0);
      gloss = .3;
      shine = 60.;
    } else {
      vec3 q = at;
      q.xz = turned(.42) * (q.xz - vec2(-2.05, .75));
      bool edge = normal.y < .6;
      color = edge ? vec3(.72, .66, .55) * (.7 + .3 * sin(at.y * 700.)) : vec3(.035, .085, .08) * (.85 + .3 * noise(q.xz * 50.));
      gloss = .08;
    }
  }
  float sun = max(dot(normal, SUN), 0.) * window(at);
  vec3 toward = normalize(SUN + .02 * randomBall());
  float way = .01;
  if (sun > 0.) for (int i = 0; i < 40; i++) {
    float near = things(at + normal * .004 + toward * way).x;
    if (near < .0008) { sun = 0.; break; }
    way += max(near, .008);
    if (way > 2.5) break;
  }
  float open = 1.;
  for (int i = 1; i <= 5; i++) open -= max(.07 * float(i) - things(at + normal * .07 * float(i)).x, 0.) / (.35 * float(i) + .5);
  open = clamp(open, .05, 1.);
  vec3 mirror = reflect(ray.to, normal);
  float edge = .04 + .96 * pow(1. - max(dot(-ray.to, normal), 0.), 5.);
  vec3 result = color * (SUNLIGHT * sun + open * mix(vec3(.3, .24, .2), vec3(.85, .78, .72), max(dot(normal, normalize(vec3(.8, .7, .3))), 0.)));
  result += room(mirror) * edge * gloss * open * 1.3;
  result += SUNLIGHT * sun * gloss * .35 * pow(max(dot(mirror, SUN), 0.), shine);
  // Steam, thin enough to be seen only where the sun meets it.
  vec3 above = ray.from + ray.to * (dot(vec3(0, .9, 0) - ray.from, ray.to));
  vec2 q = vec2(above.x + .12 * sin(above.y * 3.2), above.y);
  float steam = fbm(vec2(q.x * 5. + .8 * noise(q * 2.6), q.y * 1.7), 5);
  steam = smoothstep(.46, .78, steam) * exp(-square(q.x * 3.)) * smoothstep(.5, .8, q.y) * smoothstep(1.9, .9, q.y);
  return result + vec3(1., .82, .62) * steam * .5;
}
