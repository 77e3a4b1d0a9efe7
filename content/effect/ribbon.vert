// streams: posadder uv random
// uses: common
// A band along the places where the effect was; the texture's left end is at the effect.
void main() {
  if (!lives(random)) return;
  gl_Position = transform(0, vec4(posadder.xyz, 1.0));
  texel = uv.yx;
  tint = mix(birth, death, uv.y);
}
