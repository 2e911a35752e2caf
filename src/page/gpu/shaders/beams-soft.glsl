// The shafts through a small tent, which hides the noise of their steps.
uniform sampler2D source;
uniform vec2 texel;

void main() {
  vec3 sum = vec3(0.0);
  for (int y = -1; y <= 1; y++) {
    for (int x = -1; x <= 1; x++) {
      float weight = float((2 - abs(x)) * (2 - abs(y)));
      sum += weight * texture(source, uv + vec2(x, y) * texel * 1.5).rgb;
    }
  }
  vec3 light = sum / 16.0;
  color = vec4(light, clamp(max(light.r, max(light.g, light.b)), 0.0, 1.0));
}
