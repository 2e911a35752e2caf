// Four neighbouring colour differences in each texel, each of two by two pixels: first all blue, then all red ones.
uniform sampler2D picture;
uniform float width;
uniform float height;
// Rows of one colour difference.
uniform float rows;

const vec3 BLUE = vec3(-0.2126, -0.7152, 0.9278) / 1.8556 * 224.0 / 255.0;
const vec3 RED = vec3(0.7874, -0.7152, -0.0722) / 1.5748 * 224.0 / 255.0;

void main() {
  vec2 texel = floor(gl_FragCoord.xy);
  bool isRed = texel.y >= rows;
  vec3 difference = isRed ? RED : BLUE;
  float row = isRed ? texel.y - rows : texel.y;
  // Between the four pixels the texture's own filter gives their mean.
  float y = 1.0 - (row * 2.0 + 1.0) / height;
  vec4 values;
  for (int index = 0; index < 4; index++) {
    float x = (texel.x * 8.0 + float(index) * 2.0 + 1.0) / width;
    values[index] = 128.0 / 255.0 + dot(difference, textureLod(picture, vec2(x, y), 0.0).rgb);
  }
  color = values;
}
