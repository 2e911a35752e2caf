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
  vec4 sum = texture(source, uv);
  if (s < 0.05) {
    color = sum;
    return;
  }
  float total = 1.0;
  // At most 81 taps, spread over the whole reach of a wide blur.
  float step = max(1.0, 3.0 * s / 40.0);
  int taps = int(ceil(3.0 * s) / step);
  // From pixel to pixel along a row or a column, one sample between two of them reads both.
  bool paired = step == 1.0 && dir.x * dir.y == 0.0;
  for (int i = 1; i <= taps; i += paired ? 2 : 1) {
    float offset = float(i) * step;
    float weight = exp(-offset * offset / (2.0 * s * s));
    if (paired && i < taps) {
      float next = exp(-(offset + 1.0) * (offset + 1.0) / (2.0 * s * s));
      weight += next;
      offset += next / weight;
    }
    // The picture's margin is transparent, and wider than the blur reaches.
    sum += weight * (texture(source, uv + dir * offset) + texture(source, uv - dir * offset));
    total += 2.0 * weight;
  }
  color = sum / total;
}
