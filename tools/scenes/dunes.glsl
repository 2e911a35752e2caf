// Sand blown into ridges: they follow the lines along which a slow noise is at its middle.
float ridge(vec2 p, float sharp) {
  float line = 1. - abs(2. * noise(p) - 1.);
  return pow(line, sharp);
}
float height(vec2 p) {
  p += 3. * vec2(noise(p * .07), noise(p * .07 + 31.));
  vec2 q = turned(.5) * p;
  float sum = 3.6 * ridge(q * vec2(.055, .1) + 3.7, 1.7);
  sum += .75 * ridge(q * vec2(.14, .24) + 9.1, 1.5) * smoothstep(.2, 2.6, sum);
  return sum + .25 * noise(q * .4);
}
