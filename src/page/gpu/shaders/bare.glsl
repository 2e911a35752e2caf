// A whole picture without a pin, a cut or a colour of its own: a third less work for a processor that draws.
uniform sampler2D source;
uniform float opacity;

void main() {
  color = texture(source, uv) * opacity;
}
