// Mountains as a height over the ground: valleys are worn smooth, crests stay sharp.
float ridges(vec2 p, int octaves) {
  float sum = 0., weight = .5, above = 1.;
  for (int i = 0; i < octaves; i++) {
    float line = 1. - abs(2. * noise(p) - 1.);
    line *= line;
    sum += weight * line * above;
    above = clamp(line * 1.7, 0., 1.);
    p = TURN * p * 2.02 + 13.1;
    weight *= .5;
  }
  return sum;
}
