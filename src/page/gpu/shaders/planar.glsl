// A decoder's frame: brightness, and two colour differences of half its size, as one picture.
uniform sampler2D brightness;
uniform sampler2D blue;
uniform sampler2D red;
// The three values of black, and what makes a colour of the way from there.
uniform vec3 black;
uniform mat3 toColor;
uniform float opacity;

void main() {
  vec3 values = vec3(texture(brightness, uv).r, texture(blue, uv).r, texture(red, uv).r);
  color = vec4(clamp(toColor * (values - black), 0.0, 1.0), 1.0) * opacity;
}
