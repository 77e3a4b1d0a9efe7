// streams: pos uv random velocityShape
// uses: common flight
// billboard: yes
// Streaks: their upper end points where they fly.
#define stretch vc[first + 12].x  // length a unit of speed, added to the size

void main() {
  if (!lives(random)) return;
  vec4 center = transform(4, vec4(flight(velocityShape.xyz), 1.0));
  vec2 way = transform(4, vec4(speed, 0.0)).xy;
  float pace = length(way);
  vec2 along = pace > 0.0 ? way / pace : vec2(0.0, 1.0), across = vec2(along.y, -along.x);
  float width = sizeNow();
  center.xy += across * (pos.x * width) + along * (pos.y * (width + pace * stretch));
  gl_Position = transform(0, center);
  texel = uv.xy;
}
