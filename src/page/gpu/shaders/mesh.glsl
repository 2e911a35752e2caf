uniform sampler2D source;

void main() {
  bool outside = uv.x < 0.0 || uv.y < 0.0 || uv.x > 1.0 || uv.y > 1.0;
  color = outside ? vec4(0.0) : textureLod(source, uv, 0.0);
}
