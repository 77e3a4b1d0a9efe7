// streams: pos uv random
// uses: common
// Shapes in space: circles on the ground, pillars of light. They turn about the upright.
#define rise vc[first + 6].xyz   // units a second
#define scroll vc[first + 7].xy  // of the texture, a second

void main() {
  if (!lives(random)) return;
  float scale = sizeNow();
  vec3 place = vec3(turned(pos.xy) * scale, pos.z * scale) + rise * seconds;
  gl_Position = transform(0, vec4(place, 1.0));
  texel = uv.xy + scroll * seconds;
}
