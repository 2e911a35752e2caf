// One star at most in each cell; `share` of the cells have one.
vec3 stars(vec2 p, float cell, float share) {
  p /= cell;
  vec2 id = floor(p);
  if (hash(id) > share) return vec3(0);
  float power = pow(hash(id + 51.), 34.);
  float far = length(fract(p) - .2 - .6 * hash2(id + 77.)) * cell;
  vec3 tint = mix(vec3(1., .75, .5), vec3(.6, .78, 1.), hash(id + 13.));
  return mix(vec3(1), tint, .7) * (.02 + .5 * pow(hash(id + 3.), 9.) + 7. * power) * exp(-square(far / (.0014 + .0016 * power)));
}
vec3 starrySky(vec2 p, float dense) {
  return stars(p, .05, .3 + .3 * dense) + .5 * stars(p + 5., .018, .2 + .6 * dense)
    + .4 * stars(turned(.7) * p + 9., .0085, .2 + .8 * dense);
}
