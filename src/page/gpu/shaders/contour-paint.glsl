// A paint wherever a video covers.
uniform sampler2D source;
uniform sampler2D paint;

void main() {
  color = texture(paint, uv) * texture(source, uv).a;
}
