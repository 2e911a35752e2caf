// A forest of straight trunks, one in each cell of the ground, and the light that falls through its crowns.
struct Trunk { float far; vec2 middle; float radius; float id; };

bool stands(vec2 cell);

vec3 trunkIn(vec2 cell) { return vec3(cell + .2 + .6 * hash2(cell + 3.), .035 + .075 * hash(cell + 11.)); }

// The nearest trunk on a ray's way over the ground. `to` need not have the length 1.
Trunk trunkOn(vec2 from, vec2 to, float most) {
  vec2 cell = floor(from), along = sign(to), each = abs(1. / to);
  vec2 next = (along * (cell - from) + .5 * along + .5) * each;
  float far = 0.;
  for (int i = 0; i < 64; i++) {
    if (far > most) break;
    if (stands(cell)) {
      vec3 trunk = trunkIn(cell);
      vec2 away = from - trunk.xy;
      float a = dot(to, to), b = dot(away, to), c = dot(away, away) - trunk.z * trunk.z, inside = b * b - a * c;
      if (inside > 0.) {
        float near = (-b - sqrt(inside)) / a;
        if (near > 0.) return Trunk(near, trunk.xy, trunk.z, hash(cell + 29.));
      }
    }
    vec2 pick = next.x < next.y ? vec2(1, 0) : vec2(0, 1);
    far = min(next.x, next.y);
    next += pick * each;
    cell += pick * along;
  }
  return Trunk(1e9, vec2(0), 0., 0.);
}
