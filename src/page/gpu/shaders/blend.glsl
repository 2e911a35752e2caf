// The picture mixed with what lies below it, after W3C Compositing and Blending.
// `compositeBlend` in the core does the same on the processor.
uniform sampler2D backdrop;
uniform int mode;

float hardLight(float b, float s) {
  return s <= 0.5 ? 2.0 * b * s : 1.0 - 2.0 * (1.0 - b) * (1.0 - s);
}

float colorDodge(float b, float s) {
  if (b <= 0.0) return 0.0;
  return s >= 1.0 ? 1.0 : min(1.0, b / (1.0 - s));
}

float colorBurn(float b, float s) {
  if (b >= 1.0) return 1.0;
  return s <= 0.0 ? 0.0 : 1.0 - min(1.0, (1.0 - b) / s);
}

float mixed(float b, float s) {
  switch (mode) {
    case 1: return b * s;
    case 2: return b + s - b * s;
    case 3: return hardLight(s, b);
    case 4: return min(b, s);
    case 5: return max(b, s);
    case 6: return colorDodge(b, s);
    case 7: return colorBurn(b, s);
    case 8: return hardLight(b, s);
    case 9: return softLight(b, s);
    case 10: return abs(b - s);
    case 11: return b + s - 2.0 * b * s;
    case 12: return min(1.0, b + s);
    default: return s;
  }
}

void main() {
  vec4 s = pictureColor();
  vec4 d = texelFetch(backdrop, ivec2(gl_FragCoord.xy), 0);
  vec3 cs = s.a > 0.0 ? s.rgb / s.a : vec3(0.0);
  vec3 cb = d.a > 0.0 ? d.rgb / d.a : vec3(0.0);
  vec3 both = vec3(mixed(cb.r, cs.r), mixed(cb.g, cs.g), mixed(cb.b, cs.b));
  color = vec4(
    s.a * (1.0 - d.a) * cs + s.a * d.a * both + (1.0 - s.a) * d.rgb,
    s.a + d.a * (1.0 - s.a)
  );
}
