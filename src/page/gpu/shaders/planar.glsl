// A decoder's frame: brightness, and two colour differences of half its size, as one picture.
uniform sampler2D brightness;
uniform sampler2D blue;
uniform sampler2D red;
// Black and the factor to white; the same for the differences from their middle.
uniform vec4 range;
// Shares of red and blue in the brightness.
uniform vec2 shares;

void main() {
  float y = (texture(brightness, uv).r - range.x) * range.y;
  float b = (texture(blue, uv).r - range.z) * range.w * 2.0 * (1.0 - shares.y);
  float r = (texture(red, uv).r - range.z) * range.w * 2.0 * (1.0 - shares.x);
  float g = -(shares.x * r + shares.y * b) / (1.0 - shares.x - shares.y);
  color = vec4(clamp(y + vec3(r, g, b), 0.0, 1.0), 1.0);
}
