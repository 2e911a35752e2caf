// A lamp's glow with its rays or its streak, or one ring of a lens flare. `lampValue` in the core does the same
// on the processor.
uniform vec3 lampColor;
uniform float intensity;
uniform int kind;  // 0 glow, 1 rays, 2 flare, 3 ring
uniform float rays;
uniform float rayLength;
uniform float rayWidth;
uniform float rotation;
uniform float opacity;

float beams(vec2 q, float sharpness) {
  return pow(abs(cos((atan(q.y, q.x) - rotation) * rays * 0.5)), sharpness);
}

float lampValue(vec2 q) {
  float r = length(q);
  if (kind == 3) {
    return (1.0 - smoothstep(0.85, 1.0, r)) * (0.25 + 0.75 * smoothstep(0.6, 0.95, r)) * 0.35;
  }
  float v = exp(-40.0 * r * r) * 1.2 + pow(max(0.0, 1.0 - r), 2.5) * 0.7;
  float along = max(0.0, 1.0 - r / rayLength);
  if (kind == 1) v += beams(q, mix(60.0, 6.0, rayWidth)) * pow(along, 1.6) * 0.9;
  if (kind == 2) {
    v += exp(-abs(q.y) * mix(90.0, 25.0, rayWidth)) * pow(max(0.0, 1.0 - abs(q.x)), 1.5) * 0.9;
    v += beams(q, 40.0) * along * along * 0.4;
  }
  return v;
}

void main() {
  vec3 light = lampColor * lampValue(uv * 2.0 - 1.0) * intensity * opacity;
  color = vec4(light, clamp(max(light.r, max(light.g, light.b)), 0.0, 1.0));
}
