// One direction of a gaussian over the coverage alone.
uniform sampler2D source;
uniform vec2 dir;
uniform float sigma;

void main() {
  float sum = 0.0;
  float total = 0.0;
  int reach = sigma < 0.05 ? 0 : min(40, int(ceil(3.0 * sigma)));
  for (int i = -reach; i <= reach; i++) {
    float weight = reach == 0 ? 1.0 : exp(-float(i * i) / (2.0 * sigma * sigma));
    sum += weight * texture(source, uv + dir * float(i)).a;
    total += weight;
  }
  color = vec4(0.0, 0.0, 0.0, sum / total);
}
