// How far a place lies inside a fir, branch by branch. Its trunk stands at 0 and its top at `tall`.
float fir(vec2 p, float tall, float id) {
  float part = 1. - p.y / tall;
  if (part <= 0. || part > 1. || abs(p.x) > .25 * tall * part + .02) return 0.;
  float side = step(0., p.x), tier = part * 13. + id * 7. + .4 * side;
  float span = .62 + .5 * noise(vec2(floor(tier) * 1.7, id * 50. + side * 9.));
  // Branches hang: each tier is widest at its lower end.
  float reach = tall * .205 * pow(part, .9) * (.42 + .58 * pow(fract(tier), .8)) * span;
  reach += tall * .02 * (noise(p * 70. / tall + id * 80.) - .5);
  reach += tall * .02 * (noise(p * 210. / tall + id * 30.) - .5);
  return reach > 0. ? smoothstep(reach, reach * .72, abs(p.x)) : 0.;
}
