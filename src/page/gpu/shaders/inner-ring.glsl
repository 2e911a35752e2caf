// A band inside a silhouette, between two distances in from its edge.
uniform sampler2D source;
// In texture units.
uniform vec2 nearRad;
uniform vec2 farRad;

float alphaAt(vec2 st) {
  bool outside = st.x < 0.0 || st.y < 0.0 || st.x > 1.0 || st.y > 1.0;
  float a = texture(source, st).a;
  return outside ? 0.0 : a;
}

// The coverage of the silhouette shrunk by a radius.
float shrunk(vec2 radius) {
  float least = alphaAt(uv);
  for (int i = 0; i < 16; i++) {
    float angle = float(i) * 0.39269908;
    least = min(least, alphaAt(uv + vec2(cos(angle), sin(angle)) * radius));
  }
  return least;
}

void main() {
  color = vec4(0.0, 0.0, 0.0, clamp(shrunk(nearRad) - shrunk(farRad), 0.0, 1.0));
}
