// How particles fly.
#define from vc[first + 6].xyz       // where they are born: a corner of a box
#define to vc[first + 7].xyz         // and the other one
#define slow vc[first + 8].xyz       // units a second: a corner of a box of speeds
#define fast vc[first + 9].xyz       // and the other one
#define burst vc[first + 10].xy      // speed along the directions of velocityShape, smallest and largest
#define drag vc[first + 10].z        // part of the speed that is lost in a second
#define pull vc[first + 11].xyz      // units a second, a second

vec3 speed;

vec3 flight(vec3 direction) {
  speed = mix(slow, fast, chance.zxw) + direction * mix(burst.x, burst.y, chance.w);
  float way = drag > 0.0 ? (1.0 - exp(-drag * seconds)) / drag : seconds;
  vec3 place = mix(from, to, chance.yzx) + speed * way + pull * (0.5 * seconds * seconds);
  speed = speed * (drag > 0.0 ? exp(-drag * seconds) : 1.0) + pull * seconds;
  return place;
}
