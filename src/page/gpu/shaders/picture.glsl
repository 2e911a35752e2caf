uniform sampler2D source;
uniform vec4 rect;
uniform vec4 uvRect;
uniform float useHomog;
uniform mat3 invHomog;
// Above 0.5 a window that reaches past the picture shows transparency, not stretched edges.
uniform float clipUv;
uniform float opacity;
// A colour that replaces the picture's own where the last component is above 0.5.
uniform vec4 fillMix;

vec4 pictureColor() {
  vec2 st = uv;
  if (useHomog > 0.5) {
    // The exact inverse at every pixel: interpolating over the two triangles would bend straight lines.
    vec3 local = invHomog * vec3(dist, 1.0);
    st = uvRect.xy + (local.xy / local.z - rect.xy) / rect.zw * uvRect.zw;
  }
  vec4 texel = texture(source, st);
  bool outside = st.x < 0.0 || st.y < 0.0 || st.x > 1.0 || st.y > 1.0;
  if (clipUv > 0.5 && outside) texel = vec4(0.0);
  if (fillMix.a > 0.5) texel = vec4(fillMix.rgb * texel.a, texel.a);
  return texel * opacity;
}
