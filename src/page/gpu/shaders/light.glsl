// One light over a clip that was drawn alone into a box. Colours are premultiplied in and out.
uniform sampler2D source;
uniform sampler2D rimMask;
uniform sampler2D height;
uniform vec4 box;        // the box, in output pixels
uniform vec2 dir;        // towards the light, y down
uniform vec2 center;
uniform float extent;    // the clip's half length towards the light
uniform vec3 lightColor;
uniform vec3 lightVec;
uniform float intensity;
uniform float spread;
uniform float shade;
uniform float rim;
uniform float rimWidth;
uniform float relief;
uniform float reliefDepth;
uniform float reliefDetail;
uniform vec2 heightTexel;
uniform vec2 sourceTexel;
uniform int blend;       // 0 screen, 1 add, 2 soft
uniform float opacity;

float luminance(vec2 st) {
  vec4 c = texture(source, st);
  return c.a > 0.0 ? dot(c.rgb / c.a, vec3(0.299, 0.587, 0.114)) : 0.0;
}

// The slope of the clip seen as a cushion, whose height is its softened coverage and a little of its picture.
vec2 slope() {
  vec2 dx = vec2(heightTexel.x, 0.0);
  vec2 dy = vec2(0.0, heightTexel.y);
  vec2 g = vec2(
    texture(height, uv + dx).a - texture(height, uv - dx).a,
    texture(height, uv + dy).a - texture(height, uv - dy).a
  ) / (2.0 * heightTexel * box.zw) * reliefDepth;
  if (reliefDetail <= 0.0) return g;
  dx = vec2(sourceTexel.x, 0.0);
  dy = vec2(0.0, sourceTexel.y);
  vec2 detail = vec2(
    luminance(uv + dx) - luminance(uv - dx),
    luminance(uv + dy) - luminance(uv - dy)
  ) / (2.0 * sourceTexel * box.zw);
  return g + detail * reliefDepth * reliefDetail * 0.25;
}

vec3 lightened(vec3 u, vec3 l) {
  vec3 capped = min(l, 1.0);
  if (blend == 1) return u + l;
  if (blend == 0) return 1.0 - (1.0 - u) * (1.0 - capped);
  vec3 s = 0.5 + 0.5 * capped;
  return vec3(softLight(u.r, s.r), softLight(u.g, s.g), softLight(u.b, s.b));
}

void main() {
  vec4 c = texture(source, uv);
  if (c.a <= 0.0) {
    color = vec4(0.0);
    return;
  }
  vec2 p = box.xy + uv * box.zw;
  float t = clamp(dot(p - center, dir) / max(extent, 1.0), -1.0, 1.0);
  float lo = 1.0 - 2.0 * spread;
  float lit = intensity * smoothstep(lo, 1.0, t);
  float dark = shade * smoothstep(lo, 1.0, -t);
  // An edge that faces the light is where the soft outline, looked up towards the light, has already ended.
  if (rim > 0.0) lit += rim * (1.0 - texture(rimMask, uv + dir * rimWidth / box.zw).a);
  if (relief > 0.0) {
    vec3 normal = normalize(vec3(-slope(), 1.0));
    float turned = (dot(normal, lightVec) - lightVec.z) / max(1.0 - lightVec.z, 0.05);
    float s = clamp(turned * relief, -1.0, 1.0);
    lit += max(s, 0.0);
    dark += 0.6 * max(-s, 0.0);
  }
  vec3 u = c.rgb / c.a * (1.0 - clamp(dark, 0.0, 1.0));
  u = clamp(lightened(u, lightColor * max(lit, 0.0)), 0.0, 1.0);
  color = vec4(u * c.a, c.a) * opacity;
}
