// Every point shows the picture a little away from it, as far as a field's red (across) and green (down) say.
uniform sampler2D source;
uniform sampler2D field;
// The target's area in box pixels, and where that lies in the field.
uniform vec4 region;
uniform vec4 fieldMap;
uniform float scale;

void main() {
  vec2 push = texture(field, fieldMap.xy + uv * fieldMap.zw).rg - 0.5;
  vec2 from = uv + scale * push / region.zw;
  vec4 texel = texture(source, from);
  bool outside = from.x < 0.0 || from.y < 0.0 || from.x > 1.0 || from.y > 1.0;
  color = outside ? vec4(0.0) : texel;
}
