// The colours of the texture are multiplied by their alpha.
#define shine fc[0].x  // 0 covers what is behind, 1 adds light to it

in vec2 texel;
in vec4 tint;

void main() {
  vec4 drawn = texture(s0, texel) * tint.a;
  color = vec4(drawn.rgb * tint.rgb, drawn.a * (1.0 - shine));
}
