#version 300 es
// What every scene has: chance, noise, and the camera that calls `vec3 scene(vec2 place, float time)`.
// Places are measured from the middle, upwards, the picture's half height being 1. Colours are linear light.
precision highp float;
precision highp int;
uniform vec2 size;
uniform vec4 exposure;
out vec4 exposed;

const float PI = 3.14159265;
const float TAU = 6.2831853;

uint state;
uint mixed(uint v) {
  v = v * 747796405u + 2891336453u;
  v = ((v >> ((v >> 28u) + 4u)) ^ v) * 277803737u;
  return (v >> 22u) ^ v;
}
float random() {
  state = mixed(state);
  return float(state >> 8u) / 16777216.;
}
vec2 randomDisc() {
  float radius = sqrt(random()), turn = TAU * random();
  return radius * vec2(cos(turn), sin(turn));
}
vec3 randomBall() {
  float z = 2. * random() - 1., turn = TAU * random();
  return vec3(sqrt(1. - z * z) * vec2(cos(turn), sin(turn)), z);
}

float chance(uint v) {
  v = (v ^ (v >> 15u)) * 2246822519u;
  return float((v ^ (v >> 13u)) >> 8u) / 16777216.;
}
float hash(ivec2 p) { return chance(uint(p.x) * 1597334677u ^ uint(p.y) * 3812015801u); }
float hash(ivec3 p) {
  return chance(uint(p.x) * 1597334677u ^ uint(p.y) * 3812015801u ^ uint(p.z) * 2798796415u);
}
float hash(vec2 p) { return hash(ivec2(floor(p))); }
float hash(float p) { return hash(ivec2(int(floor(p)), 7)); }
vec2 hash2(vec2 p) { return vec2(hash(p), hash(p + 171.)); }
vec3 hash3(vec2 p) { return vec3(hash(p), hash(p + 171.), hash(p + 313.)); }

float noise(vec2 p) {
  ivec2 i = ivec2(floor(p));
  vec2 f = fract(p);
  f = f * f * f * (f * (f * 6. - 15.) + 10.);
  return mix(
    mix(hash(i), hash(i + ivec2(1, 0)), f.x),
    mix(hash(i + ivec2(0, 1)), hash(i + ivec2(1, 1)), f.x), f.y);
}
float noise(vec3 p) {
  ivec3 i = ivec3(floor(p));
  vec3 f = fract(p);
  f = f * f * (3. - 2. * f);
  vec4 low = vec4(hash(i), hash(i + ivec3(1, 0, 0)), hash(i + ivec3(0, 1, 0)), hash(i + ivec3(1, 1, 0)));
  i.z++;
  vec4 high = vec4(hash(i), hash(i + ivec3(1, 0, 0)), hash(i + ivec3(0, 1, 0)), hash(i + ivec3(1, 1, 0)));
  vec4 both = mix(low, high, f.z);
  return mix(mix(both.x, both.y, f.x), mix(both.z, both.w, f.x), f.y);
}
const mat2 TURN = mat2(.8, .6, -.6, .8);
float fbm(vec2 p, int octaves) {
  float sum = 0., weight = .5;
  for (int i = 0; i < octaves; i++) {
    sum += weight * noise(p);
    p = TURN * p * 2.03 + 17.3;
    weight *= .5;
  }
  return sum / (1. - weight * 2.);
}
float fbm(vec3 p, int octaves) {
  float sum = 0., weight = .5;
  for (int i = 0; i < octaves; i++) {
    sum += weight * noise(p);
    p.xz = TURN * p.xz;
    p.xy = TURN * p.xy;
    p = p * 2.03 + 11.7;
    weight *= .5;
  }
  return sum / (1. - weight * 2.);
}
mat2 turned(float angle) { return mat2(cos(angle), sin(angle), -sin(angle), cos(angle)); }
float square(float v) { return v * v; }

struct Ray { vec3 from, to; };
// A lens of the given radius that is sharp at the distance `focus`.
Ray lens(vec2 place, vec3 from, vec3 at, float zoom, float radius, float focus) {
  vec3 ahead = normalize(at - from), side = normalize(cross(vec3(0, 1, 0), ahead)), up = cross(ahead, side);
  vec3 to = place.x * side + place.y * up + zoom * ahead;
  vec2 shift = radius * randomDisc();
  vec3 moved = from + shift.x * side + shift.y * up;
  return Ray(moved, normalize(from + to * focus / zoom - moved));
}

vec3 scene(vec2 place, float time);

#ifdef HAS_STILL
// What stands still, drawn once by `vec3 still(vec2 place)`.
uniform sampler2D backdrop;
vec3 still(vec2 place);
vec3 standing(vec2 place) { return texture(backdrop, place * vec2(size.y / size.x, 1.) * .5 + .5).rgb; }
#endif

void main() {
  uvec2 pixel = uvec2(gl_FragCoord.xy);
  state = mixed(pixel.x + mixed(pixel.y + mixed(uint(exposure.x) + 977u)));
  // The same steps for all pixels, begun elsewhere in each.
  vec3 steps = fract(vec3(.8191725, .6710436, .5497005) * exposure.x + vec3(random(), random(), random()));
  vec2 wide = sqrt(2. * min(steps.xy, 1. - steps.xy));
  vec2 within = mix(wide - 1., 1. - wide, step(.5, steps.xy));
  vec2 place = (2. * (gl_FragCoord.xy + within) - size) / size.y;
#ifdef DRAW_STILL
  vec3 color = still(place);
#else
  vec3 color = scene(place, exposure.z + exposure.w * steps.z);
#endif
  exposed = vec4(min(max(color, 0.), 40.), 1.);
}
