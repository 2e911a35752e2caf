// Four neighbouring brightness values in each texel, the picture's top row first.
uniform sampler2D picture;
uniform float height;

const vec3 LUMA = vec3(0.2126, 0.7152, 0.0722) * 219.0 / 255.0;

float luma(ivec2 place) {
  return 16.0 / 255.0 + dot(LUMA, texelFetch(picture, place, 0).rgb);
}

void main() {
  ivec2 texel = ivec2(gl_FragCoord.xy);
  ivec2 place = ivec2(texel.x * 4, int(height) - 1 - texel.y);
  color = vec4(
    luma(place),
    luma(place + ivec2(1, 0)),
    luma(place + ivec2(2, 0)),
    luma(place + ivec2(3, 0))
  );
}
