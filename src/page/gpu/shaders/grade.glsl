// Key, masks and colour correction of a whole picture. `keyPixel`, `maskAlpha` and `gradeColor` in the core
// do the same on the processor.
uniform sampler2D source;
uniform vec4 gradeA;   // brightness, contrast, saturation, hue in radians
uniform vec2 gradeB;   // temperature, tint
uniform vec4 keyInfo;  // similarity, smoothness, spill, 1 with a key
uniform vec3 keyColor;
uniform vec4 maskA;    // 1 rectangle, 2 ellipse, 3 polygon; 1 inverted; feather; expand
uniform vec4 maskB;    // centre, half size
uniform vec2 maskC;    // width / height of the picture, one pass pixel's height
uniform vec2 maskPts[32];
uniform int maskCount;
uniform float brushOn;
uniform sampler2D brushTex;
uniform sampler3D lutTex;
uniform vec2 lutInfo;  // points a side, mix

const vec3 LUMA = vec3(0.2126, 0.7152, 0.0722);

// Brightness hardly counts, except in colours so dark that their hue means little.
vec2 chroma(vec3 rgb) {
  vec3 c = rgb / max(max(rgb.r, max(rgb.g, rgb.b)), 0.25);
  return vec2(dot(c, vec3(-0.168736, -0.331264, 0.5)), dot(c, vec3(0.5, -0.418688, -0.081312)));
}

void keyOut(inout vec3 rgb, inout float a) {
  float away = distance(chroma(rgb), chroma(keyColor));
  float lo = keyInfo.x * 0.5;
  float hi = lo + keyInfo.y * 0.5 + 0.00001;
  vec3 tone = keyColor - dot(keyColor, LUMA);
  if (length(tone) > 0.0001 && keyInfo.z > 0.0) {
    vec3 direction = normalize(tone);
    float amount = max(0.0, dot(rgb - dot(rgb, LUMA), direction));
    float weight = 1.0 - smoothstep(lo, lo + 0.6, away);
    rgb -= keyInfo.z * weight * amount * direction;
  }
  a *= smoothstep(lo, hi, away);
}

float polygonDistance(vec2 p) {
  float nearest = dot(p - maskPts[0], p - maskPts[0]);
  float side = 1.0;
  for (int i = 0, j = maskCount - 1; i < maskCount; j = i, i++) {
    vec2 e = maskPts[j] - maskPts[i];
    vec2 w = p - maskPts[i];
    vec2 off = w - e * clamp(dot(w, e) / max(dot(e, e), 1e-12), 0.0, 1.0);
    nearest = min(nearest, dot(off, off));
    bvec3 tests = bvec3(p.y >= maskPts[i].y, p.y < maskPts[j].y, e.x * w.y > e.y * w.x);
    if (all(tests) || all(not(tests))) side = -side;
  }
  return side * sqrt(nearest);
}

float maskDistance(vec2 p) {
  if (maskA.x > 2.5) return polygonDistance(p);
  if (maskA.x > 1.5) return (length((p - maskB.xy) / maskB.zw) - 1.0) * min(maskB.z, maskB.w);
  vec2 q = abs(p - maskB.xy) - maskB.zw;
  return length(max(q, 0.0)) + min(max(q.x, q.y), 0.0);
}

float maskAlpha() {
  float edge = max(max(maskA.z, 1.5 * maskC.y), 1e-6);
  float d = maskDistance(vec2(uv.x * maskC.x, uv.y)) - maskA.w;
  float inside = 1.0 - smoothstep(-edge / 2.0, edge / 2.0, d);
  return maskA.y > 0.5 ? 1.0 - inside : inside;
}

vec3 turnHue(vec3 rgb, float angle) {
  float y = dot(rgb, vec3(0.299, 0.587, 0.114));
  float i = dot(rgb, vec3(0.596, -0.274, -0.322));
  float q = dot(rgb, vec3(0.211, -0.523, 0.312));
  vec2 turned = vec2(i * cos(angle) + q * sin(angle), q * cos(angle) - i * sin(angle));
  return y + vec3(
    dot(turned, vec2(0.956, 0.621)),
    dot(turned, vec2(-0.272, -0.647)),
    dot(turned, vec2(-1.106, 1.703))
  );
}

vec3 corrected(vec3 rgb) {
  rgb += 0.1 * vec3(gradeB.x, -gradeB.y, -gradeB.x);
  rgb = (rgb + gradeA.x - 0.5) * (1.0 + gradeA.y) + 0.5;
  rgb = mix(vec3(dot(rgb, LUMA)), rgb, gradeA.z);
  // There and back again the colour isn't quite the same.
  if (gradeA.w != 0.0) rgb = turnHue(rgb, gradeA.w);
  rgb = clamp(rgb, 0.0, 1.0);
  if (lutInfo.y > 0.0) {
    vec3 mapped = texture(lutTex, (rgb * (lutInfo.x - 1.0) + 0.5) / lutInfo.x).rgb;
    rgb = mix(rgb, mapped, lutInfo.y);
  }
  return rgb;
}

void main() {
  vec4 texel = texture(source, uv);
  float a = texel.a;
  vec3 rgb = a > 0.0 ? texel.rgb / a : vec3(0.0);
  if (keyInfo.w > 0.5) keyOut(rgb, a);
  if (maskA.x > 0.5) a *= maskAlpha();
  if (brushOn > 0.5) a *= texture(brushTex, uv).a;
  color = vec4(corrected(rgb) * a, a);
}
