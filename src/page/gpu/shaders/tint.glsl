// A premultiplied colour wherever the source covers.
uniform sampler2D source;
uniform vec4 tint;

void main() {
  color = tint * texture(source, uv).a;
}
