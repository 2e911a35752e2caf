// A decoder's frame: brightness, and two colour differences of half its size, as one picture.
uniform sampler2D brightness;
uniform sampler2D blue;
uniform sampler2D red;
// The three values of black, and what makes a colour of the way from there.
uniform vec3 black;
uniform mat3 toColor;
uniform float opacity;
// Cosine and sine of the angle by which the planes are turned.
uniform vec2 turn;

void main() {
  vec2 at = uv - 0.5;
  at = vec2(dot(turn, at), dot(vec2(-turn.y, turn.x), at)) + 0.5;
  vec3 values = vec3(texture(brightness, at).r, texture(blue, at).r, texture(red, at).r);
  color = vec4(clamp(toColor * (values - black), 0.0, 1.0), 1.0) * opacity;
}
