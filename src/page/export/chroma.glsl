// Four neighbouring colour differences in each texel, each of two by two pixels: the blue ones, and beside them the red.
uniform sampler2D picture;
uniform float width;
uniform float height;

layout(location = 1) out vec4 red;

const vec3 BLUE = vec3(-0.2126, -0.7152, 0.9278) / 1.8556 * 224.0 / 255.0;
const vec3 RED = vec3(0.7874, -0.7152, -0.0722) / 1.5748 * 224.0 / 255.0;

// Between four pixels the texture's own filter gives their mean.
vec3 mean(float index) {
  vec2 corner = floor(gl_FragCoord.xy) * vec2(8.0, 2.0) + vec2(index * 2.0 + 1.0, 1.0);
  return textureLod(picture, vec2(corner.x / width, 1.0 - corner.y / height), 0.0).rgb;
}

void main() {
  mat4x3 means = mat4x3(mean(0.0), mean(1.0), mean(2.0), mean(3.0));
  color = 128.0 / 255.0 + BLUE * means;
  red = 128.0 / 255.0 + RED * means;
}
