// A band on both sides of a silhouette's edge.
uniform sampler2D source;
// Half the band's width, in texture units.
uniform vec2 rad;

float alphaAt(vec2 st) {
  bool outside = st.x < 0.0 || st.y < 0.0 || st.x > 1.0 || st.y > 1.0;
  float a = texture(source, st).a;
  return outside ? 0.0 : a;
}

void main() {
  float hi = alphaAt(uv);
  float lo = hi;
  for (int i = 0; i < 8; i++) {
    float angle = float(i) * 0.78539816;
    vec2 away = vec2(cos(angle), sin(angle)) * rad;
    float near = alphaAt(uv + away * 0.5);
    float far = alphaAt(uv + away * 2.0);
    hi = max(hi, max(near, far));
    lo = min(lo, min(near, far));
  }
  color = vec4(0.0, 0.0, 0.0, clamp(hi - lo, 0.0, 1.0));
}
