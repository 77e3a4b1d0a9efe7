// What all programs share. The names are those in the effect files; `first` is the first constant after the
// matrices, whose x is the time in milliseconds.
#define time vc[first].x
#define life vc[first].yz          // milliseconds, shortest and longest
#define cycles vc[first].w         // lives of a particle; 0: endless
#define stagger vc[first + 1].x    // 1: born one after the other, 0: all at once
#define fade vc[first + 1].yz      // parts of the life in which it appears and vanishes
#define birth vc[first + 2]        // colour at birth
#define death vc[first + 3]        // and at the end
#define size vc[first + 4].xy      // smallest and largest
#define grow vc[first + 4].zw      // factors of it at birth and at the end
#define turn vc[first + 5]         // degrees at birth, from and to, then degrees a second, from and to

out vec2 texel;
out vec4 tint;

float age;      // 0 at birth, 1 at the end
float seconds;  // since its birth
vec4 chance;    // 0 to 1, others in every life

// False while the particle is not there.
bool lives(vec4 random) {
  float length = mix(life.x, life.y, random.x);
  float lived = time / length - random.y * stagger;
  float cycle = floor(lived);
  age = lived - cycle;
  seconds = age * length / 1000.0;
  chance = fract(random.zwyx * vec4(7.31, 11.7, 13.1, 5.77) + cycle * vec4(0.618, 0.755, 0.57, 0.819));
  float strength = min(smoothstep(0.0, max(fade.x, 0.001), age), 1.0 - smoothstep(1.0 - fade.y, 1.001, age));
  tint = mix(birth, death, age);
  tint.a *= strength;
  gl_Position = vec4(2.0, 2.0, 2.0, 1.0);  // nowhere
  return lived >= 0.0 && (cycles == 0.0 || cycle < cycles);
}

float sizeNow() { return mix(size.x, size.y, chance.x) * mix(grow.x, grow.y, 1.0 - (1.0 - age) * (1.0 - age)); }

vec2 turned(vec2 point) {
  float angle = radians(mix(turn.x, turn.y, chance.y) + mix(turn.z, turn.w, chance.z) * seconds);
  return mat2(cos(angle), sin(angle), -sin(angle), cos(angle)) * point;
}
