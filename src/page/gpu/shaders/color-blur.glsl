// One direction of a gaussian over premultiplied colour. Beyond the picture lies transparency.
uniform sampler2D source;
uniform vec2 dir;
uniform float sigma;
// Above 0.5 the blur grows with the distance from a sharp circle. All of it in stage pixels.
uniform float focusMode;
uniform vec4 bounds;
uniform vec2 focus;
uniform float radius;
uniform float feather;

// The sigma changes from pixel to pixel; mixing a sharp and a blurred copy would show a ring and double edges.
float sigmaHere() {
  if (focusMode < 0.5) return sigma;
  float inner = max(0.0, radius - feather / 2.0);
  float outer = radius + feather / 2.0;
  float away = distance(bounds.xy + uv * bounds.zw, focus);
  float t = clamp((away - inner) / max(0.001, outer - inner), 0.0, 1.0);
  return sigma * t * t * t * (t * (6.0 * t - 15.0) + 10.0);
}

void main() {
  float s = sigmaHere();
  if (s < 0.05) {
    color = texture(source, uv);
    return;
  }
  vec4 sum = vec4(0.0);
  float total = 0.0;
  float reach = ceil(3.0 * s);
  // At most 81 taps, spread over the whole reach of a wide blur.
  float step = max(1.0, 3.0 * s / 40.0);
  int taps = int(reach / step);
  for (int i = -taps; i <= taps; i++) {
    float offset = float(i) * step;
    float weight = exp(-offset * offset / (2.0 * s * s));
    vec2 st = uv + dir * offset;
    total += weight;
    if (st.x >= 0.0 && st.y >= 0.0 && st.x <= 1.0 && st.y <= 1.0) sum += weight * texture(source, st);
  }
  color = sum / total;
}
